import { getItemsByName, type ItemRow } from '#data/books';
import { codeKey, codesOfItem, newCodesOf } from '#shared/rules/itemCodes';
import { codeIn, codesIn } from './cellTexts';
import type { RowValues } from './domain';
import type { Marks } from './namesakes';
import type { CountedIn } from './productUnits';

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

/**
 * The codes of a row for another unit than the item's own one. The barcode on a carton is that of the carton: a scan of it
 * must not sell a single piece.
 */
export function codesOfUnit(values: RowValues, item: ItemRow, { pack }: CountedIn) {
  const { itemCode = '', barcode = '', unit = '' } = values;
  // Many a list has the barcodes in a column "Code".
  const isBarcode = /^\d{8,14}$/.test(codeIn(itemCode));
  const codes = codesOf(isBarcode ? {} : { itemCode }, item);
  const barcodes = new Set([...codesIn(barcode), ...(isBarcode ? codesIn(itemCode) : [])]);
  const [boxBarcode, ...more] = newCodesOf({ altBarcodes: [...barcodes] }, item);
  if (boxBarcode === undefined) return codes;
  if (!pack) return { error: `“${item.name}” can't have a barcode for its ${unit}. ${EMPTY_IT}` };
  if (item.boxBarcode)
    return { error: `“${item.name}” already has the barcode ${item.boxBarcode} for its ${pack}. ${EMPTY_IT}` };
  return more.length === 0
    ? { ...codes, boxBarcode }
    : { error: `“${item.name}” can have only one barcode for its ${pack}. Leave the others out of this row` };
}
const EMPTY_IT = "Empty this row's barcode";

/** Items of one name are told apart by their codes. */
export const CODES: Marks<ItemRow> = {
  named: getItemsByName,
  ofRow: ({ itemCode = '', barcode = '' }) => [...codesIn(itemCode), ...codesIn(barcode)].map(codeKey),
  ofRecord: (item) => codesOfItem(item).map(codeKey),
};
