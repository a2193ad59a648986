/*
 * Runs writes against a fresh test shop and compares stock, cash, bank and stored rows with
 * numbers worked out by hand. `draftOf` gives a document with defaults, `shop.post` saves it and
 * answers the source that names its stored row, and that source goes into the next edit or
 * removal. An edit may store a new row, so a later step has to use the source of the latest save.
 * Where a test needs a state from elsewhere, it writes SQL straight to `shop.db`. Where a write is
 * refused, `everything()` has to be equal before and after.
 */
import { describe, expect, it } from 'vitest';
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import {
  LEDGER_DOC_KEYS,
  type LedgerDocKey,
  type LedgerDraft,
  type LedgerSource,
  type NonLedgerDraft,
} from '../../records/documents';
import { OUT_OF_STOCK } from '../../rules/stock';
import { hydrateAll } from '../read/testSnapshot';
import { applyWrite } from './applyWrite';
import {
  BANK,
  BOX,
  CUSTOMER,
  DOZEN,
  EGGS,
  OTHER_SUPPLIER,
  PIECE,
  SOAP,
  SUPPLIER,
  TEA,
  USER,
  draftOf,
  openTestShop,
  type TestShop,
} from './testShop';

describe('documents that move stock and money', () => {
  const bank = { paymentMethod: 'bank', bankAccountId: BANK } as const;
  it.each<[LedgerDocKey, Partial<LedgerDraft>, { cash?: number; bank?: number; soap?: number }]>([
    ['sale-invoices', { balance: 400 }, { cash: 600, soap: -5 }],
    ['sale-invoices', bank, { bank: 1000, soap: -5 }],
    ['sale-invoices', { paymentMethod: 'credit', balance: 1000 }, { soap: -5 }],
    ['sale-invoices', { paymentMethod: 'cheque' }, { soap: -5 }],
    ['sale-return', {}, { cash: -1000, soap: 5 }],
    ['purchase-bills', bank, { bank: -1000, soap: 5 }],
    ['purchase-return', {}, { cash: 1000, soap: -5 }],
    ['payment-in', {}, { cash: 1000 }],
    ['payment-in', { paymentMethod: 'cheque' }, {}],
    ['payment-out', bank, { bank: -1000 }],
  ])('%s %o moves %o, and its removal takes all of it back', async (docKey, fields, moved) => {
    const shop = openTestShop();
    const source = await shop.post(draftOf(docKey, fields));
    // The shop starts with no cash, 5000 in the bank and 100 of soap, so the subtractions leave
    // what the document moved. A sale of 1000 with 400 open brings 600 in cash. A cheque moves
    // neither cash nor bank yet, and credit moves just the stock. The zeros come first so that a
    // case names only what it changes.
    expect({ cash: shop.cash(), bank: shop.bank() - 5000, soap: shop.stock(SOAP) - 100 }).toEqual({
      cash: 0,
      bank: 0,
      soap: 0,
      ...moved,
    });

    await shop.write({ kind: 'removeLedgerTxn', source });
    expect({ cash: shop.cash(), bank: shop.bank(), soap: shop.stock(SOAP) }).toEqual({
      cash: 0,
      bank: 5000,
      soap: 100,
    });
    // Lines, payments and money entries have to go with their document. Balances that come out
    // right wouldn't show a row that was left behind, so the tables themselves are looked at.
    for (const table of ['sales', 'sale_items', 'purchases', 'purchase_items', 'payments', 'deposits', 'bank_go'])
      expect(shop.rows(`SELECT * FROM ${table}`)).toEqual([]);
    // There is one note, for the document, and none for its lines or its payment. The record never
    // got a `remote_id`, so `buildDeletedTavoRecord` writes down the local id and a `sync` of 1. A
    // record that the cloud has would get 0.
    expect(shop.rows('SELECT user_id, del_id, type, sync FROM deleted_tavo')).toEqual([
      {
        user_id: USER,
        del_id: source.pk,
        type: { sales: 1, purchases: 3, deposits: 7, quotes: 5 }[source.table],
        sync: 1,
      },
    ]);
  });

  it('keeps a sale with its lines, payment and money entry', async () => {
    const shop = openTestShop();
    // Two boxes at 100 and one tea at 50 make the subtotal of 250, and the tax of 10 brings it to
    // 260. With 60 open, 200 was paid. A tax rate of 0 isn't the same as none: `taxColumns` stores
    // this line's as '0', and null for the tea, which has no rate.
    const line = {
      itemId: SOAP,
      qty: 2,
      unitId: BOX,
      price: 100,
      batchNo: 'B1',
      taxId: 'gst',
      taxRate: 0,
      taxAmt: 0,
      discountPct: 5,
      discountAmt: 10,
    };
    const draft = draftOf('sale-invoices', {
      type: 'Sale Invoice',
      items: [line, { itemId: TEA, qty: 1, unitId: 0, price: 50 }],
      total: 260,
      subtotal: 250,
      tax: 10,
      taxRate: 4,
      balance: 60,
    });
    const { pk } = await shop.post(draft);
    const [payment] = shop.rows('SELECT * FROM payments');
    // `documentAmounts` puts the subtotal in `total` and the final sum in `grand_total`, so here
    // they are 250 and 260. A sale that is paid in part is 'due', whereas a purchase in the same
    // state is 'pending'.
    expect(shop.rows('SELECT * FROM sales')).toMatchObject([
      {
        reference_no: draft.ref,
        date: '2025-03-10',
        customer_id: CUSTOMER,
        customer: 'Asif',
        total: 250,
        total_tax: 10,
        order_tax_id: '4',
        grand_total: 260,
        paid: 200,
        sale_status: 'completed',
        payment_status: 'due',
        total_items: 2,
        paymentmethod: 'cash',
        tax_authority_status: 'not_applicable',
        created_by: USER,
        sync: 0,
      },
    ]);
    expect(shop.rows('SELECT * FROM sale_items')).toMatchObject([
      {
        sale_id: pk,
        product_code: 'soap',
        product_name: 'Soap',
        quantity: 2,
        product_unit_id: BOX,
        subtotal: 200,
        batch_no: 'B1',
        serial_no: null,
        tax_rate_id: 'gst',
        tax: '0',
        item_tax: 0,
        discount_percentage: 5,
      },
      { sale_id: pk, product_code: 'tea', product_unit_id: null, tax: null, discount_percentage: null },
    ]);
    expect(payment).toMatchObject({ sale_id: pk, amount: 200, type: 'in', paid_by: 'cash', customer_id: CUSTOMER });
    // The entry points by `item_id` to the payment and not to the sale, so whatever removes a sale
    // has to find its payment first to find the money.
    expect(shop.rows('SELECT * FROM bank_go')).toMatchObject([
      { type: 1, item_id: payment?.id, price: 200, notes: `{"t":"Sale Invoice","r":"${draft.ref}"}`, created_by: USER },
    ]);
  });

  it('remembers the bank account of a sale that nothing was paid for yet', async () => {
    const shop = openTestShop();
    await shop.post(draftOf('sale-invoices', { ...bank, balance: 1000 }));
    // With 1000 of 1000 still open, no money moves. The entry of 0 is written all the same,
    // because it carries the account that was chosen.
    expect(shop.rows('SELECT a_id, price FROM bank_go')).toEqual([{ a_id: BANK, price: 0 }]);
  });

  it('calls a document paid when only the dust of fractions is left open', async () => {
    const shop = openTestShop();
    // In floating point, 0.1 + 0.2 - 0.3 is about 5.5e-17 and not 0. A plain check for a balance
    // above zero would leave both documents unpaid for good, and `paid` has to come out as exactly
    // 0.3.
    await shop.post(draftOf('sale-invoices', { total: 0.3, balance: 0.1 + 0.2 - 0.3 }));
    await shop.post(draftOf('purchase-bills', { total: 0.3, balance: 0.1 + 0.2 - 0.3 }));
    expect(
      shop.rows('SELECT payment_status, paid FROM sales UNION ALL SELECT payment_status, paid FROM purchases'),
    ).toEqual(Array(2).fill({ payment_status: 'paid', paid: 0.3 }));
  });

  it('moves stock in the base unit of each item', async () => {
    const shop = openTestShop();
    const items = [
      [SOAP, 2, BOX],
      [SOAP, 3, 0],
      [TEA, 24, PIECE],
      [EGGS, 3, DOZEN],
      [EGGS, 1, BOX],
      [TEA, 1, DOZEN],
    ] as const;
    await shop.post(
      draftOf('purchase-bills', { items: items.map(([itemId, qty, unitId]) => ({ itemId, qty, unitId, price: 1 })) }),
    );
    // Soap counts in pieces with 12 to a box, and unit 0 is the item's own: 2 × 12 + 3 = 27. Tea
    // counts in dozens, so 24 pieces are 2 and the single dozen is 1, together 3. Eggs have a rate
    // of their own by which a dozen is 2, and a box is 12: 3 × 2 + 12 = 18.
    expect([SOAP, TEA, EGGS].map(shop.stock)).toEqual([127, 103, 118]);
  });

  it.each(['sale-invoices', 'purchase-bills'] as const)(
    'moves and gives back the same by a line of %s that stays, also after its units were corrected',
    async (docKey) => {
      const shop = openTestShop();
      const items = [
        { itemId: EGGS, qty: 3, unitId: DOZEN, price: 1 },
        { itemId: TEA, qty: 2, unitId: DOZEN, price: 1 },
        { itemId: SOAP, qty: 4, unitId: PIECE, price: 1 },
      ];
      const draft = draftOf(docKey, { items });
      const first = await shop.post(draft);
      const moved = [EGGS, TEA, SOAP].map(shop.stock);
      // By the new figures the same lines would move something else: three dozen eggs 30 instead
      // of 6, and four pieces of soap a third of a box instead of 4. Undoing or saving a document
      // with them would leave a difference in the stock that nobody sold or bought.
      shop.db.exec(`
        UPDATE products SET conversion_rate = 0.1 WHERE id = ${EGGS};
        UPDATE products SET unit = ${BOX} WHERE id = ${SOAP};
        INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (${BOX}, ${DOZEN}, 5);`);
      // `storedLine` is the position of the line in the stored document. It is what ties a line to
      // the quantity in base units that it moved on its day; without it, the line counts as newly
      // entered.
      const again = items.map((line, storedLine) => ({ ...line, storedLine }));
      const source = await shop.post({ ...draft, items: again }, first);
      expect([EGGS, TEA, SOAP].map(shop.stock)).toEqual(moved);
      await shop.write({ kind: 'removeLedgerTxn', source });
      expect([EGGS, TEA, SOAP].map(shop.stock)).toEqual([100, 100, 100]);
    },
  );

  it.each(['sale-invoices', 'sale-return', 'purchase-bills', 'purchase-return'] as const)(
    'moves by a corrected quantity of %s the packs of its day',
    async (docKey) => {
      const shop = openTestShop();
      const lines = (qty: number) => ({ items: [{ itemId: EGGS, qty, unitId: DOZEN, price: 1, storedLine: 0 }] });
      const draft = draftOf(docKey, lines(3));
      const source = await shop.post(draft);
      const moved = shop.stock(EGGS) - 100;
      shop.db.exec(`UPDATE products SET conversion_rate = 0.1 WHERE id = ${EGGS}`);
      const corrected = await shop.post({ ...draft, ...lines(4) }, source);
      // Three dozen moved 6, so four have to move 8, by the 2 to a dozen of the stored line and
      // not by today's 10. Taking `moved` times 4 / 3 keeps the sign, which is minus for a sale
      // and a purchase return.
      expect([Math.abs(moved), shop.stock(EGGS) - 100]).toEqual([6, (moved * 4) / 3]);
      // Nor does a line keep the size of its day when it says another unit.
      const pieces = { items: [{ itemId: EGGS, qty: 1, unitId: PIECE, price: 1, storedLine: 0 }] };
      const inPieces = await shop.post({ ...draft, ...pieces }, corrected);
      expect(Math.abs(shop.stock(EGGS) - 100)).toBe(1);
      // A line that was entered anew goes by the rate of today.
      await shop.post({ ...draft, items: [{ itemId: EGGS, qty: 1, unitId: DOZEN, price: 1 }] }, inPieces);
      expect(Math.abs(shop.stock(EGGS) - 100)).toBe(10);
    },
  );

  it('gives an item the purchase price of a bill, in its base unit, and leaves one that somebody typed', async () => {
    const shop = openTestShop();
    // These are the two items that a bill must leave alone: eggs have a cost that no bill gave
    // them, so it counts as typed, and tea becomes a service.
    shop.db.exec(`UPDATE products SET cost = 7, pack_quantity = 12, pack_cost = 80 WHERE id = ${EGGS}`);
    shop.db.exec(`UPDATE products SET type = 'service' WHERE id = ${TEA}`);
    const bought = (price: number): LedgerDraft['items'] => [
      { itemId: SOAP, qty: 1, unitId: BOX, price: 0 },
      { itemId: SOAP, qty: 2, unitId: BOX, price },
      { itemId: EGGS, qty: 3, unitId: PIECE, price },
      { itemId: TEA, qty: 1, unitId: BOX, price },
    ];
    const priced = () => shop.rows('SELECT cost, pack_cost FROM products WHERE id IN (?, ?, ?)', SOAP, EGGS, TEA);
    const before = priced();

    // The same lines at 600 in a sale or a purchase return say nothing about what the shop pays
    // for an item, so the prices stay.
    for (const docKey of ['sale-invoices', 'purchase-return'] as const)
      await shop.post(draftOf(docKey, { items: bought(600) }));
    expect(priced()).toEqual(before);

    // Of three boxes of 12, one was free.
    for (const [price, cost] of [
      [1080, 60],
      [1200, 66.6666666667],
    ] as const) {
      await shop.post(draftOf('purchase-bills', { items: bought(price) }));
      // The free box adds to the quantity but not to the money: 2 × 1080 / 36 pieces = 60, then 2
      // × 1200 / 36 = 66.67, kept to ten decimal places. That the second bill may replace the 60
      // shows that a cost from a bill isn't taken for a typed one.
      expect(priced()).toEqual([{ cost, pack_cost: null }, before[1], { cost: 7, pack_cost: 80 }]);
    }
  });

  it('has an item cost what its latest bill says by its date, in whatever order bills come, change and go', async () => {
    const shop = openTestShop();
    const bill = (ref: string, date: string, price: number, itemIds = [SOAP, EGGS]) =>
      draftOf('purchase-bills', {
        ...{ ref, date },
        items: itemIds.map((itemId) => ({ itemId, qty: 24, unitId: PIECE, price })),
      });
    const soap = () => shop.number('SELECT cost FROM products WHERE id = ?', SOAP);
    const remove = (source: LedgerSource) => shop.write({ kind: 'removeLedgerTxn', source });
    const type = (purchasePrice: number) =>
      shop.write({ kind: 'setItemFigures', items: [{ id: SOAP, purchasePrice }] });

    const first = await shop.post(bill('PUR-9', '01/12/2024', 45));
    await shop.post(bill('OLD-1', '05/01/2023', 20));
    // OLD-1 is saved last but dated almost two years earlier. Going by the order of saving would
    // give 20.
    expect(soap()).toBe(45);
    // Of the same day, the later number.
    const second = await shop.post(bill('PUR-10', '01/12/2024', 50));
    expect(soap()).toBe(50);
    // Moved to the next day, PUR-9 becomes the latest bill and its 450 counts. Saved once more
    // without soap, it no longer speaks for that item, and PUR-10 with its 50 does again. The cost
    // is thus worked out anew for an item that a bill used to have, not just for those it has now.
    const corrected = await shop.post(bill('PUR-9', '02/12/2024', 450), first);
    expect(soap()).toBe(450);
    const withoutSoap = await shop.post(bill('PUR-9', '02/12/2024', 450, [EGGS]), corrected);
    expect(soap()).toBe(50);
    await remove(second);
    // With PUR-10 gone and PUR-9 down to eggs, OLD-1 is the last bill left that names soap.
    expect(soap()).toBe(20);
    // The discount on the whole bill lowers the price of its lines in proportion: 650 of 1000 is
    // 0.65, and 560 × 0.65 = 364.
    const discounted = { ...bill('PUR-11', '03/12/2024', 560), subtotal: 1000, discount: 350, total: 650 };
    const cheaper = await shop.post(discounted);
    expect(soap()).toBe(364);
    // A discount of the full 1000 makes the price 0. A bill that gives an item for nothing doesn't
    // set its cost, so the search goes on to OLD-1 and its 20.
    const free = await shop.post({ ...discounted, discount: 1000, total: 0 }, cheaper);
    expect(soap()).toBe(20);

    // From here on the 55 was typed, and neither the removal of one bill nor a newer one at 60 may
    // change it. Typing 0 gives the item back to its bills, and the 60 of PUR-12 takes effect at
    // once, without that bill being saved again.
    await type(55);
    await remove(free);
    await shop.post(bill('PUR-12', '04/12/2024', 60), withoutSoap);
    expect(soap()).toBe(55);
    await type(0);
    expect(soap()).toBe(60);
  });

  it('stops a sale at no stock unless the shop allows less, and gives back all of it', async () => {
    const shop = openTestShop();
    const items = [{ itemId: SOAP, qty: 105, unitId: PIECE, price: 1 }];
    const source = await shop.post(draftOf('sale-invoices', { items }));
    // The sale of 105 from a stock of 100 stops at 0, but the removal gives back the whole 105 and
    // not the 100 that could be taken. With negative stock allowed, the two lines of 105 go from
    // 105 down to -105.
    expect(shop.stock(SOAP)).toBe(0);
    await shop.write({ kind: 'removeLedgerTxn', source });
    expect(shop.stock(SOAP)).toBe(105);
    await shop.post(draftOf('sale-invoices', { items: [...items, ...items], allowNegativeStock: true }));
    expect(shop.stock(SOAP)).toBe(-105);
  });

  it('moves exactly what a bill from older books says, though that sold more than there is today', async () => {
    const shop = openTestShop();
    const sold = (qty: number) => ({ items: [{ itemId: SOAP, qty, unitId: PIECE, price: 1 }] });
    const source = await shop.post(draftOf('sale-invoices', { ...sold(150), keepsStock: true }));
    expect(shop.stock(SOAP)).toBe(100);
    // The new draft doesn't say `keepsStock`, and still the stock stays at 100: the edit goes by
    // what the stored sale was saved with. Otherwise correcting an old bill would take goods out
    // of a stock that never had them in it.
    await shop.write({ kind: 'postLedgerTxn', source, draft: draftOf('sale-invoices', sold(400)) });
    expect(shop.stock(SOAP)).toBe(100);
    // Its purchase comes in after it.
    await shop.post(draftOf('sale-invoices', { ...sold(150), ref: 'OLD-2', keepsStock: false }));
    await shop.post(draftOf('purchase-bills', { ...sold(80), keepsStock: false }));
    expect(shop.stock(SOAP)).toBe(30);
  });

  it.each(['purchase-bills', 'sale-return'] as const)(
    'makes up no stock when %s with two lines of an item are saved again after most of it was sold',
    async (docKey) => {
      const shop = openTestShop();
      const line = { itemId: SOAP, qty: 50, unitId: PIECE, price: 1 };
      const draft = draftOf(docKey, { items: [line, line] });
      const source = await shop.post(draft);
      await shop.post(draftOf('sale-invoices', { items: [{ ...line, qty: 190 }] }));
      // The stock went from 100 to 200 and down to 10. If the old lines were undone one after the
      // other, each stopping at 0, and the new ones then added, the 10 would turn into 100. Old
      // and new have to be set off against each other per item before anything is cut off at 0.
      await shop.post(draft, source);
      expect(shop.stock(SOAP)).toBe(10);
    },
  );

  it('leaves a stock that is below zero there, and raises it by no more than comes in', async () => {
    const shop = openTestShop();
    const items = [{ itemId: SOAP, qty: 3, unitId: PIECE, price: 1 }];
    // An adjustment may take the stock below zero, here to -10. The sale of 3 then neither lowers
    // it further nor lifts it to 0, and the purchase of 3 lifts it to -7, not to 3. Saving either
    // again with the same lines has nothing to move.
    await shop.write({ kind: 'adjustStock', itemId: SOAP, delta: -110 });
    const sale = await shop.post(draftOf('sale-invoices', { items }));
    expect(shop.stock(SOAP)).toBe(-10);
    const bill = await shop.post(draftOf('purchase-bills', { items }));
    expect(shop.stock(SOAP)).toBe(-7);
    await shop.post(draftOf('purchase-bills', { items }), bill);
    await shop.post(draftOf('sale-invoices', { items }), sale);
    expect(shop.stock(SOAP)).toBe(-7);
  });

  it('starts from the stock that an item without a warehouse row brought along', async () => {
    const shop = openTestShop();
    // Without a row in `warehouses_products`, the item's own `quantity` is the stock. The first
    // movement has to start from those 12 and not from 0, or the sale of 5 would lose them: 12 - 5
    // = 7, and back to 12.
    shop.db.exec(`DELETE FROM warehouses_products; UPDATE products SET quantity = 12 WHERE id = ${SOAP}`);
    const source = await shop.post(draftOf('sale-invoices'));
    expect(shop.stock(SOAP)).toBe(7);
    await shop.write({ kind: 'removeLedgerTxn', source });
    expect(shop.stock(SOAP)).toBe(12);
  });

  it('replaces an edited sale, and keeps what the tax authority knows of it', async () => {
    const shop = openTestShop();
    const draft = draftOf('sale-invoices', { taxAuthorityPending: true });
    const source = await shop.post(draft);
    await shop.write({ kind: 'setSaleTaxAuthorityStatus', saleRef: draft.ref, status: 'synced', invoiceNo: 'FBR-9' });
    // This puts the sale in the state it has once the cloud knows it. The edit stores a new row,
    // which the cloud hasn't seen, so `sync` and `remote_id` start over, and the deletion is noted
    // under 4711 with a `sync` of 0, because this time there is something to tell.
    shop.db.exec('UPDATE sales SET sync = 1, remote_id = 4711');
    const edited = await shop.post(
      { ...draft, taxAuthorityPending: false, total: 800, items: [{ itemId: SOAP, qty: 4, unitId: 0, price: 200 }] },
      source,
    );
    expect(edited.pk).toBeGreaterThan(source.pk);
    expect(
      shop.rows('SELECT id, grand_total, tax_authority_status, tax_authority_invoice_no, sync, remote_id FROM sales'),
    ).toEqual([
      {
        id: edited.pk,
        grand_total: 800,
        tax_authority_status: 'synced',
        tax_authority_invoice_no: 'FBR-9',
        sync: 0,
        remote_id: null,
      },
    ]);
    expect([shop.cash(), shop.stock(SOAP)]).toEqual([800, 96]);
    expect(shop.rows('SELECT del_id, sync FROM deleted_tavo')).toEqual([{ del_id: 4711, sync: 0 }]);
  });

  it('tells with which sums a corrected sale was reported, also if the answer comes after the correction', async () => {
    const shop = openTestShop();
    const draft = draftOf('sale-invoices', { taxAuthorityPending: true });
    const reportedWith = async () => (await hydrateAll(shop.exec)).ledger[0]?.reportedWith;
    const edit = async (total: number, tax: number) => {
      // The source is read afresh for each edit, since the previous one may have replaced the row
      // that an older source names.
      const source = (await hydrateAll(shop.exec)).ledger[0]?.__src;
      await shop.post({ ...draft, taxAuthorityPending: false, total, tax }, source);
    };
    await shop.post(draft);
    expect(await reportedWith()).toBeUndefined();
    await edit(draft.total + 100, 100);
    // The answer comes when the sale already says 100 more, but it belongs to the sums that were
    // sent before. These have to be kept from the first edit on, while the sale is still waiting.
    // Once the sale is back at the same sums, there is no difference left to tell and the field is
    // undefined again.
    await shop.write({ kind: 'setSaleTaxAuthorityStatus', saleRef: draft.ref, status: 'synced', invoiceNo: 'FBR-9' });
    expect(await reportedWith()).toEqual({ total: draft.total, tax: draft.tax ?? 0 });
    await edit(draft.total, draft.tax ?? 0);
    expect(await reportedWith()).toBeUndefined();
  });

  it('gives the answer of the tax authority to no sale that does not wait for one', async () => {
    const shop = openTestShop();
    const draft = draftOf('sale-invoices');
    await shop.post(draft);
    await shop.write({ kind: 'setSaleTaxAuthorityStatus', saleRef: draft.ref, status: 'synced', invoiceNo: 'FBR-9' });
    expect(shop.rows('SELECT tax_authority_invoice_no AS number FROM sales')).toEqual([{ number: null }]);
  });

  it('leaves the entry of a loan alone that has the number of the removed payment', async () => {
    const shop = openTestShop();
    const source = await shop.post(draftOf('sale-invoices'));
    const paymentId = shop.number('SELECT id FROM payments');
    // The ids of loans and payments can be equal, and the entries of both have type 1 here. Only
    // the notes tell them apart, so a removal by `item_id` and type alone would take this one too.
    // The insert goes round the writes and leaves the balance at 5000, so a 5000 at the end means
    // that the 250 wasn't booked back either.
    shop.db
      .prepare(
        `INSERT INTO bank_go (a_id, price, type, item_id, notes) VALUES (?, -250, 1, ?, '{"t":"Repaid","k":"payment"}')`,
      )
      .run(BANK, paymentId);
    await shop.write({ kind: 'removeLedgerTxn', source });
    expect(shop.rows('SELECT price FROM bank_go')).toEqual([{ price: -250 }]);
    expect([shop.cash(), shop.bank()]).toEqual([0, 5000]);
  });
});

