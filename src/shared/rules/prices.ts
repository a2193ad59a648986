import type { LedgerLine, LedgerTxnRow, MovedLine } from '../records/documents';
import type { ItemRow } from '../records/items';
import { roundToCents } from './amounts';
import { parseDmy } from './dates';

/** The sale price that is left of a maximum retail price after its discount. */
export const priceFromMrp = (mrp: number, discountPercent: number): number =>
  roundToCents(mrp - (mrp * discountPercent) / 100);

/** Whether a line sold enough of an item to get its wholesale price. */
export const isWholesaleLine = (item: ItemRow | undefined, { qty }: Pick<LedgerLine, 'qty'>): boolean =>
  item?.isWholesaleEnabled === true && item.minWholesaleQty !== null && qty >= item.minWholesaleQty;

/** The same of a stored line. Ten phones at one price are ten, though each has a line of its own for its serial number. */
export function isStoredWholesaleLine(
  item: ItemRow | undefined,
  line: LedgerLine,
  { items }: Pick<LedgerTxnRow, 'items'>,
): boolean {
  const alike = items.filter(
    ({ itemId, unitId, price }) => itemId === line.itemId && unitId === line.unitId && price === line.price,
  );
  return isWholesaleLine(item, { qty: alike.reduce((sum, { qty }) => sum + qty, 0) });
}

/**
 * The line that says what a party last paid for an item: in its newest sale invoice with a line that `counts`, the first
 * one. A wholesale line sets no price for the party, and its invoice is passed over.
 */
export function lastPricedLine(
  documents: readonly LedgerTxnRow[],
  itemId: number,
  item: ItemRow | undefined,
  counts: (line: MovedLine) => boolean,
): MovedLine | undefined {
  let newest: { id: number; day: number; line: MovedLine } | undefined;
  for (const document of documents) {
    const { id, docKey, date, items } = document;
    const line = docKey === 'sale-invoices' ? items.find((one) => one.itemId === itemId && counts(one)) : undefined;
    if (!line || isStoredWholesaleLine(item, line, document)) continue;
    const day = parseDmy(date);
    if (!newest || day > newest.day || (day === newest.day && id > newest.id)) newest = { id, day, line };
  }
  return newest?.line;
}
