/*
 * Stores bills in test books, then opens a return in an editor and checks that the prices, tax and
 * total it offers come from what was charged on those bills, not from the item's current prices.
 * Bills are written through the books directly, except where a test saves one in the editor to
 * follow it from entry to return. The books and the editor are shared variables: the books are
 * opened anew before each test, and a test that needs several editors replaces the one it holds.
 * Later tests also reopen stored returns and cover refunds and numbering.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { txnsByKind } from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { getSettings, resetSettings, setSettings } from '#data/settings/settingsStore';
import { CUSTOMER, PIECE, SOAP, SUPPLIER, TEA, draftOf } from '#shared/erp/write/testShop';
import type { LedgerDocKey, LedgerDraft, LedgerLine } from '#shared/records/documents';
import { figuresOf } from '#shared/printing/figures';
import { txnToDoc } from '#shared/printing/toPrintDoc';
import { itemEditOf } from '#shared/rules/itemEdits';
import { BOX_UNIT_ID } from '../../bill/itemUnits';
import { receiptOf } from '../../bill/receipt';
import { openEditor, type TestEditor } from './testEditor';

vi.mock('#kit/toasts/notify', () => ({ notify() {} }));

let books: Awaited<ReturnType<typeof openTestBooks>>;
let editor: TestEditor | undefined;
// Settings go back first, so the tax and discount switches that one test sets don't reach the
// next. A reset that fails is let pass.
beforeEach(async () => {
  await resetSettings().catch(() => undefined);
  // The soap gets a different price for each way to sell it: 100 for one, 90 from 10 pieces on,
  // 1100 for a box of 12, and a cost of 80. A return that took one of these instead of the price
  // paid would show it in the row.
  books = await openTestBooks(({ db }) =>
    db.exec(`UPDATE products SET price = 100, cost = 80, pack_quantity = 12, pack_sale_price = 1100,
      is_wholesale_enabled = 1, wholesale_price = 90, min_wholesale_qty = 10 WHERE id = ${SOAP}`),
  );
});

const soap = (qty: number, price: number, more: Partial<LedgerLine> = {}): LedgerLine => ({
  itemId: SOAP,
  unitId: PIECE,
  qty,
  price,
  ...more,
});
/**
 * Quantity and price are kept per piece, 12 at about 91.67, while soldQty and soldUnit tell that
 * it was one box at 1100.
 */
const BOX_OF_SOAP = soap(12, 1100 / 12, { soldQty: 1, soldUnit: 'Box' });
/**
 * The explicit 0 percent marks the tea as not discounted. Beside 5 soaps at 20 percent off, the
 * bill's 100 is all the soap's, so a soap comes back at 80. Spread over the whole 520, it would
 * come back at about 80.77.
 */
const TEA_AT_FULL_PRICE = { itemId: TEA, unitId: 0, qty: 1, price: 20, discountPct: 0 };

// The quantity that comes back must not choose the price: 1 of 12 stays at the wholesale 90, and
// 12 of 20 stay at 95 though 12 would reach the wholesale quantity. Free pieces don't lower it
// either: 950 for 12 would be about 79.17, but 95 is expected. A discount on the bill does: 350
// less 35 is 315, or 63 for each of 5.
it.each<[bought: string, docKey: LedgerDocKey, items: LedgerLine[], discount: number, qty: string, row: string]>([
  ['5 less 10 % of the bill', 'sale-invoices', [soap(5, 100)], 50, '1', '1 Piece Soap 90'],
  [
    '5 less 20 % of its own',
    'sale-invoices',
    [TEA_AT_FULL_PRICE, soap(5, 100, { discountPct: 20 })],
    100,
    '1',
    '1 Piece Soap 80',
  ],
  ['12 at the wholesale price', 'sale-invoices', [soap(12, 90)], 0, '1', '1 Piece Soap 90'],
  ['single ones, of which many come back', 'sale-invoices', [soap(20, 95)], 0, '12', '12 Piece Soap 95'],
  ['a box, of which one comes back', 'sale-invoices', [BOX_OF_SOAP], 0, '1', '1 Piece Soap 91.667'],
  ['tablets at 1.455, not 1.46', 'sale-invoices', [soap(1000, 1.455)], 0, '1000', '1000 Piece Soap 1.455'],
  ['ten, where two more came free', 'sale-invoices', [soap(2, 0), soap(10, 95)], 0, '1', '1 Piece Soap 95'],
  ['5 from a supplier, less 10 %', 'purchase-bills', [soap(5, 70)], 35, '1', '1 Piece Soap 63'],
])('gives back what was paid for %s', async (_, docKey, items, discount, qty, row) => {
  const total = items.reduce((sum, line) => sum + line.qty * line.price, 0) - discount;
  const draft = draftOf(docKey, { partyId: CUSTOMER, items, discount, total });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft });
  editor = openEditor(docKey === 'sale-invoices' ? 'sale-return' : 'purchase-return');
  editor.enter(SOAP, { qty });
  // The party is picked after the item, so a row that is already there has to end up with the
  // price this party paid.
  editor.pick(CUSTOMER);
  expect(editor.rows()).toEqual([row]);
});