describe('payments to suppliers', () => {
  const onCredit = { paymentMethod: 'credit' } as const;
  const bill = (total: number, fields: Partial<LedgerDraft> = {}) =>
    draftOf('purchase-bills', { ...onCredit, total, balance: total, ...fields });
  const state = (shop: ReturnType<typeof openTestShop>) =>
    shop.rows('SELECT paid, payment_status FROM purchases ORDER BY id').map((row) => [row.paid, row.payment_status]);

  it('settle the oldest purchases first, once each however often they are edited, and give it back when removed', async () => {
    const shop = openTestShop();
    const february = { date: '01/02/2025' };
    const b = await shop.post(bill(500, february));
    await shop.post(bill(300, february));
    const a = await shop.post(bill(1000, { date: '01/01/2025' }));
    await shop.post(bill(50, { partyId: OTHER_SUPPLIER, date: '01/01/2024' }));
    const payment = draftOf('payment-out', { total: 1200 });
    const posted = await shop.post(payment);
    // The rows are in the order of saving, not by date. The 1200 pay the January bill in full with
    // 1000, and the remaining 200 go to the first of the two from February. The other supplier's
    // bill is the oldest of all and gets nothing.
    const settled = [
      [200, 'pending'],
      [0, 'pending'],
      [1000, 'paid'],
      [0, 'pending'],
    ];
    expect(state(shop)).toEqual(settled);
    const note = `{"alloc":[{"id":${a.pk},"amt":1000},{"id":${b.pk},"amt":200}]}`;
    expect(shop.rows('SELECT note, amount, type FROM deposits')).toEqual([{ note, amount: 1200, type: 1 }]);

    // An edit first has to take back the shares of the old payment. Otherwise the second round
    // would find the January bill paid and hand the 1200 to the February bills.
    const edited = await shop.post(payment, posted);
    expect(state(shop)).toEqual(settled);
    expect(shop.rows('SELECT note FROM deposits')).toEqual([{ note }]);

    await shop.write({ kind: 'removeLedgerTxn', source: edited });
    // Bills that had a share go back to 0 and are 'due', while those that were never touched keep
    // the 'pending' they were stored with.
    expect(state(shop)).toEqual([
      [0, 'due'],
      [0, 'pending'],
      [0, 'due'],
      [0, 'pending'],
    ]);
  });

  it('keep what no purchase needs', async () => {
    const shop = openTestShop();
    await shop.post(bill(1500));
    // The bill takes 1500 of the 2000, and `amount` keeps the full sum. The payment of 70 finds
    // nothing open and that of 30 has no party, so both are stored without a note of shares.
    await shop.post(draftOf('payment-out', { total: 2000 }));
    await shop.post(draftOf('payment-out', { total: 70 }));
    await shop.post(draftOf('payment-out', { total: 30, partyId: null }));
    expect(state(shop)).toEqual([[1500, 'paid']]);
    expect(shop.rows('SELECT amount, note IS NULL AS spare FROM deposits')).toEqual([
      { amount: 2000, spare: 0 },
      { amount: 70, spare: 1 },
      { amount: 30, spare: 1 },
    ]);
  });

  // A bill of 1000 with 100 paid in cash, and 600 by two payments to the supplier. What is edited, and what comes of
  // it.
  it.each<[string, Partial<LedgerDraft>, { paid: number; shares: number[]; cash: number }]>([
    ['saved as it was', { balance: 900 }, { paid: 700, shares: [400, 200], cash: -100 }],
    ['paid in full', { balance: 0 }, { paid: 1000, shares: [], cash: -1000 }],
    ['now smaller than what was paid', { total: 450, balance: 350 }, { paid: 450, shares: [350], cash: -100 }],
    ['now another supplier’s', { partyId: OTHER_SUPPLIER, balance: 900 }, { paid: 100, shares: [], cash: -100 }],
  ])('stay with a bill that is %s', async (_what, fields, { paid, shares, cash }) => {
    const shop = openTestShop();
    const draft = bill(1000, { paymentMethod: 'cash', balance: 900 });
    const source = await shop.post(draft);
    const payments = { ...draftOf('payment-out', { paymentMethod: 'bank', bankAccountId: BANK }) };
    await shop.post({ ...payments, total: 400 });
    await shop.post({ ...payments, total: 200 });
    const edited = await shop.post({ ...draft, ...fields }, source);
    // What is paid with the bill itself comes first, and the payments fill up what is left, in
    // their order. At a total of 450 the 100 in cash leave room for 350, so the first payment
    // gives 350 of its 400 and the second nothing. The shares have to name the id of the edited
    // bill, as the old one is gone. The bank stays at 5000 - 600 whatever the bill says, because
    // the payments themselves don't change.
    expect(shop.rows('SELECT paid FROM purchases')).toEqual([{ paid }]);
    expect(
      shop.rows(
        `SELECT json_extract(share.value, '$.id') AS id, json_extract(share.value, '$.amt') AS amt FROM deposits, json_each(note, '$.alloc') AS share`,
      ),
    ).toEqual(shares.map((amt) => ({ id: edited.pk, amt })));
    expect(shop.cash()).toBe(cash);
    expect(shop.bank()).toBe(4400);
  });

  describe('that change while the bill is open', () => {
    /** Reads the bill as an editor does, and answers what saves it unchanged. */
    async function openBill(shop: TestShop) {
      const row = (await hydrateAll(shop.exec)).ledger.find(({ __src }) => __src.table === 'purchases');
      if (!row) throw new Error('There is no bill');
      // The answer keeps the row as it was read. Whatever happens to the payments before it is
      // called is unknown to it, as with an editor that was left open.
      return () => shop.post({ ...row, balance: row.total - row.paid }, row.__src);
    }

    it('are not paid again from the till when one was deleted', async () => {
      const shop = openTestShop();
      await shop.post(bill(1000, { paymentMethod: 'cash', balance: 800 }));
      const payment = await shop.post(draftOf('payment-out', { total: 600 }));
      const save = await openBill(shop);
      await shop.write({ kind: 'removeLedgerTxn', source: payment });
      await save();
      // The till goes from -200 to -800 with the payment and back to -200 when that is deleted.
      // Saving the bill must not book the 600 a second time as if they had been paid with it.
      expect([shop.cash(), state(shop)]).toEqual([-200, [[200, 'pending']]]);
    });

    it('don’t undo what was paid with the bill when one was added', async () => {
      const shop = openTestShop();
      await shop.post(bill(1000, { paymentMethod: 'cash', balance: 800 }));
      const save = await openBill(shop);
      await shop.post(draftOf('payment-out', { total: 600 }));
      await save();
      // The bill was read with 200 paid, and 600 came in after that. Both have to count, 800 in
      // all. Taking the new share out of the 200 that were read would undo the cash payment.
      expect([shop.cash(), state(shop)]).toEqual([-800, [[800, 'pending']]]);
    });
  });
});

