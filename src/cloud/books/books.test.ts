/*
 * Drives a started service through the calls of a till and checks what comes back down: stock,
 * balances, names, deletions and lists. Before each test a fresh service gets a shop with ten
 * pieces of tea and 1000 in the bank, and the expected numbers are reckoned from there. The
 * builders below make records as a till sends them, with defaults that a test overrides, and small
 * readers fetch one figure out of a pulled list. Some tests reach past the till into the store or
 * the clock, to stage an older file or a clock put back.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { DELETED_TAVO_TYPE as TYPE } from '#shared/erp/write/deletions';
import type { Fields } from './books';
import { noteStoredCodes } from './itemCodes';
import { recordsIn } from './kind';
import { mendShares } from './shares';
import { OWNER_PASSWORD, startTestService, type Caller, type TestService } from './testShops';

/**
 * All three are set anew before each test. Code that runs while the tests are still being
 * collected finds `ids` unset, which is why whatever needs an id is built inside a function.
 */
let service: TestService;
let till: Caller;
let ids: Record<'piece' | 'box' | 'tea' | 'ali' | 'cash' | 'bank', number>;

/**
 * Ali is made with this and serves as customer in `sale` and as supplier in `purchase`, so
 * deleting him touches both sides of the books.
 */
const party = (name: string) => ({ name, company: name, group_name: 'Combined' });
const item = (code: string, more: Fields = {}) => ({ code, name: code, price: 10, quantity: 0, ...more });
/**
 * The default unit is read at the time of the call, so it is the piece of the current test.
 */
const line = (quantity: number, product_unit_id = ids.piece) => ({ product_id: ids.tea, quantity, product_unit_id });
/**
 * `more` is spread last here and in the builders below, so a test can replace any default, also
 * the lines or the payments as a whole.
 */
const payment = (amount: number, more: Fields = {}) => ({
  ...{ date: '2027-01-05', reference_no: 'P', amount, paid_by: 'bank', created_by: 1, type: 'in' },
  ...more,
});
/**
 * As it stands, it takes three pieces of tea and brings 100 into the bank: stock goes from 10 to
 * 7, the balance from 1000 to 1100.
 */
const sale = (reference_no: string, more: Fields = {}) => ({
  ...{ reference_no, customer_id: ids.ali, customer: 'Ali', biller_id: 1, biller: '', paymentmethod: 'bank' },
  ...{ total: 100, grand_total: 100, sale_status: 'completed', sale_items: [line(3)] },
  ...{ payments: [payment(100)], bank_details: [{ type: 1, source: 3, a_id: ids.bank }] },
  ...more,
});
/**
 * It brings four pieces and no payment, so stock goes from 10 to 14 while the bank stays at 1000.
 * The total of 600 is what the tests on paying a bill share out.
 */
const purchase = (reference_no: string, more: Fields = {}) => ({
  ...{ reference_no, supplier_id: ids.ali, supplier: 'Ali', warehouse_id: 1, note: '', status: 'received' },
  ...{ grand_total: 600, purchase_items: [line(4)] },
  ...more,
});
/**
 * Type 0 is money coming in and type 1 money going out, and the leg repeats both type and amount.
 * With 50, the bank goes to 1050 or to 950.
 */
const deposit = (type: 0 | 1, amount: number, more: Fields = {}) => ({
  ...{ date: '2027-01-05 00:00:00', company_id: ids.ali, amount, type, paid_by: 'bank', created_by: 1, updated_by: 1 },
  bank_detail: { a_id: ids.bank, price: amount, type, source: 9, notes: '{"t":"Paid"}' },
  ...more,
});
/**
 * It names no account itself. A test that expects the bank to move has to add a `bank_detail`.
 */
const expense = (amount: number, more: Fields = {}) => ({ reference: 'E', amount, created_by: '1', ...more });
const quote = (reference_no: string) => ({
  ...{ reference_no, customer: 'N/A', biller: 'Main Branch', total: 1, grand_total: 1 },
  items: [line(1)],
});
/**
 * The note by which a deposit says how much of it goes to which bill. The service may lower `amt`
 * when less of the bill is open, so tests compare the note that comes down with this text.
 */
