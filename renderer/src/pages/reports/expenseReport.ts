/*
 * Defines the report of expenses by category for the chosen span, with the number of entries and
 * the amount of each. Its tiles add up the same rows that the table shows.
 */
import { EXPENSE_CATEGORIES, expenseTotalBetween, expensesBetween } from '#data/books';
import { countColumn } from '#forms/lists/columns';
import { amountColumn, countSum, moneySum, report, wideColumn } from './reportDef';

interface Spent {
  id: number;
  name: string;
  count: number;
  amount: number;
}

export const EXPENSE_REPORT = report<Spent>({
  columns: [
    wideColumn('category', 'Category', ({ name }) => name),
    countColumn('count', 'Entries', 100, ({ count }) => count),
    amountColumn(140, ({ amount }) => amount),
  ],
  id: ({ id }) => id,
  // Each category keeps its row, also when nothing was spent on it in the span.
  rows: ({ span }) =>
    EXPENSE_CATEGORIES.map(({ id, name }) => ({
      id,
      name,
      count: expensesBetween(id, span).length,
      amount: expenseTotalBetween(span, id),
    })),
  tiles: (categories) => [
    moneySum('Total Expenses', categories, ({ amount }) => amount),
    countSum('Entries', categories, ({ count }) => count),
  ],
});
