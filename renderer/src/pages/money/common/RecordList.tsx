import { useState } from 'react';
import { useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { ListToolbar } from '#forms/lists/ListToolbar';
import { Page, useListRows, type FirstRecord, type ListTable, type RowId, useTicks, DeletableGrid } from '#kit';
import { statementTable, type Entry, type StatementKind } from './columns';

interface ListTexts {
  /** Over the grid; "Transactions" when absent. */
  title?: string;
  /** Names the list when it is printed, exported or charted. */
  listTitle: string;
  emptyText: string;
  first: FirstRecord | undefined;
  /** The account, category or tab that the records belong to. When it changes, the list scrolls to its top. */
  scope?: RowId;
  /** Space under a phone's last card, where a button floats over the list. */
  listBottomSpace?: number;
}

interface RecordListProps<T> extends ListTexts {
  records: readonly T[];
  table: ListTable<T>;
  search: string;
  onSearchChange: (text: string) => void;
  searchPlaceholder?: string;
  entityLabel: string;
  /** Without it no row can be ticked. */
  remove: ((id: number) => Promise<boolean>) | undefined;
}

/** A grid under its toolbar. "Delete selected" takes only the ticked rows that it lists now. */
export function RecordList<T>({
  records,
  table,
  listTitle,
  emptyText,
  first,
  scope,
  listBottomSpace,
  entityLabel,
  remove,
  ...toolbar
}: RecordListProps<T>) {
  const ticks = useTicks();
  const rows = useListRows(records, table, { search: toolbar.search });
  return (
    <Page>
      <ListToolbar {...toolbar} list={{ title: listTitle, columns: table.columns, rows: rows.all }} />
      <DeletableGrid
        name={listTitle}
        key={scope}
        columns={table.columns}
        rows={rows}
        emptyText={emptyText}
        first={first}
        entityLabel={entityLabel}
        remove={remove && ((id) => remove(Number(id)))}
        ticks={ticks}
        listBottomSpace={listBottomSpace}
      />
    </Page>
  );
}

interface StatementProps<T extends Entry> extends ListTexts {
  kind: StatementKind<T>;
  entries: readonly T[];
}

/** The entries of a bank account, of a loan or of cash in hand. */
export function Statement<T extends Entry>({ kind, entries, ...texts }: StatementProps<T>) {
  const mayDelete = usePermissions().can('cashbank', 'delete');
  const [search, setSearch] = useState('');
  const table = useFromBooks(() => statementTable(kind, mayDelete), [kind, mayDelete], 'roundOff');
  return (
    <RecordList
      {...texts}
      records={entries}
      table={table}
      search={search}
      onSearchChange={setSearch}
      entityLabel="transaction"
      remove={mayDelete ? kind.remove : undefined}
    />
  );
}
