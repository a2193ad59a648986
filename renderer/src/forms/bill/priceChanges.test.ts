import { expect, it } from 'vitest';
import { priceQuestionTexts } from './priceChanges';

it('asks about changed prices in words that fit', () => {
  const change = { itemId: 1, itemName: 'Soap', oldPrice: 1, newPrice: 2 };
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
