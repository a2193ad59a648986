import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { ExpenseForm } from '../../records/money';
import { num, str, word } from '../../records/values';
import { displayDateToDb } from '../../rules/dates';
import { goesThroughBank } from '../../rules/paymentMethods';
import { CHOOSE_BANK, checkNamedRows, bankMustExist } from '../checks/namedRows';
import { deleteRecord } from './deletions';
import type { SomeWrites, WriteContext } from './handler';
import {
  accountPaidBy,
  legsOf,
  moneyLegStatements,
  removeEntries,
  reverseMoneyLegs,
  type MoneyAccount,
  type MoneyEntry,
} from './moneyBook';
import { changedColumns, insertRow, newColumns, updateRow, type ColumnsByField } from './rowStatements';

/** Writes of expenses, with the money that pays them, and of their categories. */
export const expenseWrites = {
  createExpense({ form }, { createdBy, assertOpen }) {
    assertOpen(displayDateToDb(form.date));
    const method = form.paymentMethod || 'cash';
    const account = accountPaidBy(method, form.bankAccountId);
    const notes = { t: 'Expense', r: form.ref };
    return [
      insertRow('expenses', {
        ...newColumns(EXPENSE_COLUMNS, form),
        last_updated: new Date().toISOString(),
        reference: str(form.ref) || `EXP-${form.categoryId}`,
        paid_by: method,
        created_by: String(createdBy),
      }),
      ...buildExpenseMoneyLeg(form.total, account, notes, createdBy),
    ];
  },

  async updateExpense({ id, changes }, { exec, createdBy, assertOpen }) {
    const { date, total, bankAccountId } = changes;
    const columns = changedColumns(EXPENSE_COLUMNS, changes);
    if (Object.keys(columns).length === 0 && !bankAccountId) return [];
    if (date !== undefined) assertOpen(displayDateToDb(date));
    const [stored] = await exec.query<Pick<Row<'expenses'>, 'date' | 'paid_by' | 'amount'>>(
      'SELECT date, paid_by, amount FROM expenses WHERE id = ?',
      [id],
    );
    assertOpen(stored?.date.slice(0, 10));
    const amount = total ?? num(stored?.amount);
    const method = word(stored?.paid_by, 'cash');
    const legs = await legsOf(exec, 'expenses', [id]);
    // An edit leaves the money on the account that paid. An expense of 0 has no entry that names it.
    const account = legs[0]?.a_id ?? accountPaidBy(method, bankAccountId);
    // The form of an edit doesn't say how the expense is paid, so its account can't be checked with the other fields.
    if (legs.length === 0) await checkNamedRows(exec, bankMustExist(method, bankAccountId));
    // An expense whose entry or account was deleted has been paid already, and may stay without an account.
    const isFirstPayment = !stored?.amount && amount > 0;
    if (isFirstPayment && goesThroughBank(method) && !account) throw new Error(CHOOSE_BANK);
    const notes = legs[0]?.notes ?? { t: 'Expense' };
    return [
      ...removeEntries(legs, ''),
      updateRow('expenses', id, { ...columns, last_updated: new Date().toISOString() }),
      ...buildExpenseMoneyLeg(amount, account, notes, createdBy, id),
    ];
  },

  async deleteExpense({ id }, context) {
    const [stored] = await context.exec.query<StoredExpense>('SELECT id, date FROM expenses WHERE id = ?', [id]);
    return removeExpenses([stored ?? { id, date: '' }], context);
  },

  createExpenseCategory: ({ name }) => [insertRow('expense_categories', { code: name, name })],

  updateExpenseCategory: ({ id, name }) => [
    updateRow('expense_categories', id, { code: name, name, last_updated: new Date().toISOString() }),
  ],

  clearExpenseCategory: async ({ id }, context) => removeExpenses(await expensesIn(context.exec, id), context),

  async deleteExpenseCategory({ id, cascade }, context) {
    const { exec, createdBy } = context;
    const expenses = await expensesIn(exec, id);
    if (!cascade && expenses.length > 0)
      throw new Error('This category has expenses recorded against it — delete or move them first');
    return [
      ...(await removeExpenses(expenses, context)),
      ...(await deleteRecord(exec, 'expenseCategory', id, createdBy)),
    ];
  },
} satisfies SomeWrites;

const EXPENSE_COLUMNS: ColumnsByField<Pick<ExpenseForm, 'categoryId' | 'date' | 'total' | 'item'>, 'expenses'> = {
  categoryId: (id) => ({ category_id: id }),
  date: (date) => ({ date: displayDateToDb(date) }),
  total: (amount) => ({ amount }),
  item: (item) => ({ note: str(item) || 'Expense' }),
};

/** Takes what an expense cost out of the account that paid it: the expense with this id, or the one just stored. */
const buildExpenseMoneyLeg = (
  amount: number,
  account: MoneyAccount | null,
  notes: MoneyEntry['notes'],
  createdBy: number,
  id?: number,
): SqlStatement[] =>
  account && amount > 0 ? moneyLegStatements('expenses', { account, signedPrice: -amount, notes, createdBy }, id) : [];

type StoredExpense = Pick<Row<'expenses'>, 'id' | 'date'>;

const expensesIn = (exec: ErpExecutor, categoryId: number) =>
  exec.query<StoredExpense>('SELECT id, date FROM expenses WHERE category_id = ? ORDER BY id', [categoryId]);

/** Deletes expenses and gives their money back, or refuses when one of them lies in a closed year. */
async function removeExpenses(
  expenses: readonly StoredExpense[],
  { exec, createdBy, assertOpen }: WriteContext,
): Promise<SqlStatement[]> {
  for (const { date } of expenses) assertOpen(date.slice(0, 10));
  const ids = expenses.map(({ id }) => id);
  const deletions = await Promise.all(ids.map((id) => deleteRecord(exec, 'expense', id, createdBy)));
  return [...(await reverseMoneyLegs(exec, 'expenses', ids)), ...deletions.flat()];
}
