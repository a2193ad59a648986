// What a question about a list is made of, and how its rows are read for one.
import { isFilled } from './cells';
import type { Cells, ListRow } from './domain';
import type { Mapping } from './table';
import { unitCalled } from './units';

/** Something that rows can mean in two ways. */
export interface Doubt {
  /** Tells it from others of its question, such as the word that it is about. */
  about?: string;
  rows: readonly ListRow[];
  text: string;
  /** With a single one, the rows are clear and nobody is asked. */
  answers: readonly Answer[];
  /** The cells that say it where a number is the answer. Without one, the rows stay as they are. */
  typed?: (figure: string) => Answer['cells'];
  /** The answer that holds until another one is chosen. Without one, the user has to choose. */
  usual?: string;
}

export interface Answer {
  id: string;
  label: string;
  /** The cells that say this, where the row's own ones don't. */
  cells?: (row: ListRow) => Cells;
  /** Why the rows stay out then. */
  leftOut?: string;
  /** 0 where the rows are about other records than the books have. */
  about?: 0;
}

export interface Question {
  id: string;
  /** Another question whose answer may settle this one. */
  after?: string;
  doubts: (
    rows: readonly ListRow[],
    mapping: Mapping,
    list: string,
    answers: Answers,
    headers: readonly string[],
  ) => readonly Doubt[];
  /** Finds which records the rows are about, once it is answered. */
  find?: (rows: readonly ListRow[]) => readonly ListRow[];
}

export const question = (about: Omit<Question, 'doubts'>, doubts: Question['doubts']): Question => ({
  ...about,
  doubts,
});

/** The answers to questions, by their ids. */
export type Answers = Readonly<Record<string, string>>;

/** A question as the page shows it. */
export interface Asked extends Pick<Doubt, 'text' | 'answers'> {
  id: string;
  /** What each row that the answer is about calls itself. */
  about: readonly string[];
  /** The id of the answer; none while the user has to choose. */
  answer?: string;
}

/** Rows that say one thing, so that nobody is asked. */
export const clear = (rows: readonly ListRow[], cells: Answer['cells']): Doubt => ({
  about: 'clear',
  rows,
  text: '',
  answers: [{ id: 'clear', label: '', cells }],
});

export const textIn = (row: ListRow | undefined, key: string): string => row?.cells[key] ?? '';

/** The words that a column uses, each with its rows. With many of them, the wrong column was chosen, and its rows are refused. */
export function wordsIn<T = ListRow>(rows: readonly T[], wordOf: (row: T) => string, most = 12): [string, T[]][] {
  const words = new Map<string, [string, T[]]>();
  for (const row of rows) {
    const word = wordOf(row);
    const known = words.get(word.toLowerCase());
    if (known) known[1].push(row);
    else if (word) words.set(word.toLowerCase(), [word, [row]]);
  }
  return words.size > most ? [] : [...words.values()];
}

/** The rows of each name. What is answered for one person says nothing of another, unless there are too many to ask about. */
export function byName(
  rows: readonly ListRow[],
  key = 'name',
): (readonly [name: string | undefined, readonly ListRow[]])[] {
  const names = wordsIn(rows, (row) => textIn(row, key));
  return names.length > 0 ? names : [[undefined, rows]];
}

/** What each row says of something, or else the last one above it that does. */
export function saidAbove<T>(rows: readonly ListRow[], read: (row: ListRow) => T): (row?: ListRow) => T | undefined {
  let said: T | undefined;
  const known = new Map(rows.map((row) => [row.number, (said = read(row) || said)]));
  return (row) => known.get(row?.number ?? 0);
}

/** Rows that are asked about together, and odd ones by their names. One answer for both would be wrong for some. */
export const apart = (rows: readonly ListRow[], isOdd: (row: ListRow) => boolean): ReturnType<typeof byName> => [
  [undefined, rows.filter((row) => !isOdd(row))],
  ...byName(rows.filter(isOdd)).map(([name = 'odd', ofName]) => [name, ofName] as const),
];

/** Stands for an empty cell among the words of a column. */
export const NOTHING = 'nothing';

export const inShort = (words: readonly string[]): string =>
  words
    .filter((word) => word !== NOTHING)
    .slice(0, 3)
    .join(', ');

/** The columns without a field that put the rows into a few groups, with the words by which they do. */
export const groupingsOf = (rows: readonly ListRow[]): [column: string, words: string[]][] =>
  Object.keys(rows[0]?.others ?? {}).flatMap((column) => {
    const words = wordsIn(rows, (row) => textBeside(row, column) || NOTHING).map(([word]) => word);
    const isOfWords = words.some((word) => word !== NOTHING) && words.every((word) => /\p{Letter}/u.test(word));
    return isOfWords ? [[column, words]] : [];
  });

/** What a row says beside its name that may be part of it: a size for a unit, or a column that feeds no field. */
export function textBeside({ cells: { unit = '', category = '' }, others = {} }: ListRow, column: string): string {
  const isSize = column === 'unit' && /\p{Number}/u.test(unit) && !unitCalled(unit);
  const { [column]: text = '' } =
    column === 'category' ? { category } : column === 'unit' ? { unit: isSize ? unit : '' } : others;
  // A long number is a phone's IMEI, or another code.
  return isFilled(text) && !/\d{8}/.test(text) ? text : '';
}