it('gives back what was paid for the phone that comes back, whoever brings it', async () => {
  const serials = [{ serialNo: 'S1' }, { serialNo: 'S2' }];
  await books.writeElsewhere({ kind: 'updateItem', ...itemEditOf(books.item(SOAP), { serials }) });
  // S1 was sold first, for 100 less 10, and S2 a day later for 120. The serial number has to find
  // the 90, as the latest sale would give 120.
  for (const [date, serialNo, price, discount] of [
    ['01/03/2025', 'S1', 100, 10],
    ['02/03/2025', 'S2', 120, 0],
  ] as const) {
    const draft = draftOf('sale-invoices', { date, items: [soap(1, price, { serialNo })], discount });
    await books.writeElsewhere({ kind: 'postLedgerTxn', draft: { ...draft, total: price - discount } });
  }
  editor = openEditor('sale-return');
  editor.applyBarcode('S1');
  // The first round picks nobody, so the price must be right from the serial number alone, and
  // then stay when the party changes.
  for (const party of [undefined, SUPPLIER, CUSTOMER]) {
    if (party) editor.pick(party);
    expect(editor.rows()).toEqual(['1 Piece Soap 90']);
  }
  await editor.save(true);
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  editor.applyBarcode('S1');
  // Without a serial number the soap takes the 120 of the later sale, while S1 still brings its
  // own 90.
  expect(editor.rows()).toEqual(['1 Piece Soap 120', '1 Piece Soap 90']);
});

// The first bill is taxed after its discount: 18 percent of 900 is 162, so one soap gives back 90
// plus 16.20. In the second, the rate has to be derived from the amounts: 180 on 1000 is 18
// percent. In the last, the line's own 0 percent wins over the bill's 8.
it.each<[taxed: string, items: LedgerLine[], Partial<LedgerDraft>, back: number[], total: number]>([
  ['the whole bill, after its discount', [soap(10, 100)], { discount: 100, tax: 162, taxRate: 18 }, [SOAP], 106.2],
  ['a bill that tells its tax but no rate', [soap(10, 100)], { tax: 180 }, [SOAP], 118],
  [
    'one item and not the other, which both come back',
    [soap(1, 100, { taxRate: 18, taxAmt: 18 }), { itemId: TEA, unitId: 0, qty: 1, price: 20, taxRate: 0, taxAmt: 0 }],
    { tax: 18 },
    [SOAP, TEA],
    138,
  ],
  ['a bill without any', [soap(10, 100)], {}, [SOAP], 100],
  [
    'an untaxed item, where the bill has a rate that only other items would pay',
    [soap(10, 100, { taxRate: 0, taxAmt: 0 })],
    { taxRate: 8 },
    [SOAP],
    100,
  ],
])('gives back the tax that was paid on %s', async (_, items, charges, back, total) => {
  const subtotal = items.reduce((sum, { qty, price }) => sum + qty * price, 0);
  const paid = subtotal - (charges.discount ?? 0) + (charges.tax ?? 0);
  for (const docKey of ['sale-invoices', 'purchase-bills'] as const) {
    // Purchases have no tax in their lines.
    if (docKey === 'purchase-bills' && items.some(({ taxRate }) => taxRate)) continue;
    const draft = draftOf(docKey, { partyId: CUSTOMER, items, subtotal, total: paid, ...charges });
    await books.writeElsewhere({ kind: 'postLedgerTxn', draft });
    editor?.stop();
    editor = openEditor(docKey === 'sale-invoices' ? 'sale-return' : 'purchase-return');
    for (const item of back) editor.enter(item);
    editor.pick(CUSTOMER);
    expect(editor.total()).toBe(total);
  }
});

