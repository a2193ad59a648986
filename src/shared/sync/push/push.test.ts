/*
 * Runs whole pushes of a test shop's rows and checks what was sent, what is still pending and what
 * was written back locally. A case that pushes opens a till of its own, changes it through local
 * writes and calls `push`, which makes one cycle and returns that cycle's requests. A callback can
 * answer in the cloud's place, or write to the database while a request is under way, which is how
 * refusals and edits in mid-flight are played. The last cases read SQLite's query plans instead of
 * sending.
 */
import { describe, expect, it } from 'vitest';
import { ApiError } from '../../apiError';
import { BANK, BOX, CUSTOMER, PIECE, SOAP, TEA, draftOf, openTestShop } from '../../erp/write/testShop';
import { SYNCED, isSyncedTable, type SyncedTable } from '../sharing';
import { isEdited, isNew } from '../unsent';
import { countPending, runPush } from '.';
import { dueKeysQuery } from './runner';
import { PUSH_TASKS } from './tasks';
import { testRun, type Sent } from './testPush';

const date = '10/03/2025';
const REFUSED = { success: false, message: 'No room' };
const party = (name: string) => ({ name, phone: '', email: '', gstin: '', openingBalance: 0, address: '' });
/**
 * Keeps the writes before and after it from sharing a millisecond. Write-backs compare
 * `updated_at` with the value that was sent, so an edit with the same timestamp would pass for the
 * sent row.
 */
const nextMillisecond = () => new Promise((resolve) => setTimeout(resolve, 2));

function openTill() {
  const shop = openTestShop();
  const seen = testRun(shop.exec);
  return {
    ...shop,
    seen,
    pending: () => countPending(shop.exec),
    // Looks the row up by `rowid`, so it needs no table's own key column name.
    cloudId: (table: string, key: number) => shop.number(`SELECT remote_id FROM ${table} WHERE rowid = ?`, key),
    /** Pushes, and answers what was sent. `instead` answers in the cloud's place, unless it returns nothing. */
    async push(instead: (sent: Sent) => unknown = () => undefined) {
      // Set anew at each push, so an answer from an earlier push can't leak into the next. `??`
      // lets an empty string through as an answer, which a case below depends on; null and
      // undefined go on to `deliver`.
      seen.between = async (sent, deliver) => (await instead(sent)) ?? deliver();
      await runPush(seen.run);
      // Empties the list while returning it, so the next push reports its own requests only.
      return seen.sent.splice(0);
    },
  };
}

/**
 * Sends the shop's starting rows first. Without that, their requests and their pending count would
 * mix with those of the rows a case writes.
 */
async function tillInStep() {
  const till = openTill();
  await till.push();
  return till;
}

it('has a task for the new and the edited rows of every table that counts as sent', () => {
  const tables = Object.keys(SYNCED).filter(isSyncedTable);
  // Compares conditions as text: a task covers a kind of row if its `due` contains the very
  // condition that `isNew` or `isEdited` gives. The condition '0' matches no row, so it needs no
  // task.
  const isSent = (table: SyncedTable, rows: string) =>
    rows === '0' || PUSH_TASKS.some((task) => task.table === table && task.due.includes(rows));
  // Compares with an empty list rather than a count, so that a failure names the tables that would
  // count as pending for ever.
  expect(tables.filter((table) => !isSent(table, isNew(table)) || !isSent(table, isEdited(table)))).toEqual([]);
});

const routes = (sent: Sent[]) => sent.map(({ to }) => to);
const recordsTo = (sent: Sent[], to: string) => sent.filter((one) => one.to === to).flatMap((one) => one.records);

