/*
 * Runs writes of bank accounts, cash, transfers and deposits against a test shop and reads the
 * tables back. Each test opens its own shop, so ids and balances never carry over. The shop's bank
 * account starts at 5000 and its cash at 0, and the expected sums build on that. Some tests change
 * `bank_go` directly, to get stamps and sources that the writes here would not produce by
 * themselves.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { ErpWriteOp } from '../writeOp';
import { todayStr } from '../../rules/dates';
import { hydrateAll } from '../read/testSnapshot';
import { BANK, CUSTOMER, RENT, USER, draftOf, openTestShop, type TestShop } from './testShop';

/**
 * In order of id, which is the order of posting. Tests pick a side of a transfer by its place in
 * this list.
 */
const entries = (shop: TestShop) => shop.rows('SELECT id, a_id, price, notes, source FROM bank_go ORDER BY id');
const cashEntry = { kind: 'postCashTxn', amount: 1000, direction: 'in', desc: 'Float' } as const;
/**
 * The period ends today unless a test says otherwise, so an entry posted now falls inside it.
 */
const closeYear = (shop: TestShop, periodEnd = todayStr()) =>
  shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2000', periodEnd });
const CLOSED = 'This date falls within a closed financial year';

describe('bank accounts', () => {
  it('keep their balance at the opening balance and all entries', async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '01-2', opening: 1000 });
    const id = shop.number('SELECT max(a_id) FROM accounts');
    const entry = { kind: 'postBankTxn', accountId: id, ref: 'R1' } as const;
    await shop.write({ ...entry, amount: 500, direction: 'in' });
    await shop.write({ ...entry, amount: 200, direction: 'out' });
    expect(shop.rows('SELECT a_title, a_account, a_balance, a_type FROM accounts WHERE a_id = ?', id)).toEqual([
      { a_title: 'Meezan', a_account: '01-2', a_balance: 1300, a_type: 'bank' },
    ]);
    // The sign of the price carries the direction. The source stays null because only the two
    // sides of a transfer share a number.
    expect(entries(shop)).toMatchObject([
      { price: 500, notes: '{"t":"Deposit","r":"R1"}', source: null },
      { price: -200 },
    ]);

    // A new opening balance is added to the sum of the entries again: 800 + 500 - 200 = 1100. The
    // old balance of 1300 plays no part.
    await shop.write({ kind: 'updateBankAccount', id, changes: { name: 'Meezan', accountNo: '', opening: 800 } });
    expect(shop.number('SELECT a_balance FROM accounts WHERE a_id = ?', id)).toBe(1100);

    await shop.write({ kind: 'deleteBankAccount', id });
    // The entries are still in `bank_go` after the deletion, but what is read for the pages leaves
    // them out.
    expect(await hydrateAll(shop.exec)).toMatchObject({ bankTxns: {} });
    expect(shop.rows('SELECT del_id, type FROM deleted_tavo')).toEqual([{ del_id: id, type: 10 }]);
  });

  it('refuses entries of nothing, in a deleted account or in a closed year, and changes nothing', async () => {
    const shop = openTestShop();
    await shop.write({
      kind: 'createCheque',
      date: '10/03/2025',
      ref: '1',
      amount: 5,
      direction: 'in',
      partyId: CUSTOMER,
    });
    await shop.write({ kind: 'createLoanAccount', name: 'Uncle', amount: 0, ref: '' });
    const id = shop.number('SELECT id FROM payments');
    const loanId = shop.number("SELECT a_id FROM accounts WHERE a_type = 'loan'");
    // Taken once the cheque and the loan exist, so the comparison below covers just the refused
    // writes.
    const before = shop.everything();
    // No account has the id 999. Spread into a form, it names a bank account that is gone.
    const gone = { paymentMethod: 'bank', bankAccountId: 999 } as const;
    // Pairs the wording of a refusal with the writes that must meet it. The second group goes
    // through each way of paying into or out of a bank account, since each has to look for the
    // account.
    const refused: [string, ErpWriteOp[]][] = [
      [
        'above zero',
        [
          { ...cashEntry, amount: 0 },
          { kind: 'postBankTxn', accountId: BANK, amount: -5, direction: 'in', ref: '' },
        ],
      ],
      [
        'account has been deleted',
        [
          { kind: 'postBankTxn', accountId: 999, amount: 5, direction: 'in', ref: '' },
          { kind: 'moneyTransfer', bankAccountId: 999, direction: 'bankToCash', amount: 5 },
          { kind: 'createDeposit', form: { date: '', companyId: CUSTOMER, amount: 5, ...gone } },
          { kind: 'createExpense', form: { date: '10/03/2025', categoryId: RENT, total: 5, ...gone } },
          { kind: 'settleCheque', id, result: 'cleared', destination: 'bank', bankAccountId: 999 },
          {
            kind: 'postLoanTxn',
            loanId,
            loanKind: 'payment',
            txnType: '',
            amount: 5,
            ref: '',
            settlementMethod: 'bank',
            settlementAccountId: 999,
          },
        ],
      ],
    ];
    // The kind is passed to `expect` so that a failure names the write that was let through.
    for (const [refusal, ops] of refused)
      for (const op of ops) await expect(shop.write(op), op.kind).rejects.toThrow(refusal);
    expect(shop.everything()).toEqual(before);

    // This entry is made while its day is still open. Closing the year through today then blocks
    // both a new entry and the removal of this one, so cash stays at 1000.
    await shop.write(cashEntry);
    await closeYear(shop);
    await expect(shop.write(cashEntry)).rejects.toThrow(CLOSED);
    await expect(
      shop.write({ kind: 'removeMoneyTxn', id: shop.number('SELECT max(id) FROM bank_go') }),
    ).rejects.toThrow(CLOSED);
    expect(shop.cash()).toBe(1000);
  });

  it('stay open after midnight when the year was closed through the day before', async () => {
    vi.stubEnv('TZ', 'Asia/Karachi');
    // In Karachi, five hours ahead of UTC, it is already 01:00 on 1 July, while the UTC date is
    // still 30 June. Taking the day from UTC would put the entry into the closed year. Only `Date`
    // is faked, so real timers keep running for asynchronous code.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2025-06-30T20:00:00Z') });
    onTestFinished(() => void vi.unstubAllEnvs().useRealTimers());
    const shop = openTestShop();
    await closeYear(shop, '30/06/2025');
    await shop.write(cashEntry);
    await shop.write({ kind: 'removeMoneyTxn', id: shop.number('SELECT max(id) FROM bank_go') });
    expect(shop.cash()).toBe(0);
  });
});

