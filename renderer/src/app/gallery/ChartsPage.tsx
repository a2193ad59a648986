/*
 * Shows made-up sales in a grid with totals above it and charts of the same rows. A sale is only a
 * number from 0 to count - 1, and every figure, name and date is worked out from it, so the same
 * count always gives the same page. The search narrows the sales first, and the totals, grid and
 * charts all follow from what is left.
 */
import { useMemo, useState } from 'react';
import { Button } from '@fluentui/react-components';
import {
  DataVisualizerDialog,
  Page,
  SummaryCard,
  TavoDataGrid,
  TxnListToolbar,
  useListRows,
  type ListColumn,
  type ListTable,
} from '#kit';
import { rupees as formatRupees } from '#shared/rules/amounts';
import { formatDMY } from '#shared/rules/dates';

/**
 * One name is in Urdu script and one contains markup, which has to appear as plain text wherever
 * it is drawn.
 */
const PARTIES = [
  'Ahmed Traders',
  'عائشہ بیکرز اینڈ سویٹس',
  '<b>Noor</b>',
  'Bismillah General Store',
  'Walk-in customer',
];

/**
 * Always a multiple of ten from 1000 to 9990. Sale 5 gives 925 % 900 = 25, then 125 * 10 = 1250.
 */
const amountOf = (sale: number): number => (((sale * sale * 37) % 900) + 100) * 10;
/**
 * Every fifth sale, starting with sale 2, has a negative balance as large as its whole amount:
 * sale 2 gives -2480. The others owe a tenth, so sale 5 gives 125.
 */
const balanceOf = (sale: number): number => (sale % PARTIES.length === 2 ? -amountOf(sale) : amountOf(sale) / 10);
const partyOf = (sale: number): string => PARTIES[sale % PARTIES.length] ?? '';

const rupees = (amount: number): string => formatRupees(amount, false);

// Each row is just a number, with an invoice and a day of its own, so that grouping by these gives as many groups as
// rows.
const COLUMNS: ListColumn<number>[] = [
  { key: 'party', label: 'Party', value: partyOf },
  { key: 'phone', label: 'Phone', sortType: 'text', value: (sale) => `0300123456${sale % PARTIES.length}` },
  { key: 'invoice', label: 'Invoice', value: (sale) => `INV-${sale + 1}` },
  { key: 'date', label: 'Date', sortType: 'date', value: (sale) => formatDMY(new Date(2025, 11, 31 - sale)) },
  {
    key: 'amount',
    label: 'Amount',
    align: 'right',
    sortType: 'num',
    // The value is formatted text, so sortBy supplies the bare number to order by.
    value: (sale) => rupees(amountOf(sale)),
    sortBy: amountOf,
  },
  { key: 'balance', label: 'Balance', align: 'right', value: (sale) => rupees(balanceOf(sale)) },
];
const TABLE: ListTable<number> = { columns: COLUMNS, id: (sale) => sale };
/**
 * Amount and balance are the right-aligned columns, so this leaves a chart no money to draw.
 */
const WITHOUT_AMOUNTS = COLUMNS.filter(({ align }) => align !== 'right');

/** A list with its totals and its chart button. */
export function ChartsPage({ count }: { count: number }) {
  const [search, setSearch] = useState('');
  const [bare, setBare] = useState(false);
  const sales = useMemo(
    () => [...Array(count).keys()].filter((sale) => partyOf(sale).toLowerCase().includes(search.toLowerCase())),
    [count, search],
  );
  const rows = useListRows(sales, TABLE);
  const sumOf = (figureOf: (sale: number) => number): string =>
    rupees(sales.reduce((sum, sale) => sum + figureOf(sale), 0));

  return (
    <Page>
      <SummaryCard
        label="Total Sales"
        value={sumOf(amountOf)}
        subs={[
          { label: 'Invoices', value: String(sales.length) },
          { label: 'Balance', value: sumOf(balanceOf) },
        ]}
      />
      <TxnListToolbar
        title="Sale invoices"
        search={search}
        onSearchChange={setSearch}
        visualize={{ title: 'Sale invoices', columns: COLUMNS, rows: rows.all }}
      />
      <TavoDataGrid name="Sales" columns={COLUMNS} rows={rows} />
      <Button onClick={() => setBare(true)}>Chart without amounts</Button>
      <DataVisualizerDialog open={bare} onOpenChange={setBare} columns={WITHOUT_AMOUNTS} rows={rows.all} />
    </Page>
  );
}
