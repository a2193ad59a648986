import { getItemById, getItemName } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { baseQtyOf } from '#forms/bill';
import type { ItemRow } from '#shared/records/items';
import { num } from '#shared/records/values';
import { QUANTITY_TOLERANCE } from '#shared/rules/stock';
import { isBlank, type CartDraft, type CartRow } from './cart';

/** The first thing that the cashier still has to do before the sale can be saved, as a sentence. */
export function validateSale(draft: CartDraft): string | undefined {
  const { paymentMethod, party, partyId, phone, bankAccountId, rows } = draft;
  const typedName = party.trim();
  if (typedName !== '' && partyId === null) return `Pick "${typedName}" from the party list, or use + Add New Party`;
  if (paymentMethod === 'credit' && partyId === null) return 'Select the party this credit sale is for';
  if (paymentMethod === 'credit' && phone.trim() === '') return 'Enter a phone number for this credit sale';
  if (paymentMethod === 'bank' && bankAccountId === null) return 'Choose which bank account this money moves through';

  const stray = rows.findIndex((row) => row.itemId === null && !isBlank(row));
  if (stray >= 0) {
    const label = rows[stray]?.item.trim() || 'this line';
    return `Row ${stray + 1}: "${label}" isn't a saved item — pick it from the list or use + Add New Item`;
  }
  const lines = rows.filter((row) => row.itemId !== null);
  if (lines.length === 0) return 'Add at least one item to this sale';
  for (const { isWrong, problem } of LINE_CHECKS) {
    const line = lines.find(isWrong);
    if (line) return `${line.item.trim() || getItemName(line.itemId)}: ${problem}`;
  }
  return undefined;
}

/** Each looks at all lines before the next one does. */
const LINE_CHECKS: readonly { isWrong: (row: CartRow) => boolean; problem: string }[] = [
  { isWrong: (row) => num(row.qty) <= 0, problem: 'enter a quantity greater than zero' },
  {
    isWrong: (row) => (row.unit === '' || row.unit === 'None') && getItemById(row.itemId)?.kind !== 'service',
    problem: 'select a unit',
  },
  { isWrong: (row) => row.price.trim() === '' || Number(row.price) < 0, problem: 'enter a valid price' },
];

/** The first product of which the sale takes more than there is, unless the shop sells without stock. */
export function findOutOfStockItem({ rows }: CartDraft): ItemRow | undefined {
  if (getSettings().toggles.txn_negative_stock === true) return undefined;
  const wanted = new Map<number, number>();
  for (const row of rows)
    if (row.itemId !== null) wanted.set(row.itemId, (wanted.get(row.itemId) ?? 0) + baseQtyOf(row));
  for (const [itemId, qty] of wanted) {
    const item = getItemById(itemId);
    if (item?.kind === 'product' && item.stock !== null && qty > item.stock + QUANTITY_TOLERANCE) return item;
  }
  return undefined;
}
