import type { ErpExecutor } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { DELETED_TAVO_SOURCE, DELETED_TAVO_TYPE as DELETED } from '../../erp/write/deletions';
import { num } from '../../records/values';
import { isStillNeeded } from '../books/stillNeeded';
import { removalOf } from '../books/take';
import { cloudId } from '../ids';
import type { SyncRun } from '../run';
import { isSyncedTable, keyOf } from '../sharing';
import { isDeletionWaiting, isUnsent } from '../unsent';
import type { CloudRow } from './cloudRows';
import { noteFiscalNumber } from './fiscalNumbers';
import { pullList, type CloudList, type ListedRow } from './pager';
import { sentByEarlierVersion } from './pullEntity';
import { storedRows } from './rowWriter';

const FEED = 'sync: pullAndApplyDeletedTavo';

const rowLine = ({ id, row }: ListedRow, outcome: string): string =>
  `${FEED} row ${id} (type=${num(row.type)}, del_id=${num(row.del_id)}) — ${outcome}`;

const LINES: CloudList['lines'] = {
  rowFailed: ({ id }) => `${FEED} row ${id} — FAILED`,
  failed: `${FEED} failed`,
  notBuilt: `${FEED} — GET /api/sync/deleted-tavo isn't implemented on the backend yet (404), skipping for now`,
};

/** Deletes here what the shop's other tills have deleted, and answers how many records that were. */
export async function runFeed(run: SyncRun): Promise<number> {
  const path = `/api/sync/deleted-tavo?system_id=${encodeURIComponent(run.deviceId)}`;
  let applied = 0;
  await pullList(run, { table: 'deleted_tavo', path, responseKey: 'deletes', lines: LINES }, async (pass) => {
    for await (const entries of pass.pages()) {
      run.log.info(`${FEED} received ${entries.length} pending deletion(s)`);
      await pass.take(entries, async (exec, listed) => {
        const isApplied = await applyPulledDelete(run, exec, listed.row);
        run.log.info(rowLine(listed, isApplied ? 'applied' : 'no local match, skipped'));
        if (isApplied) applied += 1;
        return 'taken';
      });
    }
  });
  return applied;
}

/** Deletes the record that an entry of the feed names. The cloud isn't told, and no other row marked as edited. */
async function applyPulledDelete(run: SyncRun, exec: ErpExecutor, entry: CloudRow): Promise<boolean> {
  const type = APPLIED_TYPES.find((known) => known === cloudId(entry.type));
  if (type === undefined) {
    run.log.warn(`sync: applyPulledDelete — unsupported type ${num(entry.type)}, skipped`);
    return false;
  }
  const { table } = DELETED_TAVO_SOURCE[type];
  const id = cloudId(entry.del_id);
  let [stored] = await storedRows(exec, table, 'remote_id = ?', id);
  if (table === 'products') stored ??= await sentByEarlierVersion(exec, table, id);
  if (!stored) {
    // This till has deleted it too, and has taken back what it moved.
    if (id !== null && (await isDeletionWaiting(exec, table, id))) await pullTotalsAgain(run);
    return false;
  }
  const unsentIn = (by: TableName): string =>
    // No page shows the expenses of a category that is gone, though they have cost money. So all of them count.
    isSyncedTable(by) && table !== 'expense_categories' ? isUnsent(by) : '1';
  if (await isStillNeeded(exec, table, stored.key, unsentIn)) {
    // Sent without that name, nobody would know who owes the money. So it is kept as a new one.
    const sql = `UPDATE ${table} SET remote_id = NULL, sync = 0 WHERE ${keyOf(table)} = ?`;
    await exec.writeTx([{ sql, params: [stored.key] }]);
    return false;
  }

  await pullTotalsAgain(run);
  await exec.writeTx([
    ...(table === 'sales' ? noteFiscalNumber(stored.values) : []),
    ...(await removalOf(exec, table, stored.key)),
  ]);
  return true;
}

/** Has stock and balances pulled again: those here may be newer than the deletion, which would count twice. */
async function pullTotalsAgain(run: SyncRun): Promise<void> {
  for (const totals of ['products', 'accounts']) if (run.getCursor(totals)) await run.setCursor(totals, null);
}

const APPLIED_TYPES = Object.values(DELETED).filter((type) => type !== DELETED.unitConversion);
