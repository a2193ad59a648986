/*
 * Runs the document editor against a freshly opened set of test books and checks what a user would
 * notice: rows, totals, faults, toasts, questions, prints and stock. A test opens an editor on one
 * kind of document, fills it through the calls a screen would make, and saves, which writes to the
 * books that the next step reads back. The editors of one test share those books and the settings,
 * so references such as INV-1 and the stock depend on the order of saves. Changes made through
 * writeElsewhere stand for writes that don't come from the editor under test. Several tests hold a
 * save open on purpose, to look at what happens before it ends.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { DOC_CONFIG, applyHydration, getItemById, getTxnByRef } from '#data/books';
import { answerReportsBy, openTestBooks } from '#data/books/testBooks';
import { resetSettings, setSettings } from '#data/settings/settingsStore';
import { BOX_UNIT_ID } from '../../bill/itemUnits';
import { matchedItems } from '../../bill/lookups';
import { receiptOf } from '../../bill/receipt';
import type { TaxSubmitResult } from '#shared/tax/invoice';
import { BANK, CUSTOMER, DOZEN, EGGS, PIECE, SOAP, TEA, draftOf } from '#shared/erp/write/testShop';
import type { PermissionAction } from '#shared/permissions/permissions';
import { figuresOf } from '#shared/printing/figures';
import { txnToDoc } from '#shared/printing/toPrintDoc';
import type { DocKey, LedgerLine } from '#shared/records/documents';
import { baseQtyOf } from '#shared/rules/billRows';
import { isPayment } from '#shared/rules/documentKinds';
import { itemEditOf } from '#shared/rules/itemEdits';
import { DEFAULTS } from '#shared/settings/defaults';
import type { DocumentDraft } from './draft';
import { openEditor, type TestEditor } from './testEditor';
import { takeUnsaved } from './unsaved';

// Vitest lifts this above the imports, so modules loaded below already get the silent notify.
vi.mock('#kit/toasts/notify', () => ({ notify() {} }));

/**
 * The shop has no service of its own among the imported items, so beforeEach inserts this one at a
 * price of 300.
 */
const REPAIR = 604;

let books: Awaited<ReturnType<typeof openTestBooks>>;
// Settings are put back before the books open, as tests below change checks and the tax
// integration. A failing reset is ignored here and doesn't fail the test.
beforeEach(async () => {
  await resetSettings().catch(() => undefined);
  // Many results below rest on these figures: a piece of soap costs 100, or 90 from 10 pieces on,
  // is bought at 80, and a box of 12 costs 1100.
  books = await openTestBooks(({ db }) =>
    db.exec(`UPDATE companies SET phone = '+923001234567' WHERE id = ${CUSTOMER};
      UPDATE products SET price = 100, cost = 80, pack_quantity = 12, pack_sale_price = 1100, box_barcode = 'BOXSOAP',
        is_wholesale_enabled = 1, wholesale_price = 90, min_wholesale_qty = 10 WHERE id = ${SOAP};
      INSERT INTO products (id, code, name, price, type) VALUES (${REPAIR}, 'fix', 'Repair', 300, 'service')`),
  );
});

/**
 * Replaces the whole taxIntegration setting, so the defaults are spread in first to keep its other
 * fields.
 */
const connect = (integrationType: 'PRA' | 'SRB') =>
  setSettings({ taxIntegration: { ...DEFAULTS.taxIntegration, status: 'active', integrationType } });

// The row of 9 is below the wholesale minimum of 10 by itself, but the document holds 9 + 1 + 2 ×
// 12 = 34 pieces, so each piece costs 90 and a box 12 × 90 = 1080. A purchase takes the cost of
// 80, or 960 a box. From a stock of 100 this leaves 66 or 134.
it.each<[DocKey, string[], number]>([
  ['sale-invoices', ['9 Piece Soap 90', '2 Box Soap 1080', '1 Piece Soap 90'], 66],
  ['purchase-bills', ['9 Piece Soap 80', '2 Box Soap 960', '1 Piece Soap 80'], 134],
])('prices %s by its side, and counts boxes and pieces apart', async (docKey, rows, stock) => {
  const editor = openEditor(docKey);
  editor.pick(CUSTOMER);
  editor.enter(SOAP, { qty: '9' });
  // The scanned piece gets its own row instead of raising the typed 9, while the second box raises
  // the row of the first.
  for (const code of ['boxsoap', 'soap', 'boxsoap']) editor.applyBarcode(code);
  expect(editor.rows()).toEqual(rows);
  await editor.save(false);
  expect([books.shop.stock(SOAP), editor.calls]).toEqual([stock, { saved: 1, closed: 1 }]);
});

