/*
 * Pins the exact texts of sums, axis numbers and shortened labels.
 */
import { expect, it } from 'vitest';
import { compact, formatNum, truncate } from './chartTexts';

// 9999 is below ten thousand, so it keeps its decimal: 9.999 becomes 10.0K.
it.each([
  [0.125, '0.13', '0'],
  [-0.001, '0', '0'],
  [12.5, '12.5', '13'],
  [999.999, '1,000', '1000'],
  [1150, '1,150', '1.2K'],
  [1234.5, '1,235', '1.2K'],
  [-1234.5, '-1,234', '-1.2K'],
  [9999, '9,999', '10.0K'],
  [12_345, '12,345', '12K'],
  [999_999, '999,999', '1000K'],
  [2_500_000, '2,500,000', '2.5M'],
  [1e10, '10,000,000,000', '10B'],
])('writes %d as %s, and as %s on an axis', (value, full, short) => {
  expect([formatNum(value), compact(value)]).toEqual([full, short]);
});

// The mangoes take 18 units; cutting after 15 splits the first emoji, whose left half is dropped.
it.each([
  ['Walk-in customer', 'Walk-in customer'],
  ['Walk-in customers', 'Walk-in custome…'],
  ['Mangoes, fresh🥭🥭', 'Mangoes, fresh…'],
])('shortens %s to %s', (text, short) => {
  expect(truncate(text)).toBe(short);
});
