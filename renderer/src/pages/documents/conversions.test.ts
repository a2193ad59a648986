/*
 * Converts documents in a test database and checks what is left in the books, the stock and the
 * money. `openShop` gives each test a shop of its own with freshly loaded modules, `store` writes
 * the source document, and `convert` turns it into another. Some tests write a draft with
 * `converts` straight to the shop instead, to see what is refused there whatever the page does. A
 * failed conversion shows as a false result and a toast, so the toasts are collected as well.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { startTestHost } from '#data/books/testHost';
import type { ToastMessage } from '#kit/toasts/notify';
import { BANK, CUSTOMER, DOZEN, EGGS, PIECE, SOAP, SUPPLIER, openTestShop } from '#shared/erp/write/testShop';
import type { NonLedgerDocKey, NonLedgerDraft } from '#shared/records/documents';
import { todayStr } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { itemEditOf } from '#shared/rules/itemEdits';
import type { Conversion } from './conversions';

type Target = Conversion['target'];

/**
 * `vi.mock` is moved above the imports, so what its factory uses must be hoisted too. The object
 * is changed in place: a test flips the toggle, and the mocked settings read it at the next call.
 */
const toggles = vi.hoisted(() => ({ txn_negative_stock: false }));
vi.mock('#data/settings/settingsStore', () => ({
  getSettings: () => ({ toggles, docNumberFormats: {}, sync: {} }),
  sellsWithoutStock: () => toggles.txn_negative_stock,
}));
afterEach(() => {
  globalThis.api = undefined;
  toggles.txn_negative_stock = false;
});

/**
 * The sums hold together: 5 × 200 = 1000, less 100 is 900, 10% tax on that is 90, and the total is
 * 990. Whoever changes one number must change the others, and the 990 that tests expect to be
 * open.
 */
const CONTENT = {
  date: '10/03/2025',
  items: [{ itemId: SOAP, qty: 5, unitId: PIECE, price: 200 }],
  subtotal: 1000,
  discount: 100,
  tax: 90,
  taxRate: 10,
  total: 990,
  note: 'By Friday',
};

async function openShop() {
  const shop = openTestShop();
  const host = startTestHost(() => shop.db);
  // The books ask for nothing else of the host.
  globalThis.api = { erp: host.erp } as unknown as HostApi;
  // The books keep their state in modules, so these are dropped and loaded anew for each test.
  // `conversions` and `notify` must be imported after the reset as well, to share one copy of the
  // books and of the toasts.
  vi.resetModules();
  const books = await import('#data/books');
  const conversions = await import('./conversions');
  const toasts: ToastMessage[] = [];
  (await import('#kit/toasts/notify')).overhearToasts((toast) => toasts.push(toast));
  await books.ensureHistory();

  async function store(docKey: NonLedgerDocKey, fields: Partial<NonLedgerDraft> = {}) {
    const { isSale } = DOC_KINDS[docKey];
    const partyId = isSale ? CUSTOMER : SUPPLIER;
    await books.postNonLedgerDocAction({ ...CONTENT, docKey, ref: 'SRC-1', partyId, ...fields });
    return books.getNonLedgerDocs(docKey)[0]!;
  }
  return { shop, books, toasts, store, ...conversions };
}

it('finds what an offer sells more of than there is, if the shop minds', async () => {
  const { store, shortItemsOf } = await openShop();
  const line = { itemId: SOAP, qty: 60, unitId: PIECE, price: 10 };
  // Each soap line of 60 fits in the 100 on the shelf, and only both together, 120, exceed it.
  // Soap must still be named once. A proforma moves no goods, so it is short of nothing.
  const items = [line, line, { ...line, itemId: EGGS, qty: 120 }];
  const source = await store('estimate', { items, subtotal: 2400, total: 2400, discount: 0, tax: 0 });
  const [sale, offer] = [{ source, target: 'sale-invoices' } as const, { source, target: 'proforma' } as const];
  expect([sale, offer].map((one) => shortItemsOf(one).map(({ name }) => name))).toEqual([['Soap', 'Eggs'], []]);
  toggles.txn_negative_stock = true;
  expect(shortItemsOf(sale)).toEqual([]);
});

