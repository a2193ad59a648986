import { comparable } from './comparable';
import { hasWord, unpunctuatedFor, withoutPunctuation, wordsFinder } from './textSearch';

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

/** Where the last typed word stands in a text as a whole one, as the 1 does in "1L"; -1 if it doesn't. */
const lastWordAt = (text: string, typed: string): number =>
  ` ${text.replace(/\d(?=[^\d\s.,])/g, '$& ')} `.indexOf(` ${typed.slice(typed.lastIndexOf(' ') + 1)} `);

/**
 * How closely a text has what was typed, from 0 to 2: as it stands, and with its last word as a whole one. Both are
 * `comparable`.
 */
export const closenessOf = (text: string, typed: string): number =>
  Number(text.includes(typed)) + Number(lastWordAt(text, typed) >= 0);

/**
 * The rows whose text contains what was typed or has its words, best matches first, and after them those that only
 * `othersOf` finds, such as a phone number or a code. Of rows that match equally well, those come first in which the last
 * word is a whole one, and the sooner it stands there: "men s" means "Men's Shirt S", and "bella 30" "Belladonna 30, 30 ml"
 * before "Belladonna 200, 30 ml". The others keep their order. A blank text finds all.
 */
export function bestMatches<Row>(
  rows: readonly Row[],
  typed: string,
  textOf: (row: Row) => string,
  othersOf?: (row: Row) => string,
): readonly Row[] {
  const sought = comparable(typed.trim());
  if (!sought) return rows;
  const plain = unpunctuatedFor(sought);
  const [matchOf, matchOfPlain] = [matcherFor(sought), matcherFor(withoutPunctuation(sought))];
  const found: { row: Row; match: number; at: number }[] = [];
  for (const row of rows) {
    const text = comparable(textOf(row));
    const match = matchOf(text) || matchOfPlain(plain(text));
    const isFound = match !== MATCH.none;
    if (!isFound && !(othersOf && comparable(othersOf(row)).includes(sought))) continue;
    const at = isFound ? lastWordAt(text, sought) : 0;
    found.push({ row, match, at: at < 0 ? Number.MAX_SAFE_INTEGER : at });
  }
  return found.sort((a, b) => b.match - a.match || a.at - b.at).map(({ row }) => row);
}
