/*
 * Builds the records of expense categories and of expenses. Both have a task for new rows and one
 * for edited rows, which share a record builder. Links to other tables go out as cloud ids, which
 * `refs` looks up while the record is built.
 */
import type { Row } from '../../db/rows';
import { cloudTime, pick, type BookFields } from './fields';
import { creates, editsOf, notBuilt, type Building } from './task';

/**
 * A parent is itself a category, so its cloud id is looked up in the same table. An account that
 * comes back as 0 or empty goes as null.
 */
const categoryRecord = async (category: Row<'expense_categories'>, { refs }: Building) =>
  ({
    ...pick(category, 'sync code name'),
    parent_id: await refs.of('expense_categories', category, 'parent_id'),
    last_updated: cloudTime(category.last_updated),
    account_id: (await refs.of('accounts', category, 'account_id')) || null,
  }) satisfies BookFields<'expense_categories'>;

export const EXPENSE_CATEGORIES = [
  creates({
    name: 'Expense Categories',
    logAs: 'syncexpensecategory',
    notBuilt: notBuilt('POST /api/sync/expense-categories-bulk', 'expense categories'),
    table: 'expense_categories',
    record: categoryRecord,
  }),
  editsOf('Expense Category', 'expense_categories', categoryRecord),
];

const expenseRecord = async (expense: Row<'expenses'>, { refs }: Building) =>
  ({
    ...pick(expense, 'sync reference amount created_by date note warehouse_id location gold gold_rate is_voided'),
    ...pick(expense, 'is_approved reason paid_by cheque_no cc_no cc_holder cc_month cc_year cc_type attachment'),
    category_id: await refs.of('expense_categories', expense, 'category_id'),
    brand_id: (await refs.of('brands', expense, 'brand_id')) || null,
    purchase_id: await refs.of('purchases', expense, 'purchase_id'),
  }) satisfies BookFields<'expenses'>;

/**
 * An expense's `last_updated` goes with an edit but not with a new row, whereas a category's goes
 * with both.
 */
export const EXPENSES = [
  creates({
    name: 'Expenses',
    notBuilt: notBuilt('/api/sync/expenses-bulk', 'this entity'),
    table: 'expenses',
    record: expenseRecord,
  }),
  editsOf('Expense', 'expenses', async (expense, building) => ({
    ...(await expenseRecord(expense, building)),
    last_updated: cloudTime(expense.last_updated),
  })),
];
