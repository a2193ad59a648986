/*
 * Checks the basic rules for amounts, reference numbers and unit factors on edge cases: input that
 * is no number, halves, signs, odd prefixes and conversions that can't be used.
 */
import { describe, expect, it } from 'vitest';
import { formatNum, roundOff, rupees, type Amount } from './amounts';
import { createReferenceCounter, nextRef } from './numbering';
import { unitFactor } from './units';

// Plain amounts keep at most three decimals. When rounded, halves go up, so -2.5 becomes -2, and a
// negative amount that comes to zero loses its sign.
it.each<[Amount, string, string]>([
  [0, 'Rs 0', 'Rs 0'],
  [undefined, 'Rs 0', 'Rs 0'],
  ['', 'Rs 0', 'Rs 0'],
  ['no number', 'Rs 0', 'Rs 0'],
  [1234.5, 'Rs 1,234.5', 'Rs 1,235'],
  [1234.5678, 'Rs 1,234.568', 'Rs 1,235'],
  [0.1 + 0.2, 'Rs 0.3', 'Rs 0'],
  [6394.175 - 1e-12, 'Rs 6,394.175', 'Rs 6,394'],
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
  // `Math.round` makes -0 of -0.5, which `toEqual` tells apart from the 0 expected here.
  expect([2.5, -2.5, -0.5].map((amount) => roundOff(amount, true))).toEqual([3, -2, 0]);
});

describe('references', () => {
  // A reference counts if its number follows the prefix, with or without a hyphen, and ends it;
  // letter case doesn't matter. Signs in a prefix stand for themselves, so AXB-5 is none of A.B.
  // The number of twenty nines is passed over for 12.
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
    // The list keeps returning INV-9 after that is gone, so the 4 expected below can only come
    // from what `update` was told. The second function keeps INV-500 out of the count.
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

it('counts units through the item’s own rate first, then through conversions in either direction', () => {
  const conversions = [
    { bigUnitId: 2, smallUnitId: 1, factor: 12 },
    { bigUnitId: 3, smallUnitId: 1, factor: 0 },
    { bigUnitId: 1, smallUnitId: 6, factor: 1 / 49 },
  ];
  const item = { unitId: 1, secondaryUnitId: 4, conversionRate: 10 };
  // Unit 4 is a tenth by the item's own rate. Unit 6 counts 49, as unit 1 is 1/49 of it. The
  // factor of 0 for unit 3, and units 5 and 0 that nothing names, fall back to 1.
  expect([1, 2, 3, 4, 5, 6, 0].map((unit) => unitFactor(item, unit, conversions))).toEqual([1, 12, 1, 0.1, 1, 49, 1]);
  expect(unitFactor({ ...item, unitId: 2 }, 1, conversions)).toBe(1 / 12);
});