/**
 * The quantity is always in pieces, also for the case that was bought by the dozen.
 */
const eggs = (qty: number, price: number): LedgerLine => ({ itemId: EGGS, unitId: PIECE, qty, price });

// The cost spreads the discounted total over all pieces, free ones too: 10 × 36 = 360, less 36 is
// 324, and over 12 pieces that is 27. The price leaves out both the discount and the free pieces,
// so it stays 36. A typed price of 12 replaces both figures.
it.each<[billed: string, items: LedgerLine[], typed: number, price: number, cost: number]>([
  ['less 10 %', [eggs(100, 10)], 0, 10, 9],
  ['less 10 %, with some that came free', [eggs(2, 0), eggs(10, 36)], 0, 36, 27],
  ['by the dozen', [{ ...eggs(24, 10), soldQty: 2, soldUnit: 'Dozen' }], 0, 10, 9],
  ['at another price than the one that was typed for it', [eggs(100, 10)], 12, 12, 12],
])('buys an item %s at the price before discounts next time, and gives it back at its cost', async (...row) => {
  // The first element only fills the title of the case.
  const [, items, purchasePrice, price, cost] = row;
  const subtotal = items.reduce((sum, line) => sum + line.qty * line.price, 0);
  const bill = { items, subtotal, discount: subtotal / 10, total: subtotal * 0.9 };
  // The one that is entered last came first.
  for (const fields of [
    { ref: 'BILL-2', ...bill },
    { ref: 'BILL-1', items: [eggs(1, 7)], total: 7 },
  ])
    await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('purchase-bills', fields) });
  // Written after both bills, so that a typed price is newer than what they say. With 0 the
  // figures from the bills still count.
  await books.writeElsewhere({ kind: 'setItemFigures', items: [{ id: EGGS, purchasePrice }] });
  // A bill and an order suggest the price to pay next time. A return suggests what the goods
  // really cost, so it differs as soon as there was a discount.
  const prices = (['purchase-bills', 'purchase-order', 'purchase-return'] as const).map((docKey) => {
    const editor = openEditor(docKey);
    editor.enter(EGGS);
    return editor.getState().figures.rows[0]?.rowUnitPrice;
  });
  expect(prices).toEqual([price, price, cost]);
});

// The label ' until ' needs both fields to be empty strings. If they were undefined, the text
// would say so and the case would fail.
it.each<[DocKey, string]>([
  ['sale-invoices', 'B1 until 2027-06-30'],
  // Who orders or buys wants no old stock, and a return may be of another batch.
  ['purchase-order', ' until '],
  ['purchase-bills', ' until '],
  ['sale-return', ' until '],
])('prints on %s only a batch that its rows show', async (docKey, labels) => {
  await books.writeElsewhere({
    kind: 'updateItem',
    ...itemEditOf(getItemById(SOAP)!, { expiryDate: '2027-06-30', batches: [{ batchNo: 'B1', qty: 5 }] }),
  });
  const editor = openEditor(docKey);
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  await editor.save(false);
  const { rows } = await receiptOf(editor.printed[0]!);
  expect(rows.map(({ batch, exp }) => `${batch} until ${exp}`)).toEqual([labels]);
});

