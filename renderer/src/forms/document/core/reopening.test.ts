/*
 * Checks what saving a reopened document does to the books, untouched or corrected, when settings,
 * items, parties or payments have changed since. `store` saves a new document through an editor,
 * `reopen` opens the first of a kind's list, and `writeElsewhere` stands for another window or
 * device. To prove that nothing moved, `figuresOfShop` takes all sums, balances, stock and money
 * before and after. Other tests work out the expected numbers from the prices that are set before
 * each test. The order of the steps matters throughout: an editor opened before a write elsewhere
 * holds the older state.
 */
import { todayStr } from '#shared/rules/dates';
import { beforeEach, expect, it, vi } from 'vitest';
import {
  BANK_TXNS,
  DOC_CONFIG,
  PARTIES,
  getItemById,
  getItemsByText,
  getNonLedgerDocs,
  getPartyById,
  getTxnByRef,
  removeLedgerTxnAction,
} from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { resetSettings, setSettings } from '#data/settings/settingsStore';
import type { ToastMessage } from '#kit/toasts/notify';
import { BANK, CUSTOMER, DOZEN, EGGS, PIECE, SOAP, SUPPLIER, TEA, draftOf } from '#shared/erp/write/testShop';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS, type DocKey, type LedgerDraft } from '#shared/records/documents';
import { BOX_UNIT_ID } from '../../bill/itemUnits';
import { itemEditOf } from '#shared/rules/itemEdits';
import { DEFAULTS } from '#shared/settings/defaults';
import { openEditor, type TestEditor } from './testEditor';

const failures: ToastMessage[] = [];
vi.mock('#kit/toasts/notify', () => ({ notify: (message: ToastMessage) => failures.push(message) }));
vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });

let books: Awaited<ReturnType<typeof openTestBooks>>;
beforeEach(async () => {
  // Emptied and not replaced, because the mocked `notify` pushes to this very array.
  failures.length = 0;
  await resetSettings().catch(() => undefined);
  // Many sums below rest on these prices: a piece of Soap is sold at 100, or at 90 from 10 pieces
  // on, and bought at 70.
  books = await openTestBooks(({ db }) =>
    db.exec(`UPDATE companies SET phone = '+923001234567';
      UPDATE products SET price = 100, cost = 70, is_wholesale_enabled = 1, wholesale_price = 90, min_wholesale_qty = 10 WHERE id = ${SOAP};
      UPDATE products SET cost = 4 WHERE id = ${EGGS}`),
  );
});

/**
 * New documents stand first in the list, so this is the one stored last.
 */
const reopen = (docKey: DocKey) => openEditor(docKey, DOC_CONFIG[docKey].records[0]);

async function store(docKey: DocKey, fill: (editor: TestEditor) => void): Promise<void> {
  const editor = openEditor(docKey);
  fill(editor);
  await editor.save(false);
  // `failures` isn't emptied between two calls, so a failure from anywhere earlier in the test
  // shows up here too.
  expect([editor.lastToast(), failures]).toEqual([expect.stringContaining(' saved'), []]);
}

/** Every figure of a kind's documents, and all that they have moved. */
function figuresOfShop(docKey: DocKey) {
  const { shop } = books;
  const documents = DOC_CONFIG[docKey].records.map((record) => {
    // An edit stores a document anew, and a payment is numbered by that.
    const { id: _id, __src, ref, ...figures } = 'txn' in record ? record.txn : record;
    return { ...figures, ref: ref.startsWith('DEP') ? '' : ref };
  });
  const all = [
    documents,
    PARTIES.map(({ balance }) => balance),
    [SOAP, TEA, EGGS].map(shop.stock),
    shop.cash(),
    shop.bank(),
  ];
  // The trip through JSON makes a copy that later writes can't change, and drops fields that are
  // undefined. Numbers are cut to 8 decimals, so that 0.1 + 0.2 and 0.3 count as the same.
  return JSON.parse(JSON.stringify(all, (_, value) => (typeof value === 'number' ? Number(value.toFixed(8)) : value)));
}

