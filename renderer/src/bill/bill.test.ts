/*
 * Checks the helpers for text typed into a bill: what is kept of a number or a percentage, how
 * dates pass to a date box and back, and how the question about changed prices is worded.
 */
import { expect, it } from 'vitest';
import { dmyToIso, isoToDmy, priceQuestionTexts, sanitizePercentInput, sanitizePositiveNumberInput } from './index';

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

// Only the form of a date is checked, not the calendar: 31/02/2024 passes as 2024-02-31. A wrong
// separator, or a month and day without their zeros in the ISO form, gives an empty text.
it('turns dates into those of a date box and back', () => {
  expect(['5/3/2024', '31/02/2024', '05-03-2024', ''].map(dmyToIso)).toEqual(['2024-03-05', '2024-02-31', '', '']);
  expect(['2024-03-05', '2024-3-5', ''].map(isoToDmy)).toEqual(['05/03/2024', '', '']);
});

it('asks about changed prices in words that fit', () => {
  const change = { itemId: 1, itemName: 'Soap', oldPrice: 1, newPrice: 2 };
  // The first text is left out of the comparison. This goes by the order of the properties in the
  // returned object, so moving them there breaks these tests.
  const texts = (changes: number, ticked: number, party?: string) =>
    Object.values(priceQuestionTexts(Array(changes).fill(change), ticked, party)).slice(1);
  expect(texts(1, 1)).toEqual([
    "You changed the price on this line. Set it as this item's new default sale price for future sales too?",
    'Keep This Sale Only',
    'Update Price',
  ]);
  expect(texts(2, 2)).toEqual([
    "You changed the price on these lines. Set them as each item's new default sale price for future sales too?",
    'Keep This Sale Only',
    'Update Prices',
  ]);
  expect(texts(1, 1, 'Ali')).toEqual([
    "You changed the price on this line. Keep it as a special rate for Ali only, or set it as this item's new default sale price for every customer?",
    'Party Wise Item Rate (Ali only)',
    'Update Price for All Customers',
  ]);
  expect(texts(2, 2, 'Ali')).toEqual([
    "You changed the price on these lines. Keep them as special rates for Ali only, or set them as each item's new default sale price for every customer?",
    'Party Wise Item Rate (Ali only)',
    'Update Prices for All Customers',
  ]);
});
