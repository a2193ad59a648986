// The codes of an item, in the form in which a till and the cloud tell each other of them.
import { str } from '../records/values';
import { codesOfItem, newCodesOf, type ItemCodes } from '../rules/itemCodes';

type Fields = Readonly<Record<string, unknown>>;

export const codesInRecord = ({ code, box_barcode, barcodes }: Fields): ItemCodes => ({
  itemCode: str(code),
  boxBarcode: str(box_barcode),
  altBarcodes: str(barcodes).split('\n'),
});

/**
 * Whether a code stands for a piece of both, or for a box of both. A carton that has its own item isn't the bottle whose
 * box carries that code.
 */
export const shareCode = (one: ItemCodes, other: ItemCodes): boolean =>
  haveCommon({ ...one, boxBarcode: '' }, { ...other, boxBarcode: '' }) ||
  haveCommon({ boxBarcode: one.boxBarcode }, { boxBarcode: other.boxBarcode });

const haveCommon = (one: ItemCodes, other: ItemCodes): boolean =>
  newCodesOf(one, other).length < codesOfItem(one).length;
