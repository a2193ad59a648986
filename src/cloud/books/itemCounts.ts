// Whose stock holds when two tills have each made the same item: that of the first, or of the one that has counted it.
import { num } from '#shared/records/values';
import { countedStock } from '#shared/rules/stock';
import type { Fields, Row } from './books';

/** Nobody has counted it, and no bill has brought any of it. */
export const isUncounted = ({ uncounted, quantity }: Fields): boolean =>
  uncounted === undefined ? num(quantity) === 0 : uncounted === 1;

/** Bills and adjustments that came later count an item too. */
export const isCounted = ({ fields, tally }: Row): boolean => !isUncounted(fields) || num(fields.quantity) + tally > 0;

/** Whether a new item of a till has become one with an earlier record, whose stock holds. */
export const isStockHeld = (row: Row | null, sent: Fields | undefined): boolean =>
  row?.fields.shared === 1 && isCounted(row) && (row.fields.counted_by ?? row.client_uid) !== sent?.client_uid;

/**
 * The stock that a till will show of such an item, if that may surprise its user. It doesn't where the tills have the same
 * stock, or began with the same and the other has sold of it.
 */
export function stockDifference(row: Row, sent: Fields): { sent: number; held: number } | undefined {
  if (!isStockHeld(row, sent) || isUncounted(sent)) return undefined;
  const opening = num(row.fields.quantity);
  const counted = num(sent.quantity) + num(sent.adjusted);
  const more = countedStock(opening + row.tally - counted);
  if (more === 0 || (row.tally <= 0 && countedStock(opening - counted) === 0)) return undefined;
  const shown = num(sent.stock ?? sent.quantity);
  return { sent: shown, held: countedStock(shown + more) };
}
