/** Letters that Arabic and Urdu keyboards write with other codes, though they look alike. */
const ALIKE: Readonly<Record<string, string>> = { ي: 'ی', ى: 'ی', ك: 'ک', ه: 'ہ' };

/** A text as it is searched and compared with others: neither letter case nor the keyboard that wrote it counts. */
export const comparable = (text: string): string =>
  text.toLowerCase().replace(/[يىكه]/g, (letter) => ALIKE[letter] ?? letter);
