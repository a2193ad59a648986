import { sum } from '#basics/sum';

/** Whether a text is an EAN or UPC, whose last digit follows from the others. */
export const isProductNumber = (code: string): boolean =>
  /^(\d{8}|\d{12,14})$/.test(code) && ean13CheckDigit(code.slice(0, -1)) === code.at(-1);

/** The digit that follows the others of an EAN-13, or of a shorter number, which is one without the zeros in front. */
export function ean13CheckDigit(digits: string): string {
  const weighted = [...digits].reverse().map((digit, place) => Number(digit) * (place % 2 === 0 ? 3 : 1));
  return String((10 - (sum(weighted) % 10)) % 10);
}