it('leaves the tax of a return to whoever chooses one, and to what was stored', async () => {
  await books.writeElsewhere({
    kind: 'postLedgerTxn',
    draft: draftOf('sale-invoices', { items: [soap(10, 100)], subtotal: 1000, tax: 180, taxRate: 18, total: 1180 }),
  });
  editor = openEditor('sale-return');
  editor.pick(CUSTOMER);
  // A typed price replaces the one that was paid, but the tax rate still follows the bill: 50 plus
  // 18 percent is 59.
  editor.enter(SOAP, { price: '50' });
  expect(editor.total()).toBe(59);
  await editor.save(true);
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  expect(editor.total()).toBe(118);
  editor.update({ taxId: 'none' });
  expect(editor.total()).toBe(100);
  editor.stop();

  const [stored] = txnsByKind('sale-return');
  expect(stored).toMatchObject({ total: 59, tax: 9, taxRate: 18 });
  // Reopened, the return keeps its stored 59. Pricing it again from the bill would give 118.
  editor = openEditor('sale-return', stored);
  expect(editor.total()).toBe(59);
});

it.each([
  ['sale-invoices', 'sale-return'],
  ['purchase-bills', 'purchase-return'],
] as const)('leaves nothing on the account when all of a discounted bill comes back: %s', async (docKey, returnKey) => {
  const items = [soap(1000, 1.25), { itemId: TEA, unitId: 0, qty: 3, price: 18.17 }];
  // 1304.51 less 97.84 is 1206.67, and 17 percent of that is 205.13. Such figures show any early
  // rounding: a soap costs about 1.15625 after the discount, and 1.16 would add almost 4 over 1000
  // pieces.
  const charges = { subtotal: 1304.51, discount: 97.84, tax: 205.13, taxRate: 17, total: 1411.8 };
  await books.writeElsewhere({
    kind: 'postLedgerTxn',
    draft: draftOf(docKey, { partyId: CUSTOMER, items, ...charges }),
  });
  editor = openEditor(returnKey);
  editor.enter(SOAP, { qty: '1000' });
  editor.enter(TEA, { qty: '3' });
  editor.pick(CUSTOMER);
  expect(editor.total()).toBe(charges.total);
});

it.each([
  ['on the bill', { qty: '28', price: '289.17' }, { discountPct: '4.1', taxId: 'gst12' }],
  ['in the row', { qty: '26', price: '203.66', discountPct: '3', taxId: 'gst18' }, {}],
  ['in the row, and a discount on the bill', { qty: '19', price: '151.12', taxId: 'gst17' }, { discountPct: '4.1' }],
])('prints and gives back to the paisa what was charged with the tax %s', async (_, row, ofBill) => {
  const { txnEntry } = getSettings();
  // The switches follow the fields that the row has, so the same test covers tax and discount on
  // the bill, in the row, or one in each place.
  setSettings({ txnEntry: { ...txnEntry, itemWiseTax: 'taxId' in row, itemWiseDiscount: 'discountPct' in row } });
  editor = openEditor('sale-invoices');
  editor.pick(CUSTOMER);
  editor.enter(SOAP, row);
  editor.update(ofBill);
  const charged = editor.total();
  const { draft, figures } = editor.getState();
  const paper = txnToDoc(await receiptOf({ kind: editor.kind, ref: 'INV-1', draft, figures, savedAt: new Date() }));
  await editor.save(false);
  editor.stop();
  editor = openEditor('sale-return');
  editor.pick(CUSTOMER);
  // Only the quantity is entered, so price, discount and tax have to come from the saved bill.
  editor.enter(SOAP, { qty: row.qty });
  // The paper's total is taken out, so that it must be worked out from its other figures. Both
  // that and the return's total have to equal what was charged.
  expect([figuresOf({ ...paper, total: undefined }).grandTotal, editor.total()]).toEqual([charged, charged]);
});

it.each([
  ['sale-invoices', 'sale-return'],
  ['purchase-bills', 'purchase-return'],
] as const)('asks before it refunds what an unpaid account would take: %s', async (docKey, returnKey) => {
  const unpaid = draftOf(docKey, { partyId: CUSTOMER, items: [soap(10, 100)], total: 1000, balance: 300 });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: unpaid });
  // Goods for 500 come back while 300 are unpaid, so only 200 can be refunded without a question.
  // The refused refund comes first, as it must leave no return behind; the second then stores
  // exactly one.
  for (const [refund, question] of [
    ['500', /^Rs 300 are unpaid .* refund Rs 200\.$/],
    ['200', undefined],
  ] as const) {
    editor?.stop();
    // The callback answers nothing, which doesn't confirm the refund, so nothing is saved. Where
    // no question is expected, the pattern /never/ makes an asked one fail.
    editor = openEditor(returnKey, undefined, { ask: (asked) => expect(asked.message).toMatch(question ?? /never/) });
    editor.pick(CUSTOMER);
    editor.enter(SOAP, { qty: '5', price: '100' });
    editor.choosePaymentMethod('cash');
    editor.typeReceived(refund, true);
    await editor.save(false);
    expect(txnsByKind(returnKey)).toHaveLength(question ? 0 : 1);
  }
});