/**
 * Changes what could touch the sums of a stored document if it were worked out anew: the rate of
 * `gst5` from 5 to 6, rounding, stock, party prices, where tax and discount are entered, and the
 * rates of the tax authority.
 */
function changeEverySetting(itemWise: boolean): void {
  setSettings({
    taxRates: [{ id: 'gst5', name: 'GST', rate: 6, type: 'GST' }],
    toggles: { txn_auto_round: true, txn_negative_stock: false },
    checks: { it_partyRate: true, it_updateSale: true },
    txnEntry: { itemWiseTax: itemWise, itemWiseDiscount: itemWise },
    taxIntegration: { ...DEFAULTS.taxIntegration, status: 'active', integrationType: 'SRB' },
  });
}

async function expectUnchangedBySaving(docKey: DocKey): Promise<void> {
  const before = figuresOfShop(docKey);
  const editor = reopen(docKey);
  await editor.save(false);
  // Without a save the figures would be unchanged as well and would prove nothing, so the save
  // itself is checked first.
  expect([editor.calls.saved, failures]).toEqual([1, []]);
  expect(figuresOfShop(docKey)).toEqual(before);
}

it.each([...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS])(
  'leaves every figure as it was when %s is saved untouched after the settings changed',
  async (docKey) => {
    setSettings({ toggles: { txn_negative_stock: true } });
    await store(docKey, (editor) => {
      editor.pick(CUSTOMER);
      if (editor.kind.kind === 'doc') {
        editor.enter(SOAP, { qty: '10', price: '100' });
        editor.enter(TEA, { qty: '103', price: '19.99' });
        editor.enter(EGGS, { qty: '3' });
        editor.setRowUnit(editor.keyOf(EGGS), { id: DOZEN });
        editor.update({ discountPct: '3.333333', taxId: 'gst17', description: 'By Friday' });
      }
      // A document that is on credit by its kind takes no payment, so it is done here.
      if (editor.kind.isCreditOnlyDoc) return;
      editor.chooseBankAccount(BANK);
      editor.typeReceived('200', true);
    });
    // The documents were stored with one discount and one tax for the whole. Now the shop wants
    // both in the rows, which must not change what is stored.
    changeEverySetting(true);
    await expectUnchangedBySaving(docKey);
  },
);

// The wholesale price counts the pieces of both Soap rows. With 8 in the second row there are 9,
// at 100 each, which is 900; with 19 there are 20 at 90, which is 1800. The other case starts at
// 18, so 19 pieces at 90 are 1710, and falls back to 900 when the row goes down to 8.
it.each([
  ['8', [900, 1800, 900]],
  ['18', [1710, 1800, 900]],
])('prices all pieces of an item anew when one of its rows has %s and gets more, or fewer', async (qty, subtotals) => {
  setSettings({ toggles: { txn_negative_stock: true } });
  await store('sale-invoices', (editor) => {
    editor.pick(CUSTOMER);
    editor.enter(SOAP, { qty: String(Number(qty) + 1) });
    editor.openSerialPicker(editor.keyOf(SOAP));
    editor.closeSerialPicker('S1');
  });
  const editor = reopen('sale-invoices');
  // Picking a serial number gave one piece a row of its own, and the rest of the quantity stayed
  // in the other row.
  const [withSerial, others] = editor.getState().draft.rows;
  const seen = [qty, '19', '8'].map((changed) => {
    editor.setRow(others?.key ?? '', { qty: changed });
    return editor.getState().figures.subtotal;
  });
  expect([withSerial?.serial, seen]).toEqual(['S1', subtotals]);
});

// Where serial numbers show, 3 pieces become one row with S1 and one with the other 2. Where they
// don't, the row stays whole and keeps S1, since nobody could see why it was split.
it.each([
  [true, ['1 S1', '2 ']],
  [false, ['3 S1']],
])(
  'leaves a stored serial number to one piece when more are typed, if serial numbers show: %s',
  async (shows, rows) => {
    await store('sale-invoices', (editor) => {
      editor.pick(CUSTOMER);
      editor.enter(SOAP);
      editor.openSerialPicker(editor.keyOf(SOAP));
      editor.closeSerialPicker('S1');
    });
    setSettings({ checks: { ai_serialTracking: shows } });
    const editor = reopen('sale-invoices');
    editor.setRow(editor.keyOf(SOAP), { qty: '3' });
    editor.leaveQty();
    // Drops rows in which no item was chosen.
    const items = editor.getState().draft.rows.filter(({ itemId }) => itemId !== null);
    expect(items.map(({ qty, serial }) => `${qty} ${serial}`)).toEqual(rows);
  },
);

