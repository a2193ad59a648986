import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerLine } from '../../records/documents';
import { withoutDust } from '../../rules/amounts';
import { withPricesThatFollow } from '../../rules/itemEdits';
import { readPrices } from '../read/items';
import { ITEM_COLUMNS } from './itemColumns';
import { changedColumns, updateRow } from './rowStatements';

/**
 * Gives the products of a purchase bill that have no purchase price yet the one that was paid, since profit and stock value
 * count by it. One that is there is the owner's to change. `baseQtys` are the lines' quantities in base units.
 */
export async function setFirstPurchasePrices(
  exec: ErpExecutor,
  lines: readonly LedgerLine[],
  baseQtys: readonly number[],
): Promise<SqlStatement[]> {
  const paid = new Map<number, number>();
  lines.forEach(({ itemId, qty, price }, i) => {
    const ofOne = withoutDust((qty * price) / (baseQtys[i] || Infinity));
    if (ofOne > 0 && !paid.has(itemId)) paid.set(itemId, ofOne);
  });
  const unpriced = await exec.query<{ id: number }>(
    `SELECT id FROM products WHERE id IN (SELECT value FROM json_each(?))
      AND coalesce(cost, 0) = 0 AND lower(coalesce(type, '')) <> 'service'`,
    [JSON.stringify([...paid.keys()])],
  );
  if (unpriced.length === 0) return [];
  const stored = await readPrices(
    exec,
    unpriced.map(({ id }) => id),
  );
  const updated_at = new Date().toISOString();
  return [...stored].map(([id, before]) => {
    const prices = withPricesThatFollow({ purchasePrice: paid.get(id) }, before);
    return updateRow('products', id, { ...changedColumns(ITEM_COLUMNS, prices), updated_at });
  });
}
