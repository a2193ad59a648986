/*
 * Plays the exchange of documents between a till and the cloud against a shop opened by
 * `openPullingShop`. A test sets the service's answers with `serve` or `answers`, runs `pull`,
 * `feed` or `runPush`, and then reads the rows, the books, the cursors and the reported failures.
 * What the service answers stays set until it is replaced, so a second `pull` meets the same rows
 * again, which several tests depend on. Each test opens its own shop, because local ids such as 1
 * and 2 are written out in the expectations.
 */
import { describe, expect, it } from 'vitest';
import { BANK, BOX, CUSTOMER, PIECE, SOAP, SUPPLIER, draftOf } from '../../erp/write/testShop';
import { partyBalance } from '../../rules/balances';
import { countPending, runPush } from '../push';
import {
  CLOUD,
  at,
  cloudBill,
  cloudDeposit,
  cloudParty,
  cloudPayment,
  cloudSale,
  cloudSoap,
  openPullingShop,
  saleLine,
} from './testPull';

type Shop = ReturnType<typeof openPullingShop>;
/**
 * Sorted by local id, so the result also shows the order in which documents were stored: one that
 * had to wait comes last.
 */
const references = (shop: Shop, table = 'sales') =>
  shop.rows(`SELECT reference_no FROM ${table} ORDER BY id`).map((row) => row.reference_no);

