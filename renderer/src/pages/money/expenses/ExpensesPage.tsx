/*
 * Shows the expense categories as a list beside the expenses of the selected one, and opens the
 * forms and questions that change either. Dialogs of the page and of the nested expense list go
 * through one `show` and are drawn in one place, at the end of the page. The selection decides
 * what adding means: without a category it is adding one, otherwise it is adding an expense. The
 * rights on `purchase` decide which of the buttons and actions appear.
 */
import { Button, Text, makeStyles, tokens } from '@fluentui/react-components';
import { AddRegular, DeleteRegular, EditRegular, FolderAddRegular } from '@fluentui/react-icons';
import { EXPENSE_CATEGORIES, formatRs, useFromBooks, type ExpenseCategoryRow } from '#data/books';
import { useNavIntent } from '#data/navigation/intent';
import type { Rights } from '#data/rights/rights';
import { usePermissions } from '#data/rights/usePermissions';
import { MasterDetail } from '#forms/lists/MasterDetail';
import { RecordDetail, type RecordAction } from '#forms/lists/RecordDetail';
import { useMasterList } from '#forms/lists/useMasterList';
import { ReasonButton, TONES, usePhoneMenu, useDialog, type ListTable, type ShowDialog } from '#kit';
import { formDialog } from '../common/dialogs';
import { DeleteCategoryDialog } from './deleteDialogs';
import { addExpense, saveCategory } from './expenseForms';
import { ExpenseList } from './ExpenseList';

/**
 * Has no columns. It tells how to identify and search a category, while the amount and its colour
 * go to `useMasterList` as options.
 */
const CATEGORY_TABLE: ListTable<ExpenseCategoryRow> = {
  columns: [],
  id: ({ id }) => id,
  searchText: ({ name }) => name,
};

const useStyles = makeStyles({
  buttons: { display: 'flex', justifyContent: 'flex-end', gap: tokens.spacingHorizontalS, flexShrink: 0 },
});

/** The shop's expenses by category. */
export function ExpensesPage() {
  const styles = useStyles();
  const { can } = usePermissions();
  const mayAdd = can('purchase', 'add');
  const { show, dialog } = useDialog();
  const categories = useFromBooks(() => [...EXPENSE_CATEGORIES], [], 'expenseCategories');
  const list = useMasterList(categories, CATEGORY_TABLE, {
    amountOf: ({ total }) => total,
    colorOf: (total) => (total === 0 ? TONES.neutral : tokens.colorNeutralForeground3),
    alwaysSelects: true,
  });
  useNavIntent('expense-category', ({ id }) => list.goTo(id, true));

  const { selected } = list;
  // Is built even when nothing is selected, hence the optional access. It is shown only inside the
  // detail, which needs a category.
  const total = `Total: ${formatRs(selected?.total)}`;
  const newExpense = {
    label: 'Add Expense',
    // Does nothing without a selection. The form lets the user pick another category, so the list
    // follows the expense: if 3 is shown and the expense went into 5, the list goes to 5, and if
    // it went into 3, the list stays.
    onAdd: () =>
      selected &&
      show(formDialog(addExpense(selected.id, (categoryId) => categoryId !== selected.id && list.goTo(categoryId)))),
  };
  const addCategory = {
    key: 'add-category',
    label: 'Add Category',
    icon: <FolderAddRegular />,
    // Without an argument `saveCategory` creates a category. `categoryActions` passes the row to
    // the same function to rename it.
    onClick: () => show(formDialog(saveCategory())),
  };
  // Takes over the label and handler of `addCategory`, so the button, the phone menu and the empty
  // list all offer the same step.
  const newCategory = { label: addCategory.label, onAdd: addCategory.onClick };
  // An expense needs a category, so the first one is the way on.
  const next = selected ? newExpense : newCategory;
  // A hook must run on every render, so a missing right gives it an empty menu rather than
  // skipping the call.
  usePhoneMenu(mayAdd ? [addCategory] : []);

  const buttons = (
    <div className={styles.buttons}>
      <Button appearance={selected ? 'secondary' : 'primary'} icon={addCategory.icon} onClick={addCategory.onClick}>
        {addCategory.label}
      </Button>
      <ReasonButton
        whyNot={!selected && 'Add a category first'}
        appearance={selected ? 'primary' : 'secondary'}
        icon={<AddRegular />}
        data-tour="page-add"
        onClick={newExpense.onAdd}
      >
        {newExpense.label}
      </ReasonButton>
    </div>
  );

  return (
    <>
      <MasterDetail
        pane={{
          ...list.pane,
          searchPlaceholder: 'Search categories…',
          emptyText: 'No expense categories',
          first: mayAdd ? newCategory : undefined,
        }}
        header={mayAdd && buttons}
        attachedTop={false}
        add={{ addLabel: next.label, onAdd: mayAdd ? next.onAdd : undefined }}
        detail={
          selected && (
            <RecordDetail
              title={selected.name}
              subtitle={total}
              meta={<Text weight="semibold">{total}</Text>}
              actions={categoryActions(selected, can, show)}
              onBack={list.closeDetail}
            >
              <ExpenseList category={selected} show={show} first={mayAdd ? newExpense : undefined} />
            </RecordDetail>
          )
        }
        detailOpen={list.detailOpen}
      />
      {dialog}
    </>
  );
}

function categoryActions(category: ExpenseCategoryRow, can: Rights['can'], show: ShowDialog): RecordAction[] {
  // Each `key` is also the name of the right that the filter below asks for, so the type admits
  // only `edit` and `delete`. An action with another key needs a right of that name.
  const actions: (RecordAction & { key: 'edit' | 'delete' })[] = [
    {
      key: 'edit',
      label: 'Edit Category',
      look: 'icon',
      icon: <EditRegular />,
      onClick: () => show(formDialog(saveCategory(category))),
    },
    {
      key: 'delete',
      label: 'Delete Category',
      look: 'icon',
      icon: <DeleteRegular />,
      color: TONES.red,
      onClick: () => show((frame) => <DeleteCategoryDialog {...frame} category={category} />),
    },
  ];
  return actions.filter(({ key }) => can('purchase', key));
}