// The total is 3 × 10 for the eggs, 101 × 20 for the tea and 300 for the repair, which makes 2350.
// The eggs keep the quantity and unit that were entered, though the stock is counted in another
// unit.
it('sells more than there is if that is meant, a second unit as it was entered, and a service without a unit', async () => {
  const editor = openEditor('sale-invoices');
  editor.choosePaymentMethod('cash');
  editor.enter(EGGS, { qty: '3' });
  editor.setRowUnit(editor.keyOf(EGGS), { id: DOZEN });
  editor.enter(TEA, { qty: '101' });
  editor.enter(REPAIR);
  // Not awaited yet, because the save waits for the answer to its doubt and would never end. The
  // question is already there on the next line, as save runs up to it without a pause.
  const saved = editor.save(false);
  expect(editor.getState().doubt?.message).toMatch(/^Tea: 100.* in stock\.$/);
  editor.answerDoubt(true);
  await saved;
  expect(getTxnByRef('INV-1')).toMatchObject({
    total: 2350,
    paid: 2350,
    items: [{ itemId: EGGS, qty: 3, unitId: DOZEN, price: 10 }, { qty: 101 }, { itemId: REPAIR, unitId: 0 }],
  });
  // One more tea was sold than the 100 there were, and its stock ends at 0 rather than below.
  expect([books.shop.stock(EGGS), books.shop.stock(TEA)]).toEqual([94, 0]);
});

it('sells a phone again that came back, by its serial number', async () => {
  setSettings({ checks: { ai_serialTracking: true } });
  await books.writeElsewhere({
    kind: 'updateItem',
    ...itemEditOf(getItemById(TEA)!, { purchasePrice: 15, serials: [{ serialNo: '3567' }] }),
  });
  const isSold = () => getItemById(TEA)?.serials[0]?.isSold;
  // Enters one document by a scan and saves it. It notes a doubt, if there is one, and answers it
  // with isMeant; with false the save stops and nothing is stored.
  const enter = async (docKey: DocKey, code: string, isMeant = true): Promise<void> => {
    const editor = openEditor(docKey);
    editor.pick(CUSTOMER);
    editor.applyBarcode(code);
    const saved = editor.save(false);
    const { doubt } = editor.getState();
    if (doubt) asked.push(doubt.message);
    editor.answerDoubt(isMeant);
    await saved;
  };
  const asked: string[] = [];
  const seen: unknown[] = [];
  // Each document here fits what the books know of the phone: sold, returned, sold, bought back,
  // sold. So no question is expected.
  for (const docKey of ['sale-invoices', 'sale-return', 'sale-invoices', 'purchase-bills', 'sale-invoices'] as const) {
    await enter(docKey, '3567');
    seen.push(isSold());
  }
  expect([seen, asked]).toEqual([[true, false, true, false, true], []]);
  await enter('sale-return', '3567');
  // The phone came back just before, so a second return is doubtful. It is answered with no, and
  // the phone stays in the shop.
  await enter('sale-return', '3567', false);
  // Taking the messages out with splice leaves the list empty for the check further down.
  expect(asked.splice(0)).toEqual(['By the books, Tea 3567 is in the shop already.']);
  await enter('sale-invoices', '3567');
  // Somebody took it back without a look at its number.
  await enter('sale-return', 'tea');
  // The return by the item's code brought back a tea but no number, so 3567 still counts as sold
  // and this sale asks. It is the fifth invoice; the one before it, INV-4, was sold without a
  // question.
  await enter('sale-invoices', '3567');
  expect(asked).toEqual(['Tea 3567 was sold before.']);
  expect(getTxnByRef('INV-4')?.items).toMatchObject([{ itemId: TEA, qty: 1, serialNo: '3567' }]);
  // Bought back, it is sold as another item.
  await books.writeElsewhere({
    kind: 'updateItem',
    ...itemEditOf(getItemById(EGGS)!, { serials: [{ serialNo: '3567' }] }),
  });
  // Two items now carry the number 3567. That of the tea is sold, so the scan must find the eggs.
  await enter('sale-invoices', '3567');
  expect(getTxnByRef('INV-6')?.items).toMatchObject([{ itemId: EGGS, serialNo: '3567' }]);
});

