import { changesOf } from '../records/changes';
import type { ItemChanges, ItemEdit, ItemRow } from '../records/items';
import { roundToCents } from './amounts';
import { batchesAfter } from './batches';
import { priceFromMrp } from './prices';

// Two windows may have the same item open. Each stores only what its user changed, so that the other's changes stay. That
// is right for a field that stands alone. The fields that only make sense together are listed here.

/** The price applies from that quantity on. Either both are there or none. */
const WHOLESALE = ['wholesalePrice', 'minWholesaleQty'] as const;

/** Fields that are stored together: an edit of one also stores the others, as its user saw them. */
const STORED_TOGETHER = [
  ['unitId', 'saleUnitId', 'purchaseUnitId', 'secondaryUnitId', 'conversionRate', 'packQty'],
  WHOLESALE,
] as const;

type Figure = 'salePrice' | 'purchasePrice' | 'packQty' | 'boxPrice' | 'packCost' | 'mrp' | 'mrpDiscPercent';
/** The figures of an item that others follow from, or that follow themselves. */
export type ItemPrices = Pick<ItemRow, Figure>;

interface WorkedOutFigure {
  figure: Figure;
  /**
   * It follows from an edit that leaves it out, too, as a new price from a list or a bill does. A box that had a price of
   * its own then costs as much more or less as its pieces do.
   */
  alwaysFollows?: true;
  from: readonly [Figure, Figure];
  /** Takes the two that it follows from, and the figure as it was. */
  workOut: (first: number | null, second: number | null, was: number | null) => number | null;
}

/** Only an item that has a price for the whole box keeps one. */
const priceOfBox: WorkedOutFigure['workOut'] = (price, pack, was) =>
  was !== null && pack ? roundToCents((price ?? 0) * pack) : null;

/** Figures that follow from two others. The price of a box comes after the price that it follows from. */
const WORKED_OUT: readonly WorkedOutFigure[] = [
  {
    figure: 'salePrice',
    from: ['mrp', 'mrpDiscPercent'],
    workOut: (mrp, discount, was) => (mrp === null ? was : priceFromMrp(mrp, discount ?? 0)),
  },
  { figure: 'boxPrice', from: ['salePrice', 'packQty'], alwaysFollows: true, workOut: priceOfBox },
  {
    figure: 'packCost',
    from: ['purchasePrice', 'packQty'],
    alwaysFollows: true,
    // An emptied cost says nothing about that of the box.
    workOut: (cost, pack, was) => (cost === 0 && pack ? was : priceOfBox(cost, pack, was)),
  },
];

/** An edit that makes these changes to an item, which is given as it was when its form opened. */
export function itemEditOf(opened: ItemRow, changes: ItemChanges): ItemEdit {
  const together: ItemChanges = {};
  for (const fields of STORED_TOGETHER)
    if (fields.some((field) => changes[field] !== undefined))
      for (const field of fields) together[field] = opened[field];
  return { id: opened.id, changes: { ...together, ...changes }, opened };
}

/**
 * What an edit has to store so that the item's fields fit each other. While nobody else has changed the item, that is
 * what the user entered. `code` is the one that the item will be stored under.
 */
export function fittingChanges(edit: ItemEdit, stored: ItemRow, code: string): ItemChanges {
  const { changes, opened } = edit;
  // Of the fields that `opened` has, those that say something else by now.
  const changedByOthers = new Set(Object.keys(changesOf(opened, stored)));
  const fitting = withPricesThatFollow(changes, stored, changedByOthers);

  // The one that this edit leaves alone stays as another window changed it, unless that one removed it.
  for (const field of WHOLESALE)
    if (changes[field] !== undefined && changes[field] === opened[field] && stored[field] !== null)
      fitting[field] = stored[field];
  const { wholesalePrice, minWholesaleQty } = fitting;
  if (wholesalePrice !== undefined && minWholesaleQty !== undefined)
    fitting.isWholesaleEnabled = wholesalePrice !== null && minWholesaleQty !== null;

  if (changes.batches) fitting.batches = batchesAfter(changes.batches, opened.batches, stored.batches);

  const areCodesEdited = changes.itemCode !== undefined || changes.altBarcodes !== undefined;
  if (areCodesEdited && (changedByOthers.has('itemCode') || changedByOthers.has('altBarcodes')))
    fitting.altBarcodes = codesAfter(edit, stored).filter((one) => one !== code);
  return fitting;
}

