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

/** What was typed into an item's row, and what stood there before. */
interface BulkEdit {
  typed: Partial<Record<BulkField, string>>;
  was: Partial<Record<BulkField, string>>;
}

/** By the id of the item. */
type BulkEdits = ReadonlyMap<number, BulkEdit>;

export const NO_EDITS: BulkEdits = new Map();

/** Adds texts that were typed into one column. `shown` are the rows as they stood. */
export function withTyped(
  edits: BulkEdits,
  shown: readonly BulkRow[],
  field: BulkField,
  textFor: (row: BulkRow) => string,
): BulkEdits {
  const next = new Map(edits);
  for (const row of shown) {
    const { typed, was } = edits.get(row.id) ?? { typed: {}, was: {} };
    next.set(row.id, { typed: { ...typed, [field]: textFor(row) }, was: { [field]: row[field], ...was } });
  }
  return next;
}

/** The items as they are now, with what was typed over them. */
export const editedRows = (rows: readonly BulkRow[], edits: BulkEdits): readonly BulkRow[] =>
  rows.map((row) => (edits.has(row.id) ? { ...row, ...edits.get(row.id)?.typed } : row));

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
 * Stores the edits, one item after the other, so that sales can be saved in between. Stock is stored as a difference, so
 * that items sold meanwhile stay sold.
 */
export async function saveEdits(
  edits: BulkEdits,
  onProgress: (done: number, of: number) => void,
): Promise<SaveOutcome> {
  const outcome: SaveOutcome = { updated: 0, refused: [] };
  const changes = [...edits].filter(([, edit]) => isChange(edit));
  // The progress is drawn a hundred times at most, as drawing takes longer than a write.
  const step = Math.ceil(changes.length / 100);
  for (const [done, [id, edit]] of changes.entries()) {
    if (done % step === 0) onProgress(done, changes.length);
    const item = getItemById(id);
    if (!item) continue;
    try {
      await saveEdit(item, edit);
      outcome.updated++;
    } catch (error) {
      outcome.refused.push({ id, name: item.name, reason: messageOf(error) });
    }
  }
  return outcome;
}

export const hasChanges = (edits: BulkEdits): boolean => [...edits.values()].some(isChange);

const isChange = ({ typed, was }: BulkEdit): boolean =>
  typed.salePrice !== was.salePrice || typed.purchasePrice !== was.purchasePrice || typed.stock !== was.stock;

async function saveEdit(item: ItemRow, { typed, was }: BulkEdit): Promise<void> {
  const prices = {
    ...(typed.salePrice !== was.salePrice && { salePrice: toNumber(typed.salePrice) }),
    ...(typed.purchasePrice !== was.purchasePrice && { purchasePrice: toNumber(typed.purchasePrice) }),
  };
  if (Object.keys(prices).length > 0) await write({ kind: 'updateItem', ...itemEditOf(item, prices) });
  const delta = withoutDust(toNumber(typed.stock) - toNumber(was.stock));
  if (delta !== 0) await write({ kind: 'adjustStock', itemId: item.id, delta });
}
