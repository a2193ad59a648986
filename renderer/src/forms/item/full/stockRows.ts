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

export const batchesOf = (rows: readonly StockRow[]): Batches =>
  numbered(rows).map(({ id, number, qty }) => ({ ...(id && { id }), batchNo: number.trim(), qty: toNumber(qty) }));

export const totalQty = (rows: readonly StockRow[]): number =>
  withoutDust(rows.reduce((total, { qty }) => total + toNumber(qty), 0));
