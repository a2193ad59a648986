// Every piece of the kit on one page, to look at while working on it and for the browser tests. The address sets how it
// looks: `kit.html?page=grid&theme=dark&size=lg&language=ur&rows=10000`.
import { useMemo, useState, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { Button, FluentProvider, Tab, TabList, makeStyles, tokens } from '@fluentui/react-components';
import { ArrowDownloadRegular, DeleteRegular, MoneyRegular, PrintRegular } from '@fluentui/react-icons';
import { PrintAndExport } from '#app/gallery/PrintAndExport';
import { ChartsPage } from '#app/gallery/ChartsPage';
import { QuickAddPage } from '#app/gallery/QuickAddPage';
import { LongPartyList, LongSaleList } from '#app/gallery/LongLists';
import { lookOf } from '#app/theme/appearance';
import {
  ActionDialog,
  BulkDeleteBar,
  CaptionButtons,
  ConfirmDialog,
  DetailHeader,
  FeedbackDialog,
  ListDetailLayout,
  MasterListPane,
  MobileDetailOverlay,
  Page,
  PageActionHeader,
  TavoDataGrid,
  ToastHost,
  TxnListToolbar,
  notify,
  useListRows,
  useListSort,
  useWindowControls,
  useResponsiveLayout,
  type ActionDialogField,
  type ListColumn,
  type ListTable,
  type RowId,
  type ToastIntent,
} from '#kit';
import '#app/theme/page.css';

const address = new URLSearchParams(location.search);

interface Sale {
  id: number;
  date: string;
  invoice: string;
  party: string;
  payment: string;
  amount: number;
  balance: number;
  cancelled: boolean;
}

const PARTIES = [
  'Ahmed Traders',
  'Bismillah General Store',
  'Walk-in customer',
  'Çelik & Sons',
  'Madina Cash & Carry',
  'Noor Fabrics',
  'عائشہ بیکرز',
];
const PAYMENTS = ['Cash', 'Card', 'Credit', 'Bank transfer'];

const makeSales = (count: number): Sale[] =>
  Array.from({ length: count }, (_, index) => {
    const amount = ((index * 7919) % 90_000) + 120.5;
    return {
      id: index + 1,
      date: `${String((index % 28) + 1).padStart(2, '0')}/${String((index % 12) + 1).padStart(2, '0')}/${2023 + (index % 3)}`,
      invoice: `INV-${index + 1}`,
      party: PARTIES[index % PARTIES.length] ?? '',
      payment: PAYMENTS[index % PAYMENTS.length] ?? '',
      amount,
      balance: index % 4 === 2 ? amount / 2 : 0,
      cancelled: index % 11 === 5,
    };
  });

const SALES = makeSales(Number(address.get('rows') ?? 200));

const grouped = new Intl.NumberFormat('en', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
const rupees = (amount: number): string => `Rs ${grouped.format(amount)}`;

const SALE_COLUMNS: ListColumn<Sale>[] = [
  { key: 'invoice', label: 'Invoice no.', value: (sale) => sale.invoice, width: 110, bold: true },
  { key: 'date', label: 'Date', sortType: 'date', value: (sale) => sale.date, width: 110 },
  { key: 'party', label: 'Party', value: (sale) => sale.party, width: 200 },
  { key: 'payment', label: 'Payment', value: (sale) => sale.payment },
  {
    key: 'amount',
    label: 'Amount',
    align: 'right',
    sortType: 'num',
    value: (sale) => rupees(sale.amount),
    sortBy: (sale) => sale.amount,
    width: 130,
  },
  {
    key: 'balance',
    label: 'Balance',
    align: 'right',
    sortType: 'num',
    value: (sale) => rupees(sale.balance),
    sortBy: (sale) => sale.balance,
    color: (sale) => (sale.balance > 0 ? tokens.colorStatusDangerForeground1 : undefined),
    width: 130,
  },
];

const SALE_TABLE: ListTable<Sale> = {
  columns: SALE_COLUMNS,
  id: (sale) => sale.id,
  searchText: (sale) => `${sale.party} ${sale.invoice}`,
};

function GridPage() {
  const [sales, setSales] = useState(SALES);
  const [search, setSearch] = useState('');
  const [selected, setSelected] = useState<ReadonlySet<RowId>>(new Set());
  const [deleting, setDeleting] = useState<Sale>();
  const remove = (id: RowId): void => setSales((all) => all.filter((sale) => sale.id !== id));

  const table = useMemo(
    (): ListTable<Sale> => ({
      ...SALE_TABLE,
      strike: (sale) => sale.cancelled,
      menu: (sale) => [
        { label: 'Open', onClick: () => notify({ title: `${sale.invoice} opened`, intent: 'info' }) },
        { label: 'Delete', color: tokens.colorStatusDangerForeground1, onClick: () => setDeleting(sale) },
      ],
    }),
    [],
  );
  const rows = useListRows(sales, table, { search });

  return (
    <Page>
      <TxnListToolbar
        title="Sale invoices"
        search={search}
        onSearchChange={setSearch}
        onPrint={() => notify('Printed')}
        onExport={() => notify('Exported')}
      />
      <BulkDeleteBar
        selectedIds={[...selected]}
        rows={rows}
        entityLabel="sale"
        onConfirm={async (id) => {
          await later();
          if (id === 2) throw new Error('INV-2 is used by a sale return. Delete that one first.');
          remove(id);
        }}
        onClear={() => setSelected(new Set())}
      />
      <TavoDataGrid
        columns={SALE_COLUMNS}
        rows={rows}
        selectable
        selectedIds={selected}
        onSelectedIdsChange={setSelected}
        onRowClick={(row) => notify(`Row ${row.id}`)}
      />
      <ConfirmDialog
        open={deleting !== undefined}
        onOpenChange={() => setDeleting(undefined)}
        icon="trash"
        title={`Delete ${deleting?.invoice ?? 'this sale'}?`}
        message="Its stock and its payment are taken back."
        confirmLabel="Delete"
        onConfirm={async () => {
          await later();
          if (deleting) remove(deleting.id);
        }}
      />
    </Page>
  );
}

const FIELDS: ActionDialogField[] = [
  { key: 'party', label: 'Party', type: 'readonly', value: 'Ahmed Traders' },
  { key: 'amount', label: 'Amount', type: 'number', prefix: 'Rs', noNegative: true, required: true },
  { key: 'date', label: 'Date', type: 'date', value: '05/01/2025', required: true },
  {
    key: 'account',
    label: 'Account',
    type: 'select',
    options: ['Cash in hand', { value: 'hbl', label: 'Habib Bank' }],
    value: 'hbl',
  },
  { key: 'reference', label: 'Reference', maxLength: 20, hint: 'Cheque or slip number' },
  { key: 'mode', label: 'Mode', type: 'chips', options: ['Received', 'Paid', 'Transferred'], value: 'Received' },
  { key: 'note', label: 'Note', type: 'textarea', placeholder: 'Anything worth keeping' },
];

const later = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 150));
const refuseByToast = async (): Promise<boolean> => {
  await later();
  notify({
    title: 'Could not close the year',
    body: 'This date falls within a closed financial year and cannot be modified',
    intent: 'error',
  });
  return false;
};
const refuse = async (): Promise<void> => {
  await later();
  throw new Error('This date falls within a closed financial year and cannot be modified');
};

