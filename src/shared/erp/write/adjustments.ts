import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { num } from '../../records/values';
import { countedStock } from '../../rules/stock';
import { DEFAULT_WAREHOUSE_ID } from '../codes';
import type { ErpWriteOp } from '../writeOp';
import { insertRow, updateRow, type Computed } from './rowStatements';
import { moveStock, type StockChanges } from './stock';

interface How extends Pick<ErpWriteOp<'adjustStock'>, 'reason' | 'isCount'> {
  note?: string;
  /** How many milliseconds ago each item was counted, by its id. */
  ages?: ReadonlyMap<number, number>;
}

/** Changes the stock of items, also below zero. */
export function buildAdjustStock(changes: StockChanges, createdBy: number, how?: How): SqlStatement[] {
  return [
    ...moveStock(changes),
    {
      sql: `UPDATE products SET quantity = coalesce(quantity, 0) + delta, updated_at = ?
        FROM (SELECT value ->> 0 AS item_id, value ->> 1 AS delta FROM json_each(?)) WHERE products.id = item_id`,
      params: [new Date().toISOString(), JSON.stringify([...changes])],
    },
    ...buildAdjustmentRecords(changes, createdBy, how),
  ];
}

/** Sets an item's stock, whatever it was. Whoever types it has counted. */
export function setStock(id: number, before: number | null, quantity: number, createdBy: number): SqlStatement[] {
  const update: SqlStatement = {
    sql: 'UPDATE warehouses_products SET quantity = ? WHERE product_id = ? AND +warehouse_id = ?',
    params: [quantity, id, DEFAULT_WAREHOUSE_ID],
  };
  return [
    before === null ? stockRow(id, quantity) : update,
    updateRow('products', id, { quantity }),
    ...buildAdjustmentRecords(new Map([[id, countedStock(quantity - (before ?? 0))]]), createdBy, {
      note: 'Stock updated via item edit',
      isCount: true,
    }),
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

/** Keeps changes of stock that no document explains, one for each item, so that none waits for another's id. */
function buildAdjustmentRecords(
  changes: StockChanges,
  createdBy: number,
  { reason, isCount = false, note = 'Stock adjustment', ages }: How = {},
): SqlStatement[] {
  const moved = [...changes].filter(([, delta]) => delta !== 0);
  if (moved.length === 0) return [];
  const now = Date.now();
  const dated = moved.map(([id, delta]) => [id, delta, new Date(now - (ages?.get(id) ?? 0)).toISOString()]);
  const [list, warehouse] = [JSON.stringify(dated), DEFAULT_WAREHOUSE_ID];
  return [
    {
      sql: `INSERT INTO adjustments (date, reference_no, warehouse_id, note, reason, created_by, department_id, is_count)
        SELECT value ->> 2, ?, ?, ?, ?, ?, 1, ? FROM json_each(?)`,
      params: [`ADJ-${now}`, warehouse, note, reason || null, createdBy, Number(isCount), list],
    },
    {
      // The adjustments that were just written have the highest ids, without a gap.
      sql: `INSERT INTO adjustment_items (adjustment_id, product_id, quantity, warehouse_id, type, created_at)
        SELECT last_id - ? + key, value ->> 0, abs(value ->> 1), ?, iif(value ->> 1 > 0, 'addition', 'subtraction'), value ->> 2
        FROM json_each(?), (SELECT max(id) AS last_id FROM adjustments)`,
      params: [moved.length - 1, warehouse, list],
    },
  ];
}
