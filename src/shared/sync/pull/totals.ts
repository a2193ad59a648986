// Stock and balances are pulled as totals. What this till hasn't sent yet is missing from them, and is added here.
import { sum } from '#basics/sum';
import { isAny, type ErpExecutor } from '../../db/executor';
import { DEFAULT_WAREHOUSE_ID } from '../../erp/codes';
import { DELETED_TAVO_TYPE as DELETED, type DeletedTavoType } from '../../erp/write/deletions';
import { num } from '../../records/values';
import { unsentMovements } from '../books/figures';
import { LEG_OF, isEdited, isNew } from '../unsent';
import { rowsOf, type CloudRow, type Values } from './cloudRows';
import type { Intake } from './references';
import { commit, putRow, storedRows, type StoredRow } from './rowWriter';

/** Sets an item's stock to that of all the cloud's warehouses, and what unsent documents have moved since. */
export async function upsertPulledProductStock(intake: Intake, productId: number, row: CloudRow): Promise<void> {
  if (!Array.isArray(row.warehouse_stock)) return;
  const { exec } = intake;
  const [stored] = await storedRows(
    exec,
    'warehouses_products',
    'product_id = ? AND +warehouse_id = ?',
    productId,
    DEFAULT_WAREHOUSE_ID,
  );
  // The cloud's total still has a document whose deletion waits. What that moved is unknown, so the stock stays.
  if (stored && (await isAnyDeletionWaiting(exec, [DELETED.sale, DELETED.purchase]))) {
    intake.provisional = true;
    return;
  }
  const moved = await unsentMovements(exec, productId, 'documents');
  // The cloud's total may have these already, if only an answer was lost. So the item is pulled again.
  if (moved.length > 0) intake.provisional = true;
  const inCloud = rowsOf(row.warehouse_stock).map((stock) => num(stock.quantity));
  const quantity = sum([...inCloud, ...moved]);
  const values = { product_id: productId, warehouse_id: DEFAULT_WAREHOUSE_ID, quantity };
  await commit(exec, putRow('warehouses_products', stored, values));
}

/** The balance to store with a pulled account. */
export async function pulledBalance(intake: Intake, row: CloudRow, stored: StoredRow | undefined): Promise<Values> {
  const { exec } = intake;
  if (!stored || row.a_balance === undefined) return {};
  if (await isAnyDeletionWaiting(exec, MOVED_MONEY)) {
    intake.provisional = true;
    return { a_balance: num(stored.values.a_balance) };
  }
  const [legs] = await exec.query<{ net: number }>(UNSENT_LEGS, [stored.key]);
  const [before, unsent] = [num(stored.values.a_balance), num(legs?.net)];
  if (unsent !== 0) intake.provisional = true;
  const balance = num(row.a_balance) + unsent;
  // The order of adding changes the last digits of a sum of fractions. That is no change of the balance.
  return { a_balance: Math.abs(balance - before) < 0.00005 ? before : balance };
}

const MOVED_MONEY = [DELETED.sale, DELETED.purchase, DELETED.payment, DELETED.deposit, DELETED.expense];

// All other entries mark their account as edited, and are sent in its balance.
const UNSENT_LEGS = `SELECT total(price) AS net FROM bank_go WHERE +a_id = ? AND id IN (${[
  ['payments', isNew('payments')] as const,
  ['payments', isEdited('payments')] as const,
  ['deposits', isNew('deposits')] as const,
  ['expenses', isNew('expenses')] as const,
]
  .map(
    ([owner, isUnsent]) =>
      `SELECT bank_go.id FROM ${owner} CROSS JOIN bank_go ON item_id = ${owner}.id AND ${LEG_OF[owner]} WHERE ${isUnsent} AND +bank_go.sync = 0`,
  )
  .join(' UNION ALL ')})`;

const isAnyDeletionWaiting = (exec: ErpExecutor, types: readonly DeletedTavoType[]): Promise<boolean> =>
  isAny(exec, `deleted_tavo WHERE sync = 0 AND +type IN (${types.join(', ')})`);
