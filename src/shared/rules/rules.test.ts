import { describe, expect, it } from 'vitest';
import { formatNum, roundOff, rupees, type Amount } from './amounts';
import { createReferenceCounter, nextRef } from './numbering';
import { conversionFactor, inverseOfRate, unitFactor } from './units';

it.each<[Amount, string, string]>([
  [0, 'Rs 0', 'Rs 0'],
  [undefined, 'Rs 0', 'Rs 0'],
  ['', 'Rs 0', 'Rs 0'],
  ['no number', 'Rs 0', 'Rs 0'],
  [1234.5, 'Rs 1,234.5', 'Rs 1,235'],
  [1234.5678, 'Rs 1,234.568', 'Rs 1,235'],
  [0.1 + 0.2, 'Rs 0.3', 'Rs 0'],
  [-1234567, '-Rs 1,234,567', '-Rs 1,234,567'],
  [-2.5, '-Rs 2.5', '-Rs 2'],
  [-0.4, '-Rs 0.4', 'Rs 0'],
  [-0.6, '-Rs 0.6', '-Rs 1'],
  [-0.0004, '-Rs 0', 'Rs 0'],
  ['1500.25', 'Rs 1,500.25', 'Rs 1,500'],
])('writes %s as money', (amount, plain, rounded) => {
  expect([rupees(amount, false), rupees(amount, true)]).toEqual([plain, rounded]);
});

it('writes quantities with their sign, and rounds halves up', () => {
  expect([12, 1234.5, -5, 2.3456, null].map(formatNum)).toEqual(['12', '1,234.5', '-5', '2.346', '0']);
  expect([2.5, -2.5, -0.5].map((amount) => roundOff(amount, true))).toEqual([3, -2, 0]);
});

describe('references', () => {
  it.each([
    ['EXP', ['EXP-3', 'exp-007', 'EXP7B'], 'EXP-8'],
    ['CHQ', [], 'CHQ-1'],
    ['CHQ', ['CHQ-1A', 'CHQ/2', 'CHQ', undefined], 'CHQ-1'],
    ['A.B', ['AXB-5', 'A.B4'], 'A.B-5'],
    ['INV(', ['INV(-9'], 'INV(-10'],
    ['INV', ['INV-99999999999999999999', 'INV-12'], 'INV-13'],
  ])('counts on for %s after %j', (prefix, refs, next) => {
    expect(
      nextRef(
        prefix,
        refs.map((ref) => ({ ref })),
      ),
    ).toBe(next);
  });

  it('follow what comes and goes', () => {
    const doc = (ref: string) => ({ ref });
    const [first, last, edited] = [doc('INV-4'), doc('INV-9'), doc('INV-0009')];
    const counter = createReferenceCounter(
      () => [first, last, doc('other 20')],
      (one) => one.ref !== 'INV-500',
    );
    expect(counter.largest('INV')).toBe(9);
    counter.update({ gone: [last], added: [edited, doc('INV-500')] });
    expect(counter.largest('INV')).toBe(9);
    counter.update({ gone: [edited], added: [] });
    expect(counter.largest('INV')).toBe(4);
    counter.update({ gone: [], added: [doc('inv12')] });
    expect([counter.largest('INV'), counter.largest('other ')]).toEqual([12, 20]);
  });
});

it.each([
  [0.0833, 12],
  [0.083, 12],
  [0.08, 12],
  [0.16, 6],
  [0.17, 6],
  [0.25, 4],
  [0.4, 2.5],
  [0.3048, 1 / 0.3048],
  [12, 1 / 12],
])('takes a piece that is %d of a box for one of %d', (rate, pieces) => expect(inverseOfRate(rate)).toBe(pieces));

it('counts units through the item’s own rate first, then through conversions in either direction', () => {
  const conversions = [
    { bigUnitId: 2, smallUnitId: 1, factor: 12 },
    { bigUnitId: 3, smallUnitId: 1, factor: 0 },
  ];
  const units = { conversions, nameOf: () => '' };
  const item = { unitId: 1, secondaryUnitId: 4, conversionRate: 10 };
  expect([1, 2, 3, 4, 5, 0].map((unit) => unitFactor(item, unit, units))).toEqual([1, 12, 1, 0.1, 1, 1]);
  expect(conversionFactor(units, 1, 2)).toBe(1 / 12);
});

it.each([
  // Typed either way round, a box of 12 pieces is one.
  ['Pcs', 12, 'Box', 12],
  ['Pcs', 0.0833, 'Box', 12],
  ['Pcs', 24, 'Ctn', 24],
  ['Kg', 25, 'Box', 25],
  ['Box', 12, 'Pcs', 1 / 12],
  ['Kg', 1000, 'g', 1 / 1000],
  // A piece may be a pack of medicine or of toilet rolls, and a tray may hold cartons of milk.
  ['Pcs', 4, 'Strip', 1 / 4],
  ['Pcs', 10, 'Roll', 1 / 10],
  ['Tray', 12, 'Ctn', 1 / 12],
  ['Box', 10, 'Case', 1 / 10],
  ['Kg', 4, 'Bag', 1 / 4],
  ...[
    'Dzn',
    'Cart',
    'Crt',
    'Case',
    'Tray',
    'Bag',
    'Sack',
    'Bundle',
    'Peti',
    'Set',
    'Boxes',
    'Ctns',
    'BX',
    'Pkts.',
  ].flatMap((pack): [string, number, string, number][] => [
    ['Pcs', 30, pack, 30],
    [pack, 30, 'Pcs', 1 / 30],
  ]),
  ['Kg', 25, 'Bag', 25],
  ['Bag', 25, 'Kg', 1 / 25],
  ['Metre', 50, 'Roll', 50],
  ['Roll', 50, 'Metre', 1 / 50],
  ['Strip', 10, 'Pcs', 1 / 10],
  ['Strip', 10, 'Box', 10],
  ['Pcs', 12, 'Box (12 Pcs)', 12],
  // Juice in crates of ten boxes, matches in packets of ten.
  ['Crate', 10, 'Box', 1 / 10],
  ['Packet', 10, 'Box', 1 / 10],
])(
  'reads "1 %s = %d %s" as people mean it, for the whole shop and for one item',
  (first, rate, second, firstInSecond) => {
    const nameOf = (unit: number | null | undefined) => (unit === 1 ? first : second);
    const ofShop = { conversions: [{ bigUnitId: 1, smallUnitId: 2, factor: rate }], nameOf };
    const item = { unitId: 1, secondaryUnitId: 2, conversionRate: null };
    expect(unitFactor(item, 2, ofShop)).toBe(firstInSecond);
    expect(conversionFactor(ofShop, 1, 2)).toBeCloseTo(1 / firstInSecond, 3);
    expect(unitFactor({ ...item, conversionRate: rate }, 2, { ...ofShop, conversions: [] })).toBe(firstInSecond);
  },
);