describe("another till's documents", () => {
  it('stores a return with absolute amounts, local keys and money that goes out', async () => {
    const shop = openPullingShop();
    // The price has no sign here, while the sale's own amounts are negative. That the money goes
    // out must therefore follow from the sale being a return, and not from the leg.
    const bank_go = { a_id: CLOUD.bank, type: 1, source: 3, price: 1000, notes: 'Broken' };
    shop.serve(
      'sales',
      cloudSale(1, {
        ...{ sale_status: 'Returned', note: 'Broken', total: -1000, grand_total: '-1000.0000', paid: -1000 },
        items: [saleLine({ quantity: -5, subtotal: -1000 })],
        payments: [cloudPayment(1, { bank_go })],
      }),
    );
    await shop.pull();
    const { ledger, bankTxns } = await shop.books();
    expect(ledger).toMatchObject([
      { docKey: 'sale-return', partyId: CUSTOMER, total: 1000, paid: 1000, bankAccountId: BANK },
    ]);
    // The cloud's -5 and -1000 become 5 pieces at 200, with the local keys of item and unit in
    // place of the cloud's.
    expect(ledger[0]?.items).toEqual([{ itemId: SOAP, qty: 5, unitId: PIECE, price: 200 }]);
    expect(bankTxns[BANK]).toMatchObject([{ type: 'Sale Return', ref: 'INV-1', amount: 1000, direction: 'out' }]);
    expect(shop.stock(SOAP)).toBe(100);
  });

  it('holds the cursor before a sale until its customer has come', async () => {
    const shop = openPullingShop();
    // A customer id of 0 names nobody and holds nothing up, whereas customer 9 isn't here yet.
    // Sale 2 stays open, so the cursor stops at the newest stamp before it, `at(1)`, although sale
    // 3 is stored already. Waiting isn't reported as a failure.
    shop.serve('sales', cloudSale(1, { customer_id: 0 }), cloudSale(2, { customer_id: 9 }), cloudSale(3));
    await shop.pull();
    expect([references(shop), shop.cursors.get('sales'), shop.failures]).toEqual([['INV-1', 'INV-3'], at(1), []]);
    // One pull is enough for both, as the parties are brought in before the sales that name them.
    // INV-2 is inserted now and so gets a higher local id than INV-3.
    shop.answers['/api/companies'] = { data: [cloudParty(9)] };
    await shop.pull();
    expect([references(shop), shop.cursors.get('sales')]).toEqual([['INV-1', 'INV-3', 'INV-2'], at(3)]);
  });

  it('stores nothing of a document that fails, and says so', async () => {
    const shop = openPullingShop();
    // The payment without a type breaks a NOT NULL rule after its sale was made ready. Sale and
    // lines must go with it, which leaves one line, that of INV-2. `pullList` catches the error
    // for this row alone, so sale 2 still gets its turn.
    shop.serve('sales', cloudSale(1, { payments: [cloudPayment(1, { type: null })] }), cloudSale(2));
    await shop.pull();
    expect([references(shop), shop.number('SELECT count(*) FROM sale_items')]).toEqual([['INV-2'], 1]);
    expect(shop.failures).toEqual([expect.stringMatching(/^sales 1: NOT NULL/)]);
  });

  it('follows a change of lines and payments, and leaves the legs of others with the same number', async () => {
    const shop = openPullingShop();
    const paid = (id: number, amount: number) =>
      cloudPayment(id, { amount, bank_go: { a_id: CLOUD.bank, price: amount } });
    shop.serve('sales', cloudSale(1, { items: [saleLine(), saleLine()], payments: [paid(1, 100), paid(2, 200)] }));
    await shop.pull();
    // Legs have no cloud id and are found by `item_id` together with a condition on their kind.
    // These two rows also carry the number 1 but belong to other entries, so a search by number
    // alone would change or delete them.
    shop.db.exec(
      `INSERT INTO bank_go (type, item_id, price, notes) VALUES (1, 1, 7, '{"k":"payment"}'), (2, 1, 8, NULL)`,
    );
    shop.serve('sales', cloudSale(1, { items: [saleLine({ quantity: 2 })], payments: [paid(2, 250), paid(3, 30)] }));
    await shop.pull();
    expect(shop.rows('SELECT quantity FROM sale_items')).toEqual([{ quantity: 2 }]);
    // Payment 1 is gone and its leg of 100 with it, payment 2 went from 200 to 250, and payment 3
    // is new with 30. The 7 and the 8 are the legs of others.
    expect(shop.rows('SELECT price FROM bank_go ORDER BY price').map((leg) => leg.price)).toEqual([7, 8, 30, 250]);
    expect(shop.bank()).toBe(5000);
  });

  // The till knows that 5 boxes are 60 pieces, 12 to a box, and the cloud sends only the 5. While
  // the quantity agrees, the 60 is kept. Once the cloud says 2, the 60 would be wrong for the
  // line, so it is emptied.
  it('counts a line anew when a cloud that only knows its quantity has another one', async () => {
    const shop = openPullingShop();
    const items = [{ itemId: SOAP, qty: 5, unitId: BOX, price: 200 }];
    await shop.post(draftOf('sale-invoices', { ref: 'INV-1', items }));
    shop.sent('sales', 1);
    const counted = async (quantity: number) => {
      shop.serve('sales', cloudSale(1, { items: [saleLine({ quantity, product_unit_id: CLOUD.box })] }));
      await shop.pull();
      return shop.rows('SELECT quantity, base_quantity FROM sale_items');
    };
    expect(await counted(5)).toEqual([{ quantity: 5, base_quantity: 60 }]);
    expect(await counted(2)).toEqual([{ quantity: 2, base_quantity: null }]);
  });

  it('stores adjustments in the one warehouse, and fetches a transfer once', async () => {
    const shop = openPullingShop();
    const line = { product_id: CLOUD.soap, quantity: 3, type: 'subtraction', warehouse_id: 7 };
    shop.serve('adjustments', { id: 1, date: at(4), reference_no: 'A', warehouse_id: 7, created_by: 1, items: [line] });
    // Builds the six fields from `from_warehouse_id` to `to_warehouse_name`, each with the value
    // 5. The number must come out as the text '5' in the name, and as the local warehouse 1 in the
    // id.
    const ends = ['from', 'to'].flatMap((end) => ['id', 'code', 'name'].map((part) => [`${end}_warehouse_${part}`, 5]));
    shop.serve('transfers', { id: 1, transfer_no: 'T', ...Object.fromEntries(ends), items: [] });
    await shop.pull();
    await shop.pull();
    expect((await shop.books()).adjustments).toMatchObject([{ itemId: SOAP, qty: 3, warehouseId: 1 }]);
    // The adjustment has no other stamp than its date, so that feeds the cursor.
    expect(shop.cursors.get('adjustments')).toBe(at(4));
    expect(shop.rows('SELECT to_warehouse_id, to_warehouse_name FROM transfers')).toEqual([
      { to_warehouse_id: 1, to_warehouse_name: '5' },
    ]);
    // Two pulls ran, but the details of a transfer that is already stored aren't asked for again.
    expect(shop.requests.filter((path) => path.includes('transfers-detail'))).toHaveLength(1);
  });
});