const shares = (id: number, amt: number) => JSON.stringify({ alloc: [{ id, amt }] });

/**
 * Pulls the whole list without `since`, so a record that is deleted or stands in another list
 * gives undefined rather than an error.
 */
const listed = async (path: string, key: string, id: number) =>
  (await till.list(path, key)).find((row) => row.id === id);
/**
 * Reads the first warehouse entry alone, which is enough since these tests expect the item's stock
 * in a single one.
 */
const stock = async () => recordsIn((await listed('/api/products', 'products', ids.tea))?.warehouse_stock)[0]?.quantity;
const balance = async (id = ids.bank) => (await listed('/api/accounts', 'accounts', id))?.a_balance;
/**
 * With an empty `since` the feed starts from the shop's first deletion.
 */
const feed = (since = '') => till.list(`/api/sync/deleted-tavo?system_id=a&since=${since}`, 'deletes');

beforeEach(async () => {
  service = await startTestService();
  till = await service.newShop('amna');
  const piece = await till.send('units', { code: 'pc', name: 'Piece' });
  const box = await till.send('units', { code: 'box', name: 'Box' });
  // The box becomes twelve pieces by an update, which needs the id of the piece. The sale of boxes
  // below relies on this factor.
  await till.send('units', { id: box, base_unit: piece, operator: '*', operation_value: 12 });
  // The object is assigned once all its records are made, so the item takes its unit from the
  // local `piece`: `ids.piece` would still be unset, or belong to the test before.
  ids = {
    piece,
    box,
    tea: await till.send('products', item('TEA', { unit: piece, quantity: 10 })),
    ali: await till.send('companies', party('Ali')),
    cash: await till.send('accounts', { a_title: 'Cash in Hand', a_type: 'cash', a_balance: 0 }),
    bank: await till.send('accounts', { a_title: 'Bank', a_type: 'bank', a_balance: 1000 }),
  };
});
afterEach(() => service.cloud.close());