function DialogPage() {
  const styles = useStyles();
  const [open, setOpen] = useState<string>();
  const [sent, setSent] = useState<unknown>();
  const shownBy = (name: string) => ({
    open: open === name,
    onOpenChange: (next: boolean) => setOpen(next ? name : undefined),
  });
  const toast = (intent: ToastIntent): void =>
    notify({ title: `A toast of ${intent}`, body: 'With a sentence that says more.', intent });
  return (
    <div className={styles.buttons}>
      {['Form', 'Refused', 'Confirm', 'Feedback', 'Locked'].map((name) => (
        <Button key={name} onClick={() => setOpen(name)}>
          {name}
        </Button>
      ))}
      {(['success', 'error', 'warning', 'info'] as const).map((intent) => (
        <Button key={intent} onClick={() => toast(intent)}>
          Toast: {intent}
        </Button>
      ))}
      <output>{JSON.stringify(sent)}</output>

      <ActionDialog
        {...shownBy('Form')}
        title="Record a payment"
        subtitle="It is added to the party's account."
        icon={<MoneyRegular />}
        accent="green"
        note="The party owes Rs 4,500.00."
        fields={FIELDS}
        primaryLabel="Save"
        successTitle="Payment recorded"
        successMessage="The balance is up to date."
        onSubmit={async (values) => {
          await later();
          if (values.reference === 'twice') throw new Error('A payment with this reference is there already.');
          setSent(values);
        }}
      />
      <ActionDialog
        {...shownBy('Refused')}
        title="Delete 3 items?"
        subtitle="This cannot be undone."
        icon={<DeleteRegular />}
        accent="red"
        danger
        primaryLabel="Delete"
        onSubmit={refuse}
      />
      <ConfirmDialog
        {...shownBy('Confirm')}
        title="Close the year 2024?"
        message="Its documents can't be changed afterwards."
        confirmLabel="Close year"
        onConfirm={refuseByToast}
      />
      <FeedbackDialog
        {...shownBy('Feedback')}
        send={async (ticket) => {
          await later();
          setSent(ticket);
        }}
      />
      <ActionDialog {...shownBy('Locked')} readOnly title="Payment" fields={FIELDS} />
    </div>
  );
}

