/*
 * Tests the host's service for the books, and the checks that registerErpIpc puts before it.
 * openShop gives a service over a test database and two pages; its write calls the service's
 * handler directly, so those checks don't run. writeOf sends a write through them with chosen
 * rights and settings, and sent and storedOf go the same way but catch what would be stored before
 * it reaches the database. Tests of news read what each page has received, and others look into
 * the database itself.
 */
import { expect, it, vi } from 'vitest';
import type { AreaHandlers, ArgsOf } from '#bridge/channels';
import { readSent } from '#bridge/sentValues';
import type { Caller } from '#bridge/server';
import { hydrateAll, noBooks } from '#shared/erp/read/testSnapshot';
import type { ErpDelta } from '#shared/erp/delta';
import { draftOf } from '#shared/erp/write/testShop';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { LEDGER_DOC_KEYS, type LedgerDraft } from '#shared/records/documents';
import { makeGrid } from '#shared/permissions/permissions';
import { ROLE_FORBIDS } from '#shared/permissions/signedIn';
import { todayStr } from '#shared/rules/dates';
import { DEFAULTS, HOST_DEFAULTS } from '#shared/settings/defaults';
import type { HostSettings } from '#shared/settings/settings';
import { createTestClock } from '../clock/testClock';
import { openTestDatabase } from '../db/testDatabase';
import { assertAllowed } from '../staff/callNeeds';
import type { Rights } from '../staff/signedIn';
import { ErpService, registerErpIpc } from './erpService';

/** A host with two open pages, and what has reached each of them since it opened. */
async function openShop() {
  // The callers do nothing themselves. What reaches a page is collected in heard under its caller
  // object, so a test has to pass these same objects and not copies.
  const till: Caller = { id: 'till', windowId: 'till', push() {}, onGone() {} };
  const office: Caller = { ...till, id: 'office', windowId: 'office' };
  const heard = new Map<Caller, ErpDelta[]>([
    [till, []],
    [office, []],
  ]);
  // Takes the texts of errors alone; what is logged as info or warning is dropped.
  const failures: string[] = [];
  // Copies the delta by way of JSON, so later changes to the service's objects can't alter what
  // was heard, and fields that are undefined disappear.
  const receive = (caller: Caller, delta: ErpDelta) => heard.get(caller)?.push(JSON.parse(JSON.stringify(delta)));
  const clock = createTestClock(0);
  // The database sits in a holder, since the service gets a function that looks it up. Putting
  // another one in here plays a restored backup.
  const open = { db: openTestDatabase().db };
  const gone = new Set<string>();
  const service = new ErpService(
    () => open.db,
    {
      // Leaves out the page that is excepted, which is the writer. That one gets its delta as the
      // answer to its write, and both ways end in receive.
      pushExcept: (except, _channel, value) =>
        [till, office].filter((caller) => caller !== except).forEach((caller) => receive(caller, value as ErpDelta)),
      // An id is loaded until a test puts it into gone. A missing id is looked up as an empty
      // string, which isn't in there, so it counts as loaded.
      isLoadedFor: (id) => !gone.has(id ?? ''),
    },
    { info() {}, warn() {}, error: (_details: unknown, text?: string) => failures.push(text ?? '') },
    clock,
  );
  // The first loading fixes the revision that the tests count from. Whatever the office was sent
  // by then is thrown away, so its news begins with the first write of a test.
  const { revision } = await service.handlers.hydrate(till);
  heard.set(office, []);
  return {
    open,
    gone,
    clock,
    service,
    failures,
    till,
    office,
    revision,
    /** The changes that a page was sent since this was last asked. */
    newsOf: (caller: Caller) => heard.get(caller)?.splice(0) ?? [],
    // Notes the answer as news of the writer, in the same list as what others cause. When the
    // write is refused, nothing is noted and the refusal reaches the test.
    write: async (caller: Caller, op: ErpWriteOp, writeId?: string) =>
      receive(caller, await service.handlers.write(caller, op, 1, writeId)),
    reset: async (caller: Caller) => receive(caller, await service.handlers.reset(caller)),
  };
}

const createParty = (name: string): ErpWriteOp => ({ kind: 'createParty', form: { name } });

it('brings every page what a write changed, and nothing else', async () => {
  const shop = await openShop();
  await shop.write(shop.till, createParty('Asif'));
  shop.newsOf(shop.office);
  await shop.write(shop.till, createParty('Bilal'));
  // Asif took revision + 1, so Bilal's delta follows that one and bears revision + 2. Asif isn't
  // sent a second time.
  expect(shop.newsOf(shop.office)).toEqual([
    {
      revision: shop.revision + 2,
      follows: shop.revision + 1,
      changes: { parties: { put: [expect.objectContaining({ name: 'Bilal' })], gone: [] } },
    },
  ]);
});

it('lets two pages write at once, and tells each of all writes in their order', async () => {
  const shop = await openShop();
  const names = Array.from({ length: 20 }, (_, n) => `Party ${n}`);
  // Even numbers come from the office and odd ones from the till, all without waiting. A page
  // hears half of them as answers and half as news, and still has to get 20 deltas in one chain,
  // from revision to revision + 19.
  await Promise.all(names.map((name, n) => shop.write(n % 2 ? shop.till : shop.office, createParty(name))));
  for (const page of [shop.till, shop.office])
    expect(shop.newsOf(page).map(({ follows, changes }) => [follows, changes.parties?.put?.[0]?.name])).toEqual(
      names.map((name, n) => [shop.revision + n, name]),
    );
});

it('stores a write once however often it is sent, and checks a refused one again when it is repeated', async () => {
  const shop = await openShop();
  const brand: ErpWriteOp = { kind: 'createBrand', name: 'Lux' };
  // Neither of the two has finished when the other is sent, so the id has to be recognised also
  // between writes that are still waiting.
  await Promise.all([shop.write(shop.till, brand, 'first'), shop.write(shop.till, brand, 'first')]);
  await expect(shop.write(shop.till, brand, 'second')).rejects.toThrow('already exists');
  // Frees the name Lux behind the service's back. The refused id 'second' now goes through, so a
  // refusal isn't remembered as an outcome. 'first' was stored, and is answered without another
  // check, which would fail on the name.
  shop.open.db.exec("UPDATE brands SET name = 'Dove'");
  await shop.write(shop.till, brand, 'second');
  await shop.write(shop.till, brand, 'first');
  expect(shop.open.db.prepare('SELECT name FROM brands ORDER BY id').pluck().all()).toEqual(['Dove', 'Lux']);
});

it('counts what somebody has stored by the name of an open sale as their own', async () => {
  const { service, till } = await openShop();
  await service.write(createParty('Asif'), { page: till, createdBy: 7, writeId: 'sale' });
  // Without a writer, the id alone decides. With one, the answer is yes for 7, who stored it, and
  // no for 1.
  const isStored = await Promise.all([undefined, 7, 1].map((writer) => service.isStored('sale', writer)));
  expect(isStored).toEqual([true, true, false]);
});