describe("a till's own documents", () => {
  const line = {
    itemId: SOAP,
    qty: 5,
    unitId: PIECE,
    price: 200,
    serialNo: 'S1',
    batchNo: 'B1',
    taxRate: 5,
    discountPct: 2,
  };
  /** With the nulls of a cloud that has these columns and was never sent them. */
  const asItComesBack = (paid_by: string, fields = {}) =>
    cloudSale(1, {
      ...{
        paid: 1000,
        paymentmethod: paid_by,
        note: null,
        tax_authority_status: 'synced',
        tax_authority_invoice_no: null,
      },
      items: [saleLine({ serial_no: null, batch_no: null, tax: null, discount_percentage: null })],
      payments: [
        cloudPayment(1, { reference_no: 'INV-1', paid_by, note: null, customer_id: CLOUD.customer, bank_go: null }),
      ],
      ...fields,
    });

  // The cloud's nulls must not wipe out the serial number, batch, tax and discount that only the
  // till has, nor may its answer change the books. The row still counts as pulled, since the
  // payment takes over its cloud id from it instead of being inserted a second time.
  it.each(['bank', 'cheque'] as const)('come back as they were, paid by %s', async (paymentMethod) => {
    const shop = openPullingShop();
    await shop.post(
      draftOf('sale-invoices', { ref: 'INV-1', note: 'Gift', items: [line], paymentMethod, bankAccountId: BANK }),
    );
    await shop.write({
      kind: 'setSaleTaxAuthorityStatus',
      saleRef: 'INV-1',
      status: 'failed',
      invoiceNo: 'F-1',
    });
    if (paymentMethod === 'cheque') await shop.write({ kind: 'settleCheque', id: 1, result: 'cleared' });
    shop.sent('sales', 1);
    const before = await shop.books();
    shop.serve('sales', asItComesBack(paymentMethod));
    expect((await shop.pull()).totalPulled).toBe(1);
    expect(await shop.books()).toEqual(before);
    expect(shop.rows('SELECT remote_id FROM payments')).toEqual([{ remote_id: 1 }]);
  });

  // Taking the cloud's row now would undo a change that the cloud hasn't heard of. The newer row
  // is passed over and the cursor stays at `at(1)`, not `at(9)`, so that it is offered again after
  // the change has been sent.
  it.each([
    ['settled cheque', { kind: 'settleCheque', id: 1, result: 'cleared' }],
    ['removed cheque', { kind: 'removeCheque', id: 1 }],
    ['deletion', { kind: 'removeLedgerTxn', source: { table: 'sales', pk: 1 } }],
  ] as const)('are left alone while a %s is unsent', async (_, op) => {
    const shop = openPullingShop();
    shop.serve('sales', asItComesBack('cheque'));
    await shop.pull();
    await shop.write(op);
    const before = shop.everything();
    shop.serve('sales', asItComesBack('cheque', { updated_at: at(9), note: 'Changed' }));
    await shop.pull();
    expect([shop.everything(), shop.cursors.get('sales')]).toEqual([before, at(1)]);
  });

  // Without the answer the till can't know that cloud sale 1 is its own, so it is stored beside it
  // as INV-1-R1. When the push is answered with id 1, the copy goes and the till's own row, local
  // id 1, takes that id.
  it('are there once although their answer was lost and they were pulled', async () => {
    const shop = openPullingShop();
    await shop.post(draftOf('sale-invoices', { ref: 'INV-1', paymentMethod: 'bank', bankAccountId: BANK }));
    const before = await shop.books();
    shop.serve('sales', asItComesBack('bank'));
    await shop.pull();
    expect(references(shop)).toEqual(['INV-1', 'INV-1-R1']);
    shop.answers['/api/sync/sales-bulk'] = { success: true, inserted_ids: [1] };
    await runPush(shop.run);
    expect(shop.rows('SELECT id, remote_id, sync FROM sales')).toEqual([{ id: 1, remote_id: 1, sync: 1 }]);
    await shop.pull();
    expect(await shop.books()).toEqual(before);
  });

  it('tell the id of a cheque that was settled before it came, by which its status is sent', async () => {
    const shop = openPullingShop();
    await shop.post(draftOf('sale-invoices', { paymentMethod: 'cheque' }));
    shop.answers['/api/sync/sales-bulk'] = { success: true, inserted_ids: [1] };
    await runPush(shop.run);
    await shop.write({ kind: 'settleCheque', id: 1, result: 'bounced' });
    // Empties the list of requests as it reads it, so the second call counts only what was sent
    // after the first.
    const sent = () => shop.requests.splice(0).filter((path) => path === '/api/sync/payments-bulk');
    shop.answers['/api/sync/payments-bulk'] = { success: true };
    await runPush(shop.run);
    const pending = await countPending(shop.exec);
    // The status of a payment is sent by its cloud id, which isn't known before the sale is
    // pulled. Until then nothing is sent and the change stays among the pending ones.
    expect(sent()).toEqual([]);
    shop.serve('sales', asItComesBack('cheque'));
    await shop.pull();
    await runPush(shop.run);
    expect([sent().length, await countPending(shop.exec)]).toEqual([1, pending - 1]);
  });

  it('keep their fiscal number when another till edits them', async () => {
    const shop = openPullingShop();
    await shop.post(draftOf('sale-invoices', { ref: 'INV-1' }));
    // The status matters as well: for a sale that is `not_applicable`, `knownOfSale` notes
    // nothing.
    shop.db.exec("UPDATE sales SET tax_authority_status = 'synced', tax_authority_invoice_no = 'F-1'");
    shop.sent('sales', 7);
    shop.serve('sales', cloudSale(8, { reference_no: 'INV-1', tax_authority_invoice_no: null }));
    // The deletion of cloud sale 7 must be taken first, as that is what puts the fiscal number
    // aside in `app_kv`. Sale 8 then finds it by the same reference and day.
    await shop.feed([1, 7]);
    await shop.pull();
    expect(shop.rows('SELECT remote_id, tax_authority_invoice_no AS fiscal FROM sales')).toEqual([
      { remote_id: 8, fiscal: 'F-1' },
    ]);
  });
});

