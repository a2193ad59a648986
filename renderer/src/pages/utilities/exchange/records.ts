// How the rows of a list find the records that they are about, and how an import tells of a record.
import { normLower } from '#data/books';
import { isSameName } from '#shared/rules/sameName';
import { Refusal, type Cells, type LeftOut, type ListRow } from './domain';

/** How records of one kind are found by what a row says. */
export interface Finder<T> {
  /** The column that a list needs where several records have one name. */
  toldBy: string;
  named: (name: string) => readonly T[];
  /** What tells records of one name apart, such as a phone or a code: as a row gives it, and as a record has it. */
  marksIn: (cells: Cells) => readonly string[];
  marksOf: (record: T) => readonly string[];
  /** What tells them apart where none of those does, such as a town. */
  placeOf?: (record: T | Cells) => string;
}

type Named = Pick<ListRow, 'cells' | 'about'>;

/** The stored records that a row can be about: those of its name and, where several share that, of its phone or code. */
export function recordsOf<T extends { id: number }>({ cells, about }: Named, finder: Finder<T>): readonly T[] {
  const called = finder.named(cells.name ?? '');
  if (about !== undefined) return called.filter(({ id }) => id === about);
  if (called.length < 2) return called;
  const marks = finder.marksIn(cells);
  const marked = called.filter((record) => finder.marksOf(record).some((mark) => marks.includes(mark)));
  if (marked.length > 0) return marked;
  const place = finder.placeOf?.(cells);
  const there = called.filter((record) => place && finder.placeOf?.(record) === place);
  return there.length > 0 ? there : called;
}

/** The stored record that a row is about, if there is one and no other that it can be. */
export function clearRecordOf<T extends { id: number }>(row: ListRow, finder: Finder<T>): T | undefined {
  const [record, another] = recordsOf(row, finder);
  return another ? undefined : record;
}

/** The same, to be stored. Throws a `Refusal` where it can be several. */
export const recordOf = <T extends { id: number }>(row: Named, finder: Finder<T>): T | undefined =>
  onlyOne(recordsOf(row, finder), row.cells.name, finder);

export function onlyOne<T>(records: readonly T[], name = '', { toldBy }: Finder<T>): T | undefined {
  if (records.length < 2) return records[0];
  throw new Refusal(`${records.length} in the books are called “${name}”. Add a column with their ${toldBy}`);
}

/** The cell with a new name for the record that the row's own name finds. */
export const NEW_NAME = 'new name';

/** The name that a row gives its record. A list may change its letter case, but not the keyboard that wrote it. */
export const nameFor = ({ name = '', [NEW_NAME]: given }: Cells, stored?: { name: string }): string =>
  given ?? (stored && stored.name.toLowerCase() !== name.toLowerCase() ? stored.name : name);

/** What to tell of a record that gets another name. */
export const renamed = (name: string, stored?: { name: string }): string =>
  stored && !isSameName(name, stored.name) ? `called “${stored.name}” until now · ` : '';

/** Puts the rows about one record together. Two of a name with other phones or codes are two records. */
export function gatherBy<T extends { id: number }>(rows: readonly ListRow[], finder: Finder<T>): ListRow[][] {
  const found = rows.map((row) => {
    const [record, another] = recordsOf(row, finder);
    return { row, record, isUnclear: another !== undefined, marks: finder.marksIn(row.cells) };
  });
  const known = new Map<number | string, readonly string[]>();
  for (const { record, marks } of found)
    if (record && finder.marksOf(record).some((mark) => marks.includes(mark)))
      known.set(record.id, finder.marksOf(record));
  const records = new Map<number | string, ListRow[]>();
  for (const { row, record, isUnclear, marks } of found) {
    const name = normLower(row.cells.name ?? '');
    const key = isUnclear || !name ? `row ${row.number}` : (record?.id ?? name);
    if (marks.length > 0 && !known.has(key)) known.set(key, marks);
    const isOther = marks.length > 0 && !known.get(key)?.some((mark) => marks.includes(mark));
    const own = isOther ? `${key} ${marks[0]}` : key;
    records.set(own, [...(records.get(own) ?? []), isOther ? { ...row, about: 0 } : row]);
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

/** What rows about one record say together, and those that can't be read. Where figures differ, the first ones count. */
export function saidBy<Said extends object>(
  rows: readonly ListRow[],
  read: (row: ListRow) => Said,
): { said: Said; leftOut: LeftOut[]; odd: string | false } {
  let said: Said | undefined;
  let areOther = false;
  const leftOut: LeftOut[] = [];
  for (const row of rows)
    try {
      const next = read(row);
      const isOther = ([field, figure]: [string, unknown]): boolean =>
        typeof figure === 'number' &&
        figure !== 0 &&
        Object.entries(next).some(([key, one]) => key === field && one && one !== figure);
      areOther ||= Object.entries(said ?? {}).some(isOther);
      // Beside the stock in another row, the 0 of a batch that is sold says nothing.
      said = { ...next, ...Object.fromEntries(Object.entries(said ?? {}).filter(([, one]) => one)) };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      leftOut.push({ row: row.number, why: error.message });
    }
  if (!said) throw new Refusal(leftOut[0]?.why, leftOut);
  return { said, leftOut, odd: areOther && 'its rows have several prices or figures, and the first ones count' };
}
