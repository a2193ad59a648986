import { getItemById, getUnitIdByShort } from '#data/books';
import { sellsWithoutStock } from '#data/settings/settingsStore';
import type { LedgerDocKey, LedgerDraft, LedgerLine } from '#shared/records/documents';
import { roundToCents, withoutDust } from '#shared/rules/amounts';
import { balanceOrNothing } from '#shared/rules/balances';
import { rowTaxesOf, type BillFigures, type RowFigures } from '#shared/rules/bill';
import { baseQtyOf, baseUnitsInOne } from '#shared/rules/billRows';
import { normalizeLocalPhoneForOutput } from '#shared/phoneNumbers/phoneNumbers';
import { bankAccountOf, dateOf } from './draft';
import { hasTaxInRows } from './figures';
import { labelsOf } from './itemLabels';
import { unitNameOf, type CartRow } from './rows';
import type { EnteredBill } from './savedBill';
import { paidWith } from './settlement';

/**
 * A bill as it is posted to stock, money and the party's balance. `inBaseUnits` says which rows are converted to the
 * item's base unit.
 */
export const ledgerDraftOf = (
  docKey: LedgerDocKey,
  entered: EnteredBill,
  inBaseUnits: (row: CartRow) => boolean,
): Omit<LedgerDraft, 'ref'> => ({
  docKey,
  type: entered.kind.txnTitle,
  date: dateOf(entered.draft, entered.kind),
  partyId: entered.draft.partyId || null,
  partyPhone: normalizeLocalPhoneForOutput(entered.draft.phone) || undefined,
  items: buildItems(entered.figures, inBaseUnits),
  ...amountsOf(entered),
  ...paymentOf(entered),
  allowNegativeStock: sellsWithoutStock(),
});

/** The payment made with a bill: how much, and how. */
export const paymentOf = (bill: EnteredBill) => ({
  balance: balanceOrNothing(bill.figures.grandTotal - paidWith(bill)),
  paymentMethod: bill.draft.paymentMethod,
  ...bankAccountOf(bill.draft),
});

/** The sums and the note of a bill. */
export const amountsOf = ({ draft, figures }: EnteredBill) => ({
  subtotal: figures.subtotal,
  discount: figures.discountRs,
  tax: figures.taxRs,
  taxRate: hasTaxInRows({ draft, figures }) ? 0 : figures.taxRate,
  total: figures.grandTotal,
  note: noteOf(draft),
});

/**
 * The terms and the description that were typed for this bill alone, without the empty line that a last Enter leaves. Both
 * are read as one when the bill is opened again.
 */
export const noteOf = ({ terms, description }: EnteredBill['draft']): string =>
  [terms, description]
    .map((text) => text.trim())
    .filter(Boolean)
    .join('\n');

/** One line for each row with an item. */
export function buildItems(bill: BillFigures<CartRow>, inBaseUnits: (row: CartRow) => boolean): LedgerLine[] {
  const taxes = bill.rules.itemWiseTax ? rowTaxesOf(bill) : undefined;
  return bill.rows.flatMap((figures, place) => {
    const { row } = figures;
    if (row.itemId === null) return [];
    const counted = inBaseUnits(row) ? countedInBaseUnits(figures) : countedAsEntered(figures);
    const { itemId, storedLine } = row;
    const stored = storedLine !== undefined && { storedLine };
    return [{ itemId, ...counted, ...labelsOf(row), ...chargesOf(figures, bill, taxes?.[place]), ...stored }];
  });
}

const countedAsEntered = ({ row, qty, rowUnitPrice }: RowFigures<CartRow>) => ({
  qty,
  unitId: row.unitId ?? 0,
  price: rowUnitPrice,
  soldUnit: unitNameOf(row),
});

/** What the row moves, with what it sold beside it if that is another unit. */
function countedInBaseUnits({ row, qty, rowUnitPrice }: RowFigures<CartRow>) {
  // Units may have been renamed since the row was entered. Only an item that is gone has no unit to ask for.
  const unitId = getItemById(row.itemId)?.unitId ?? row.unitId ?? getUnitIdByShort(row.baseUnit ?? '') ?? 0;
  return {
    qty: baseQtyOf(row),
    unitId,
    price: partOf(rowUnitPrice, baseUnitsInOne(row)),
    ...((row.boxPack || row.unitId !== unitId) && { soldQty: qty }),
    soldUnit: unitNameOf(row),
  };
}

/** The price of one of the base units in a row's unit. 8.4 for 12 make 0.7, not 0.7000000000000001. */
function partOf(price: number, size: number): number {
  const part = price / size;
  const even = roundToCents(part);
  return withoutDust(part) === even ? even : part;
}

const chargesOf = (figures: RowFigures<CartRow>, { rules }: BillFigures<CartRow>, taxAmt: number | undefined) => ({
  ...(taxAmt !== undefined && {
    taxRate: figures.rowTaxRate,
    taxAmt,
    ...(figures.row.taxId !== 'none' && figures.row.taxId && { taxId: figures.row.taxId }),
  }),
  ...(rules.itemWiseDiscount && { discountPct: figures.rowDiscountPct, discountAmt: figures.rowDiscountAmt }),
});
