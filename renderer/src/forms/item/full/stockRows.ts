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

/** The sentence that says what is wrong with a batch or serial number. A blank one is no fault: its row is dropped. */
export function numberErrorFor(text: string): string | undefined {
  const isFine = !text.trim() || (/[A-Za-z]/.test(text) && /\d/.test(text));
  return isFine ? undefined : 'Must include both letters and numbers';
}

export const numbered = (rows: readonly StockRow[]): StockRow[] => rows.filter(({ number }) => number.trim());

export const batchesOf = (rows: readonly StockRow[]): Batches =>
  numbered(rows).map(({ id, number, qty }) => ({ ...(id && { id }), batchNo: number.trim(), qty: toNumber(qty) }));

export const totalQty = (rows: readonly StockRow[]): number =>
  withoutDust(rows.reduce((total, { qty }) => total + toNumber(qty), 0));