it('names the items of an order to a supplier only to who may read purchases', async () => {
  const { open, service, till } = await openShop();
  // Both kinds lie in the table quotes and differ by the note in staff_note. The order gets id 1
  // and the estimate id 2, and max(id) ties the item to the quote just added. Each item bears the
  // name of its kind, so the answer shows which one was read.
  for (const kind of ['purchase-order', 'estimate'])
    open.db.exec(`
      INSERT INTO quotes (reference_no, customer_id, customer, biller_id, biller, total, grand_total, staff_note)
        VALUES ('${kind}', 1, '', 1, '', 0, 0, 'type:${kind};');
      INSERT INTO quote_items
          (quote_id, product_id, product_code, product_name, net_unit_price, quantity, subtotal, unit_quantity)
        SELECT max(id), 1, '', '${kind}', 0, 1, 0, 1 FROM quotes`);
  const named = (pk: number) => service.handlers.itemNames(till, { table: 'quotes', pk });
  expect(await named(1)).toEqual(['purchase-order']);
  // Withholds purchase_items and leaves the rest. The order is refused from then on, though it
  // lies in the same table as the estimate, which can still be read.
  await service.limitTo((part) => part !== 'purchase_items');
  await expect(named(1)).rejects.toThrow(ROLE_FORBIDS);
  expect(await named(2)).toEqual(['estimate']);
});

it('runs a write before the slices of the history that are still waiting', async () => {
  const shop = await openShop();
  const done: string[] = [];
  const slice = async () => {
    await shop.service.handlers.historySlice(shop.office, 'sales', { from: 1, to: 500 });
    done.push('slice');
  };
  // All three are asked for before the write. After the first is done, two are still waiting, and
  // the write has to pass them.
  const slices = [slice(), slice(), slice()];
  await slices[0];
  await shop.write(shop.till, createParty('Asif'));
  done.push('write');
  await Promise.all(slices);
  expect(done).toEqual(['slice', 'write', 'slice', 'slice']);
});

it('answers no question of a page that has gone, stores what it has sent, and has others wait for one question', async () => {
  const { service, till, office, gone, open } = await openShop();
  const done: string[] = [];
  // Takes the label first and the promise later. A refusal that asks the page to load anew counts
  // as dropped; another error is noted by its own message, so it can't pass for an expected one.
  const note = (what: string) => (answer: Promise<unknown>) =>
    answer.then(
      () => done.push(what),
      (error: Error) => done.push(error.message.includes('Load it anew') ? 'dropped' : error.message),
    );
  const { hydrate, write } = service.handlers;
  const asked = [1, 2, 3, 4].map(() => note('answered')(Promise.resolve(hydrate(office))));
  const sent = note('stored')(Promise.resolve(write(office, createParty('Asif'))));
  // The office counts as gone from the moment when the till's sale is stored. Its questions that
  // come to their turn later are dropped, but its write, already sent, must still be stored: hence
  // two companies at the end.
  const sold = Promise.resolve(write(till, createParty('Bilal'))).then(() => {
    done.push('sold');
    gone.add(office.id);
  });
  await Promise.all([...asked, sent, sold]);
  expect(done).toEqual(expect.arrayContaining(['dropped', 'sold', 'stored']));
  // On a busy computer the first one, too, may come to its turn only after the sale.
  expect(done.filter((what) => what === 'answered').length).toBeLessThan(2);
  // At most two outcomes may come before the sale, such as one answered question and the office's
  // own write. If the four questions went first, the sale would come too late.
  expect(done.indexOf('sold')).toBeLessThan(3);
  expect(open.db.prepare('SELECT count(*) FROM companies').pluck().get()).toBe(2);
});

it('pauses the loading of the history while a sale is saved, but still answers the checkout', async () => {
  const shop = await openShop();
  const { largestSaleNumber, historySlice } = shop.service.handlers;
  // From this question of the till on, the loading of ranges by the office is held back.
  await largestSaleNumber(shop.till, 'INV');
  const done: string[] = [];
  const load = Promise.resolve(historySlice(shop.office, 'sales', { from: 1, to: 500 })).then(() => done.push('load'));
  await shop.write(shop.till, createParty('Asif'));
  // This slice names its records instead of a range, and is answered at once while the office's
  // range still waits. If it waited too, the test would hang here, as nobody has moved the clock.
  await historySlice(shop.till, 'sales', [1]);
  expect(done).toEqual([]);
  // The pause is measured by the test clock, so the range comes only when the time is moved on.
  await shop.clock.advance(250);
  await load;
});

it('changes nothing when a write fails half-way, and goes on', async () => {
  const shop = await openShop();
  shop.open.db.exec("INSERT INTO products (id, code, name, price) VALUES (900, 'soap', 'Soap', 10)");
  // The product was added without the service. Sending and discarding the news of it here keeps it
  // out of what the write causes later.
  await shop.service.broadcast();
  shop.newsOf(shop.office);
  const line = { qty: 1, unitId: 0, price: 10 };
  const sale: ErpWriteOp<'postLedgerTxn'> = {
    kind: 'postLedgerTxn',
    draft: {
      docKey: 'sale-invoices',
      type: 'Sale Invoice',
      ref: 'INV-1',
      date: '07/03/2024',
      partyId: null,
      total: 20,
      paymentMethod: 'credit',
      balance: 20,
      items: [{ itemId: 900, ...line }],
    },
  };
  // Fails the write at the rows of the sale, so whatever it had done before has to be undone. The
  // trigger is temporary and belongs to this connection.
  shop.open.db.exec(
    "CREATE TEMP TRIGGER full AFTER INSERT ON main.sale_items BEGIN SELECT raise(ABORT, 'disk full'); END",
  );
  await expect(shop.write(shop.till, sale, 'sale')).rejects.toThrow('disk full');
  shop.open.db.exec('DROP TRIGGER full');
  expect(shop.failures).toEqual(['erp: write failed for op.kind=postLedgerTxn']);
  // Had the failed write left a trace, this broadcast would bring it to the office.
  await shop.service.broadcast();
  expect(shop.newsOf(shop.office)).toEqual([]);

  await shop.write(shop.till, sale, 'sale');
  expect(shop.newsOf(shop.office)).toMatchObject([{ history: { records: { sales: [{ ref: 'INV-1' }] } } }]);

  // The till takes the next number by itself, so the log has no failure of it.
  shop.failures.length = 0;
  await expect(shop.write(shop.office, sale, 'sale of another till')).rejects.toThrow('already taken');
  expect(shop.failures).toEqual([]);
});

it('never reports a stored write as failed, even when the books can no longer be read', async () => {
  const shop = await openShop();
  // The note in touched_records makes the service read a quote for its next delta, and without its
  // table that reading fails. The party itself is stored without trouble, so the failure comes
  // after the write.
  shop.open.db.exec("INSERT INTO touched_records VALUES ('quotes', 1); ALTER TABLE quotes RENAME TO unreadable");
  const answer = await shop.service.handlers.write(shop.till, createParty('Asif'));
  expect(shop.failures).toEqual([expect.stringContaining('is stored, but')]);
  // The answer follows a later revision than the one the page has. From that gap the page can tell
  // that it missed something.
  expect(answer.follows).toBeGreaterThan(shop.revision);

  // Once the table is back, a page that asks with its old revision gets everything, with follows
  // null, and not a difference. The office is sent the same without asking.
  shop.open.db.exec('ALTER TABLE unreadable RENAME TO quotes');
  const afresh = { follows: null, changes: { parties: { put: [{ name: 'Asif' }] } } };
  expect(await shop.service.handlers.hydrate(shop.till, shop.revision)).toMatchObject(afresh);
  expect(shop.newsOf(shop.office)).toMatchObject([afresh]);
});

