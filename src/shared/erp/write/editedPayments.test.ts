/*
 * Checks that editing a stored document moves only the money that the edit itself adds or takes
 * away. Each test opens its own shop, posts a document, may then change what became of its
 * payment, and saves the document again through saveAgain as an edit. The first group crosses the
 * ledger kinds with the entries of WAYS and expects the money to stay the same. The later tables
 * cover lowering the paid sum, and which day an entry belongs to.
 */
import { describe, expect, it } from 'vitest';
import { LEDGER_DOC_KEYS, type LedgerDocKey, type LedgerDraft, type LedgerSource } from '../../records/documents';
import { isPayment } from '../../rules/documentKinds';
import { goesThroughBank } from '../../rules/paymentMethods';
import { hydrateAll } from '../read/testSnapshot';
import { BANK, draftOf, openTestShop, type TestShop } from './testShop';

/** What the editor saves of the only stored document of a kind, when nothing or only the given fields are changed. */
async function saveAgain(shop: TestShop, docKey: LedgerDocKey, changes: Partial<LedgerDraft> = {}) {
  const stored = (await hydrateAll(shop.exec)).ledger.find((one) => one.docKey === docKey);
  if (!stored) throw new Error(`There is no ${docKey}`);
  // The source is split off and handed to post separately, which makes this save an edit and not a
  // second document.
  const { __src: source, ...draft } = stored;
  // The balance is worked out so that the paid sum stays: with 600 paid of 1000, a new total of
  // 1200 gives a balance of 600. The changes are spread last, so a balance given there wins.
  await shop.post(
    {
      ...draft,
      bankAccountId: goesThroughBank(stored.paymentMethod) ? stored.bankAccountId : undefined,
      balance: (changes.total ?? stored.total) - stored.paid,
      ...changes,
    },
    source,
  );
}

/**
 * Row ids of entries and payments are used for sorting but not returned, because an edit may store
 * the same money in new rows. Timestamps of entries are returned, so an entry that slips to
 * another day counts as a difference.
 */
const money = async (shop: TestShop) => ({
  accounts: shop.rows('SELECT a_id, a_balance FROM accounts ORDER BY a_id'),
  entries: shop.rows('SELECT a_id, price, notes, timestamp, type FROM bank_go ORDER BY id'),
  payments: shop.rows('SELECT paid_by, amount, cheque_no, note, cc_no FROM payments ORDER BY id'),
  deposits: shop.rows('SELECT paid_by, amount, note FROM deposits'),
  documents: (await hydrateAll(shop.exec)).ledger.map(({ paid }) => paid),
});

const onBank = { paymentMethod: 'bank', bankAccountId: BANK } as const;
const byCheque = { paymentMethod: 'cheque' } as const;
const settle = async (shop: TestShop, result: 'cleared' | 'bounced') => {
  const id = shop.number('SELECT max(id) FROM payments');
  // Some kinds may have no row in payments; then there is no cheque to settle, and the step does
  // nothing.
  if (id > 0) await shop.write({ kind: 'settleCheque', id, result, destination: 'bank', bankAccountId: BANK });
};
/**
 * Runs SQL straight on the database, past the shop's own writes, to set up states that those would
 * not produce here.
 */
const store = (sql: string) => (shop: TestShop) => void shop.db.exec(sql);
/** As another device stores it, which knows more ways to pay. */
const paidBy = (word: string) =>
  store(`UPDATE payments SET paid_by = '${word}', cc_no = '4711'; UPDATE deposits SET paid_by = '${word}';
    UPDATE sales SET paymentmethod = '${word}'`);

/** How a document was paid, and what became of that payment since. */
const WAYS: readonly [string, Partial<LedgerDraft>, ((shop: TestShop, source: LedgerSource) => unknown)?][] = [
  ['cash', {}],
  ['cash, in part', { balance: 400 }],
  ['nothing yet', { paymentMethod: 'credit', balance: 1000 }],
  ['a bank account', onBank],
  ['a bank account, nothing yet', { ...onBank, balance: 1000 }],
  ['an open cheque', byCheque],
  ['a cleared cheque', byCheque, (shop) => settle(shop, 'cleared')],
  ['a bounced cheque', byCheque, (shop) => settle(shop, 'bounced')],
  [
    'a deleted cheque',
    byCheque,
    async (shop) => {
      const id = shop.number('SELECT max(id) FROM payments');
      if (id > 0) await shop.write({ kind: 'removeCheque', id });
    },
  ],
  ['a card, which is unknown here', onBank, paidBy('card')],
  ['“Cash”, which is unknown here', {}, paidBy('Cash')],
  [
    'an entry that was deleted',
    {},
    (shop) => shop.write({ kind: 'removeMoneyTxn', id: shop.number('SELECT id FROM bank_go') }),
  ],
  ['an account that was deleted', onBank, (shop) => shop.write({ kind: 'deleteBankAccount', id: BANK })],
  ['an account that is missing', onBank, store(`DELETE FROM accounts WHERE a_id = ${BANK}`)],
  [
    'cash and an open cheque',
    {},
    store(`UPDATE payments SET amount = 600; UPDATE bank_go SET price = price * 0.6;
      UPDATE accounts SET a_balance = a_balance * 0.6 WHERE a_type = 'cash';
      INSERT INTO payments (sale_id, purchase_id, reference_no, paid_by, cheque_no, amount, created_by, type, note)
        SELECT sale_id, purchase_id, reference_no, 'cheque', '000123', 400, created_by, type, 'status:open' FROM payments`),
  ],
];

