// The characters from byte 0x80 on. The last one is a non-breaking space.
const UPPER =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐' +
  '└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00A0';

const BYTES = new Map([...UPPER].map((char, index) => [char, 0x80 + index]));

/** Signs that phones and word processors type by themselves. Drawing a whole line for one takes the printer seconds. */
const PLAIN: Record<string, string> = {
  '‘': "'",
  '’': "'",
  '“': '"',
  '”': '"',
  '–': '-',
  '—': '-',
  '…': '...',
  '×': 'x',
};

const tidy = (text: string): string =>
  text
    .normalize('NFC')
    .replace(/[‘’“”–—…×]/g, (sign) => PLAIN[sign] ?? sign)
    .replace(/[^\S\u00A0]/g, ' ')
    .replace(/\p{Cf}/gu, '');
const isPrintable = (char: string): boolean => BYTES.has(char) || /^[ -~]$/.test(char);

/** Whether the text has letters or signs that the printer lacks. Control characters don't count. */
export const isBeyondCodePage437 = (text: string): boolean =>
  Array.from(tidy(text)).some((char) => !isPrintable(char) && !/\p{Cc}/u.test(char));

/** The text as the printer can show it, a character for each column. Anything else, commands too, becomes "?". */
export const printable = (text: string): string =>
  Array.from(tidy(text), (char) => (isPrintable(char) ? char : '?')).join('');

/** The bytes of a text that `printable` has cleaned. */
export const toCodePage437 = (text: string): number[] =>
  Array.from(text, (char) => BYTES.get(char) ?? char.charCodeAt(0));
