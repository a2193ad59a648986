/*
 * Checks that a page which gets its history in slices ends with the same lists as one that is
 * filled from the database in one go, whatever is written meanwhile. openPage imports the books
 * twice, one set as the page under test and one as the yardstick, and runs a test host on a real
 * SQLite database. A hook acts after a slice was read and before the page gets it, when the slice
 * can already be out of date. The busy shop is built once and handed out as copies, since the
 * cases change and even replace their database.
 */
import Sqlite, { type Database } from 'better-sqlite3';
import fc from 'fast-check';
import { afterEach, expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { createExecutor } from '#main/db/executor';
import { openTestDatabase } from '#main/db/testDatabase';
import { TABLES } from '#shared/db/tables';
import { BOOK_COLUMNS, type BookTable } from '#shared/erp/read/columns';
import { hydrateAll } from '#shared/erp/read/testSnapshot';
import { CUSTOMER, RENT, SOAP, openTestShop } from '#shared/erp/write/testShop';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { startTestHost } from './testHost';

vi.mock('#kit/toasts/notify', () => ({ notify: () => undefined }));
afterEach(() => void (globalThis.api = undefined));

async function importBooks() {
  // The mirror's lists live in the modules themselves, so the module cache must be emptied before
  // they are imported again. Otherwise both calls would give the same lists, and comparing them
  // would prove nothing.
  vi.resetModules();
  return { ...(await import('./index')), ...(await import('./history')) };
}

/** Everything that a mirror holds. */
const listsOf = (books: object) =>
  Object.entries(books).filter(([name]) => /^[A-Z_]+$/.test(name) && name.length > 1 && name !== 'DOC_CONFIG');

/** A page on a shop, which has loaded nothing yet. */
async function openPage(db: Database) {
  // Held in an object, because the host asks for the database through a function: a case can put
  // another one in its place while the page stays open.
  const open = { db };
  const host = startTestHost(() => open.db);
  const fresh = await importBooks();
  const page = await importBooks();
  let afterSlice = async (): Promise<unknown> => undefined;
  const historySlice = vi.fn<HostApi['erp']['historySlice']>(async (table, keys) => {
    // The slice is read first and the hook runs after it, so what the hook writes is missing from
    // this slice, and the page has to learn of it in another way.
    const slice = await host.erp.historySlice(table, keys);
    await afterSlice();
    return slice;
  });
  // The books ask for nothing else of the host.
  globalThis.api = { erp: { ...host.erp, historySlice } } as unknown as HostApi;
  return {
    open,
    host,
    page,
    historySlice,
    /** Acts when a slice has been read, before the page gets it. */
    onSlice: (act: typeof afterSlice) => void (afterSlice = act),
    async expectAsStored() {
      await vi.waitFor(() => expect(page.historyState()).toEqual({ kind: 'whole' }), { timeout: 20_000, interval: 5 });
      fresh.applyHydration(await hydrateAll(createExecutor(() => open.db)));
      expect(listsOf(page)).toEqual(listsOf(fresh));
    },
  };
}

const sale = (ref: string, balance = 0): ErpWriteOp<'postLedgerTxn'> => ({
  kind: 'postLedgerTxn',
  draft: {
    docKey: 'sale-invoices',
    type: 'Sale Invoice',
    ref,
    date: '07/03/2024',
    partyId: CUSTOMER,
    items: [{ itemId: SOAP, qty: 1, unitId: 0, price: 10 }],
    total: 10,
    balance,
    paymentMethod: 'cash',
    allowNegativeStock: true,
  },
});
const removal = (pk: number): ErpWriteOp => ({ kind: 'removeLedgerTxn', source: { table: 'sales', pk } });

/**
 * Enough for at least two slices, which the cases that act at the second slice rely on, and even,
 * so that exactly half of the sales, 650, leave something owed.
 */
const SALES = 1300;
let busyShop: Buffer | undefined;

/** A shop with several slices of sales and of cash entries. */
async function openBusyShop(): Promise<Database> {
  if (!busyShop) {
    const { db } = openTestShop();
    const host = startTestHost(() => db);
    for (let n = 1; n <= SALES; n++) await host.writeElsewhere(sale(`INV-${n}`, n % 2));
    busyShop = db.serialize();
  }
  return new Sqlite(busyShop);
}

type Shop = Awaited<ReturnType<typeof openPage>>;

it.each<[string, (shop: Shop, slice: number) => Promise<unknown>]>([
  [
    'new sales, from this page too',
    ({ host, page }, n) => Promise.all([host.writeElsewhere(sale(`A-${n}`, 3)), page.runWrite(sale(`B-${n}`), '')]),
  ],
  [
    'deletions behind and ahead of it',
    async ({ host }, n) => [await host.writeElsewhere(removal(n)), await host.writeElsewhere(removal(SALES - n))],
  ],
  [
    'edits',
    ({ host }, n) => host.writeElsewhere({ ...sale(`INV-${n * 100}`, 7), source: { table: 'sales', pk: n * 100 } }),
  ],
  [
    'a host that was started again after changes that nobody heard of',
    async ({ host, open }, n) => {
      // The count goes on when the load begins again, so this happens once and the load can come
      // to its end.
      if (n !== 2) return;
      // Changes rows past the host and then empties touched_records, so that nothing is left there
      // to tell the restarted host what changed.
      open.db.exec('UPDATE sales SET paid = 0; DELETE FROM touched_records');
      await host.restart();
    },
  ],
  [
    'a change that the page missed',
    async ({ host, page }, n) => {
      if (n !== 2) return;
      await host.erp.write(removal(1));
      await page.runWrite(removal(2), '');
    },
  ],
  ['a reset', async ({ host }, n) => n === 2 && host.resetElsewhere()],
  [
    'a restored backup',
    async ({ host, open }, n) => {
      if (n !== 2) return;
      open.db = await openBusyShop();
      // The copy has the same sales as the one before. Without this mark, a page that kept its old
      // rows would pass as well.
      open.db.exec("UPDATE sales SET note = 'restored'");
      await host.broadcast();
    },
  ],
])('ends as a fresh load would with, in the middle of the load, %s', async (_what, interfere) => {
  const shop = await openPage(await openBusyShop());
  const seenMeanwhile = new Set<number>();
  let slices = 0;
  shop.onSlice(() => {
    seenMeanwhile.add(shop.page.SAMPLE_TXNS.length + shop.page.CASH_TXNS.length);
    return interfere(shop, ++slices);
  });
  await shop.page.ensureHistory();
  await shop.expectAsStored();
  // One distinct count, 0, means that no slice found a part of the history on show. At least two
  // slices prove that the cases waiting for the second did act.
  expect([slices >= 2, [...seenMeanwhile]]).toEqual([true, [0]]);
});

it('opens on master data alone, and reads no history unasked', async () => {
  const { page, host, historySlice } = await openPage(await openBusyShop());
  await page.ensureHydrated();
  await host.writeElsewhere(sale('INV-9000'));
  expect([page.getItemById(SOAP)?.stock, page.SAMPLE_TXNS, page.isHistoryLoaded()]).toEqual([99 - SALES, [], false]);
  expect([await page.nextSaleRef('sale-invoices'), historySlice.mock.calls]).toEqual(['INV-9001', []]);
});

it('knows the balance of a party without the history, and follows it', async () => {
  const { page, host, onSlice } = await openPage(await openBusyShop());
  await page.ensureHydrated();
  onSlice(async () => {
    // Takes itself off first, so the removal happens once. Sale 1 left 1 owed, which makes 650 - 1
    // = 649.
    onSlice(async () => undefined);
    await host.writeElsewhere(removal(1));
  });
  expect(await page.currentBalanceOf(CUSTOMER)).toBe(SALES / 2 - 1);
  const { draft } = sale('INV-3', 1);
  await host.writeElsewhere({
    kind: 'postLedgerTxn',
    draft: { ...draft, partyId: null },
    source: { table: 'sales', pk: 3 },
  });
  await host.writeElsewhere(sale('NEW-1', 10));
  // Sale 3 was moved to no party and took 1 away, and the new sale added 10: 649 - 1 + 10 = 658,
  // which is 650 + 8.
  expect(await page.currentBalanceOf(CUSTOMER)).toBe(SALES / 2 + 8);
  await page.ensureHistory();
  expect(page.getPartyById(CUSTOMER)?.balance).toBe(SALES / 2 + 8);
});

it('skips a gap between keys', async () => {
  const db = await openBusyShop();
  // The next sale gets key 4000000001. A load that stepped through the numbers between, instead of
  // the keys in use, would not end in time.
  db.exec("UPDATE sqlite_sequence SET seq = 4000000000 WHERE name = 'sales'");
  const shop = await openPage(db);
  await shop.host.writeElsewhere(sale('FAR-1'));
  await shop.page.ensureHistory();
  await shop.expectAsStored();
});

it('says why the history could not be loaded, shows none of it, and tries again when asked', async () => {
  const shop = await openPage(await openBusyShop());
  let slices = 0;
  // Fails the second slice and no other, as the count goes on. One slice has been read by then,
  // and still none of it may show.
  shop.onSlice(async () => ++slices === 2 && Promise.reject(new Error('The disk cannot be read.')));
  await shop.page.ensureHistory();
  expect([shop.page.historyState(), shop.page.SAMPLE_TXNS]).toEqual([
    { kind: 'failed', reason: 'The disk cannot be read.' },
    [],
  ]);
  await shop.page.ensureHistory();
  await shop.expectAsStored();
});

it('begins again, instead of failing, when a slice failed because the books were being replaced', async () => {
  const shop = await openPage(await openBusyShop());
  shop.onSlice(async () => {
    shop.onSlice(async () => undefined);
    shop.open.db = await openBusyShop();
    await shop.host.broadcast();
    throw new Error('The database is closed.');
  });
  await shop.page.ensureHistory();
  expect(shop.page.historyState()).toEqual({ kind: 'whole' });
});

it('shows no history without the master data, and gets both at the next try', async () => {
  const shop = await openPage(await openBusyShop());
  const hydrate = vi.spyOn(api!.erp, 'hydrate').mockRejectedValue(new Error('The disk cannot be read.'));
  await shop.host.broadcast();
  await shop.page.ensureHistory();
  expect(shop.page.historyState()).toEqual({ kind: 'failed', reason: 'The disk cannot be read.' });
  hydrate.mockRestore();
  await shop.page.ensureHistory();
  await shop.expectAsStored();
});

it('numbers an expense by the whole history, or not at all', async () => {
  const shop = await openPage(openTestShop().db);
  const form = { categoryId: RENT, date: '07/03/2024', total: 5 };
  await shop.host.writeElsewhere({ kind: 'createExpense', form: { ...form, ref: 'EXP-7' } });
  // The first try can't read the history, so it can't know that EXP-7 is taken, and answers false
  // without storing an expense. The second try reads it and takes EXP-8.
  shop.historySlice.mockRejectedValueOnce(new Error('The disk cannot be read.'));
  expect([await shop.page.createExpenseAction(form), await shop.page.createExpenseAction(form)]).toEqual([false, true]);
  expect(shop.page.EXPENSE_TXNS[RENT]?.map(({ ref }) => ref)).toEqual(['EXP-8', 'EXP-7']);
});

it('has a posted document in the mirror when it answers, also if the host was started anew meanwhile', async () => {
  const { page, host } = await openPage(await openBusyShop());
  await page.ensureHistory();
  // openPage copied the host's methods into a new object, so host.erp.write is still the real one
  // here. The document is stored, then the host restarts and the answer is lost.
  vi.spyOn(api!.erp, 'write').mockImplementationOnce(async (...sent) => {
    await host.erp.write(...sent);
    await host.restart();
    // Imported only now, because openPage emptied the module cache: an import at the top of the
    // file would give another class than the page's modules get, and instanceof would not hold
    // between them.
    throw new (await import('#bridge/client')).UnansweredError();
  });
  expect(await page.postLedgerTxnAction(sale('INV-5000').draft)).toBe(true);
  expect(page.nextFormattedRef('sale-invoices', page.SAMPLE_TXNS, 'INV')).toBe('INV-5001');
});

// Whatever changes in any table, the differences lead to the same books as reading everything afresh.
const WORDS = [
  '',
  'cash',
  'cheque',
  'credit',
  'bank',
  'loan',
  'in',
  'out',
  'returned',
  'returned',
  'returned',
  'performa_invoice',
  'type:sale-order',
  'type:purchase-order',
  '{"t":"a","k":"payment"}',
  '{"alloc":[{"id":1,"amt":5},{"id":2,"amt":5}]}',
  '{"alloc":["x"]}',
  '2024-03-07',
];
interface Change {
  table: BookTable;
  action: 'insert' | 'update' | 'delete';
  key: number;
  numbers: number[];
  words: string[];
}
/**
 * So few keys, which also serve as the numbers in the rows, make changes meet the same rows again
 * and make rows refer to each other.
 */
const KEYS = [1, 2, 3];
const changeOf = (
  table: fc.Arbitrary<BookTable>,
  action: fc.Arbitrary<Change['action']>,
  key: fc.Arbitrary<number>,
): fc.Arbitrary<Change> =>
  fc.record({
    table,
    action,
    key,
    numbers: fc.array(fc.constantFrom(...KEYS), { minLength: 7, maxLength: 7 }),
    words: fc.array(fc.constantFrom(...WORDS), { minLength: 5, maxLength: 5 }),
  });
const tables = Object.keys(BOOK_COLUMNS) as BookTable[];
const shopWithRows = fc.tuple(
  ...tables.flatMap((table) =>
    KEYS.map((key) => changeOf(fc.constant(table), fc.constant('insert'), fc.constant(key))),
  ),
);
const laterChanges = fc.array(
  changeOf(fc.constantFrom(...tables), fc.constantFrom('insert', 'update', 'delete'), fc.constantFrom(...KEYS)),
  {
    minLength: 40,
    maxLength: 40,
  },
);

function carryOut(db: Database, { table, action, key, numbers, words }: Change): void {
  const types = new Map<string, string>(Object.entries(TABLES[table].columns));
  const [id] = types.keys();
  const required = [...types].filter(([, type]) => type.includes('NOT NULL')).map(([name]) => name);
  const names = [...new Set([...required, ...BOOK_COLUMNS[table]])].filter((name) => name !== id);
  const values = names.map((name, index) => {
    if (['reference_no', 'code', 'name'].includes(name)) return `${name} ${key}`;
    return types.get(name)?.startsWith('TEXT') ? words[index % words.length] : numbers[index % numbers.length];
  });
  // OR IGNORE lets a change that breaks a constraint, such as an insert of a key in use, pass
  // without effect instead of ending the run.
  const sql = {
    insert: `INSERT OR IGNORE INTO ${table} (${id}, ${names.join(', ')}) VALUES (${key}, ${names.map(() => '?').join(', ')})`,
    update: `UPDATE OR IGNORE ${table} SET ${names.map((name) => `${name} = ?`).join(', ')} WHERE ${id} = ${key}`,
    delete: `DELETE FROM ${table} WHERE ${id} = ${key}`,
  }[action];
  db.prepare(sql).run(...(action === 'delete' ? [] : values));
}

it('follows every change of any table, during the load and after it', { retry: 0, timeout: 120_000 }, async () => {
  await fc.assert(
    fc.asyncProperty(shopWithRows, laterChanges, laterChanges, async (rows, duringLoad, afterwards) => {
      const { db } = openTestDatabase();
      // Random keys often name rows that aren't there, which foreign keys would refuse.
      db.pragma('foreign_keys = OFF');
      for (const row of rows) carryOut(db, row);
      const shop = await openPage(db);
      const make = async (change: Change) => {
        carryOut(db, change);
        await shop.host.broadcast();
      };
      // A copy, because fast-check reports the values it generated, and splice would empty them.
      const left = [...duringLoad];
      shop.onSlice(async () => {
        for (const change of left.splice(0, 5)) await make(change);
      });
      await shop.page.ensureHistory();
      await shop.expectAsStored();
      shop.historySlice.mockClear();
      for (const change of afterwards) {
        await make(change);
        await shop.expectAsStored();
      }
      // After the load, changes have to arrive as differences. Reading slices again would also
      // give the right lists, so the comparison alone wouldn't notice.
      expect(shop.historySlice).not.toHaveBeenCalled();
      db.close();
    }),
    // To look for a smaller example would take longer than the test may.
    { numRuns: 12, endOnFailure: true },
  );
});
