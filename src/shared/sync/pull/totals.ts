// Stock and balances are pulled as totals. What this till hasn't sent yet is missing from them, and is added here.
import type { ErpExecutor } from '../../db/executor';
import { DEFAULT_WAREHOUSE_ID, PURCHASE_STATUS, SALE_STATUS } from '../../erp/codes';
import { DELETED_TAVO_TYPE as DELETED, type DeletedTavoType } from '../../erp/write/deletions';
import { STORED_COUNT, resolveBaseUnitQtys, type CountedLine } from '../../erp/write/stock';
import { num } from '../../records/values';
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
  // A deletion waits to be sent. The cloud's total still counts the deleted document, and what it had moved is no
  // longer known here, so the stock stays as it is.
  if (stored && (await isAnyDeletionWaiting(exec, [DELETED.sale, DELETED.purchase]))) {
    intake.provisional = true;
    return;
  }
  const moved = await resolveBaseUnitQtys(exec, await exec.query<CountedLine>(UNSENT_LINES, Array(3).fill(productId)));
  // One of these documents may be in the cloud's total already, if only its answer was lost. So the item is pulled
  // again.
  if (moved.length > 0) intake.provisional = true;
  const quantity = sum([...rowsOf(row.warehouse_stock).map((stock) => num(stock.quantity)), ...moved]);
  const values = { product_id: productId, warehouse_id: DEFAULT_WAREHOUSE_ID, quantity };
  await commit(exec, putRow('warehouses_products', stored, values));
}

/** An item's lines in unsent documents, negative where they took from its stock. CROSS JOIN starts from those few. */
const UNSENT_LINES = `
  SELECT product_id AS itemId, ${STORED_COUNT.unitId} AS unitId, iif(lower(sale_status) = '${SALE_STATUS.return}', 1, -1) * ${STORED_COUNT.qty} AS qty
    FROM sales CROSS JOIN sale_items ON sale_items.sale_id = sales.id
    WHERE ${isNew('sales')} AND +product_id = ? AND lower(sale_status) IS NOT '${SALE_STATUS.proforma}'
  UNION ALL SELECT product_id, ${STORED_COUNT.unitId}, iif(lower(purchases.status) = '${PURCHASE_STATUS.return}', -1, 1) * ${STORED_COUNT.qty}
    FROM purchases CROSS JOIN purchase_items ON purchase_items.purchase_id = purchases.id
    WHERE ${isNew('purchases')} AND +product_id = ?
  UNION ALL SELECT product_id, NULL, iif(type = 'subtraction', -1, 1) * quantity
    FROM adjustments CROSS JOIN adjustment_items ON adjustment_id = adjustments.id
    WHERE ${isNew('adjustments')} AND +product_id = ?`;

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

async function isAnyDeletionWaiting(exec: ErpExecutor, types: readonly DeletedTavoType[]): Promise<boolean> {
  const waiting = await exec.query(
    `SELECT 1 FROM deleted_tavo WHERE sync = 0 AND +type IN (${types.join(', ')}) LIMIT 1`,
  );
  return waiting.length > 0;
}

const sum = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0);
