import type { ErpExecutor } from '../../db/executor';
import type { BrandRow, CategoryRow, UnitConversionRow, UnitRow } from '../../records/items';
import type { ExpenseCategoryRow } from '../../records/money';
import { PARTY_FIELDS, eachPartyText, joinAddress, type PartyRow } from '../../records/parties';
import { num, str } from '../../records/values';
import { listDeltaOf, type ListDelta, type MasterChanges, type MasterDomain } from '../delta';
import { hydrateGoneItems, hydrateGoneParties } from './gone';
import { columnsOf, rowsFor, type BookTable, type Stored, type Touched } from './columns';
import { hydrateItems, hydrateSaleItems } from './items';
import { hydrateFiscalYearClose, readBankAccounts, readLoanAccounts } from './money';
import { PURCHASE_PRICES, READS_ALL, type Keys, type MayRead } from './reading';

/** The master data that was touched as it is now, or all of it. What is no longer found is gone. */
export async function readMasterChanges(
  exec: ErpExecutor,
  touched?: Touched,
  mayRead = READS_ALL,
): Promise<MasterChanges> {
  async function list<Row extends { id: number }>(
    table: BookTable,
    readRows: (exec: ErpExecutor, keys: Keys | undefined, mayRead: MayRead) => Promise<Row[]>,
  ): Promise<ListDelta<Row> | undefined> {
    if (!mayRead(table)) return undefined;
    if (!touched) return { put: await readRows(exec, undefined, mayRead) };
    const keys = touched.get(table);
    return keys && listDeltaOf(await readRows(exec, keys, mayRead), keys, ({ id }) => id);
  }
  const parties = await list('companies', mayRead('deposits') ? hydrateParties : hydratePartyNames);
  const items = await list('products', mayRead(PURCHASE_PRICES) ? hydrateItems : hydrateSaleItems);
  const isAnyGone = (change?: ListDelta<unknown>): boolean => !touched || !!change?.gone?.length;
  return {
    parties,
    goneParties: isAnyGone(parties) && mayRead('deposits') ? await list('companies', hydrateGoneParties) : undefined,
    categories: await list('categories', hydrateCategories),
    units: await list('units', hydrateUnits),
    unitConversions: await list('unit_conversions', hydrateUnitConversions),
    brands: await list('brands', hydrateBrands),
    items,
    goneItems: isAnyGone(items) && mayRead(PURCHASE_PRICES) ? await list('products', hydrateGoneItems) : undefined,
    expenseCategories: await list('expense_categories', hydrateExpenseCategories),
    bankAccounts: await list('accounts', readBankAccounts),
    loanAccounts: mayRead('bank_go') ? await list('accounts', readLoanAccounts) : undefined,
    fiscalYearClose: !touched || touched.has('fiscal_year_closes') ? await hydrateFiscalYearClose(exec) : undefined,
  } satisfies Record<MasterDomain, unknown>;
}

/** Reads the records that are each one row of a table, oldest first. */
const rowsOf =
  <Table extends BookTable, Record>(table: Table, build: (row: Stored<Table>) => Record) =>
  async (exec: ErpExecutor, keys?: Keys): Promise<Record[]> => {
    const query = { select: `${columnsOf(table)} FROM ${table}`, key: 'id', order: 'ORDER BY id' };
    return (await rowsFor<Stored<Table>>(exec, keys, query)).map(build);
  };

/** Customers and suppliers. Their balance here is the opening balance; what they bought and paid comes on top. */
export const hydrateParties = rowsOf('companies', mapPartyRow);
/** The same for those who choose a party for a cheque, and may know nothing else of it. */
const hydratePartyNames = async (exec: ErpExecutor, keys?: Keys): Promise<PartyRow[]> =>
  (await hydrateParties(exec, keys)).map(({ id, name, type }) => ({
    ...{ id, type, openingBalance: 0, balance: 0 },
    ...eachPartyText((field) => (field === 'name' ? name : '')),
  }));
const hydrateCategories = rowsOf('categories', ({ id, name }): CategoryRow => ({ id, name: str(name) }));
const hydrateBrands = rowsOf('brands', ({ id, name }): BrandRow => ({ id, name: str(name) }));
const hydrateUnits = rowsOf('units', ({ id, name, code }): UnitRow => ({ id, full: str(name), short: str(code) }));
const hydrateUnitConversions = rowsOf(
  'unit_conversions',
  ({ id, big_unit_id, small_unit_id, factor }): UnitConversionRow => ({
    id,
    bigUnitId: num(big_unit_id),
    factor: num(factor),
    smallUnitId: num(small_unit_id),
  }),
);
/** The mirror sets the total, which is the sum of the expenses. */
const hydrateExpenseCategories = rowsOf('expense_categories', ({ id, name }): ExpenseCategoryRow => ({
  id,
  name: str(name),
  total: 0,
}));

function mapPartyRow(party: Stored<'companies'>): PartyRow {
  const openingBalance = num(party.opening_balance);
  const address = joinAddress([party.address, party.city, party.state, party.postal_code, party.country]);
  return {
    id: party.id,
    openingBalance,
    balance: openingBalance,
    type: 'customer',
    // Last, since properties after a spread make it ten times as slow, and a window opens on all parties.
    ...eachPartyText((field) => (field === 'address' ? address : str(party[PARTY_FIELDS[field].column]))),
  };
}
