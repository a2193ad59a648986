/** They say what somebody wants to do with a thing, or nothing: "add customer", "change the language". */
const BESIDE_THE_POINT = new Set('add new create make change edit a an the my settings'.split(' '));

/**
 * Whether each word of a query begins some word of the text, in any order. Its plain form counts too: "sale" for
 * "sales".
 */
export function hasWords(query: string, text: string): boolean {
  const typed = wordsOf(query);
  const telling = typed.filter((word) => !BESIDE_THE_POINT.has(word));
  const sought = telling.length > 0 ? telling : typed;
  const words = ` ${wordsOf(text).join(' ')}`;
  const has = (word: string): boolean => words.includes(` ${word}`);
  return sought.length > 0 && sought.every((word) => has(word) || has(plainForm(word)));
}

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/** The singular of an English plural. A word such as "pos" or "gas" is too short to be one. */
const plainForm = (word: string): string =>
  word.length > 3 ? word.replace(/ies$/, 'y').replace(/(?<=[sx])es$|s$/, '') : word;
