// The history is the part of the books that grows with every day of trade. The rest is master data.
import type { LedgerTxnRow, NonLedgerDocRow } from '../records/documents';
import type { AdjustmentRow } from '../records/items';
import type { BankTxnRow, CashTxnRow, ChequeRow, ExpenseRow, LoanTxnRow } from '../records/money';

export type HistoryDomain =
  'ledger' | 'nonLedgerDocs' | 'expenseTxns' | 'bankTxns' | 'cashTxns' | 'loanTxns' | 'cheques' | 'adjustments';

/** The tables whose rows are the records of the history. */
export const HISTORY_TABLES = [
  'sales',
  'purchases',
  'deposits',
  'quotes',
  'expenses',
  'bank_go',
  'payments',
  'adjustment_items',
] as const;
export type HistoryTable = (typeof HISTORY_TABLES)[number];

/** One record of each list of the history. */
interface HistoryRecord {
  sales: LedgerTxnRow;
  proformas: NonLedgerDocRow;
  purchases: LedgerTxnRow;
  deposits: LedgerTxnRow;
  quotes: NonLedgerDocRow;
  expenses: Listed<ExpenseRow>;
  bankTxns: Listed<BankTxnRow>;
  cashTxns: CashTxnRow;
  loanTxns: Listed<LoanTxnRow>;
  cheques: ChequeRow;
  adjustments: AdjustmentRow;
}
export type HistoryList = keyof HistoryRecord;

/** The records of the history, or some of them, each list by ascending key. */
export type HistoryRecords = { [List in HistoryList]: HistoryRecord[List][] };

/** A row with the id of what it is listed under: an expense's category, an entry's account. */
export interface Listed<Row> {
  under: number;
  row: Row;
}

/**
 * The keys that a write touched, and the records that they have now. Where a list has no record for a touched key, the
 * page takes the key out of that list. It may never have been there: the host keeps no history, and can't tell.
 */
export interface HistoryChange {
  keys: Partial<Record<HistoryTable, readonly number[]>>;
  records: HistoryRecords;
}

export const noRecords = (): HistoryRecords => ({
  sales: [],
  proformas: [],
  purchases: [],
  deposits: [],
  quotes: [],
  expenses: [],
  bankTxns: [],
  cashTxns: [],
  loanTxns: [],
  cheques: [],
  adjustments: [],
});
