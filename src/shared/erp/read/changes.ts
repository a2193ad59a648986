/*
 * Reads back what a write touched, so that a page can bring its own copy up to date. A map from
 * table to written keys steers both functions: master lists come back as rows to put and ids that
 * are gone, the history as touched keys beside the records found. Only master data can also be
 * read whole, by leaving the map out.
 */
import type { ErpExecutor } from '../../db/executor';
import { listDeltaOf, type ListDelta, type MasterChanges, type MasterDomain } from '../delta';
import { HISTORY_TABLES, noRecords, type HistoryChange } from '../history';
import type { BookTable } from './columns';
import { HISTORY_READINGS } from './history';
import { hydrateItems } from './items';
import {
  hydrateBrands,
  hydrateCategories,
  hydrateExpenseCategories,
  hydrateParties,
  hydrateUnitConversions,
  hydrateUnits,
} from './masterData';
import { hydrateFiscalYearClose, readBankAccounts, readLoanAccounts } from './money';
import { read, type Keys } from './reading';

/** The keys of the records that were written, by their table. */
export type Touched = ReadonlyMap<BookTable, readonly number[]>;

/** The master data that was touched as it is now, or all of it. What is no longer found is gone. */
export async function readMasterChanges(exec: ErpExecutor, touched?: Touched): Promise<MasterChanges> {
  // An untouched table gives undefined, which is no change. With keys 4 and 7 of which only 7 is
  // found, `put` has row 7 and `gone` is [4]. Bank and loan accounts share one table, so a touched
  // account that one of the two readings doesn't return is gone from that list.
  async function list<Row extends { id: number }>(
    table: BookTable,
    readRows: (exec: ErpExecutor, keys?: Keys) => Promise<Row[]>,
  ): Promise<ListDelta<Row> | undefined> {
    if (!touched) return { put: await readRows(exec) };
    const keys = touched.get(table);
    return keys && listDeltaOf(await readRows(exec, keys), keys, ({ id }) => id);
  }
  return {
    parties: await list('companies', hydrateParties),
    categories: await list('categories', hydrateCategories),
    units: await list('units', hydrateUnits),
    unitConversions: await list('unit_conversions', hydrateUnitConversions),
    brands: await list('brands', hydrateBrands),
    items: await list('products', hydrateItems),
    expenseCategories: await list('expense_categories', hydrateExpenseCategories),
    bankAccounts: await list('accounts', readBankAccounts),
    loanAccounts: await list('accounts', readLoanAccounts),
    fiscalYearClose: !touched || touched.has('fiscal_year_closes') ? await hydrateFiscalYearClose(exec) : undefined,
  } satisfies Record<MasterDomain, unknown>;
}

/** The records of the history that were touched, as they are now. */
export async function readHistoryChange(exec: ErpExecutor, touched: Touched): Promise<HistoryChange | undefined> {
  const tables = HISTORY_TABLES.filter((table) => touched.has(table));
  if (tables.length === 0) return undefined;
  const change: HistoryChange = { keys: {}, records: noRecords() };
  for (const table of tables) {
    // Keys without a record must stay in here, as the page removes by them.
    const keys = (change.keys[table] = touched.get(table) ?? []);
    // This replaces whole lists and doesn't append, so no two tables may fill the same list.
    Object.assign(change.records, await read(exec, HISTORY_READINGS[table], keys));
  }
  return change;
}