it('keeps the MRP of the day in a bill that is edited later, and prints it', async () => {
  const set = (mrp: number) => books.writeElsewhere({ kind: 'updateItem', ...itemEditOf(getItemById(SOAP)!, { mrp }) });
  await set(120);
  const editor = openEditor('sale-invoices');
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  await editor.save(false);
  // Changed between the bill and its edit, so that the old row and the newly scanned box can be
  // told apart.
  await set(150);
  const later = openEditor('sale-invoices', getTxnByRef('INV-1'));
  later.enter(TEA);
  later.applyBarcode('boxsoap');
  await later.save(false);
  const { rows } = await receiptOf(later.printed[0]!);
  // The row from before keeps 120 and the tea has no MRP. The print shows the MRP of a whole box,
  // 12 × 150 = 1800, while the books keep it for one piece, 150.
  expect(rows.map(({ mrp }) => mrp)).toEqual([120, undefined, 1800]);
  expect(getTxnByRef('INV-1')?.items.map(({ mrp }) => mrp)).toEqual([120, undefined, 150]);
});

it('offers a purchase no services, but what is out of stock', async () => {
  await books.writeElsewhere({ kind: 'adjustStock', itemId: TEA, delta: -100 });
  const offered = (docKey: DocKey) => matchedItems('', DOC_CONFIG[docKey]).map(({ id }) => id);
  // The estimate leaves out the tea, which has no stock, and the order leaves out the repair,
  // which is a service.
  expect([offered('estimate'), offered('purchase-order')]).toEqual([
    [SOAP, EGGS, REPAIR],
    [SOAP, TEA, EGGS],
  ]);

  const editor = openEditor('purchase-bills');
  // Part of a service's name finds nothing on a purchase, and doesn't offer to create an item
  // either. The whole name still enters it.
  for (const text of ['repa', 'repair']) {
    editor.setSearch(text);
    editor.enterSearch();
    expect([editor.getState().newItemFor, editor.rows().length]).toEqual([null, text === 'repair' ? 1 : 0]);
  }
});

it.each<[DocKey, string]>([
  ['sale-invoices', 'Enter a purchase or adjust the stock'],
  ['sale-return', 'type its whole name'],
  ['sale-order', 'type its whole name'],
])('tells on %s how an item that is out of stock gets onto it', async (docKey, way) => {
  await books.writeElsewhere({ kind: 'adjustStock', itemId: TEA, delta: -100 });
  const editor = openEditor(docKey);
  // Part of the name only brings the hint. The whole name, further down, adds the item in spite of
  // its empty stock, on the sale invoice too.
  editor.setSearch('te');
  editor.enterSearch();
  expect(editor.lastToast()).toMatch(new RegExp(`^Tea is out of stock: .*${way}`));
  editor.setSearch('tea');
  editor.enterSearch();
  expect(editor.rows()).toEqual(['1 Box Tea 20']);
});

/**
 * After an item is entered the last row is an empty one, so this key reaches a row without an
 * item.
 */
const lastKey = (editor: TestEditor): string => editor.getState().draft.rows.at(-1)?.key ?? '';

it.each<[DocKey, string, (editor: TestEditor) => void]>([
  ['sale-invoices', 'party: A credit sale invoice must name the party who carries the balance', () => {}],
  ['payment-in', 'party: Select the party this payment in is for', (editor) => editor.typeReceived('5')],
  ['payment-out', 'received: Payment Out amount must be greater than zero', (editor) => editor.pick(CUSTOMER)],
  ['estimate', 'search: Add at least one item to this estimate', (editor) => editor.pick(CUSTOMER)],
  [
    'estimate',
    'party: Pick "Asifa" from the party list, or use + Add New Party — a typed name isn\'t linked to a party',
    (editor) => {
      editor.pick(CUSTOMER);
      editor.typeParty('Asifa ');
    },
  ],
  [
    'proforma',
    'bank: Choose which bank account this money moves through',
    (editor) => {
      // With no bank account loaded, choosing the bank leaves the document without one, which is
      // the fault wanted here.
      applyHydration({ bankAccounts: [] });
      editor.choosePaymentMethod('bank');
    },
  ],
  [
    'sale-return',
    'item: Row 2: no item was chosen for this — pick one, or remove the row',
    (editor) => {
      editor.pick(CUSTOMER);
      editor.enter(SOAP);
      editor.setRow(lastKey(editor), { qty: '1' });
    },
  ],
  [
    'purchase-bills',
    'qty: Enter a quantity greater than zero, or remove the row with Ctrl+Delete',
    (editor) => {
      editor.pick(CUSTOMER);
      // The empty price of the first row isn't what gets reported; the quantity of 0 in the second
      // row is.
      editor.enter(SOAP, { price: '' });
      editor.enter(TEA, { qty: '0' });
    },
  ],
])('does not save %s, and says at a field: %s', async (docKey, problem, fill) => {
  const editor = openEditor(docKey);
  fill(editor);
  // Compared after the save, as a fault has to appear at its field and not as a toast as well.
  const toastBefore = editor.lastToast();
  await editor.save(false);
  expect([editor.fault(), editor.lastToast(), DOC_CONFIG[docKey].records]).toEqual([problem, toastBefore, []]);
});

