/*
 * Runs whole sales through the checkout and then looks at what came of them: the books, the shop's
 * database, the toasts and the receipts. `openTill` gives a test its till and the shop behind it,
 * and the test works `till.checkout` as a page would. `onWrite` puts a handler in front of the
 * till's writes, which is how a test scans, cancels or fails in the middle of a save, and
 * `writeElsewhere` writes as another till. Reading `titles()` also empties it. Settings and
 * `failures` are shared by the tests, so both are set back before each one.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { UnansweredError } from '#bridge/client';
import { getPartyById, getTxnByRef, todayStr, subscribe } from '#data/books';
import { resetSettings, setSettings } from '#data/settings/settingsStore';
import type { ToastMessage } from '#kit/toasts/notify';
import { formatDMY } from '#shared/rules/dates';
import type { TaxSubmitResult } from '#shared/tax/invoice';
import { BANK, CUSTOMER, EGGS, PIECE, SOAP, TEA, draftOf } from '#shared/erp/write/testShop';
import { openTill } from './testTill';

/**
 * Toasts sent through the `notify` module itself, such as that of a failed write. Those that the
 * checkout sends through its services are in `till.toasts`.
 */
const failures: ToastMessage[] = [];
// Vitest lifts this call above the imports. That works because `failures` is touched only when a
// toast is sent, and by then it exists.
vi.mock('#kit/toasts/notify', () => ({ notify: (message: ToastMessage) => failures.push(message) }));
beforeEach(async () => {
  // Emptied in place, because the mock holds on to this very array.
  failures.length = 0;
  await resetSettings().catch(() => undefined);
});

/**
 * A box is 12 pieces for Rs 110, while 12 single ones at Rs 10 come to Rs 120. The tests can tell
 * by the price which unit was sold.
 */
const SOAP_IN_BOXES = `UPDATE products SET pack_quantity = 12, pack_sale_price = 110, box_barcode = 'BOXSOAP' WHERE id = ${SOAP}`;

it('sells for cash: the stock, the cash and the numbers follow', async () => {
  const till = await openTill(({ db }) => db.exec(SOAP_IN_BOXES));
  // Neither case nor surrounding spaces matter to a scan. The two single soaps share a row, and
  // the box gets its own because its unit is another.
  for (const code of ['SOAP', ' soap ', 'boxsoap', 'tea']) till.checkout.applyBarcode(code);
  expect(till.rows()).toEqual(['2 Piece Soap 10', '1 Box Soap 110', '1 Box Tea 20']);
  till.checkout.update({ discountPct: '10', taxId: 'gst17' });
  const { grandTotal, balance } = till.checkout.getState().figures;
  // 2 × 10 + 110 + 20 = 150; less 10 % is 135; with 17 % tax 157.95.
  expect([grandTotal, balance, till.checkout.getState().draft.received]).toEqual([157.95, 0, '157.95']);

  await till.checkout.completeSale();
  expect(till.titles().slice(-1)).toEqual(['Sale completed: INV-1 · Rs 157.95']);
  // Soap started at 100 pieces: 2 single ones and a box of 12 leave 86.
  expect([till.shop.stock(SOAP), till.shop.stock(TEA), till.shop.cash()]).toEqual([86, 99, 157.95]);
  // The box is posted as 12 pieces at 110 / 12 each, and a sale that names no party is under party
  // 0.
  expect(getTxnByRef('INV-1')).toMatchObject({
    date: todayStr(),
    partyId: 0,
    subtotal: 150,
    discount: 15,
    total: 157.95,
    paid: 157.95,
    taxAuthorityStatus: 'not_applicable',
    items: [
      { itemId: SOAP, qty: 2, unitId: PIECE, price: 10 },
      { itemId: SOAP, qty: 12, unitId: PIECE, price: 110 / 12 },
      { itemId: TEA, qty: 1 },
    ],
  });
  // `item_count` counts rows: it is 3, though four codes were scanned and 14 pieces of soap were
  // sold.
  expect(till.events).toEqual([['sale_completed', { value: 157.95, currency: 'PKR', item_count: 3 }]]);
  expect([till.rows(), till.printed.length, till.checkout.getState().saving]).toEqual([[], 1, false]);

  // Save was pressed once too often, which is no sale without items.
  await till.checkout.completeSale();
  // An empty cart is passed over in silence only within `SAME_PRESS_MS` of the last stored sale.
  // Later, the same press would be told to add an item.
  expect(till.titles()).toEqual([]);
  till.checkout.applyBarcode('tea');
  till.checkout.typeReceived('50');
  await till.checkout.completeSale();
  expect(till.titles().slice(-1)).toEqual(['Sale completed: INV-2 · Rs 20 · Change Rs 30']);
  expect(getTxnByRef('INV-2')?.total).toBe(20);
});

