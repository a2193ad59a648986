/*
 * Lists the expenses of one category, with a search, a menu on each row and a printed form of a
 * single expense. The rows and the table definition are read from the books separately, each
 * naming the parts of the books that it depends on. Menu entries hand their dialog to the `show`
 * of the page, so this component keeps no state but the search text.
 */
import { useState } from 'react';
import {
  EXPENSE_TXNS,
  deleteExpenseAction,
  getBankAccountById,
  useFromBooks,
  type ExpenseCategoryRow,
  type ExpenseRow,
} from '#data/books';
import type { Rights } from '#data/rights/rights';
import { usePermissions } from '#data/rights/usePermissions';
import { DATE_COLUMN, moneyColumn, textColumn } from '#forms/lists/columns';
import { TONES, type FirstRecord, type ListColumn, type ListTable, type ShowDialog } from '#kit';
import type { GenericDoc } from '#services/printing';
import { goesThroughBank } from '#shared/rules/paymentMethods';
import { formDialog, printDialog } from '../common/dialogs';
import { RecordList } from '../common/RecordList';
import { DeleteExpenseDialog } from './deleteDialogs';
import { editExpense } from './expenseForms';

type Category = Pick<ExpenseCategoryRow, 'id' | 'name'>;

interface ExpenseListProps {
  category: Category;
  show: ShowDialog;
  first: FirstRecord | undefined;
}

/**
 * Takes `id` and `name` out of the category, so that the table depends on these two values and not
 * on a row object that may be replaced when its total changes.
 */
export function ExpenseList({ category: { id, name }, show, first }: ExpenseListProps) {
  const { can } = usePermissions();
  const [search, setSearch] = useState('');
  // Copies the list into an array of its own. A category without an entry in `EXPENSE_TXNS` gives
  // an empty one.
  const expenses = useFromBooks(() => [...(EXPENSE_TXNS[id] ?? [])], [id], 'expenseTxns');
  // A renamed bank account or a flipped round-off switch leaves the expense rows as they are but
  // changes the texts drawn from them, so the table names both.
  const table = useFromBooks(
    () => expenseTable({ id, name }, can, show),
    [id, name, can, show],
    'bankNames',
    'roundOff',
  );
  return (
    <RecordList
      records={expenses}
      table={table}
      scope={id}
      title="Expenses"
      listTitle={`Expenses — ${name}`}
      emptyText="No expenses found"
      first={first}
      search={search}
      onSearchChange={setSearch}
      entityLabel="expense"
      remove={can('purchase', 'delete') ? deleteExpenseAction : undefined}
    />
  );
}

/**
 * A bank payment whose account can't be found still reads "Bank", so it isn't mistaken for cash.
 */
const paidFromLabel = ({ paymentMethod, bankAccountId }: ExpenseRow): string =>
  goesThroughBank(paymentMethod) ? (getBankAccountById(bankAccountId)?.name ?? 'Bank') : 'Cash';

const EXPENSE_COLUMNS: ListColumn<ExpenseRow>[] = [
  DATE_COLUMN,
  textColumn('ref', 'Ref No', 110, ({ ref }) => ref),
  textColumn('item', 'Expense', 200, ({ item }) => item),
  textColumn('paidFrom', 'Paid From', 140, paidFromLabel),
  { ...moneyColumn('total', 'Amount', 120, ({ total }: ExpenseRow) => total), bold: true },
];

function expenseTable(category: Category, can: Rights['can'], show: ShowDialog): ListTable<ExpenseRow> {
  return {
    columns: EXPENSE_COLUMNS,
    id: ({ id }) => id,
    searchText: ({ ref, item, date }) => `${ref} ${item} ${date}`,
    // Without the edit and delete rights, Print is the one entry left.
    menu(expense) {
      const edit = (): void => show(formDialog(editExpense(category.id, expense)));
      const remove = (): void => show((frame) => <DeleteExpenseDialog {...frame} expense={expense} />);
      return [
        ...(can('purchase', 'edit') ? [{ label: 'Edit', onClick: edit }] : []),
        { label: 'Print', onClick: () => show(printDialog(printedExpense(category, expense))) },
        ...(can('purchase', 'delete') ? [{ label: 'Delete', color: TONES.red, onClick: remove }] : []),
      ];
    },
  };
}

/**
 * The expense is printed as a single line of quantity 1, so the line's amount and the total are
 * the same figure.
 */
const printedExpense = ({ name }: Category, { ref, date, item, total }: ExpenseRow): GenericDoc => ({
  docLabel: 'Expense Report',
  party: name,
  number: ref,
  date,
  items: [{ name: item, qty: 1, amount: total }],
  total,
});