it('charges the rate of SRB and the percentages of rows on invoices alone', () => {
  connect('SRB');
  const [invoice, saleReturn] = [openEditor('sale-invoices'), openEditor('sale-return')];
  // The return ignores the discount of 100 % and stays at 100, and no tax is added to it. The
  // invoice drops to 0.
  for (const editor of [invoice, saleReturn]) editor.enter(SOAP, { discountPct: '100' });
  expect([invoice.total(), saleReturn.total()]).toEqual([0, 100]);
  invoice.setRow(invoice.keyOf(SOAP), { discountPct: '' });
  expect(invoice.total()).toBe(108);
  // The rate follows the way of paying: on 100 the tax is 8 before a bank account is chosen and 13
  // afterwards.
  invoice.chooseBankAccount(BANK);
  expect(invoice.total()).toBe(113);
});

it('posts, reports and prints one invoice while the next tab is being written', async () => {
  connect('PRA');
  // Holds the resolvers of the reports, so the first invoice waits for the authority until the
  // test answers it.
  const answers: ((answer: TaxSubmitResult) => void)[] = [];
  answerReportsBy(() => new Promise((answer) => answers.push(answer)));
  const editor = openEditor('sale-invoices');
  const first = editor.getState().draft.id;
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  const saving = editor.save(false);
  // The tab that is being saved is locked, so this change must have no effect.
  editor.setRow(editor.keyOf(SOAP), { qty: '5' });
  expect(editor.rows()).toEqual(['1 Piece Soap 100']);
  await expect.poll(() => answers).toHaveLength(1);

  editor.addTab();
  editor.pick(CUSTOMER);
  editor.enter(TEA);
  // A second save returns at once while the first is still running. The tea therefore stays in its
  // tab, and only one invoice is in the books.
  await editor.save(false);
  answers[0]?.({ ok: true, invoiceNumber: 'PRA-1' });
  await saving;
  expect(
    DOC_CONFIG['sale-invoices'].records.map(({ total, taxAuthorityStatus }) => [total, taxAuthorityStatus]),
  ).toEqual([[100, 'synced']]);
  expect(editor.printed).toMatchObject([{ ref: 'INV-1', authorityInvoiceNumber: 'PRA-1' }]);
  expect(editor.getState().drafts.map(({ id }) => id === first)).toEqual([false]);
  // The list still ends with true after the save, because the tea in the other tab is an
  // unfinished sale. Stopping the editor adds the false.
  expect([editor.rows(), editor.calls, books.openSales]).toEqual([['1 Box Tea 20'], { saved: 1, closed: 0 }, [true]]);
  editor.stop();
  expect(books.openSales).toEqual([true, false]);
});

it('prints a corrected invoice without the number that the tax authority gave to other sums', async () => {
  connect('PRA');
  answerReportsBy(async () => ({ ok: true, invoiceNumber: 'PRA-1' }));
  const sale = openEditor('sale-invoices');
  sale.pick(CUSTOMER);
  sale.enter(SOAP);
  await sale.save(false);

  const correct = async (qty: string) => {
    const warnings: string[] = [];
    const editor = openEditor('sale-invoices', getTxnByRef('INV-1'), {
      notify: ({ body = '', intent }) => void (intent === 'warning' && warnings.push(body)),
    });
    editor.setRow(editor.keyOf(SOAP), { qty });
    await editor.save(false);
    return [warnings, editor.printed[0]?.authorityInvoiceNumber];
  };
  const told = 'This sale was reported to the tax authority with a total of Rs 100 and Rs 0 tax';
  // Four pieces make 400, which isn't what was reported, so the print goes without the number and
  // a warning is shown. Back at one piece the sums match again and the number returns.
  expect(await correct('4')).toEqual([[expect.stringContaining(told)], undefined]);
  expect(await correct('1')).toEqual([[], 'PRA-1']);
});

