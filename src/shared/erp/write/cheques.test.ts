/*
 * Follows cheques from entry through bouncing, reopening and clearing to removal, and checks their
 * row in `payments`, the cash and bank balances and the payment of the party. Each test opens its
 * own shop, with no cash and 5000 in the bank. The first ones enter cheques by themselves with
 * `createCheque`; the last takes cheques that were given with a document, which clear without
 * becoming a payment of their own.
 */
import { expect, it } from 'vitest';
import { todayStr } from '../../rules/dates';
import { BANK, CUSTOMER, SUPPLIER, draftOf, openTestShop } from './testShop';

/**
 * `as const` keeps `kind` and `direction` as literal types, also where a test spreads this and
 * changes some fields.
 */
const cheque = {
  kind: 'createCheque',
  date: '05/03/2025',
  ref: '000123',
  amount: 350,
  direction: 'in',
  partyId: CUSTOMER,
} as const;

it('moves money when it clears, once, and gives it back when removed', async () => {
  const shop = openTestShop();
  await shop.write(cheque);
  await shop.write({ ...cheque, direction: 'out', amount: 180, partyId: SUPPLIER });
  const [received, issued] = shop.rows('SELECT * FROM payments ORDER BY id');
  expect(received).toMatchObject({
    date: '2025-03-05',
    reference_no: '000123',
    cheque_no: '000123',
    type: 'in',
    customer_id: CUSTOMER,
    supplier_id: null,
    note: 'status:open',
  });
  expect(issued).toMatchObject({ type: 'out', customer_id: null, supplier_id: SUPPLIER });
  const id = Number(received?.id);

  // A bounced cheque has to be reopened before it can clear.
  await shop.write({ kind: 'settleCheque', id, result: 'bounced' });
  await expect(shop.write({ kind: 'settleCheque', id, result: 'cleared', destination: 'cash' })).rejects.toThrow(
    'marked as bounced',
  );
  await shop.write({ kind: 'settleCheque', id, result: 'open' });
  // Neither bouncing nor reopening has moved money.
  expect(shop.rows('SELECT * FROM bank_go')).toEqual([]);
  await shop.write({ kind: 'settleCheque', id, result: 'cleared', destination: 'cash' });
  await shop.write({
    kind: 'settleCheque',
    id: Number(issued?.id),
    result: 'cleared',
    destination: 'bank',
    bankAccountId: BANK,
  });
  // 350 came into cash, and 180 left the bank: 5000 - 180 = 4820.
  expect([shop.cash(), shop.bank()]).toEqual([350, 4820]);
  await expect(shop.write({ kind: 'settleCheque', id, result: 'cleared', destination: 'cash' })).rejects.toThrow(
    'already been cleared',
  );

  // The second removal finds no cheque and writes nothing, so the deletion is noted once. The
  // issued cheque stays, and with it the 4820.
  for (let i = 0; i < 2; i++) await shop.write({ kind: 'removeCheque', id });
  expect([shop.cash(), shop.bank()]).toEqual([0, 4820]);
  expect(shop.rows('SELECT del_id FROM deleted_tavo WHERE type = 4')).toEqual([{ del_id: id }]);
});

it("is its party's payment once it has cleared, and open again when that is deleted", async () => {
  const shop = openTestShop();
  const payments = () => shop.rows('SELECT company_id, amount, type FROM deposits');
  const status = () => shop.rows('SELECT note FROM payments');
  await shop.write(cheque);
  const clear = { kind: 'settleCheque', id: 1, result: 'cleared', destination: 'bank', bankAccountId: BANK } as const;
  await shop.write(clear);
  expect([payments(), status()]).toEqual([
    [{ company_id: CUSTOMER, amount: 350, type: 0 }],
    [{ note: 'status:cleared' }],
  ]);
  expect(shop.rows("SELECT notes ->> 't' AS type, notes ->> 'r' AS ref FROM bank_go")).toEqual([
    { type: 'Cheque Cleared', ref: '000123' },
  ]);

  // Deleting the payment takes its 350 out of the bank and opens the cheque, which can then clear
  // again.
  await shop.write({ kind: 'removeLedgerTxn', source: { table: 'deposits', pk: 1 } });
  expect([payments(), status(), shop.bank()]).toEqual([[], [{ note: 'status:open' }], 5000]);

  await shop.write(clear);
  // Removed from the other side, the cheque takes its payment along.
  await shop.write({ kind: 'removeCheque', id: 1 });
  expect([payments(), status(), shop.bank()]).toEqual([[], [], 5000]);

  await shop.write(cheque);
  const id = shop.number('SELECT id FROM payments');
  await shop.write({ ...clear, id });
  // The payment bears the day of clearing, which is today, so the closed period has to reach today
  // to hold it.
  await shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2025', periodEnd: todayStr() });
  await expect(shop.write({ kind: 'removeCheque', id })).rejects.toThrow('closed financial year');
});

it('says the same as its payment once that is corrected', async () => {
  const shop = openTestShop();
  await shop.write(cheque);
  await shop.write({ kind: 'settleCheque', id: 1, result: 'cleared', destination: 'cash' });
  const payment = draftOf('payment-in', { partyId: SUPPLIER, total: 300 });
  await shop.write({ kind: 'postLedgerTxn', draft: payment, source: { table: 'deposits', pk: 1 } });
  const [corrected] = shop.rows('SELECT amount, customer_id, supplier_id, note FROM payments');
  // The party stands under `customer_id` although it is a supplier, because the column follows the
  // direction of the money.
  expect(corrected).toEqual({ amount: 300, customer_id: SUPPLIER, supplier_id: null, note: 'status:cleared' });
  // The corrected 300 replaces the 350 and is not added to it.
  expect(shop.cash()).toBe(300);
});

// Sales and purchase returns bring money in, the other two take it out.
it.each([
  ['sale-invoices', 1000],
  ['sale-return', -1000],
  ['purchase-bills', -1000],
  ['purchase-return', 1000],
] as const)('brings the cash of %s: %d', async (docKey, cash) => {
  const shop = openTestShop();
  await shop.post(draftOf(docKey, { paymentMethod: 'cheque' }));
  await shop.write({
    kind: 'settleCheque',
    id: shop.number('SELECT id FROM payments'),
    result: 'cleared',
    destination: 'cash',
  });
  expect(shop.cash()).toBe(cash);
});
