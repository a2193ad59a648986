import { expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { testItem } from '#data/books/testRows';
import { baseQtyOf } from '#shared/rules/billRows';
import { packOfRate } from '#shared/rules/packs';
import { getItemUnits } from './itemUnits';
import { newRow, withUnit } from './rows';

const [JUICE, FIRST, SECOND] = [1, 2, 3];

/** What one of each other unit costs and takes off the stock, where one of the first costs Rs 600. */
function soldIn(first: string, rate: number, second: string): string[] {
  const units = { unitId: FIRST, secondaryUnitId: SECOND, conversionRate: rate };
  applyHydration({
    units: [
      { id: FIRST, full: first, short: first },
      { id: SECOND, full: second, short: second },
    ],
    items: [testItem({ id: JUICE, name: 'Juice', salePrice: 600, packQty: packOfRate(rate), ...units })],
  });
  const row = { ...newRow(), itemId: JUICE, qty: '1' };
  const terms = { isSale: true, partyPriceId: null };
  return getItemUnits(JUICE)
    .filter(({ isBase }) => !isBase)
    .flatMap((unit) => withUnit({ rows: [row], lastAddedKey: null, pricedFor: null }, row.key, unit, terms).rows)
    .map((sold) => `${sold.unit} for ${sold.price} takes ${Number(baseQtyOf(sold).toFixed(3))}`);
}

it.each([
  // The first unit holds the second.
  ['Crate', 10, 'Box', 'Box for 60 takes 0.1'],
  ['Crate', 30, 'Piece', 'Piece for 20 takes 0.033'],
  ['Tray', 30, 'Piece', 'Piece for 20 takes 0.033'],
  ['Tray', 4, 'Packet', 'Packet for 150 takes 0.25'],
  ['Dozen', 12, 'Box', 'Box for 50 takes 0.083'],
  ['Packet', 10, 'Box', 'Box for 60 takes 0.1'],
  ['Tin', 10, 'Packet', 'Packet for 60 takes 0.1'],
  ['Ctn', 24, 'Box', 'Box for 25 takes 0.042'],
  ['Box', 12, 'Pcs', 'Pcs for 50 takes 0.083'],
  ['Ton', 40, 'Box', 'Box for 15 takes 0.025'],
  ['Kg', 4, 'Packet', 'Packet for 150 takes 0.25'],
  ['Kg', 1000, 'g', 'g for 0.6 takes 0.001'],
  ['Pcs', 10, 'Strip', 'Strip for 60 takes 0.1'],
  ['Gatta', 24, 'Dana', 'Dana for 25 takes 0.042'],
  // The second unit holds the first, and the sentence is typed backwards.
  ['Pcs', 12, 'Box', 'Box for 7200 takes 12'],
  ['Pcs', 0.0833, 'Box', 'Box for 7200 takes 12'],
  ['Pcs', 24, 'Crate', 'Crate for 14400 takes 24'],
  ['Bottle', 6, 'Pack', 'Pack for 3600 takes 6'],
  ['Tin', 12, 'Box', 'Box for 7200 takes 12'],
  ['Nos', 12, 'Dozen', 'Dozen for 7200 takes 12'],
  ['Kg', 25, 'Box', 'Box for 15000 takes 25'],
  ['Ltr', 16, 'Ctn', 'Ctn for 9600 takes 16'],
  ['Dozen', 30, 'Ctn', 'Ctn for 18000 takes 30'],
  ['g', 500, 'Packet', 'Packet for 300000 takes 500'],
  ['Dana', 0.0417, 'Gatta', 'Gatta for 14400 takes 24'],
])('sells juice at Rs 600 with "1 %s = %d %s" as %s', (first, rate, second, sold) => {
  expect(soldIn(first, rate, second)).toEqual([sold]);
});