it.each<[boolean, string[], string]>([
  [true, ['1 Box Tea 20'], 'Item added: Tea'],
  [false, [], '1 item not added: Scanned while the sale invoice was being saved. Scan again where you want it.'],
])('with "Save & New" %s, adds what is scanned during a save to no other tab', async (andNew, rows, told) => {
  const toasts: string[] = [];
  const editor = openEditor('sale-invoices', undefined, {
    notify: ({ title, body }) => void toasts.push(`${title}: ${body}`),
  });
  const [first] = editor.getState().drafts;
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  editor.addTab();
  editor.chooseTab(first?.id ?? '');
  // Scans from inside the write, when the tab is locked. The scan is held back for that tab: with
  // "Save & New" it moves to the emptied tab, otherwise the tab closes and the user is told. It
  // must not land in the second tab.
  books.onWrite(async () => editor.applyBarcode('tea'));
  await editor.save(andNew);
  expect([editor.rows(), editor.getState().drafts.length]).toEqual([rows, andNew ? 2 : 1]);
  expect(toasts).toContain(told);
});

// From a stock of 100, going from 60 to 100 takes the last 40. Only 101 asks, as it needs one more
// than is left. Saving 101 again takes nothing more, and 90 gives some back.
it('asks before a correction takes more than there is, and not about what the sale took before', async () => {
  const sell = async (qty: string): Promise<string | undefined> => {
    const editor = openEditor('sale-invoices', getTxnByRef('INV-1'));
    editor.pick(CUSTOMER);
    if (!getTxnByRef('INV-1')) editor.enter(SOAP);
    editor.setRow(editor.keyOf(SOAP), { qty });
    const saved = editor.save(false);
    const asked = editor.getState().doubt?.message;
    if (asked) editor.answerDoubt(true);
    await saved;
    return asked;
  };
  expect([await sell('60'), await sell('100'), await sell('101'), await sell('101'), await sell('90')]).toEqual([
    ...[undefined, undefined],
    expect.stringMatching(/^Soap: none in stock/),
    ...[undefined, undefined],
  ]);
});

it('stores each of two documents that are alike and entered one after the other', async () => {
  const editor = openEditor('estimate');
  // Both go through the same tab. The second needs a new draft id, as the books would otherwise
  // take it for the first, already stored.
  for (const _document of ['first', 'second']) {
    editor.pick(CUSTOMER);
    editor.enter(SOAP);
    await editor.save(true);
  }
  expect(DOC_CONFIG.estimate.records).toHaveLength(2);
});

it('finishes a save that was cancelled, without closing what its owner has opened since', async () => {
  const editor = openEditor('estimate');
  editor.pick(CUSTOMER);
  editor.enter(SOAP);
  const saving = editor.save(false);
  // The editor stops while its save is running. The estimate is still stored and reported as
  // saved, but close isn't called a second time for an editor that has gone.
  editor.stop();
  await saving;
  expect([DOC_CONFIG.estimate.records.map(({ ref }) => ref), editor.calls]).toEqual([
    ['EST-1'],
    { saved: 1, closed: 0 },
  ]);
});

it('never takes an estimate as paid, also when it is corrected to less', async () => {
  const first = openEditor('estimate');
  first.pick(CUSTOMER);
  first.enter(SOAP, { qty: '2' });
  await first.save(false);
  const edit = openEditor('estimate', DOC_CONFIG.estimate.records[0]);
  edit.setRow(edit.keyOf(SOAP), { qty: '1' });
  // The whole 100 is still owed. Had the first estimate of 200 counted as paid, the correction
  // would leave money to give back.
  expect(edit.getState().figures.balance).toBe(100);
  await edit.save(false);
  expect(edit.lastToast()).toBe(first.lastToast());
  const receipts = await Promise.all([...first.printed, ...edit.printed].map(receiptOf));
  const printed = receipts.map((receipt) => figuresOf(txnToDoc(receipt)));
  expect(printed.map(({ grandTotal, received }) => [grandTotal, received])).toEqual([
    [200, undefined],
    [100, undefined],
  ]);
});

