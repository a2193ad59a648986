import { inLatinDigits } from '#basics/inLatinDigits';
import type { ItemInput } from '../records/items';

/** The fields with the codes that a scan finds an item by. */
export type ItemCodes = Pick<ItemInput, 'itemCode' | 'barcode' | 'boxBarcode' | 'altBarcodes'>;

/** What the labels of an item say that nobody has given a code. */
export const codeOnLabel = ({ id }: { id: number }): string => `ITEM${id}`;

/**
 * A code as a scanner reads it, whatever keyboard it is typed on. A book shows its ISBN as 978-969-0-10234-5, and its barcode
 * has the digits alone.
 */
export function asScanned(code: string): string {
  const written = inLatinDigits(code.trim());
  return ISBN.test(written) ? written.replace(/\D/g, '') : written;
}
const ISBN = /^97[89]([\p{Dash} ]?\d){10}$/u;

/** The form in which the till compares codes: neither letter case, nor blanks around them, nor the dashes of a book count. */
export const codeKey = (code: string): string => asScanned(code).toLowerCase();

/** Every code that finds the item: its own, that of its box, and the extra ones. */
export const codesOfItem = ({ itemCode = '', barcode = '', boxBarcode = '', altBarcodes = [] }: ItemCodes): string[] =>
  [itemCode, barcode, boxBarcode, ...altBarcodes].map(asScanned).filter(Boolean);

/** The codes that an item doesn't have yet. One that two items share from before stops no edit of other fields. */
export function newCodesOf(entered: ItemCodes, stored: ItemCodes = {}): string[] {
  const known = new Set(codesOfItem(stored).map(codeKey));
  return codesOfItem(entered).filter((code) => !known.has(codeKey(code)));
}

export const codeIsTaken = (code: string, itemName: string): string =>
  `“${itemName}” already has the code ${code}. Give this item another code.`;

/** The code of an item's box that a single piece carries too. A scan of it can't tell the two apart. */
export function boxCodeOnPiece({ boxBarcode = '', ...onPiece }: ItemCodes): string | undefined {
  const isOnPiece = codesOfItem(onPiece).some((code) => codeKey(code) === codeKey(boxBarcode));
  return isOnPiece ? boxBarcode.trim() : undefined;
}

/** Why an item can't have these codes by itself. One that has the same code on both from before can still be edited. */
export function whyCodesClash(
  entered: ItemCodes,
  stored: ItemCodes = {},
): { code: string; message: string } | undefined {
  const code = boxCodeOnPiece(entered);
  if (code === undefined || codeKey(code) === codeKey(boxCodeOnPiece(stored) ?? '')) return undefined;
  return { code, message: `A single piece has the code ${code} too. Give the box another code, or none.` };
}
