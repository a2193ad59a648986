// The upper half of the page, from byte 0x80 on; its last byte is a blank that doesn't break.
const UPPER =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐' +
  '└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00A0';

const BYTES = new Map([...UPPER].map((char, index) => [char, 0x80 + index]));

/** The text as the printer can show it, one character for each column: what code page 437 lacks becomes "?", and marks
 *  that show nothing go. Nothing that is left can act as a command. */
export const printable = (text: string): string =>
  Array.from(text.normalize('NFC').replaceAll('\t', ' ').replace(/\p{Cf}/gu, ''), (char) => (BYTES.has(char) || /^[ -~]$/.test(char) ? char : '?')).join('');

/** Takes text from `printable`. */
export const toCodePage437 = (text: string): number[] => Array.from(text, (char) => BYTES.get(char) ?? char.charCodeAt(0));
