import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { num } from '../../records/values';
import { countedStock } from '../../rules/stock';
import { DEFAULT_WAREHOUSE_ID } from '../codes';
import { stockAfterCounts, type Count } from './movements';
import { insertRow, type Computed } from './rowStatements';
import { moveStock, storedStocks, type StockChanges } from './stock';

interface How {
  note?: string;
  reason?: string;
  /** What somebody has counted, by the id of the item. The changes are then how far these books were from it. */
  counts?: ReadonlyMap<number, Pick<Count, 'at' | 'reason'>>;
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

/** Stores what somebody has counted. */
export async function buildCounts(
  exec: ErpExecutor,
  counts: readonly Count[],
  createdBy: number,
  note?: string,
): Promise<SqlStatement[]> {
  if (counts.length === 0) return [];
  const before = await storedStocks(
    exec,
    counts.map(({ id }) => id),
  );
  const after = await stockAfterCounts(exec, counts);
  const found = new Map([...after].map(([id, stock]) => [id, countedStock(stock - num(before.get(id)))]));
  return buildAdjustStock(found, createdBy, { counts: new Map(counts.map((count) => [count.id, count])), note });
}

/** The stock of an item that has none in the shop's warehouse yet. */
export const stockRow = (product_id: number | Computed, quantity: number): SqlStatement =>
  insertRow('warehouses_products', { product_id, warehouse_id: DEFAULT_WAREHOUSE_ID, quantity });

/** Keeps changes of stock that no document explains, one for each item, so that none waits for another's id. */
function buildAdjustmentRecords(
  changes: StockChanges,
  createdBy: number,
  { reason, counts, note = 'Stock adjustment' }: How = {},
): SqlStatement[] {
  // A count says what is there also if it agrees with the books: another till may tell later of what was before it.
  const moved = [...changes].filter(([, delta]) => counts || delta !== 0);
  if (moved.length === 0) return [];
  const now = Date.now();
  const told = moved.map(([id, delta]) => {
    const { at, reason: why } = counts?.get(id) ?? { at: now, reason };
    return [id, delta, new Date(at).toISOString(), why || null];
  });
  const [list, warehouse] = [JSON.stringify(told), DEFAULT_WAREHOUSE_ID];
  return [
    {
      sql: `INSERT INTO adjustments (date, reference_no, warehouse_id, note, reason, created_by, department_id, is_count)
        SELECT value ->> 2, ?, ?, ?, value ->> 3, ?, 1, ? FROM json_each(?)`,
      params: [`ADJ-${now}`, warehouse, note, createdBy, Number(counts !== undefined), list],
    },
    {
      // The adjustments that were just written have the highest ids, without a gap.
      sql: `INSERT INTO adjustment_items (adjustment_id, product_id, quantity, warehouse_id, type, created_at)
        SELECT last_id - ? + key, value ->> 0, abs(value ->> 1), ?, iif(value ->> 1 < 0, 'subtraction', 'addition'), value ->> 2
        FROM json_each(?), (SELECT max(id) AS last_id FROM adjustments)`,
      params: [moved.length - 1, warehouse, list],
    },
  ];
}