describe.each(LEDGER_DOC_KEYS)('%s', (docKey) => {
  it.each(WAYS)(
    'moves no money when it is saved untouched or its total is corrected, paid by %s',
    async (_way, fields, since) => {
      const shop = openTestShop();
      // Spread after the fields of the way, this removes their balance, so a payment is posted
      // without an open part even for “cash, in part”.
      const inPart = isPayment(docKey) ? { balance: undefined } : {};
      const source = await shop.post(draftOf(docKey, { ...fields, ...inPart }));
      await since?.(shop, source);
      // Taken after the follow-up step, so a cleared or bounced cheque is part of what must stay.
      const before = await money(shop);
      // The saves build on each other in one shop: 1200 corrects the document that was just
      // lowered to 700. With 1000 paid, the balances are 0, 0, -300 and 200, so the paid sum never
      // changes. The total of a payment is its money, so it is only saved unchanged.
      for (const total of isPayment(docKey) ? [1000, 1000] : [1000, 1000, 700, 1200]) {
        await saveAgain(shop, docKey, { total });
        expect(await money(shop)).toEqual(before);
      }
    },
  );
});

/** A document of 1000 from which rows for 300 are taken off, with the money for them given back, and put back. */
it.each<[LedgerDocKey, string, { cash?: number; bank?: number; payments: string[] }, open: number]>([
  ['sale-invoices', 'cash', { cash: 700, payments: ['cash 700'] }, 300],
  ['sale-invoices', 'a card, which is unknown here', { bank: 700, payments: ['card 700'] }, 300],
  ['sale-invoices', 'a cleared cheque', { bank: 1000, payments: ['cheque 1000 status:cleared'] }, 0],
  ['sale-invoices', 'a bounced cheque', { payments: ['cheque 1000 status:bounced'] }, 0],
  ['purchase-bills', 'a cleared cheque', { bank: -1000, payments: ['cheque 1000 status:cleared'] }, 0],
  ['purchase-return', 'a cleared cheque', { bank: 1000, payments: ['cheque 1000 status:cleared'] }, 0],
  ['sale-invoices', 'cash and an open cheque', { cash: 300, payments: ['cash 300', 'cheque 400 status:open'] }, 300],
  ['sale-invoices', 'an entry that was deleted', { payments: ['cash 700'] }, 300],
])('%s paid by %s, when it gets smaller, leave %o', async (docKey, name, left, open) => {
  // The names in the table must match those in WAYS word for word, or neither fields nor follow-up
  // step are found.
  const [, fields, since] = WAYS.find(([way]) => way === name) ?? [];
  const shop = openTestShop();
  const source = await shop.post(draftOf(docKey, fields));
  await since?.(shop, source);
  // The first save lowers the paid sum by 300. The second restores only the total, so the balance
  // becomes what is then missing and no money moves. With cash 600 and an open cheque of 400, the
  // cut takes cash to 300 and spares the cheque; 700 stays paid and 300 is open.
  for (const corrected of [{ total: 700, balance: 0 }, { total: 1000 }]) {
    await saveAgain(shop, docKey, corrected);
    const payments = shop.rows("SELECT concat_ws(' ', paid_by, CAST(amount AS INTEGER), note) AS text FROM payments");
    // The bank account holds 5000 before the document, so 0 means untouched. Spreading the
    // expected values over zeros lets a row name only the places where money is left.
    expect({ cash: shop.cash(), bank: shop.bank() - 5000, payments: payments.map(({ text }) => text) }).toEqual({
      cash: 0,
      bank: 0,
      ...left,
    });
    // The list must hold exactly one document, so this also fails if the replaced one is still
    // there.
    expect((await hydrateAll(shop.exec)).ledger).toMatchObject([{ total: corrected.total, paid: 1000 - open }]);
  }
});

it.each<[LedgerDocKey, Partial<LedgerDraft>, string[]]>([
  ['sale-invoices', { balance: 0 }, ['cash 400 before', 'cash 600 today']],
  ['purchase-bills', { balance: 0 }, ['cash -400 before', 'cash -600 today']],
  ['sale-invoices', { balance: 0, ...onBank }, ['cash 400 before', 'bank 600 today']],
  ['sale-invoices', { ...onBank }, ['bank 400 before']],
  ['payment-in', { total: 1500 }, ['cash 1500 before']],
])(
  '%s with %j has what is new in the money of today, and what is corrected in that of its day',
  async (docKey, changes, entries) => {
    const shop = openTestShop();
    // Leaves 400 paid of 1000, so a balance of 0 later adds 600. A payment is posted whole
    // instead, and its correction to 1500 has to change the one entry it has.
    await shop.post(draftOf(docKey, isPayment(docKey) ? {} : { balance: 600 }));
    // Puts the existing entry on a past day. The query below reads that year as “before” and any
    // other as “today”, which shows whether an entry kept its time.
    shop.db.exec("UPDATE bank_go SET timestamp = '2025-01-02T09:00:00.000Z'");
    await saveAgain(shop, docKey, changes);
    const stored =
      shop.rows(`SELECT concat_ws(' ', a_type, CAST(price AS INTEGER), iif(timestamp LIKE '2025%', 'before', 'today')) AS text
    FROM bank_go JOIN accounts USING (a_id) ORDER BY bank_go.id`);
    // Entries come in the order they were stored: the kept payment first, the added one after it.
    // Changing only the way to pay leaves 400 paid, so a single bank entry on the old day is
    // expected.
    expect(stored.map(({ text }) => text)).toEqual(entries);
  },
);