it('asks about a corrected sale only what it takes beyond its own pieces', async () => {
  const serials = [{ serialNo: 'S1' }, { serialNo: 'S2' }];
  // There are exactly two pieces, each with its number. Once both sales below are stored none is
  // left, and a corrected sale has just its own piece to draw on.
  await books.writeElsewhere({ kind: 'updateItem', ...itemEditOf(getItemById(SOAP)!, { stock: 2, serials }) });
  const sell = (serialNo: string) =>
    store('sale-invoices', (editor) => {
      editor.pick(CUSTOMER);
      editor.enter(SOAP);
      editor.openSerialPicker(editor.keyOf(SOAP));
      editor.closeSerialPicker(serialNo);
    });
  await sell('S1');
  const editor = reopen('sale-invoices');
  // Stored while the first sale is already open in `editor`, which has to take notice of it.
  await sell('S2');
  const correct = async (serialNo: string, qty: string) => {
    editor.openSerialPicker(editor.keyOf(SOAP));
    editor.closeSerialPicker(serialNo);
    editor.setRow(editor.keyOf(SOAP), { qty });
    // The save isn't awaited yet, because it stops at the question. The doubt is read straight
    // after the call, and the answer "no" lets the save end without storing, so that the same
    // editor can be used for the next try.
    const saved = editor.save(false);
    const { doubt } = editor.getState();
    editor.answerDoubt(false);
    await saved;
    return doubt?.message;
  };
  // S2 went with the other sale, so it is asked about. With 2 pieces and no number, one is covered
  // by the sale's own piece and the second isn't in stock.
  expect(await correct('S2', '1')).toBe('Soap S2 was sold before.');
  expect(await correct('', '2')).toBe('Soap: none in stock.');

  // Taken off and scanned again, it is the same piece.
  editor.removeRow(editor.keyOf(SOAP));
  editor.enter(SOAP);
  expect(editor.availableSerialsFor(editor.keyOf(SOAP), getItemById(SOAP)!)).toEqual(['S1']);
  expect(await correct('S1', '1')).toBeUndefined();
});

it('keeps the taxes and discounts of the rows, and a total that was rounded, also through an edit', async () => {
  setSettings({ txnEntry: { itemWiseTax: true, itemWiseDiscount: true } });
  await store('sale-invoices', (editor) => {
    editor.choosePaymentMethod('cash');
    editor.enter(SOAP, { qty: '2', discountPct: '10', taxId: 'gst17' });
    editor.enter(TEA, { taxId: 'gst5' });
    editor.update({ roundOff: true });
  });
  changeEverySetting(false);
  // Switched off again, since `changeEverySetting` turned it on. What rounds the total from here
  // on is the document's own choice.
  setSettings({ toggles: { txn_auto_round: false } });
  await expectUnchangedBySaving('sale-invoices');

  const editor = reopen('sale-invoices');
  // 180 and 17 % are 210.6; 40 and 5 % are 42.
  editor.setRow(editor.keyOf(TEA), { qty: '2' });
  // 210.6 and 42 make 252.6, which is rounded to 253.
  expect(editor.total()).toBe(253);
  // Choosing the same tax again takes its rate of today, so 40 and 6 % are 42.4. Soap wasn't
  // touched and keeps its stored 17 %.
  editor.setRow(editor.keyOf(TEA), { taxId: 'gst5' });
  editor.update({ roundOff: false });
  expect(editor.total()).toBe(210.6 + 42.4);
  editor.setRow(editor.keyOf(SOAP), { taxId: 'none' });
  expect(editor.total()).toBe(222.4);
});