describe('stock and money', () => {
  const cheque = (type: string) => payment(70, { paid_by: 'cheque', type, bank_detail: { a_id: ids.bank } });
  // The payment stays at plus 100, and yet the bank is expected to fall to 900: the direction
  // comes from the sale being a return. The negative line adds to stock, 10 + 3 = 13.
  const saleReturn = () => sale('R', { sale_status: 'Returned', grand_total: -100, sale_items: [line(-3)] });
  // It has lines and a payment like any sale but must move neither stock nor money.
  const proforma = () => sale('F', { sale_status: 'performa_invoice', bank_details: [{ a_id: null }] });

  // After the builder come the type under which the record is deleted, then the stock and the bank
  // balance expected once it is booked. Boxes are converted and stock may fall below zero: 10 - 2
  // × 12 - 1 = -15.
  test.each<[string, string, () => Fields, number, number, number]>([
    ['a sale', 'sales', () => sale('S'), TYPE.sale, 7, 1100],
    ['a sale of boxes', 'sales', () => sale('S', { sale_items: [line(2, ids.box), line(1)] }), TYPE.sale, -15, 1100],
    ['a sale return', 'sales', saleReturn, TYPE.sale, 13, 900],
    ['a proforma', 'sales', proforma, TYPE.sale, 10, 1000],
    ['a bill', 'purchases', () => purchase('B'), TYPE.purchase, 14, 1000],
    ['a purchase return', 'purchases', () => purchase('B', { status: 'returned' }), TYPE.purchase, 6, 1000],
    ['a payment in', 'deposits', () => deposit(0, 50), TYPE.deposit, 10, 1050],
    ['a payment out', 'deposits', () => deposit(1, 50), TYPE.deposit, 10, 950],
    ['a cheque received', 'payments', () => cheque('in'), TYPE.payment, 10, 1070],
    ['a cheque given', 'payments', () => cheque('out'), TYPE.payment, 10, 930],
    ['an expense', 'expenses', () => expense(30, { bank_detail: { a_id: ids.bank } }), TYPE.expense, 10, 970],
    ['a withdrawal', 'bank-entries', () => ({ type: null, a_id: ids.bank, price: -5 }), TYPE.moneyTxn, 10, 995],
  ])('%s counts once, though its answer was lost, and no more once deleted', async (_, path, sent, type, ...after) => {
    // Built once and sent three times, so that the content and the `client_uid` are the same and
    // the service can tell a repetition from a new record.
    const record = { ...sent(), client_uid: 'till-1' };
    service.cloud.trouble(`/api/sync/${path}-bulk`, { kind: 'lose' });
    await expect(till.send(path, record)).rejects.toThrow('fetch failed');
    // The till saw a failure, but the figures have moved already: the record was booked and just
    // its answer was lost.
    expect([await stock(), await balance()]).toEqual(after);
    service.cloud.trouble(`/api/sync/${path}-bulk`);
    // With the trouble lifted, the till repeats the record. It must get the id of the one that was
    // booked, and the figures must stay as they are.
    const id = await till.send(path, record);
    expect([await stock(), await balance()]).toEqual(after);

    expect(await till.remove(type, id)).toMatchObject({ success: true });
    // A till whose answer got lost repeats a deletion as well, so the second one has to succeed
    // without giving back stock or money twice.
    expect(await till.remove(type, id)).toMatchObject({ success: true });
    expect([await stock(), await balance()]).toEqual([10, 1000]);
    const [deletion] = await feed();
    expect(deletion).toMatchObject({ type, del_id: id });

    // The till that made it still hasn't heard its id, and is past the deletion in the feed.
    expect(await till.send(path, record)).toBe(id);
    // The feed is asked for what came after the deletion's own stamp, and still holds it: the
    // repeated create has put it there again. Otherwise the till would keep a record that the shop
    // has deleted.
    expect(await feed(String(deletion?.updated_at))).toMatchObject([{ type, del_id: id }]);
    expect([await stock(), await balance()]).toEqual([10, 1000]);
  });

  test('adjustments move stock; an update of the item and a second create of its code do not', async () => {
    // Subtracting 4 from the opening 10 gives the 6 expected below. The quantity of 99 in the
    // second create must not count.
    const adjustment_items = [{ product_id: ids.tea, quantity: 4, type: 'subtraction' }];
    await till.send('adjustments', { date: '2027-01-05', reference_no: 'ADJ-1', created_by: 1, adjustment_items });
    expect(await till.send('products', { code: 'TEA', name: 'Green tea', price: 12 })).toBe(ids.tea);
    // Case and surplus spaces differ in code and name, and the `client_uid` is another till's, yet
    // this is taken for the same item and gets its id.
    expect(
      await till.send(
        'products',
        item(' tea', { name: 'green  TEA', unit: ids.piece, quantity: 99, client_uid: 'other-1' }),
      ),
    ).toBe(ids.tea);
    await till.send('products', { id: ids.tea, code: 'GREEN' });
    expect(await till.list('/api/products', 'products')).toMatchObject([
      { code: 'GREEN', name: 'Green tea', price: 12, warehouse_stock: [{ quantity: 6 }] },
    ]);
    // The item has just given up this code for GREEN, but a create that uses it under another name
    // is refused. `offer` returns the answer itself, so that `success` can be checked.
    expect(await till.offer('products', { code: 'TEA', name: 'Tea', price: 1 })).toMatchObject({ success: false });
  });

  test("an item's own rate goes before the conversion, which a renamed unit keeps", async () => {
    // The nulls must not wipe the conversion: boxes bought before the renaming would otherwise
    // lose their meaning in pieces.
    await till.send('units', { id: ids.box, code: 'ctn', name: 'Carton', base_unit: null, operation_value: null });
    expect(await listed('/api/units', 'units', ids.box)).toMatchObject({
      ...{ name: 'Carton', base_unit: ids.piece, operator: '*', operation_value: 12 },
      conversions: [{ base_unit: ids.piece, operation_value: 12 }],
    });
    // The rate says how much of a box one piece is, so two boxes are 2 / 0.25 = 8 pieces and stock
    // becomes 18. By the unit's factor of twelve it would be 34.
    await till.send('products', { id: ids.tea, secondary_unit_id: ids.box, conversion_rate: 0.25 });
    await till.send('purchases', purchase('B', { purchase_items: [line(2, ids.box)] }));
    expect(await stock()).toBe(18);
  });

  test('a leg comes down with its owner, signed; cash needs no account named', async () => {
    const detail = { a_id: ids.bank, leg_timestamp: '2027-01-05T10:00:00.000Z', leg_notes: '{"t":"Sale Return"}' };
    const id = await till.send('sales', sale('R', { sale_status: 'returned', bank_details: [detail] }));
    // The leg's `item_id` is the id that the service gave to the payment, so the payment is read
    // first and the expectation built from it. The price is -100 although the till sent 100,
    // because the sale is a return.
    const [refund] = recordsIn((await till.document('sales', id))?.payments);
    expect(refund?.bank_go).toEqual({
      ...{ owner: 'payments', item_id: refund?.id, type: 1, a_id: ids.bank, price: -100, source: null, created_by: 1 },
      ...{ timestamp: detail.leg_timestamp, notes: detail.leg_notes },
    });
    // Neither the sale's leg nor the expense names an account, so both land in the one of type
    // cash: 40 - 15 = 25.
    await till.send('sales', sale('S', { payments: [payment(40, { paid_by: 'cash' })], bank_details: [{ type: 1 }] }));
    await till.send('expenses', expense(15, { paid_by: 'cash' }));
    expect(await balance(ids.cash)).toBe(25);
  });

  test('an edit counts, also when it comes as the repetition of a create', async () => {
    const paid = { client_uid: 'till-1', bank_detail: { a_id: ids.bank } };
    const id = await till.send('expenses', expense(30, paid));
    // The same `client_uid` with another amount is a change, not a repetition: the id stays and
    // the balance goes from 970 to 960, not to 930.
    expect(await till.send('expenses', expense(40, paid))).toBe(id);
    expect(await balance()).toBe(960);
    await till.send('expenses', expense(55, { id }));
    expect(await balance()).toBe(945);
    // A mere repetition doesn't undo what another till has edited since.
    await till.send('expenses', expense(40, paid));
    // An account's balance is derived, so a sent `a_balance` of 5 is passed over. To shift it, a
    // till sends `opening`: 2000 less the expense of 55 gives 1945.
    await till.send('accounts', { id: ids.bank, a_title: 'Bank', a_balance: 5 });
    expect(await balance()).toBe(945);
    await till.send('accounts', { id: ids.bank, opening: 2000 });
    expect(await listed('/api/accounts', 'accounts', ids.bank)).toMatchObject({ opening: 2000, a_balance: 1945 });
  });

  test('a cheque that two tills clear is cleared once', async () => {
    // The open cheque has no leg and moves nothing yet. Both tills then replace this same record,
    // and the later one takes the place of the earlier: 1000 + 70, not 1140.
    const open = await till.send('payments', payment(70, { paid_by: 'cheque', note: 'status:open' }));
    for (const client_uid of ['a-1', 'b-1'])
      await till.send('payments', { ...cheque('in'), client_uid, replaces: open });
    expect(await till.list('/api/sync/payments-changes', 'payments')).toMatchObject([{ client_uid: 'b-1' }]);
    expect(await balance()).toBe(1070);
  });

  test.each(['before', 'after'])('a payment stays deleted when another till sends it anew %s that', async (when) => {
    // In one run the deletion meets a payment that has been replaced already, in the other the
    // replacement arrives for a deleted payment. Either way both ids must end up in the feed,
    // since some till may know the payment by either of them.
    const first = await till.send('deposits', deposit(1, 50));
    if (when === 'after') await till.remove(TYPE.deposit, first);
    const second = await till.send('deposits', deposit(1, 50, { replaces: first }));
    if (when === 'before') await till.remove(TYPE.deposit, first);
    expect([await till.list('/api/payments', 'data'), await balance()]).toEqual([[], 1000]);
    expect(await feed()).toMatchObject([{ del_id: first }, { del_id: second }]);
  });

  test("a loan is owed by its entries, and an entry's leg goes with it", async () => {
    // The 500 sent as balance isn't counted beside the entries: 500 disbursed less 200 repaid
    // leaves 300.
    const loan = await till.send('accounts', { a_title: 'Loan', a_type: 'loan', a_balance: 500 });
    const entry = (k: string, price: number) => ({ type: 0, a_id: loan, price, notes: JSON.stringify({ k }) });
    await till.send('bank-entries', entry('disbursement', 500));
    const repaid = await till.send('bank-entries', entry('payment', 200));
    // `item_id` ties the bank's side to the repayment. Deleting the repayment takes this leg
    // along, which puts the bank back from 800 to 1000 and the loan from 300 to 500.
    const leg = await till.send('bank-entries', { type: 1, a_id: ids.bank, price: -200, item_id: repaid, source: 10 });
    expect([await balance(loan), await balance()]).toEqual([300, 800]);
    await till.remove(TYPE.loanTxn, repaid);
    expect([await balance(loan), await balance()]).toEqual([500, 1000]);
    expect(await feed()).toMatchObject([{ del_id: repaid }, { del_id: leg }]);
  });

  test("mends once what an earlier version's file has lost of a bill whose supplier is gone", async () => {
    const bill = await till.send('purchases', purchase('B'));
    await till.send('deposits', deposit(1, 300, { note: shares(bill, 300) }));
    await till.remove(TYPE.party, ids.ali);
    const { store } = service.cloud;
    // Writes to the store directly, to stage a file in which the granted shares are lost.
    const losePaid = () => store.exec('UPDATE shares SET granted = 0');
    // Taken before the mending, so that the later list shows just the payments that the mending
    // has stamped anew for the tills.
    const cursor = String((await till.list('/api/payments', 'data')).at(-1)?.updated_at);
    losePaid();
    // The version in the file decides whether mending runs. It is set back this once; for the
    // second call it isn't, so that the loss stays and `paid` remains 0.
    store.pragma('user_version = 0');
    mendShares(store, service.clock.now);
    expect(await till.document('purchases', bill)).toMatchObject({ paid: 300 });
    expect(await till.list(`/api/payments?since=${cursor}`, 'data')).toMatchObject([{ note: shares(bill, 300) }]);
    losePaid();
    mendShares(store, service.clock.now);
    expect(await till.document('purchases', bill)).toMatchObject({ paid: 0 });
  });

  test('two tills pay one bill: it is paid once, and the second payment steps in when the first goes', async () => {
    // Of the 600, the bill's own payment takes 100 and the first deposit 300. The second asks for
    // 500 but gets the 200 left, and its note comes down with that amount.
    const bill = await till.send('purchases', purchase('B'));
    await till.send('payments', payment(100, { purchase_id: bill, type: 'out', bank_detail: { a_id: ids.bank } }));
    const first = await till.send('deposits', deposit(1, 300, { note: shares(bill, 300) }));
    await till.send('deposits', deposit(1, 500, { note: shares(bill, 500) }));
    const notes = async () => (await till.list('/api/payments', 'data')).map(({ note }) => note);
    expect(await till.document('purchases', bill)).toMatchObject({ paid: 600, payment_status: 'paid' });
    expect(await notes()).toEqual([shares(bill, 300), shares(bill, 200)]);
    expect(await till.list('/api/deposits', 'data')).toEqual([]);

    // A stamp from the accounts can serve as cursor for the payments, since one clock per shop
    // stamps the records of all lists.
    const cursor = String((await till.list('/api/accounts', 'accounts')).at(-1)?.updated_at);
    await till.remove(TYPE.deposit, first);
    // Without the first deposit 500 of the bill is open again, so the second gets the whole amount
    // it asked for. The service must remember that wish, as the note had been cut to 200.
    expect(await till.list(`/api/payments?since=${cursor}`, 'data')).toMatchObject([{ note: shares(bill, 500) }]);
    await till.remove(TYPE.purchase, bill);
    // The bill takes its own payment of 100 along, while the deposit stays without a share. That
    // leaves 1000 - 500 in the bank.
    expect([await notes(), await balance()]).toEqual([[null], 500]);
  });

  test("a purchase's update keeps a return's sign and moves nothing", async () => {
    const id = await till.send('purchases', purchase('B', { status: 'returned', grand_total: -600 }));
    // Sent as money going out, but it belongs to a return, so it comes in: 1000 + 600. The bill
    // shows it as paid -600, in line with its negative total.
    await till.send('payments', payment(600, { purchase_id: id, type: 'out', bank_detail: { a_id: ids.bank } }));
    // The update carries a positive total and the lines once more. The sign must hold, and stock
    // must stay at 10 - 4 = 6.
    await till.send('purchases', purchase('B', { id, status: 'returned' }));
    expect(await till.document('purchases', id)).toMatchObject({ reference_no: 'B', grand_total: -600, paid: -600 });
    expect([await stock(), await balance()]).toEqual([6, 1600]);
  });
});

