import type { ItemInput } from '../records/items';

/** The fields with the codes that a scan finds an item by. */
export type ItemCodes = Pick<ItemInput, 'itemCode' | 'barcode' | 'boxBarcode' | 'altBarcodes'>;

/** The form in which the till compares codes: neither letter case nor blanks around them count. */
export const codeKey = (code: string): string => code.trim().toLowerCase();

/** Every code that finds the item: its own, that of its box, and the extra ones. */
export const codesOfItem = ({ itemCode = '', barcode = '', boxBarcode = '', altBarcodes = [] }: ItemCodes): string[] =>
  [itemCode, barcode, boxBarcode, ...altBarcodes].map((code) => code.trim()).filter(Boolean);

/**
 * The codes that an item doesn't have yet, and that no other item may have. A code that two items share from before
 * stays, so that other fields of both can be edited.
 */
export function newCodesOf(entered: ItemCodes, stored: ItemCodes = {}): string[] {
  const known = new Set(codesOfItem(stored).map(codeKey));
  return codesOfItem(entered).filter((code) => !known.has(codeKey(code)));
}

export const codeIsTaken = (code: string, itemName: string): string =>
  `“${itemName}” already has the code ${code}. Give this item another code.`;
