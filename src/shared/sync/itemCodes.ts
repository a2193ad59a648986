// The codes of an item, in the form in which a till and the cloud tell each other of them.
import { str } from '../records/values';
import { codesOfItem, newCodesOf, type ItemCodes } from '../rules/itemCodes';

type Fields = Readonly<Record<string, unknown>>;

export const codesInRecord = ({ code, box_barcode, barcodes }: Fields): ItemCodes => ({
  itemCode: str(code),
  boxBarcode: str(box_barcode),
  altBarcodes: str(barcodes).split('\n'),
});

export const shareCode = (one: ItemCodes, other: ItemCodes): boolean =>
  newCodesOf(one, other).length < codesOfItem(one).length;
