/*
 * Checks which of two amounts a box keeps when typing passes seven digits or shortens a longer
 * one.
 */
import { expect, it } from 'vitest';
import { typedAmount } from './typing';

it.each([
  ['100000.', '100000.5', '100000.5'],
  ['100000.5', '100000.55', '100000.5'],
  ['0.0833333333', '0.083333333', '0.083333333'],
  ['0.0833333333', '12', '12'],
])('an amount that was "%s" and is made "%s" stays "%s"', (before, after, held) =>
  expect(typedAmount(before, after)).toBe(held),
);