it('gives back for a whole box what was paid for it', async () => {
  const draft = draftOf('sale-invoices', { items: [BOX_OF_SOAP], discount: 110, total: 990 });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft });
  editor = openEditor('sale-return');
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  // The row starts as one piece and must be priced again for the box: 1100 less the bill's 110 is
  // 990.
  editor.setRowUnit(editor.keyOf(SOAP), { id: BOX_UNIT_ID });
  expect(editor.rows()).toEqual(['1 Box Soap 990']);
});

it('gives back the tax of what is left on a corrected return, and of what is added to it', async () => {
  const tea = { itemId: TEA, unitId: 0, qty: 1, price: 20, taxRate: 0, taxAmt: 0 };
  const items = [soap(1, 100, { taxRate: 18, taxAmt: 18 }), tea];
  const draft = draftOf('sale-invoices', { partyId: CUSTOMER, items, subtotal: 120, tax: 18, total: 138 });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft });
  editor = openEditor('sale-return');
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  editor.enter(TEA);
  await editor.save(false);
  editor.stop();
  expect(txnsByKind('sale-return')).toMatchObject([{ tax: 18, total: 138, items: [{ taxAmt: 18 }, { taxAmt: 0 }] }]);

  editor = openEditor('sale-return', txnsByKind('sale-return')[0]);
  expect(editor.total()).toBe(138);
  // The 18 of tax belong to the soap alone, so they go with it and leave the tea's plain 20.
  // Entered again, the soap brings them back.
  editor.removeRow(editor.keyOf(SOAP));
  expect(editor.total()).toBe(20);
  editor.enter(SOAP);
  expect(editor.total()).toBe(138);
  editor.stop();

  // It was somebody else who brought them, and had paid no tax.
  await books.writeElsewhere({
    kind: 'postLedgerTxn',
    draft: draftOf('sale-invoices', { ref: 'INV-9', partyId: SUPPLIER, items: [soap(1, 90)], total: 90 }),
  });
  editor = openEditor('sale-return', txnsByKind('sale-return')[0]);
  // The supplier bought the soap for 90 without tax, so with the tea's 20 the return comes to 110.
  // Going back to the customer must restore the 138.
  editor.pick(SUPPLIER);
  expect(editor.total()).toBe(110);
  editor.pick(CUSTOMER);
  expect(editor.total()).toBe(138);
});

it('takes back the tax of what is left on a corrected purchase return', async () => {
  const tea = { itemId: TEA, unitId: 0, qty: 1, price: 20 };
  // The lines carry no tax of their own, and the two bills differ: A was taxed at 18 percent, B
  // not at all. One average rate for the return, 18 on 120, would leave 23 for the tea once the
  // soap is removed, instead of 20.
  for (const bill of [
    { ref: 'A', items: [soap(1, 100)], subtotal: 100, tax: 18, taxRate: 18, total: 118 },
    { ref: 'B', items: [tea], total: 20 },
  ])
    await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('purchase-bills', bill) });
  editor = openEditor('purchase-return');
  editor.pick(SUPPLIER);
  editor.enter(SOAP);
  editor.enter(TEA);
  await editor.save(false);
  editor.stop();

  editor = openEditor('purchase-return', txnsByKind('purchase-return')[0]);
  expect(editor.total()).toBe(138);
  editor.removeRow(editor.keyOf(SOAP));
  expect(editor.total()).toBe(20);
});

it('numbers a return after those of another computer that are yet to come', async () => {
  // No return is stored yet, but the number 60 is already taken in the table, so the next one has
  // to be SR-61 and not the first.
  books.shop.db.exec("INSERT INTO sale_numbers VALUES ('sr-', 60)");
  editor = openEditor('sale-return');
  editor.enter(SOAP, { qty: '1', price: '100' });
  editor.pick(CUSTOMER);
  await editor.save(false);
  expect(txnsByKind('sale-return')).toMatchObject([{ ref: 'SR-61' }]);
});