it('rounds off as the shop does now, unless the cashier has said otherwise, and tells what it charges', async () => {
  const till = await openTill();
  // Sells one soap at Rs 398.8 and returns the last toast. Without an argument, rounding is left
  // to the setting.
  const sell = async (change = {}) => {
    till.checkout.applyBarcode('soap');
    till.checkout.setRow(till.keyOf(SOAP), { price: '398.8' });
    till.checkout.update(change);
    await till.checkout.completeSale();
    return till.titles().at(-1);
  };
  // The empty sale was there before each change.
  setSettings({ toggles: { txn_auto_round: true } });
  // `hasUnsaved` compares the cart with a new sale made now, so a setting that changed after the
  // cart was made must not look like something typed.
  expect(till.checkout.hasUnsaved()).toBe(false);
  // The entries are worked out in order, so the cash is read after both sales: 399 + 398.8 =
  // 797.8.
  expect([await sell(), await sell({ roundOff: false }), till.shop.cash()]).toEqual([
    'Sale completed: INV-1 · Rs 399',
    'Sale completed: INV-2 · Rs 398.8',
    797.8,
  ]);
  setSettings({ toggles: { txn_auto_round: false } });
  expect(await sell()).toBe('Sale completed: INV-3 · Rs 398.8');
});

// A case has the settings, what is typed, and then the subtotal, discount, tax and total that the
// books must hold.
it.each<[string, object, (till: Awaited<ReturnType<typeof openTill>>) => void, number[]]>([
  [
    // 2 × 110 = 220, less 10 % 198, tax 33.66; 3 × 20 = 60, less 5 % 57, tax 2.85; 7 × 5 = 35. 326.51 in all.
    'with a discount and a tax for each row, to whole rupees',
    { itemWiseDiscount: true, itemWiseTax: true },
    ({ checkout, keyOf }) => {
      checkout.setRow(keyOf(SOAP), { qty: '2', discountPct: '10', taxId: 'gst17' });
      checkout.setRow(keyOf(TEA), { qty: '3', discountPct: '5', taxId: 'gst5' });
      checkout.setRow(keyOf(EGGS), { qty: '7' });
      // Rounding moves the total alone: 315 − 25 + 36.51 = 326.51 becomes 327, and the tax stays
      // 36.51.
      checkout.update({ roundOff: true });
    },
    [315, 25, 36.51, 327],
  ],
  [
    // 110 + 20 + 2.5 × 5 = 142.5, less 8 % 131.1; the tax is 17 % of 101.2 and 5 % of 18.4.
    'with one discount and a tax for each row',
    { itemWiseTax: true },
    ({ checkout, keyOf }) => {
      checkout.setRow(keyOf(SOAP), { taxId: 'gst17' });
      checkout.setRow(keyOf(TEA), { taxId: 'gst5' });
      checkout.setRow(keyOf(EGGS), { qty: '2.5' });
      // The taxes are 17.204 and 0.92. Their sum of 18.124 is stored as 18.12, and 131.1 + 18.12 =
      // 149.22.
      checkout.update({ discountPct: '8' });
    },
    [142.5, 11.4, 18.12, 149.22],
  ],
  [
    // 36 × 9 wholesale = 324, + 20 + 5 = 349, less 24.5 % of the tea alone.
    'with boxes at the wholesale price and one row at a discount',
    { itemWiseDiscount: true },
    ({ checkout, keyOf }) => {
      // Three boxes are 36 pieces, just enough for the wholesale price of Rs 9 a piece.
      checkout.setRow(keyOf(SOAP), { qty: '3' });
      checkout.setRow(keyOf(TEA), { discountPct: '24.5' });
    },
    [349, 4.9, 0, 344.1],
  ],
])('comes to what it does by hand %s', async (_how, txnEntry, enter, figures) => {
  setSettings({ txnEntry });
  // Wholesale begins at 36 pieces. The cases with one or two boxes, 12 or 24 pieces, still pay Rs
  // 110 a box.
  const till = await openTill(({ db }) => {
    db.exec(
      `${SOAP_IN_BOXES}; UPDATE products SET is_wholesale_enabled = 1, min_wholesale_qty = 36, wholesale_price = 9 WHERE id = ${SOAP}`,
    );
  });
  for (const code of ['boxsoap', 'tea', 'eggs']) till.checkout.applyBarcode(code);
  enter(till);
  await till.checkout.completeSale();
  const { subtotal, discount, tax, total } = getTxnByRef('INV-1') ?? {};
  // The cash comes fifth and has no figure in the list, so it is compared with the stored total.
  [subtotal, discount, tax, total, till.shop.cash()].forEach((figure, place) =>
    expect(figure).toBeCloseTo(figures[place] ?? total ?? NaN, 9),
  );
});

