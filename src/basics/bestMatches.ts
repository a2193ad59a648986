import { comparable } from './comparable';

/** How well a text matches what was typed. The higher, the better. */
const MATCH = { none: 0, inside: 1, word: 2, start: 3, whole: 4 };

/**
 * How well a text matches what was typed: best when they are the same, then when it begins with it, then when one of its
 * words does, then when it contains it. Both are `comparable`.
 */
function matchOf(text: string, typed: string): number {
  let at = text.indexOf(typed);
  if (at < 0) return MATCH.none;
  if (at === 0) return text.length === typed.length ? MATCH.whole : MATCH.start;
  while (at > 0 && !beginsWord(text, at)) at = text.indexOf(typed, at + 1);
  return at > 0 ? MATCH.word : MATCH.inside;
}

const IN_WORD = /[\p{L}\p{M}\p{N}]/u;
const beginsWord = (text: string, at: number): boolean => !IN_WORD.test(text.charAt(at - 1));

/**
 * The rows whose text contains what was typed, best matches first, and after them those that only `othersOf` finds, such
 * as a phone number or a code. Rows that match equally well keep their order. A blank text finds all.
 */
export function bestMatches<Row>(
  rows: readonly Row[],
  typed: string,
  textOf: (row: Row) => string,
  othersOf?: (row: Row) => string,
): readonly Row[] {
  const sought = comparable(typed.trim());
  if (!sought) return rows;
  const found: Row[][] = [];
  const add = (place: number, row: Row): void => void (found[place] ??= []).push(row);
  for (const row of rows) {
    const match = matchOf(comparable(textOf(row)), sought);
    if (match !== MATCH.none) add(MATCH.whole - match, row);
    else if (othersOf && comparable(othersOf(row)).includes(sought)) add(MATCH.whole, row);
  }
  return found.flat();
}
