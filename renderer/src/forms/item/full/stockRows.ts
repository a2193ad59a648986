import { toNumber, withoutDust } from '#shared/rules/amounts';
import type { Batches } from '#shared/rules/batches';

/** A batch or a serial number, as typed. */
export interface StockRow {
  /** Of a stored batch only. */
  id?: number;
  number: string;
  /** Of a batch only. */
  qty: string;
}

export const EMPTY_STOCK_ROW: StockRow = { number: '', qty: '' };

/** A row without a number is dropped. */
export const numbered = (rows: readonly StockRow[]): StockRow[] => rows.filter(({ number }) => number.trim());

/**
 * The rows after a list was pasted into one of them, each of its lines in a row of its own. Undefined for a single line,
 * which the box takes as it is.
 */
export function withPastedList(rows: readonly StockRow[], place: number, text: string): StockRow[] | undefined {
  const pasted = text.trim().split(/\s*[\r\n]\s*/);
  if (pasted.length === 1) return undefined;
  const added = pasted.map((number) => ({ ...EMPTY_STOCK_ROW, number }));
  return numbered(rows.toSpliced(place + 1, 0, ...added));
}

export const batchesOf = (rows: readonly StockRow[]): Batches =>
  numbered(rows).map(({ id, number, qty }) => ({ ...(id && { id }), batchNo: number.trim(), qty: toNumber(qty) }));

export const totalQty = (rows: readonly StockRow[]): number =>
  withoutDust(rows.reduce((total, { qty }) => total + toNumber(qty), 0));
