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
import { dbDateToDisplay } from '../../rules/dates';
import { A_TYPE_BANK, A_TYPE_CASH, A_TYPE_LOAN, EXPENSE_LEG_TYPE, type AccountType } from '../codes';
import { decodeMoneyNotes, parseChequeStatus } from '../notes';
import { columnsOf, rowsFor, type Keys, type Stored } from './columns';

/** A row with the id of what it is listed under: an expense's category, an entry's account. */
export interface Listed<Row> {
  under: number;
  row: Row;
}

/** Expenses by category, newest first. Those without a category stand under 0. */
export async function readExpenses(exec: ErpExecutor, keys?: Keys): Promise<Listed<ExpenseRow>[]> {
  const expenses = await rowsFor<Stored<'expenses'> & { bank_account_id: number | null }>(exec, keys, {
    select: `${columnsOf('expenses')},
      (SELECT leg.a_id FROM bank_go AS leg WHERE leg.item_id = expenses.id AND leg.type = ${EXPENSE_LEG_TYPE} LIMIT 1) AS bank_account_id FROM expenses`,
    key: 'expenses.id',
    order: 'ORDER BY expenses.id DESC',
  });
  return expenses.map((expense) => ({ under: num(expense.category_id), row: mapExpenseRow(expense) }));
}

/** Bank accounts, oldest first. `nets` holds the sum of each account's entries. */
export async function readBankAccounts(
  exec: ErpExecutor,
  nets: ReadonlyMap<number, number>,
  keys?: Keys,
): Promise<BankAccountRow[]> {
  return (await readAccounts(exec, A_TYPE_BANK, keys)).map((account) =>
    mapBankAccountRow(account, nets.get(account.a_id)),
  );
}

/** The sum of the entries of every bank account that has any. */
export async function readBankNets(exec: ErpExecutor): Promise<Map<number, number>> {
  const sums = await exec.query<{ a_id: number; net: number }>(
    `SELECT a_id, total(price) AS net FROM bank_go WHERE a_id IN (SELECT a_id FROM accounts WHERE a_type = '${A_TYPE_BANK}') GROUP BY a_id`,
  );
  return new Map(sums.map((sum) => [sum.a_id, sum.net]));
}

/** Loan accounts, oldest first. */
export const readLoanAccounts = async (exec: ErpExecutor, keys?: Keys): Promise<LoanAccountRow[]> =>
  (await readAccounts(exec, A_TYPE_LOAN, keys)).map(mapLoanAccountRow);

/** The entries of bank accounts by account, newest first. */
export const readBankTxns = async (exec: ErpExecutor, keys?: Keys): Promise<Listed<BankTxnRow>[]> =>
  (await readEntries(exec, A_TYPE_BANK, keys)).map((entry) => ({
    under: num(entry.a_id),
    row: mapBankGoToBankTxn(entry),
  }));

/**
 * The entries of cash in hand, newest first. Should another device have made a second cash account, that is cash in
 * hand too.
 */
export const readCashTxns = async (exec: ErpExecutor, keys?: Keys): Promise<CashTxnRow[]> =>
  (await readEntries(exec, A_TYPE_CASH, keys)).map(mapBankGoToCashTxn);

/** The entries of loan accounts by account, newest first. */
export const readLoanTxns = async (exec: ErpExecutor, keys?: Keys): Promise<Listed<LoanTxnRow>[]> =>
  (await readEntries(exec, A_TYPE_LOAN, keys)).map((entry) => ({
    under: num(entry.a_id),
    row: mapBankGoToLoanTxn(entry),
  }));

/** Cheques given and received, those paid with a document among them, newest first. */
export async function hydrateCheques(exec: ErpExecutor, keys?: Keys): Promise<ChequeRow[]> {
  const cheques = await rowsFor<Stored<'payments'>>(exec, keys, {
    select: `${columnsOf('payments')} FROM payments`,
    key: 'payments.id',
    where: "paid_by = 'cheque'",
    order: 'ORDER BY payments.id DESC',
  });
  return cheques.map(mapPaymentToCheque);
}

