/*
 * Checks the sentence that is made from a unit rate, and separately which of two unit names is
 * taken for the bigger one, in English and in Urdu.
 */
import { expect, it } from 'vitest';
import type { UnitRow } from '../records/items';
import { rateInWords } from './rateInWords';
import { isBigger } from './unitNames';

const unit = (full: string): UnitRow => ({ id: 1, full, short: full });

// The sentence takes the rate as typed, even for a piece that holds 12 cartons. Only below 1 is it
// turned round: 1 / 0.08 makes 12.5.
it.each([
  ['Carton', 12, 'Piece', 'A carton holds 12 pieces'],
  ['Piece', 12, 'Carton', 'A piece holds 12 cartons'],
  ['Piece', 0.08, 'Carton', 'A carton holds 12.5 pieces'],
  ['Ounce', 28.35, 'Gram', 'An ounce holds 28.35 grams'],
  ['ڈبہ', 24, 'دانہ', 'A ڈبہ holds 24 دانہ'],
  ['Carton', 0, 'Piece', ''],
])('says what "1 %s = %d %s" means', (first, rate, second, words) => {
  expect(rateInWords(unit(first), rate, unit(second))).toBe(words);
});

it.each([
  ['Carton', 'Piece'],
  ['Strip', 'Tablet'],
  ['Drum', 'Litre'],
  ['Thaan', 'Metre'],
  ['Roll', 'Metre'],
  ['Kg', 'g'],
  ['Dozen', 'Pcs'],
  ['Ctn', 'Dozen'],
  ['Gatta', 'عدد'],
])('proposes that a %s holds several of %s', (big, small) => {
  expect([isBigger(big, small), isBigger(small, big)]).toEqual([true, false]);
});
