import {
  LOAN_TXNS,
  loanBalanceDelta,
  removeLoanTxnAction,
  todayStr,
  type LoanAccountRow,
  type LoanTxnRow,
} from '#data/books';
import { DATE_COLUMN, moneyColumn, textColumn } from '#forms/lists/columns';
import { notifyWhenDone, type ListColumn, type ListTable } from '#kit';
import type { GenericDoc } from '#services/printing';
import { signedColumn, type StatementKind } from '../common/columns';

const LOAN_ACCOUNT_COLUMNS: ListColumn<LoanAccountRow>[] = [
  textColumn('name', 'Lender / Name', 220, ({ name }) => name),
  moneyColumn('balance', 'Current Balance', 140, ({ balance }) => balance),
];

export const LOAN_ACCOUNT_TABLE: ListTable<LoanAccountRow> = {
  columns: LOAN_ACCOUNT_COLUMNS,
  id: ({ id }) => id,
  searchText: ({ name }) => name,
};

const TXN_COLUMNS: ListColumn<LoanTxnRow>[] = [
  DATE_COLUMN,
  textColumn('type', 'Type', 150, ({ type }) => type),
  textColumn('ref', 'Ref No', 120, ({ ref }) => ref),
  signedColumn(({ kind }) => kind === 'payment'),
];

export const LOAN_STATEMENT: StatementKind<LoanTxnRow> = {
  columns: TXN_COLUMNS,
  secondText: ({ ref }) => ref,
  remove: (id) => notifyWhenDone(removeLoanTxnAction(id), 'Transaction deleted'),
};

/** The entries of a loan, each with its effect on what is owed. After an overpayment the total is 0, not negative. */
export const printedLoanStatement = ({ id, name, balance }: LoanAccountRow): GenericDoc => ({
  docLabel: 'Loan Statement',
  party: name,
  number: `LN-${id}`,
  date: todayStr(),
  entries: (LOAN_TXNS[id] ?? []).toReversed().map((entry) => ({
    date: entry.date,
    name: entry.type,
    amount: loanBalanceDelta(entry),
  })),
  total: balance,
});
