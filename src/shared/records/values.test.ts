/*
 * Pins how stored values of unknown type are read: texts by their leading number, which ends at a
 * comma or percent sign, with 7 standing in where no finite number comes out.
 */
import { expect, it } from 'vitest';
import { num, str } from './values';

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
