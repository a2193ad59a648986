import { getItemById, setItemPriceAction } from '#data/books';
import type { Rights } from '#data/rights/rights';
import { getSettings } from '#data/settings/settingsStore';
import type { ItemRow } from '#shared/records/items';
import { num } from '#shared/records/values';
import { roundToCents } from '#shared/rules/amounts';
import { baseUnitsInOne, type EntryRow } from '#shared/rules/billRows';

/** A typed price that differs from the item's sale price. */
export interface PriceChange {
  itemId: number;
  /** Names the box too, if only that gets another price. */
  itemName: string;
  /** Both are for one base unit, or for the box that is named. */
  oldPrice: number;
  newPrice: number;
  /** What the item is to cost then. A box without a price costs what is in it. */
  prices: { single: number; box?: number };
}

/** The typed prices that could become the items' sale prices: one for each item, the last one typed. */
function detectPriceChanges(rows: readonly EntryRow[]): PriceChange[] {
  const changes = new Map<number, PriceChange>();
  for (const row of rows) {
    const item = row.priceEdited ? getItemById(row.itemId) : undefined;
    const change = item && changeBy(row, item);
    if (change && Math.abs(change.newPrice - change.oldPrice) >= 0.005) changes.set(change.itemId, change);
  }
  return [...changes.values()];
}

/** What the item would cost by the row. */
function changeBy(row: EntryRow, { id: itemId, ...item }: ItemRow): PriceChange {
  const price = num(row.price);
  const size = baseUnitsInOne(row);
  const ofSingle = { itemId, itemName: item.name, oldPrice: item.salePrice };
  if (size === 1 || size !== item.packQty)
    return { ...ofSingle, newPrice: price / size, prices: { single: price / size } };

  const singleInBox = roundToCents(price / size);
  if (!item.boxPrice || roundToCents(item.boxPrice / size) === roundToCents(item.salePrice))
    return { ...ofSingle, newPrice: singleInBox, prices: { single: singleInBox, box: price } };

  // A box with a discount of its own says nothing about the price of a single piece.
  const itemName = `${item.name}, ${row.unit}`;
  return { itemId, itemName, oldPrice: item.boxPrice, newPrice: price, prices: { single: item.salePrice, box: price } };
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