/** The latest closed financial year, whatever its period. */
export async function hydrateFiscalYearClose(exec: ErpExecutor): Promise<FiscalYearClose | null> {
  const [close] = await exec.query<Stored<'fiscal_year_closes'>>(
    `SELECT ${columnsOf('fiscal_year_closes')} FROM fiscal_year_closes ORDER BY id DESC LIMIT 1`,
  );
  return close
    ? { periodStart: dbDateToDisplay(close.period_start), periodEnd: dbDateToDisplay(close.period_end) }
    : null;
}

const readAccounts = (exec: ErpExecutor, type: AccountType, keys?: Keys) =>
  rowsFor<Stored<'accounts'>>(exec, keys, {
    select: `${columnsOf('accounts')} FROM accounts`,
    key: 'accounts.a_id',
    where: `a_type = '${type}'`,
    order: 'ORDER BY accounts.a_id',
  });

const readEntries = (exec: ErpExecutor, type: AccountType, keys?: Keys) =>
  rowsFor<Stored<'bank_go'>>(exec, keys, {
    select: `${columnsOf('bank_go')} FROM bank_go`,
    key: 'bank_go.id',
    where: `a_id IN (SELECT a_id FROM accounts WHERE a_type = '${type}')`,
    order: 'ORDER BY bank_go.id DESC',
  });

function mapExpenseRow(expense: Stored<'expenses'> & { bank_account_id: number | null }): ExpenseRow {
  const row: ExpenseRow = {
    id: expense.id,
    date: dbDateToDisplay(expense.date),
    ref: str(expense.reference),
    item: str(expense.note),
    total: num(expense.amount),
    paymentMethod: word(expense.paid_by, 'cash'),
  };
  if (expense.bank_account_id !== null) row.bankAccountId = expense.bank_account_id;
  return row;
}

const accountName = (account: Stored<'accounts'>): string => str(account.a_title) || str(account.a_name);

const mapBankAccountRow = (account: Stored<'accounts'>, net = 0): BankAccountRow => ({
  id: account.a_id,
  name: accountName(account),
  accountNo: str(account.a_account),
  balance: num(account.a_balance),
  // Sums of fractions differ in their last digits by the order of adding. An opening balance has no such digits.
  opening: Math.round((num(account.a_balance) - net) * 10_000) / 10_000 || 0,
});

const mapLoanAccountRow = (account: Stored<'accounts'>): LoanAccountRow => ({
  id: account.a_id,
  name: accountName(account),
  balance: num(account.a_balance),
  emi: 0,
  rate: 0,
});

function mapBankGoToBankTxn(entry: Stored<'bank_go'>): BankTxnRow {
  const { t, r } = decodeMoneyNotes(entry.notes);
  return { id: entry.id, date: dbDateToDisplay(entry.timestamp), type: t, ref: r, ...movement(entry) };
}

function mapBankGoToCashTxn(entry: Stored<'bank_go'>): CashTxnRow {
  const { t, d } = decodeMoneyNotes(entry.notes);
  return { id: entry.id, date: dbDateToDisplay(entry.timestamp), type: t, desc: d, ...movement(entry) };
}

function mapBankGoToLoanTxn(entry: Stored<'bank_go'>): LoanTxnRow {
  const { t, r, k } = decodeMoneyNotes(entry.notes);
  return {
    id: entry.id,
    date: dbDateToDisplay(entry.timestamp),
    type: t,
    ref: r,
    kind: word(k, 'charge'),
    amount: Math.abs(num(entry.price)),
  };
}

function movement(entry: Stored<'bank_go'>): { amount: number; direction: MoneyDirection; transferId?: number } {
  const price = num(entry.price);
  const moved = { amount: Math.abs(price), direction: price < 0 ? ('out' as const) : ('in' as const) };
  return entry.source === null ? moved : { ...moved, transferId: entry.source };
}

function mapPaymentToCheque(cheque: Stored<'payments'>): ChequeRow {
  const given = cheque.type === 'out';
  return {
    id: cheque.id,
    date: dbDateToDisplay(cheque.date),
    partyId: num(given ? cheque.supplier_id : cheque.customer_id),
    ref: str(cheque.cheque_no) || str(cheque.reference_no),
    amount: num(cheque.amount),
    status: parseChequeStatus(cheque.note),
    direction: given ? 'out' : 'in',
  };
}
