// What a deleted party owed when the shop began with it, or was owed. Its documents stay, and what was paid settles that
// first: without it, paid bills would be open again, and open ones paid.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { GoneParty } from '../../records/parties';
import { rowsFor } from './columns';
import type { Keys } from './reading';

/** In `app_kv`, before the party's id. */
const OPENING = 'party.opening.';
const PARTY_ID = `CAST(substr(key, ${OPENING.length + 1}) AS INTEGER)`;

/** To be run before the party's row goes. */
export const keepOpening = (partyId: number): SqlStatement => ({
  sql: `INSERT OR REPLACE INTO app_kv (key, value)
    SELECT '${OPENING}' || id, opening_balance FROM companies WHERE id = ? AND opening_balance <> 0`,
  params: [partyId],
});

export const hydrateGoneParties = (exec: ErpExecutor, keys?: Keys): Promise<GoneParty[]> =>
  rowsFor<GoneParty>(exec, keys, {
    select: `${PARTY_ID} AS id, CAST(value AS REAL) AS openingBalance FROM app_kv`,
    key: PARTY_ID,
    where: `key > '${OPENING}' AND key < '${OPENING}:'`,
    order: 'ORDER BY id',
  });