describe('documents that move nothing', () => {
  const order = (docKey: NonLedgerDraft['docKey'], fields: Partial<NonLedgerDraft> = {}): NonLedgerDraft => ({
    docKey,
    ref: `Q-${docKey}`,
    date: '10/03/2025',
    partyId: docKey === 'purchase-order' ? SUPPLIER : CUSTOMER,
    items: [
      { itemId: SOAP, qty: 2, unitId: BOX, price: 100 },
      { itemId: TEA, qty: 1, unitId: 0, price: 50 },
    ],
    total: 250,
    ...fields,
  });

  it('keep their party on its side, and are rewritten in place', async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'postNonLedgerDoc', draft: order('purchase-order') });
    await shop.write({ kind: 'postNonLedgerDoc', draft: order('sale-order') });
    const stored = shop.rows('SELECT * FROM quotes ORDER BY id');
    expect(stored).toMatchObject([
      {
        customer_id: 0,
        customer: '',
        supplier_id: SUPPLIER,
        supplier: 'Bilal',
        staff_note: 'type:purchase-order',
        status: 'Open',
        sync: 0,
      },
      { customer_id: CUSTOMER, customer: 'Asif', supplier_id: null, supplier: null, staff_note: 'type:sale-order' },
    ]);
    // The old timestamp makes it visible which row the save touches: the order gets a new one, the
    // purchase order keeps 2020. Its id, `status` and `sync` have to survive, unlike those of a
    // sale, which is stored anew.
    shop.db.exec("UPDATE quotes SET sync = 1, updated_at = '2020-01-01T00:00:00.000Z', status = 'Completed'");
    const source = { table: 'quotes', pk: Number(stored[1]?.id) } as const;
    await shop.write({
      kind: 'postNonLedgerDoc',
      draft: order('sale-order', { items: [{ itemId: TEA, qty: 9, unitId: 0, price: 1 }] }),
      source,
    });
    const [other, updated] = shop.rows('SELECT * FROM quotes ORDER BY id');
    expect(updated).toMatchObject({ id: source.pk, status: 'Completed', sync: 1 });
    expect(String(updated?.updated_at) > String(other?.updated_at)).toBe(true);
    expect(shop.rows('SELECT quantity FROM quote_items WHERE quote_id = ?', source.pk)).toEqual([{ quantity: 9 }]);

    await shop.write({ kind: 'removeNonLedgerDoc', source });
    expect(shop.rows('SELECT id FROM quotes')).toEqual([{ id: stored[0]?.id }]);
    expect(shop.rows('SELECT quote_id FROM quote_items WHERE quote_id = ?', source.pk)).toEqual([]);
    expect(shop.rows('SELECT del_id, type FROM deleted_tavo')).toEqual([{ del_id: source.pk, type: 5 }]);
  });

  it('a proforma takes neither stock nor money, whatever was received, and never touches an order with its number', async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'postNonLedgerDoc', draft: order('estimate') });
    // A balance of 50 on a total of 250 says that 200 were received. The proforma is a row in
    // `sales`, but it must store 0 as paid, 'credit' as the method and no payment.
    await shop.write({ kind: 'postNonLedgerDoc', draft: order('proforma', { balance: 50, paymentMethod: 'cash' }) });
    const source = { table: 'sales', pk: shop.number('SELECT id FROM sales') } as const;
    await shop.write({ kind: 'postNonLedgerDoc', draft: order('proforma'), source });
    expect(shop.rows('SELECT sale_status, paid, paymentmethod, tax_authority_status FROM sales')).toEqual([
      { sale_status: 'performa_invoice', paid: 0, paymentmethod: 'credit', tax_authority_status: 'not_applicable' },
    ]);
    // The id is read again, because saving the proforma a second time may have given it another
    // one. Estimates are in `quotes`, where the same id can occur, so it is the table in the
    // source that decides what is removed.
    await shop.write({
      kind: 'removeNonLedgerDoc',
      source: { table: 'sales', pk: shop.number('SELECT id FROM sales') },
    });
    expect([shop.stock(SOAP), shop.stock(TEA), shop.cash(), shop.number('SELECT count(*) FROM payments')]).toEqual([
      100, 100, 0, 0,
    ]);
    expect(shop.number('SELECT count(*) FROM quotes')).toBe(1);
  });
});

