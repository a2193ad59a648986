import { firstIndex } from '#shared/erp/books';
import type { GroupsDelta } from '#shared/erp/delta';

/** What a list lost and gained. A changed row comes as a new object, so its old one is gone. */
export interface ListChange<Row> {
  gone: readonly Row[];
  added: readonly Row[];
}

export interface Stored {
  id: number;
}

/** What a list is ordered by: the lowest rank stands first. */
export type Rank<Row> = (row: Row) => number;
export const oldestFirst = ({ id }: Stored): number => id;
export const newestFirst = ({ id }: Stored): number => -id;

/** Fills a list with other rows. The list stays the same object for everyone who holds it. No rows given, no change. */
export function replaceInPlace<Row>(target: Row[], rows: readonly Row[] | undefined): void {
  if (!rows) return;
  target.length = 0;
  for (const row of rows) target.push(row);
}

/** Fills a map with other entries, as `replaceInPlace` does a list. */
export function replaceKeyedInPlace<Value>(
  target: Record<PropertyKey, Value>,
  next: Readonly<Record<PropertyKey, Value>> | undefined,
): void {
  if (!next) return;
  for (const key of Object.keys(target)) delete target[key];
  Object.assign(target, next);
}

/** Puts rows into an ordered list and takes others out by their rank. Up to the place `from` nothing has moved. */
export function mergeInPlace<Row>(
  target: Row[],
  put: readonly Row[],
  gone: readonly number[],
  rankOf: Rank<Row>,
): ListChange<Row> & { from: number } {
  const left: Row[] = [];
  let from = target.length;
  const placeOf = (rank: number): { place: number; taken: 0 | 1 } => {
    const place = firstIndex(target, (row) => rankOf(row) >= rank);
    const row = target[place];
    from = Math.min(from, place);
    return { place, taken: row !== undefined && rankOf(row) === rank ? 1 : 0 };
  };
  for (const rank of gone) {
    const { place, taken } = placeOf(rank);
    left.push(...target.splice(place, taken));
  }
  for (const row of put) {
    const { place, taken } = placeOf(rankOf(row));
    left.push(...target.splice(place, taken, row));
  }
  return { gone: left, added: put, from };
}

/** Merges changes into lists that are kept by group, newest first, and answers the lists that changed. */
export function mergeGroupsInPlace<Row extends Stored>(
  target: Record<number, Row[]>,
  changes: GroupsDelta<number, Row> = {},
): Row[][] {
  const changed: Row[][] = [];
  for (const [key, change] of Object.entries(changes)) {
    const group = Number(key);
    if (change) {
      const list = (target[group] ??= []);
      mergeInPlace(
        list,
        change.put ?? [],
        (change.gone ?? []).map((id) => -id),
        newestFirst,
      );
      changed.push(list);
    } else {
      delete target[group];
    }
  }
  return changed;
}