describe('a row that fails', () => {
  it.each<[string, () => unknown]>([
    ['is refused', () => REFUSED],
    ['is answered without an id', () => ({ success: true, inserted_ids: [] })],
    ['is answered with a text for true', () => ({ success: 'true', inserted_ids: [5] })],
    ['is answered with no JSON', () => ''],
    ['meets an error', () => Promise.reject(new ApiError('Down', 500))],
  ])('stays due when it %s, and holds no other back', async (_what, answer) => {
    const till = await tillInStep();
    for (const name of ['Toys', 'Tools']) await till.write({ kind: 'createCategory', name });
    // Toys alone gets the bad answer and Tools is delivered as usual. One row is therefore left
    // pending, and the following push sends just that one.
    await till.push(({ record }) => (record.name === 'Toys' ? answer() : undefined));
    expect(till.seen.failures).toHaveLength(1);
    expect(await till.pending()).toBe(1);
    expect(recordsTo(await till.push(), 'categories')).toMatchObject([{ name: 'Toys' }]);
    expect(await till.pending()).toBe(0);
  });

  it('is sent again although a later edit has passed', async () => {
    const till = await tillInStep();
    await till.write({ kind: 'updateUnit', id: PIECE, changes: { full: 'Each', short: 'ea' } });
    // Gives Box the later timestamp. If a push remembered only the latest time it had got through,
    // the accepted Box would hide the refused Piece from the next cycle.
    await nextMillisecond();
    await till.write({ kind: 'updateUnit', id: BOX, changes: { full: 'Carton', short: 'ct' } });
    await till.push(({ record }) => (record.name === 'Each' ? REFUSED : undefined));
    expect(till.seen.failures.join()).toContain('No room');
    expect(recordsTo(await till.push(), 'units')).toMatchObject([{ name: 'Each' }]);
  });

  it('ends its page without a failure where the route is not built', async () => {
    const till = await tillInStep();
    for (let i = 0; i < 150; i++) await till.write({ kind: 'createBrand', name: `Brand ${i}` });
    // 150 rows make two pages of at most 100. Each page stops at its first 404, so two requests go
    // out in all, and the rows stay due.
    expect(await till.push(() => Promise.reject(new ApiError('Not found', 404)))).toHaveLength(2);
    expect(till.seen.failures).toEqual([]);
    expect(till.seen.warnings[0]).toBe(
      "sync: syncbrands — /api/sync/brands-bulk isn't implemented on the backend yet (404), skipping this entity for now",
    );
    // Counts distinct names, so a brand that was left out, or sent twice in place of another,
    // would show.
    expect(new Set(recordsTo(await till.push(), 'brands').map(({ name }) => name)).size).toBe(150);
  });

  it('is told by its place among the entries of one request', async () => {
    const till = await tillInStep();
    for (const amount of [1, 2, 3])
      await till.write({ kind: 'postBankTxn', accountId: BANK, amount, direction: 'in', ref: '' });
    // The null in the middle refuses the second entry alone. Its neighbours must still get 71 and
    // 73, each by its position, and the next push carries only the amount 2.
    await till.push(({ to }) => (to === 'bank-entries' ? { inserted_ids: [71, null, 73] } : undefined));
    expect(till.rows('SELECT remote_id FROM bank_go ORDER BY id').map((row) => row.remote_id)).toEqual([71, null, 73]);
    expect(recordsTo(await till.push(), 'bank-entries')).toMatchObject([{ price: 2 }]);
  });
});

