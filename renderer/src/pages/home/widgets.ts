import {
  EXPENSE_CATEGORIES,
  getCashInHand,
  getTopCustomerSales,
  getTotalBankBalance,
  getTotalPayable,
  getTotalReceivable,
  getTotalStockValue,
  getUnpaidSales,
  profitTotals,
  totalBetween,
} from '#data/books';
import type { Rights } from '#data/rights/rights';
import type { PermissionModuleKey } from '#shared/permissions/permissions';

/** A figure of the side pane. It is worked out when it is shown. */
export interface DashboardWidget {
  key: string;
  label: string;
  /** The period that the figure covers. */
  meta: 'All Time' | 'As of Now';
  /** The modules whose records it counts. Who may not view them all doesn't get it. */
  of: readonly PermissionModuleKey[];
  figure: () => number;
  /** The pane shows it only once the user asks for it. */
  isExtra?: true;
}

const expenses = (): number => EXPENSE_CATEGORIES.reduce((sum, { total }) => sum + total, 0);

function netProfit(): number {
  const { sales, returns, cogs } = profitTotals();
  return sales - returns - cogs - expenses();
}

/** In the order of the pane. */
export const WIDGETS: readonly DashboardWidget[] = [
  { key: 'sales', label: 'Sales', of: ['sale'], meta: 'All Time', figure: () => totalBetween('sale-invoices', {}) },
  {
    key: 'purchases',
    label: 'Purchases',
    of: ['purchase'],
    meta: 'All Time',
    figure: () => totalBetween('purchase-bills', {}),
  },
  { key: 'cash', label: 'Cash In Hand', of: ['cashbank'], meta: 'As of Now', figure: getCashInHand },
  { key: 'bank', label: 'Total Bank Balance', of: ['cashbank'], meta: 'As of Now', figure: getTotalBankBalance },
  { key: 'stock', label: 'Stock Value', of: ['items', 'purchase'], meta: 'As of Now', figure: getTotalStockValue },
  { key: 'expenses', label: 'Expenses', of: ['purchase'], meta: 'All Time', figure: expenses },
  { key: 'receivable', label: 'Total Receivable', of: ['parties'], meta: 'As of Now', figure: getTotalReceivable },
  { key: 'payable', label: 'Total Payable', of: ['parties'], meta: 'As of Now', figure: getTotalPayable },
  { key: 'profit', label: 'Net Profit', of: ['sale', 'purchase'], meta: 'All Time', figure: netProfit, isExtra: true },
  { key: 'invoices', label: 'Unpaid Invoices', of: ['sale'], meta: 'As of Now', figure: getUnpaidSales, isExtra: true },
  {
    key: 'topcustomer',
    label: 'Top Customer',
    of: ['sale', 'parties'],
    meta: 'All Time',
    figure: getTopCustomerSales,
    isExtra: true,
  },
];

export const widgetsFor = ({ canView }: Pick<Rights, 'canView'>): readonly DashboardWidget[] =>
  WIDGETS.filter(({ of }) => of.every(canView));

/** The chosen widgets with their figures as they are now, in the order of the pane. */
export const computeWidgets = (added: readonly DashboardWidget[]) =>
  WIDGETS.filter((widget) => added.includes(widget)).map(({ figure, ...widget }) => ({ ...widget, value: figure() }));
