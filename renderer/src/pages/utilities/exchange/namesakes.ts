import { normLower } from '#data/books';
import type { ListColumn } from '#kit';
import type { RowValues } from './domain';

// An import finds records by their names. Two customers may share one, and so may two sizes of a product in a list.

/** What tells records of one name apart: the codes of a product, the phone of a party. All in the form that is compared. */
export interface Marks<T> {
  named: (name: string) => readonly T[];
  ofRow: (row: RowValues) => readonly string[];
  ofRecord: (record: T) => readonly string[];
}

const share = (some: readonly string[], others: ReadonlySet<string>): boolean => some.some((one) => others.has(one));

/**
 * The stored record that a row is about. Where several share its name, it is the one with the row's mark, or else the one
 * that the row agrees with in most cells.
 */
export function recordOf<T>(row: RowValues, marks: Marks<T>, columns: readonly ListColumn<T>[]): T | undefined {
  const named = marks.named(row.name ?? '');
  if (named.length < 2) return named[0];
  const ofRow = new Set(marks.ofRow(row));
  const marked = named.filter((record) => share(marks.ofRecord(record), ofRow));
  const agreement = (record: T): number =>
    columns.filter(({ key, value }) => String(value(record) ?? '') === row[key]).length;
  return (marked.length > 0 ? marked : named).reduce((best, next) => (agreement(next) > agreement(best) ? next : best));
}

interface MarkedRow {
  row: RowValues;
  marks: readonly string[];
  /** Its place in the file, counted from 1. */
  number: number;
}

/**
 * The rows that would overwrite another record of their name, with the number of that one's row. They share no mark with
 * it, nor with a stored record.
 */
export function namesakesAmong<T>(rows: readonly RowValues[], marks: Marks<T>): (readonly [RowValues, number])[] {
  const byName = new Map<string, MarkedRow[]>();
  for (const [index, row] of rows.entries()) {
    const marked = { row, marks: marks.ofRow(row), number: index + 1 };
    if (marked.marks.length === 0) continue;
    const name = normLower(row.name ?? '');
    const sameName = byName.get(name);
    if (sameName) sameName.push(marked);
    else byName.set(name, [marked]);
  }
  return [...byName].flatMap(([name, sameName]) => {
    if (sameName.length < 2) return [];
    return othersAmong(sameName, new Set(marks.named(name).flatMap(marks.ofRecord)));
  });
}

function othersAmong(sameName: readonly MarkedRow[], stored: ReadonlySet<string>): (readonly [RowValues, number])[] {
  const first = sameName.find(({ marks }) => share(marks, stored)) ?? sameName[0];
  if (!first) return [];
  const known = new Set([...stored, ...first.marks]);
  const others: (readonly [RowValues, number])[] = [];
  for (const { row, marks } of sameName)
    if (share(marks, known)) for (const mark of marks) known.add(mark);
    else others.push([row, first.number]);
  return others;
}
