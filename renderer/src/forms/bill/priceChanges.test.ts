/*
 * Checks which typed prices on a sale raise the question about a new sale price, how the change is
 * worded and what would be stored for a piece and a box. The price tests turn on `it_updateSale`
 * and load one item before they call `pricesToAskAbout`, because it reads both from shared stores
 * and not from its arguments. The last test covers wording alone and needs neither.
 */
import { expect, it } from 'vitest';
import { applyHydration, getUsualPrice } from '#data/books';
import { testItem } from '#data/books/testRows';
import { setSettings } from '#data/settings/settingsStore';
import { priceQuestionTexts, pricesToAskAbout } from './priceChanges';
import { newRow } from './rows';

// A carton speaks for the piece only if it has no price of its own or one that amounts to its
// contents: 260 / 24 gives 10.8333333333. At 240.1 it still does, but 240 / 24 is the old 10, so
// the question names the carton instead. At 220 it has a discount, so the piece stays at 10
// whatever is typed.
it.each([
  ['costs what is in it', null, '260', ['Cola: 10 to 10.8333333333', { single: 10.8333333333, box: 260 }]],
  ['has that as its own price', 240, '264', ['Cola: 10 to 11', { single: 11, box: 264 }]],
  ['costs a rounded paisa more', 240.1, '240', ['Cola, Ctn: 240.1 to 240', { single: 10, box: 240 }]],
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

// A typed piece price takes precedence, so the carton no longer speaks for the piece: 230 beside
// an unchanged 10 leaves `single` at 10, not 9.58. A carton typed at its old 220 isn't asked
// about, yet stays in `prices`, which keeps it from following the piece.
it.each<[string, number | null, typed: [ctn: string, pc: string], asked: unknown]>([
  ['each has a new one', 220, ['216', '11'], ['Cola: 10 to 11', 'Cola, Ctn: 220 to 216', { single: 11, box: 216 }]],
  [
    'the carton had none of its own',
    null,
    ['250', '11'],
    ['Cola: 10 to 11', 'Cola, Ctn: 240 to 250', { single: 11, box: 250 }],
  ],
  ['the carton keeps its own', 220, ['220', '11'], ['Cola: 10 to 11', { single: 11, box: 220 }]],
  ['the piece keeps its own', null, ['230', '10'], ['Cola, Ctn: 240 to 230', { single: 10, box: 230 }]],
])(
  'keeps the price of a carton and that of a piece apart when both are typed: %s',
  (_how, boxPrice, [ctn, pc], asked) => {
    setSettings({ checks: { it_updateSale: true } });
    applyHydration({ items: [testItem({ id: 1, name: 'Cola', salePrice: 10, packQty: 24, boxPrice })] });
    const typed = { ...newRow(), itemId: 1, qty: '1', priceEdited: true };
    const rows = [
      { ...typed, unit: 'Ctn', boxPack: 24, price: ctn },
      { ...typed, unit: 'Pc', price: pc },
    ];
    // The piece and the carton are looked up separately, so the order of their rows must not
    // matter.
    for (const order of [rows, rows.toReversed()]) {
      const [change] = pricesToAskAbout(order, () => true);
      const shown = [change, change?.ofBox].flatMap((one) =>
        one ? [`${one.itemName}: ${one.oldPrice} to ${one.newPrice}`] : [],
      );
      expect([...shown, change?.prices]).toEqual(asked);
    }
  },
);

// No carton was typed here, so its own price moves in proportion: 220 * 11 / 10 is 242, not the
// 264 that 24 pieces cost. Its name comes from the item's units, hence Box.
it('names the new price of a carton that follows the one of its pieces', () => {
  setSettings({ checks: { it_updateSale: true } });
  applyHydration({ items: [testItem({ id: 1, name: 'Cola', salePrice: 10, packQty: 24, boxPrice: 220 })] });
  const row = { ...newRow(), itemId: 1, qty: '1', unit: 'Pc', price: '11', priceEdited: true };
  expect(pricesToAskAbout([row], () => true)).toMatchObject([
    { newPrice: 11, ofBox: { itemName: 'Cola, Box', oldPrice: 220, newPrice: 242 }, prices: { single: 11 } },
  ]);
});

// A dozen isn't the priced pack of 144, so it counts as a price for pieces. 1150 / 12 is kept
// unrounded, since 12 * 95.83 would charge 1149.96. With 1200.04 the price of one still rounds to
// 100, so the dozen is named.
it.each([
  ['1150', 'Tea 200 g: 100 to 95.8333333333', [95.83, 1150, 13_800]],
  ['1200.04', 'Tea 200 g, Doz: 1200 to 1200.04', [100, 1200.04, 14_400.48]],
  ['13.5', 'Tea 200 g: 100 to 1.125', [1.125, 13.5, 162]],
])('charges for a dozen beside a carton what was typed for it: %s', (price, asked, prices) => {
  setSettings({ checks: { it_updateSale: true } });
  const tea = testItem({
    id: 1,
    name: 'Tea',
    size: '200 g',
    salePrice: 100,
    packQty: 144,
    secondaryUnitId: 2,
    conversionRate: 1 / 12,
  });
  applyHydration({ items: [tea] });
  const row = { ...newRow(), itemId: 1, qty: '1', unit: 'Doz', conversionFactor: 12, price, priceEdited: true };
  const [change] = pricesToAskAbout([row], () => true);
  expect(`${change?.itemName}: ${change?.oldPrice} to ${change?.newPrice}`).toBe(asked);
  // Applies the answer as storing it would, to see what one, a dozen and a carton cost afterwards.
  const after = { ...tea, salePrice: change?.prices.single ?? 0 };
  expect([1, 12, 144].map((size) => getUsualPrice(after, size))).toEqual(prices);
});

it('asks about changed prices in words that fit', () => {
  const change = { itemId: 1, itemName: 'Soap', oldPrice: 1, newPrice: 2 };
  // Drops the title, which comes first in the returned object.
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