it('prints a payment with its amount, under the number that its list shows', async () => {
  const editor = openEditor('payment-in');
  editor.pick(CUSTOMER);
  editor.typeReceived('500');
  await editor.save(false);
  const [print] = (await Promise.all(editor.printed.map(receiptOf))).map((receipt) => txnToDoc(receipt));
  expect(print).toMatchObject({ title: 'Payment In', invNo: 'DEP-1', partyName: 'Asif', payMode: 'Cash' });
  expect(print && figuresOf(print)).toMatchObject({ grandTotal: 500, received: 500 });
  expect(books.shop.cash()).toBe(500);
});

// A box comes to 1320 in the item only for an invoice by someone who may change items. In the
// other cases it stays at 1100, though the document itself is printed at the typed 1320.
it.each<[DocKey, boolean, number]>([
  ['sale-invoices', true, 1320],
  ['sale-invoices', false, 1100],
  ['estimate', true, 1100],
])(
  'after a typed price on %s, with the right to change items %s, a box of soap costs %d',
  async (docKey, mayEdit, price) => {
    setSettings({ checks: { it_updateSale: true } });
    const editor = openEditor(docKey, undefined, { can: (module) => module !== 'items' || mayEdit });
    editor.pick(CUSTOMER);
    editor.enter(SOAP);
    editor.setRowUnit(editor.keyOf(SOAP), { id: BOX_UNIT_ID });
    editor.setRow(editor.keyOf(SOAP), { price: '1320' });
    await editor.save(true);
    // Both answers are given at once, as by a hasty user. The first one counts, and the document
    // must be saved only once.
    await Promise.all([editor.handlePriceUpdateConfirm([SOAP]), editor.handlePriceUpdateSkip()]);
    expect([books.item(SOAP).boxPrice, editor.calls, editor.rows()]).toEqual([price, { saved: 1, closed: 0 }, []]);
    expect(editor.printed[0]?.figures.grandTotal).toBe(1320);
  },
);

// The stored bill is 5 × 200 = 1000, and the edit makes it 2 × 200 = 400. In the other cases the
// list stays at one bill of 1000, so nothing was changed and nothing added.
it.each<[PermissionAction, boolean, number[]]>([
  ['view', true, [1000]],
  ['add', true, [1000]],
  ['edit', true, [400]],
  ['edit', false, [1000]],
])(
  'with the right to %s purchases alone, and a stored bill %s, leaves the bills %j',
  async (right, isStored, totals) => {
    const items = [{ itemId: SOAP, qty: 5, unitId: PIECE, price: 200 }];
    await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('purchase-bills', { items }) });
    const bills = DOC_CONFIG['purchase-bills'];
    const editor = openEditor('purchase-bills', isStored ? bills.records[0] : undefined, {
      // Takes away rights for purchases only; every other module stays allowed.
      can: (module, action) => module !== 'purchase' || action === right,
    });
    editor.pick(CUSTOMER);
    editor.enter(SOAP, { qty: '2' });
    await editor.save(false);
    expect(bills.records.map(({ total }) => total)).toEqual(totals);
    // Without the right the entries don't even reach the draft: a stored bill still shows 1000 and
    // a new one 0.
    if (editor.calls.saved === 0)
      expect([editor.getState().lock, editor.total(), books.openSales]).toEqual(['rights', isStored ? 1000 : 0, []]);
  },
);

it('warns of a low stock on a new invoice alone', async () => {
  await books.writeElsewhere({
    kind: 'postLedgerTxn',
    draft: draftOf('sale-invoices', { items: [{ itemId: TEA, qty: 98, unitId: 0, price: 1 }] }),
  });
  const editors = [
    openEditor('sale-invoices'),
    openEditor('estimate'),
    openEditor('sale-invoices', getTxnByRef(DOC_CONFIG['sale-invoices'].records[0]?.ref ?? '')),
  ];
  for (const editor of editors) editor.enter(TEA);
  // Of 100 teas 98 were sold, and the one entered here leaves 1. The estimate and the reopened
  // invoice give no warning.
  expect(editors.map((editor) => editor.lowStock()?.remainingQty)).toEqual([1, undefined, undefined]);
});