// Each case begins with a part of the question that is expected. The cart is one soap and one tea,
// Rs 30.
it.each([
  ['for this bill', (till: Awaited<ReturnType<typeof openTill>>) => till.checkout.update({ discountPct: '100' })],
  [
    'for Soap',
    (till) => {
      setSettings({ txnEntry: { itemWiseDiscount: true } });
      till.checkout.setRow(till.keyOf(SOAP), { discountPct: '100' });
    },
  ],
  ...['28/12/2099', '28/12/2017', formatDMY(new Date(Date.now() - 360 * 86_400_000))].map(
    (date): [string, (till: Awaited<ReturnType<typeof openTill>>) => void] => [
      `dated ${date}`,
      (till) => {
        setSettings({ toggles: { txn_backdate: true } });
        // One of the dates is counted back 360 days from today, so a date less than a year old is
        // asked about too, whenever the test runs.
        till.checkout.update({ date });
      },
    ],
  ),
  [
    'Rs 28 stay unpaid, on the account of Asif.',
    (till) => {
      till.checkout.typeParty('asif');
      // 30 − 2 = 28 stay unpaid.
      till.checkout.typeReceived('2');
    },
  ],
  [
    'Only Rs 30 are entered in the bank account. If it moved Rs 50,',
    (till) => {
      till.checkout.chooseBankAccount(BANK);
      // Of the Rs 50, only the Rs 30 of the sale go into the bank account. The question is about
      // the other 20.
      till.checkout.typeReceived('50');
    },
  ],
])('asks before it saves what is unlikely: %s', async (doubt, discount) => {
  const till = await openTill();
  for (const code of ['soap', 'tea']) till.checkout.applyBarcode(code);
  discount(till);
  // The cashier says no the first time and yes the second.
  for (const isMeant of [false, true]) {
    // Not awaited yet, because the save stays open until `answerDoubt`. The question is there as
    // soon as the call returns.
    const saved = till.checkout.completeSale();
    // A stock of 100 in the second round shows that the first answer stored nothing.
    expect([till.checkout.getState().doubt?.message, till.shop.stock(SOAP)]).toEqual([
      expect.stringContaining(doubt),
      100,
    ]);
    till.checkout.answerDoubt(isMeant);
    await saved;
  }
  expect(till.shop.stock(SOAP)).toBe(99);
});

it.each([['10'], [undefined]])(
  'stores the sums that the cashier confirms, whatever the office changes meanwhile, with Rs %s received',
  async (received) => {
    // `start` gets a bare event target as its window. It is taken away at the end, so that later
    // tests don't find it.
    vi.stubGlobal('window', new EventTarget());
    const till = await openTill();
    const stop = till.checkout.start();
    till.checkout.applyBarcode('soap');
    // The discount of a row doesn't count until discounts for each row are switched on, so 5 × 10
    // stays Rs 50 for now.
    till.checkout.setRow(till.keyOf(SOAP), { qty: '5', discountPct: '10' });
    till.checkout.typeParty('asif');
    till.checkout.update({ date: '28/12/2017' });
    if (received) till.checkout.typeReceived(received);
    const saved = till.checkout.completeSale();
    // The open cart follows the setting, and the screen goes from 50 to 45. `saveFor` took the
    // draft and its figures before it asked, so the Rs 50 that the cashier was asked about are
    // stored.
    setSettings({ txnEntry: { itemWiseDiscount: true } });
    expect(till.checkout.getState().figures.grandTotal).toBe(45);
    till.checkout.answerDoubt(true);
    await saved;
    expect(getTxnByRef('INV-1')).toMatchObject({ total: 50, paid: Number(received ?? 50) });
    stop();
    vi.unstubAllGlobals();
  },
);

