import type { BatchLine, ItemInput } from '../records/items';
import { num } from '../records/values';
import { countedStock } from './stock';

// Batches are labels on an item's stock. Bills and sales move the stock and leave the labels alone, so some of the stock
// may be in no batch, and some of a batch may be sold.

export type Batches = NonNullable<ItemInput['batches']>;

interface BatchedStock {
  /** Null for a service. */
  stock: number | null;
  batches: Batches;
}

export const totalOf = (batches: Batches): number => batches.reduce((total, { qty }) => total + num(qty), 0);

/**
 * The stock after the batches have been changed. More in batches first names stock that was in none. Less in batches
 * first takes off what was sold. Only the rest arrives or goes. An item that loses its last batch keeps its stock.
 *
 * Bills and sales may have been stored since the form opened. What was in no batch, or sold, at either time counts.
 */
export function stockAfterBatches(batches: Batches, now: BatchedStock, opened: BatchedStock = now): number {
  const stockNow = num(now.stock);
  if (batches.length === 0) return stockNow;
  const more = totalOf(batches) - totalOf(now.batches);
  const inNoBatch = [now, opened].map(({ stock, batches }) => num(stock) - totalOf(batches));
  const arrived = Math.max(0, more - Math.max(0, ...inNoBatch));
  const gone = Math.max(0, -more + Math.min(0, ...inNoBatch));
  return countedStock(stockNow + arrived - gone);
}

/**
 * The batches that an edit leaves. A batch that another window has added, changed or removed since the form opened stays
 * so, unless the edit changes it too.
 */
export function batchesAfter(entered: Batches, opened: Batches, stored: readonly BatchLine[]): Batches {
  const addedByOthers = new Set(stored.filter(({ id }) => !opened.some((line) => line.id === id)));
  const kept = entered.flatMap(({ id, batchNo, qty }): Batches => {
    const was = id ? opened.find((line) => line.id === id) : undefined;
    if (!was) {
      // Two people may both name the delivery that has just come.
      const same = [...addedByOthers].find((line) => line.batchNo === batchNo.trim());
      if (same) addedByOthers.delete(same);
      return [{ id: same?.id, batchNo, qty }];
    }
    const is = stored.find((line) => line.id === id);
    const [isRenamed, isRecounted] = [batchNo !== was.batchNo, num(qty) !== num(was.qty)];
    if (!is) return isRenamed || isRecounted ? [{ batchNo, qty }] : [];
    return [{ id, batchNo: isRenamed ? batchNo : is.batchNo, qty: isRecounted ? qty : is.qty }];
  });
  return [...kept, ...addedByOthers];
}
