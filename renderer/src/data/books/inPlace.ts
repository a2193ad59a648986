import { firstIndex } from '#basics/firstIndex';

/** The rows that a list lost and gained. A changed row comes as a new object, so its old one is gone. */
export interface ListChange<Row> {
  gone: readonly Row[];
  added: readonly Row[];
}

export interface Stored {
  id: number;
}

/** The number that a list is ordered by: the lowest stands first. */
type Rank<Row> = (row: Row) => number;
export const oldestFirst = ({ id }: Stored): number => id;
export const newestFirst = ({ id }: Stored): number => -id;

/** Fills a list with other rows. The list stays the same object for everyone who holds it. No rows given, no change. */
export function replaceInPlace<Row>(target: Row[], rows: readonly Row[] | undefined): void {
  if (!rows) return;
  target.length = 0;
  for (const row of rows) target.push(row);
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
  const place = (rank: number, ...rows: Row[]): void => {
    const at = firstIndex(target, (row) => rankOf(row) >= rank);
    const holder = target[at];
    const isTaken = holder !== undefined && rankOf(holder) === rank;
    if (!isTaken && rows.length === 0) return;
    from = Math.min(from, at);
    left.push(...target.splice(at, isTaken ? 1 : 0, ...rows));
  };
  for (const rank of gone) place(rank);
  for (const row of put) place(rankOf(row), row);
  return { gone: left, added: put, from };
}

/** Goes through the keys of a table with their own types, where `Object.keys` answers any text. */
export function forEachKey<Table extends object>(table: Table, visit: (key: keyof Table & string) => void): void {
  for (const key in table) visit(key);
}
