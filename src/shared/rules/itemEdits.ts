import { changesOf } from '../records/changes';
import type { ItemChanges, ItemEdit, ItemRow } from '../records/items';
import { roundToCents, withoutDust } from './amounts';
import { batchesAfter } from './batches';
import { boxSizeAfter, costsWhatIsInIt, pricedSize } from './packs';
import { priceFromMrp } from './prices';

// Of two windows each stores only what its user changed. Fields that only make sense together are listed here.

/** The price applies from that quantity on. Either both are there or none. */
const WHOLESALE = ['wholesalePrice', 'minWholesaleQty'] as const;

/** Fields that are stored together: an edit of one also stores the others, as its user saw them. */
const STORED_TOGETHER = [
  ['unitId', 'saleUnitId', 'purchaseUnitId', 'secondaryUnitId', 'conversionRate'],
  WHOLESALE,
] as const;

/** The price of a piece and that of the whole box, which is null unless somebody typed one. */
const OF_PIECE_AND_BOX = [
  ['salePrice', 'boxPrice'],
  ['purchasePrice', 'packCost'],
] as const;

/** What a box costs depends on these. */
export type ItemPrices = Pick<
  ItemRow,
  (typeof OF_PIECE_AND_BOX)[number][number] | 'packQty' | 'secondaryUnitId' | 'conversionRate'
>;

/** An edit that makes these changes to an item, which is given as it was when its form opened. */
export function itemEditOf(opened: ItemRow, changes: ItemChanges): ItemEdit {
  const together: ItemChanges = {};
  for (const fields of STORED_TOGETHER)
    if (fields.some((field) => changes[field] !== undefined))
      for (const field of fields) together[field] = opened[field];
  return { id: opened.id, changes: { ...together, ...changes }, opened };
}

/** What an edit has to store so that the item's fields fit each other. `code` is the one that it will have. */
export function fittingChanges(edit: ItemEdit, stored: ItemRow, code: string): ItemChanges {
  const { changes, opened } = edit;
  // Of the fields that `opened` has, those that say something else by now.
  const changedByOthers = new Set(Object.keys(changesOf(opened, stored)));
  const sized = withBoxSize(changes, stored);
  const fitting = withPricesThatFollow(withPriceFromMrp(sized, stored, changedByOthers), stored);

  // The one that this edit leaves alone stays as another window changed it, unless that one removed it.
  for (const field of WHOLESALE)
    if (changes[field] !== undefined && changes[field] === opened[field] && stored[field] !== null)
      fitting[field] = stored[field];
  const { wholesalePrice, minWholesaleQty } = fitting;
  if (wholesalePrice !== undefined && minWholesaleQty !== undefined)
    fitting.isWholesaleEnabled = wholesalePrice !== null && minWholesaleQty !== null;

  if (changes.batches) fitting.batches = batchesAfter(changes.batches, opened.batches, stored.batches);
  if (changes.serials)
    fitting.serials = rowsAfter(serialsOf(changes), serialsOf(opened), serialsOf(stored)).map((serialNo) => ({
      serialNo,
    }));

  const areCodesEdited = changes.itemCode !== undefined || changes.altBarcodes !== undefined;
  if (areCodesEdited && (changedByOthers.has('itemCode') || changedByOthers.has('altBarcodes')))
    fitting.altBarcodes = codesAfter(edit, stored).filter((one) => one !== code);
  return fitting;
}

/** The sale price that follows where one window has changed the MRP, and another one its discount. */
function withPriceFromMrp(changes: ItemChanges, stored: ItemRow, changedByOthers: ReadonlySet<string>): ItemChanges {
  const { mrp = stored.mrp, mrpDiscPercent = stored.mrpDiscPercent, salePrice = stored.salePrice } = changes;
  // Both may have typed the same MRP, and only one of them a discount.
  const isNew =
    (changes.mrp !== undefined || changes.mrpDiscPercent !== undefined) &&
    (mrp !== stored.mrp || mrpDiscPercent !== stored.mrpDiscPercent || salePrice !== stored.salePrice);
  const isOfBoth = ['mrp', 'mrpDiscPercent', 'salePrice'].some((field) => changedByOthers.has(field));
  return isNew && isOfBoth && mrp !== null
    ? { ...changes, salePrice: priceFromMrp(mrp, mrpDiscPercent ?? 0) }
    : changes;
}

/** The box that an item's code is on keeps its size, whatever becomes of the second unit that has said it. */
export function withBoxSize<Changes extends ItemChanges>(changes: Changes, stored?: ItemRow): Changes {
  const after = { packQty: null, secondaryUnitId: null, conversionRate: null, ...stored, ...definedOf(changes) };
  if (changes.packQty !== undefined || (!after.boxBarcode && after.packQty === null)) return changes;
  const isKnown = stored && (stored.packQty !== null || stored.boxBarcode !== '');
  const packQty = boxSizeAfter(isKnown ? stored : after, after);
  return packQty && packQty !== stored?.packQty ? { ...changes, packQty } : changes;
}

/** Changes of an item, with which the price that somebody typed for the whole box goes up and down. */
export function withPricesThatFollow<Changes extends Partial<ItemPrices>>(
  changes: Changes,
  stored: ItemPrices,
): Changes {
  const fitting = { ...changes };
  const after = { ...stored, ...definedOf(changes) };
  const sizeBefore = pricedSize(stored);
  const size = pricedSize(after);
  for (const [ofPiece, ofBox] of OF_PIECE_AND_BOX) {
    const [was, is] = [stored[ofPiece] * sizeBefore, after[ofPiece] * size];
    let own = after[ofBox];
    if (own === null || (changes[ofBox] === undefined && was === is)) continue;
    if (changes[ofBox] === undefined)
      own = was && is && !costsWhatIsInIt(own, stored[ofPiece], sizeBefore) ? withoutDust((own * is) / was) : null;
    Object.assign(fitting, { [ofBox]: own !== null && roundToCents(own) === roundToCents(is) ? null : own });
  }
  return fitting;
}

const definedOf = <Fields extends object>(fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields;

/** Every code that finds the item. */
const codesAfter = ({ changes, opened }: ItemEdit, stored: ItemRow): string[] =>
  rowsAfter(
    codesOf({
      itemCode: changes.itemCode ?? opened.itemCode,
      altBarcodes: changes.altBarcodes ?? opened.altBarcodes,
    }),
    codesOf(opened),
    codesOf(stored),
  );

const codesOf = ({ itemCode, altBarcodes }: Pick<ItemRow, 'itemCode' | 'altBarcodes'>): string[] =>
  [itemCode, ...altBarcodes].map((code) => code.trim());

const serialsOf = ({ serials = [] }: Pick<ItemChanges, 'serials'>): string[] =>
  serials.map(({ serialNo }) => serialNo.trim());

/** What an edit leaves of a list. A row that another window added or removed stays so. */
function rowsAfter(entered: readonly string[], opened: readonly string[], stored: readonly string[]): string[] {
  const [before, now] = [new Set(opened), new Set(stored)];
  const kept = entered.filter((row) => now.has(row) || !before.has(row));
  return [...new Set([...kept, ...stored.filter((row) => !before.has(row))])];
}