it('tells the pages what others wrote, and makes them load everything again after very many changes or a restored backup', async () => {
  const shop = await openShop();
  // Shortens each delta to the revision that it follows and the first unit in it. Null as the
  // first value means that the page takes everything anew.
  const news = async () => {
    await shop.service.broadcast();
    return shop.newsOf(shop.office).map(({ follows, changes }) => [follows, changes.units?.put?.[0]?.full]);
  };
  shop.open.db.exec("INSERT INTO units (code, name) VALUES ('crt', 'Crate')");
  expect(await news()).toEqual([[shop.revision, 'Crate']]);

  // Notes 20,000 changed sales at once, too many to send one by one. The next broadcast sends
  // everything with follows null, and the one after it sends nothing, so the notes are used up.
  shop.open.db.exec(`WITH RECURSIVE counted (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM counted WHERE n < 20000)
    INSERT INTO touched_records SELECT 'sales', n FROM counted`);
  expect([await news(), await news()]).toEqual([[[null, 'Crate']], []]);

  // From here the service sees another database, whose revisions have nothing to do with those the
  // pages know. It has to notice this by itself and send everything.
  shop.open.db = openTestDatabase().db;
  shop.open.db.exec("INSERT INTO units (code, name) VALUES ('old', 'Older')");
  expect(await news()).toEqual([[null, 'Older']]);
});

it('empties the shop on a reset, also tables with references to others', async () => {
  const shop = await openShop();
  // Bread is made of Flour, so one product is referred to by a row of another table. A reset that
  // emptied the tables without regard to such references would fail here.
  shop.open.db.exec(`
    INSERT INTO products (id, code, name, price) VALUES (1, 'a', 'Flour', 1), (2, 'b', 'Bread', 2);
    INSERT INTO product_bom_items (product_id, raw_material_id) VALUES (2, 1);
    INSERT INTO fiscal_year_closes (period_start, period_end) VALUES ('2023-01-01', '2023-12-31');
    INSERT INTO app_kv (key, value) VALUES ('kept', '1');
    -- With years of sales, noting each of them on its way out would take ten times as long.
    CREATE TEMP TRIGGER no_notes AFTER INSERT ON touched_records BEGIN SELECT RAISE(ABORT, 'noted'); END;
  `);
  await shop.reset(shop.till);
  // The till learns of it from the answer and the office from the news, and both get the whole
  // empty books.
  for (const page of [shop.till, shop.office])
    expect(shop.newsOf(page)).toMatchObject([
      { follows: null, changes: { items: { put: [] }, fiscalYearClose: null } },
    ]);
  expect(await hydrateAll(shop.service.executor)).toEqual(noBooks());
  // Searches the bytes of the whole database. SQLite can leave deleted text in free space, where
  // no query finds it, so empty tables alone don't prove that it is gone.
  expect(shop.open.db.serialize().includes('Flour')).toBe(false);
  expect(shop.open.db.prepare("SELECT value FROM app_kv WHERE key = 'kept'").get()).toEqual({ value: '1' });
});

it('empties nothing, and says so, when one table cannot be emptied', async () => {
  const shop = await openShop();
  await shop.write(shop.till, createParty('Asif'));
  // Forbids deleting from one table. Tables that were emptied before it must be full again, which
  // the comparison with before shows.
  shop.open.db.exec(`
    INSERT INTO products (id, code, name, price) VALUES (1, 'a', 'Flour', 1), (2, 'b', 'Bread', 2);
    INSERT INTO product_bom_items (product_id, raw_material_id) VALUES (2, 1);
    CREATE TEMP TRIGGER no_room BEFORE DELETE ON product_bom_items BEGIN SELECT RAISE(ABORT, 'no room'); END;
  `);
  const before = await hydrateAll(shop.service.executor);
  await expect(shop.reset(shop.till)).rejects.toThrow('no room');
  expect(await hydrateAll(shop.service.executor)).toEqual(before);
  shop.open.db.exec('DROP TRIGGER no_room');
  // Works after the failed attempt, so that one has left no open transaction behind.
  await shop.reset(shop.till);
  expect(await hydrateAll(shop.service.executor)).toEqual(noBooks());
});

/** What the host stores of a document that a page sends. */
async function storedOf(sale: object, settings: Partial<HostSettings> = {}, isImported = false): Promise<object> {
  const draft = { ...ONE_SOLD, ...sale };
  // The kind of document decides by which operation it is sent, such as postNonLedgerDoc for an
  // estimate. A test names the docKey alone.
  const kind = LEDGER_DOC_KEYS.some((key) => key === draft.docKey) ? 'postLedgerTxn' : 'postNonLedgerDoc';
  // The number 1 of its kind stands before the draft's own fields, so a ref that a test gives
  // replaces it, an empty one too.
  const op = { kind, draft: { ref: refOf(draft.docKey, 1), ...draft }, isImported };
  return (await sent(op as never, { settings })) as object;
}

/**
 * Joins the prefix of the default settings and the number with a hyphen. A kind without a format
 * there gives a ref that begins with undefined.
 */
const refOf = (docKey: string, number: number): string => `${DEFAULTS.docNumberFormats[docKey]?.prefix}-${number}`;
/**
 * One soap for 250, paid in cash today. Item 900 exists after SOAP_IN_PACKETS has run, and its
 * listed price of 10 differs on purpose or not at all matters little here: the tests give prices
 * of their own.
 */
const ONE_SOLD = {
  type: '',
  docKey: 'sale-invoices',
  date: todayStr(),
  items: [{ itemId: 900, qty: 1, price: 250 }],
  total: 250,
  paymentMethod: 'cash',
};

/** Writes as a page does whose user has these rights. */
function writeOf(
  { till, service }: Pick<Awaited<ReturnType<typeof openShop>>, 'till' | 'service'>,
  settings = {},
  rights: Rights = { kind: 'owner' },
  hasShopsBooks = true,
) {
  // register hands over the handlers at once, while registerErpIpc runs, so they are there when
  // the returned function is called. Another call of writeOf registers anew over the same shop,
  // which some tests use as a restart.
  let handlers: AreaHandlers<'erp', Caller> | undefined;
  registerErpIpc(
    { register: (_area: string, served: typeof handlers) => void (handlers = served) } as never,
    service,
    {
      // The user is the same whatever the rights. The judge asks the real assertAllowed with the
      // rights of the test, so refusals come from the true rules.
      userId: async () => 1,
      judge: async () => (needs) => assertAllowed({ rights: async () => rights }, needs),
      hasShopsBooks: async () => hasShopsBooks,
      // One id, 'open', passes for that of an open sale.
      isOpenDraft: (id) => id === 'open',
      interrupted: { whileStoring: (_page, _write, store) => store(), take: async () => [] },
    },
    { whileStoring: (_page, _receipt, store) => store(async () => undefined) },
    () => ({ ...HOST_DEFAULTS, ...settings }),
    { all: async () => new Map() },
  );
  // Reads the values as the bridge reads what a page sends, so a write that this reading refuses
  // doesn't get to the handler.
  return async (op: ErpWriteOp, writeId?: string) =>
    handlers?.write(till, ...(readSent('erp:write', [op, null, writeId]) as ArgsOf<'erp:write'>));
}

async function sent(
  op: ErpWriteOp,
  { settings = {}, writeId }: { settings?: object; writeId?: string },
): Promise<unknown> {
  const shop = await openShop();
  shop.open.db.exec(SOAP_IN_PACKETS);
  let stored: ErpWriteOp | undefined;
  // In place of storing, runs the check that the handlers pass along and keeps the operation that
  // it returns. A refusal in the check rejects the write as it would in earnest. The database
  // stays as it was.
  vi.spyOn(shop.service, 'write').mockImplementation(async (_asked, { check } = {}) => {
    stored = await check?.();
    return { revision: 1, follows: 0, changes: {} };
  });
  await writeOf(shop, settings)(op, writeId);
  // An operation without a draft, such as a new party or the closing of a year, gives undefined.
  // Tests of those look only at whether it was refused.
  return stored && 'draft' in stored ? stored.draft : undefined;
}