it.each([
  { from: 'sale-order', target: 'sale-invoices', ref: 'INV-1', partyId: CUSTOMER, stock: 95 },
  { from: 'estimate', target: 'sale-invoices', ref: 'INV-1', partyId: CUSTOMER, stock: 95 },
  { from: 'purchase-order', target: 'purchase-bills', ref: 'BILL-1', partyId: SUPPLIER, stock: 105 },
] as const)(
  'posts a $from once, unpaid, however often it is asked to',
  async ({ from, target, ref, partyId, stock }) => {
    const { shop, books, toasts, store, convert, conversionsOf } = await openShop();
    const source = await store(from);
    // Both calls start before either has finished, as with a double click. One toast and one stock
    // movement of 5 show that one of them did nothing. The third call, made afterwards, gets
    // false.
    await Promise.all([convert({ source, target }), convert({ source, target })]);
    expect(toasts).toEqual([{ title: `Converted to ${DOC_KINDS[target].txnTitle}`, body: `SRC-1 → ${ref}` }]);
    expect(await convert({ source, target })).toBe(false);

    expect(books.SAMPLE_TXNS).toMatchObject([{ ...CONTENT, docKey: target, ref, partyId, open: 990 }]);
    expect([shop.stock(SOAP), shop.cash()]).toEqual([stock, 0]);
    expect(books.getNonLedgerDocs(from)).toMatchObject([{ ...CONTENT, partyId, status: 'Completed' }]);
    expect(books.getNonLedgerDocs(from).flatMap(conversionsOf)).toEqual([]);
  },
);

// Each lie departs from the order in one respect while the rest stays as ordered. The eggs cost
// the same as the soap, and 1000 − 900 + 90 does make 190, so neither shows without a comparison
// with the order.
it.each([
  { what: 'goods', lie: { items: [{ itemId: EGGS, qty: 5, unitId: PIECE, price: 200 }] } },
  { what: 'sums', lie: { discount: 900, total: 190 } },
  { what: 'charges', lie: { items: CONTENT.items.map((line) => ({ ...line, discountPct: 5, discountAmt: 1e9 })) } },
  { what: 'day', lie: { date: '10/03/2019' } },
])('makes no invoice of an order for other $what than it says', async ({ lie }) => {
  const { shop, store } = await openShop();
  const { __src: converts, partyId } = await store('sale-order');
  const paid = { docKey: 'sale-invoices', type: '', ref: 'INV-1', paymentMethod: 'cash' } as const;
  const draft = { ...CONTENT, ...paid, partyId };
  await expect(shop.write({ kind: 'postLedgerTxn', draft: { ...draft, ...lie }, converts })).rejects.toThrow('changed');
  // The honest draft goes through afterwards, so it was the lie that was refused, and the refusal
  // left the order open.
  await shop.write({ kind: 'postLedgerTxn', draft, converts });
});

it('names on the invoice the batch that goes out, with its date, of which an estimate knows nothing', async () => {
  const { books, store, convert } = await openShop();
  const labels = { expiryDate: '2027-06-30', batches: [{ batchNo: 'B1', qty: 5 }] };
  await books.updateItemAction(itemEditOf(books.getItemById(SOAP)!, labels));
  await convert({ source: await store('estimate'), target: 'sale-invoices' });
  expect(books.SAMPLE_TXNS[0]?.items).toMatchObject([{ qty: 5, batchNo: 'B1', expDate: '2027-06-30' }]);
});

it('opens an order again when its invoice is deleted, but not when that is corrected', async () => {
  const { books, store, convert, conversionsOf } = await openShop();
  await convert({ source: await store('sale-order'), target: 'sale-invoices' });
  const [made] = books.SAMPLE_TXNS;
  await books.postLedgerTxnAction({ ...made!, note: 'Corrected' }, { source: made!.__src });
  expect(books.getNonLedgerDocs('sale-order')).toMatchObject([{ status: 'Completed' }]);
  await books.removeLedgerTxnAction(books.SAMPLE_TXNS[0]!.__src);
  const orders = books.getNonLedgerDocs('sale-order');
  expect(orders).toMatchObject([{ status: 'Open' }]);
  expect(orders.flatMap(conversionsOf)).toHaveLength(2);
});

