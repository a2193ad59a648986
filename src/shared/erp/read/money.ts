/*
 * Reads accounts, their entries, expenses, cheques and the closing of the financial year, and maps
 * them to records. Accounts and the closing are read by plain functions, while `EXPENSES`,
 * `ENTRIES` and `CHEQUES` each hand a query and a mapping to `reading`. What a user may not read
 * is held back on the way, either in the SQL or by a blank value in the mapping. Rows that belong
 * to one of several lists carry its key as `under`.
 */
import type { ErpExecutor } from '../../db/executor';
import type {
  BankAccountRow,
  BankTxnRow,
  CashTxnRow,
  ChequeRow,
  ExpenseRow,
  FiscalYearClose,
  LoanAccountRow,
  LoanTxnRow,
  MoneyDirection,
} from '../../records/money';
import { num, str, word } from '../../records/values';
import { dbDateToDisplay, stampToDisplay } from '../../rules/dates';
import { paymentRef } from '../../rules/documentKinds';
import {
  A_TYPE_BANK,
  A_TYPE_CASH,
  A_TYPE_LOAN,
  DEPOSIT_LEG_TYPE,
  EXPENSE_LEG_TYPE,
  HAS_PAID,
  IS_CHEQUE,
  IS_REFUND,
  type AccountType,
} from '../codes';
import { decodeMoneyNotes, parseChequeStatus } from '../notes';
import { columnsOf, rowsFor, type Stored } from './columns';
import { EXPENSE_NOTES, reading, type Keys, type MayRead, type Select } from './reading';

/** Bank accounts, oldest first. Their opening balance isn't stored: `withOpening` works it out from the entries. */
export const readBankAccounts = accountsOf(A_TYPE_BANK, mapBankAccountRow);

/** Loan accounts, oldest first. */
export const readLoanAccounts = accountsOf(A_TYPE_LOAN, mapLoanAccountRow);

/**
 * An expense doesn't hold its bank account; that stands on the entry in `bank_go` that points back
 * to it. The type must match as well, since `item_id` points to other tables for other types. A
 * subquery with a limit keeps each expense to one row, even with several such entries.
 */
const EXPENSE_ROWS: Select<Stored<'expenses'> & { bank_account_id: number | null }> = (among, mayRead) =>
  `SELECT ${columnsOf('expenses', mayRead(EXPENSE_NOTES) ? undefined : 'note')},
    (SELECT leg.a_id FROM bank_go AS leg WHERE leg.item_id = expenses.id AND leg.type = ${EXPENSE_LEG_TYPE} LIMIT 1) AS bank_account_id
  FROM expenses WHERE ${among('expenses.id')} ORDER BY expenses.id`;

/** Expenses by category. Those without one stand under 0. */
export const EXPENSES = reading([EXPENSE_ROWS], (expenses) => ({
  expenses: expenses.map((expense) => ({ under: num(expense.category_id), row: mapExpenseRow(expense) })),
}));

/**
 * Filled just for entries of deposits; the query gives null for the others.
 */
type StoredEntry = Stored<'bank_go'> & { v_no: string | null };

/**
 * Takes the description and the reference out of a note for those who may not read payments:
 * {"t":"Deposit","r":"R1"} becomes {"t":"Deposit"}. A note that isn't JSON can't be split like
 * that, so it is dropped whole.
 */
const WITHOUT_WORDS = `iif(json_valid(entry.notes), json_remove(entry.notes, '$.d', '$.r'), NULL)`;

// CROSS JOIN keeps the order of the two: the entries are found by their keys, not by going through each account's.
const ENTRY_ROWS: Select<StoredEntry & Pick<Stored<'accounts'>, 'a_type'>> = (among, mayRead) =>
  `SELECT entry.id, entry.a_id, entry.timestamp, entry.price, ${mayRead('payments') ? 'entry.notes' : WITHOUT_WORDS} AS notes,
    entry.source, entry.type, entry.item_id, account.a_type,
    iif(entry.type = ${DEPOSIT_LEG_TYPE}, (SELECT v_no FROM deposits WHERE id = entry.item_id), NULL) AS v_no
  FROM bank_go AS entry CROSS JOIN accounts AS account ON account.a_id = entry.a_id
  WHERE ${among('entry.id')} ORDER BY entry.id`;