describe('a reference that is taken', () => {
  it('is suffixed, updated under the suffix, and given back once it is free', async () => {
    const shop = openPullingShop();
    await shop.post(draftOf('sale-invoices', { ref: 'INV-42' }));
    // The second round must find the sale by its cloud id and update it, for a search by INV-42
    // would lead to the till's own sale.
    for (const note of ['First', 'Second']) {
      shop.serve('sales', cloudSale(42, { note }));
      await shop.pull();
      expect(shop.rows('SELECT reference_no, note FROM sales WHERE id = 2')).toEqual([
        { reference_no: 'INV-42-R42', note },
      ]);
    }
    // A row under a suffix isn't fully taken, so no cursor passes it. That brings it back in the
    // next pull, where it can get its own number once the other sale has given it up.
    expect(shop.cursors.size).toBe(0);
    shop.db.exec("UPDATE sales SET reference_no = 'INV-42-R43', sync = 1, remote_id = 43 WHERE id = 1");
    await shop.pull();
    expect(references(shop)).toEqual(['INV-42-R43', 'INV-42']);
  });

  // Here the number is held by a document that came from the cloud too, unlike INV-42 above. The
  // sale isn't stored and the user is told, while a quotation gets `-R` and its cloud id.
  it('by another document of the cloud refuses a sale, and suffixes a quotation', async () => {
    const shop = openPullingShop();
    for (const list of ['sales', 'quotes'] as const)
      shop.serve(list, cloudSale(17), cloudSale(42, { reference_no: 'INV-17' }));
    await shop.pull();
    expect([references(shop), references(shop, 'quotes')]).toEqual([['INV-17'], ['INV-17', 'INV-17-R42']]);
    expect(shop.failures).toEqual([
      'sales 42: The cloud still has another sale with the number “INV-17”. Sync again; if this stays, change one of the two.',
    ]);
  });
});

