/** The ready-made reports, in the order of the reports page. */
const GROUPS = [
  {
    group: 'Transaction Reports',
    reports: [
      { key: 'sale', label: 'Sale Report', description: 'All sales invoices for the period' },
      { key: 'purchase', label: 'Purchase Report', description: 'All purchase bills for the period' },
      { key: 'daybook', label: 'Daybook', description: 'Day-wise cash and credit movement' },
      { key: 'all-txns', label: 'All Transactions', description: 'Every voucher across the period' },
      { key: 'pnl', label: 'Profit & Loss', description: 'Income, expenses and net profit' },
      { key: 'balance-sheet', label: 'Balance Sheet', description: 'Assets, liabilities and equity' },
    ],
  },
  {
    group: 'Party Reports',
    reports: [
      { key: 'party-statement', label: 'Party Statement', description: 'Ledger for a single party' },
      { key: 'party-outstanding', label: 'Party wise Outstanding', description: 'Receivables and payables by party' },
      { key: 'party-by-item', label: 'Party Report by Item', description: 'Party purchases broken down by item' },
    ],
  },
  {
    group: 'Item / Stock Reports',
    reports: [
      { key: 'stock-summary', label: 'Stock Summary', description: 'Quantity and value on hand' },
      { key: 'item-by-party', label: 'Item Report by Party', description: 'Item sales broken down by party' },
      { key: 'low-stock', label: 'Low Stock Summary', description: 'Items at or below reorder level' },
      { key: 'item-profit', label: 'Item wise Profit', description: 'Margin earned per item' },
      { key: 'adjustment-history', label: 'Adjustment History', description: 'Every stock adjustment, item-wise' },
    ],
  },
  {
    group: 'GST / Tax Reports',
    reports: [
      { key: 'gst-report', label: 'GST Report', description: 'Output and input tax summary' },
      { key: 'tax-rate', label: 'Tax Rate Report', description: 'Taxable value grouped by rate' },
    ],
  },
  {
    group: 'Expense Reports',
    reports: [{ key: 'expense', label: 'Expense Report', description: 'Spend grouped by category' }],
  },
] as const;

/**
 * The union of every `key` in the table, from `sale` to `expense`, so a new row extends it by
 * itself. This rests on the `as const` above: without it each key would widen to plain `string`. A
 * report intent carries its key as `string`, so the compiler does not check that one against this
 * union.
 */
export type ReportKey = (typeof GROUPS)[number]['reports'][number]['key'];

/**
 * One row as its readers see it. The texts widen to `string`, while `key` stays limited to the
 * known reports.
 */
export interface ReportCatalogEntry {
  key: ReportKey;
  label: string;
  description: string;
}

/**
 * A heading with its reports in display order. The list has to be `readonly`, because the constant
 * table's tuples can't be assigned to a mutable array.
 */
export interface ReportGroup {
  group: string;
  reports: readonly ReportCatalogEntry[];
}

/**
 * The same array under a wider type, not a copy. The assignment makes the compiler check that each
 * row has all three fields. The type can't be put on `GROUPS` itself, as `ReportKey` is derived
 * from that table and would then refer to itself.
 */
export const REPORT_GROUPS: readonly ReportGroup[] = GROUPS;