it('asks about a phone that another till has sold since its serial number was picked', async () => {
  setSettings({ checks: { ai_serialTracking: true } });
  const till = await openTill(({ db }) =>
    db.exec(`INSERT INTO product_serials (product_id, serial_no) VALUES (${SOAP}, '3567'), (${SOAP}, '3568')`),
  );
  vi.stubGlobal('window', new EventTarget());
  const stop = till.checkout.start();
  // A serial number can be scanned like a barcode: it adds the soap with that number already
  // picked.
  till.checkout.applyBarcode('3567');
  const items = [{ itemId: SOAP, qty: 1, unitId: PIECE, price: 10, serialNo: '3567' }];
  // Another till sells the same piece while it is in this cart.
  await till.writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { items, total: 10 }) });
  const saved = till.checkout.completeSale();
  expect(till.checkout.getState().doubt?.message).toBe('Soap 3567 was sold before.');
  till.checkout.answerDoubt(false);
  await saved;
  // After the no, the number that was sold is no longer offered.
  expect(till.checkout.availableSerialsFor(till.keyOf(SOAP), till.item(SOAP))).toEqual(['3568']);
  stop();
  vi.unstubAllGlobals();
});

// After a no, the tea joins the sale that is still open. After a yes, the soap is stored and the
// tea begins the next sale.
it.each([
  [false, ['1 Piece Soap 10', '1 Box Tea 20']],
  [true, ['1 Box Tea 20']],
])('holds back what is scanned while it asks, for the next sale if the answer is %s', async (isMeant, rows) => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  till.checkout.update({ discountPct: '100' });
  const saved = till.checkout.completeSale();
  till.checkout.applyBarcode('tea');
  // The tea is not in the cart yet, so the question stays about the cart it was asked for.
  expect(till.rows()).toEqual(['1 Piece Soap 10']);
  till.checkout.answerDoubt(isMeant);
  await saved;
  expect(till.rows()).toEqual(rows);
});

it('sells on credit: the customer owes it', async () => {
  const till = await openTill(({ db }) =>
    db.exec(`UPDATE companies SET phone = '+923001234567' WHERE id = ${CUSTOMER}`),
  );
  till.checkout.applyBarcode('soap');
  // These Rs 4 don't count once the sale is on credit: no cash comes in, and the whole Rs 10 are
  // owed.
  till.checkout.typeReceived('4');
  till.checkout.choosePaymentMethod('credit');
  // Nothing is picked from the list. The typed name finds the customer in spite of its lower case
  // and the space before it.
  till.checkout.typeParty(' asif');
  await till.checkout.completeSale();
  expect([getPartyById(CUSTOMER)?.balance, till.shop.cash(), till.shop.stock(SOAP)]).toEqual([10, 0, 99]);
});

it('takes part of the money into a bank account, and the customer owes the rest', async () => {
  const till = await openTill();
  till.checkout.applyBarcode('tea');
  const asif = getPartyById(CUSTOMER);
  if (asif) till.checkout.pickParty(asif);
  till.checkout.chooseBankAccount(BANK);
  till.checkout.typeReceived('12.5', true);
  await till.checkout.completeSale();
  expect(till.titles().at(-1)).toBe('Sale completed: INV-1 · Rs 20 · Rs 7.5 stay unpaid · Asif');
  // The bank account held 5000 before. 20 − 12.5 = 7.5 are owed, and the cash is untouched.
  expect([getPartyById(CUSTOMER)?.balance, till.shop.bank(), till.shop.cash()]).toEqual([7.5, 5012.5, 0]);
});

it('says what is to be given back until the next sale is stored or the till is left', async () => {
  const till = await openTill();
  vi.stubGlobal('window', new EventTarget());
  const leave = till.checkout.start();
  till.checkout.applyBarcode('tea');
  const sell = async () => {
    // The first sale is a tea for Rs 20. The second has the tea scanned during the first save and
    // the soap scanned after it, Rs 30, so there is change both times.
    till.checkout.typeReceived('50', true);
    const saved = till.checkout.completeSale();
    // The next customer's items are scanned during the save, and after it.
    till.checkout.applyBarcode('tea');
    await saved;
    till.checkout.applyBarcode('soap');
    const said = till.toasts.findLast(({ title }) => title === 'Sale completed');
    // `Promise.race` takes the first entry that has settled, so the plain string wins only while
    // `until` is open. A toast without `until` would give undefined and fail as well.
    expect(await Promise.race([said?.until, 'still there'])).toBe('still there');
    return said;
  };
  const first = await sell();
  const second = await sell();
  // Resolves because the second sale was stored. Otherwise the test would hang here until it timed
  // out.
  await first?.until;
  leave();
  // No third sale follows, so it is leaving the till that ends this one.
  await second?.until;
  vi.unstubAllGlobals();
});

it('charges whole paisas', async () => {
  const till = await openTill(({ db }) => db.exec(`UPDATE products SET price = 33.3349 WHERE id = ${SOAP}`));
  till.checkout.applyBarcode('soap');
  await till.checkout.completeSale();
  expect(getTxnByRef('INV-1')).toMatchObject({ total: 33.33, paid: 33.33 });
  // Paid is compared with the rounded total. Against 33.3349, the sale would seem to lack Rs
  // 0.0049.
  expect(till.shop.number('SELECT payment_status = ? FROM sales', 'paid')).toBe(1);
});

