import type { BatchLine, ItemInput } from '../records/items';
import { num } from '../records/values';

// Batches are labels on an item's stock. Neither ever moves the other.

export type Batches = NonNullable<ItemInput['batches']>;

/** The batches that an edit leaves. What another window has changed since stays, unless the edit changes it too. */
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
