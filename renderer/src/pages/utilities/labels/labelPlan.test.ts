/*
 * Checks what planLabels makes of an item and the user's choices: the number of labels, the
 * printed price and the warning. The plans start from FIRST_CHOICES with a few choices replaced,
 * so a change to those defaults can change what a test covers.
 */
import { expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { testItem } from '#data/books/testRows';
import { FIRST_CHOICES, labelCountOf, planLabels } from './labelPlan';

// Text that gives 0 or no number counts as one label, a fraction is cut off, and 30 stops at
// MOST_LABELS.
it.each([
  ['', 1],
  ['0', 1],
  ['abc', 1],
  ['2.5', 2],
  ['30', 24],
])('makes of the quantity "%s" %i labels', (quantity, count) => expect(labelCountOf(quantity)).toBe(count));

it('warns of bars that are too fine for the label, and of nothing else', () => {
  const item = testItem({ id: 1, name: 'Rice', barcode: '8964000123454' });
  const warningFor = (choices: object) => planLabels(item, { ...FIRST_CHOICES, ...choices }).warning;
  expect(warningFor({})).toContain('Choose a wider label or QR');
  // The warning must be absent altogether, so these codes also have to scan as the stored one. QR
  // passes at the narrow default size because only bars are measured.
  for (const choices of [{ size: '50 × 25 mm' }, { type: 'EAN-13' }, { type: 'QR' }])
    expect(warningFor(choices)).toBeUndefined();
});

it('shows what the till charges for the code: on that of a carton the price of the whole carton', () => {
  const soda = testItem({
    id: 1,
    name: 'Soda',
    barcode: '11',
    boxBarcode: '22',
    salePrice: 50,
    packQty: 24,
    boxPrice: 1100,
  });
  const priceOn = (storedCode: string, item = soda) => planLabels(item, { ...FIRST_CHOICES, storedCode }).texts.price;
  // Without a price of its own the carton costs 24 × 50 = 1,200.
  expect([priceOn('11'), priceOn('22'), priceOn('22', { ...soda, boxPrice: null })]).toEqual([
    'Rs 50',
    'Rs 1,100',
    'Rs 1,200',
  ]);
});

it('shows the price of one on the carton of what is counted in cartons', () => {
  const [CARTON, PIECE] = [1, 2];
  applyHydration({
    units: [
      { id: CARTON, full: 'کارٹن', short: 'کارٹن' },
      { id: PIECE, full: 'دانہ', short: 'دانہ' },
    ],
  });
  const juice = testItem({
    ...{ id: 1, name: 'Juice', barcode: '11', boxBarcode: '22', salePrice: 1200 },
    ...{ unitId: CARTON, secondaryUnitId: PIECE, conversionRate: 24, packQty: 1 },
  });
  // The sale price is that of a whole carton here, so the 24 pieces must not multiply it to
  // 28,800.
  expect(planLabels(juice, { ...FIRST_CHOICES, storedCode: '22' }).texts.price).toBe('Rs 1,200');
});

it('prints no price of a piece on a box of which nobody has said what it holds', () => {
  // The item is given no packQty, so the price is left out and the warning says why.
  const juice = testItem({ id: 1, name: 'Juice', barcode: '11', boxBarcode: '22', salePrice: 60 });
  const plan = planLabels(juice, { ...FIRST_CHOICES, storedCode: '22' });
  expect([plan.texts.price, plan.warning]).toEqual([undefined, expect.stringContaining('how many this box holds')]);
});