it('opens an order again when its proforma is deleted', async () => {
  const { books, store, convert } = await openShop();
  await convert({ source: await store('sale-order'), target: 'proforma' });
  expect(books.getNonLedgerDocs('sale-order')).toMatchObject([{ status: 'Completed' }]);
  await books.removeNonLedgerDocAction(books.getNonLedgerDocs('proforma')[0]!.__src);
  expect(books.getNonLedgerDocs('sale-order')).toMatchObject([{ status: 'Open' }]);
});

it('dates an invoice today if the year of its order is closed', async () => {
  const { books, store, convert } = await openShop();
  const source = await store('sale-order');
  // The order is dated 10 March 2025, inside the year being closed, so the invoice can't take over
  // that date.
  await books.closeFiscalYearAction('01/01/2025', '31/12/2025');
  await convert({ source, target: 'sale-invoices' });
  expect(books.SAMPLE_TXNS).toMatchObject([{ date: todayStr() }]);
});

it.each<[NonLedgerDocKey, Target[], stock: number]>([
  ['estimate', ['sale-invoices'], 88],
  ['sale-order', ['proforma', 'sale-invoices'], 88],
  ['proforma', ['sale-invoices'], 88],
  ['purchase-order', ['purchase-bills'], 112],
])('counts the packs of %s by what they held when it was written, through %s', async (docKey, targets, stock) => {
  const { shop, books, store, convert } = await openShop();
  const setPack = (pack: number) =>
    shop.db.exec(`UPDATE products SET conversion_rate = 1.0 / ${pack} WHERE id = ${EGGS}`);
  // The rate is the inverse of the pack, so 0.25 stands for 4 eggs. Two packs are written at 4,
  // then the item is changed to 10, and the document is edited to three packs. The result must be
  // 3 × 4 = 12, not 30: stock goes from 100 to 88, or to 112 for a purchase.
  setPack(4);
  const line = { itemId: EGGS, qty: 2, unitId: DOZEN, price: 330 };
  const { ref, partyId, __src } = await store(docKey, { items: [line] });
  setPack(10);
  // The customer takes one more.
  const items = [{ ...line, qty: 3, storedLine: 0 }];
  await books.postNonLedgerDocAction({ ...CONTENT, docKey, ref, partyId, items }, { source: __src });
  let [source] = books.getNonLedgerDocs(docKey);
  // A sale order goes by way of a proforma, so each step takes the newest proforma as the next
  // source. After the last target none is left, and the value isn't used.
  for (const target of targets) {
    await convert({ source: source!, target });
    [source] = books.getNonLedgerDocs('proforma');
  }
  expect(books.SAMPLE_TXNS).toMatchObject([{ items: [{ ...line, qty: 3, baseQty: 12 }] }]);
  expect(shop.stock(EGGS)).toBe(stock);
});

it('sells two cartons as two once the item is counted in cartons', async () => {
  const { shop, store, convert } = await openShop();
  const source = await store('estimate', { items: [{ itemId: EGGS, qty: 2, unitId: DOZEN, price: 330 }] });
  // The dozen becomes the item's own unit and the second unit goes. The 2 on the estimate then
  // mean two of that unit, so 100 falls to 98.
  shop.db.exec(`UPDATE products SET unit = ${DOZEN}, secondary_unit_id = NULL WHERE id = ${EGGS}`);
  await convert({ source, target: 'sale-invoices' });
  expect(shop.stock(EGGS)).toBe(98);
});