const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="600" height="400"><rect width="600" height="400" fill="teal"/><circle cx="300" cy="200" r="120" fill="gold"/></svg>')}`;

function PartsPage() {
  const { layout } = useResponsiveLayout();
  const [search, setSearch] = useState('');
  const { sort, sortButton } = useListSort('party');
  const [filter, setFilter] = useState('all');
  const [selected, setSelected] = useState(2);
  const [detailOpen, setDetailOpen] = useState(false);
  const [overlay, setOverlay] = useState(false);
  const phone = layout === 'phone';
  const listed = filter === 'all' ? SALES : SALES.filter(({ balance }) => balance > 0);
  const items = useListRows(listed, SALE_TABLE, { search, sort }).shownAs(({ id, party, balance }) => ({
    id,
    name: `${party} ${id}`,
    right: rupees(balance),
    rightColor: balance > 0 ? tokens.colorStatusDangerForeground1 : undefined,
    selected: id === selected,
    onClick: () => {
      setSelected(id);
      setDetailOpen(true);
    },
  }));
  const own = SALES.filter(({ id }) => id % 9 === selected % 9);
  const name = `${SALES.find(({ id }) => id === selected)?.party ?? ''} ${selected}`;

  return (
    <Page>
      <PageActionHeader
        title="Parties"
        addLabel="Add party"
        onAdd={() => notify('Party added')}
        onGear={() => setOverlay(true)}
        gearTitle="Party settings"
        menuItems={[{ label: 'Export to Excel', icon: <ArrowDownloadRegular />, onClick: () => notify('Exported') }]}
        extraActions={<Button icon={<PrintRegular />}>Print</Button>}
      />
      <ListDetailLayout
        attachedTop
        detailOpen={detailOpen}
        list={
          <MasterListPane
            search={search}
            onSearchChange={setSearch}
            searchPlaceholder="Search parties…"
            leftSort={sortButton('party', 'Party name')}
            rightSort={sortButton('balance', 'Balance')}
            filterOptions={[
              { value: 'all', label: 'All' },
              { value: 'due', label: 'With a balance' },
            ]}
            filterValue={filter}
            onFilterChange={setFilter}
            items={items}
            noSelectedState={phone}
          />
        }
        detail={
          <>
            <DetailHeader
              title={name}
              image={PICTURE}
              showBack={phone}
              onBack={() => setDetailOpen(false)}
              actions={<Button size="small">Edit</Button>}
              meta={<span>Balance {rupees(1250)}</span>}
            />
            <PaneGrid sales={own} />
          </>
        }
      />
      {overlay && (
        <MobileDetailOverlay
          title="Party settings"
          subtitle="What the party form asks for"
          image={PICTURE}
          onBack={() => setOverlay(false)}
          menu={[
            {
              key: 'delete',
              label: 'Delete',
              icon: <DeleteRegular />,
              color: tokens.colorStatusDangerForeground1,
              onClick: () => notify('Deleted'),
            },
          ]}
        >
          The body of a phone's detail page.
        </MobileDetailOverlay>
      )}
    </Page>
  );
}

