import { DEFAULT_WAREHOUSE_ID } from '#shared/erp/codes';
import { num, str } from '#shared/records/values';
import { newCodesOf } from '#shared/rules/itemCodes';
import { isSameName } from '#shared/rules/sameName';
import { areConverted, unitFactor, type UnitsOfItem } from '#shared/rules/units';
import { codesInRecord, shareCode } from '#shared/sync/itemCodes';
import { Refusal } from '../endpoint';
import type { Books, Fields, Row } from './books';
import { freeCodes, noteCodes, othersWithCode } from './itemCodes';
import { isCounted, isUncounted } from './itemCounts';
import { itemsCalled } from './itemNames';
import { linesOf, withFields, type Kind } from './kind';
import { unitsAmong } from './masterData';
import { passOnName, recordsNamed } from './names';
import { hasPicture, removePicture, takePicture } from './pictures';

export const ITEMS: Kind = {
  name: 'products',
  needs: ['code', 'name', 'price'],
  unique: {
    field: 'code',
    as: 'name',
    inAnyCase: true,
    isTaken: (books, text, ownId) => othersWithCode(books, text, ownId).length > 0,
  },
  twin: (books, sent) =>
    [...recordsNamed(books, ITEMS, str(sent.code).trim()), ...itemsCalled(books, sent.name)].find(
      (row) =>
        isSameName(row.fields.name, sent.name) &&
        shareCode(codesInRecord(row.fields), codesInRecord(sent)) &&
        areCountedAlike(books, row.fields, sent) &&
        !isAnotherOfTill(row, sent),
    ),
  joined: (books, row, sent) => {
    const held = row.fields;
    return {
      barcodes: joinedBarcodes(books, held, sent),
      joined_as: [...new Set([...namesOf(row), str(sent.client_uid)])].join('\n'),
      ...(isCounted(row) || isUncounted(sent)
        ? { quantity: undefined, uncounted: undefined }
        : { quantity: sent.quantity, uncounted: 0, counted_by: sent.client_uid }),
      ...(isOtherPricing(held, sent) ? { mrp: undefined, mrp_disc_percent: undefined } : {}),
      ...(hasPicture(held) ? { image_base64: undefined, image_path: undefined } : {}),
      ...(isOtherBox(held, sent) ? { box_barcode: undefined, pack_sale_price: undefined, pack_cost: undefined } : {}),
      ...(newCodesOf({ boxBarcode: str(sent.box_barcode) }, codesInRecord(held)).length === 0
        ? { box_barcode: undefined }
        : {}),
    };
  },
  together: [
    ['price', 'mrp', 'mrp_disc_percent'],
    ['wholesale_price', 'min_wholesale_qty', 'is_wholesale_enabled'],
    ['pack_quantity', 'pack_sale_price', 'pack_cost', 'box_barcode'],
    ['unit', 'sale_unit', 'purchase_unit', 'secondary_unit_id', 'conversion_rate'],
  ],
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
  stored(row, { books, before }) {
    const isRecoded = before !== undefined && before.name !== row.name;
    releaseCodes(books, [...noteCodes(books, row), ...(isRecoded ? [str(before.name)] : [])]);
  },
  removed(books, row) {
    removePicture(books, row.id);
    releaseCodes(books, [...noteCodes(books, { ...row, gone: 1 }), str(row.name)]);
  },
  show(books, row) {
    const quantity = num(row.fields.quantity) + row.tally;
    return { ...freeCodes(books, row), quantity, warehouse_stock: [{ warehouse_id: DEFAULT_WAREHOUSE_ID, quantity }] };
  },
};

/** The names under which tills have sent an item. */
const namesOf = ({ client_uid, fields }: Row): string[] => [
  str(client_uid),
  ...str(fields.joined_as).split('\n').filter(Boolean),
];

/** Whether the till has sent this record too, as another item. A name says which till and which of its rows it was. */
function isAnotherOfTill(row: Row, { client_uid }: Fields): boolean {
  const partsOf = (name: string) => /^(.+)-(\d+)-\w+$/.exec(name) ?? [];
  const [, till, key] = partsOf(str(client_uid));
  return namesOf(row).some((name) => {
    const [, otherTill, otherKey] = partsOf(name);
    return till !== undefined && otherTill === till && otherKey !== key;
  });
}

/** Gives codes that an item has given up to the next one that was to have them. */
function releaseCodes(books: Books, codes: readonly string[]): void {
  for (const code of codes.filter(Boolean)) {
    for (const id of othersWithCode(books, code)) books.restamp(id);
    passOnName(books, ITEMS, { name: code });
  }
}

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

/** A price follows from the MRP and the discount on it, so the two come together, and only with their price. */
const isOtherPricing = (held: Fields, sent: Fields): boolean =>
  num(held.mrp) > 0 || (num(sent.mrp_disc_percent) > 0 && num(held.price) !== num(sent.price));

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
