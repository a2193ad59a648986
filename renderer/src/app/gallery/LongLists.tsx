/*
 * Shows two pages over the same long books: sale invoices under their totals, and parties beside
 * the sales made to them. Both take their records from longBooks and build their sale columns with
 * saleTable, which looks party names up by id. The pages also pass requests through navigation
 * intents: a row's menu or a page's menu sets one, and a page that listens for that type changes
 * its search or selection. Deletions and renames go through longBooks, not through state kept
 * here.
 */
import { useMemo, useState } from 'react';
import { Button, tokens } from '@fluentui/react-components';
import { DeleteRegular } from '@fluentui/react-icons';
import { setNavIntent, useNavIntent } from '#data/navigation/intent';
import { ListToolbar } from '#forms/lists/ListToolbar';
import { MasterDetail } from '#forms/lists/MasterDetail';
import { RecordDetail } from '#forms/lists/RecordDetail';
import {
  ActionDialog,
  ConfirmDialog,
  DeletableGrid,
  Page,
  PageActionHeader,
  SummaryCard,
  TavoDataGrid,
  notify,
  useListRows,
  useListSort,
  useTarget,
  type GridSort,
  type ListTable,
} from '#kit';
import { rupees as formatRupees } from '#shared/rules/amounts';
import {
  PARTIES,
  SALES,
  addSale,
  partyName,
  removeSale,
  renameParty,
  useLongBooks,
  usePartyNames,
  type Party,
  type Sale,
} from './longBooks';

const RED = tokens.colorStatusDangerForeground1;

const rupees = (amount: number): string => formatRupees(amount, false);

/**
 * Shows formatted rupees but sorts by the number behind them. The const assertion keeps 'right'
 * and 'num' as exact values, which the column type asks for.
 */
const amountColumn = <T,>(key: string, label: string, amountOf: (record: T) => number) =>
  ({
    key,
    label,
    align: 'right',
    sortType: 'num',
    value: (record: T) => rupees(amountOf(record)),
    sortBy: amountOf,
  }) as const;

/**
 * Party ids count from 1 and names from 0, so party 1 is names[0]. The names are closed over, so a
 * rename needs a new table, and callers must rebuild it when the names change. Leaving out
 * askToDelete leaves Delete out of the menu.
 */
const saleTable = (names: readonly string[], askToDelete?: (sale: Sale) => void): ListTable<Sale> => ({
  columns: [
    { key: 'date', label: 'Date', sortType: 'date', width: 110, value: (sale) => sale.date },
    { key: 'ref', label: 'Invoice No', value: (sale) => sale.ref },
    { key: 'party', label: 'Party Name', width: 200, value: ({ partyId }) => names[partyId - 1] },
    { ...amountColumn('total', 'Total', (sale: Sale) => sale.total), bold: true },
    amountColumn('balance', 'Balance', (sale: Sale) => sale.balance),
  ],
  id: (sale) => sale.id,
  // The party's name and the date can be searched as well as the invoice number.
  searchText: (sale) => `${sale.ref} ${names[sale.partyId - 1]} ${sale.date}`,
  // Strikes out ids 5, 16, 27 and so on, one in eleven.
  strike: ({ id }) => id % 11 === 5,
  menu: (sale) => [
    {
      label: 'Rename party',
      onClick: () => renameParty(sale.partyId, 'The Quetta Dry Fruit and General Merchants Company'),
    },
    { label: 'Show party next', onClick: () => setNavIntent({ type: 'party', id: sale.partyId }) },
    ...(askToDelete ? [{ label: 'Delete', color: RED, onClick: () => askToDelete(sale) }] : []),
  ],
});

const NEWEST_FIRST: GridSort = { key: 'date', direction: 'descending' };

/** A list of documents under its totals. */
export function LongSaleList() {
  useLongBooks();
  const names = usePartyNames();
  const { target: deleted, show: askToDelete, dialog } = useTarget<Sale>();
  // Kept until the names change, so that typing in the search doesn't build new columns.
  const table = useMemo(() => saleTable(names, askToDelete), [names, askToDelete]);
  const [search, setSearch] = useState('');
  const rows = useListRows(SALES, table, { search, sort: NEWEST_FIRST });
  const { total, balance } = useMemo(() => totalsOf(rows.records), [rows.records]);
  // Only an intent for sale invoices is taken, and its reference becomes the search text.
  useNavIntent(
    'doc',
    ({ ref }) => setSearch(ref),
    ({ docKey }) => docKey === 'sale-invoices',
  );
  // Of the two menu items made with this, INV-77 is taken up by this page, while EST-5 carries
  // another docKey and is turned away by the check above.
  const find = (docKey: string, ref: string) => ({
    label: `Find ${ref}`,
    onClick: () => setNavIntent({ type: 'doc', docKey, ref }),
  });
  return (
    <Page>
      <PageActionHeader
        title="Sale Invoices"
        addLabel="Add Sale"
        onAdd={addSale}
        menuItems={[find('sale-invoices', 'INV-77'), find('estimate', 'EST-5')]}
      />
      <SummaryCard label="Total Sales" value={rupees(total)} subs={[{ label: 'Balance', value: rupees(balance) }]} />
      <ListToolbar
        search={search}
        onSearchChange={setSearch}
        list={{ title: 'Sale Invoices', columns: table.columns, rows: rows.all }}
      />
      <DeletableGrid
        name="Sales"
        columns={table.columns}
        rows={rows}
        entityLabel="sale"
        remove={async (id) => {
          // The grid hands over an id, while removeSale wants the record. An id without a record
          // is passed over quietly.
          const sale = rows.recordOf(id);
          if (sale) await removeSale(sale);
        }}
      />
      <ConfirmDialog
        {...dialog}
        icon="trash"
        title={`Delete ${deleted?.ref}?`}
        message="Its stock and its payment are taken back."
        onConfirm={() => deleted && removeSale(deleted)}
      />
    </Page>
  );
}

