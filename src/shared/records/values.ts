import { groupBy } from '#basics/parts';

/** A stored value as a number: numbers as they are, texts by the number they begin with, anything else the fallback. */
export function num(value: unknown, fallback = 0): number {
  const number = typeof value === 'number' ? value : parseFloat(str(value));
  return Number.isFinite(number) ? number : fallback;
}

/** A stored value as text, empty when there is none. */
export function str(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === null || value === undefined ? '' : String(value);
}

/** A stored word that only another device or a later version knows. No rule speaks of it. */
export type UnknownWord = string & { readonly [unknownHere]: true };
declare const unknownHere: unique symbol;

/** A stored word such as a payment method, or the fallback. An unknown one stays, and so isn't lost on saving. */
export const word = <Word extends string>(value: unknown, fallback: Word): Word | UnknownWord =>
  (str(value) || fallback) as Word | UnknownWord;

/** Rows by the number in one of their columns, each group in the order given. */
export function groupByFk<Row extends object>(rows: readonly Row[], column: keyof Row): Map<number, Row[]> {
  return groupBy(rows, (row) => num(row[column]));
}