describe('a closed financial year', () => {
  const refusal = 'This date falls within a closed financial year and cannot be modified';

  it('refuses every change of its documents, and nothing else', async () => {
    const shop = openTestShop();
    const inside = await shop.post(draftOf('sale-invoices', { date: '31/12/2024' }));
    const after = await shop.post(draftOf('payment-in', { date: '01/01/2025' }));
    await shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2024', periodEnd: '31/12/2024' });
    const before = shop.everything();
    // In order: a new sale on the last day of the closed year, one from long before its first day,
    // a sale moved out of the year, a payment moved into it, and a removal. An edit thus has to
    // check both the stored date and the new one, and all that lies before the end counts as
    // closed, not just the period itself.
    const refused = [
      shop.post(draftOf('sale-invoices', { date: '31/12/2024' })),
      shop.post(draftOf('sale-invoices', { date: '05/06/2019' })),
      shop.post(draftOf('sale-invoices', { date: '01/01/2025' }), inside),
      shop.post(draftOf('payment-in', { date: '31/12/2024' }), after),
      shop.write({ kind: 'removeLedgerTxn', source: inside }),
    ];
    for (const write of refused) await expect(write).rejects.toThrow(refusal);
    expect(shop.everything()).toEqual(before);
    await shop.post(draftOf('payment-in', { date: '01/01/2025' }), after);

    // The close that was made last sets the limit, even if its end is the earlier one. With 2023
    // as the closed year, the sale of 31/12/2024 can be removed again.
    await shop.write({ kind: 'closeFiscalYear', periodStart: '01/01/2023', periodEnd: '31/12/2023' });
    await shop.write({ kind: 'removeLedgerTxn', source: inside });
  });
});