describe('names and ids', () => {
  test('the last number of each prefix counts, however long it is, without suffixes and deleted sales', async () => {
    // Compared as numbers, 100 beats 9 and 0012, though as text INV-9 would come last. Prefixes
    // are joined regardless of case, the 7 of the suffix is no number of its own, and Return,
    // having no digits, gives no prefix.
    for (const reference of ['INV-9', 'INV-0012', 'inv-3', 'INV-3-R7', 'INV-100', 'S77', 'S9', 'Return'])
      await till.send('sales', sale(reference));
    await till.remove(TYPE.sale, await till.send('sales', sale('INV-200')));
    const other = await service.newShop('omar');
    const lastOf = async (shop: Caller) => (await shop.call('GET', '/api/sync/sale-numbers')).last;
    expect([await lastOf(till), await lastOf(other)]).toEqual([{ 'inv-': 100, s: 77 }, {}]);
  });

  test('a taken reference gets a suffix, which it keeps; a deleted one is free again', async () => {
    const first = await till.send('sales', sale('INV-1', { client_uid: 'a-1' }));
    const second = sale('INV-1', { client_uid: 'b-1' });
    const id = await till.send('sales', second);
    // Frees INV-1, but the second sale was announced under its suffix and has to keep that name in
    // later answers, also when it is sent with a change.
    await till.remove(TYPE.sale, first);
    const renamed = { inserted_ids: [id], renamed_reference_nos: [`INV-1-R${id}`] };
    expect(await till.offer('sales', second)).toMatchObject(renamed);
    expect(await till.offer('sales', { ...second, note: 'edited' })).toMatchObject(renamed);
    // The first sale is deleted and the second counted once, however often it was sent.
    expect(await balance()).toBe(1100);
    expect(await till.offer('sales', sale('INV-1'))).toMatchObject({ renamed_reference_nos: [null] });
  });

  test('a quotation is sent by itself, and its update keeps lines and suffix', async () => {
    await till.post('/api/quotes', quote('EST-1'));
    const id = Number((await till.post('/api/quotes', quote('EST-1'))).quote_id);
    // The update has no lines and names the reference without its suffix, as a till would that
    // never learned of the renaming. Neither may overwrite what is stored.
    await till.call('PUT', `/api/quotes/${id}`, { reference_no: 'EST-1', status: 'Closed' });
    const expected = { reference_no: `EST-1-R${id}`, status: 'Closed', items: [line(1)] };
    expect(await till.document('quotes', id)).toMatchObject(expected);
  });

  test('a barcode that two items share in the file of an earlier version stays with the first', async () => {
    for (const code of ['A', 'B']) await till.send('products', item(code, { barcodes: `8964\n${code}1` }));
    const cursor = String((await till.list('/api/products', 'products')).at(-1)?.updated_at);
    const { store } = service.cloud;
    // Emptying the table of codes and setting the version back makes the service go through the
    // stored items again. The first, A, keeps the shared barcode; B loses it, learns who has it,
    // and is the one item stamped for the tills.
    store.exec('DELETE FROM item_codes');
    store.pragma('user_version = 1');
    noteStoredCodes(store, service.clock.now);
    expect(await till.list(`/api/products?since=${cursor}`, 'products')).toMatchObject([
      { code: 'B', barcodes: 'B1', taken_codes: [{ code: '8964', by: 'A' }] },
    ]);
  });

  test('a brand is known in any case, and the id of a deleted one is not given again', async () => {
    const id = await till.send('brands', { name: 'Tapal' });
    expect(await till.send('brands', { name: 'TAPAL' })).toBe(id);
    await till.remove(TYPE.brand, id);
    // A new id keeps tills apart from the deletion: one that applies the old id's deletion late
    // doesn't hit the new brand.
    expect(await till.send('brands', { name: 'Tapal' })).toBeGreaterThan(id);
  });

  test('what is gone comes down as none', async () => {
    const id = await till.send('sales', sale('S'));
    await till.send('bank-entries', { type: null, a_id: ids.bank, price: 5 });
    await till.remove(TYPE.party, ids.ali);
    await till.remove(TYPE.bankAccount, ids.bank);
    await till.post('/api/sync/product-deletes-bulk', { product_deletes: [{ type: 'delete', product_id: ids.tea }] });
    // Stands for a till that hasn't yet heard that the account is gone. Its entry must not show up
    // in the list any more than the one made before.
    await till.send('bank-entries', { type: null, a_id: ids.bank, price: 6 });
    const expected = { customer_id: 0, items: [{ product_id: null }], payments: [{ amount: 100, bank_go: null }] };
    expect(await till.document('sales', id)).toMatchObject(expected);
    expect(await till.list('/api/sync/bank-entries-changes', 'bank_entries')).toEqual([]);
  });

  test('a refused record leaves nothing behind, and the others of its request are taken', async () => {
    const broken = sale('S', { bank_details: [{ a_id: 5 }] });
    // The refused sale keeps its place as null, so a till can match answers to records by
    // position. Stock of 10 - 3 = 7 shows that one sale counted.
    expect(await till.post('/api/sync/sales-bulk', { sales: [broken, sale('S')] })).toMatchObject({
      inserted_ids: [null, expect.any(Number)],
      renamed_reference_nos: [null, null],
      failed_chunks: [{ index: 0 }],
    });
    expect(await stock()).toBe(7);
  });

  test('another shop sees nothing of these books, and changes nothing in them', async () => {
    const id = await till.send('sales', sale('INV-1', { client_uid: 'a-1' }));
    await till.remove(TYPE.brand, await till.send('brands', { name: 'Tapal' }));
    const other = await service.newShop('bilal');
    // What the sign-in announces names the shop's books: it differs between shops and stays the
    // same when the owner signs in again.
    expect(other.welcome.sync_additions).not.toEqual(till.welcome.sync_additions);
    expect((await service.signIn('amna', OWNER_PASSWORD)).welcome.sync_additions).toEqual(till.welcome.sync_additions);
    expect(await other.list('/api/products', 'products')).toEqual([]);
    expect(await other.list('/api/sync/deleted-tavo', 'deletes')).toEqual([]);
    expect(await other.document('sales', id)).toBeUndefined();

    // Stripped of customer, lines and payments, this sale needs nothing from the first shop. The
    // calls below each add one id that belongs there, and must fail for that reason.
    const own = sale('INV-1', { client_uid: 'a-1', customer_id: 0, sale_items: [], payments: [] });
    for (const answer of [
      await other.remove(TYPE.sale, id),
      await other.offer('companies', { id: ids.ali, name: 'Mine' }),
      await other.offer('sales', { ...own, sale_items: [line(1)] }),
      await other.offer('sales', { ...own, replaces: id }),
      await other.offer('deposits', deposit(0, 5, { company_id: 0 })),
    ])
      expect(answer.success).toBe(false);
    // References and `client_uid`s are unique within one shop, so the same pair is taken here as a
    // new sale, without a suffix.
    expect(await other.offer('sales', own)).toMatchObject({ success: true, renamed_reference_nos: [null] });
    expect([await stock(), await balance()]).toEqual([7, 1100]);
    expect(await (await service.signIn('amna', 'wrong')).call('GET', '/api/sales')).toMatchObject({ status: 401 });
  });

  test("a card's number and code are not kept", async () => {
    await till.send('deposits', deposit(0, 5, { cc_no: '4111111111111234', cvv: '987' }));
    const [kept] = await till.list('/api/deposits', 'data');
    expect([kept?.cc_no, kept?.cvv]).toEqual(['1234', undefined]);
  });
});