/** Changes of prices with what follows from them, such as the price of the box. */
export function withPricesThatFollow<Changes extends Partial<ItemPrices>>(
  changes: Changes,
  stored: ItemPrices,
  changedByOthers = new Set<string>(),
): Changes {
  const fitting = { ...changes };
  const after = (field: Figure) => (fitting[field] === undefined ? stored[field] : fitting[field]);
  for (const { figure, from, alwaysFollows, workOut } of WORKED_OUT) {
    const all = [figure, ...from];
    // A figure that was typed by itself holds.
    const isEdited =
      from.some((field) => fitting[field] !== undefined) && all.some((one) => after(one) !== stored[one]);
    const isLeftOut = alwaysFollows && changes[figure] === undefined;
    if (!isEdited || !(isLeftOut || all.some((field) => changedByOthers.has(field)))) continue;
    const [first, second] = from;
    const was = fitting[figure] ?? stored[figure];
    const inProportion = isLeftOut
      ? ownAmountAfter(was, [stored[first], after(first)], [stored[second], after(second)])
      : undefined;
    Object.assign(fitting, { [figure]: inProportion ?? workOut(after(first), after(second), was) });
    changedByOthers.add(figure);
  }
  return fitting;
}

type Change = readonly [before: number | null, after: number | null];

/**
 * What a box with a price of its own costs once its pieces cost more or less, or once it holds more or fewer. None for a
 * box that costs what is in it.
 */
function ownAmountAfter(was: number | null, price: Change, size: Change): number | undefined {
  if (!was || was === roundToCents((price[0] ?? 0) * (size[0] ?? 0))) return undefined;
  const atNewPrice = changedLike(was, price);
  return atNewPrice && changedLike(atNewPrice, size);
}

/**
 * An amount that changes by the same part as another one. It gets as few decimals as bring it back once the other one is
 * corrected: 1100 for 24 pieces is 458.3 for 10, and 1100 again for 24.
 */
function changedLike(amount: number, [before, after]: Change): number | undefined {
  if (before === after) return amount;
  if (!before || !after) return undefined;
  const changed = (amount * after) / before;
  const inDecimals = [0, 1]
    .filter((digits) => digits >= decimalsOf(after))
    .map((digits) => Number(changed.toFixed(digits)));
  const bringsBack = (short: number): boolean =>
    Number(((short * before) / after).toFixed(decimalsOf(amount))) === amount;
  return inDecimals.find(bringsBack) ?? roundToCents(changed);
}

const decimalsOf = (amount: number): number => String(amount).split('.')[1]?.length ?? 0;

/** Every code that finds the item. One that another window added or removed stays so. */
function codesAfter({ changes, opened }: ItemEdit, stored: ItemRow): string[] {
  const [before, now] = [codesOf(opened), codesOf(stored)];
  const entered = codesOf({
    itemCode: changes.itemCode ?? opened.itemCode,
    altBarcodes: changes.altBarcodes ?? opened.altBarcodes,
  });
  const kept = entered.filter((code) => now.includes(code) || !before.includes(code));
  return [...new Set([...kept, ...now.filter((code) => !before.includes(code))])];
}

const codesOf = ({ itemCode, altBarcodes }: Pick<ItemRow, 'itemCode' | 'altBarcodes'>): string[] =>
  [itemCode, ...altBarcodes].map((code) => code.trim());
