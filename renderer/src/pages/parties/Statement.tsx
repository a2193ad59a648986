import { useLayoutEffect, useState, type ReactElement } from 'react';
import { partyHistory, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { ListToolbar } from '#forms/lists/ListToolbar';
import { removeStoredDocument, useStoredDocuments } from '#forms/storedDocuments';
import { Page, useListRows, DeletableGrid, type GridContent, type GridRow, type ListRows, type RowId } from '#kit';
import type { PartyRow } from '#shared/records/parties';
import { TXN_COLUMNS, openingRow, printedRows, statementTable, type StatementEntry } from './statementRows';

interface StatementState {
  rows: ListRows<StatementEntry>;
  /** The rows as they are printed, exported and charted, after the opening balance. */
  list: GridContent;
  search: string;
  setSearch: (text: string) => void;
  /** The one that a row's menu opened. */
  dialog: ReactElement | undefined;
}

/** The statement of the selected party, which follows what any window writes. Without a party it has no rows. */
export function useStatement(party: PartyRow | undefined): StatementState {
  const { actions, dialog } = useStoredDocuments();
  const [search, setSearch] = useState('');
  const entries = useFromBooks(() => (party ? partyHistory(party.id) : []), [party], 'ledger');
  const table = useFromBooks(() => statementTable(party, actions), [party, actions], 'roundOff');
  const rows = useListRows(entries, table, { search });
  const title = party ? `${party.name} — Statement` : 'Statement';
  // What a search finds is no whole statement, and begins with no balance.
  const opening = party && !search.trim() ? [openingRow(party)] : [];
  const printed = (row: GridRow): GridRow[] => {
    const entry = rows.recordOf(row.id);
    return entry ? printedRows(row, entry) : [row];
  };
  const list = { title, columns: TXN_COLUMNS, rows: () => [...opening, ...rows.all().flatMap(printed)] };
  return { rows, list, search, setSearch, dialog };
}

/** A party's documents with their running balance. Without the party's id as its key, old ticks would stay. */
export function Statement({ party, statement }: { party: PartyRow; statement: StatementState }) {
  const { rows, list, search, setSearch } = statement;
  const { can } = usePermissions();
  const mayDeleteAny = can('sale', 'delete') && can('purchase', 'delete');
  // Clears the search when its box disappears. Otherwise it would go on hiding documents of the next party.
  useLayoutEffect(() => () => setSearch(''), [setSearch]);

  const remove = async (id: RowId): Promise<boolean> => {
    const entry = rows.recordOf(id);
    return !entry || removeStoredDocument(entry.txn);
  };

  return (
    <Page>
      <ListToolbar
        search={search}
        onSearchChange={setSearch}
        list={list}
        printTitle={`${party.name || 'Party'} — Transactions`}
      />
      <DeletableGrid
        name={list.title}
        columns={TXN_COLUMNS}
        rows={rows}
        emptyText="No transactions yet"
        entityLabel="transaction"
        remove={mayDeleteAny ? remove : undefined}
      />
    </Page>
  );
}