it('sells each unit at its own price', async () => {
  // Half a dozen of the second unit make one egg, so that one dozen is two eggs.
  const till = await openTill();
  till.checkout.applyBarcode('eggs');
  const dozen = till.item(EGGS).secondaryUnitId;
  till.checkout.setRowUnit(till.keyOf(EGGS), { id: dozen });
  expect(till.rows()).toEqual(['1 Dozen Eggs 10']);
  await till.checkout.completeSale();
  // The row showed one dozen at Rs 10, and the books get two pieces at Rs 5.
  expect(getTxnByRef('INV-1')).toMatchObject({ total: 10, items: [{ qty: 2, unitId: PIECE, price: 5 }] });
  expect(till.shop.stock(EGGS)).toBe(98);
});

it('sells an item that is counted in boxes by its own unit, whatever was scanned', async () => {
  const till = await openTill(({ db }) =>
    db.exec(`UPDATE products SET pack_quantity = 1, box_barcode = 'BOXTEA' WHERE id = ${TEA}`),
  );
  // With one to the pack, a box is the item's own unit, so both barcodes count in the same row.
  for (const code of ['BOXTEA', 'tea']) till.checkout.applyBarcode(code);
  expect(till.rows()).toEqual(['2 Box Tea 20']);
  await till.checkout.completeSale();
  expect([till.shop.stock(TEA), till.shop.cash()]).toEqual([98, 40]);
});

it('keeps the cart when the sale is refused, and saves it with the next try', async () => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  // A handler that throws keeps the write from the database. One that returns, like the empty one
  // below, lets it go ahead.
  till.onWrite(async () => {
    throw new Error('The disk is full');
  });
  await till.checkout.completeSale();
  // The toast of the failure may come after `completeSale` has returned.
  await vi.waitFor(() =>
    expect(failures).toMatchObject([{ title: 'Could not save the transaction', body: 'The disk is full' }]),
  );
  expect([till.rows(), till.checkout.getState().saving, till.printed]).toEqual([['1 Piece Soap 10'], false, []]);
  till.onWrite(async () => {});
  await till.checkout.completeSale();
  // The refused try used up neither the number nor any stock.
  expect([getTxnByRef('INV-1')?.total, till.shop.stock(SOAP)]).toEqual([10, 99]);
});

// The cases differ in what the database holds when the answer is lost: this sale, nothing, or an
// equal sale of another till, which has taken INV-1 by then.
it.each([
  ['had stored it', 'this sale', 'INV-1', 99],
  ['had not stored it', 'nothing', 'INV-1', 99],
  ['had stored another till’s sale just like it', 'its twin', 'INV-2', 98],
])('stores a sale once when the program ended before it could answer, and %s', async (_, stored, ref, stock) => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  till.onWrite(async (op, store) => {
    // Replaced first, so that only one try is cut off and the next one gets through.
    till.onWrite(async () => {});
    if (stored === 'this sale') await store();
    if (stored === 'its twin') await till.writeElsewhere(op);
    throw new UnansweredError('TAVO was started again.');
  });
  await till.checkout.completeSale();
  // This sale takes one soap in all three cases. The stock of 98 has lost the twin's soap as well.
  expect([till.rows(), failures, till.printed[0]?.ref, till.shop.stock(SOAP)]).toEqual([[], [], ref, stock]);
});

it('says that it doesn’t know, and takes no second number, when the program ends at every try', async () => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  // This handler is never replaced, so a second try loses its answer too.
  till.onWrite(async (_op, store) => {
    await store();
    throw new UnansweredError('Look whether your last change was saved.');
  });
  await till.checkout.completeSale();
  // The first try did store the sale, and the stock shows it once although no answer came back.
  expect([failures, till.shop.stock(SOAP)]).toMatchObject([[{ body: 'Look whether your last change was saved.' }], 99]);
});

it('takes the next number when another till was quicker', async () => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  // The other till writes the same sale first and gets INV-1. Then this till's own write goes
  // ahead and finds the number taken.
  till.onWrite(async (op) => {
    till.onWrite(async () => {});
    await till.writeElsewhere(op);
  });
  await till.checkout.completeSale();
  expect([failures, till.rows(), till.printed[0]?.ref]).toEqual([[], [], 'INV-2']);
  expect(till.shop.rows('SELECT reference_no AS ref FROM sales')).toEqual([{ ref: 'INV-1' }, { ref: 'INV-2' }]);
});