describe('cash in hand', () => {
  it('opens with the first entry and serves all later ones', async () => {
    const shop = openTestShop();
    await shop.write(cashEntry);
    await shop.write({ ...cashEntry, direction: 'out', amount: 300 });
    expect(shop.rows("SELECT a_title, a_balance FROM accounts WHERE a_type = 'cash'")).toEqual([
      { a_title: 'Cash in Hand', a_balance: 700 },
    ]);
    expect(entries(shop)[0]).toMatchObject({ price: 1000, notes: '{"t":"Add Cash","d":"Float"}' });
  });
});

describe('transfers', () => {
  // `side` is the place of the removed entry: 0 is the bank's, which is posted first, and 1 is the
  // cash side. `cash` is what the transfer adds to cash, so the bank ends at 4900 or 5100.
  it.each([
    { direction: 'bankToCash', side: 0, cash: 100, label: 'Bank to Cash' },
    { direction: 'cashToBank', side: 1, cash: -100, label: 'Cash to Bank' },
  ] as const)(
    '$direction moves money, and removing side $side takes both back',
    async ({ direction, side, cash, label }) => {
      const shop = openTestShop();
      await shop.write({ kind: 'moneyTransfer', bankAccountId: BANK, direction, amount: 100 });
      expect([shop.cash(), shop.bank()]).toEqual([cash, 5000 - cash]);
      // Read before the removal, because the ids are needed later to check what was recorded as
      // deleted.
      const sides = entries(shop);
      const source = Number(sides[0]?.source);
      expect(sides).toMatchObject([
        { a_id: BANK, price: -cash, source, notes: `{"t":"${label}","r":"TRF-${source}"}` },
        { price: cash, source, notes: `{"t":"${label}","d":"${label}"}` },
      ]);

      // The leg of a document can have the number of a transfer.
      await shop.post(draftOf('sale-invoices', { total: 70 }));
      // Document legs have a `type`, and entries made by hand have none. With the same source on
      // both, only that column keeps the sale's 70 out of the removal.
      shop.db.prepare('UPDATE bank_go SET source = ? WHERE type = 1').run(source);
      await shop.write({ kind: 'removeMoneyTxn', id: Number(sides[side]?.id) });
      expect([shop.cash(), shop.bank()]).toEqual([70, 5000]);
      // Removing one side records both as deleted, lower id first.
      expect(shop.rows('SELECT del_id, type FROM deleted_tavo')).toEqual(
        sides.map(({ id }) => ({ del_id: id, type: 12 })),
      );

      // The leg of the sale is the only entry left. Removing it a second time finds nothing and
      // records nothing, so the deletions are the two sides plus this leg, 3 in all. The sale
      // itself stays.
      const leg = shop.number('SELECT id FROM bank_go');
      await shop.write({ kind: 'removeMoneyTxn', id: leg });
      await shop.write({ kind: 'removeMoneyTxn', id: leg });
      expect([
        shop.cash(),
        shop.number('SELECT count(*) FROM sales'),
        shop.number('SELECT count(*) FROM deleted_tavo'),
      ]).toEqual([0, 1, 3]);
    },
  );

  it.each([
    ['one has no stamp', 'NULL'],
    ['they lie days apart', "'2025-01-01T10:00:00.000Z'"],
  ])('go together from either side when %s', async (_, stamp) => {
    // The lower id is the bank side and the higher one the cash side. The sides are matched by
    // source, opposite amount and different account, so a changed stamp must not part them.
    for (const side of ['min', 'max']) {
      const shop = openTestShop();
      await shop.write({ kind: 'moneyTransfer', bankAccountId: BANK, direction: 'bankToCash', amount: 100 });
      shop.db.exec(`UPDATE bank_go SET timestamp = ${stamp} WHERE a_id = ${BANK}`);
      await shop.write({ kind: 'removeMoneyTxn', id: shop.number(`SELECT ${side}(id) FROM bank_go`) });
      expect([shop.cash(), shop.bank(), entries(shop)]).toEqual([0, 5000, []]);
    }
  });

  it('stay when the other side lies in a closed year', async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'moneyTransfer', bankAccountId: BANK, direction: 'bankToCash', amount: 100 });
    // Only the bank side moves into 2024. The cash side, which is the one being removed, still has
    // today's date, so the refusal has to come from checking both.
    shop.db.exec(`UPDATE bank_go SET timestamp = '2024-12-31T10:00:00.000Z' WHERE a_id = ${BANK}`);
    await shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '31/12/2024' });
    const id = shop.number('SELECT max(id) FROM bank_go');
    await expect(shop.write({ kind: 'removeMoneyTxn', id })).rejects.toThrow(CLOSED);
  });

  it('are not taken for entries that merely share a source', async () => {
    const shop = openTestShop();
    await shop.write(cashEntry);
    await shop.write({ kind: 'postBankTxn', accountId: BANK, amount: 30, direction: 'out', ref: '' });
    // Both entries now have source 1 and no type, but 1000 in and 30 out are not opposite amounts.
    // Removing the cash entry therefore leaves the bank at 5000 - 30 = 4970.
    shop.db.exec('UPDATE bank_go SET source = 1');
    await shop.write({ kind: 'removeMoneyTxn', id: shop.number('SELECT min(id) FROM bank_go') });
    expect([shop.cash(), shop.bank()]).toEqual([0, 4970]);
  });

  it('stay apart when they follow one another within a moment', async () => {
    const shop = openTestShop();
    // Several transfers can fall within one millisecond, and their numbers must still differ.
    // Twenty of them make 2000 in cash and 3000 in the bank, and taking back exactly one gives
    // 1900 and 3100.
    for (let i = 0; i < 20; i++)
      await shop.write({ kind: 'moneyTransfer', bankAccountId: BANK, direction: 'bankToCash', amount: 100 });
    await shop.write({ kind: 'removeMoneyTxn', id: shop.number('SELECT min(id) FROM bank_go') });
    expect([shop.cash(), shop.bank()]).toEqual([1900, 3100]);
  });

  it('finds the other side by an index', async () => {
    const shop = openTestShop();
    const seen: string[] = [];
    // Bound to its executor, because the property is replaced on the next line and the original is
    // then called on its own.
    const query = shop.exec.query.bind(shop.exec);
    shop.exec.query = (sql, params) => (seen.push(sql), query(sql, params));
    await shop.write({ kind: 'moneyTransfer', bankAccountId: BANK, direction: 'bankToCash', amount: 100 });
    await shop.write({ kind: 'removeMoneyTxn', id: shop.number('SELECT max(id) FROM bank_go') });
    // Each placeholder becomes a literal 1, so SQLite can plan the statement without parameters.
    const plans = seen
      .filter((sql) => sql.includes('bank_go'))
      .map((sql) => shop.rows(`EXPLAIN QUERY PLAN ${sql.replaceAll('?', '1')}`));
    // SQLite says SCAN when it walks through a whole table or index, and SEARCH when it goes
    // straight to the rows.
    expect(plans.flat().map(({ detail }) => detail)).not.toContainEqual(expect.stringMatching(/^SCAN bank_go/));
  });
});

