import { getItemById, getUsualPrice, listedName, setItemPriceAction } from '#data/books';
import type { Rights } from '#data/rights/rights';
import { getSettings } from '#data/settings/settingsStore';
import type { ItemRow } from '#shared/records/items';
import { num } from '#shared/records/values';
import { priceOfOne, withoutDust } from '#shared/rules/amounts';
import { baseUnitsInOne, type EntryRow } from '#shared/rules/billRows';
import { withPricesThatFollow } from '#shared/rules/itemEdits';
import { costsWhatIsInIt, pricedSize } from '#shared/rules/packs';
import { getItemUnits } from './itemUnits';

/** A price as the question about it shows it. */
interface ShownChange {
  /** Names the box too, if it is the price of that. */
  itemName: string;
  /** Both are for one base unit, or for the box that is named. */
  oldPrice: number;
  newPrice: number;
}

/** A typed price that differs from the item's sale price. */
export interface PriceChange extends ShownChange {
  itemId: number;
  /** The new price of the box, if one was typed for a single piece and one for the box. */
  ofBox?: ShownChange;
  /** What the item is to cost then. A box without a price costs what is in it. */
  prices: { single: number; box?: number };
}

/** The typed prices that could become the items' sale prices: one change for each item. */
function detectPriceChanges(rows: readonly EntryRow[]): PriceChange[] {
  const typed = rows.filter(({ priceEdited }) => priceEdited);
  const items = new Set(typed.map(({ itemId }) => getItemById(itemId)));
  return [...items].flatMap((item) => (item && changeBy(typed, item)) ?? []);
}

/** What the item would cost by the prices that were typed for its units. Each unit then costs what was typed for it. */
function changeBy(typed: readonly EntryRow[], item: ItemRow): PriceChange | undefined {
  const { id: itemId, salePrice, boxPrice } = item;
  const name = listedName(item);
  const boxSize = pricedSize(item);
  const rows = typed
    .filter((row) => row.itemId === itemId)
    .map((row) => ({ unit: row.unit, size: baseUnitsInOne(row), price: num(row.price) }));
  const usualPriceOf = ({ size }: TypedPrice): number => getUsualPrice(item, size);
  const isNew = (row: TypedPrice): boolean => row.price !== usualPriceOf(row);
  const lastOf = (isOfBox: boolean): TypedPrice | undefined => {
    const those = rows.filter(({ size }) => (size !== 1 && size === boxSize) === isOfBox);
    return those.findLast(isNew) ?? those.at(-1);
  };
  const [piece, box] = [lastOf(false), lastOf(true)];

  // A box with a discount of its own says nothing about the price of a single piece, nor does one beside such a piece.
  const saysPiece = piece ?? (!boxPrice || costsWhatIsInIt(boxPrice, salePrice, boxSize) ? box : undefined);
  const single = saysPiece && isNew(saysPiece) ? withoutDust(saysPiece.price / saysPiece.size) : salePrice;
  const [first, second] = [piece, box].flatMap((row): ShownChange | [] => {
    if (!row || !isNew(row)) return [];
    return row === saysPiece && priceOfOne(single) !== priceOfOne(salePrice)
      ? { itemName: name, oldPrice: salePrice, newPrice: single }
      : { itemName: `${name}, ${row.unit}`, oldPrice: usualPriceOf(row), newPrice: row.price };
  });
  const ofBox = box || !boxPrice ? second : followingBox(item, single);
  return first && { itemId, ...first, ofBox, prices: { single, box: box?.price } };
}

/** What a box with a price of its own costs once its pieces have another one, with which it goes up and down. */
function followingBox(item: ItemRow, salePrice: number): ShownChange | undefined {
  const after = { ...item, ...withPricesThatFollow({ salePrice }, item) };
  const box = getItemUnits(item.id).find(({ factor }) => factor === pricedSize(item));
  if (!box) return undefined;
  const [oldPrice, newPrice] = [getUsualPrice(item, box.factor), getUsualPrice(after, box.factor)];
  return newPrice === oldPrice ? undefined : { itemName: `${listedName(item)}, ${box.short}`, oldPrice, newPrice };
}

/** The price that was typed for a unit which holds `size` base units. */
interface TypedPrice {
  unit: string;
  size: number;
  price: number;
}

/** The typed prices that a sale asks about. None, unless the shop wants the question and the user may change items. */
export const pricesToAskAbout = (rows: readonly EntryRow[], can: Rights['can']): PriceChange[] =>
  getSettings().checks.it_updateSale && can('items', 'edit') ? detectPriceChanges(rows) : [];

/** Makes them the items' sale prices. The user is told of one that can't be stored; the others and the sale go on. */
export async function storePrices(changes: readonly PriceChange[]): Promise<void> {
  for (const { itemId, prices } of changes) await setItemPriceAction(itemId, prices.single, prices.box);
}

/** The texts of the question about changed prices. */
interface PriceQuestionTexts {
  title: string;
  question: string;
  /** Keeps the items' prices as they are. */
  skip: string;
  /** Stores the ticked prices. */
  confirm: string;
}

/** `ticked` is how many changes are chosen, and `partyName` names the party if it has rates of its own. */
export function priceQuestionTexts(
  changes: readonly PriceChange[],
  ticked: number,
  partyName?: string,
): PriceQuestionTexts {
  const many = changes.length > 1;
  const changed = `You changed the price on ${many ? 'these lines' : 'this line'}.`;
  const keep = many ? 'Keep them as special rates' : 'Keep it as a special rate';
  const set = `${many ? 'them' : 'it'} as ${many ? "each item's" : "this item's"} new default sale price`;
  const update = ticked > 1 ? 'Update Prices' : 'Update Price';
  const texts = partyName
    ? {
        question: `${changed} ${keep} for ${partyName} only, or set ${set} for every customer?`,
        skip: `Party Wise Item Rate (${partyName} only)`,
        confirm: `${update} for All Customers`,
      }
    : { question: `${changed} Set ${set} for future sales too?`, skip: 'Keep This Sale Only', confirm: update };
  return { title: 'Update item price?', ...texts };
}