describe('references', () => {
  it.each([
    ['its customer', (sent: Sent) => sent.to === 'companies'],
    ['its item', (sent: Sent) => sent.to === 'products'],
    ['its unit', (sent: Sent) => sent.record.name === 'Box'],
    ['the conversion of its unit', (sent: Sent) => sent.record.operator === '*'],
  ])('a sale waits for %s', async (_what, isRefused) => {
    const till = openTill();
    // Sold by the box, so that the sale depends on the unit and its conversion as well as on the
    // customer and the item.
    await till.post(draftOf('sale-invoices', { items: [{ itemId: SOAP, qty: 1, unitId: BOX, price: 1000 }] }));
    // One refused record leaves the sale without something it refers to, so it is held back on
    // this side and no request for it goes out. Its payments must not go ahead of it either.
    const first = routes(await till.push((sent) => (isRefused(sent) ? REFUSED : undefined)));
    expect(first).not.toContain('sales');
    expect(first).not.toContain('payments');
    expect(routes(await till.push())).toContain('sales');
    expect(await till.pending()).toBe(0);
  });

  it('what is deleted goes as none, and an item keeps its own id', async () => {
    const till = openTill();
    await till.post(draftOf('sale-invoices'));
    await till.write({ kind: 'deleteParty', id: CUSTOMER });
    await till.write({ kind: 'deleteItem', id: SOAP });
    // The two kinds of reference end differently: a deleted party becomes 0, the walk-in, while a
    // deleted item becomes null.
    expect(recordsTo(await till.push(), 'sales')).toMatchObject([
      { customer_id: 0, sale_items: [{ product_id: null }] },
    ]);
    expect(till.cloudId('products', TEA)).toBeGreaterThan(9000);
  });

  it("a loan's leg and a cheque's with the same number are told apart, and go in one cycle", async () => {
    const till = await tillInStep();
    await till.write({ kind: 'createLoanAccount', name: 'Uncle', amount: 0, ref: '' });
    // Relies on the loan account just created getting the id after the bank's.
    const loan = { loanId: BANK + 1, loanKind: 'disbursement', txnType: 'Loan', amount: 900, ref: '' } as const;
    await till.write({ kind: 'postLoanTxn', ...loan, settlementMethod: 'cash' });
    await till.write({ kind: 'createCheque', date, ref: '77', amount: 5, direction: 'in', partyId: 0 });
    await till.write({ kind: 'settleCheque', id: 1, result: 'cleared', destination: 'bank', bankAccountId: BANK });
    // Checks the setup: the legs after the first row agree in `type` and `item_id`, so these two
    // columns can't tell the loan's leg from the cheque's.
    expect(till.rows('SELECT DISTINCT type, item_id FROM bank_go WHERE id > 1')).toEqual([{ type: 1, item_id: 1 }]);
    const sent = await till.push();
    // The loan's own entry has to go first, because its leg carries the cloud id which that entry
    // has only just received. The cheque's leg is absent here and travels inside its payment.
    expect(recordsTo(sent, 'bank-entries')).toMatchObject([
      { type: 0, price: 900 },
      { type: 1, price: 900, source: 10, item_id: till.cloudId('bank_go', 1) },
    ]);
    expect(recordsTo(sent, 'payments')).toMatchObject([{ bank_detail: { price: 5 } }]);
    expect(await till.pending()).toBe(0);
  });
});

it('openings leave out the movements that follow', async () => {
  const till = openTill();
  const byBank = { paymentMethod: 'bank', bankAccountId: BANK } as const;
  await till.write({ kind: 'adjustStock', itemId: SOAP, delta: 5 });
  await till.post(draftOf('sale-invoices', { items: [{ itemId: SOAP, qty: 2, unitId: BOX, price: 500 }] }));
  await till.post(draftOf('sale-return'));
  await till.post(draftOf('purchase-bills', byBank));
  await till.post(draftOf('payment-in', { ...byBank, total: 30 }));
  await till.write({
    kind: 'postNonLedgerDoc',
    draft: { ...draftOf('sale-invoices'), docKey: 'proforma', partyId: CUSTOMER },
  });
  const sent = await till.push();
  // Stock has moved to 91 by now, yet the item goes with 100. Sending 91 and then the movements
  // themselves would count them twice.
  expect(till.stock(SOAP)).toBe(91);
  expect(recordsTo(sent, 'products')[0]).toMatchObject({ code: 'soap', quantity: 100 });
  // The purchase's leg never names its account, so it stays in the balance.
  expect(recordsTo(sent, 'accounts')[0]).toMatchObject({ a_title: 'Habib', a_balance: 4000 });
});