const OF_TODAY = { date: todayStr(), paymentMethod: 'cash', balance: 0 } as const;
const BILL = draftOf('sale-invoices', {
  ...{ ...OF_TODAY, ref: 'INV-1', partyId: null, total: 250 },
  items: [{ itemId: 900, qty: 1, unitId: 0, price: 250 }],
});
/**
 * Pays party 1, so a test that stores it has to create a party first.
 */
const PAYMENT = draftOf('payment-out', { ...OF_TODAY, ref: '', partyId: 1, total: 9, items: [] });

it.each([
  {
    does: 'corrects it to another sum than its own',
    draft: BILL,
    next: (pk: number): ErpWriteOp => ({
      kind: 'postLedgerTxn',
      draft: { ...BILL, total: 1 },
      source: { table: 'sales', pk },
    }),
    why: 'the sums of this document',
  },
  {
    does: 'deletes what the role may not',
    draft: PAYMENT,
    next: (pk: number): ErpWriteOp => ({ kind: 'removeLedgerTxn', source: { table: 'deposits', pk } }),
    why: ROLE_FORBIDS,
  },
])('refuses a write that names a document which is just being stored, and $does', async ({ draft, next, why }) => {
  const shop = await openShop();
  shop.open.db.exec(SOAP_IN_PACKETS);
  await shop.write(shop.till, createParty('Asif'));
  const sale = { view: true, add: true, edit: true, delete: true };
  // Both are sent together, and the second names the id that the first is about to get: 72, as the
  // sales of SOAP_IN_PACKETS end at 71, or 1 for the first payment. It has to be judged after the
  // first is stored. Judged earlier, it would find no document to compare with.
  const tries = [
    writeOf(shop)({ kind: 'postLedgerTxn', draft }),
    writeOf(shop, {}, { kind: 'limited', grid: makeGrid({ sale }), why: ROLE_FORBIDS })(next(draft === BILL ? 72 : 1)),
  ];
  expect(await Promise.allSettled(tries)).toMatchObject([
    { status: 'fulfilled' },
    { reason: { message: expect.stringContaining(why) } },
  ]);
});