it('sells once when the page fails to show the stored sale', async () => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  const stop = subscribe(() => {
    // Breaks only while more than 96 are in stock. If each failure led to another sale, that would
    // end at 96, and the stock would show it.
    if (till.shop.stock(SOAP) > 96) throw new Error('A view is broken');
  });
  // Unsubscribes however the save ends, so that the broken view doesn't reach later tests.
  await till.checkout.completeSale().finally(stop);
  expect([till.shop.stock(SOAP), till.rows(), till.printed[0]?.ref]).toEqual([99, [], 'INV-1']);
  expect(failures).toMatchObject([{ title: 'Database error', body: 'A view is broken' }]);
});

it('puts what is scanned while a sale is stored and reported into the next one', async () => {
  setSettings({ taxIntegration: { status: 'active', integrationType: 'PRA' } });
  let answer = (_: TaxSubmitResult): void => {};
  // The report stays open until the test calls `answer`, which becomes the real resolver only when
  // the invoice is sent.
  const submitTaxInvoice = vi.fn(() => new Promise<TaxSubmitResult>((resolve) => (answer = resolve)));
  const till = await openTill(undefined, { submitTaxInvoice });
  till.checkout.applyBarcode('soap');
  // While the sale is being stored the cart takes no items, so this soap is held back until the
  // next cart is there.
  till.onWrite(async () => till.checkout.applyBarcode('soap'));
  const saved = till.checkout.completeSale();
  await vi.waitFor(() => expect(submitTaxInvoice).toHaveBeenCalledOnce());
  expect(getTxnByRef('INV-1')?.taxAuthorityStatus).toBe('pending');
  till.onWrite(async () => {});
  // While the sale is being reported the cart takes items again, so the tea goes straight in.
  till.checkout.applyBarcode('tea');
  till.checkout.typeParty('Next');
  // One sale at a time.
  await till.checkout.completeSale();
  answer({ ok: true, invoiceNumber: 'PRA-77' });
  await saved;
  expect([till.rows(), till.checkout.getState().draft.party]).toEqual([['1 Piece Soap 10', '1 Box Tea 20'], 'Next']);
  expect(getTxnByRef('INV-1')).toMatchObject({
    taxAuthorityStatus: 'synced',
    taxAuthorityInvoiceNo: 'PRA-77',
    total: 10,
  });
  // The receipt has the Rs 10 of its own sale, though the cart holds other items by now.
  expect(till.printed).toMatchObject([{ authorityInvoiceNumber: 'PRA-77', figures: { grandTotal: 10 } }]);
  // The Save pressed during the report made no INV-2. The second soap is only in the cart, so the
  // stock has lost one.
  expect([getTxnByRef('INV-2'), till.shop.stock(SOAP)]).toEqual([undefined, 99]);
});

it('saves a sale whose Save had to wait as it was then, though the next item is being typed', async () => {
  setSettings({ taxIntegration: { status: 'active', integrationType: 'PRA' } });
  const answers: ((_: TaxSubmitResult) => void)[] = [];
  const submitTaxInvoice = () => new Promise<TaxSubmitResult>((resolve) => void answers.push(resolve));
  const { checkout, rows } = await openTill(undefined, { submitTaxInvoice });
  checkout.applyBarcode('soap');
  const saved = checkout.completeSale();
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  checkout.applyBarcode('tea');
  // It has to wait for the first report, but it keeps the search text of this moment, which is
  // empty. What is typed afterwards neither stops this save nor gets lost.
  void checkout.completeSale();
  checkout.setSearch('egg');
  // Only the first report is answered. The second sale is in the books while its own is still
  // open.
  answers[0]?.({ ok: true, invoiceNumber: 'PRA-1' });
  await saved;
  await vi.waitFor(() => expect(getTxnByRef('INV-2')).toMatchObject({ total: 20 }));
  expect([rows(), checkout.getState().search]).toEqual([[], 'egg']);
});

