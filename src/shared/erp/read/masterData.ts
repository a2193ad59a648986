import type { ErpExecutor } from '../../db/executor';
import type { BrandRow, CategoryRow, UnitConversionRow, UnitRow } from '../../records/items';
import type { ExpenseCategoryRow } from '../../records/money';
import { joinAddress, type PartyRow } from '../../records/parties';
import { num, str } from '../../records/values';
import { columnsOf, rowsFor, type BookTable, type Stored } from './columns';
import type { Keys } from './reading';

/**
 * Customers and suppliers, oldest first. Their balance here is the opening balance; what they bought and paid comes on
 * top.
 */
export const hydrateParties = async (exec: ErpExecutor, keys?: Keys): Promise<PartyRow[]> =>
  (await readById<Stored<'companies'>>(exec, 'companies', keys)).map(mapPartyRow);

export const hydrateCategories = async (exec: ErpExecutor, keys?: Keys): Promise<CategoryRow[]> =>
  (await readById<Stored<'categories'>>(exec, 'categories', keys)).map(mapNamed);

export const hydrateBrands = async (exec: ErpExecutor, keys?: Keys): Promise<BrandRow[]> =>
  (await readById<Stored<'brands'>>(exec, 'brands', keys)).map(mapNamed);

export const hydrateUnits = async (exec: ErpExecutor, keys?: Keys): Promise<UnitRow[]> =>
  (await readById<Stored<'units'>>(exec, 'units', keys)).map(mapUnitRow);

export const hydrateUnitConversions = async (exec: ErpExecutor, keys?: Keys): Promise<UnitConversionRow[]> =>
  (await readById<Stored<'unit_conversions'>>(exec, 'unit_conversions', keys)).map(mapUnitConversionRow);

/** Expense categories, oldest first. */
export const hydrateExpenseCategories = async (exec: ErpExecutor, keys?: Keys): Promise<ExpenseCategoryRow[]> =>
  (await readById<Stored<'expense_categories'>>(exec, 'expense_categories', keys)).map(mapExpenseCategoryRow);

const readById = <R extends { id: number }>(exec: ErpExecutor, table: BookTable, keys?: Keys): Promise<R[]> =>
  rowsFor<R>(exec, keys, { select: `${columnsOf(table)} FROM ${table}`, key: 'id', order: 'ORDER BY id' });

const mapNamed = (row: { id: number; name: string | null }) => ({ id: row.id, name: str(row.name) });

const mapUnitRow = (unit: Stored<'units'>): UnitRow => ({ id: unit.id, full: str(unit.name), short: str(unit.code) });

const mapUnitConversionRow = (conversion: Stored<'unit_conversions'>): UnitConversionRow => ({
  id: conversion.id,
  bigUnitId: num(conversion.big_unit_id),
  factor: num(conversion.factor),
  smallUnitId: num(conversion.small_unit_id),
});

/** The total is summed up from the expenses by whoever shows it. */
const mapExpenseCategoryRow = (category: Stored<'expense_categories'>): ExpenseCategoryRow => ({
  ...mapNamed(category),
  total: 0,
});

function mapPartyRow(party: Stored<'companies'>): PartyRow {
  const openingBalance = num(party.opening_balance);
  return {
    id: party.id,
    name: str(party.name),
    phone: str(party.phone),
    openingBalance,
    balance: openingBalance,
    type: 'customer',
    email: str(party.email),
    gstin: str(party.gst_no),
    address: joinAddress([party.address, party.city, party.state, party.postal_code, party.country]),
  };
}
