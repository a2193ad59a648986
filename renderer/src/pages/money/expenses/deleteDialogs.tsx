/*
 * Asks before an expense or a category is deleted, and runs the write when the user confirms. Each
 * handler returns the promise of its write, wrapped so that a notice follows. For a category, the
 * count of its expenses decides both what is asked and which write is run.
 */
import { useState } from 'react';
import { Radio, RadioGroup, makeStyles } from '@fluentui/react-components';
import {
  EXPENSE_TXNS,
  clearExpenseCategoryAction,
  deleteExpenseAction,
  deleteExpenseCategoryAction,
  useFromBooks,
  type ExpenseCategoryRow,
  type ExpenseRow,
} from '#data/books';
import { ConfirmDialog, notifyWhenDone, type DialogState } from '#kit';
import { counted } from '#shared/rules/counted';

/**
 * Returns the result of `notifyWhenDone`, so that `ConfirmDialog` can wait for the write.
 */
const deleted = (write: Promise<boolean>, title: string) => notifyWhenDone(write, { title, intent: 'warning' });

export function DeleteExpenseDialog({ expense, ...frame }: DialogState & { expense: ExpenseRow }) {
  return (
    <ConfirmDialog
      {...frame}
      icon="trash"
      title="Delete expense?"
      message={`This will remove ${expense.item || 'this expense'}.`}
      onConfirm={() => deleted(deleteExpenseAction(expense.id), 'Expense deleted')}
    />
  );
}

const useStyles = makeStyles({ choice: { alignSelf: 'center', textAlign: 'start' } });

/** Deletes an empty category. Of one with expenses it asks whether the category goes with them. */
export function DeleteCategoryDialog({ category, ...frame }: DialogState & { category: ExpenseCategoryRow }) {
  const styles = useStyles();
  const { id, name } = category;
  // A category without a list counts as 0. Because the count follows the books, the question and
  // the write change together if expenses come or go while the dialog is open.
  const count = useFromBooks(() => EXPENSE_TXNS[id]?.length ?? 0, [id], 'expenseTxns');
  // Starts with the choice that deletes less: the category itself stays.
  const [mode, setMode] = useState('expenses');

  // With no expenses the mode is ignored. Otherwise `all` passes `true`, so the expenses go with
  // the category, and the other choice empties the category but keeps it.
  const remove = (): Promise<boolean> => {
    if (count === 0) return deleted(deleteExpenseCategoryAction(id, false), 'Category deleted');
    return mode === 'all'
      ? deleted(deleteExpenseCategoryAction(id, true), 'Category and expenses deleted')
      : deleted(clearExpenseCategoryAction(id), 'Expenses deleted');
  };
  const choice = (
    <>
      <span>{`"${name}" has ${counted(count, 'expense')} recorded against it. Choose what to delete.`}</span>
      <RadioGroup
        aria-label="What to delete"
        className={styles.choice}
        value={mode}
        onChange={(_, { value }) => setMode(value)}
      >
        <Radio value="expenses" label="Delete expenses only" />
        <Radio value="all" label="Delete category and expenses" />
      </RadioGroup>
    </>
  );

  return (
    <ConfirmDialog
      {...frame}
      icon="trash"
      title="Delete category?"
      message={count === 0 ? `This will remove ${name || 'this category'}.` : choice}
      onConfirm={remove}
    />
  );
}
