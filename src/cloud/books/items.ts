import { DEFAULT_WAREHOUSE_ID } from '#shared/erp/codes';
import { num, str } from '#shared/records/values';
import { newCodesOf } from '#shared/rules/itemCodes';
import { isSameName } from '#shared/rules/sameName';
import { areConverted, unitFactor, type UnitsOfItem } from '#shared/rules/units';
import { codesInRecord, shareCode } from '#shared/sync/itemCodes';
import { Refusal } from '../endpoint';
import type { Books, Fields, Row } from './books';
import { itemsCalled } from './itemNames';
import { linesOf, withFields, type Kind } from './kind';
import { unitsAmong } from './masterData';
import { recordsNamed } from './names';
import { hasPicture, removePicture, takePicture } from './pictures';

export const ITEMS: Kind = {
  name: 'products',
  needs: ['code', 'name', 'price'],
  unique: { field: 'code', as: 'name', inAnyCase: true },
  twin: (books, sent) =>
    [...recordsNamed(books, ITEMS, str(sent.code).trim()), ...itemsCalled(books, sent.name)].find(
      ({ fields }) =>
        isSameName(fields.name, sent.name) &&
        shareCode(codesInRecord(fields), codesInRecord(sent)) &&
        areCountedAlike(books, fields, sent),
    ),
  joined: (books, held, sent) => ({
    barcodes: joinedBarcodes(books, held, sent),
    ...(held.uncounted && !sent.uncounted ? { quantity: sent.quantity, uncounted: 0 } : {}),
    ...(hasPicture(held) ? { image_base64: undefined, image_path: undefined } : {}),
    ...(isOtherBox(held, sent) ? { box_barcode: undefined, pack_sale_price: undefined, pack_cost: undefined } : {}),
    ...(shareCode({ boxBarcode: str(sent.box_barcode) }, codesInRecord(held)) ? { box_barcode: undefined } : {}),
  }),
  references: {
    unit: 'units',
    sale_unit: 'units',
    purchase_unit: 'units',
    secondary_unit_id: 'units',
    category_id: 'categories',
    brand: 'brands',
  },
  // The stored `quantity` is the item's opening stock.
  complete: (row, arrival) =>
    withFields(row, { quantity: num((arrival.before ?? row).fields.quantity), ...takePicture(row.id, arrival) }),
  removed: (books, { id }) => removePicture(books, id),
  show(_books, { fields, tally }) {
    const quantity = num(fields.quantity) + tally;
    return { quantity, warehouse_stock: [{ warehouse_id: DEFAULT_WAREHOUSE_ID, quantity }] };
  },
};

/** A label with the second till's code still finds the item, unless another item has that code. */
function joinedBarcodes(books: Books, held: Fields, sent: Fields): string {
  const { itemCode = '', altBarcodes = [] } = codesInRecord(sent);
  const isTaken = recordsNamed(books, ITEMS, itemCode.trim()).length > 0;
  const added = newCodesOf({ altBarcodes: isTaken ? altBarcodes : [itemCode, ...altBarcodes] }, codesInRecord(held));
  return [...new Set([...str(held.barcodes).split('\n'), ...added])].filter(Boolean).join('\n');
}

/** The code and prices of a box of 24 would be wrong for one of 12. */
const isOtherBox = (held: Fields, sent: Fields): boolean =>
  num(held.pack_quantity) > 0 && num(held.pack_quantity) !== num(sent.pack_quantity);

/** An item without a `quantity` is an update, even when only its code tells which item is meant. */
export function withItemId(books: Books, sent: Fields): Fields {
  if (sent.id || 'quantity' in sent) return sent;
  const [item] = recordsNamed(books, ITEMS, str(sent.code));
  if (!item) throw new Refusal(422, `No item has the code ${str(sent.code)}.`);
  return { ...sent, id: item.id };
}

export const ADJUSTMENTS: Kind = {
  name: 'adjustments',
  needs: ['date', 'reference_no', 'created_by'],
  lines: { sentAs: 'adjustment_items' },
  book(books, row, sign) {
    for (const line of linesOf(row)) moveStock(books, line, line.type === 'subtraction' ? -sign : sign);
  },
};

/** Adds a document's lines to the stock (1), or takes them out of it (-1). */
export function moveStockOfLines(books: Books, document: Row, direction: number): void {
  for (const line of linesOf(document)) moveStock(books, line, direction);
}

/** Stock may go below zero. If it stopped there, it would depend on the order in which tills sync. */
function moveStock(books: Books, line: Fields, direction: number): void {
  const item = books.live('products', line.product_id);
  if (item) books.count(item.id, direction * Math.abs(baseQtyOf(books, item, line)));
}

/** What the till has moved, if it says so. Otherwise the quantity is converted with the units as they are now. */
const baseQtyOf = (books: Books, item: Row, line: Fields): number =>
  typeof line.base_quantity === 'number' ? line.base_quantity : num(line.quantity) * baseUnitsIn(books, item, line);

function baseUnitsIn(books: Books, { fields }: Row, line: Fields): number {
  const [unitId, lineUnitId] = [num(fields.unit), num(line.product_unit_id)];
  if (!unitId || !lineUnitId || unitId === lineUnitId) return 1;
  return unitFactor(unitsOf(fields), lineUnitId, unitsAmong(books, [unitId, lineUnitId]));
}

const unitsOf = ({ unit, secondary_unit_id, conversion_rate }: Fields): UnitsOfItem => ({
  unitId: num(unit),
  secondaryUnitId: num(secondary_unit_id),
  conversionRate: num(conversion_rate),
});

/**
 * Whether two items have one base unit, and one rate for each other unit. If they hadn't, the documents of one till
 * would count for another quantity once the items are one.
 */
function areCountedAlike(books: Books, held: Fields, sent: Fields): boolean {
  const [ours, theirs] = [unitsOf(held), unitsOf(sent)];
  if (ours.unitId !== theirs.unitId) return false;
  // An item without a second unit takes over that of the other.
  const joined = ours.secondaryUnitId ? ours : theirs;
  return [num(ours.secondaryUnitId), num(theirs.secondaryUnitId)].every((unitId) => {
    const units = unitsAmong(books, [unitId, num(ours.unitId)]);
    const isCounted = (item: UnitsOfItem) =>
      (unitId === item.secondaryUnitId && num(item.conversionRate) > 0) ||
      areConverted(units.conversions, unitId, item.unitId);
    const factor = unitFactor(joined, unitId, units);
    return [ours, theirs].every((item) => !isCounted(item) || unitFactor(item, unitId, units) === factor);
  });
}
