/*
 * Runs each raw text through both cleaners and compares the pair of results, so one row shows
 * where the percent limit makes them differ.
 */
import { expect, it } from 'vitest';
import { sanitizePercentInput, sanitizePositiveNumberInput } from './typedText';

it.each([
  ['1.2.3', '1.23', '1.23'],
  ['-5', '5', '5'],
  ['12a', '12', '12'],
  ['12..5', '12.5', '12.5'],
  ['.5', '.5', '.5'],
  ['-', '', ''],
  ['100.5', '100.5', '100'],
  ['1000', '1000', '100'],
])('keeps of %s what is a number', (text, number, percent) => {
  expect([sanitizePositiveNumberInput(text), sanitizePercentInput(text)]).toEqual([number, percent]);
});
