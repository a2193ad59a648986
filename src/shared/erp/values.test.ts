/*
 * Tables of inputs and results for the functions that read stored values and convert dates, and a
 * few sums for the open balance.
 */
import { expect, it } from 'vitest';
import { dbDateToDisplay, displayDateToDb, num, openBalance, str } from './values';

// The fallback is 7 so that it can't be mistaken for a parsed 0. Parsing '1,234' stops at the
// comma and gives 1.
it.each([
  [12, 12],
  ['12.50', 12.5],
  ['17%', 17],
  ['1,234', 1],
  [' 3', 3],
  ['-.5', -0.5],
  ['1e3', 1000],
  ['abc', 7],
  ['Infinity', 7],
  [Infinity, 7],
  [NaN, 7],
  ['', 7],
  [null, 7],
  [undefined, 7],
])('reads %j as the number %d', (value, expected) => expect(num(value, 7)).toBe(expected));

it.each([
  [null, ''],
  [undefined, ''],
  [5, '5'],
  [2.5, '2.5'],
  [' a ', ' a '],
])('reads %j as the text %j', (value, text) => expect(str(value)).toBe(text));

// Cutting the first ten characters keeps the 7th at 23:30 UTC in any time zone. '2024-03' lacks a
// day and stays as it is.
it.each([
  ['2024-03-07', '07/03/2024'],
  ['2024-03-07T23:30:00.000Z', '07/03/2024'],
  ['2024-3-7', '07/03/2024'],
  ['0000-00-00 00:00:00', ''],
  ['', ''],
  [null, ''],
  ['07/03/2024', '07/03/2024'],
  ['March', 'March'],
  ['2024-03', '2024-03'],
])('shows the stored date %j as %j', (stored, shown) => expect(dbDateToDisplay(stored)).toBe(shown));

it.each([
  ['7/3/2024', '2024-03-07'],
  [' 07/03/2024 ', '2024-03-07'],
  ['2024-03-07T10:00:00Z', '2024-03-07'],
  ['31/02/2024', '2024-02-31'],
  ['07-03-2024', ''],
  ['7/3/24', ''],
  ['', ''],
  [null, ''],
])('stores the typed date %j as %j', (typed, stored) => expect(displayDateToDb(typed)).toBe(stored));

it('counts what sums of fractions leave behind as paid', () => {
  // About 1e-9 is left, below the 0.005 that counts as nothing.
  expect(openBalance(0.3, 0.1 + 0.2 - 1e-9)).toBe(0);
  expect(openBalance(100, 250)).toBe(0);
  expect(openBalance(100, 99.99)).toBeCloseTo(0.01);
});