it('takes a tax and a discount in the rows of an invoice that was an order, where the shop has them there', async () => {
  const [soap, tea] = [
    { itemId: SOAP, qty: 2, unitId: 0, price: 100 },
    { itemId: TEA, qty: 1, unitId: 0, price: 50 },
  ];
  const order = { items: [soap, tea], subtotal: 250, discount: 0, tax: 0, taxRate: 0, total: 250 };
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('sale-invoices', order) });
  // Switched on after the invoice was stored without tax or discount, so its rows have none of
  // their own when it is opened.
  setSettings({ txnEntry: { itemWiseTax: true, itemWiseDiscount: true } });
  const editor = reopen('sale-invoices');
  editor.setRow(editor.keyOf(SOAP), { discountPct: '10', taxId: 'gst17' });
  editor.setRow(editor.keyOf(TEA), { taxId: 'gst5' });
  // 180 and 17 %, 50 and 5 %.
  expect(editor.total()).toBe(263.1);
});

it('lets each stored value go only when its own row, control or party changes', async () => {
  // Leaves a price of 15 for Tea with this party, which comes up further down when the party is
  // chosen with party rates on.
  await store('sale-invoices', (editor) => {
    editor.pick(SUPPLIER);
    editor.enter(TEA, { price: '15' });
  });
  const items = [
    { itemId: SOAP, qty: 10, unitId: 0, price: 100 },
    { itemId: TEA, qty: 10, unitId: 0, price: 20 },
  ];
  // 1200 less 40 is 1160, and 10 % of that is 116, which makes 1276. The rate is stored without a
  // tax from the list, so the draft shows "none" and still has to charge the 10 %.
  const sums = { subtotal: 1200, discount: 40, tax: 116, taxRate: 10, total: 1276 };
  await books.writeElsewhere({
    kind: 'postLedgerTxn',
    draft: draftOf('sale-invoices', { items, ...sums, date: todayStr() }),
  });
  setSettings({ checks: { it_partyRate: true } });
  const editor = reopen('sale-invoices');
  expect(editor.getState().draft).toMatchObject({ discountPct: '3.3333', taxId: 'none', received: '1276' });

  editor.enter(EGGS, { price: '1500' });
  // The new row makes the subtotal 2700. The stored discount, a thirtieth, takes off 90, and 10 %
  // on 2610 gives 2871. So both still hold for a row that was added.
  expect(editor.total()).toBe(2871);
  editor.removeRow(editor.keyOf(EGGS));
  editor.typeParty('Asi');
  // The same party comes back after its name was half deleted, so no price may change.
  editor.pick(CUSTOMER);
  expect(editor.rows()).toEqual(['10 Piece Soap 100', '10 Box Tea 20']);
  // Soap changes its own quantity and keeps 100, as that isn't the list price for 10 pieces and so
  // counts as typed. The other party then changes the price of Tea alone.
  editor.setRow(editor.keyOf(SOAP), { qty: '11' });
  editor.pick(SUPPLIER);
  expect(editor.rows()).toEqual(['11 Piece Soap 100', '10 Box Tea 15']);
  // 1100 and 150 are 1250. Without the discount, but still with the stored 10 %, that is 1375.
  editor.update({ discountPct: '' });
  expect(editor.total()).toBe(1375);
  // The draft says "none" already, but choosing it is a decision, and it lets the stored rate go.
  editor.update({ taxId: 'none' });
  expect(editor.total()).toBe(1250);
});

it('corrects how a sale was paid and leaves its tax, where the authority has another rate for cards', async () => {
  const taxIntegration = { ...DEFAULTS.taxIntegration, status: 'active', integrationType: 'SRB' } as const;
  setSettings({ taxIntegration });
  await store('sale-invoices', (editor) => {
    editor.choosePaymentMethod('cash');
    editor.enter(SOAP);
  });
  // The cash sale was stored at 108, which is 100 and 8 of tax. Paid by bank, the authority's rate
  // would be another, yet the stored one holds: all 108 leave the cash and reach the account,
  // which had 5000.
  const editor = reopen('sale-invoices');
  editor.choosePaymentMethod('bank');
  await editor.save(false);
  expect([books.shop.cash(), books.shop.bank()]).toEqual([0, 5108]);
});