it('prints the receipt of the last sale when asked, with the number that the tax authority gave it', async () => {
  setSettings({ taxIntegration: { status: 'active', integrationType: 'PRA' }, txnEntry: { autoPrintOnSave: false } });
  let answer = (_: TaxSubmitResult): void => {};
  const submitTaxInvoice = vi.fn(() => new Promise<TaxSubmitResult>((resolve) => (answer = resolve)));
  const till = await openTill(undefined, { submitTaxInvoice });
  // This page has sold nothing yet, so the last till sale in the books is looked for, and there is
  // none.
  await till.checkout.printLastReceipt();
  expect(till.titles()[0]).toContain('There is no receipt to print');

  till.checkout.applyBarcode('soap');
  const saved = till.checkout.completeSale();
  await vi.waitFor(() => expect(submitTaxInvoice).toHaveBeenCalledOnce());
  till.checkout.applyBarcode('tea');
  // It waits for the authority's answer itself. Awaiting it before `answer` is called would block
  // the test for good.
  const printed = till.checkout.printLastReceipt();
  answer({ ok: true, invoiceNumber: 'PRA-77' });
  await Promise.all([saved, printed]);
  expect(till.printed).toEqual([]);
  expect(till.printedAgain).toMatchObject([
    [{ ref: 'INV-1', taxAuthorityInvoiceNo: 'PRA-77', total: 10 }, { received: 10 }],
  ]);
});

it('saves the next sale in its turn when Save is pressed for it while the last one is being stored', async () => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  // The handler runs for the second sale too, and must not press and scan again then.
  let isFirst = true;
  till.onWrite(async () => {
    if (!isFirst) return;
    isFirst = false;
    // The key was pressed twice for the first sale. Then come two more customers.
    void till.checkout.completeSale();
    till.checkout.applyBarcode('tea');
    void till.checkout.completeSale();
    till.checkout.applyBarcode('eggs');
    // A scanner is in the middle of the next code.
    till.checkout.setSearch('40063');
  });
  // This is over with the first sale. The second is saved in its turn afterwards, hence the wait
  // below.
  await till.checkout.completeSale();
  await vi.waitFor(() => expect(till.rows()).toEqual(['1 Piece Eggs 5']));
  // The doubled press stored nothing more. The eggs came after the last Save, so they stay in the
  // cart.
  expect(till.shop.rows('SELECT grand_total FROM sales')).toEqual([{ grand_total: 10 }, { grand_total: 20 }]);
});

it('prints the last sale as the office has corrected it, and says so when it is gone', async () => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  await till.checkout.completeSale();
  // The stored total is no longer the Rs 10 that this page saved, so `paidFor` leaves out the
  // received amount.
  till.shop.db.exec('UPDATE sales SET grand_total = 6, paid = 6');
  await till.checkout.printLastReceipt();
  // `splice(0)` also empties the list, so the last check sees only what was printed after this.
  expect(till.printedAgain.splice(0)).toMatchObject([[{ total: 6 }, { savedAt: expect.any(Number) }]]);

  await till.writeElsewhere({ kind: 'removeLedgerTxn', source: { table: 'sales', pk: 1 } });
  // Drops the toasts so far, among them the one of the sale itself.
  till.titles();
  await till.checkout.printLastReceipt();
  expect([till.printedAgain, till.titles()]).toEqual([
    [],
    ["INV-1 isn't in the books any more: It was deleted after it was saved, so nothing was printed."],
  ]);
});

it('tells the books of the receipt with the sale, because the page may go at any time after it', async () => {
  setSettings({ taxIntegration: { status: 'active', integrationType: 'PRA' }, txnEntry: { autoPrintOnSave: true } });
  const steps: string[] = [];
  const till = await openTill(undefined, {
    submitTaxInvoice: async () => {
      steps.push('reports');
      return { ok: true, invoiceNumber: 'PRA-77' };
    },
    printReceipt: () => void steps.push('prints'),
  });
  till.onWrite(async (op) => {
    // The receipt, with the Rs 50 handed over, is already part of the write that stores the sale.
    if (op.kind === 'postLedgerTxn') steps.push(`${op.draft.ref} is due for ${op.draft.receipt?.received}`);
  });
  till.checkout.applyBarcode('soap');
  till.checkout.typeReceived('50');
  await till.checkout.completeSale();
  // Were the page to go after the first step, the books would already know which receipt is due.
  expect(steps).toEqual(['INV-1 is due for 50', 'reports', 'prints']);
});

it('holds an update back until the tax authority has answered, though the cart is empty by then', async () => {
  setSettings({ taxIntegration: { status: 'active', integrationType: 'PRA' } });
  const whileReporting: unknown[] = [];
  const till = await openTill(undefined, {
    submitTaxInvoice: async () => {
      // Copied, because the list goes on growing: the same array would show the later false as
      // well.
      whileReporting.push(till.rows(), [...till.openSales]);
      return { ok: true, invoiceNumber: 'PRA-77' };
    },
  });
  vi.stubGlobal('window', new EventTarget());
  const stop = till.checkout.start();
  till.checkout.applyBarcode('soap');
  await till.checkout.completeSale();
  expect([whileReporting, till.openSales]).toEqual([
    [[], [true]],
    [true, false],
  ]);
  stop();
  vi.unstubAllGlobals();
});

