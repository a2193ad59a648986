import { expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { testItem } from '#data/books/testRows';
import { setSettings } from '#data/settings/settingsStore';
import { priceQuestionTexts, pricesToAskAbout } from './priceChanges';
import { newRow } from './rows';

it.each([
  ['costs what is in it', null, '260', ['Cola: 10 to 10.83', { single: 10.83, box: 260 }]],
  ['has that as its own price', 240, '264', ['Cola: 10 to 11', { single: 11, box: 264 }]],
  ['costs less', 220, '216', ['Cola, Ctn: 220 to 216', { single: 10, box: 216 }]],
  ['costs less, and now as much as its pieces', 220, '240', ['Cola, Ctn: 220 to 240', { single: 10, box: 240 }]],
  ['costs less, and is sold for that', 220, '220', []],
])('asks about a typed price of a carton that %s', (_how, boxPrice, price, asked) => {
  setSettings({ checks: { it_updateSale: true } });
  applyHydration({ items: [testItem({ id: 1, name: 'Cola', salePrice: 10, packQty: 24, boxPrice })] });
  const row = { ...newRow(), itemId: 1, qty: '1', unit: 'Ctn', boxPack: 24, price, priceEdited: true };
  const changes = pricesToAskAbout([row], () => true);
  const texts = changes.flatMap((one) => [`${one.itemName}: ${one.oldPrice} to ${one.newPrice}`, one.prices]);
  expect(texts).toEqual(asked);
});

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