it('finds all that a document touches by an index', async () => {
  const shop = openTestShop();
  const scanned = new Set<unknown>();
  const explain = ({ sql, params = [] }: SqlStatement) => {
    const plan = shop.rows(`EXPLAIN QUERY PLAN ${sql}`, ...params.map((param) => param ?? null));
    // What a subquery reads itself has a line of its own.
    for (const { detail } of plan) if (/^SCAN \w/.test(String(detail))) scanned.add(String(detail).split(' ')[1]);
  };
  const explaining: ErpExecutor = {
    // The comma makes the plan be read first and then answers with the result of the real query,
    // so the write runs as it would without being watched.
    query: (sql, params) => (explain({ sql, params }), shop.exec.query(sql, params)),
    writeTx: (statements) => (statements.forEach(explain), shop.exec.writeTx(statements)),
  };
  for (const docKey of LEDGER_DOC_KEYS) {
    const draft = draftOf(docKey);
    // The document is first posted the normal way, and the watched write then edits it. An edit
    // both undoes the old document and stores the new one, so one write shows the statements for
    // both.
    await applyWrite(explaining, { kind: 'postLedgerTxn', draft, source: await shop.post(draft) });
  }
  // Tables that stay small however long a shop trades, the members of one value, and the new prices of a bill's items.
  const small = ['billed', 'fiscal_year_closes', 'json_each', 'json_tree', 'share', 'unit_conversions'];
  // The lists have to be equal. A new full scan fails the test, and so does a name that is no
  // longer scanned and should be taken off. A table that grows with the shop's trade needs an
  // index rather than a place in this list.
  expect([...scanned].sort()).toEqual(small);
});

