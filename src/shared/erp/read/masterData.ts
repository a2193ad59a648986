import type { ErpExecutor } from '../../db/executor';
import type { BrandRow, CategoryRow, UnitConversionRow, UnitRow } from '../../records/items';
import type { ExpenseCategoryRow } from '../../records/money';
import { PARTY_FIELDS, eachPartyText, joinAddress, type PartyRow } from '../../records/parties';
import { num, str } from '../../records/values';
import { listDeltaOf, type ListDelta, type MasterChanges, type MasterDomain } from '../delta';
import { hydrateGoneParties } from './goneParties';
import { columnsOf, rowsFor, type BookTable, type Stored, type Touched } from './columns';
import { hydrateItems, hydrateSaleItems } from './items';
import { hydrateFiscalYearClose, readBankAccounts, readBankNames, readLoanAccounts } from './money';
import { PURCHASE_PRICES, READS_ALL, type Keys } from './reading';

/** The master data that was touched as it is now, or all of it. What is no longer found is gone. */
export async function readMasterChanges(
  exec: ErpExecutor,
  touched?: Touched,
  mayRead = READS_ALL,
): Promise<MasterChanges> {
  async function list<Row extends { id: number }>(
    table: BookTable,
    readRows: (exec: ErpExecutor, keys?: Keys) => Promise<Row[]>,
  ): Promise<ListDelta<Row> | undefined> {
    if (!mayRead(table)) return undefined;
    if (!touched) return { put: await readRows(exec) };
    const keys = touched.get(table);
    return keys && listDeltaOf(await readRows(exec, keys), keys, ({ id }) => id);
  }
  const parties = await list('companies', hydrateParties);
  return {
    parties,
    goneParties: !touched || parties?.gone?.length ? await list('companies', hydrateGoneParties) : undefined,
    categories: await list('categories', hydrateCategories),
    units: await list('units', hydrateUnits),
    unitConversions: await list('unit_conversions', hydrateUnitConversions),
    brands: await list('brands', hydrateBrands),
    items: await list('products', mayRead(PURCHASE_PRICES) ? hydrateItems : hydrateSaleItems),
    expenseCategories: await list('expense_categories', hydrateExpenseCategories),
    bankAccounts: await list('accounts', mayRead('bank_go') ? readBankAccounts : readBankNames),
    loanAccounts: mayRead('bank_go') ? await list('accounts', readLoanAccounts) : undefined,
    fiscalYearClose: !touched || touched.has('fiscal_year_closes') ? await hydrateFiscalYearClose(exec) : undefined,
  } satisfies Record<MasterDomain, unknown>;
}

/**
 * Customers and suppliers, oldest first. Their balance here is the opening balance; what they bought and paid comes on
 * top.
 */
export const hydrateParties = async (exec: ErpExecutor, keys?: Keys): Promise<PartyRow[]> =>
  (await readById<Stored<'companies'>>(exec, 'companies', keys)).map(mapPartyRow);

const hydrateCategories = async (exec: ErpExecutor, keys?: Keys): Promise<CategoryRow[]> =>
  (await readById<Stored<'categories'>>(exec, 'categories', keys)).map(mapCategoryRow);

const hydrateBrands = async (exec: ErpExecutor, keys?: Keys): Promise<BrandRow[]> =>
  (await readById<Stored<'brands'>>(exec, 'brands', keys)).map(mapBrandRow);

const hydrateUnits = async (exec: ErpExecutor, keys?: Keys): Promise<UnitRow[]> =>
  (await readById<Stored<'units'>>(exec, 'units', keys)).map(mapUnitRow);

const hydrateUnitConversions = async (exec: ErpExecutor, keys?: Keys): Promise<UnitConversionRow[]> =>
  (await readById<Stored<'unit_conversions'>>(exec, 'unit_conversions', keys)).map(mapUnitConversionRow);

/** Expense categories, oldest first. */
const hydrateExpenseCategories = async (exec: ErpExecutor, keys?: Keys): Promise<ExpenseCategoryRow[]> =>
  (await readById<Stored<'expense_categories'>>(exec, 'expense_categories', keys)).map(mapExpenseCategoryRow);

const readById = <R extends { id: number }>(exec: ErpExecutor, table: BookTable, keys?: Keys): Promise<R[]> =>
  rowsFor<R>(exec, keys, { select: `${columnsOf(table)} FROM ${table}`, key: 'id', order: 'ORDER BY id' });

const mapCategoryRow = ({ id, name }: Stored<'categories'>): CategoryRow => ({ id, name: str(name) });

const mapBrandRow = ({ id, name }: Stored<'brands'>): BrandRow => ({ id, name: str(name) });

const mapUnitRow = (unit: Stored<'units'>): UnitRow => ({ id: unit.id, full: str(unit.name), short: str(unit.code) });

const mapUnitConversionRow = (conversion: Stored<'unit_conversions'>): UnitConversionRow => ({
  id: conversion.id,
  bigUnitId: num(conversion.big_unit_id),
  factor: num(conversion.factor),
  smallUnitId: num(conversion.small_unit_id),
});

/** The mirror sets the total, which is the sum of the expenses. */
const mapExpenseCategoryRow = ({ id, name }: Stored<'expense_categories'>): ExpenseCategoryRow => ({
  id,
  name: str(name),
  total: 0,
});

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
