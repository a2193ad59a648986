import { messageOf } from '#basics/errors';
import { ITEMS, getItemById, write, type ItemRow } from '#data/books';
import { toNumber, withoutDust } from '#shared/rules/amounts';
import { itemEditOf } from '#shared/rules/itemEdits';

/** An item as the grid edits it: its figures are texts, as they are typed. */
export interface BulkRow {
  id: number;
  name: string;
  isService: boolean;
  salePrice: string;
  purchasePrice: string;
  /** Empty for a service. */
  stock: string;
}

export type BulkField = 'salePrice' | 'purchasePrice' | 'stock';

export const buildRows = (): readonly BulkRow[] =>
  ITEMS.map(({ id, name, kind, salePrice, purchasePrice, stock }) => ({
    id,
    name,
    isService: kind === 'service',
    salePrice: String(salePrice),
    purchasePrice: String(purchasePrice),
    stock: String(stock ?? ''),
  }));

export function findRows(rows: readonly BulkRow[], search: string): readonly BulkRow[] {
  const sought = search.trim().toLowerCase();
  return sought ? rows.filter(({ name }) => name.toLowerCase().includes(sought)) : rows;
}

/**
 * The sale price after a change by some percent: a whole number of rupees, and never below 0. A box without a number in
 * it, such as one with a lone point, stays as it is.
 */
export function adjustedPrice(salePrice: string, percent: number): string {
  const changed = Math.round(Number(salePrice) * (1 + percent / 100));
  return salePrice === '' || !Number.isFinite(changed) ? salePrice : String(Math.max(0, changed));
}

export interface SaveOutcome {
  updated: number;
  refused: { id: number; name: string; reason: string }[];
}

/**
 * Stores the rows that were changed since the page opened, one after the other, so that sales can be saved in between.
 * Stock is stored as a difference, so that items sold meanwhile stay sold.
 */
export async function saveRows(
  rows: readonly BulkRow[],
  started: readonly BulkRow[],
  onProgress: (done: number, of: number) => void,
): Promise<SaveOutcome> {
  const outcome: SaveOutcome = { updated: 0, refused: [] };
  const startedBy = new Map(started.map((row) => [row.id, row]));
  const changes = rows.flatMap((row) => {
    const was = startedBy.get(row.id);
    return was && isChanged(row, was) ? [{ row, was }] : [];
  });
  // The progress is drawn a hundred times at most, as drawing takes longer than a write.
  const step = Math.ceil(changes.length / 100);
  for (const [done, { row, was }] of changes.entries()) {
    if (done % step === 0) onProgress(done, changes.length);
    const item = getItemById(row.id);
    if (!item) continue;
    try {
      await saveRow(item, row, was);
      outcome.updated++;
    } catch (error) {
      outcome.refused.push({ id: row.id, name: row.name, reason: messageOf(error) });
    }
  }
  return outcome;
}

const isChanged = (row: BulkRow, was: BulkRow): boolean =>
  row.salePrice !== was.salePrice || row.purchasePrice !== was.purchasePrice || row.stock !== was.stock;

async function saveRow(item: ItemRow, row: BulkRow, was: BulkRow): Promise<void> {
  const prices = {
    ...(row.salePrice !== was.salePrice && { salePrice: toNumber(row.salePrice) }),
    ...(row.purchasePrice !== was.purchasePrice && { purchasePrice: toNumber(row.purchasePrice) }),
  };
  if (Object.keys(prices).length > 0) await write({ kind: 'updateItem', ...itemEditOf(item, prices) });
  const delta = withoutDust(toNumber(row.stock) - toNumber(was.stock));
  if (delta !== 0) await write({ kind: 'adjustStock', itemId: item.id, delta });
}