it('refuses what would store a document twice, under a taken number or with a deleted item, and changes nothing', async () => {
  const shop = openTestShop();
  const sale = draftOf('sale-invoices');
  const payment = draftOf('payment-in');
  const order: NonLedgerDraft = { ...sale, docKey: 'sale-order', partyId: CUSTOMER };
  await shop.post(sale);
  const opened = await shop.post(payment);
  await shop.post(payment, opened);
  // The order has the number of the sale and is accepted, since `assertNumberFree` looks in one
  // table at a time and orders are in `quotes`. The proforma below is refused because of the sale,
  // and the estimate because of this order.
  await shop.write({ kind: 'postNonLedgerDoc', draft: order });
  const before = shop.everything();
  const deletedItem = [{ itemId: 1e6, qty: 1, unitId: 0, price: 1 }];
  const refused: [string, Promise<unknown>][] = [
    ['already taken', shop.post(sale)],
    ['already taken', shop.write({ kind: 'postNonLedgerDoc', draft: { ...order, docKey: 'proforma' } })],
    ['already taken', shop.write({ kind: 'postNonLedgerDoc', draft: { ...order, docKey: 'estimate' } })],
    ['no longer exists', shop.post(draftOf('purchase-bills', { items: deletedItem }))],
    // Beyond its digits, no number would be right again once the sale is deleted.
    ['too large', shop.post(draftOf('sale-invoices', { items: [{ itemId: SOAP, qty: 1e12, unitId: 0, price: 0 }] }))],
    ['since you opened it', shop.post(payment, { ...opened, said: 'another amount' })],
    [
      'since you opened it',
      shop.write({ kind: 'postNonLedgerDoc', draft: { ...order, ref: 'new' }, source: { table: 'quotes', pk: 999 } }),
    ],
  ];
  for (const [refusal, write] of refused) await expect(write).rejects.toThrow(refusal);
  expect(shop.everything()).toEqual(before);
});