describe('lists', () => {
  // Gives the whole answer rather than the rows, because the paging test needs `total_pages` as
  // well.
  const parties = (query: string) => till.call('GET', `/api/companies?${query}`);

  test('`since` gives what changed after it, also in the same moment or when the clock was put back', async () => {
    // With a step of 0 the clock stands still, with the other it goes back a minute. The new stamp
    // must be later than the cursor in both cases, and the old `last_updated` that the till sends
    // must not take its place.
    for (const step of [0, -60_000]) {
      const since = `since=${String(recordsIn((await parties('')).data).at(-1)?.last_updated)}`;
      expect((await parties(since)).data).toEqual([]);
      service.clock.now += step;
      await till.send('companies', { id: ids.ali, phone: String(step), last_updated: '1998-01-01 00:00:00' });
      expect((await parties(since)).data).toMatchObject([{ name: 'Ali', phone: String(step) }]);
    }
  });

  test('no row slips between two pages when an earlier one changes', async () => {
    for (const name of ['B', 'C', 'D']) await till.send('companies', party(name));
    const names: unknown[] = [];
    for (let page = 1, pages = 1; page <= pages; page++) {
      const answer = await parties(`page=${page}&limit=2`);
      names.push(...recordsIn(answer.data).map(({ name }) => name));
      // Read again from each answer, since the edit below adds a page: four rows make two pages at
      // first, but the changed one follows on a third.
      pages = Number(answer.total_pages);
      // The edit moves Ali to the end. Skipping two rows of what is then B, C, D, Ali would lose
      // C. Getting Ali twice does no harm, as the later form comes last.
      if (page === 1) await till.send('companies', { id: ids.ali, name: 'Ali Khan' });
    }
    expect(names).toEqual(['Ali', 'B', 'C', 'D', 'Ali Khan']);
    // Asked for by itself, a page is counted in the current order, B, C, D, Ali Khan, so the
    // second is C.
    expect((await parties('page=2&limit=1')).data).toMatchObject([{ name: 'C' }]);
  });

  test('a picture is served by its path until the item loses it', async () => {
    const image = async () => String((await listed('/api/products', 'products', ids.tea))?.image);
    await till.send('products', { id: ids.tea, image_path: 'a.png', image_base64: 'data:image/png;base64,cGl4' });
    const address = service.cloud.origin + (await image());
    // A till that edits an item sends back the path it was given, without the picture's data. That
    // must keep the picture; a path of null takes it away.
    await till.send('products', { id: ids.tea, image_path: await image(), image_base64: null });
    const answer = await fetch(address);
    expect([answer.headers.get('content-type'), await answer.text()]).toEqual(['image/png', 'pix']);
    await till.send('products', { id: ids.tea, image_path: null, image_base64: null });
    expect((await fetch(address)).status).toBe(404);
  });
});

test('keeps what one till changed when another, which has pulled nothing since, edits the item twice', async () => {
  const copy = (await listed('/api/products', 'products', ids.tea))?.updated_at;
  const [first, second] = ['2027-01-05T10:00:00.000Z', '2027-01-05T10:05:00.000Z'];
  // Sends the whole item, as a till does, so each edit also carries fields that its till didn't
  // touch. `edited_from` tells which form the till started from, and that is how a real change is
  // told from an old value.
  const edit = (by: string, time: string, edited_from: unknown, more: Fields) =>
    till.send('products', { ...item('TEA'), id: ids.tea, edit_uid: `${by}-1-${time}`, edited_from, ...more });
  await edit('a', first, copy, { cost: 5 });
  await edit('b', first, copy, { price: 12 });
  // Till a has pulled nothing, so it starts from its own first edit and still sends the price of
  // 10. That price is no change of its own, and the 12 from till b must survive beside the new
  // cost.
  await edit('a', second, first, { cost: 6 });
  expect(await listed('/api/products', 'products', ids.tea)).toMatchObject({ price: 12, cost: 6 });
});
