// The upper half of the page, from byte 0x80 on; its last byte is a blank that doesn't break.
const UPPER =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐' +
  '└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00A0';

const BYTES = new Map([...UPPER].map((char, index) => [char, 0x80 + index]));

const tidy = (text: string): string =>
  text
    .normalize('NFC')
    .replace(/[^\S\u00A0]/g, ' ')
    .replace(/\p{Cf}/gu, '');
const isPrintable = (char: string): boolean => BYTES.has(char) || /^[ -~]$/.test(char);

/**
 * Whether the text holds letters or signs that the printer doesn't have. Commands that strayed into a text are none.
 */
export const isBeyondCodePage437 = (text: string): boolean =>
  Array.from(tidy(text)).some((char) => !isPrintable(char) && !/\p{Cc}/u.test(char));

/**
 * The text as the printer can show it, one character for each column: what code page 437 lacks becomes "?", and marks
 * that show nothing go. Nothing that is left can act as a command.
 */
export const printable = (text: string): string =>
  Array.from(tidy(text), (char) => (isPrintable(char) ? char : '?')).join('');

/** Takes text from `printable`. */
export const toCodePage437 = (text: string): number[] =>
  Array.from(text, (char) => BYTES.get(char) ?? char.charCodeAt(0));