it('refuses a kind of write that it doesn’t know', async () => {
  const shop = openTestShop();
  const before = shop.everything();
  // Every plain object inherits `toString`, so looking up the kind in one without checking whether
  // the key is its own would find a function and not fail as it should.
  for (const kind of ['toString', 'later']) await expect(applyWrite(shop.exec, { kind } as never)).rejects.toThrow();
  expect(shop.everything()).toEqual(before);
});

it.each<[LedgerDocKey, number]>([
  ['sale-invoices', 6000],
  ['sale-return', 4000],
  ['purchase-bills', 4000],
])('leaves the money of a cleared cheque where it is when its %s is saved again', async (docKey, inBank) => {
  const shop = openTestShop();
  const draft = draftOf(docKey, { paymentMethod: 'cheque' });
  const source = await shop.post(draft);
  shop.db.exec("UPDATE payments SET cheque_no = '000123'");
  const id = shop.number('SELECT id FROM payments');
  // Until now the cheque moved nothing. Clearing it brings the 1000 into the bank, or takes them
  // out for a return or a bill: 6000 or 4000. The draft that is saved again still says 'cheque'
  // and knows nothing of this, so the number, the status and the money entry have to come from the
  // stored payment.
  await shop.write({ kind: 'settleCheque', id, result: 'cleared', destination: 'bank', bankAccountId: BANK });
  await shop.post(draft, source);
  expect(shop.rows('SELECT amount, cheque_no, note FROM payments')).toEqual([
    { amount: 1000, cheque_no: '000123', note: 'status:cleared' },
  ]);
  expect([shop.bank(), shop.rows('SELECT notes FROM bank_go')]).toEqual([
    inBank,
    [{ notes: '{"t":"Cheque Cleared"}' }],
  ]);
});

