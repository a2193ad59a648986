import { str } from '../records/values';

/** A name as it is stored. Who types two blanks in it, or one behind it, means one or none. */
export const tidyName = (typed: string): string => withoutMarks(typed).trim().replace(/\s+/g, ' ');

/** A text without the unseen marks for the direction of writing that come along when Urdu, or a phone number, is copied. */
export const withoutMarks = (text: string): string => text.replace(/\p{Bidi_Control}/gu, '');

/** The form in which the names of two records are compared: neither letter case nor blanks count. */
const nameKey = (name: unknown): string => str(name).replace(/\s+/g, '').toLowerCase();

export const isSameName = (one: unknown, other: unknown): boolean => nameKey(one) === nameKey(other);

/** The words of a name, which a blank or a sign more or less makes no other one. "1.5" is no 15. */
export const wordsOfName = (name: string): string[] =>
  name.split(/(?<!\p{N})[^\p{L}\p{M}\p{N}]+|[^\p{L}\p{M}\p{N}]+(?!\p{N})/u);
