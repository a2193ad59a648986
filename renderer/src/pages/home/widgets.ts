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

/** A figure of the side pane. It is worked out when it is shown. */
export interface DashboardWidget {
  key: string;
  label: string;
  /** The period that the figure covers. */
  meta: 'All Time' | 'As of Now';
  figure: () => number;
  /** Whether the pane shows it until the user says otherwise. */
  byDefault: boolean;
}

const expenses = (): number => EXPENSE_CATEGORIES.reduce((sum, { total }) => sum + total, 0);

function netProfit(): number {
  const { sales, returns, cogs } = profitTotals();
  return sales - returns - cogs - expenses();
}

/** In the order of the pane. */
export const WIDGETS: readonly DashboardWidget[] = [
  { key: 'sales', label: 'Sales', meta: 'All Time', figure: () => totalBetween('sale-invoices', {}), byDefault: true },
  {
    key: 'purchases',
    label: 'Purchases',
    meta: 'All Time',
    figure: () => totalBetween('purchase-bills', {}),
    byDefault: true,
  },
  { key: 'cash', label: 'Cash In Hand', meta: 'As of Now', figure: getCashInHand, byDefault: true },
  { key: 'bank', label: 'Total Bank Balance', meta: 'As of Now', figure: getTotalBankBalance, byDefault: true },
  { key: 'stock', label: 'Stock Value', meta: 'As of Now', figure: getTotalStockValue, byDefault: true },
  { key: 'expenses', label: 'Expenses', meta: 'All Time', figure: expenses, byDefault: true },
  { key: 'receivable', label: 'Total Receivable', meta: 'As of Now', figure: getTotalReceivable, byDefault: true },
  { key: 'payable', label: 'Total Payable', meta: 'As of Now', figure: getTotalPayable, byDefault: true },
  { key: 'profit', label: 'Net Profit', meta: 'All Time', figure: netProfit, byDefault: false },
  { key: 'invoices', label: 'Unpaid Invoices', meta: 'As of Now', figure: getUnpaidSales, byDefault: false },
  { key: 'topcustomer', label: 'Top Customer', meta: 'All Time', figure: getTopCustomerSales, byDefault: false },
];

/** The chosen widgets with their figures as they are now, in the order of the pane. */
export const computeWidgets = (added: readonly DashboardWidget[]) =>
  WIDGETS.filter((widget) => added.includes(widget)).map(({ figure, ...widget }) => ({ ...widget, value: figure() }));
