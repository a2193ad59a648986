import { getItemById, setItemPriceAction } from '#data/books';
import type { Rights } from '#data/rights/rights';
import { getSettings } from '#data/settings/settingsStore';
import { num } from '#shared/records/values';
import { roundToCents } from '#shared/rules/amounts';
import { baseUnitsInOne, type EntryRow } from '#shared/rules/billRows';

/** A typed price that differs from the item's sale price. Both are for one base unit. */
export interface PriceChange {
  itemId: number;
  itemName: string;
  oldPrice: number;
  newPrice: number;
  /** The price of the whole box, if that was typed. */
  newBoxPrice?: number;
}

/** The typed prices that could become the items' sale prices: one for each item, the last one typed. */
function detectPriceChanges(rows: readonly EntryRow[]): PriceChange[] {
  const changes = new Map<number, PriceChange>();
  for (const row of rows) {
    const item = row.priceEdited ? getItemById(row.itemId) : undefined;
    if (!item) continue;
    const size = baseUnitsInOne(row);
    const price = num(row.price);
    if (Math.abs(price / size - item.salePrice) < 0.005) continue;
    const isBox = size === item.packQty && size > 1;
    // The box keeps its own price, so one piece can have a price that somebody can pay.
    const prices = isBox ? { newPrice: roundToCents(price / size), newBoxPrice: price } : { newPrice: price / size };
    changes.set(item.id, { itemId: item.id, itemName: item.name, oldPrice: item.salePrice, ...prices });
  }
  return [...changes.values()];
}

/** The typed prices that a sale asks about. None, unless the shop wants the question and the user may change items. */
export const pricesToAskAbout = (rows: readonly EntryRow[], can: Rights['can']): PriceChange[] =>
  getSettings().checks.it_updateSale && can('items', 'edit') ? detectPriceChanges(rows) : [];

/** Makes them the items' sale prices. The user is told of one that can't be stored; the others and the sale go on. */
export async function storePrices(changes: readonly PriceChange[]): Promise<void> {
  for (const { itemId, newPrice, newBoxPrice } of changes) await setItemPriceAction(itemId, newPrice, newBoxPrice);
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
