/*
 * Checks plurals by ending: Day keeps its y after a vowel, while headings and Urdu nouns match no
 * ending and stay unchanged.
 */
import { expect, it } from 'vitest';
import { counted } from './counted';

it.each([
  [1, 'Party', '1 Party'],
  [0, 'record', '0 records'],
  [5, 'Party', '5 Parties'],
  [2, 'Day', '2 Days'],
  [2, 'Status', '2 Statuses'],
  [2, 'Batch', '2 Batches'],
  [2, 'Details', '2 Details'],
  [2, 'Ref No.', '2 Ref No.'],
  [2, 'گاہک', '2 گاہک'],
])('counts %d of %s as %s', (number, noun, text) => {
  expect(counted(number, noun)).toBe(text);
});
