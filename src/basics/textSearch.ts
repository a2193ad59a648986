import { comparable } from './comparable';

const IN_WORD = /[\p{L}\p{M}\p{N}]/u;
const LETTER = /[\p{L}\p{M}]/u;
const DIGIT = /\d/;

/** Whether a word of a text begins with what was typed: "up" in "7up", but not the number "10" in "Class 100". */
export function hasWord(text: string, typed: string): boolean {
  const inWord = DIGIT.test(typed.charAt(0)) ? IN_WORD : LETTER;
  const endsInDigit = DIGIT.test(typed.slice(-1));
  for (let at = text.indexOf(typed); at >= 0; at = text.indexOf(typed, at + 1)) {
    const isCut = endsInDigit && DIGIT.test(text.charAt(at + typed.length));
    if (!isCut && !inWord.test(text.charAt(at - 1))) return true;
  }
  return false;
}

/** Makes a function that tells whether a text has each of several typed words, in any order. */
export function wordsFinder(typed: string): (text: string) => boolean {
  const words = typed.split(/\s+/);
  return (text) => words.length > 1 && words.every((word) => hasWord(text, word));
}

/** Makes a function that tells whether a `comparable` text has what was typed, or its words in any order. */
export function finderFor(typed: string): (text: string) => boolean {
  const sought = comparable(typed.trim());
  const hasWords = wordsFinder(sought);
  return (text) => text.includes(sought) || hasWords(text);
}