it('takes back with its party only a price that nobody typed', async () => {
  setSettings({ checks: { it_partyRate: true } });
  const invoices: [string, Parameters<TestEditor['enter']>[1]][] = [
    ['15', { price: '15' }],
    // The party's own price by now.
    ['20', {}],
  ];
  // The order counts. The first invoice gives the party its price of 15, typed by hand, and keeps
  // it for another party. The second is filled with that 15 by the program, so it goes back to the
  // list price of 20 when the party changes.
  for (const [priceForAnother, typed] of invoices) {
    await store('sale-invoices', (editor) => {
      editor.pick(SUPPLIER);
      editor.enter(TEA, typed);
    });
    const editor = reopen('sale-invoices');
    expect(editor.rows()).toEqual(['1 Box Tea 15']);
    editor.pick(CUSTOMER);
    expect(editor.rows()).toEqual([`1 Box Tea ${priceForAnother}`]);
  }
});

it('shows a sold box as a box again, whose price is none for single pieces', async () => {
  setSettings({ checks: { it_partyRate: true } });
  const changeEggs = async (changes: { packQty?: number; boxPrice: number }): Promise<void> => {
    const opened = getItemById(EGGS);
    if (opened) await books.writeElsewhere({ kind: 'updateItem', id: EGGS, opened, changes });
  };
  await changeEggs({ packQty: 24, boxPrice: 110 });
  await store('sale-invoices', (editor) => {
    editor.pick(CUSTOMER);
    editor.enter(EGGS);
    editor.setRowUnit(editor.keyOf(EGGS), { id: BOX_UNIT_ID });
  });
  // Raised after the box was sold at 110, so that a row priced anew would show itself by 115.
  await changeEggs({ boxPrice: 115 });
  await expectUnchangedBySaving('sale-invoices');
  const editors = [reopen('sale-invoices'), openEditor('sale-invoices')];
  for (const editor of editors) {
    editor.pick(CUSTOMER);
    editor.enter(EGGS);
  }
  // The box keeps its stored 110 and stands beside a single piece at 5. The price of the box must
  // not become the party's price for a piece, neither in this invoice nor in a new one.
  expect(editors.map((editor) => editor.rows())).toEqual([['1 Box Eggs 110', '1 Piece Eggs 5'], ['1 Piece Eggs 5']]);
});

it('keeps what a purchase was paid with, from nobody in particular or with a payment that came meanwhile', async () => {
  await store('purchase-bills', (editor) => {
    editor.enter(SOAP);
    editor.choosePaymentMethod('cash');
    editor.typeReceived('70');
  });
  await expectUnchangedBySaving('purchase-bills');

  await store('purchase-bills', (editor) => {
    editor.pick(SUPPLIER);
    editor.enter(SOAP, { qty: '10' });
    editor.chooseBankAccount(BANK);
    editor.typeReceived('200');
  });
  // Opened before the payment of 100, so its draft knows nothing of it. The bill is 700, of which
  // 200 were paid by bank. Saving must leave 400 open, so the payment still counts, and must not
  // take the 200 from the account twice.
  const editor = reopen('purchase-bills');
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('payment-out', { total: 100 }) });
  await editor.save(false);
  expect([getTxnByRef('BILL-2')?.open, getPartyById(SUPPLIER)?.balance, books.shop.bank()]).toEqual([400, -400, 4800]);
});

it('corrects a purchase on credit to which a part of a payment went', async () => {
  // The payment of 29000 settles the older bill whole and leaves 4757.84 for the newer one, the
  // one reopened. Amounts like these don't come out even in binary fractions, and a remainder in
  // the last digits must not turn into a fault.
  for (const total of [24242.16, 60412.79]) {
    const items = [{ itemId: SOAP, qty: 1, unitId: 0, price: total }];
    const draft = draftOf('purchase-bills', { items, total, balance: total, paymentMethod: 'credit' });
    await books.writeElsewhere({ kind: 'postLedgerTxn', draft });
  }
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('payment-out', { total: 29000 }) });
  const editor = reopen('purchase-bills');
  expect(editor.getState().draft.received).toBe('');
  await editor.save(false);
  expect([editor.fault(), editor.calls.saved]).toEqual([null, 1]);
});

