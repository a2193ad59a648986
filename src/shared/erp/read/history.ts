import type { ErpExecutor } from '../../db/executor';
import { HISTORY_TABLES, noRecords, type HistoryChange, type HistoryRecords, type HistoryTable } from '../history';
import { keysOfLastTillSale } from '../lastTillSale';
import type { Touched } from './columns';
import { PAYMENTS, PURCHASES, QUOTES, SALES } from './documents';
import { ADJUSTMENTS } from './items';
import { CHEQUES, ENTRIES, EXPENSES } from './money';
import { read, type Keys, type MayRead, type PackedRows, type Reading } from './reading';

export const HISTORY_READINGS: Record<HistoryTable, Reading<Partial<HistoryRecords>>> = {
  sales: SALES,
  purchases: PURCHASES,
  deposits: PAYMENTS,
  quotes: QUOTES,
  expenses: EXPENSES,
  bank_go: ENTRIES,
  payments: CHEQUES,
  adjustment_items: ADJUSTMENTS,
};

/** The records of the history that were touched, as they are now. */
export async function readHistoryChange(
  exec: ErpExecutor,
  touched: Touched,
  mayRead: MayRead,
): Promise<HistoryChange | undefined> {
  const tables = HISTORY_TABLES.filter((table) => touched.has(table) && mayRead(table));
  if (tables.length === 0) return undefined;
  const change: HistoryChange = { keys: {}, records: noRecords() };
  for (const table of tables) {
    const keys = (change.keys[table] = touched.get(table) ?? []);
    Object.assign(change.records, await read(exec, HISTORY_READINGS[table], keys, mayRead));
  }
  return change;
}

/** The rows of some records of one table, for its reading to build. */
export interface HistorySlice {
  rows: PackedRows[];
  /** After a range: the next key in use, so that a reader can skip a gap. None at the end of the table. */
  next?: number;
}

/** The part of the history that is read. `lastTillSale` is the sale saved last at a till of this computer. */
export type HistoryPart =
  { kind: 'all' } | { kind: 'party'; partyId: number } | { kind: 'sale'; ref: string } | { kind: 'lastTillSale' };

export type HistoryKeys = Partial<Record<HistoryTable, Keys>>;

/** Where a part of the history is stored. Only indexes are read for it. */
export async function keysOfHistory(exec: ErpExecutor, part: HistoryPart): Promise<HistoryKeys> {
  const keysWhere = async (table: string, column: string, value: string | number): Promise<number[]> => {
    const rows = await exec.query<{ id: number }>(`SELECT id FROM ${table} WHERE ${column} = ? ORDER BY id`, [value]);
    return rows.map(({ id }) => id);
  };
  switch (part.kind) {
    case 'sale':
      return { sales: await keysWhere('sales', 'reference_no', part.ref) };
    case 'lastTillSale':
      return { sales: await keysOfLastTillSale(exec) };
    case 'party':
      return {
        sales: await keysWhere('sales', 'customer_id', part.partyId),
        purchases: await keysWhere('purchases', 'supplier_id', part.partyId),
        deposits: await keysWhere('deposits', 'company_id', part.partyId),
      };
    case 'all':
      return rangesInUse(exec);
  }
}

async function rangesInUse(exec: ErpExecutor): Promise<HistoryKeys> {
  const ranges: HistoryKeys = {};
  for (const table of HISTORY_TABLES) {
    // Each in a SELECT of its own: together they would read the whole table.
    const [ends] = await exec.query<{ first: number | null; last: number }>(
      `SELECT (SELECT min(id) FROM ${table}) AS first, (SELECT max(id) FROM ${table}) AS last`,
    );
    if (ends && ends.first !== null) ranges[table] = { from: ends.first, to: ends.last };
  }
  return ranges;
}

export async function keyAfter(exec: ErpExecutor, table: HistoryTable, key: number): Promise<number | undefined> {
  const [next] = await exec.query<{ id: number }>(`SELECT id FROM ${table} WHERE id > ? ORDER BY id LIMIT 1`, [key]);
  return next?.id;
}
