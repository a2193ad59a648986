/*
 * Checks how an item's lines in a document become one amount, one quantity and one printed report,
 * using an item kept in dozens of 12 pieces.
 */
import { beforeAll, expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { testItem, testTxn } from '#data/books/testRows';
import type { LedgerLine, LedgerTxnRow } from '#shared/records/documents';
import { itemLineForTxn, itemReportOf } from './itemTransactions';

const [DOZEN, PIECE] = [1, 2];

beforeAll(() =>
  applyHydration({
    units: [
      { id: DOZEN, full: 'Dozen', short: 'Dz' },
      { id: PIECE, full: 'Piece', short: 'Pc' },
    ],
    items: [testItem({ id: 1, name: 'Eggs', unitId: DOZEN, secondaryUnitId: PIECE, conversionRate: 12 })],
  }),
);

const saleOf = (lines: Partial<LedgerLine>[], rest: Partial<LedgerTxnRow> = {}): LedgerTxnRow => {
  const items = lines.map((line) => ({ itemId: 1, qty: 1, unitId: DOZEN, price: 150, ...line }));
  return { id: 1, ...testTxn('sale-invoices', 1, { items, ...rest }) };
};

/**
 * The discount is 100 of 1000, or 10 %: 150 becomes 135, with 17 % tax 157.95, and two lines make
 * 315.9. The line's own rates give 150 × 0.8 × 1.05 = 126.
 */
const BILL = { subtotal: 1000, discount: 100, taxRate: 17 };
it.each<[string, Partial<LedgerLine>[], Partial<LedgerTxnRow>, number]>([
  ['the bill’s discount and tax', [{}, {}, { itemId: 2 }], BILL, 315.9],
  ['a line’s own', [{ taxRate: 5, discountPct: 20 }], BILL, 126],
  ['none where the line says 0', [{ taxRate: 0, discountPct: 0 }], BILL, 150],
  ['no discount without a subtotal', [{}], { subtotal: 0, discount: 100 }, 150],
])('takes %s', (_name, lines, bill, amount) => {
  expect(itemLineForTxn(saleOf(lines, bill), 1).amount).toBeCloseTo(amount);
});

// Mixed units are counted in dozens: 1 + 6 / 12 = 1.5. Lines all in pieces stay in pieces, and
// unit 0 counts as the item's own.
it.each<[Partial<LedgerLine>[], number]>([
  [[{}, { qty: 6, unitId: PIECE }], 1.5],
  [[{ qty: 6, unitId: PIECE }], 6],
  [[{}, { unitId: 0 }], 2],
])('counts %j as %s', (lines, qty) => {
  expect(itemLineForTxn(saleOf(lines), 1).qty).toBe(qty);
});

// Batches keep the order in which they first occur, and the line without one adds nothing to the
// text.
it('reports a walk-in sale under the item’s name, with each batch once', () => {
  const sale = saleOf([{ batchNo: 'B2' }, {}, { batchNo: 'B1' }, { batchNo: 'B2' }], { partyId: 0 });
  expect(itemReportOf(sale, 1)).toMatchObject({ party: 'Eggs', total: 600, items: [{ qty: 4, batch: 'B2, B1' }] });
});