it.each([
  ['sale-invoices', 'payment-in', CUSTOMER],
  ['purchase-bills', 'payment-out', SUPPLIER],
] as const)(
  'tells what a later payment settled of %s, and asks before more than the rest is paid',
  async (bill, payment, partyId) => {
    const write = (draft: LedgerDraft) => books.writeElsewhere({ kind: 'postLedgerTxn', draft });
    // The early date puts this bill first in line. Of the 1400 paid later, 1000 go to it and 400
    // to the new one.
    await write(draftOf(bill, { ref: 'OLD', date: '09/03/2025', partyId, balance: 1000, paymentMethod: 'credit' }));
    await write(draftOf(bill, { ref: 'NEW', partyId, balance: 1000, paymentMethod: 'credit' }));
    // Looked up at each call, as every edit stores the bill anew and an older record would be out
    // of date.
    const doc = () => getTxnByRef('NEW') ?? expect.unreachable();
    const settledOf = (editor: TestEditor) => editor.settled(editor.getState().draft.id, partyId);
    expect(settledOf(openEditor(bill, doc()))).toBeUndefined();
    await write(draftOf(payment, { partyId, total: 1400 }));

    const editor = openEditor(bill, doc());
    expect(settledOf(editor)).toEqual({ by: DOC_CONFIG[payment].records[0]?.ref, amount: 400 });
    editor.choosePaymentMethod('cash');
    editor.typeReceived('600');
    await editor.save(false);
    // 400 settled and 600 paid now make up the 1000, so there is nothing to ask. Nothing stays
    // open, and the party's balance is 0.
    expect([editor.asked, doc().open, getPartyById(partyId)?.balance]).toEqual([[], undefined, 0]);

    const again = openEditor(bill, doc());
    again.typeReceived('1100');
    await again.save(false);
    expect(again.asked).toEqual([
      expect.stringMatching(/^Rs 400 of it is settled by .* Rs 400 would be paid once more/),
    ]);
  },
);

it('shows each payment in the bank under the number that its list has, also after an edit', async () => {
  for (const docKey of ['payment-in', 'payment-in', 'payment-out'] as const) {
    await store(docKey, (editor) => {
      editor.pick(CUSTOMER);
      editor.chooseBankAccount(BANK);
      editor.typeReceived('100');
    });
  }
  await reopen('payment-in').save(false);
  // Payments in and out share one row of numbers, so the one that went out is DEP-3. The edit
  // stores the second payment anew, and it still has to be DEP-2, in its list as well as in the
  // bank.
  expect(DOC_CONFIG['payment-in'].records.map(({ ref }) => ref)).toEqual(['DEP-2', 'DEP-1']);
  expect(BANK_TXNS[BANK]?.map(({ ref }) => ref).sort()).toEqual(['DEP-1', 'DEP-2', 'DEP-3']);
});

it('keeps a line that was stored without a unit', async () => {
  await books.writeElsewhere({ kind: 'createItem', form: { name: 'String', stock: 5, size: '5 m' } });
  const items = [{ itemId: getItemsByText('String')[0]?.id ?? 0, qty: 2, unitId: 0, price: 500 }];
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { items }) });
  const editor = reopen('sale-invoices');
  // The size belongs to the item and must not slip into the row as its unit.
  expect(editor.getState().figures.rows[0]).toMatchObject({
    row: { item: 'String', unit: '' },
    item: { size: '5 m' },
  });
  await editor.save(false);
  expect([editor.lastToast(), failures]).toEqual(['Sale Invoice saved: For Asif', []]);
});

it('names an item that was deleted since', async () => {
  await store('sale-invoices', (editor) => {
    editor.pick(CUSTOMER);
    editor.enter(SOAP);
  });
  await books.writeElsewhere({ kind: 'deleteItem', id: SOAP });
  const editor = reopen('sale-invoices');
  await expect.poll(editor.rows).toEqual(['1 Piece Soap 100']);
  // A row whose item is gone is still checked like any other, so the quantity can't be left out.
  editor.setRow(editor.keyOf(SOAP), { qty: '' });
  await editor.save(false);
  expect(editor.fault()).toBe('qty: Enter a quantity greater than zero, or remove the row with Ctrl+Delete');
});

