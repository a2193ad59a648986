/*
 * Puts an item with its units into the books, switches a row with a quantity of 1 to each unit,
 * and checks the price and the stock that this takes. The books are filled first, because
 * getItemUnits looks the item up there by its id. Settings outlive a single test, so they are
 * reset before each.
 */
import { beforeEach, expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { testItem } from '#data/books/testRows';
import { resetSettings, setSettings } from '#data/settings/settingsStore';
import { baseQtyOf } from '#shared/rules/billRows';
import { getItemUnits } from './itemUnits';
import { newRow, withUnit } from './rows';

// Otherwise the rounding that the last test turns on could reach another one. A reset that fails
// is ignored.
beforeEach(() => resetSettings().catch(() => undefined));

const [JUICE, FIRST, SECOND] = [1, 2, 3];

/** What one of each other unit costs and takes off the stock, where one of the first costs Rs 600. */
function soldIn(first: string, rate: number, second: string): string[] {
  // The rate is how many of the second unit one of the first holds. Below 1 the second is the
  // larger: 1 / 12 puts 12 Pcs in a Box.
  const units = { unitId: FIRST, secondaryUnitId: SECOND, conversionRate: rate };
  applyHydration({
    units: [
      { id: FIRST, full: first, short: first },
      { id: SECOND, full: second, short: second },
    ],
    items: [testItem({ id: JUICE, name: 'Juice', salePrice: 600, ...units })],
  });
  const row = { ...newRow(), itemId: JUICE, qty: '1' };
  const terms = { isSale: true, partyPriceId: null };
  // Three decimals turn 1 / 24 into 0.042.
  return getItemUnits(JUICE)
    .filter(({ isBase }) => !isBase)
    .flatMap((unit) => withUnit({ rows: [row], lastAddedKey: null, pricedFor: null }, row.key, unit, terms).rows)
    .map((sold) => `${sold.unit} for ${sold.price} takes ${Number(baseQtyOf(sold).toFixed(3))}`);
}

it.each([
  // The first unit holds the second, whatever they are called.
  ['Crate', 10, 'Box', 'Box for 60 takes 0.1'],
  ['Kg', 1000, 'g', 'g for 0.6 takes 0.001'],
  ['Gatta', 24, 'Dana', 'Dana for 25 takes 0.042'],
  ['Dana', 24, 'Gatta', 'Gatta for 25 takes 0.042'],
  // The second unit holds the first.
  ['Pcs', 1 / 12, 'Box', 'Box for 7200 takes 12'],
  ['Dana', 1 / 24, 'Gatta', 'Gatta for 14400 takes 24'],
])('sells juice at Rs 600 with "1 %s = %d %s" as %s', (first, rate, second, sold) => {
  expect(soldIn(first, rate, second)).toEqual([sold]);
});

it('tells two boxes of one item apart, and rounds all units off alike', () => {
  setSettings({ toggles: { txn_auto_round: true } });
  // The second unit holds 12 pieces and the pack 144, so both are called Box.
  const candy = {
    name: 'Candy',
    unitId: FIRST,
    secondaryUnitId: SECOND,
    conversionRate: 1 / 12,
    packQty: 144,
    salePrice: 8.35,
  };
  const [piece, box] = ['Pcs', 'Box'].map((name, i) => ({ id: i + FIRST, full: name, short: name }));
  applyHydration({ units: [piece, box].flatMap((unit) => unit ?? []), items: [testItem({ ...candy, id: JUICE })] });
  const row = { ...newRow(), itemId: JUICE, qty: '1' };
  const rows = getItemUnits(JUICE).flatMap(
    (unit) =>
      withUnit({ rows: [row], lastAddedKey: null, pricedFor: null }, row.key, unit, {
        isSale: true,
        partyPriceId: null,
      }).rows,
  );
  expect(getItemUnits(JUICE).map(({ label }) => label)).toEqual(['Pcs (Base)', 'Box (12 Pcs)', 'Box (144 Pcs)']);
  // Rounding follows the multiplication: 8.35 × 12 is 100.2, so 100, where 12 times the rounded 8
  // would give 96.
  expect(rows.map(({ unit, price }) => `${unit}: ${price}`)).toEqual([
    'Pcs: 8',
    'Box (12 Pcs): 100',
    'Box (144 Pcs): 1202',
  ]);
});
