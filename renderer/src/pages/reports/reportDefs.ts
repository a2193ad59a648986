import type { ReportKey } from '#data/navigation/reportGroups';
import { EXPENSE_REPORT } from './expenseReport';
import { ADJUSTMENT_HISTORY, ITEM_PROFIT, LOW_STOCK, STOCK_SUMMARY } from './itemReports';
import { ITEM_BY_PARTY, PARTY_BY_ITEM, PARTY_OUTSTANDING, PARTY_STATEMENT } from './partyReports';
import type { Report } from './reportDef';
import { GST_REPORT, TAX_RATE_REPORT } from './taxReports';
import {
  ALL_TRANSACTIONS,
  BALANCE_SHEET,
  DAYBOOK,
  PROFIT_AND_LOSS,
  PURCHASE_REPORT,
  SALE_REPORT,
} from './transactionReports';

/** The reports of the catalogue, by their keys. */
export const REPORT_DEFS: Readonly<Record<ReportKey, Report>> = {
  sale: SALE_REPORT,
  purchase: PURCHASE_REPORT,
  daybook: DAYBOOK,
  'all-txns': ALL_TRANSACTIONS,
  pnl: PROFIT_AND_LOSS,
  'balance-sheet': BALANCE_SHEET,
  'party-statement': PARTY_STATEMENT,
  'party-outstanding': PARTY_OUTSTANDING,
  'party-by-item': PARTY_BY_ITEM,
  'stock-summary': STOCK_SUMMARY,
  'item-by-party': ITEM_BY_PARTY,
  'low-stock': LOW_STOCK,
  'item-profit': ITEM_PROFIT,
  'adjustment-history': ADJUSTMENT_HISTORY,
  'gst-report': GST_REPORT,
  'tax-rate': TAX_RATE_REPORT,
  expense: EXPENSE_REPORT,
};
