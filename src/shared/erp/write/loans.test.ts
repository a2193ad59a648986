/*
 * Tests how loans are opened, booked on and taken back, by sending writes to a test shop and
 * reading its tables and balances afterwards. In bank_go, a row of type 0 is an entry of the loan
 * itself, and a row of type 1 is the money that settles it, tied to the entry by item_id. The
 * tests check that the loan, cash and bank stay in step through these pairs, also when numbers
 * collide or a year is closed.
 */
import { expect, it } from 'vitest';
import { loanBalance } from '../../rules/balances';
import { todayStr } from '../../rules/dates';
import { hydrateAll } from '../read/testSnapshot';
import { BANK, CUSTOMER, draftOf, openTestShop, type TestShop } from './testShop';

/** A loan of 900, and how to book on it. */
async function borrow(shop: TestShop) {
  // The opening entry gets today's date despite this one, as the first test shows.
  const ofAnotherDay = { date: '01/02/2025' };
  await shop.write({ kind: 'createLoanAccount', name: 'Uncle', amount: 900, ref: 'LN-1', ...ofAnotherDay });
  const loanId = shop.number("SELECT a_id FROM accounts WHERE a_type = 'loan'");
  return {
    loanId,
    owed: () => shop.number('SELECT a_balance FROM accounts WHERE a_id = ?', loanId),
    // The txnType is the same for each kind, so differences in the results come from loanKind
    // alone.
    async book(loanKind: 'disbursement' | 'payment' | 'charge', amount: number, settlementMethod?: 'cash' | 'bank') {
      await shop.write({
        kind: 'postLoanTxn',
        loanId,
        loanKind,
        txnType: 'Payment-In',
        amount,
        ref: 'R',
        date: '02/02/2025',
        settlementMethod,
        settlementAccountId: BANK,
      });
      // The settlement row is stored in the same table, so the filter on type 0 is needed to get
      // the number of the loan entry.
      return shop.number('SELECT max(id) FROM bank_go WHERE type = 0');
    },
  };
}

it('opens a loan today with what was received, or with nothing', async () => {
  const shop = openTestShop();
  const { loanId, owed } = await borrow(shop);
  expect(owed()).toBe(900);
  expect((await hydrateAll(shop.exec)).loanTxns[loanId]).toMatchObject([{ date: todayStr() }]);
  expect(shop.rows('SELECT a_id, price, type, notes FROM bank_go')).toEqual([
    {
      a_id: loanId,
      price: 900,
      type: 0,
      notes: '{"t":"Loan Received","r":"LN-1","k":"disbursement"}',
    },
  ]);
  // A loan of 0 adds no opening entry, so the count stays at the one row of the first loan.
  await shop.write({ kind: 'createLoanAccount', name: 'Bank', amount: 0, ref: 'LN-2' });
  expect(shop.number('SELECT count(*) FROM bank_go')).toBe(1);
});

it('moves the loan and the account that settles it, and takes both back', async () => {
  const shop = openTestShop();
  const { owed, book } = await borrow(shop);
  // Each left lists loan, cash and bank after that step. The payment takes 250 from the loan and
  // from cash, the disbursement adds 100 to the loan and to the bank, and the charge adds 50 to
  // the loan only, although it names cash.
  const steps = [
    { id: await book('payment', 250, 'cash'), left: [650, -250, 5000] },
    { id: await book('disbursement', 100, 'bank'), left: [750, -250, 5100] },
    { id: await book('charge', 50, 'cash'), left: [800, -250, 5100] },
  ];
  const now = () => [owed(), shop.cash(), shop.bank()];
  expect(now()).toEqual(steps[2]?.left);
  expect(shop.rows('SELECT item_id, price FROM bank_go WHERE type = 1')).toEqual([
    { item_id: steps[0]?.id, price: -250 },
    { item_id: steps[1]?.id, price: 100 },
  ]);
  // A page could call an entry what it likes.
  const names = shop.rows("SELECT notes ->> 't' AS name FROM bank_go WHERE type = 0");
  expect(names.map(({ name }) => name)).toEqual(['Loan Received', 'Payment', 'Loan Received', 'Interest']);

  // Removes the newest first, so each removal must restore the figures of the step before, down to
  // the opening 900.
  for (const [id, left] of [
    [steps[2]?.id, steps[1]?.left],
    [steps[1]?.id, steps[0]?.left],
    [steps[0]?.id, [900, 0, 5000]],
  ] as const) {
    await shop.write({ kind: 'removeLoanTxn', id: Number(id) });
    expect(now()).toEqual(left);
  }
  // Five rows went: three loan entries and the two settlement rows, as the charge had none.
  expect(shop.rows('SELECT type FROM deleted_tavo')).toEqual(Array(5).fill({ type: 13 }));
});

