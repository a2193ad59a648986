import { isNameIn } from './isNameIn';

/** The entry of a table under a name that comes from outside, such as from stored settings. */
export const lookUp = <T>(table: Readonly<Record<string, T>>, name: string): T | undefined =>
  isNameIn(table, name) ? table[name] : undefined;
