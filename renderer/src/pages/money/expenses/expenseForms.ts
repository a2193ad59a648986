import {
  BANK_ACCOUNTS,
  EXPENSE_CATEGORIES,
  createExpenseAction,
  createExpenseCategoryAction,
  updateExpenseAction,
  updateExpenseCategoryAction,
  type ExpenseCategoryRow,
  type ExpenseForm,
  type ExpenseRow,
} from '#data/books';
import type { ActionDialogField, FieldValues } from '#kit';
import { AMOUNT, bankField, byName, dateField, told, type MoneyForm } from '../common/forms';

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
    const isDone = await told(createExpenseAction(form), 'Expense added');
    if (isDone) onAdded(form.categoryId);
    return isDone;
  },
});

export function editExpense(categoryId: number, expense: ExpenseRow): MoneyForm {
  // Only its money entry tells which bank paid an expense, and one of nothing has none.
  const lacksAccount = expense.paymentMethod === 'bank' && expense.total === 0;
  const account = { ...bankField(({ amount }) => Number(amount) > 0), value: '' };
  return {
    ...PLAIN,
    title: 'Edit Expense',
    fields: [...expenseFields(categoryId, expense), ...(lacksAccount ? [account] : [])],
    onSubmit(values) {
      const form = { ...expenseOf(values), bankAccountId: Number(values.bankAccountId) || undefined };
      return told(updateExpenseAction(expense.id, form), 'Expense updated');
    },
  };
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
  onSubmit: ({ name = '' }) =>
    category
      ? told(updateExpenseCategoryAction(category.id, name.trim()), 'Category updated')
      : told(createExpenseCategoryAction(name.trim()), 'Category added'),
});