it('counts an invoice that was left unsaved in the packs of today, whose prices it gets', async () => {
  const left = openEditor('sale-invoices');
  left.insertBoxItem(books.item(EGGS));
  left.insertBoxItem(books.item(SOAP));
  const kept = [{ id: 'left', author: { id: '1', name: 'Ali' }, content: left.getState().draft }];
  // Hands the draft out once and then answers null, so it can't be taken twice.
  Object.assign(globalThis.api ?? {}, { drafts: { take: async () => kept.pop() ?? null } });
  await books.writeElsewhere({ kind: 'updateItem', ...itemEditOf(books.item(EGGS), { conversionRate: 0.1 }) });
  await books.writeElsewhere({ kind: 'updateItem', ...itemEditOf(books.item(SOAP), { packQty: 6 }) });
  const found = (await takeUnsaved('sale-invoices', '1'))[0]?.draft;
  // The draft was made with the old packs, but one pack of eggs now counts 1 / 0.1 = 10 pieces and
  // a box of soap 6. The empty row at the end has no item and is skipped.
  expect(found?.rows.filter(({ item }) => item).map(baseQtyOf)).toEqual([10, 6]);
  // The books take it for stored by this id alone, and not by one in its content.
  expect(found?.id).toBe('left');
});

it('says of an invoice that was left what it sells and to whom, whatever stands in it', async () => {
  const left = openEditor('sale-invoices');
  left.pick(CUSTOMER);
  left.enter(SOAP);
  const { draft } = left.getState();
  // Puts wrong names and units beside the right ids. The reopened draft must take its texts from
  // the books, and drop the discount that was slipped in. The row without an item stays without
  // one.
  const rows = draft.rows.map((row) => ({ ...row, item: row.item && 'Tea', unit: 'Bag', priceHeld: true }));
  const content = { ...draft, party: 'Zia', exactDiscountPct: 50, rows };
  const kept = [{ id: 'left', author: { id: '1', name: 'Ali' }, content }];
  Object.assign(globalThis.api ?? {}, { drafts: { take: async () => kept.pop() ?? null } });
  const found = (await takeUnsaved('sale-invoices', '1'))[0]?.draft;
  const row = found?.rows[0];
  expect([found?.party, found?.exactDiscountPct, row?.item, row?.unit]).toEqual(['Asif', undefined, 'Soap', 'Piece']);
});

it.each<DocKey>(['sale-invoices', 'purchase-bills', 'sale-return', 'payment-in', 'estimate', 'proforma'])(
  'opens a new %s again whose page went before the books had it, and none that they have',
  async (docKey) => {
    for (const isStored of [false, true]) {
      let kept: readonly DocumentDraft[] = [];
      // Remembers the latest list of drafts the editor hands over, which is what would outlive the
      // page.
      const editor = openEditor(docKey, undefined, { keeper: { follow: (drafts) => void (kept = drafts), end() {} } });
      editor.pick(CUSTOMER);
      if (isPayment(docKey)) editor.typeReceived('500');
      else editor.enter(SOAP);
      await new Promise<void>((reached) => {
        // The write never answers, as if the page had gone in the middle of it. Depending on
        // isStored, the books have the document by then or not, and only in the second case may it
        // be opened again.
        books.onWrite(async (_op, store) => {
          if (isStored) await store();
          reached();
          return new Promise(() => undefined);
        });
        // Can't be awaited, as this save never ends. The promise around it resolves once the write
        // is reached.
        void editor.save(false);
      });
      const left = kept.map((content) => ({ id: content.id, author: { id: '1', name: 'Ali' }, content }));
      Object.assign(globalThis.api ?? {}, { drafts: { take: async () => left.pop() ?? null, drop: async () => {} } });
      expect(await takeUnsaved(docKey, '1')).toHaveLength(isStored ? 0 : 1);
    }
  },
);