/** The entries of bank and loan accounts by account. A second cash account, of another device, is cash in hand too. */
export const ENTRIES = reading([ENTRY_ROWS], (entries) => {
  // The type comes from the joined account, not from the entry. An entry on an account of yet
  // another type ends up in no list.
  const ofType = (type: AccountType) => entries.filter(({ a_type }) => a_type === type);
  return {
    bankTxns: ofType(A_TYPE_BANK).map((entry) => ({ under: num(entry.a_id), row: mapBankGoToBankTxn(entry) })),
    cashTxns: ofType(A_TYPE_CASH).map(mapBankGoToCashTxn),
    loanTxns: ofType(A_TYPE_LOAN).map((entry) => ({ under: num(entry.a_id), row: mapBankGoToLoanTxn(entry) })),
  };
});

/**
 * SQL works out both conditions, and they arrive as 1 or 0, not as booleans.
 */
type StoredCheque = Stored<'payments'> & { refund: 0 | 1; paid: 0 | 1 };

const CHEQUE_ROWS: Select<StoredCheque> = (among) =>
  `SELECT ${columnsOf('payments')}, ${IS_REFUND} AS refund, ${HAS_PAID} AS paid
  FROM payments WHERE ${IS_CHEQUE} AND ${among('payments.id')} ORDER BY payments.id`;

/** Cheques given and received, those paid with a document among them. */
export const CHEQUES = reading([CHEQUE_ROWS], (cheques) => ({ cheques: cheques.map(mapPaymentToCheque) }));

/** The closing of a financial year that is in force: the latest made, whatever its id or period. Null without any. */
export async function latestFiscalYearClose(exec: ErpExecutor): Promise<Stored<'fiscal_year_closes'> | null> {
  // The id decides just between closings with the same `closed_at`.
  const [latest] = await exec.query<Stored<'fiscal_year_closes'>>(
    `SELECT ${columnsOf('fiscal_year_closes')} FROM fiscal_year_closes ORDER BY closed_at DESC, id DESC LIMIT 1`,
  );
  return latest ?? null;
}

/**
 * Without a closing the null passes through `&&`, and no dates are converted.
 */
export async function hydrateFiscalYearClose(exec: ErpExecutor): Promise<FiscalYearClose | null> {
  const close = await latestFiscalYearClose(exec);
  return close && { periodStart: dbDateToDisplay(close.period_start), periodEnd: dbDateToDisplay(close.period_end) };
}

/**
 * Prepares the query for one type of account and returns the function that reads it. The exports
 * above call this while the module loads, so it and the mappers handed to it must stay function
 * declarations, which are hoisted; as `const` functions they wouldn't exist yet. Accounts are
 * keyed by `a_id`, not `id`.
 */
function accountsOf<Account>(type: AccountType, build: (row: Stored<'accounts'>, mayRead: MayRead) => Account) {
  const select = `${columnsOf('accounts')} FROM accounts`;
  const query = { select, key: 'accounts.a_id', where: `a_type = '${type}'`, order: 'ORDER BY accounts.a_id' };
  return async (exec: ErpExecutor, keys: Keys | undefined, mayRead: MayRead): Promise<Account[]> =>
    (await rowsFor<Stored<'accounts'>>(exec, keys, query)).map((account) => build(account, mayRead));
}

function mapExpenseRow(expense: Stored<'expenses'> & { bank_account_id: number | null }): ExpenseRow {
  const row: ExpenseRow = {
    id: expense.id,
    date: dbDateToDisplay(expense.date),
    ref: str(expense.reference),
    item: str(expense.note),
    total: num(expense.amount),
    paymentMethod: word(expense.paid_by, 'cash'),
  };
  // Set just when there is a bank account, so that other expenses lack the property instead of
  // holding null.
  if (expense.bank_account_id !== null) row.bankAccountId = expense.bank_account_id;
  return row;
}

