import { comparable } from './comparable';

const DIGIT = /\d/;
const ENDS_IN_LETTER = /[\p{L}\p{M}]$/u;
const ENDS_IN_WORD_OR_POINT = /[\p{L}\p{M}\p{N}]$|\d\.$/u;
const GOES_ON = /^\.?\d/;

/** Whether a word of a text begins with what was typed: "up" in "7up", but no part of a number, as "10" in "100" or "1.10". */
export function hasWord(text: string, typed: string): boolean {
  const inWord = DIGIT.test(typed.charAt(0)) ? ENDS_IN_WORD_OR_POINT : ENDS_IN_LETTER;
  const endsInDigit = DIGIT.test(typed.slice(-1));
  for (let at = text.indexOf(typed); at >= 0; at = text.indexOf(typed, at + 1)) {
    const end = at + typed.length;
    const isCut = endsInDigit && GOES_ON.test(text.slice(end, end + 2));
    if (!isCut && !inWord.test(text.slice(Math.max(at - 2, 0), at))) return true;
  }
  return false;
}

/** "1kg" is two, as in "1 kg". */
export const typedWords = (typed: string): string[] => typed.split(/\s+|(?<=\d)(?=\p{L})/u);

/** Makes a function that tells whether a text has each of several typed words, in any order. */
export function wordsFinder(typed: string): (text: string) => boolean {
  const words = typedWords(typed);
  return (text) => words.length > 1 && words.every((word) => hasWord(text, word));
}

/** Marks in a word, which people leave out as they type: "lays" is "Lay's", and "b12" is "B-12". */
const MARKS = /(?<=[\p{L}\p{M}\p{N}])['.-](?=\p{L})|(?<=[\p{L}\p{M}])['.-](?=\p{N})/gu;

export const withoutPunctuation = (text: string): string => text.replace(MARKS, '');

/** Makes a function that gives texts without those marks, but an empty one where what was typed can't be found so either. */
export function unpunctuatedFor(typed: string): (text: string) => string {
  const words = withoutPunctuation(typed).split(/\s+/);
  const longest = words.reduce((one, other) => (other.length > one.length ? other : one));
  const letters = [...longest].map((letter) => letter.replace(/[$()*+./?[\\\]^{|}-]/, '\\$&'));
  // A list may have a million texts, and few of them can have the word.
  const mayHave = new RegExp(letters.join("['.-]?"));
  return (text) => (mayHave.test(text) ? withoutPunctuation(text) : '');
}

/**
 * Makes a function that tells whether a `comparable` text has what was typed, or its words in any order, with or without the
 * marks in them.
 */
export function finderFor(typed: string): (text: string) => boolean {
  const sought = comparable(typed.trim());
  const plain = unpunctuatedFor(sought);
  const [isIn, isInPlain] = [isInFor(sought), isInFor(withoutPunctuation(sought))];
  return (text) => isIn(text) || isInPlain(plain(text));
}

function isInFor(sought: string): (text: string) => boolean {
  const hasWords = wordsFinder(sought);
  return (text) => text.includes(sought) || hasWords(text);
}