it('keeps the name of a deleted party with its documents', async () => {
  const shop = openTestShop();
  const sale = draftOf('sale-invoices');
  const bill = draftOf('purchase-bills');
  const order: NonLedgerDraft = { ...sale, docKey: 'sale-order', partyId: CUSTOMER };
  const sources = [await shop.post(sale), await shop.post(bill)] as const;
  await shop.write({ kind: 'postNonLedgerDoc', draft: order });
  // From here on `partyDisplayName` finds nobody in `companies` and falls back on the name in the
  // stored document, which it accepts only if that document was for the same party. A new document
  // has no such name to fall back on.
  for (const id of [CUSTOMER, SUPPLIER]) await shop.write({ kind: 'deleteParty', id });

  await shop.post(sale, sources[0]);
  await shop.post(bill, sources[1]);
  await shop.write({ kind: 'postNonLedgerDoc', draft: order, source: { table: 'quotes', pk: 1 } });
  expect(
    shop.rows(
      'SELECT customer AS name FROM sales UNION ALL SELECT supplier FROM purchases UNION ALL SELECT customer FROM quotes',
    ),
  ).toEqual([{ name: 'Asif' }, { name: 'Bilal' }, { name: 'Asif' }]);
});

it('keeps the size of an item that is deleted later, also when its bill is corrected', async () => {
  const shop = openTestShop();
  await shop.write({ kind: 'createItem', form: { name: 'Kurta', modelNumber: 'K7', size: 'XL', unitId: PIECE } });
  const itemId = shop.number('SELECT max(id) FROM products');
  const sale = draftOf('sale-invoices', { items: [{ itemId, qty: 1, unitId: PIECE, price: 100 }] });
  const source = await shop.post(sale);
  await shop.write({ kind: 'deleteItem', id: itemId });
  // `storedLine: 0` lets `columnsOfLines` take the line from the stored sale, as the item is no
  // longer in `products`. The stored name already contains the model number and the size, so it
  // has to be copied as it is and not put together again.
  await shop.post({ ...sale, items: sale.items.map((line) => ({ ...line, storedLine: 0 })) }, source);
  expect(shop.rows('SELECT product_name FROM sale_items')).toEqual([{ product_name: 'Kurta K7 XL' }]);
});

it('refuses a sale of the till for which there isn’t enough by now, and none of the editor or one that is repeated', async () => {
  const shop = openTestShop();
  const items = [
    { itemId: SOAP, qty: 40, unitId: PIECE, price: 1 },
    { itemId: SOAP, qty: 5, unitId: BOX, price: 1 },
  ];
  const sell = (ref: string, fields: Partial<LedgerDraft> = {}, writeId?: string) =>
    applyWrite(
      shop.exec,
      { kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { ref, items, ...fields }) },
      1,
      writeId,
    );
  // 40 pieces and 5 boxes of 12 are exactly the 100 in stock, so both lines have to be added up
  // before they are compared with it. The second round has the same write id and must succeed
  // without doing anything: a till that didn't get the answer sends the sale again, and by then
  // the stock is 0.
  for (let times = 0; times < 2; times++) await sell('INV-1', { onlyInStock: true }, 'one');
  expect(shop.stock(SOAP)).toBe(0);
  const before = shop.everything();
  await expect(sell('INV-2', { onlyInStock: true }, 'two')).rejects.toThrow(`Soap ${OUT_OF_STOCK}`);
  expect(shop.everything()).toEqual(before);
  // Without `onlyInStock`, the same sale goes through at a stock of 0. The count of 2 also shows
  // that the repeated INV-1 was stored once.
  await sell('INV-2');
  expect(shop.number('SELECT count(*) FROM sales')).toBe(2);
});

it('names an entry of the cash book after its document, whatever a page calls that', async () => {
  const shop = openTestShop();
  await shop.post(draftOf('sale-return', { type: 'Taken by the owner' }));
  // `type` is a title that a page can choose freely, and the cash book goes by the kind of
  // document instead. Otherwise a return could appear there as money that the owner took out.
  expect(shop.rows("SELECT notes ->> 't' AS name FROM bank_go")).toEqual([{ name: 'Sale Return' }]);
});
