// How the rows of a list find the records that they are about, and how an import tells of a record.
import { normLower } from '#data/books';
import type { ListColumn } from '#kit';
import { Refusal, type LeftOut, type ListRow } from './domain';

/** How records of one kind are found by what a row says. */
export interface Finder<T> {
  named: (name: string) => readonly T[];
  /** What an export says of a record. */
  columns: readonly ListColumn<T>[];
  /** The phone or code that tells a row from others of its name; empty without one. */
  markOf: (row: ListRow) => string;
  hasMark: (record: T, mark: string) => boolean;
}

/**
 * The stored record that a row is about: the one with its name. Where several share it, it's the one that the row was
 * exported from, or has the phone or code of.
 */
export function recordOf<T>(row: ListRow, { named, columns, markOf, hasMark }: Finder<T>): T | undefined {
  const records = named(row.cells.name ?? '');
  if (records.length < 2 && !row.isOther) return records[0];
  const isExported = (record: T): boolean =>
    columns.every(({ key, value }) => !row.cells[key] || row.cells[key] === String(value(record) ?? ''));
  const isMarked = (record: T): boolean => hasMark(record, markOf(row));
  return records.find(isExported) ?? records.find(isMarked) ?? (row.isOther ? undefined : records[0]);
}

/** Puts the rows about one record together. Two of a name with other phones or codes are two records. */
export function gatherBy<T extends { id: number }>(rows: readonly ListRow[], finder: Finder<T>): ListRow[][] {
  const found = rows.map((row) => ({ row, record: recordOf(row, finder), mark: finder.markOf(row) }));
  const marks = new Map<number | string, string>();
  for (const { record, mark } of found) if (record && finder.hasMark(record, mark)) marks.set(record.id, mark);
  const records = new Map<number | string, ListRow[]>();
  for (const { row, record, mark } of found) {
    const key = record?.id ?? (normLower(row.cells.name ?? '') || `row ${row.number}`);
    if (mark && !marks.has(key)) marks.set(key, mark);
    const isOther = mark !== '' && marks.get(key) !== mark;
    const own = isOther ? `${key} ${mark}` : key;
    records.set(own, [...(records.get(own) ?? []), isOther ? { ...row, isOther } : row]);
  }
  return [...records.values()];
}

/** What a page says of a record: texts with "{}" where their value belongs. */
export type Facts = Readonly<Record<string, string>>;

/** The facts of a record in one line, with what was said before where that changes. */
export const tell = (facts: Facts, before?: Facts): string =>
  Object.entries(facts)
    .filter(([text, value]) => value || before?.[text])
    .map(([text, value]) => {
      const was = before && before[text] !== value ? ` (before: ${before[text] || 'none'})` : '';
      return text.replace('{}', () => `${value || 'none'}${was}`);
    })
    .join(' · ');

/** What rows about one record say together, and those that are left out, as they can't be read or say another figure. */
export function saidBy<Said extends object>(
  rows: readonly ListRow[],
  read: (row: ListRow) => Said,
): { said: Said; leftOut: LeftOut[] } {
  let said: Said | undefined;
  const leftOut: LeftOut[] = [];
  for (const row of rows)
    try {
      const next = read(row);
      const isOther = ([field, figure]: [string, unknown]): boolean =>
        typeof figure === 'number' &&
        figure !== 0 &&
        Object.entries(next).some(([key, one]) => key === field && one && one !== figure);
      if (Object.entries(said ?? {}).some(isOther))
        throw new Refusal(
          `another row says something else about “${row.cells.name?.trim()}”. Leave one of the two out`,
        );
      // Beside the stock in another row, the 0 of a batch that is sold says nothing.
      said = { ...next, ...Object.fromEntries(Object.entries(said ?? {}).filter(([, one]) => one)) };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      leftOut.push({ row: row.number, why: error.message });
    }
  if (!said) throw new Refusal(leftOut[0]?.why);
  return { said, leftOut };
}
