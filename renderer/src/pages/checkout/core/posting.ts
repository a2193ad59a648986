import { getItemById, getUnitIdByShort, todayStr } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { baseQtyOf, baseUnitsInOne, type RowFigures } from '#forms/bill';
import { isTaxIntegrationActive } from '#services/tax/integration';
import type { LedgerDraft, LedgerLine } from '#shared/records/documents';
import { num } from '#shared/records/values';
import { openBalance } from '#shared/rules/balances';
import type { CartDraft, CartRow } from './cart';
import type { SaleFigures } from './figures';

/** The sale as it is posted. Quantities and prices count in base units. */
export function ledgerDraftOf(draft: CartDraft, figures: SaleFigures): Omit<LedgerDraft, 'ref'> {
  const { toggles } = getSettings();
  const { subtotal, discountRs, taxRs, taxRate, grandTotal, rules } = figures;
  return {
    docKey: 'sale-invoices',
    type: 'Sale Invoice',
    date: (toggles.txn_backdate === true && draft.date) || todayStr(),
    partyId: draft.partyId,
    items: figures.rows.flatMap((row) => (row.row.itemId === null ? [] : [lineOf(row, row.row.itemId, rules)])),
    subtotal,
    discount: discountRs,
    tax: taxRs,
    taxRate,
    total: grandTotal,
    note: draft.description,
    taxAuthorityPending: isTaxIntegrationActive(),
    allowNegativeStock: toggles.txn_negative_stock === true,
    balance: openBalance(grandTotal, num(draft.received)),
    paymentMethod: draft.paymentMethod,
    ...(draft.paymentMethod === 'bank' && draft.bankAccountId !== null && { bankAccountId: draft.bankAccountId }),
  };
}

function lineOf({ row, ...figures }: RowFigures<CartRow>, itemId: number, rules: SaleFigures['rules']): LedgerLine {
  const item = getItemById(itemId);
  const goneItemsUnit = row.baseUnit === null ? row.unitId : getUnitIdByShort(row.baseUnit);
  return {
    itemId,
    qty: baseQtyOf(row),
    unitId: (item ? item.unitId : goneItemsUnit) ?? 0,
    price: figures.unitPrice / baseUnitsInOne(row),
    ...(row.batch && { batchNo: row.batch }),
    ...(row.serial && { serialNo: row.serial }),
    ...(row.exp && { expDate: row.exp }),
    ...(row.mfg && { mfgDate: row.mfg }),
    ...(rules.itemWiseTax && {
      taxRate: figures.rowTaxRate,
      taxAmt: figures.rowTaxAmt,
      ...(row.taxId !== 'none' && row.taxId && { taxId: row.taxId }),
    }),
    ...(rules.itemWiseDiscount && { discountPct: figures.rowDiscountPct, discountAmt: figures.rowDiscountAmt }),
  };
}
