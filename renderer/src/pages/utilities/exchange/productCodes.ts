import type { ItemRow } from '#data/books';
import { codeKey, newCodesOf } from '#shared/rules/itemCodes';
import { codeIn, codesIn } from './cellTexts';
import type { RowValues } from './domain';

/**
 * The codes of a row. An item is stored under one code. The row's other one, and the one that the item had before, stay
 * codes that find it, so that the labels on the shelf still scan.
 */
export function codesOf(values: RowValues, item: ItemRow | undefined) {
  const itemCode = codeIn(values.itemCode ?? '');
  const [barcode = '', ...more] = codesIn(values.barcode ?? '');
  const { itemCode: own = '', boxBarcode, altBarcodes = [] } = item ?? {};
  const isNew = newCodesOf({ barcode }, item).length > 0;
  const code = itemCode || (isNew ? barcode : own);
  const codes = { itemCode: code, barcode: code };
  // Often the row's barcode is the code that the item had.
  const given = [...new Map([barcode, ...more, own].map((one) => [codeKey(one), one])).values()];
  const others = newCodesOf({ altBarcodes: given }, { ...codes, boxBarcode, altBarcodes });
  return others.length > 0 ? { ...codes, altBarcodes: [...altBarcodes, ...others] } : codes;
}

/** All codes that a row gives its item. */
export const codesOfRow = ({ itemCode = '', barcode = '' }: RowValues): string[] => [
  ...codesIn(itemCode),
  ...codesIn(barcode),
];

/** Whether an item carries one of the row's codes. */
export function isCodedAs(item: ItemRow, values: RowValues): boolean {
  const codes = codesOfRow(values);
  return newCodesOf({ altBarcodes: codes }, item).length < codes.length;
}

/** How a CSV file holds a long barcode that its program took for a number: "8.96E+12". */
export const SHORTENED = /^\d([.,]\d+)?E\+\d+$/i;