it('gives two documents that are converted at once a number each', async () => {
  const { books, store, convert } = await openShop();
  const sources = [await store('estimate'), await store('sale-order', { ref: 'SRC-2' })];
  await Promise.all(sources.map((source) => convert({ source, target: 'proforma' })));
  expect(books.getNonLedgerDocs('proforma')).toMatchObject([
    { ...CONTENT, ref: 'PF-2', balance: 990 },
    { ...CONTENT, ref: 'PF-1', balance: 990 },
  ]);
});

it('gives no proforma the number of one that a customer has, though it became a sale or was deleted', async () => {
  const { books, store, convert } = await openShop();
  const proformaOf = async (ref: string) => {
    await convert({ source: await store('estimate', { ref }), target: 'proforma' });
    return books.getNonLedgerDocs('proforma')[0]!;
  };
  // PF-1 leaves by becoming a sale and PF-2 by being deleted, so the list is empty before the
  // third is made. Counting just the proformas still listed would start at PF-1 again.
  const [first, second] = [await proformaOf('A'), await proformaOf('B')];
  await convert({ source: first, target: 'sale-invoices' });
  await books.removeNonLedgerDocAction(second.__src);
  expect(books.getNonLedgerDocs('proforma')).toEqual([]);
  expect((await proformaOf('C')).ref).toBe('PF-3');
});

it('brings what was paid by bank on a proforma to the account that it asks for', async () => {
  const { shop, books, store, convert, questionsOf } = await openShop();
  const source = await store('proforma', { balance: 590, paymentMethod: 'bank', bankAccountId: BANK });
  expect(questionsOf(source)).toEqual({ partyId: false, bankAccountId: true });
  // With 590 of 990 open, 400 was paid and needs an account. With 990 open nothing was paid, and
  // the payment method alone raises no question.
  expect(questionsOf({ ...source, balance: 990 }).bankAccountId).toBe(false);

  await convert({ source, target: 'sale-invoices' }, { bankAccountId: BANK });
  expect(books.SAMPLE_TXNS).toMatchObject([{ open: 590, paymentMethod: 'bank', bankAccountId: BANK }]);
  expect(books.getNonLedgerDocs('proforma')).toEqual([]);
  expect(shop.bank()).toBe(5400);
});

it('names an item that was deleted, and converts nothing', async () => {
  const { shop, books, toasts, store, convert, questionsOf } = await openShop();
  const source = await store('estimate');
  await books.deleteItemAction(SOAP);
  await books.deletePartyAction(CUSTOMER);
  // The party is gone too, but isn't asked for: while an item is missing, no choice of party could
  // make the conversion work.
  expect(questionsOf(source).partyId).toBe(false);
  expect(await convert({ source, target: 'sale-invoices' })).toBe(false);
  expect([toasts.at(-1)?.body, shop.number('SELECT count(*) FROM sales')]).toEqual([
    'Soap has been deleted. Open SRC-1, choose another item or take the row off, then convert it.',
    0,
  ]);
});

it('asks who owes what is made of an order whose party was deleted, or that never had one', async () => {
  const { books, store, convert, questionsOf } = await openShop();
  const source = await store('sale-order');
  await books.deletePartyAction(CUSTOMER);
  expect(questionsOf(source).partyId).toBe(true);
  // Somebody must be named while money is owed, but not once the balance is 0.
  const nobodys = { ...source, partyId: 0 };
  expect([nobodys, { ...nobodys, balance: 0 }].map((one) => questionsOf(one).partyId)).toEqual([true, false]);
  expect(await convert({ source, target: 'sale-invoices' })).toBe(false);
  expect(books.getNonLedgerDocs('sale-order')).toMatchObject([{ status: 'Open' }]);

  expect(await convert({ source, target: 'sale-invoices' }, { partyId: SUPPLIER })).toBe(true);
  expect(books.getPartyById(SUPPLIER)?.balance).toBe(990);
});

// Where it isn't allowed the sale is still made, but the stock stops at 0. A refusal would have
// left 100.
it.each([
  [true, -20],
  [false, 0],
])('with negative stock allowed: %s, selling 120 of 100 leaves %i', async (isAllowed, left) => {
  toggles.txn_negative_stock = isAllowed;
  const { shop, store, convert } = await openShop();
  const source = await store('estimate', { items: [{ itemId: SOAP, qty: 120, unitId: PIECE, price: 1 }] });
  await convert({ source, target: 'sale-invoices' });
  expect(shop.stock(SOAP)).toBe(left);
});

