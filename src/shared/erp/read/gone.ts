// What the documents of a deleted party or item still need, as they stay. What a party owed when the shop began with it is
// settled first: without it, paid bills would be open again, and open ones paid. What an item cost makes the profit of its
// sales.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { GoneItem } from '../../records/items';
import type { GoneParty } from '../../records/parties';
import { rowsFor } from './columns';
import type { Keys } from './reading';

/** The figure that is kept, and its name in `app_kv` before the record's id. */
const KEPT = {
  companies: { name: 'party.opening.', figure: 'opening_balance' },
  products: { name: 'item.cost.', figure: "iif(lower(type) = 'service', 0, cost)" },
};

/** To be run before the record's row goes. Nothing is kept of the records of other tables. */
export const keepFigure = (table: string, id: number): SqlStatement[] =>
  Object.entries(KEPT)
    .filter(([of]) => of === table)
    .map(([, { name, figure }]) => ({
      sql: `INSERT OR REPLACE INTO app_kv (key, value) SELECT '${name}' || id, ${figure} FROM ${table} WHERE id = ? AND ${figure} <> 0`,
      params: [id],
    }));

const readKept =
  <Gone extends { id: number }>({ name }: { name: string }, field: Exclude<keyof Gone, 'id'> & string) =>
  (exec: ErpExecutor, keys?: Keys): Promise<Gone[]> => {
    const key = `CAST(substr(key, ${name.length + 1}) AS INTEGER)`;
    return rowsFor<Gone>(exec, keys, {
      select: `${key} AS id, CAST(value AS REAL) AS ${field} FROM app_kv`,
      key,
      where: `key > '${name}' AND key < '${name}:'`,
      order: 'ORDER BY id',
    });
  };
export const hydrateGoneParties = readKept<GoneParty>(KEPT.companies, 'openingBalance');
export const hydrateGoneItems = readKept<GoneItem>(KEPT.products, 'purchasePrice');
