// The books take only documents that are charged as they say. So they must take each that a screen can work out.
import '../../../tests/randomCases';
import fc from 'fast-check';
import { expect, it } from 'vitest';
import type { LedgerDraft } from '../records/documents';
import { addsUp, billFigures, isChargedAsSaid, rowTaxesOf, type BillRules } from './bill';
import type { EntryRow } from './billRows';

const RATES = { a: 17, b: 5.5 };
/**
 * Counts in the smallest decimal step, so no figure is zero: `figure(100, 3)` gives texts from
 * 0.001 to 100.
 */
const figure = (most: number, decimals: number) =>
  fc.integer({ min: 1, max: most * 10 ** decimals }).map((digits) => String(digits / 10 ** decimals));
const ROW = fc.record({
  qty: fc.oneof(figure(5000, 0), figure(100, 3)),
  price: fc.oneof(figure(200_000, 0), figure(100_000, 2)),
  discountPct: fc.constantFrom('', '5', '7.5', '33.333', '100'),
  taxId: fc.constantFrom('none', 'a', 'b'),
});
const RULES = fc.record({
  itemWiseDiscount: fc.boolean(),
  itemWiseTax: fc.boolean(),
  taxRate: fc.constantFrom(0, 5, 18),
});

/**
 * Turns a worked-out bill into a document to be checked. Rates and amounts go on the lines only
 * where the rules give them to rows, because `isChargedAsSaid` takes a field that is there, even a
 * 0, for the row's own.
 */
function draftOf(rows: object[], chosen: Omit<BillRules, 'taxRates'>, discountPct: string, roundOff: boolean) {
  const taxRates = Object.entries(RATES).map(([id, rate]) => ({ id, rate, name: id, type: 'GST' as const }));
  const bill = { rows: rows as EntryRow[], discountPct, received: '', roundOff };
  const figures = billFigures(bill, { ...chosen, taxRates }, () => undefined);
  const taxes = rowTaxesOf(figures);
  const items = figures.rows.map((row, place) => ({
    ...{ itemId: 1, qty: row.qty, price: row.rowUnitPrice },
    ...(chosen.itemWiseTax && { taxRate: row.rowTaxRate, taxAmt: taxes[place] }),
    ...(chosen.itemWiseDiscount && { discountPct: row.rowDiscountPct, discountAmt: row.rowDiscountAmt }),
  }));
  const { subtotal, discountRs: discount, taxRs: tax, grandTotal: total } = figures;
  // The figures hold a joint rate for rows that are taxed on their own. A sale may not name it, so
  // the draft says 0.
  const taxRate = chosen.itemWiseTax ? 0 : chosen.taxRate;
  return { docKey: 'sale-invoices', items, subtotal, discount, tax, taxRate, total } as unknown as LedgerDraft;
}

it('takes whatever a screen works out, and no tax that is named and not charged', { retry: 0 }, () => {
  const discount = fc.constantFrom('', '5', '12.5', '33.3333', '99');
  fc.assert(
    fc.property(fc.array(ROW, { minLength: 1, maxLength: 20 }), RULES, discount, fc.boolean(), (...bill) => {
      const draft = draftOf(...bill);
      expect([addsUp(draft, false), isChargedAsSaid(draft)]).toEqual([true, true]);
      const ofRows = draft.items.some(({ taxRate }) => taxRate !== undefined);
      if (ofRows) expect(isChargedAsSaid({ ...draft, taxRate: 18 })).toBe(false);
      // The tax goes from the rows, the sum and the total alike, so only the rates that are still
      // named give it away. More than 1 in at most twenty rows means over 0.05 in at least one,
      // beyond the 0.02 that is let pass.
      const untaxed = draft.items.map((line) => ({ ...line, taxAmt: 0 }));
      if (ofRows && (draft.tax ?? 0) > 1)
        expect(isChargedAsSaid({ ...draft, items: untaxed, tax: 0, total: draft.total - draft.tax! })).toBe(false);
    }),
    { numRuns: 2000 },
  );
});