// A refusal is an answer, and is kept as failed with its reason. A connection that breaks off says
// nothing about the invoice, so the sale stays pending.
it.each<[string, () => Promise<TaxSubmitResult>, object]>([
  [
    'refuses',
    async () => ({ ok: false, error: 'Timed out' }),
    { taxAuthorityStatus: 'failed', taxAuthorityError: 'Timed out' },
  ],
  ['breaks off', () => Promise.reject(new Error('gone')), { taxAuthorityStatus: 'pending' }],
])('keeps a sale that the tax authority %s', async (_how, submitTaxInvoice, stored) => {
  setSettings({ taxIntegration: { status: 'active', integrationType: 'FBR' }, txnEntry: { autoPrintOnSave: false } });
  const till = await openTill(undefined, { submitTaxInvoice });
  for (const code of ['soap', 'tea']) till.checkout.applyBarcode(code);
  till.titles();
  await till.checkout.completeSale();
  // The warning comes first because `persistSale` gives it before it stores the sale.
  expect(till.titles()[0]).toBe(
    "Missing FBR PCT Code: Soap, Tea — this sale will still complete, but won't sync to FBR until a PCT Code is set on these items.",
  );
  // `saving` is false again in both cases, so the till can go on selling.
  expect([getTxnByRef('INV-1'), till.printed, till.checkout.getState().saving]).toMatchObject([stored, [], false]);
});

it('stores typed prices as the items’ prices if the cashier wants that, and sells once however often Save is pressed', async () => {
  setSettings({ checks: { it_updateSale: true } });
  const till = await openTill(({ db }) => db.exec(SOAP_IN_BOXES));
  till.checkout.applyBarcode('boxsoap');
  till.checkout.applyBarcode('tea');
  till.checkout.setRow(till.keyOf(SOAP), { price: '145' });
  till.checkout.setRow(till.keyOf(TEA), { price: '25' });
  // Returns while the question about the prices is still open, before anything is stored.
  await till.checkout.completeSale();
  const changes = till.checkout.getState().priceUpdateChanges;
  // Soap was sold by the box, so its box price changes to 145 and its single price stays 10.
  expect(changes).toEqual([
    { itemId: SOAP, itemName: 'Soap, Box', oldPrice: 110, newPrice: 145, prices: { single: 10, box: 145 } },
    { itemId: TEA, itemName: 'Tea', oldPrice: 20, newPrice: 25, prices: { single: 25 } },
  ]);
  // A scan meanwhile is for the next customer.
  void till.checkout.completeSale();
  till.checkout.applyBarcode('eggs');
  // Both answers are given at once, and only the first counts. It names Soap alone, so Tea keeps
  // its price of 20.
  await Promise.all([till.checkout.handlePriceUpdateConfirm([SOAP]), till.checkout.handlePriceUpdateSkip()]);
  expect([till.item(SOAP), till.item(TEA)]).toMatchObject([{ salePrice: 10, boxPrice: 145 }, { salePrice: 20 }]);
  // Tea is still charged at the typed price: 145 + 25 = 170. The eggs were held back for the next
  // sale.
  expect([till.shop.cash(), till.rows()]).toEqual([170, ['1 Piece Eggs 5']]);
  expect(till.shop.number('SELECT count(*) FROM sales')).toBe(1);
});

it('sells at a typed price without offering to keep it, for who may not change items', async () => {
  setSettings({ checks: { it_updateSale: true } });
  // Everything is allowed except editing items.
  const till = await openTill(undefined, { can: (module, action) => module !== 'items' || action !== 'edit' });
  till.checkout.applyBarcode('soap');
  till.checkout.setRow(till.keyOf(SOAP), { price: '12' });
  await till.checkout.completeSale();
  expect([till.checkout.getState().priceUpdateChanges, till.item(SOAP).salePrice, till.shop.cash()]).toEqual([
    null,
    10,
    12,
  ]);
});

it('stores a sale as it was when Save was pressed, also when the cashier cancels and begins another', async () => {
  const till = await openTill();
  till.checkout.applyBarcode('soap');
  till.onWrite(async () => {
    // The write is under way, so this clears the cart without stopping the sale.
    till.checkout.cancelSale();
    till.checkout.typeItem(till.checkout.getState().draft.rows[0]?.key ?? '', 'te');
  });
  await till.checkout.completeSale();
  // The cart has another id when the save ends, so it is left as it is and the typed text
  // survives.
  expect([getTxnByRef('INV-1')?.total, till.rows()]).toEqual([10, [' Pcs te ']]);
});
