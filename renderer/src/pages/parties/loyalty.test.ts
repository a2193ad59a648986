/*
 * Runs loyaltyFor on a party with one sale, one return and a purchase bill of 7000, which must
 * never earn points.
 */
import { expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { testParty, testTxn } from '#data/books/testRows';
import { loyaltyFor } from './loyalty';

// The 0.29 case guards the rounding: 50 * 0.29 comes out just below 14.5 in floating point, and
// would round to 14 if the dust stayed.
it.each([
  { sold: 150, returned: 0, rate: 1, earned: 2 },
  { sold: 149, returned: 0, rate: 1, earned: 1 },
  { sold: 1200, returned: 200, rate: 2.5, earned: 25 },
  { sold: 5000, returned: 0, rate: 0.29, earned: 15 },
  { sold: 100, returned: 900, rate: 1, earned: 0 },
  { sold: 900, returned: 0, rate: -1, earned: 0 },
])('gives $earned points for $sold less $returned at $rate', ({ sold, returned, rate, earned }) => {
  const party = testParty({ id: 1, name: 'Asif' });
  const ledger = [
    testTxn('sale-invoices', 1, { total: sold, paid: 0 }),
    testTxn('sale-return', 2, { total: returned }),
    testTxn('purchase-bills', 1, { total: 7000 }),
  ];
  applyHydration({ parties: [party], ledger: ledger.map((txn, place) => ({ ...txn, id: place + 1 })) });
  expect(loyaltyFor(party, rate)).toEqual({ earned, redeemed: 0, balance: earned });
});
