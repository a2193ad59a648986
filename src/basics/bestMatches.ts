import { comparable } from './comparable';
import { hasWord, wordsFinder } from './textSearch';

/** How well a text matches what was typed. The higher, the better. */
const MATCH = { none: 0, words: 1, inside: 2, word: 3, start: 4, whole: 5 };

/** How well a text matches, best when it is the same, least when it only has the words. Both are `comparable`. */
function matchOf(text: string, typed: string, hasWords: (text: string) => boolean): number {
  const at = text.indexOf(typed);
  if (at < 0) return hasWords(text) ? MATCH.words : MATCH.none;
  if (at === 0) return text.length === typed.length ? MATCH.whole : MATCH.start;
  return hasWord(text, typed) ? MATCH.word : MATCH.inside;
}

/**
 * The rows whose text contains what was typed or has its words, best matches first, and after them those that only
 * `othersOf` finds, such as a phone number or a code. Of rows that match equally well, those come first in which the last
 * word is a whole one: "men s" means "Men's Shirt S". The others keep their order. A blank text finds all.
 */
export function bestMatches<Row>(
  rows: readonly Row[],
  typed: string,
  textOf: (row: Row) => string,
  othersOf?: (row: Row) => string,
): readonly Row[] {
  const sought = comparable(typed.trim());
  if (!sought) return rows;
  const hasWords = wordsFinder(sought);
  const lastWord = ` ${sought.slice(sought.lastIndexOf(' ') + 1)} `;
  const found: Row[][] = [];
  const add = (place: number, row: Row): void => void (found[place] ??= []).push(row);
  for (const row of rows) {
    const text = comparable(textOf(row));
    const match = matchOf(text, sought, hasWords);
    if (match !== MATCH.none) add(2 * (MATCH.whole - match) + Number(!` ${text} `.includes(lastWord)), row);
    else if (othersOf && comparable(othersOf(row)).includes(sought)) add(2 * MATCH.whole, row);
  }
  return found.flat();
}
