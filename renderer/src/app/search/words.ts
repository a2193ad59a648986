import { comparable } from '#basics/comparable';

/** They say what somebody wants to do with a thing, or nothing: "add customer", "change the language". */
const BESIDE_THE_POINT = new Set('add new create make change edit a an the my settings'.split(' '));

/** Makes a test for texts: each word of a query, or its plain form, has to begin some word there. */
export function wordFinderFor(query: string): (text: string) => boolean {
  // "inv-" begins a number, and no word.
  const typed = comparable(query).match(/[\p{L}\p{M}\p{N}-]+/gu) ?? [];
  const telling = typed.filter((word) => !BESIDE_THE_POINT.has(word));
  const sought = (telling.length > 0 ? telling : typed).map((word) => [` ${word}`, ` ${plainForm(word)}`] as const);
  return (text) => {
    const words = spaced(text);
    return sought.length > 0 && sought.every(([word, plain]) => words.includes(word) || words.includes(plain));
  };
}

const known = new Map<string, string>();

/** The words of a text, each after a blank. The texts are always the same few hundred names, so they are kept. */
function spaced(text: string): string {
  let words = known.get(text);
  if (words === undefined) known.set(text, (words = ` ${wordsOf(text).join(' ')}`));
  return words;
}

const wordsOf = (text: string): string[] => comparable(text).match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/** The singular of an English plural. A word such as "pos" or "gas" is too short to be one. */
const plainForm = (word: string): string =>
  word.length > 3 ? word.replace(/ies$/, 'y').replace(/(?<=[sx])es$|s$/, '') : word;
