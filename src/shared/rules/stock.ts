import type { ItemRow } from '../records/items';
import { secondUnitHolds, type SecondUnit } from './units';

/** Quantities this close count as equal: stock is a running sum of fractions, and each step adds a rounding error. */
const QUANTITY_TOLERANCE = 1e-7;

/** Whether there isn't enough of an item to sell this many. */
export const isShort = (wanted: number, stock: number): boolean => wanted > stock + QUANTITY_TOLERANCE;

/** A product with this much or less in stock is low: the till says so, and its price is red in the list of items. */
export const LOW_STOCK_THRESHOLD = 2;

export const isLow = ({ kind, stock }: Pick<ItemRow, 'kind' | 'stock'>): boolean =>
  kind === 'product' && stock !== null && stock <= LOW_STOCK_THRESHOLD;

/** Whether a sale may take more than there is: the shop allows that, or it doesn't count its stock. */
export const sellsWithoutStock = ({ toggles, checks }: StockSettings): boolean =>
  toggles.txn_negative_stock === true || checks.it_stock === false;

/** What was never changed may be missing. */
interface StockSettings {
  toggles: { txn_negative_stock?: boolean };
  checks: { it_stock?: boolean };
}

export const UNTIL_RESTOCKED = "This sale can't be completed until the quantity is reduced or the item is restocked.";

/** Follows the item's name where the till refuses a sale. */
export const OUT_OF_STOCK = `is out of stock. ${UNTIL_RESTOCKED}`;

/** A stock as a box shows it: a third of a carton has no end. */
export const shownStock = (stock: number): number => Number(stock.toFixed(3));

/** A stock that was typed: 2.357 strips are two and five of their 14 tablets, of which the last can be sold, too. */
export function typedStock(typed: number, item: SecondUnit): number {
  const size = secondUnitHolds(item) ?? 1;
  const exact = countedStock(Math.round(typed / size) * size);
  return shownStock(exact) === typed ? exact : typed;
}

/** A stock without its rounding errors: to four decimals, unless it has more by right, such as a third of a box. */
export function countedStock(stock: number): number {
  const rounded = Math.round(stock * 10_000) / 10_000 || 0;
  return Math.abs(stock - rounded) < QUANTITY_TOLERANCE ? rounded : stock;
}
