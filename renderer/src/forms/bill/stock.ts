import { formatNum, getItemById, listedName } from '#data/books';
import { sellsWithoutStock } from '#data/settings/settingsStore';
import type { ItemRow } from '#shared/records/items';
import { num } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { piecesOn, type Pieces } from '#shared/rules/billRows';
import { isShort } from '#shared/rules/stock';
import type { BillDraft } from './draft';
import type { BillFault } from './faults';
import { getItemUnits } from './itemUnits';

/**
 * The products of which a sale takes more than there is. The stock lacks already what a corrected sale took `before`.
 * The shop may allow sales without stock.
 */
export function findShortItems(sold: Pieces, before?: Pieces): ItemRow[] {
  if (sellsWithoutStock()) return [];
  return [...sold].flatMap(([itemId, qty]) => {
    const item = getItemById(itemId);
    const more = qty - (before?.get(itemId) ?? 0);
    return item?.kind === 'product' && item.stock !== null && more > 0 && isShort(more, item.stock) ? [item] : [];
  });
}

export const findOutOfStockItem = ({ rows, soldRows = [] }: BillDraft): ItemRow | undefined =>
  findShortItems(piecesOn(rows), piecesOn(soldRows))[0];

/** How much of an item can be sold, if any, in each of its units: 66.385 metres or 72.599 gaz. Rounded up, it would be refused. */
export function leftInStock({ id, stock }: ItemRow): string | undefined {
  const left = getItemUnits(id).map(({ short, factor, isBase }) => {
    const many = Math.floor(withoutDust((num(stock) / factor) * 1000)) / 1000;
    return many >= 1 || (isBase && many > 0) ? `${formatNum(many)} ${short}`.trim() : '';
  });
  return left.filter(Boolean).join(' or ') || undefined;
}

export const shortageOf = (item: ItemRow): string => `${listedName(item)}: ${leftInStock(item) ?? 'none'} in stock`;

/** The quantity by which a sale takes more than there is. */
export function shortageIn(draft: BillDraft): BillFault | undefined {
  const short = findOutOfStockItem(draft);
  const row = short && draft.rows.findLast(({ itemId }) => itemId === short.id);
  return row && { field: 'qty', rowKey: row.key, message: shortageOf(short) };
}