it.each(['sale-invoices', 'payment-in'] as const)(
  'keeps %s paid into a bank account that was deleted since',
  async (docKey) => {
    const { shop } = books;
    await books.writeElsewhere({
      kind: 'postLedgerTxn',
      draft: draftOf(docKey, { total: 1000, paymentMethod: 'bank', bankAccountId: BANK }),
    });
    await books.writeElsewhere({ kind: 'deleteBankAccount', id: BANK });
    // Taken after the account was deleted. Saving must not move the money to another account, nor
    // bring back the deleted one.
    const accounts = shop.rows('SELECT a_id, a_balance FROM accounts');
    const editor = reopen(docKey);
    await editor.save(false);
    expect([editor.lastToast(), failures]).toEqual([expect.stringContaining(' saved'), []]);
    expect(shop.rows('SELECT a_id, a_balance FROM accounts')).toEqual(accounts);
  },
);

it('keeps a party that was deleted since', async () => {
  await store('sale-invoices', (editor) => {
    editor.pick(CUSTOMER);
    editor.enter(SOAP);
  });
  await books.writeElsewhere({ kind: 'deleteParty', id: CUSTOMER });
  const editor = reopen('sale-invoices');
  // Leaving the box with its name untouched must not count as typing a party that isn't in the
  // list.
  editor.leaveParty();
  await editor.save(false);
  expect([editor.calls.saved, getTxnByRef('INV-1')?.partyId]).toEqual([1, CUSTOMER]);
});

it.each([...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS])(
  'refuses %s that another window has edited meanwhile, and keeps the draft',
  async (docKey) => {
    await store(docKey, (editor) => {
      editor.pick(CUSTOMER);
      if (editor.kind.kind === 'doc') editor.enter(SOAP);
      else editor.typeReceived('500');
    });
    // Both editors start from the same stored state. The first to save wins, and the other must
    // not write over it.
    const slow = reopen(docKey);
    const quick = reopen(docKey);
    if (quick.kind.kind === 'doc') quick.setRow(quick.keyOf(SOAP), { qty: '2' });
    else quick.typeReceived('600');
    await quick.save(false);
    const before = figuresOfShop(docKey);
    await slow.save(false);
    expect(failures.map(({ body }) => body)).toEqual([expect.stringContaining('changed or deleted since')]);
    // The refused editor is neither closed nor printed, and its lock is gone, so work on the draft
    // can go on.
    expect([slow.calls, slow.printed, slow.getState().lock]).toEqual([{ saved: 0, closed: 0 }, [], null]);
    expect(figuresOfShop(docKey)).toEqual(before);
  },
);

// The last number is how many documents are left. A proforma is used up by the sale, while an
// order stays in its list; in both cases the older draft is refused.
it.each([
  ['proforma', 'converted, changed or deleted', 0],
  ['sale-order', 'changed or deleted since', 1],
] as const)('neither changes nor brings back a %s that was sold meanwhile', async (docKey, reason, left) => {
  await store(docKey, (editor) => {
    editor.pick(CUSTOMER);
    editor.enter(SOAP);
  });
  const editor = reopen(docKey);
  // Fails at once if the document wasn't stored. The defaults fill in what it may lack: the whole
  // total is open, on credit.
  const [{ date, items, total, balance = total, paymentMethod = 'credit', __src } = expect.unreachable()] =
    getNonLedgerDocs(docKey);
  const draft = draftOf('sale-invoices', { date, items, total, balance, paymentMethod });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft, converts: __src });
  await editor.save(false);
  expect(failures.map(({ body }) => body)).toEqual([expect.stringContaining(reason)]);
  expect([editor.calls.saved, DOC_CONFIG[docKey].records.length]).toEqual([0, left]);
});

