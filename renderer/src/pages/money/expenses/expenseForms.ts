import {
  BANK_ACCOUNTS,
  EXPENSE_CATEGORIES,
  createExpenseAction,
  createExpenseCategoryAction,
  getBankAccountById,
  updateExpenseAction,
  updateExpenseCategoryAction,
  type ExpenseCategoryRow,
  type ExpenseForm,
  type ExpenseRow,
} from '#data/books';
import { byName } from '#forms/choices';
import { notifyWhenDone, type ActionDialogField, type FieldValues } from '#kit';
import { changesOf } from '#shared/records/changes';
import { goesThroughBank } from '#shared/rules/paymentMethods';
import { AMOUNT, bankField, dateField, type MoneyForm } from '../common/forms';

const PLAIN = { primaryLabel: 'Save', noSuccess: true };

/** A new expense, at first in the category that is shown. `onAdded` gets the one that it went into. */
export const addExpense = (categoryId: number, onAdded: (categoryId: number) => void): MoneyForm => ({
  ...PLAIN,
  title: 'Add Expense',
  fields: [
    ...expenseFields(categoryId),
    {
      key: 'paidFrom',
      label: 'Paid From',
      type: 'select',
      options: [{ value: 'cash', label: 'Cash' }, ...byName(BANK_ACCOUNTS)],
      value: 'cash',
    },
  ],
  async onSubmit(values) {
    const form: ExpenseForm =
      values.paidFrom === 'cash'
        ? { ...expenseOf(values), paymentMethod: 'cash' }
        : { ...expenseOf(values), paymentMethod: 'bank', bankAccountId: Number(values.paidFrom) };
    const isDone = await notifyWhenDone(createExpenseAction(form), 'Expense added');
    if (isDone) onAdded(form.categoryId);
    return isDone;
  },
});

export const editExpense = (categoryId: number, expense: ExpenseRow): MoneyForm => ({
  ...PLAIN,
  title: 'Edit Expense',
  fields: [...expenseFields(categoryId, expense), ...missingAccount(expense)],
  onSubmit(values) {
    const form = { ...expenseOf(values), bankAccountId: Number(values.bankAccountId) || undefined };
    return notifyWhenDone(
      updateExpenseAction(expense.id, changesOf({ ...expense, categoryId }, form)),
      'Expense updated',
    );
  },
});

/**
 * Asks for the bank account of an expense that was paid through a bank but has no account any more. Only the expense's
 * money entry names the account. An expense of Rs 0 has no entry, so raising its amount needs an account. If the entry
 * or the account was deleted, the money was paid already, and choosing an account is optional.
 */
function missingAccount({ paymentMethod, bankAccountId, total }: ExpenseRow): ActionDialogField[] {
  if (!goesThroughBank(paymentMethod) || getBankAccountById(bankAccountId)) return [];
  const field = { ...bankField(({ amount }) => total === 0 && Number(amount) > 0), value: '' };
  if (total === 0) return [field];
  return [
    {
      ...field,
      options: [{ value: '', label: 'None' }, ...byName(BANK_ACCOUNTS)],
      hint: 'No account shows this expense any more. If you choose one, the whole amount is taken out of it.',
      span: 2,
    },
  ];
}

const expenseFields = (categoryId: number, expense?: ExpenseRow): ActionDialogField[] => [
  { key: 'categoryId', label: 'Category', type: 'select', options: byName(EXPENSE_CATEGORIES), value: `${categoryId}` },
  { key: 'item', label: 'Expense Item', required: true, placeholder: 'e.g. Electricity Bill', value: expense?.item },
  { ...AMOUNT, value: expense?.total.toString() },
  dateField(expense?.date || undefined),
];

const expenseOf = ({ categoryId, date = '', item = '', amount }: FieldValues): ExpenseForm => ({
  categoryId: Number(categoryId),
  date,
  item: item.trim(),
  total: Number(amount),
});

/** A new category, or another name for the given one. */
export const saveCategory = (category?: ExpenseCategoryRow): MoneyForm => ({
  ...PLAIN,
  title: category ? 'Edit Expense Category' : 'Add Expense Category',
  maxWidth: 420,
  fields: [
    { key: 'name', label: 'Category Name', required: true, placeholder: 'e.g. Rent', value: category?.name, span: 2 },
  ],
  async onSubmit({ name: typed = '' }) {
    const name = typed.trim();
    // Another window may have given it a new name since.
    if (name === category?.name) return true;
    return category
      ? notifyWhenDone(updateExpenseCategoryAction(category.id, name), 'Category updated')
      : notifyWhenDone(createExpenseCategoryAction(name), 'Category added');
  },
});