/**
 * The title wins, and the name steps in when the title is empty.
 */
function accountName({ a_title, a_name }: Stored<'accounts'>): string {
  return str(a_title) || str(a_name);
}

/** Some may choose a bank on a bill and not know what lies there. */
function mapBankAccountRow(account: Stored<'accounts'>, mayRead: MayRead): BankAccountRow {
  // Without the right to the entries both the balance and the opening are 0. Otherwise the opening
  // starts out equal to the balance, which is already right for an account without entries.
  const balance = mayRead('bank_go') ? num(account.a_balance) : 0;
  const accountNo = mayRead('payments') ? str(account.a_account) : '';
  return { id: account.a_id, name: accountName(account), accountNo, balance, opening: balance };
}

/**
 * The balance isn't held back here, because `readMasterChanges` asks for loan accounts only with
 * the right to `bank_go`. No column is read for `emi` and `rate`, so both are 0.
 */
function mapLoanAccountRow(account: Stored<'accounts'>, mayRead: MayRead): LoanAccountRow {
  const name = mayRead('payments') ? accountName(account) : '';
  return { id: account.a_id, name, balance: num(account.a_balance), emi: 0, rate: 0 };
}

/**
 * The reference in the note comes first, then the number of the deposit, then one made from its
 * id. When the query has taken the reference out of the note, the entry of a deposit therefore
 * still shows its number.
 */
function mapBankGoToBankTxn(entry: StoredEntry): BankTxnRow {
  const { t, r } = decodeMoneyNotes(entry.notes);
  // A payment gets its number as it is stored, so its note can't hold that.
  const ref = r || (entry.type === DEPOSIT_LEG_TYPE ? str(entry.v_no) || paymentRef(num(entry.item_id)) : '');
  return { id: entry.id, date: stampToDisplay(entry.timestamp), type: t, ref, ...movement(entry) };
}

function mapBankGoToCashTxn(entry: StoredEntry): CashTxnRow {
  const { t, d } = decodeMoneyNotes(entry.notes);
  return { id: entry.id, date: stampToDisplay(entry.timestamp), type: t, desc: d, ...movement(entry) };
}

/**
 * The sign of the price is dropped and no direction is given, so `kind` alone tells which way the
 * loan went. It is `charge` unless the note says otherwise.
 */
function mapBankGoToLoanTxn(entry: StoredEntry): LoanTxnRow {
  const { t, r, k } = decodeMoneyNotes(entry.notes);
  return {
    id: entry.id,
    date: stampToDisplay(entry.timestamp),
    type: t,
    ref: r,
    kind: word(k, 'charge'),
    amount: Math.abs(num(entry.price)),
  };
}

/**
 * Splits a signed price into an amount and a direction: -250 becomes 250 out, and 0 counts as in.
 * `transferId` is left off when the entry has no source.
 */
function movement(entry: StoredEntry): { amount: number; direction: MoneyDirection; transferId?: number } {
  const price = num(entry.price);
  const moved = { amount: Math.abs(price), direction: price < 0 ? ('out' as const) : ('in' as const) };
  return entry.source === null ? moved : { ...moved, transferId: entry.source };
}

/**
 * The type alone picks the party, while a refund turns the direction round. An `out` payment goes
 * out to the supplier, but comes in from the supplier as a refund; an `in` payment comes in from
 * the customer, but goes out to the customer as a refund. A cheque that SQL finds paid is cleared,
 * whatever its note says.
 */
function mapPaymentToCheque(cheque: StoredCheque): ChequeRow {
  const given = cheque.type === 'out';
  return {
    id: cheque.id,
    date: dbDateToDisplay(cheque.date),
    partyId: num(given ? cheque.supplier_id : cheque.customer_id),
    ref: str(cheque.cheque_no) || str(cheque.reference_no),
    amount: num(cheque.amount),
    status: cheque.paid ? 'cleared' : parseChequeStatus(cheque.note),
    direction: given === (cheque.refund === 1) ? 'in' : 'out',
  };
}
