import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { LOAN_ENTRY_TYPE } from '../../erp/codes';
import { clearAccount } from '../../erp/write/bankAndCash';
import { DELETED_TAVO_SOURCE, DELETED_TAVO_TYPE as DELETED } from '../../erp/write/deletions';
import { clearItem } from '../../erp/write/items';
import { reckonBalance } from '../../erp/write/loans';
import { legsOf, moveBalance, removeEntries, type LegOwner } from '../../erp/write/moneyBook';
import { clearPurchase } from '../../erp/write/purchases';
import { clearQuote } from '../../erp/write/quotes';
import { clearSale } from '../../erp/write/sales';
import { insertRow } from '../../erp/write/rowStatements';
import { num } from '../../records/values';
import type { SyncRun } from '../run';
import { localIdOf } from '../ids';
import { SYNC_USER } from '../linkCreate';
import { hasUnsentWork, isDeletionWaiting, isNew } from '../unsent';
import { cloudId, type CloudRow } from './cloudRows';
import { isKnownOnlyHere, noteKnownOnlyHere } from './knownOnlyHere';
import { pullList, type CloudList, type ListedRow } from './pager';
import { deleteRow, storedRows, type StoredRow } from './rowWriter';
import { pullBillsAgain, reckonPaid } from './shares';
import { isKeptIfNeeded, keepForUnsentWork } from './stillNeeded';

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
  await pullList(run, { name: 'deleted_tavo', path, responseKey: 'deletes', lines: LINES }, async (pass) => {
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

/**
 * Deletes the record that an entry of the feed names, with all that belongs to it. This is not reported back to the
 * cloud, and marks no other row as edited.
 */
async function applyPulledDelete(run: SyncRun, exec: ErpExecutor, entry: CloudRow): Promise<boolean> {
  const type = APPLIED_TYPES.find((known) => known === cloudId(entry.type));
  if (type === undefined) {
    run.log.warn(`sync: applyPulledDelete — unsupported type ${num(entry.type)}, skipped`);
    return false;
  }
  const { table } = DELETED_TAVO_SOURCE[type];
  const id = cloudId(entry.del_id);
  let [stored] = await storedRows(exec, table, 'remote_id = ?', id);
  // An item that an earlier version sent took the cloud's id as its own key.
  if (table === 'products')
    stored ??= (await storedRows(exec, table, 'id = ? AND +sync = 1 AND +remote_id IS NULL', id))[0];
  if (!stored) {
    // This till has deleted it too, and has taken back what it moved.
    if (id !== null && (await isDeletionWaiting(exec, table, id))) await pullTotalsAgain(run);
    return false;
  }
  // A row that is about to be sent as a replacement stays: the feed only deletes the version that it replaces.
  const resent = await exec.query('SELECT 1 FROM unanswered_creates WHERE record_table = ? AND local_id = ?', [
    table,
    stored.key,
  ]);
  if (resent.length > 0) return false;
  if (type === DELETED.expenseCategory && (await keepCategoryInUse(run, exec, stored.key))) return false;
  if ((table === 'sales' || table === 'purchases') && (await followEdited(exec, table, stored.key, entry))) return true;

  await pullTotalsAgain(run);
  if (table === 'deposits') await pullBillsAgain(run, exec, stored.values.note);
  const kept = isKeptIfNeeded(table) ? await keepForUnsentWork(run, exec, table, stored) : [];
  await exec.writeTx([
    ...kept,
    ...(kept.length === 0 && isKnownOnlyHere(table) ? [await noteKnownOnlyHere(exec, table, stored)] : []),
    ...(await BELONGINGS[type](exec, stored)),
    deleteRow(table, stored.key),
    ...(table === 'deposits' ? reckonPaid([stored.values.note]) : []),
    ...(table === 'bank_go' && stored.values.type === LOAN_ENTRY_TYPE
      ? [reckonBalance(num(stored.values.a_id), '')]
      : []),
  ]);
  return true;
}

/**
 * The stock and balances here may have been pulled after the deletion, which would then count twice. Without their
 * cursors they are pulled again.
 */
async function pullTotalsAgain(run: SyncRun): Promise<void> {
  for (const totals of ['products', 'accounts']) if (run.getCursor(totals)) await run.setCursor(totals, null);
}

/**
 * Another till has edited this document, and the cloud has a new record of it. The row here becomes that record's, so that
 * payments to the supplier still name the bill, and the pull brings the new form. Payments of the old form that were
 * never sent go with it.
 */
async function followEdited(
  exec: ErpExecutor,
  table: 'sales' | 'purchases',
  key: number,
  entry: CloudRow,
): Promise<boolean> {
  const successor = cloudId(entry.replaced_by);
  if (successor === null || (await localIdOf(exec, table, successor)) !== null) return false;
  const ofDocument = table === 'sales' ? 'sale_id' : 'purchase_id';
  const unsent = (await storedRows(exec, 'payments', `${ofDocument} = ? AND ${isNew('payments')}`, key)).map(
    (payment) => payment.key,
  );
  await exec.writeTx([
    // A restored backup has the old form under the same key. This tells it apart from the new one.
    insertRow('deleted_tavo', {
      ...{ user_id: SYNC_USER, del_id: num(entry.del_id), type: num(entry.type) },
      ...{ sync: 1, replaced_by: key },
    }),
    { sql: `UPDATE ${table} SET remote_id = ?, sync = 1 WHERE id = ?`, params: [successor, key] },
    ...removeEntries(await legsOf(exec, 'payments', unsent), ''),
    ...unsent.map((payment) => deleteRow('payments', payment)),
    { sql: `UPDATE payments SET synced_last_updated = last_updated WHERE ${ofDocument} = ?`, params: [key] },
  ]);
  return true;
}

/**
 * Keeps a category under which expenses were booked that the other till didn't know: they would still have cost money,
 * and no page would show them. The cloud gets it as a new one. A service with the protocol extensions lets no category
 * go that has expenses there, so those that were sent have been moved.
 */
async function keepCategoryInUse({ knowsExtensions }: SyncRun, exec: ErpExecutor, key: number): Promise<boolean> {
  const unknown = knowsExtensions ? hasUnsentWork('expenses') : '1';
  const expenses = await exec.query(`SELECT 1 FROM expenses WHERE category_id = ? AND ${unknown} LIMIT 1`, [key]);
  if (expenses.length === 0) return false;
  const sql = 'UPDATE expense_categories SET remote_id = NULL, sync = 0, last_updated = ? WHERE id = ?';
  await exec.writeTx([{ sql, params: [new Date().toISOString(), key] }]);
  return true;
}

type Belongings = (exec: ErpExecutor, record: StoredRow) => SqlStatement[] | Promise<SqlStatement[]>;

const nothing: Belongings = () => [];

/** Deletes the money legs of a record, and takes them out of the balances of their accounts. */
const reverseAndDeleteLocalBankGo =
  (owner: LegOwner): Belongings =>
  async (exec, { key }) =>
    removeEntries(await legsOf(exec, owner, [key]), '');

const entryMoney: Belongings = (exec, entry) =>
  entry.values.type === LOAN_ENTRY_TYPE
    ? reverseAndDeleteLocalBankGo('bank_go')(exec, entry)
    : [moveBalance(num(entry.values.a_id), -num(entry.values.price), '')];

const placeInItems =
  (column: 'brand' | 'category_id'): Belongings =>
  (_exec, { key }) => [{ sql: `UPDATE products SET ${column} = NULL WHERE ${column} = ?`, params: [key] }];

/**
 * The other changes that the deletion of a record of each type brings: rows that belong to it go too, and stock and
 * balances are taken back.
 */
const BELONGINGS = {
  [DELETED.sale]: (exec, { key }) => clearSale(exec, key),
  [DELETED.product]: (_exec, { key }) => clearItem(key),
  [DELETED.purchase]: (exec, { key }) => clearPurchase(exec, key),
  [DELETED.payment]: reverseAndDeleteLocalBankGo('payments'),
  [DELETED.quote]: (_exec, { key }) => [clearQuote(key)],
  [DELETED.party]: nothing,
  [DELETED.deposit]: reverseAndDeleteLocalBankGo('deposits'),
  [DELETED.expense]: reverseAndDeleteLocalBankGo('expenses'),
  [DELETED.expenseCategory]: nothing,
  [DELETED.bankAccount]: (_exec, { key }) => [clearAccount(key)],
  [DELETED.brand]: placeInItems('brand'),
  [DELETED.moneyTxn]: entryMoney,
  [DELETED.loanTxn]: entryMoney,
  [DELETED.category]: placeInItems('category_id'),
} satisfies Record<number, Belongings>;

const APPLIED_TYPES = Object.values(DELETED).filter((type) => type !== DELETED.unitConversion);
