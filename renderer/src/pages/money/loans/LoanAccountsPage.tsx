/*
 * Describes loans to the shared `AccountsScreen` in one constant object: where accounts and
 * entries are read, how a balance is coloured, and which forms the buttons open. The functions in
 * it get the loan at hand and a `show`, to which they pass the forms of `loanForms`.
 */
import { MoneyRegular, ReceiptRegular } from '@fluentui/react-icons';
import { LOAN_ACCOUNTS, LOAN_TXNS, formatRs, type LoanAccountRow, type LoanTxnRow } from '#data/books';
import { openColor } from '#forms/lists/columns';
import { AccountsScreen, type AccountKind } from '../common/AccountsScreen';
import { formDialog } from '../common/dialogs';
import { addCharges, addLoan, makePayment } from './loanForms';
import { LOAN_ACCOUNT_TABLE, LOAN_STATEMENT, printedLoanStatement } from './loanTables';

/** The loans that the shop has taken, and what is still owed of each. */
export const LoanAccountsPage = () => <AccountsScreen kind={LOANS} />;

/**
 * The component above may use this constant before its declaration, because it reads it only when
 * it renders, after the module has run.
 */
const LOANS: AccountKind<LoanAccountRow, LoanTxnRow> = {
  title: 'Loan Accounts',
  intent: 'loan-account',
  // A function rather than the list itself, so each call reads what the books hold at that moment.
  accounts: () => LOAN_ACCOUNTS,
  table: LOAN_ACCOUNT_TABLE,
  balanceColor: openColor,
  nameLabel: 'Loan Name',
  searchPlaceholder: 'Search loan account',
  emptyText: 'No loan accounts found',
  hint: 'Select a loan account to view its transactions',
  addLabel: 'Add Loan Account',
  add: (show, onAdded) => show(formDialog(addLoan(onAdded))),
  printLabel: 'Print Loan Details',
  printed: printedLoanStatement,
  actions: (loan, show) => ({
    add: [
      {
        key: 'charges',
        label: 'Add Charges',
        look: 'quiet',
        icon: <ReceiptRegular />,
        onClick: () => show(formDialog(addCharges(loan))),
      },
      {
        key: 'payment',
        label: 'Make Payment',
        look: 'primary',
        icon: <MoneyRegular />,
        onClick: () => show(formDialog(makePayment(loan))),
      },
    ],
    edit: [],
    delete: [],
  }),
  figures: ({ balance }) => [{ label: 'Current Balance', value: formatRs(balance), color: openColor(balance) }],
  statement: LOAN_STATEMENT,
  statementTitle: 'Loan Statement',
  // A loan without entries gives an empty statement.
  entries: (id) => LOAN_TXNS[id] ?? [],
};
