import type { BatchLine, ItemInput } from '../records/items';
import { num } from '../records/values';

// Batches are labels on an item's stock. Neither ever moves the other.

export type Batches = NonNullable<ItemInput['batches']>;

/** The batches that an edit leaves. What another window has changed since stays, unless the edit changes it too. */
export function batchesAfter(entered: Batches, opened: Batches, now: readonly BatchLine[]): Batches {
  const stored = now.map((line) => ({ ...line }));
  // What a sync has brought stands in new rows, so a batch is known by its number there.
  for (const { id, batchNo } of opened) {
    const isHere = stored.some((line) => line.id === id);
    const same = isHere ? undefined : stored.find((line) => line.batchNo === batchNo && !isIn(opened, line));
    if (same && id) same.id = id;
  }
  const addedByOthers = new Set(stored.filter((line) => !isIn(opened, line)));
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

const isIn = (batches: Batches, { id }: BatchLine): boolean => batches.some((line) => line.id === id);