describe('while a request is under way', () => {
  it.each(['create', 'update'])('an edit during the %s follows it', async (during) => {
    // In the create case the party was never sent, so 'First' is already part of its first record.
    // In the update case the cloud knows the party, and 'First' goes as a change.
    const till = during === 'create' ? openTill() : await tillInStep();
    await till.write({ kind: 'updateParty', id: CUSTOMER, changes: party('First') });
    const sent = await till.push(async ({ record }) => {
      // Waits inside the request, so that the edit to 'Second' gets a later timestamp than the
      // record already on its way.
      await nextMillisecond();
      if (record.name === 'First') await till.write({ kind: 'updateParty', id: CUSTOMER, changes: party('Second') });
    });
    // Joins both cycles, because the second name may go later in the same cycle or in the next.
    // What counts is that it is the last one sent, under the same cloud id.
    const parties = recordsTo([...sent, ...(await till.push())], 'companies');
    expect(parties.at(-1)).toMatchObject({ name: 'Second', id: till.cloudId('companies', CUSTOMER) });
    expect(await till.pending()).toBe(0);
  });

  it('a sale that is edited is deleted in the cloud before its new self goes', async () => {
    const till = await tillInStep();
    const source = await till.post(draftOf('sale-invoices', { ref: 'INV-1' }));
    const first = await till.push(async ({ to }) => {
      if (to !== 'sales') return undefined;
      // Replaces the sale after its record was built and before the answer arrives, so id 55
      // belongs to a version that is no longer the current one here.
      await till.post(draftOf('sale-invoices', { ref: 'INV-1', total: 7 }), source);
      return { success: true, inserted_ids: [55] };
    });
    expect(recordsTo(first, 'sales')).toHaveLength(1);
    // The new sale has the same number, INV-1. While the deletion of the old one is refused, the
    // sale must wait, or two records would hold that number in the cloud.
    expect(routes(await till.push(({ to }) => (to === 'deleted-tavo' ? REFUSED : undefined)))).toEqual([
      'deleted-tavo',
    ]);
    expect(await till.push()).toMatchObject([{ record: { type: 1, del_id: 55 } }, { record: { grand_total: 7 } }]);
  });

  it('a picture that is chosen stays, and goes once', async () => {
    const till = openTill();
    // Stores the path as `updated_at` too, so each choice changes the timestamp as a real edit
    // would.
    const choose = (image: string) =>
      till.rows('UPDATE products SET image = ?, updated_at = ? WHERE id = ? RETURNING id', image, image, SOAP);
    const picture = () => till.rows('SELECT image FROM products WHERE id = ?', SOAP)[0]?.image;
    choose('/products/a.png');
    await till.push(({ record }) => {
      if (record.image_base64 !== 'data:/products/a.png') return undefined;
      // Chooses b.png while a.png is being sent. The answer then names a.png, and writing it back
      // would undo the newer choice.
      choose('/products/b.png');
      return { success: true, inserted_ids: [5], image: '/a.png' };
    });
    expect(picture()).toBe('/products/b.png');
    // This answer lists pictures by cloud id, and 5 is the id that the first push was given.
    const second = await till.push(() => ({ success: true, image_paths: { 5: '/b.png' } }));
    expect(second).toMatchObject([{ record: { image_base64: 'data:/products/b.png' } }]);
    expect(picture()).toBe('https://cloud.test/b.png');
    await till.write({ kind: 'setItemPrice', itemId: SOAP, price: 11 });
    // Once the cloud's own address is stored, a change of price sends null for the picture instead
    // of uploading it again.
    expect(await till.push()).toMatchObject([{ record: { image_base64: null, price: 11 } }]);
  });
});

it('reports a new row that is deleted while it is sent', async () => {
  const till = await tillInStep();
  const source = await till.post(draftOf('payment-in', { paymentMethod: 'cheque' }));
  // The row is gone when its id arrives, so there is nothing left to link. The id has to be kept
  // as a deletion, or the cloud would hold a payment that no till knows.
  await till.push(async () => {
    await till.write({ kind: 'removeLedgerTxn', source });
    return { success: true, inserted_ids: [55] };
  });
  expect(await till.push()).toMatchObject([{ record: { type: 7, del_id: 55 } }]);
  expect(await till.pending()).toBe(0);
});

it('takes over a renamed number, and keeps the cloud id where that is taken here', async () => {
  const till = await tillInStep();
  for (const ref of ['A', 'B']) await till.post(draftOf('sale-invoices', { ref }));
  // Both sales are told the new number A-R1. A takes it; for B it is then already in use here, so
  // the rename is ignored and B keeps its number but still gets cloud id 2.
  await till.push(({ to, record }) =>
    to === 'sales'
      ? { success: true, inserted_ids: [record.reference_no === 'A' ? 1 : 2], renamed_reference_nos: ['A-R1'] }
      : undefined,
  );
  expect(till.rows('SELECT reference_no, remote_id FROM sales')).toEqual([
    { reference_no: 'A-R1', remote_id: 1 },
    { reference_no: 'B', remote_id: 2 },
  ]);
  expect(await till.pending()).toBe(0);
});