describe('deposits', () => {
  // The last three rows move nothing: a bank payment without an account, a cheque, and an amount
  // of zero. The deposit is stored all the same.
  it.each([
    { form: { amount: 250, paymentMethod: 'cash' }, cash: 250, bank: 0 },
    { form: { amount: 250, paymentMethod: 'bank', bankAccountId: BANK }, cash: 0, bank: 250 },
    { form: { amount: 250, paymentMethod: 'bank' }, cash: 0, bank: 0 },
    { form: { amount: 250, paymentMethod: 'cheque', chequeNo: 'C1' }, cash: 0, bank: 0 },
    { form: { amount: 0, paymentMethod: 'cash' }, cash: 0, bank: 0 },
  ] as const)('$form moves $cash cash and $bank in the bank, and back on deletion', async ({ form, cash, bank }) => {
    const shop = openTestShop();
    await shop.write({ kind: 'createDeposit', form: { date: '05/03/2025', companyId: CUSTOMER, ...form } });
    const [deposit] = shop.rows('SELECT * FROM deposits');
    expect(deposit).toMatchObject({
      date: '2025-03-05',
      company_id: CUSTOMER,
      amount: form.amount,
      type: 0,
      created_by: USER,
      cvv: null,
    });
    expect([shop.cash(), shop.bank() - 5000]).toEqual([cash, bank]);

    await shop.write({ kind: 'deleteDeposit', id: Number(deposit?.id) });
    // Entries and deposits are spread into the list, so the two zeros also prove that neither
    // table has a row left.
    expect([shop.cash(), shop.bank() - 5000, ...entries(shop), ...shop.rows('SELECT * FROM deposits')]).toEqual([0, 0]);
  });

  it('keep of a card what tells it apart, and no more', async () => {
    const shop = openTestShop();
    const card = { ccNo: '4242 4242 4242 1234', ccHolder: 'A Khan', ccMonth: '01', ccYear: '29', ccType: 'Visa' };
    await shop.write({ kind: 'createDeposit', form: { date: '', companyId: CUSTOMER, amount: 5, ...card } });
    expect(shop.rows('SELECT cc_no, cc_holder, cc_month, cc_year, cc_type, cvv FROM deposits')).toEqual([
      { cc_no: '1234', cc_holder: 'A Khan', cc_month: '01', cc_year: '29', cc_type: 'Visa', cvv: null },
    ]);
  });

  it('take no note that would count as their shares in bills, and change those when they are deleted', async () => {
    const shop = openTestShop();
    const { pk } = await shop.post(draftOf('purchase-bills', { paymentMethod: 'credit', balance: 1000 }));
    const deposit = (note: string) =>
      shop.write({ kind: 'createDeposit', form: { date: '', companyId: CUSTOMER, amount: 5, note } });
    // The note has the form in which a payment keeps its shares in bills. Deleting such a deposit
    // would change the bill by an amount that nobody paid. JSON without shares, as in the next
    // note, is let through.
    await expect(deposit(JSON.stringify({ alloc: [{ id: pk, amt: -1000 }] }))).rejects.toThrow('can’t be read');
    await deposit('{"by": "hand"}');
  });

  it('give back what they had paid of bills', async () => {
    const shop = openTestShop();
    await shop.post(draftOf('purchase-bills', { paymentMethod: 'credit', balance: 1000 }));
    // Payments to a party lie in `deposits` too, so the key of the payment serves for
    // `deleteDeposit`. The 600 must come off the bill again, which leaves it due with nothing
    // paid.
    const payment = await shop.post(draftOf('payment-out', { total: 600 }));
    await shop.write({ kind: 'deleteDeposit', id: payment.pk });
    expect(shop.rows('SELECT paid, payment_status FROM purchases')).toEqual([{ paid: 0, payment_status: 'due' }]);
  });
});
