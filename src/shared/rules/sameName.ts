import { str } from '../records/values';

/** The form in which the names of two records are compared: neither letter case nor blanks count. */
const nameKey = (name: unknown): string => str(name).replace(/\s+/g, '').toLowerCase();

export const isSameName = (one: unknown, other: unknown): boolean => nameKey(one) === nameKey(other);