it('owes what its entries say, also after a payment of too much', async () => {
  const shop = openTestShop();
  const { loanId, owed, book } = await borrow(shop);
  // Paying 1000 on 900 shows 0 owed, but the extra 100 isn't forgotten: after 150 more is
  // borrowed, 50 is owed, not 150. Without the payment it is 900 + 150 = 1050.
  const tooMuch = await book('payment', 1000, 'cash');
  expect(owed()).toBe(0);
  await book('disbursement', 150);
  const { loanTxns } = await hydrateAll(shop.exec);
  expect([owed(), loanBalance(loanTxns[loanId] ?? [])]).toEqual([50, 50]);
  await shop.write({ kind: 'removeLoanTxn', id: tooMuch });
  expect(owed()).toBe(1050);
});

it('keeps the money of a payment and of a loan entry with one number apart', async () => {
  const shop = openTestShop();
  const { book } = await borrow(shop);
  const id = await book('payment', 250, 'cash');
  // A payment numbered one below the loan entry makes the sale's own payment take the entry's
  // number, so two type 1 rows share one item_id.
  shop.db
    .prepare('INSERT INTO payments (id, reference_no, paid_by, amount, created_by, type) VALUES (?, ?, ?, 1, 1, ?)')
    .run(id - 1, 'x', 'cash', 'in');
  const sale = await shop.post(draftOf('sale-invoices', { total: 70, partyId: CUSTOMER }));
  expect(shop.rows('SELECT price FROM bank_go WHERE type = 1 AND item_id = ?', id)).toEqual([
    { price: -250 },
    { price: 70 },
  ]);

  // Only the 250 of the loan may come back, which leaves the 70 of the sale in cash.
  await shop.write({ kind: 'removeLoanTxn', id });
  expect(shop.cash()).toBe(70);
  const again = await book('payment', 30, 'cash');
  // Forces the same clash for the other direction: removing the sale must take out its 70 and
  // leave the loan's -30.
  shop.db.prepare('UPDATE bank_go SET item_id = ? WHERE type = 1 AND item_id = ?').run(id, again);
  await shop.write({ kind: 'removeLedgerTxn', source: sale });
  expect(shop.cash()).toBe(-30);
});

it('refuses a loan that is gone and a closed date', async () => {
  const shop = openTestShop();
  const { loanId, book } = await borrow(shop);
  // Booked on 02/02/2025, the last day of the year closed below, so removing it must be refused
  // too.
  const id = await book('charge', 5);
  await expect(
    shop.write({ kind: 'postLoanTxn', loanId: 999, loanKind: 'charge', txnType: '', amount: 5, ref: '' }),
  ).rejects.toThrow('no longer exists');
  await shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2025', periodEnd: '02/02/2025' });
  await expect(book('payment', 5, 'cash')).rejects.toThrow('closed financial year');
  await expect(shop.write({ kind: 'removeLoanTxn', id })).rejects.toThrow('closed financial year');
  // Without a date the charge is still accepted, so closing a year doesn't lock the loan itself.
  await shop.write({ kind: 'postLoanTxn', loanId, loanKind: 'charge', txnType: '', amount: 5, ref: '' });
});
