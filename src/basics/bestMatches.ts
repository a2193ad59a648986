import { comparable } from './comparable';
import { hasWord, typedWords, unpunctuatedFor, withoutPunctuation, wordsFinder } from './textSearch';

/** How well a text matches what was typed. The higher, the better. */
const MATCH = { none: 0, words: 1, inside: 2, word: 3, start: 4, whole: 5 };

/** Makes a function that tells how well a text matches: best when it is the same, least when it only has the words. */
function matcherFor(typed: string): (text: string) => number {
  const hasWords = wordsFinder(typed);
  return (text) => {
    const at = text.indexOf(typed);
    if (at < 0) return hasWords(text) ? MATCH.words : MATCH.none;
    if (at === 0) return text.length === typed.length ? MATCH.whole : MATCH.start;
    return hasWord(text, typed) ? MATCH.word : MATCH.inside;
  };
}

/** What parts the words of a text. "1L" is two, but "men's" is one, or its s would be a size. */
const BETWEEN_WORDS = /(?<=\d)(?=[^\d\s.,])|[^\p{L}\p{M}\p{N}.'-]+/gu;

/** How many of these words stand in a text as whole ones, and where the last one does. */
function wholeWords(text: string, words: readonly string[]): { count: number; lastAt: number } {
  const spaced = ` ${text.replace(BETWEEN_WORDS, ' ')} `;
  const places = words.map((word) => spaced.indexOf(` ${word} `));
  const last = places.at(-1) ?? -1;
  return { count: places.filter((at) => at >= 0).length, lastAt: last < 0 ? Number.MAX_SAFE_INTEGER : last };
}

/** How closely a text has what was typed: as it stands, and each of its words as a whole one. Both are `comparable`. */
export const closenessOf = (text: string, typed: string): number =>
  Number(text.includes(typed)) + wholeWords(text, typedWords(typed)).count;

/**
 * The rows whose text contains what was typed or has its words, best matches first, and after them those that only
 * `othersOf` finds, such as a phone number or a code. Of rows that match equally well, those come first that have more of the
 * typed words as whole ones, and then the sooner the last one stands there: "shirt m mid" means "Shirt M Midnight", and
 * "bella 30" "Belladonna 30, 30 ml" before "Belladonna 200, 30 ml". The others keep their order. A blank text finds all.
 */
export function bestMatches<Row>(
  rows: readonly Row[],
  typed: string,
  textOf: (row: Row) => string,
  othersOf?: (row: Row) => string,
): readonly Row[] {
  const sought = comparable(typed.trim());
  if (!sought) return rows;
  const words = typedWords(sought);
  const plain = unpunctuatedFor(sought);
  const [matchOf, matchOfPlain] = [matcherFor(sought), matcherFor(withoutPunctuation(sought))];
  const found: { row: Row; match: number; count: number; lastAt: number }[] = [];
  for (const row of rows) {
    const text = comparable(textOf(row));
    const match = matchOf(text) || matchOfPlain(plain(text));
    const isFound = match !== MATCH.none;
    if (!isFound && !(othersOf && comparable(othersOf(row)).includes(sought))) continue;
    found.push({ row, match, ...wholeWords(isFound ? text : '', words) });
  }
  return found.sort((a, b) => b.match - a.match || b.count - a.count || a.lastAt - b.lastAt).map(({ row }) => row);
}