it('saves an invoice that was deleted meanwhile as a new one', async () => {
  for (const item of [SOAP, TEA]) {
    await store('sale-invoices', (editor) => {
      editor.pick(CUSTOMER);
      editor.enter(item);
    });
  }
  // The last of the list is the older invoice, INV-1 with Soap. After its deletion the save gives
  // it the next free number, INV-3.
  const first = DOC_CONFIG['sale-invoices'].records.at(-1);
  const editor = openEditor('sale-invoices', first);
  if (first) await removeLedgerTxnAction(first.__src);
  await editor.save(false);
  // The deletion put the piece of Soap back and the save took it again, so one of 100 is missing
  // and not two.
  expect([DOC_CONFIG['sale-invoices'].records.map(({ ref }) => ref), books.shop.stock(SOAP)]).toEqual([
    ['INV-3', 'INV-2'],
    99,
  ]);
});

it.each([false, true])('is for today after "Save & New" of an old invoice, with back-dating %s', async (backdate) => {
  setSettings({ toggles: { txn_backdate: backdate } });
  await books.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { ref: 'INV-7' }) });
  const editor = reopen('sale-invoices');
  await editor.save(true);
  // Nothing of the old invoice may stay in the new draft, least of all its date, with or without
  // back-dating. The new one is INV-8 and doesn't replace INV-7.
  expect(editor.getState().draft).toMatchObject({ date: '', party: '', received: '', paymentMethod: 'cash' });
  editor.enter(TEA);
  await editor.save(false);
  expect(DOC_CONFIG['sale-invoices'].records.map(({ ref, total }) => [ref, total])).toEqual([
    ['INV-8', 20],
    ['INV-7', 1000],
  ]);
  expect(books.events).toHaveLength(1);
});

it('counts a corrected quantity in packs of the day, and in those of today once the unit was chosen anew', async () => {
  const { shop, item, writeElsewhere } = books;
  await store('purchase-bills', (editor) => {
    editor.pick(SUPPLIER);
    editor.enter(EGGS, { qty: '3' });
    editor.setRowUnit(editor.keyOf(EGGS), { id: DOZEN });
  });
  // A pack holds 2 eggs at this time, so 3 packs bring the stock from 100 to 106.
  expect(shop.stock(EGGS)).toBe(106);
  // From now on a pack holds 10, as one egg is a tenth of it.
  await writeElsewhere({ kind: 'updateItem', ...itemEditOf(item(EGGS), { conversionRate: 0.1 }) });
  const correct = async (change: (editor: TestEditor) => void) => {
    const editor = reopen('purchase-bills');
    change(editor);
    await editor.save(false);
    return shop.stock(EGGS);
  };
  // Only the quantity changes, so the pack of the day still counts: 4 times 2 makes 108.
  expect(await correct((editor) => editor.setRow(editor.keyOf(EGGS), { qty: '4' }))).toBe(108);
  const chooseAgain = (editor: TestEditor) => {
    for (const id of [PIECE, DOZEN]) editor.setRowUnit(editor.keyOf(EGGS), { id });
  };
  // Choosing another unit and then the pack again takes its size of today: 4 times 10 makes 140.
  expect(await correct(chooseAgain)).toBe(140);
});

it('adds a pack of today beside one that was sold when it held less', async () => {
  const { shop, item, writeElsewhere } = books;
  await store('sale-invoices', (editor) => {
    editor.pick(CUSTOMER);
    editor.insertBoxItem(item(EGGS));
  });
  await writeElsewhere({ kind: 'updateItem', ...itemEditOf(item(EGGS), { conversionRate: 0.1 }) });
  const editor = reopen('sale-invoices');
  // The second scan has to find the row that the first one made, and not the stored row, whose
  // pack has another size.
  for (const _scan of [1, 2]) editor.insertBoxItem(item(EGGS));
  expect(editor.rows()).toEqual(['1 Dozen Eggs 10', '2 Dozen Eggs 50']);
  await editor.save(false);
  // 10 for the old pack and 2 times 50 for the new ones are 110. The stock falls by 2 and by 20
  // eggs, from 100 to 78.
  expect([getTxnByRef('INV-1')?.total, shop.stock(EGGS)]).toEqual([110, 78]);
});
