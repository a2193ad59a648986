import { str } from '../../records/values';
import { codesOfItem, newCodesOf, type ItemCodes } from '../../rules/itemCodes';
import { rowsIn, type Body } from './pack';

export const codesInBody = ({ code, box_barcode, product_barcodes }: Body): ItemCodes => ({
  itemCode: str(code),
  boxBarcode: str(box_barcode),
  altBarcodes: rowsIn(product_barcodes).map((one) => str(one.product_code)),
});

/** Whether a code stands for a piece of both or a box of both. A carton's own item isn't the bottle in it. */
export const shareCode = (one: ItemCodes, other: ItemCodes): boolean =>
  haveCommon({ ...one, boxBarcode: '' }, { ...other, boxBarcode: '' }) ||
  haveCommon({ boxBarcode: one.boxBarcode }, { boxBarcode: other.boxBarcode });

const haveCommon = (one: ItemCodes, other: ItemCodes): boolean =>
  newCodesOf(one, other).length < codesOfItem(one).length;