describe('what no update carries', () => {
  it('a paid bill goes as an update, and when it is edited its payment is deleted and sent anew', async () => {
    const till = await tillInStep();
    const bill = await till.post(draftOf('purchase-bills', { ref: 'B', paymentMethod: 'credit', balance: 1000 }));
    await till.push();
    await till.post(draftOf('payment-out', { total: 600, paymentMethod: 'cheque' }));
    // A function, because the bill's cloud id can be read only after the push that assigns it.
    const share = (key: number) => JSON.stringify({ alloc: [{ id: till.cloudId('purchases', key), amt: 600 }] });
    expect(await till.push()).toMatchObject([{ to: 'purchases' }, { record: { note: share(1) } }]);

    // Read before the edit, which replaces the bill under a new local key: the checks below look
    // for key 2.
    const [oldBill, oldPayment] = [till.cloudId('purchases', 1), till.cloudId('deposits', 1)];
    await till.post(draftOf('purchase-bills', { ref: 'B', paymentMethod: 'credit', total: 1200, balance: 1200 }), bill);
    // The order matters: both deletions go before the new records, and the bill goes before the
    // payment, whose note names the bill's new cloud id.
    expect(await till.push()).toMatchObject([
      { record: { type: 3, del_id: oldBill } },
      { record: { type: 7, del_id: oldPayment } },
      { to: 'purchases' },
      { record: { note: share(2) } },
    ]);
    expect(await till.pending()).toBe(0);
  });

  it('a quotation is replaced for other lines only', async () => {
    const till = await tillInStep();
    const draft = { ...draftOf('sale-invoices'), docKey: 'estimate', partyId: CUSTOMER } as const;
    const source = { table: 'quotes', pk: 1 } as const;
    await till.write({ kind: 'postNonLedgerDoc', draft });
    await till.push();
    await nextMillisecond();
    await till.write({ kind: 'postNonLedgerDoc', draft: { ...draft, note: 'Soon' }, source });
    // Only the note differs, so the cloud keeps its record and gets a PUT. Another item in the
    // lines, as below, costs a deletion and a new POST.
    expect(routes(await till.push())).toEqual([`PUT /api/quotes/${till.cloudId('quotes', 1)}`]);
    await nextMillisecond();
    const items = [{ itemId: TEA, qty: 1, unitId: BOX, price: 1000 }];
    await till.write({ kind: 'postNonLedgerDoc', draft: { ...draft, items }, source });
    expect(routes(await till.push())).toEqual(['deleted-tavo', 'POST /api/quotes']);
    expect(await till.pending()).toBe(0);
  });
});

describe('with nothing to send', () => {
  it('nothing is sent or written', async () => {
    const till = openTill();
    for (const docKey of ['sale-invoices', 'purchase-bills', 'payment-in'] as const) await till.post(draftOf(docKey));
    await till.push();
    // SQLite's running count of rows changed on this connection. It would rise even for an update
    // that stores the same values, so an equal count proves that the idle push wrote nothing.
    const changes = till.number('SELECT total_changes()');
    expect(await till.push()).toEqual([]);
    expect(till.number('SELECT total_changes()')).toBe(changes);
    // Legs that stayed unsent would be walked through at every cycle.
    expect(till.number('SELECT count(*) FROM bank_go WHERE sync = 0')).toBe(0);
  });

  // Tasks on these tables are excused from the index check below.
  const SHORT_LISTS = ['unit_conversions', 'unanswered_creates', 'shared_users', 'custom_roles'];
  it.each(PUSH_TASKS.filter(({ table }) => !SHORT_LISTS.includes(table)))(
    '$name reads no row that is in step',
    (task) => {
      const { rows } = openTestShop();
      const count = `SELECT count(*) FROM ${task.table} WHERE ${task.due}`;
      // The 0 fills the `key > ?` of the paging query. A task for edited rows must search an index
      // on `sync` and an expression, the others one on `sync`; a plan that scans the table fails
      // the pattern.
      for (const [first] of [rows(`EXPLAIN QUERY PLAN ${dueKeysQuery(task)}`, 0), rows(`EXPLAIN QUERY PLAN ${count}`)])
        expect(first?.detail).toMatch(task.due.includes('sync = 1') ? /_edited \(sync=\? AND <expr>=\?/ : /\(sync=\?/);
    },
  );
});
