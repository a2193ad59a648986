/*
 * Draws one screen for two sorts of account: a list with balances on one side, and the figures,
 * actions and statement of the selected account on the other. What differs between the sorts comes
 * in through kind, while rights, selection, sorting and dialogs are handled here. useMasterList
 * turns the accounts into rows and holds the selection, which in turn decides whose entries are
 * read. The list's table also feeds the export, so both use the same columns.
 */
import type { ReactElement } from 'react';
import { ArrowDownloadRegular, DocumentTextRegular } from '@fluentui/react-icons';
import { formatRs, useFromBooks } from '#data/books';
import { useNavIntent } from '#data/navigation/intent';
import { usePermissions } from '#data/rights/usePermissions';
import { RecordDetail, type RecordAction, type RecordDetailProps } from '#forms/lists/RecordDetail';
import { RecordsPage } from '#forms/lists/RecordsPage';
import { useMasterList } from '#forms/lists/useMasterList';
import { EmptyState, useListSort, useDialog, type GridContent, type ListTable, type ShowDialog } from '#kit';
import type { GenericDoc } from '#services/printing';
import { exportGrid } from '#services/spreadsheets';
import type { Entry, StatementKind } from './columns';
import { printDialog } from './dialogs';
import { Statement } from './RecordList';

/**
 * The least that this screen reads from an account itself. Anything particular to a bank or loan
 * account stays behind the functions of AccountKind.
 */
interface Account {
  id: number;
  name: string;
  balance: number;
}

/** The differences between bank accounts and loan accounts. */
export interface AccountKind<T extends Account, E extends Entry> {
  title: string;
  intent: 'bank-account' | 'loan-account';
  /** All of them, in the order of their ids. */
  accounts: () => readonly T[];
  /** The list as it is printed, exported and charted. It is sorted by its columns "name" and "balance". */
  table: ListTable<T>;
  balanceColor: (balance: number) => string;
  nameLabel: string;
  searchPlaceholder: string;
  emptyText: string;
  hint: string;
  addLabel: string;
  /**
   * Call onAdded only after the new account is in the books, because the screen then reads
   * accounts() again to find and open it.
   */
  add(show: ShowDialog, onAdded: () => void): void;
  printLabel: string;
  printed(account: T): GenericDoc;
  /**
   * Grouped by the right that each action needs; the screen leaves out a group whose right is
   * missing. The first action under 'add' is also offered as the statement's first entry.
   */
  actions(account: T, show: ShowDialog): Record<'add' | 'edit' | 'delete', RecordAction[]>;
  figures(account: T): RecordDetailProps['figures'];
  statement: StatementKind<E>;
  statementTitle: string;
  entries: (id: number) => readonly E[];
}

/**
 * Sets the order of the actions too: those for adding come first, then editing, then deleting,
 * whatever order the kind returns its groups in.
 */
const RIGHTS = ['add', 'edit', 'delete'] as const;

/** Accounts with their balances, and the statement of the selected one. */
export function AccountsScreen<T extends Account, E extends Entry>({ kind }: { kind: AccountKind<T, E> }) {
  const { title, table, addLabel, searchPlaceholder, emptyText } = kind;
  const { can } = usePermissions();
  const { show, dialog } = useDialog();
  const { sort, sortButton } = useListSort();
  // The screen doesn't know which sort it shows, so it names both stores here, and both kinds of
  // transactions below. The spread gives a new array at each read, even if the books return the
  // same one.
  const accounts = useFromBooks(() => [...kind.accounts()], [kind], 'bankAccounts', 'loanAccounts');
  const list = useMasterList(accounts, table, {
    sort,
    amountOf: ({ balance }) => balance,
    colorOf: kind.balanceColor,
  });
  // A link from elsewhere opens the account by its id. The intent's name comes from the kind, so
  // bank and loan links don't reach each other's screen.
  useNavIntent(kind.intent, ({ id }) => list.goTo(id));

  const { selected } = list;
  // Depends on the selected account as well as on the transactions, so another choice reads
  // another statement. With nothing selected the list is empty.
  const entries = useFromBooks(
    () => (selected ? [...kind.entries(selected.id)] : []),
    [kind, selected],
    'bankTxns',
    'loanTxns',
  );
  const grid: GridContent = { title, columns: table.columns, rows: list.rows.all };
  // Asks for accounts() again inside the callback, because the copy above was made before the add.
  // The list is in the order of ids, so the last one is taken as the new account: with ids 1, 2
  // and 5, a new 6 is at the end and gets opened.
  const onAdd = can('cashbank', 'add') ? () => kind.add(show, () => list.goTo(kind.accounts().at(-1)?.id)) : undefined;
  const moreMenu = [
    {
      key: 'print-details',
      label: kind.printLabel,
      icon: <DocumentTextRegular />,
      // The document is made at the click and not on each render. With no account selected,
      // printDialog is given undefined.
      onClick: () => show(printDialog(selected && kind.printed(selected))),
    },
    { key: 'export', label: 'Export to Excel', icon: <ArrowDownloadRegular />, onClick: () => void exportGrid(grid) },
  ];

  const detailOf = (account: T): ReactElement => {
    const actions = kind.actions(account, show);
    // Undefined when the right is missing or the kind has no such action, and then the empty
    // statement offers no first entry.
    const [entry] = can('cashbank', 'add') ? actions.add : [];
    return (
      <RecordDetail
        title={account.name}
        subtitle={`Balance ${formatRs(account.balance)}`}
        actions={RIGHTS.flatMap((right) => (can('cashbank', right) ? actions[right] : []))}
        figures={kind.figures(account)}
        onBack={list.closeDetail}
      >
        <Statement
          kind={kind.statement}
          entries={entries}
          scope={account.id}
          listTitle={`${kind.statementTitle} — ${account.name}`}
          emptyText="No transactions yet"
          first={entry && { label: entry.label, onAdd: entry.onClick }}
        />
      </RecordDetail>
    );
  };

  return (
    <>
      <RecordsPage
        list={grid}
        bar={{ title, menuItems: moreMenu }}
        phoneMenu={moreMenu}
        pane={{
          ...list.pane,
          searchPlaceholder,
          emptyText,
          first: onAdd && { label: addLabel, onAdd },
          leftSort: sortButton('name', kind.nameLabel),
          rightSort: sortButton('balance', 'Balance'),
        }}
        add={{ addLabel, onAdd }}
        detail={selected && detailOf(selected)}
        detailOpen={list.detailOpen}
        hint={!list.isEmpty && <EmptyState text={kind.hint} />}
      />
      {dialog}
    </>
  );
}
