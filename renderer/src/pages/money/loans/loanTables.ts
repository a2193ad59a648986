import {
  LOAN_TXNS,
  loanBalanceDelta,
  removeLoanTxnAction,
  todayStr,
  type LoanAccountRow,
  type LoanTxnRow,
} from '#data/books';
import { moneyColumn, textColumn } from '#forms/lists/columns';
import type { GenericDoc } from '#services/printing';
import { accountStatement, accountTable } from '../common/columns';

export const LOAN_ACCOUNT_TABLE = accountTable<LoanAccountRow>([
  textColumn('name', 'Lender / Name', 220, ({ name }) => name),
  moneyColumn('balance', 'Current Balance', 140, ({ balance }) => balance),
]);

export const LOAN_STATEMENT = accountStatement<LoanTxnRow>(({ kind }) => kind === 'payment', removeLoanTxnAction);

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