function PaneGrid({ sales }: { sales: readonly Sale[] }) {
  const styles = useStyles();
  const rows = useListRows(sales, SALE_TABLE);
  return (
    <div className={styles.pane}>
      <TxnListToolbar onExport={() => notify('Exported')} />
      <TavoDataGrid columns={SALE_COLUMNS} rows={rows} />
    </div>
  );
}

const PAGES: Record<string, { label: string; page: ReactNode }> = {
  grid: { label: 'Grid', page: <GridPage /> },
  dialogs: { label: 'Dialogs and toasts', page: <DialogPage /> },
  parts: { label: 'List and detail', page: <PartsPage /> },
  print: { label: 'Print and export', page: <PrintAndExport count={SALES.length} /> },
  charts: { label: 'Charts', page: <ChartsPage count={SALES.length} /> },
  sales: { label: 'Sale list', page: <LongSaleList /> },
  parties: { label: 'Party list', page: <LongPartyList /> },
  quickAdd: { label: 'Quick-add', page: <QuickAddPage /> },
};

const useStyles = makeStyles({
  frame: { display: 'flex', flexDirection: 'column', height: '100vh', backgroundColor: tokens.colorNeutralBackground2 },
  top: {
    display: 'flex',
    flexShrink: 0,
    height: '56px',
    overflowX: 'auto',
    backgroundColor: tokens.colorNeutralBackground1,
  },
  content: { flex: '1 1 0', minHeight: 0, padding: '16px' },
  buttons: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalM },
  pane: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalS,
    minHeight: 0,
    padding: tokens.spacingHorizontalM,
  },
});

const chosen = <T extends string>(name: string, choices: readonly T[]): T | undefined =>
  choices.find((choice) => choice === address.get(name));

const look = lookOf(
  {
    themeMode: chosen('theme', ['light', 'dark']),
    fontSize: chosen('size', ['sm', 'md', 'lg']),
    language: chosen('language', ['en', 'ur']),
  },
  false,
);

function Gallery() {
  const styles = useStyles();
  const [page, setPage] = useState(address.get('page') ?? 'grid');
  return (
    <FluentProvider theme={look.theme} dir={look.dir}>
      <div className={styles.frame}>
        <ToastHost />
        <div className={styles.top}>
          <TabList selectedValue={page} onTabSelect={(_, { value }) => setPage(String(value))}>
            {Object.entries(PAGES).map(([key, { label }]) => (
              <Tab key={key} value={key}>
                {label}
              </Tab>
            ))}
          </TabList>
          <CaptionButtons controls={useWindowControls()} />
        </div>
        <main className={styles.content}>{PAGES[page]?.page}</main>
      </div>
    </FluentProvider>
  );
}

const { documentElement } = document;
documentElement.dir = look.dir;
documentElement.dataset.theme = look.dark ? 'dark' : 'light';
documentElement.style.fontSize = look.rootFontSize;
const root = document.getElementById('root');
if (root) createRoot(root).render(<Gallery />);
