// The whole books in one go, for tests. The program reads the history in slices.
import type { ErpExecutor } from '../../db/executor';
import { HISTORY_TABLES, noRecords } from '../history';
import type { BusinessData } from '../snapshot';
import { HISTORY_READINGS } from './history';
import { historyOf } from './historyLists';
import { readMasterChanges } from './masterData';
import { read } from './reading';

/**
 * A function rather than a constant, so that each caller gets lists of its own to fill.
 */
export const noBooks = (): BusinessData => ({
  parties: [],
  goneParties: [],
  goneItems: [],
  categories: [],
  units: [],
  unitConversions: [],
  brands: [],
  items: [],
  ledger: [],
  expenseCategories: [],
  expenseTxns: {},
  bankAccounts: [],
  bankTxns: {},
  cashTxns: [],
  loanAccounts: [],
  loanTxns: {},
  cheques: [],
  nonLedgerDocs: { estimate: [], proforma: [], 'sale-order': [], 'delivery-challan': [], 'purchase-order': [] },
  fiscalYearClose: null,
  adjustments: [],
});

export async function hydrateAll(exec: ErpExecutor): Promise<BusinessData> {
  // The fiscal year close is taken out because it comes as the value itself, while the other
  // domains wrap their rows in `put`.
  const { fiscalYearClose = null, ...lists } = await readMasterChanges(exec);
  const books = { ...noBooks(), fiscalYearClose };
  // Domains that are not among the changes keep their empty lists.
  for (const [domain, { put }] of Object.entries(lists)) Object.assign(books, { [domain]: put });
  const records = noRecords();
  for (const table of HISTORY_TABLES) Object.assign(records, await read(exec, HISTORY_READINGS[table]));
  // historyOf takes the accounts from `books`, so the master data must be in place by now. Its
  // lists are spread last and win over the empty ones.
  return { ...books, ...historyOf(records, books) };
}
