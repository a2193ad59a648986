import { expect, it } from 'vitest';
import { dmyToIso, isoToDmy, sanitizePercentInput, sanitizePositiveNumberInput } from './typedText';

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

it('turns dates into those of a date box and back', () => {
  expect(['5/3/2024', '31/02/2024', '05-03-2024', ''].map(dmyToIso)).toEqual(['2024-03-05', '2024-02-31', '', '']);
  expect(['2024-03-05', '2024-3-5', ''].map(isoToDmy)).toEqual(['05/03/2024', '', '']);
});
