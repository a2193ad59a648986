// Changes that haven't been sent. The push sends them, the count of pending rows shows them, and the pull doesn't write
// over it. All this is for services that know ids in place of names.
//
// A new row has `sync` 0 and no `remote_id`. One counts as edited while its time of change differs from `synced_last_updated`,
// the time that it had when it was last sent or pulled. The two are only tested for being equal, so it doesn't matter whose
// clock wrote them.
import { isAny, type ErpExecutor, type SqlStatement } from '../db/executor';
import { DEPOSIT_LEG_TYPE, EXPENSE_LEG_TYPE, LOAN_ENTRY_TYPE, MONEY_LEG_TYPE } from '../erp/codes';
import { purchasesNamedIn } from '../erp/notes';
import { CLOUD_BOOKS_KEY } from '../erp/write/stock';
import { SYNCED, type SyncedTable } from './sharing';

// The conditions below are for a WHERE on the table under its own name. A plus before a column keeps SQLite from going
// by that column's index, which would walk through all that was ever sent.

/** A cash, bank or loan entry that no document owns. */
export const BANK_ENTRY_STANDALONE = `(coalesce(bank_go.type, ${LOAN_ENTRY_TYPE}) = ${LOAN_ENTRY_TYPE} AND +bank_go.item_id IS NULL)`;

const NAMES_A_LOAN_KIND = `coalesce(CASE WHEN json_valid(bank_go.notes) THEN json_extract(bank_go.notes, '$.k') END, '') <> ''`;

/** A loan entry's movement in an account. A payment's leg has the same type, so only the notes tell them apart. */
export const LOAN_SETTLEMENT_PENDING = `(bank_go.type IS ${MONEY_LEG_TYPE} AND ${NAMES_A_LOAN_KIND})`;

/** The leg of a payment, an expense or a deposit: which one, `item_id` tells. */
export const LEG_OF = {
  payments: `(bank_go.type IS ${MONEY_LEG_TYPE} AND NOT ${NAMES_A_LOAN_KIND})`,
  expenses: `bank_go.type IS ${EXPENSE_LEG_TYPE}`,
  deposits: `bank_go.type IS ${DEPOSIT_LEG_TYPE}`,
} as const;

export function isNew(table: SyncedTable): string {
  const unknown = `${table}.sync = 0 AND +${table}.remote_id IS NULL`;
  return table === 'bank_go'
    ? `(${unknown} AND (${BANK_ENTRY_STANDALONE} OR ${LOAN_SETTLEMENT_PENDING}) AND +bank_go.a_id IN (SELECT a_id FROM accounts))`
    : `(${unknown})`;
}

export function isEdited(table: SyncedTable): string {
  // Purchases are not edited in place: such a row only has another amount paid.
  if (table === 'purchases') return '(purchases.sync = 0 AND +purchases.remote_id IS NOT NULL)';
  const { changedAt, keepsRemoved } = SYNCED[table];
  if (!changedAt) return '0';
  return `(${[
    `${table}.sync = 1`,
    // Written as the table's index has it.
    `(${table}.${changedAt} IS NOT ${table}.synced_last_updated) = 1`,
    // The payment of a sale goes up inside the sale, and may get its own cloud id only from the pull.
    ...(table === 'payments' ? [] : [`+${table}.remote_id IS NOT NULL`]),
    ...(keepsRemoved ? [`${table}.deleted = 0`] : []),
  ].join(' AND ')})`;
}

/** New or edited. Tables that have no edits are searched by one index. */
export const isUnsent = (table: SyncedTable): string =>
  `(${[isNew(table), isEdited(table)].filter((rows) => rows !== '0').join(' OR ')})`;

/** Whom TAVO's own service has never heard of, another till may have hired, too. No other service can be told. */
export const isRemoved = (table: SyncedTable): string =>
  SYNCED[table].keepsRemoved
    ? `(${table}.deleted = 1 AND (${table}.remote_id IS NOT NULL OR EXISTS (SELECT 1 FROM app_kv WHERE key = '${CLOUD_BOOKS_KEY}')))`
    : '0';

/** Whether the cloud's copy would undo something unsent: of the row, its payments, or those set against a bill. */
export function hasUnsentWork(table: SyncedTable): string {
  const own = [`${table}.sync = 0`, isEdited(table), isRemoved(table)];
  if (table === 'sales') own.push(paymentUnsent('sale_id = sales.id'));
  if (table === 'purchases') own.push(paymentUnsent('purchase_id = purchases.id'), SHARE_UNSENT);
  return `(${own.join(' OR ')})`;
}

const paymentUnsent = (ofDocument: string): string =>
  `EXISTS (SELECT 1 FROM payments WHERE payments.${ofDocument}
    AND (+payments.sync = 0 OR payments.last_updated IS NOT payments.synced_last_updated))`;

const SHARE_UNSENT = `EXISTS (SELECT 1 FROM deposits WHERE deposits.company_id = purchases.supplier_id
  AND (+deposits.sync = 0 OR deposits.updated_at IS NOT deposits.synced_last_updated)
  AND EXISTS (${purchasesNamedIn('deposits.note')} AND atom = purchases.id))`;

/** Whether the row with this cloud id was deleted or replaced here, and that hasn't been sent yet. */
export async function isDeletionWaiting(exec: ErpExecutor, table: SyncedTable, remoteId: number): Promise<boolean> {
  const { deletedAs = [] } = SYNCED[table];
  return isAny(exec, `deleted_tavo WHERE sync = 0 AND +type IN (${deletedAs.join(', ')}) AND del_id = ?`, [remoteId]);
}

/** Marks the money legs as sent that went up with their owner. A purchase's go with its payments. */
export function markLegsSent(table: SyncedTable, localId: number): SqlStatement[] {
  const mark = (owner: keyof typeof LEG_OF, ownerIds: string) => ({
    sql: `UPDATE bank_go SET sync = 1 WHERE item_id IN (${ownerIds}) AND ${LEG_OF[owner]}`,
    params: [localId],
  });
  if (table === 'sales') return [mark('payments', 'SELECT id FROM payments WHERE sale_id = ?')];
  return table === 'payments' || table === 'expenses' || table === 'deposits' ? [mark(table, '?')] : [];
}
