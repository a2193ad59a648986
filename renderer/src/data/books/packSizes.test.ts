/*
 * Sells eggs in packs, then changes the size of the pack, and checks that quantities, cost and
 * prices of the old sale keep the size that the line has stored.
 */
import { expect, it } from 'vitest';
import { CUSTOMER, DOZEN, EGGS, draftOf } from '#shared/erp/write/testShop';
import { itemEditOf } from '#shared/rules/itemEdits';
import { getTxnByRef } from './documents';
import { getItemUnitFactor, getPartyPrice, toBaseQty } from './prices';
import { profitTotals } from './profit';
import { openTestBooks } from './testBooks';

it('reads what was sold in packs by the size that they had then', async () => {
  const { item, shop, writeElsewhere } = await openTestBooks(({ db }) =>
    db.exec(`UPDATE products SET price = 20, cost = 6, conversion_rate = 1.0 / 24 WHERE id = ${EGGS}`),
  );
  const draft = draftOf('sale-invoices', { items: [{ itemId: EGGS, qty: 2, unitId: DOZEN, price: 240 }], total: 480 });
  await writeElsewhere({ kind: 'postLedgerTxn', draft });
  // With `from: 0` the sales are added up afresh instead of taken from the followed totals, so
  // both ways must agree.
  const read = () => ({
    pieces: getTxnByRef(draft.ref)?.items.map((line) => toBaseQty(item(EGGS), line)),
    cost: profitTotals().cogs,
    costOfSpan: profitTotals({ from: 0 }).cogs,
    price: getPartyPrice(item(EGGS), 1, CUSTOMER),
    packPrice: getPartyPrice(item(EGGS), getItemUnitFactor(item(EGGS), DOZEN), CUSTOMER),
  });
  // Two packs of 24 are 48 pieces, which cost 48 × 6 = 288, and 240 / 24 = 10 was paid for each.
  const sold = { pieces: [48], cost: 288, costOfSpan: 288, price: 10 };
  expect(read()).toEqual({ ...sold, packPrice: 240 });

  await writeElsewhere({ kind: 'updateItem', ...itemEditOf(item(EGGS), { conversionRate: 1 / 12 }) });
  expect(read()).toEqual({ ...sold, packPrice: 120 });

  // Another service doesn't say what its lines have moved.
  shop.db.exec('UPDATE sale_items SET base_quantity = NULL');
  // Without stored base quantities today's size counts: 2 × 12 = 24 pieces, a cost of 144, and 240
  // / 12 = 20 for one.
  await writeElsewhere({ kind: 'adjustStock', itemId: EGGS, delta: 1 });
  expect(read()).toEqual({ pieces: [24], cost: 144, costOfSpan: 144, price: 20, packPrice: 240 });
});
