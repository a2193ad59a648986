import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { num } from '../../records/values';
import { countedStock } from '../../rules/stock';
import { DEFAULT_WAREHOUSE_ID } from '../codes';
import { touchOfItem } from './itemTouch';
import { Computed, LAST_ROW_ID, insertRow, updateRow } from './rowStatements';
import { moveStock } from './stock';

/** Changes an item's stock by `delta`, also below zero. */
export const buildAdjustStock = (itemId: number, delta: number, createdBy: number, reason?: string): SqlStatement[] => [
  ...moveStock(itemId, delta),
  updateRow('products', itemId, {
    quantity: new Computed('coalesce(quantity, 0) + ?', [delta]),
    updated_at: touchOfItem(),
  }),
  ...buildAdjustmentRecord(itemId, delta, 'Stock adjustment', createdBy, reason),
];

/** Sets an item's stock, whatever it was. */
export function setStock(id: number, before: number | null, quantity: number, createdBy: number): SqlStatement[] {
  const update: SqlStatement = {
    sql: 'UPDATE warehouses_products SET quantity = ? WHERE product_id = ? AND +warehouse_id = ?',
    params: [quantity, id, DEFAULT_WAREHOUSE_ID],
  };
  return [
    before === null ? stockRow(id, quantity) : update,
    updateRow('products', id, { quantity }),
    ...buildAdjustmentRecord(id, countedStock(quantity - (before ?? 0)), 'Stock updated via item edit', createdBy),
  ];
}

/** The stock of an item that has none in the shop's warehouse yet. */
export const stockRow = (product_id: number | Computed, quantity: number): SqlStatement =>
  insertRow('warehouses_products', { product_id, warehouse_id: DEFAULT_WAREHOUSE_ID, quantity });

/** An item's stock before a write. */
interface StoredStock {
  /** In the shop's warehouse; null when the item has no stock there. */
  inWarehouse: number | null;
  /** As the screens show it. */
  shown: number;
}

export async function storedStock(exec: ErpExecutor, id: number): Promise<StoredStock> {
  const [item] = await exec.query<{ in_warehouse: number | null; quantity: number | null }>(
    `SELECT quantity, (SELECT quantity FROM warehouses_products AS stock WHERE stock.product_id = products.id AND +stock.warehouse_id = ?) AS in_warehouse
      FROM products WHERE id = ?`,
    [DEFAULT_WAREHOUSE_ID, id],
  );
  return { inWarehouse: item?.in_warehouse ?? null, shown: num(item?.in_warehouse ?? item?.quantity) };
}

/** Keeps a change of stock that no document explains, for the adjustments report. */
function buildAdjustmentRecord(
  product_id: number,
  delta: number,
  note: string,
  created_by: number,
  reason?: string,
): SqlStatement[] {
  if (delta === 0) return [];
  const now = new Date();
  const warehouse_id = DEFAULT_WAREHOUSE_ID;
  return [
    insertRow('adjustments', {
      date: now.toISOString(),
      reference_no: `ADJ-${now.getTime()}`,
      warehouse_id,
      note,
      reason: reason || null,
      created_by,
      department_id: 1,
    }),
    insertRow('adjustment_items', {
      adjustment_id: LAST_ROW_ID,
      product_id,
      quantity: Math.abs(delta),
      warehouse_id,
      type: delta > 0 ? 'addition' : 'subtraction',
      created_at: now.toISOString(),
    }),
  ];
}
