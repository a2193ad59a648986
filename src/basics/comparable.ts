import { inLatinDigits } from './inLatinDigits';

/** Letters, quotes and dashes that some keyboards and phones write with other codes, though they look alike. */
const ALIKE: Readonly<Record<string, string>> = {
  ...{ ي: 'ی', ى: 'ی', ك: 'ک', ه: 'ہ', ھ: 'ہ' },
  ...{ '“': '"', '”': '"', '″': '"', '‘': "'", '’': "'", '′': "'", '–': '-' },
};

/** What stands over or under Latin and Arabic letters, and is often left out: the accents of "é", the madda of "آ". */
const MARKS = /[\u0300-\u036f\u064b-\u065f\u0670]/g;

const NOT_ASCII = /[\u0080-\uffff]+/g;

const plain = (letters: string): string =>
  inLatinDigits(letters)
    .normalize('NFD')
    .replace(MARKS, '')
    .replace(/[يىكهھ“”″‘’′–]/g, (letter) => ALIKE[letter] ?? letter);

/** A text for searches and comparisons: neither case nor accents count, nor the keyboard that wrote it. */
export const comparable = (text: string): string => text.toLowerCase().replace(NOT_ASCII, plain);