it.each<[NonLedgerDocKey, Target]>([
  ['estimate', 'sale-invoices'],
  ['sale-order', 'proforma'],
  ['purchase-order', 'purchase-bills'],
  ['proforma', 'sale-invoices'],
])('makes nothing of %s if it can’t be closed, or if another window was faster', async (docKey, target) => {
  const { shop, toasts, store, convert } = await openShop();
  const source = await store(docKey);
  // SRC-1 is left out because a proforma is itself kept in `sales`, and would be counted as
  // something made from it.
  const made = () =>
    shop.rows(
      "SELECT reference_no FROM sales WHERE reference_no <> 'SRC-1' UNION ALL SELECT reference_no FROM purchases",
    );
  // The source is closed by an update of `quotes`, or for a proforma by its removal from `sales`.
  // With both blocked the new document must vanish too, so making and closing stand or fall
  // together.
  shop.db.exec(`
    CREATE TRIGGER no_change BEFORE UPDATE ON quotes BEGIN SELECT raise(ABORT, 'No.'); END;
    CREATE TRIGGER no_removal BEFORE DELETE ON sales BEGIN SELECT raise(ABORT, 'No.'); END`);
  expect(await convert({ source, target })).toBe(false);
  expect([toasts.at(-1)?.body, made()]).toEqual(['No.', []]);

  shop.db.exec('DROP TRIGGER no_change; DROP TRIGGER no_removal');
  const draft = { ...CONTENT, ref: 'NEW-1', partyId: source.partyId };
  const payment = { paymentMethod: 'credit', balance: 990 } as const;
  // This window hasn't heard of it yet.
  await shop.write(
    target === 'proforma'
      ? { kind: 'postNonLedgerDoc', draft: { ...draft, docKey: target }, converts: source.__src }
      : { kind: 'postLedgerTxn', draft: { ...draft, ...payment, docKey: target, type: '' }, converts: source.__src },
  );
  // `source` is still the copy from before the other write, so the conversion has to be refused by
  // what is stored, not by what this window knows. NEW-1 stays the one document made.
  expect(await convert({ source, target })).toBe(false);
  expect(toasts.at(-1)?.body).toMatch(/^This document has been converted, changed or deleted in the meantime/);
  expect(made()).toEqual([{ reference_no: 'NEW-1' }]);
});

it('makes no return of an estimate, which would put goods on the shelf that nobody has brought', async () => {
  const { shop, store } = await openShop();
  const { partyId, __src: converts } = await store('estimate');
  const paid = { paymentMethod: 'credit', balance: 990 } as const;
  const draft = { ...CONTENT, ...paid, ref: 'SR-1', partyId, docKey: 'sale-return', type: '' } as const;
  await expect(shop.write({ kind: 'postLedgerTxn', draft, converts })).rejects.toThrow('nothing was saved');
  expect(shop.stock(SOAP)).toBe(100);
});

it('books what was received with a proforma, whatever the page says that converts it', async () => {
  const { shop, store } = await openShop();
  const { partyId, __src: converts } = await store('proforma', { balance: 490, paymentMethod: 'cash' });
  const draft = { ...CONTENT, ref: 'INV-9', partyId, docKey: 'sale-invoices', type: '' } as const;
  const sell = (balance: number, paymentMethod: 'cash' | 'credit') =>
    shop.write({ kind: 'postLedgerTxn', draft: { ...draft, balance, paymentMethod }, converts });
  // Of the 990, 500 was received with the proforma. Calling the whole sum unpaid is refused.
  // Naming the 490 that is open goes through, which also shows that the proforma outlived the
  // refusal.
  await expect(sell(990, 'credit')).rejects.toThrow('nothing was saved');
  await sell(490, 'cash');
});