describe('a payment to a supplier', () => {
  it('names its bill by the local key, and counts once where the cloud does not reckon what is paid', async () => {
    const shop = openPullingShop();
    const dues = async () => {
      const { ledger } = await shop.books();
      const ofSupplier = ledger.filter(({ partyId }) => partyId === SUPPLIER);
      // A balance below zero is what the shop owes: the bill of 1000 less the deposit of 400 gives
      // -600. The bill's own `paid` stays 0, or the 400 would count twice.
      return { paid: ledger[0]?.paid, party: partyBalance({ openingBalance: 0 }, ofSupplier) };
    };
    shop.serve('purchases', cloudBill(30));
    shop.answers['/api/payments'] = { data: [cloudDeposit(5, { note: '{"alloc":[{"id":30,"amt":400}]}' })] };
    for (const pull of [1, 2]) {
      await shop.pull();
      expect({ pull, ...(await dues()) }).toEqual({ pull, paid: 0, party: -600 });
    }
    // With deposit 5 deleted the whole 1000 is owed again.
    await shop.feed([7, 5]);
    expect(await dues()).toEqual({ paid: 0, party: -1000 });
  });
});

it('writes nothing when the same rows come again', async () => {
  const shop = openPullingShop();
  const bank_go = { a_id: CLOUD.bank, price: '1000.0000', timestamp: at(1) };
  // Amounts come as text such as '1000.0000'. Compared as text with the stored number, they would
  // look like a change in every pull.
  shop.serve('sales', cloudSale(1, { paid: '1000.0000', order_tax_id: 5, payments: [cloudPayment(1, { bank_go })] }));
  shop.serve('purchases', cloudBill(2));
  shop.serve('quotes', cloudSale(3));
  shop.answers['/api/products'] = {
    products: [cloudSoap({ purchase_unit: CLOUD.box, warehouse_stock: [{ quantity: 1 }] })],
  };
  shop.answers['/api/accounts'] = { accounts: [{ a_id: CLOUD.bank, a_balance: 0.3 }] };
  shop.answers['/api/payments'] = { data: [cloudDeposit(5, { note: '{"alloc":[{"id":2,"amt":400}]}', bank_go })] };
  shop.answers['/api/units'] = {
    units: [{ id: CLOUD.box, base_unit: CLOUD.piece, operator: '*', operation_value: 6 }],
  };
  await shop.pull();
  shop.writes.count = 0;
  // Seven rows are handled again: a sale, a bill, a quotation, an item, an account, a deposit and
  // a unit. The count is of rows taken, not of rows changed, so it stays at 7 while nothing is
  // written.
  expect((await shop.pull()).totalPulled).toBe(7);
  expect([shop.writes.count, shop.failures]).toEqual([0, []]);
});

it('takes a long list in short turns', async () => {
  const shop = openPullingShop();
  shop.serve('sales', ...Array.from({ length: 120 }, (_, i) => cloudSale(i + 1)));
  // Taken out before it is replaced, or the wrapper below would call itself.
  const { inTurn } = shop.run;
  const stored = [0];
  shop.run.inTurn = (work) => inTurn(work).finally(() => stored.push(shop.number('SELECT count(*) FROM sales')));
  await shop.pull();
  expect(stored.at(-1)).toBe(120);
  // Compares the count after each turn with the one before, starting from 0. The bound is a little
  // above the 20 rows of `ROWS_PER_TURN`; storing the list in one turn would show as a jump of
  // 120.
  expect(Math.max(...stored.map((count, i) => count - (stored[i - 1] ?? 0)))).toBeLessThanOrEqual(25);
});