it.each<[ErpWriteOp, may: object, toEdit: object]>([
  [{ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea' } }, { items: { add: true } }, { items: { edit: true } }],
  [createParty('Asif'), { parties: { add: true } }, { parties: { edit: true } }],
  [
    { kind: 'createBankAccount', name: 'HBL', accountNo: '1', opening: 5 },
    { cashbank: { add: true } },
    { cashbank: { edit: true } },
  ],
])('notes of a new record whether its writer may edit it: %o', async (op, may, toEdit) => {
  const isNoted = async (rights: Rights): Promise<unknown> => {
    const shop = await openShop();
    // The owner's page claims onlyAdds and the others deny it. The expected values are the other
    // way round, so the host goes by the rights and not by what the page says.
    await writeOf(shop, {}, rights)({ ...op, onlyAdds: rights.kind === 'owner' });
    // A kind that isn't in the list, here the bank account, falls to accounts. The newest row
    // comes first, so records that were there before don't matter.
    const made = { createItem: 'products', createParty: 'companies' }[op.kind as 'createItem'] ?? 'accounts';
    return shop.open.db.prepare(`SELECT only_added FROM ${made} ORDER BY rowid DESC`).pluck().get();
  };
  // Starts from an empty grid and copies the named actions into it, one grid after the other. With
  // items.add and items.edit, both are allowed in the same module.
  const limited = (...grids: object[]): Rights => {
    const grid = makeGrid({});
    for (const one of grids)
      for (const [module, actions] of Object.entries(one))
        Object.assign(grid[module as keyof typeof grid] ?? {}, actions);
    return { kind: 'limited', grid, why: ROLE_FORBIDS };
  };
  expect([await isNoted(limited(may)), await isNoted(limited(may, toEdit)), await isNoted({ kind: 'owner' })]).toEqual([
    1,
    null,
    null,
  ]);
});

it('takes only what is of today from staff at a till without the shop’s books, as it knows no closed year', async () => {
  const grid = makeGrid({ purchase: { view: true, add: true, edit: true, delete: true } });
  const staff = { kind: 'limited', grid, why: ROLE_FORBIDS } as const;
  const shop = await openShop();
  await shop.write(shop.till, { kind: 'createExpenseCategory', name: 'Rent' });
  // The page proposes a number just below the largest safe integer. The stored ones are EXP-1 to
  // EXP-3, so the host numbers expenses itself and such a proposal can't use up the numbers.
  const spend = (date: string): ErpWriteOp => ({
    kind: 'createExpense',
    form: { categoryId: 1, date, total: 100, paymentMethod: 'cash', ref: 'EXP-9007199254740990' },
  });
  const write = writeOf(shop, {}, staff, false);
  await write(spend(todayStr()));
  const refusal = 'only what is of today';
  await expect(write(spend('15/06/2025'))).rejects.toThrow(refusal);
  await expect(write({ kind: 'updateExpense', id: 1, changes: { date: '15/06/2025' } })).rejects.toThrow(refusal);
  // The same old date passes for the same staff where the shop's books are, and for the owner
  // where they aren't. The refusal needs both conditions.
  await writeOf(shop, {}, staff, true)(spend('15/06/2025'));
  await writeOf(shop, {}, { kind: 'owner' }, false)(spend('15/06/2025'));
  const numbers = shop.open.db.prepare('SELECT reference FROM expenses ORDER BY id').pluck().all();
  expect(numbers).toEqual(['EXP-1', 'EXP-2', 'EXP-3']);
});

it('edits nothing that no screen shows, and answers a repeated edit, whose document is gone by then', async () => {
  const shop = await openShop();
  shop.open.db.exec(SOAP_IN_PACKETS);
  // A quote whose note names a kind that isn't an estimate. The edit claims that it is one, with
  // the right number and id, and is refused by the stored note.
  shop.open.db
    .exec(`INSERT INTO quotes (id, reference_no, customer_id, customer, biller_id, biller, total, grand_total, staff_note)
    VALUES (5, 'EST-1', 1, '', 1, '', 0, 0, 'type:other;')`);
  const write = writeOf(shop);
  const offer = { ...BILL, docKey: 'estimate', ref: 'EST-1' } as never;
  const hidden = write({ kind: 'postNonLedgerDoc', draft: offer, source: { table: 'quotes', pk: 5 } });
  await expect(hidden).rejects.toThrow('another kind of document');
  await write({ kind: 'postLedgerTxn', draft: BILL });
  // Sale 72 is the bill just stored. The edit replaces it, so that id is gone afterwards. The
  // repetition under 'edit' is answered from the first time, while 'another' is a new write and
  // finds nothing to edit.
  const edit: ErpWriteOp = { kind: 'postLedgerTxn', draft: BILL, source: { table: 'sales', pk: 72 } };
  await write(edit, 'edit');
  await write(edit, 'edit');
  await expect(write(edit, 'another')).rejects.toThrow('changed or deleted since you opened it');
});

it.each([
  ['forbids', 'a new sale at the till', { isFromTill: true }, { allowNegativeStock: false, onlyInStock: true }],
  ['forbids', 'one of the editor', {}, { allowNegativeStock: false, onlyInStock: false }],
  ['allows', 'a new sale at the till', { isFromTill: true }, { allowNegativeStock: true, onlyInStock: false }],
])(
  'a shop that %s to sell beyond its stock does so for %s, whatever the page says',
  async (rule, _sale, sent, stored) => {
    // Claims the opposite of the shop's setting, so a host that believed the page would fail each
    // row. In this callback, sent is the third value of the row and hides the function of that
    // name.
    const lie = { allowNegativeStock: rule === 'forbids', onlyInStock: false };
    const toggles = { txn_negative_stock: rule === 'allows' };
    expect(await storedOf({ ...sent, ...lie }, { toggles })).toMatchObject({ ...sent, ...stored });
  },
);

it.each([
  ['a sale is', 'sale-invoices', false, true],
  ['a return is not', 'sale-return', false, false],
  ['what is imported is not', 'sale-invoices', true, false],
])('%s for the tax authority, whatever the page says', async (_what, docKey, isImported, taxAuthorityPending) => {
  const taxIntegration = { ...DEFAULTS.taxIntegration, status: 'active', integrationType: 'FBR' } as const;
  // The page again says the opposite of what is expected, so the value in the stored draft must
  // come from the host.
  const draft = { docKey, taxAuthorityPending: !taxAuthorityPending };
  expect(await storedOf(draft, { taxIntegration }, isImported)).toMatchObject({ docKey, taxAuthorityPending });
});

it('reports a sale by itself whose page has gone without asking for it', async () => {
  const shop = await openShop();
  shop.open.db.exec(SOAP_IN_PACKETS);
  // Answers without a report being kept, so the sale stays pending in the database. The last part
  // of the test needs that.
  const reported = vi.spyOn(shop.service, 'reportSale').mockResolvedValue(null);
  const taxIntegration = { ...DEFAULTS.taxIntegration, status: 'active', integrationType: 'FBR' };
  const draft = { ...ONE_SOLD, ref: 'INV-1', balance: 0 } as LedgerDraft;
  await writeOf(shop, { taxIntegration })({ kind: 'postLedgerTxn', draft }, 'sale');
  // Nothing else comes of it by the same id.
  await writeOf(shop, { taxIntegration })({ kind: 'postLedgerTxn', draft: { ...draft, ref: 'INV-9' } }, 'sale');
  expect(reported.mock.lastCall?.[0]).toEqual('INV-1');
  // After a power cut, too, before anybody sells.
  reported.mockClear();
  // Registering is enough: the pending sale is found without a write. This happens after
  // registerErpIpc has returned, so the test waits for it.
  writeOf(shop, { taxIntegration });
  await vi.waitFor(() => expect(reported.mock.lastCall?.[0]).toEqual('INV-1'));
});

it('corrects no sale between its save and its report, nor names a tax on it that it never had', async () => {
  const shop = await openShop();
  shop.open.db.exec(SOAP_IN_PACKETS);
  const taxIntegration = { ...DEFAULTS.taxIntegration, status: 'active', integrationType: 'FBR' };
  const write = writeOf(shop, { taxIntegration });
  const draft = { ...ONE_SOLD, ref: 'INV-1', subtotal: 250, balance: 0 } as LedgerDraft;
  // Holds the report open until the test calls hear. Meanwhile the sale is stored but not yet
  // reported, the state in which corrections and removals are refused.
  let hear: (answer: null) => void = () => undefined;
  vi.spyOn(shop.service, 'reportSale').mockReturnValueOnce(new Promise((done) => (hear = done)));
  await write({ kind: 'postLedgerTxn', draft });
  const pk = shop.open.db.prepare("SELECT id FROM sales WHERE reference_no = 'INV-1'").pluck().get() as number;
  const correct = (charged: object) =>
    write({ kind: 'postLedgerTxn', draft: { ...draft, ...charged }, source: { table: 'sales', pk } });
  await expect(correct({ note: 'Gift' })).rejects.toThrow('about to hear of this sale');
  const removal = write({ kind: 'removeLedgerTxn', source: { table: 'sales', pk } });
  await expect(removal).rejects.toThrow('about to hear of this sale');
  hear(null);
  // Lets what follows the finished report run first. Without this turn, the next correction could
  // still find the sale held.
  await new Promise(setImmediate);
  // Names a rate of 17% with no tax beside it, on a sale that was charged none. The correction of
  // the note alone passes.
  await expect(correct({ taxRate: 17 })).rejects.toThrow('the sums of this document');
  await correct({ note: 'Gift' });
});

it("takes no sale without SRB's tax while SRB hears of it", async () => {
  const taxIntegration = { ...DEFAULTS.taxIntegration, status: 'active', integrationType: 'SRB' } as const;
  const sell = (charged: object) => storedOf({ subtotal: 250, ...charged }, { taxIntegration });
  await expect(sell({})).rejects.toThrow("SRB's tax on this sale is 8%");
  // 8% of 250 is 20, so the bill comes to 270.
  expect(await sell({ total: 270, tax: 20, taxRate: 8 })).toMatchObject({ tax: 20 });
  // As it was charged before the rate changed.
  const correct = (charged: object) => {
    // Sale 69 was stored with a tax of 25 on 250, which is 10%. Its correction may keep that rate,
    // as the last line shows, but may not leave the tax out.
    const draft = { ...ONE_SOLD, ref: 'old 9', date: OLD_SALE.date, subtotal: 250, ...charged };
    return sent({ kind: 'postLedgerTxn', draft, source: { table: 'sales', pk: 69 } } as never, {
      settings: { taxIntegration },
    });
  };
  await expect(correct({})).rejects.toThrow("SRB's tax");
  // What was free says nothing of the tax.
  const free = { ...ONE_SOLD, ref: 'old 7', date: OLD_SALE.date, subtotal: 250 };
  const charge = sent({ kind: 'postLedgerTxn', draft: free, source: { table: 'sales', pk: 70 } } as never, {
    settings: { taxIntegration },
  });
  await expect(charge).rejects.toThrow("SRB's tax");
  // Reports go by the rates that the rows name.
  const items = [
    { itemId: 900, qty: 1, price: 200, taxRate: 0, taxAmt: 0 },
    { itemId: 900, qty: 1, price: 50, taxRate: 40, taxAmt: 20 },
  ];
  // The second row gives 40% of 50, which is 20 and so just the 8% due on 250. The sums agree, and
  // the rate of the row is what is refused.
  await expect(sell({ total: 270, tax: 20, items })).rejects.toThrow('no tax of 40%');
  expect(await correct({ total: 275, tax: 25, taxRate: 10 })).toMatchObject({ tax: 25 });
});

it('takes no tax that the shop has never had, and of a total only its paisas off', async () => {
  const taxIntegration = { ...DEFAULTS.taxIntegration, status: 'active', integrationType: 'FBR' } as const;
  const sell = (taxRate: number, settings: object) => {
    // The percentage of 250: a rate of 17 gives 42.5.
    const tax = taxRate * 2.5;
    return storedOf({ subtotal: 250, total: 250 + tax, tax, taxRate }, settings);
  };
  await expect(sell(1, { taxIntegration })).rejects.toThrow('no tax of 1%');
  expect(await sell(17, { taxIntegration })).toMatchObject({ tax: 42.5 });
  await expect(sell(1, {})).rejects.toThrow('no tax of 1%');
  // 250 has no paisas to drop, so half a rupee less is a wrong sum.
  await expect(storedOf({ subtotal: 250, total: 249.5 }, {})).rejects.toThrow('the sums of this document');
  // At half of twice the price, the tax would be that of nothing.
  const halved = { total: 250, discount: 250, taxRate: 17, items: [{ itemId: 900, qty: 1, price: 500 }] };
  await expect(storedOf(halved, { taxIntegration })).rejects.toThrow('the sums of this document');
  // What the tax takes off less than nothing, some item would have earned.
  const free = { subtotal: 250, discount: 250.009, tax: 0.0088, taxRate: 17, total: 0 };
  await expect(storedOf(free, { taxIntegration })).rejects.toThrow('the sums of this document');
});

it('lets the paisas of a small bill tell no rate for its correction', async () => {
  const shop = await openShop();
  shop.open.db.exec(SOAP_IN_PACKETS);
  // A tax of 0.03 on 0.1 reads as 30%, though the row is charged 17%, which is 0.017. On so small
  // a sum the rounding hides the rate.
  const sums = { ref: 'INV-1', subtotal: 0.1, tax: 0.03, total: 0.13, balance: 0 };
  const charge = (line: object, bill: object, source?: { table: 'sales'; pk: number }) => {
    const items = [{ itemId: 900, qty: 1, price: 0.1, ...line }];
    const draft = { ...ONE_SOLD, ...sums, ...bill, items } as LedgerDraft;
    return writeOf(shop)({ kind: 'postLedgerTxn', draft, source });
  };
  await charge({ taxRate: 17, taxAmt: 0.017 }, {});
  const correct = (line: object, bill: object) => {
    // Looks up the id before each correction, as an edit replaces the row of the sale.
    const pk = shop.open.db.prepare("SELECT id FROM sales WHERE reference_no = 'INV-1'").pluck().get() as number;
    return charge(line, { taxRate: 30, ...bill }, { table: 'sales', pk });
  };
  await expect(correct({}, {})).rejects.toThrow('no tax of 30%');
  // As one that was made of an estimate.
  shop.open.db.exec('UPDATE sale_items SET tax = NULL');
  await correct({}, {});
  // With no tax on the stored rows, 30% passed at the same small sums. On 1000 it would be a tax
  // of 300, which those paisas don't justify.
  const dear = correct({ price: 1000 }, { subtotal: 1000, tax: 300, total: 1300 });
  await expect(dear).rejects.toThrow('no tax of 30%');
});

it('takes back with no more tax than was ever paid on the item', async () => {
  const shop = await openShop();
  // Gives the stored sale 71 a tax of 75 on 250, which is 30%. A return at 30% is therefore the
  // highest that passes here.
  shop.open.db.exec(`${SOAP_IN_PACKETS} UPDATE sales SET total_tax = 75 WHERE id = 71`);
  const giveBack = (taxRate: number, taxAmt = taxRate * 2.5, items = ONE_SOLD.items) => {
    const sums = { balance: 0, subtotal: 250, total: 250 + taxAmt, tax: taxAmt, taxRate };
    const draft = { ...ONE_SOLD, ...sums, docKey: 'sale-return', items };
    return writeOf(shop)({ kind: 'postLedgerTxn', draft: { ...draft, ref: refOf('sale-return', 1) } as LedgerDraft });
  };
  await expect(giveBack(9900)).rejects.toThrow('no tax of 9900%');
  // The row has 5% of 250, which is 12.5, while the bill names 17% for the same amount. The two
  // rates contradict each other.
  const atFive = ONE_SOLD.items.map((line) => ({ ...line, taxRate: 5, taxAmt: 12.5 }));
  await expect(giveBack(17, 12.5, atFive)).rejects.toThrow('the sums of this document');
  await giveBack(30);
});

it('takes no number after which none would be left for the next document', async () => {
  // After this number one safe integer is left, and beyond that, numbers can no longer be told
  // apart reliably.
  const last = Number.MAX_SAFE_INTEGER - 1;
  for (const docKey of ['sale-invoices', 'sale-return', 'estimate', 'purchase-bills'])
    await expect(storedOf({ docKey, ref: refOf(docKey, last), partyId: 1 })).rejects.toThrow(/far above|already taken/);
  // A large number isn't refused for its size: here the shop's own numbering starts at 20,250,001.
  const docNumberFormats = { 'sale-invoices': { prefix: 'INV', startNumber: 20_250_001, digits: 8 } };
  expect(await storedOf({ ref: 'INV-20250001' }, { docNumberFormats })).toBeDefined();
});

it('gives each sale the next number, though the last one is gone', async () => {
  const shop = await openShop();
  shop.open.db.exec(SOAP_IN_PACKETS);
  const write = writeOf(shop);
  const sell = (ref: string) => write({ kind: 'postLedgerTxn', draft: { ...BILL, ref } });
  await sell('INV-1');
  // The first new sale has id 72. Its number stays used after the removal, so INV-1 is refused as
  // well as INV-3, which would skip one.
  await write({ kind: 'removeLedgerTxn', source: { table: 'sales', pk: 72 } });
  for (const ref of ['INV-1', 'INV-3']) await expect(sell(ref)).rejects.toThrow('already taken');
  await sell('INV-2');
});

it('takes no number that only looks like one of the shop', async () => {
  // The first has an invisible character at its end and would look like INV-7 on paper. The others
  // differ by small letters, leading zeros, or have no number at all.
  for (const ref of ['INV-7\u200b', 'inv-7', 'INV-007', 'X', 'INV-'])
    await expect(storedOf({ ref })).rejects.toThrow("no number of this shop's");
  // With a series, its letters stand between the prefix and the number.
  expect(await storedOf({ ref: 'INV-KM1' }, { sync: { series: 'KM' } as never })).toBeDefined();
});

// Each row changes the cash sale of 250 in ONE_SOLD. Some have sums that agree but mean nothing:
// 250 and a tax of 100,000 less a discount of 100,250 make 0, and a discount of 42.5 cancels a tax
// of 42.5.
it.each([
  ['doesn’t lower the stock', { keepsStock: true }],
  ['has no item', { items: [], total: 0 }],
  ['pays nobody', { docKey: 'payment-out', ref: '', items: [] }],
  ['pays nothing', { docKey: 'payment-out', ref: '', partyId: 1, items: [], total: 0 }],
  ['has another total than its lines', { total: 1 }],
  ['balances a tax that nobody paid with a discount', { discount: 100_250, tax: 100_000, total: 0 }],
  ['has a tax that its rate doesn’t give', { discount: 42.5, tax: 42.5 }],
  ['says of a row that it was free', { total: 250, items: [{ itemId: 900, qty: 1, price: 250, discountPct: 100 }] }],
  [
    'takes more off a row than it costs',
    {
      ...{ total: 0.01, subtotal: 0.02, discount: 0.015 },
      items: [
        { itemId: 900, qty: 1, price: 0.01 },
        { itemId: 900, qty: 1, price: 0.01, discountPct: 100, discountAmt: 0.0199 },
      ],
    },
  ],
  ['is paid by money that reaches no bank', { paymentMethod: 'bank' }],
  ['is paid by cash that is in no drawer', { paymentMethod: 'cash (old books)' }],
  ['is on credit, and nobody owes it', { balance: 250, paymentMethod: 'credit' }],
  ['is an offer whose sale nobody would owe', { docKey: 'estimate', paymentMethod: 'credit' }],
  ['gives its party credit', { partyId: 1, balance: -1000 }],
  ['pays a debt by no money', { docKey: 'payment-in', total: 250, partyId: 1, paymentMethod: 'cheque' }],
  [
    'is an offer paid by a cheque that would be cleared one day',
    { docKey: 'proforma', balance: 0, paymentMethod: 'cheque' },
  ],
])('stores no document that %s, unless it is imported', async (_how, draft) => {
  await expect(storedOf(draft)).rejects.toThrow('Nothing was saved');
  // Imported, the same draft passes and keeps its fields, as these rules are for what is entered
  // here.
  expect(await storedOf(draft, {}, true)).toMatchObject(draft);
});

it('sells nothing on credit to nobody by way of an offer', async () => {
  const draft = { ...ONE_SOLD, ref: 'INV-1', balance: 250, paymentMethod: 'credit' };
  // The sale names an offer as its origin. That doesn't lift the rule that a debt needs a party.
  const converts = { table: 'quotes', pk: 1 };
  await expect(sent({ kind: 'postLedgerTxn', draft, converts } as never, {})).rejects.toThrow('Nothing was saved');
});

it.each([
  ['left', { unitId: 0 }, undefined],
  ['given another number', { unitId: 0, qty: 2, price: 125 }, undefined],
  ['made "1 Pkt" that takes 7', { unitId: 501, qty: 7, soldQty: 1, soldUnit: 'Pkt', price: 250 / 7 }, 'Pkt'],
])('a row of a stored bill that is %s says what leaves the shelf', async (_how, line, soldUnit) => {
  // storedLine ties the row to the first one of the stored bill. In the last case 7 packets at 250
  // / 7 still cost 250, so the sums agree while the page goes on saying that one packet was sold.
  const row = { itemId: 900, qty: 1, price: 250, storedLine: 0, ...line };
  // Sale 71 has goods for 250 and a total of 300, so the draft repeats that difference.
  const draft = { ...ONE_SOLD, ...OLD_SALE, ref: 'old 8', items: [row], subtotal: 250, total: 300 };
  const stored = await sent({ kind: 'postLedgerTxn', draft, source: { table: 'sales', pk: 71 } } as never, {});
  expect((stored as LedgerDraft).items).toEqual([{ ...row, soldQty: undefined, soldUnit }]);
});

// SOAP_IN_PACKETS closes 2022, so the next period is the whole of 2023. The second row begins on
// the right day but ends too early.
it.each([
  ['01/01/2001', '02/01/2001', false],
  ['01/01/2023', '02/01/2023', false],
  ['01/01/2023', '31/12/2023', true],
])('closes only the year after the closed one, not %s to %s: %s', async (periodStart, periodEnd, isOpen) => {
  const closing = sent({ kind: 'closeFiscalYear', periodStart, periodEnd }, {});
  if (isOpen) await closing;
  else await expect(closing).rejects.toThrow('from 01/01/2023 to 31/12/2023');
});

it('closes no year at a till without the shop’s books', async () => {
  const shop = await openShop();
  const [periodStart, periodEnd] = [todayStr(), todayStr()];
  // Both calls ask for the same period and differ in whether the till has the shop's books.
  const close = (hasShopsBooks: boolean) =>
    writeOf(shop, {}, { kind: 'owner' }, hasShopsBooks)({ kind: 'closeFiscalYear', periodStart, periodEnd });
  await expect(close(false)).rejects.toThrow('Sync first');
  await close(true);
});

it('closes first the time from the first document to the last one, once however often it is asked to', async () => {
  const shop = await openShop();
  shop.open.db.exec(`${SOAP_IN_PACKETS} DELETE FROM fiscal_year_closes`);
  await shop.write(shop.till, createParty('Asif'));
  // Goes past the checks of the handlers, which would put today's date on it. With this payment
  // the documents run from 10/03/2024, the day of the old sales, to 02/05/2024.
  await shop.write(shop.till, { kind: 'postLedgerTxn', draft: { ...PAYMENT, date: '02/05/2024' } });
  const close = (periodStart: string, periodEnd: string) =>
    writeOf(shop)({ kind: 'closeFiscalYear', periodStart, periodEnd }, 'closing');
  // Refused under the same id that the next two calls use. The refusal doesn't block the closing
  // that follows, and the third call stores no second one.
  await expect(close('05/03/1999', '07/03/1999')).rejects.toThrow('from 10/03/2024 to 02/05/2024');
  await close('10/03/2024', '02/05/2024');
  await close('10/03/2024', '02/05/2024');
  expect(shop.open.db.prepare('SELECT period_end FROM fiscal_year_closes').pluck().all()).toEqual(['2024-05-02']);
});

it('edits no document into another kind, day or number, unless the shop lets people choose the day', async () => {
  const source = { table: 'sales', pk: 70 };
  // Sends sale 70 with its own number and day unless the test changes them, so each refusal comes
  // from the one change.
  const edit = (draft: object, more = {}, settings = {}) =>
    sent({ kind: 'postLedgerTxn', draft: { ...ONE_SOLD, ...OLD_SALE, ...draft }, source, ...more } as never, {
      settings,
    });
  expect(await edit({})).toMatchObject(OLD_SALE);
  await expect(edit({ docKey: 'payment-in', partyId: 1 })).rejects.toThrow('another kind');
  await expect(edit({ docKey: 'purchase-bills' }, { isImported: true })).rejects.toThrow('another kind');
  const date = '01/02/2024';
  for (const changes of [{ date }, { ref: 'INV-1' }]) await expect(edit(changes)).rejects.toThrow('keeps the number');
  expect(await edit({ date }, {}, { toggles: { txn_backdate: true } })).toMatchObject({ date });
  // An import may bring old numbers, but not one that leaves no room for the next document.
  await expect(storedOf({ ref: 'INV-9007199254740990' }, {}, true)).rejects.toThrow('No number can follow');
});

it('corrects no bill to other sums than its own, and leaves those that an old one has', async () => {
  const row = { itemId: 900, qty: 1, price: 250 };
  // The stored total is 50 above the goods. An edit that leaves the sums as they were may keep
  // this difference.
  const asItWas = { ...OLD_SALE, ref: 'old 8', items: [row], subtotal: 250, total: 300, note: 'With delivery' };
  const edit = (changes: object) => {
    const draft = { ...ONE_SOLD, ...asItWas, ...changes };
    return sent({ kind: 'postLedgerTxn', draft, source: { table: 'sales', pk: 71 } } as never, {});
  };
  const two = { items: [{ ...row, qty: 2 }] };
  const inOldBooks = { paymentMethod: 'cash (old books)' };
  // Two at 125 cost the same 250 as before. Two at 250 need a subtotal and total of 500, which
  // this draft has; the variant without them is refused below.
  for (const changes of [{}, { items: [{ ...row, qty: 2, price: 125 }] }, { ...two, subtotal: 500, total: 500 }])
    expect(await edit(changes)).toMatchObject(changes);
  for (const changes of [
    two,
    { total: 1 },
    { discount: 300, tax: 50 },
    // What items have earned would go by it.
    { items: [{ ...row, discountPct: 100, discountAmt: 250 }] },
    { keepsStock: true },
    inOldBooks,
    { balance: 300 },
  ])
    await expect(edit(changes)).rejects.toThrow('Nothing was saved');
});

/**
 * The number belongs to sale 70 and the day to all three old sales, so tests of 69 and 71 replace
 * the ref.
 */
const OLD_SALE = { ref: 'old 7', date: '10/03/2024' };
/**
 * The ids are fixed, so the next sale gets 72, which several tests rely on. Sale 69 has a tax of
 * 10%, 70 has sums of 0, and 71 has goods for 250 and a total of 300. A box holds 24 packets and a
 * dozen 12, and the year 2022 is closed.
 */
const SOAP_IN_PACKETS = `
  INSERT INTO fiscal_year_closes (period_start, period_end, closed_at) VALUES ('2022-01-01', '2022-12-31', '2023-02-01');
  INSERT INTO sales (id, reference_no, date, customer_id, customer, biller_id, biller, total, grand_total, paid, paymentmethod)
    VALUES (70, 'old 7', '2024-03-10', 0, '', 1, '', 0, 0, 0, 'cash'),
      (71, 'old 8', '2024-03-10', 0, '', 1, '', 250, 300, 300, 'cash');
  INSERT INTO sales (id, reference_no, date, customer_id, customer, biller_id, biller, total, total_tax, grand_total, paid, paymentmethod, tax_authority_status)
    VALUES (69, 'old 9', '2024-03-10', 0, '', 1, '', 250, 25, 275, 275, 'cash', 'synced');
  INSERT INTO sale_items (sale_id, product_id, product_code, product_name, net_unit_price, quantity, subtotal,
      unit_quantity, morning, evening, afternoon)
    VALUES (71, 900, 'soap', 'Soap', 250, 1, 250, 1, 0, 0, 0);
  INSERT INTO units (id, code, name) VALUES (501, 'Pkt', 'Packet'), (502, 'Dzn', 'Dozen');
  INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (502, 501, 12);
  INSERT INTO products (id, code, name, price, unit, pack_quantity) VALUES (900, 'soap', 'Soap', 10, 501, 24);`;

// Soap is counted in packets, 24 to a box. A quantity of 48 is stored as 2 boxes, while 20 fills
// no box and stays 20 packets, whatever the page calls it.
it.each([
  ['1 packet, and takes 4', { qty: 4, soldQty: 1, soldUnit: 'Pkt' }, '4 Pkt'],
  ['4 packets, and takes 1', { qty: 1, soldQty: 4, soldUnit: 'Pkt' }, '1 Pkt'],
  ['1 packet, and takes a box', { qty: 24, soldQty: 1, soldUnit: 'Pkt' }, '1 Box'],
  ['1 packet, and takes a dozen', { qty: 1, unitId: 502, soldUnit: 'Pkt' }, '1 Dzn'],
  ['2 boxes, and takes them', { qty: 48, soldQty: 2, soldUnit: 'Box' }, '2 Box'],
  ['1 box that was corrected meanwhile', { qty: 20, soldQty: 1, soldUnit: 'Box' }, '20 Pkt'],
])('a bill says what leaves the shelf, whatever the page calls it: %s', async (_said, line, stored) => {
  const items = [{ itemId: 900, unitId: 501, price: 10, ...line }];
  const draft = { items, total: line.qty * 10 };
  const lineOf = async (isImported: boolean) => ((await storedOf(draft, {}, isImported)) as LedgerDraft).items[0];
  // A row without soldQty was sold in its own unit, so its quantity stands in for it.
  const { qty = 0, soldQty = qty, soldUnit } = (await lineOf(false)) ?? {};
  expect(`${soldQty} ${soldUnit}`).toBe(stored);
  expect(qty).toBe(line.qty);
  expect(await lineOf(true)).toEqual(items[0]);
});

it('has each document on the day on which it is stored, unless the shop lets people choose it', async () => {
  const old = { date: '10/03/2019' };
  // The second isn't a date at all, and gets today's like the first.
  for (const date of [old.date, '2019-03-10/1/9999999'])
    expect(await storedOf({ date })).toMatchObject({ date: todayStr() });
  expect(await storedOf(old, { toggles: { txn_backdate: true } })).toMatchObject(old);
  expect(await storedOf(old, {}, true)).toMatchObject(old);
});

it('gives a bill the number after the largest one, though a list was imported that began with it', async () => {
  const shop = await openShop();
  shop.open.db.exec(SOAP_IN_PACKETS);
  const write = (number: number, isImported: boolean) => {
    const draft = { ...ONE_SOLD, docKey: 'purchase-bills', ref: refOf('purchase-bills', number) };
    return writeOf(shop)({ kind: 'postLedgerTxn', draft, isImported } as never);
  };
  await write(2201, true);
  // Copies the imported bill and clears its id, so each insert from it gets a new one.
  shop.open.db.exec('CREATE TEMP TABLE earlier AS SELECT * FROM purchases; UPDATE earlier SET id = NULL');
  // Adds the numbers from 1100 down to 1, so the latest rows have the smallest numbers and 2201
  // lies behind 1100 others. Looking at the newest rows alone would miss it, and 2202 would be
  // refused.
  for (let number = 1100; number > 0; number--)
    shop.open.db.exec(`UPDATE earlier SET reference_no = '${refOf('purchase-bills', number)}';
      INSERT INTO purchases SELECT * FROM earlier`);
  await write(2202, false);
  // No number follows one that is so long, so it isn't the last one.
  await write(1e20, true);
  await expect(write(9999, false)).rejects.toThrow('far above');
});

it('stores nothing else under the id of an open document, which would then pass for stored', async () => {
  // The same party is stored under an id of its own, and a sale may use 'open', as it is the
  // document that this id stands for.
  await expect(sent(createParty('Asif'), { writeId: 'open' })).rejects.toThrow('Nothing was saved');
  await sent(createParty('Asif'), { writeId: 'own' });
  await sent(
    { kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { ref: 'INV-1', date: todayStr() }) },
    { writeId: 'open' },
  );
});

it('stores nothing whose kind is a list with one name in it, as no rule for that kind would find it', async () => {
  const shop = await openShop();
  // A list with one text in it turns into that text when it is used as a key, so a lookup by kind
  // would accept it while a comparison wouldn't. This goes past registerErpIpc, so the service
  // itself refuses it.
  const write = shop.write(shop.till, { ...createParty('Asif'), kind: ['createParty'] as never });
  await expect(write).rejects.toThrow('Nothing was saved');
});

it('reports a new sale once, as it is stored, and keeps what the tax authority answers', async () => {
  const shop = await openShop();
  const draft = draftOf('sale-invoices', {
    taxAuthorityPending: true,
    allowNegativeStock: true,
    partyId: 1,
    items: [{ itemId: 1, qty: 1, unitId: 0, price: 10 }],
  });
  await shop.write(shop.till, createParty('Asif'));
  await shop.write(shop.till, { kind: 'createItem', form: { name: 'Soap', kind: 'product', salePrice: 10 } });
  await shop.write(shop.till, { kind: 'postLedgerTxn', draft });
  const heard: number[] = [];
  const report = () =>
    shop.service.reportSale(draft.ref, async ({ totalBillAmount }) => {
      heard.push(totalBillAmount);
      return { ok: true, invoiceNumber: 'FBR-1' };
    });
  // The second report begins before the first is answered, and still the authority hears of the
  // sale once, with its full total. A report after that answers null and sends nothing.
  await Promise.all([report(), report()]);
  expect([await report(), heard]).toEqual([null, [draft.total]]);
  expect((await hydrateAll(shop.service.executor)).ledger[0]).toMatchObject({ taxAuthorityInvoiceNo: 'FBR-1' });
});