/**
 * Adds up both figures in one pass; an empty list gives zero for each.
 */
function totalsOf(sales: readonly Sale[]): { total: number; balance: number } {
  let total = 0;
  let balance = 0;
  for (const sale of sales) {
    total += sale.total;
    balance += sale.balance;
  }
  return { total, balance };
}

const PARTY_TABLE: ListTable<Party> = {
  columns: [
    { key: 'name', label: 'Party Name', value: (party) => party.name },
    amountColumn('balance', 'Amount', (party: Party) => party.balance),
  ],
  id: (party) => party.id,
  searchText: (party) => party.name,
};

/**
 * A party with a balance of exactly 0 is kept by neither "To Receive" nor "To Pay", only by "All".
 */
const FILTERS = [
  { value: 'all', label: 'All', keeps: () => true },
  { value: 'to_receive', label: 'To Receive', keeps: ({ balance }: Party) => balance > 0 },
  { value: 'to_pay', label: 'To Pay', keeps: ({ balance }: Party) => balance < 0 },
];

/**
 * Quotes, spaces and angle brackets can't stand in a URL as they are, so the drawing is
 * percent-encoded.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="600" height="400"><rect width="600" height="400" fill="teal"/><circle cx="300" cy="200" r="120" fill="gold"/></svg>')}`;

/** A master list with several filters beside its detail, and a dialog that chooses among all its records. */
export function LongPartyList() {
  useLongBooks();
  const [search, setSearch] = useState('');
  const [applied, setApplied] = useState<readonly string[]>(['all']);
  const [selected, setSelected] = useState(1);
  // Kept apart from the selection, so going back closes the detail while the party stays selected.
  const [detailOpen, setDetailOpen] = useState(false);
  const [choosing, setChoosing] = useState(false);
  const { sort, sortButton } = useListSort();
  const filters = FILTERS.filter(({ value }) => applied.includes(value));
  // "All" wins over any other filter applied with it. Otherwise a party needs to pass just one, so
  // both balance filters together list everyone but those at 0. With no filter applied, nobody is
  // listed.
  const parties = applied.includes('all')
    ? PARTIES
    : PARTIES.filter((party) => filters.some(({ keeps }) => keeps(party)));
  const rows = useListRows(parties, PARTY_TABLE, { search, sort });
  // An object rather than a bare id, so going to the same party twice still counts as a change of
  // state.
  const [revealed, setRevealed] = useState<{ id: number }>();
  // Clears the search and the filters as well, because either could keep the chosen party out of
  // the list. Unlike a click on a row, it doesn't set detailOpen.
  const goTo = ({ id }: { id: number }): void => {
    setSearch('');
    setApplied(['all']);
    setSelected(id);
    setRevealed({ id });
  };
  // Answers "Show party next" from a sale's menu.
  useNavIntent('party', goTo);
  // Built only while the dialog is open, since it covers every party whatever the search or
  // filter. Ids become texts here and are turned back into numbers on submit.
  const options = choosing ? PARTIES.map(({ id, name }) => ({ value: String(id), label: name })) : [];
  return (
    <>
      <MasterDetail
        pane={{
          search,
          onSearchChange: setSearch,
          searchPlaceholder: 'Search Party Name',
          leftSort: sortButton('name', 'Party Name'),
          rightSort: sortButton('balance', 'Amount'),
          multiFilter: { label: 'Filter Parties', options: FILTERS, applied, onApply: setApplied },
          reveal: revealed,
          items: rows.shownAs(({ id, name, balance }) => ({
            id,
            name,
            right: rupees(balance),
            rightColor: balance < 0 ? RED : undefined,
            selected: id === selected,
            onClick: () => {
              setSelected(id);
              setDetailOpen(true);
            },
          })),
        }}
        header={
          <PageActionHeader title="Parties" extraActions={<Button onClick={() => setChoosing(true)}>Go to</Button>} />
        }
        add={{}}
        detail={
          <RecordDetail
            title={partyName(selected)}
            image={PICTURE}
            actions={[
              {
                key: 'delete',
                label: 'Delete',
                look: 'icon',
                icon: <DeleteRegular />,
                onClick: () => notify('Deleted'),
              },
            ]}
            onBack={() => setDetailOpen(false)}
          >
            <SalesTo partyId={selected} />
          </RecordDetail>
        }
        detailOpen={detailOpen}
      />
      <ActionDialog
        open={choosing}
        onOpenChange={setChoosing}
        title="Go to a party"
        noSuccess
        fields={[
          { key: 'party', label: 'Party', type: 'select', options, value: String(selected), required: true },
          { key: 'why', label: 'Reason', type: 'select', options: ['To look', 'To edit'], value: 'To look' },
        ]}
        onSubmit={({ party }) => goTo({ id: Number(party) })}
      />
    </>
  );
}

/**
 * Its table comes without askToDelete, so sales can't be deleted from a party's detail.
 */
function SalesTo({ partyId }: { partyId: number }) {
  const names = usePartyNames();
  const table = useMemo(() => saleTable(names), [names]);
  const sales = useMemo(() => SALES.filter((sale) => sale.partyId === partyId), [partyId]);
  return <TavoDataGrid name="Sales" columns={table.columns} rows={useListRows(sales, table)} />;
}
