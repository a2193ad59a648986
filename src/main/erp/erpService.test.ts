import fc from 'fast-check';
import type { Database } from 'better-sqlite3';
import { expect, it } from 'vitest';
import type { Caller } from '#bridge/server';
import { TABLES } from '#shared/db/tables';
import { applyDelta, noBooks, type Books } from '#shared/erp/books';
import type { ErpDelta } from '#shared/erp/delta';
import { BOOK_COLUMNS, type BookTable } from '#shared/erp/read/columns';
import { hydrateAll } from '#shared/erp/read/snapshot';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { openTestDatabase } from '../db/testDatabase';
import { ErpService } from './erpService';

/** A host with two open pages, each holding the books as they reached it over the bridge. */
async function openShop(db: Database = openTestDatabase().db) {
  const names = ['till', 'office'] as const;
  const callers = names.map((id): Caller => ({ id, windowId: id, push() {}, onGone() {} }));
  const pages = new Map(callers.map((caller) => [caller, { books: noBooks(), loads: 0 }]));
  const failures: string[] = [];
  const receive = (caller: Caller, delta: ErpDelta) => {
    const page = pages.get(caller)!;
    page.books =
      applyDelta(page.books, JSON.parse(JSON.stringify(delta))) ?? expect.unreachable('a page missed a change');
    if (delta.follows === null) page.loads++;
  };
  const open = { db };
  const service = new ErpService(
    () => open.db,
    {
      pushExcept: (except, _channel, value) =>
        callers.filter((caller) => caller !== except).forEach((caller) => receive(caller, value as ErpDelta)),
    },
    { info() {}, warn() {}, error: (_details: unknown, text?: string) => failures.push(text ?? '') },
  );
  const [till, office] = callers as [Caller, Caller];
  for (const caller of callers) receive(caller, await service.handlers.hydrate(caller));
  for (const page of pages.values()) page.loads = 0;
  return {
    open,
    service,
    failures,
    till,
    office,
    pageOf: (caller: Caller): { books: Books; loads: number } => pages.get(caller)!,
    write: async (caller: Caller, op: ErpWriteOp) => receive(caller, await service.handlers.write(caller, op)),
    reset: async (caller: Caller) => receive(caller, await service.handlers.reset(caller)),
    async expectAllUpToDate() {
      const stored = await hydrateAll(service.executor);
      for (const caller of callers) expect(pages.get(caller)!.books.data).toEqual(stored);
    },
  };
}

const createParty = (name: string): ErpWriteOp => ({ kind: 'createParty', form: { name } });

it('brings every page what a write changed, and nothing else', async () => {
  const shop = await openShop();
  await shop.write(shop.till, createParty('Asif'));
  const before = shop.pageOf(shop.office).books.data;
  await shop.write(shop.till, createParty('Bilal'));
  const after = shop.pageOf(shop.office).books.data;
  expect(after.parties.map((party) => party.name)).toEqual(['Asif', 'Bilal']);
  expect(after.parties[0]).toBe(before.parties[0]);
  expect(after.items).toBe(before.items);
});

it('lets two pages write at once', async () => {
  const shop = await openShop();
  await Promise.all(
    Array.from({ length: 20 }, (_, n) => shop.write(n % 2 ? shop.till : shop.office, createParty(`Party ${n}`))),
  );
  expect(shop.pageOf(shop.till).books.data.parties).toHaveLength(20);
  expect(shop.pageOf(shop.till).loads).toBe(0);
  await shop.expectAllUpToDate();
});

it('changes nothing when a write fails half-way, and goes on', async () => {
  const shop = await openShop();
  shop.open.db.exec("INSERT INTO products (id, code, name, price) VALUES (900, 'soap', 'Soap', 10)");
  await shop.service.broadcast();
  const before = shop.pageOf(shop.office).books;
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
  shop.open.db.exec(
    "CREATE TEMP TRIGGER full AFTER INSERT ON main.sale_items BEGIN SELECT raise(ABORT, 'disk full'); END",
  );
  await expect(shop.write(shop.till, sale)).rejects.toThrow('disk full');
  shop.open.db.exec('DROP TRIGGER full');
  expect(shop.failures).toEqual(['erp: write failed for op.kind=postLedgerTxn']);
  await shop.service.broadcast();
  expect(shop.pageOf(shop.office).books).toBe(before);
  await shop.expectAllUpToDate();

  await shop.write(shop.till, sale);
  expect(shop.pageOf(shop.office).books.data.ledger).toMatchObject([{ ref: 'INV-1' }]);
  await shop.expectAllUpToDate();
});

it('never calls a write failed that is stored, also when the books can no longer be read', async () => {
  const shop = await openShop();
  shop.open.db.exec("INSERT INTO touched_records VALUES ('quotes', 1); ALTER TABLE quotes RENAME TO unreadable");
  const answer = await shop.service.handlers.write(shop.till, createParty('Asif'));
  expect(shop.failures).toEqual([expect.stringContaining('is stored, but')]);
  const { books } = shop.pageOf(shop.till);
  expect(applyDelta(books, answer)).toBeNull();

  shop.open.db.exec('ALTER TABLE unreadable RENAME TO quotes');
  const again = await shop.service.handlers.hydrate(shop.till, books.revision);
  expect(applyDelta(books, again)?.data.parties).toMatchObject([{ name: 'Asif' }]);
  expect(shop.pageOf(shop.office).books.data.parties).toMatchObject([{ name: 'Asif' }]);
});

it('broadcasts what others wrote, and loads everything after a restored backup', async () => {
  const shop = await openShop();
  shop.open.db.exec("INSERT INTO units (code, name) VALUES ('crt', 'Crate')");
  await shop.service.broadcast();
  await shop.expectAllUpToDate();
  expect(shop.pageOf(shop.office).loads).toBe(0);

  shop.open.db = openTestDatabase().db;
  shop.open.db.exec("INSERT INTO units (code, name) VALUES ('old', 'Older')");
  await shop.service.broadcast();
  await shop.expectAllUpToDate();
});

it('empties the shop on a reset, tables that point at others included', async () => {
  const shop = await openShop();
  shop.open.db.exec(`
    INSERT INTO products (id, code, name, price) VALUES (1, 'a', 'Flour', 1), (2, 'b', 'Bread', 2);
    INSERT INTO product_bom_items (product_id, raw_material_id) VALUES (2, 1);
    INSERT INTO fiscal_year_closes (period_start, period_end) VALUES ('2023-01-01', '2023-12-31');
    INSERT INTO app_kv (key, value) VALUES ('kept', '1');
  `);
  await shop.reset(shop.till);
  for (const page of [shop.till, shop.office]) expect(shop.pageOf(page).books.data).toEqual(noBooks().data);
  expect(shop.open.db.prepare("SELECT value FROM app_kv WHERE key = 'kept'").get()).toEqual({ value: '1' });
});

it('empties nothing, and says so, when one table cannot be emptied', async () => {
  const shop = await openShop();
  await shop.write(shop.till, createParty('Asif'));
  shop.open.db.exec(`
    INSERT INTO products (id, code, name, price) VALUES (1, 'a', 'Flour', 1), (2, 'b', 'Bread', 2);
    INSERT INTO product_bom_items (product_id, raw_material_id) VALUES (2, 1);
    CREATE TEMP TRIGGER no_room BEFORE DELETE ON product_bom_items BEGIN SELECT RAISE(ABORT, 'no room'); END;
  `);
  const before = await hydrateAll(shop.service.executor);
  await expect(shop.reset(shop.till)).rejects.toThrow('no room');
  expect(await hydrateAll(shop.service.executor)).toEqual(before);
  shop.open.db.exec('DROP TRIGGER no_room');
  await shop.reset(shop.till);
  expect(await hydrateAll(shop.service.executor)).toEqual(noBooks().data);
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
  const sql = {
    insert: `INSERT OR IGNORE INTO ${table} (${id}, ${names.join(', ')}) VALUES (${key}, ${names.map(() => '?').join(', ')})`,
    update: `UPDATE OR IGNORE ${table} SET ${names.map((name) => `${name} = ?`).join(', ')} WHERE ${id} = ${key}`,
    delete: `DELETE FROM ${table} WHERE ${id} = ${key}`,
  }[action];
  db.prepare(sql).run(...(action === 'delete' ? [] : values));
}

it('tells every change of any table as it is', { retry: 0, timeout: 60_000 }, async () => {
  await fc.assert(
    fc.asyncProperty(shopWithRows, laterChanges, async (rows, changes) => {
      const { db } = openTestDatabase();
      db.pragma('foreign_keys = OFF');
      for (const row of rows) carryOut(db, row);
      const shop = await openShop(db);
      for (const change of changes) {
        carryOut(db, change);
        await shop.service.broadcast();
        await shop.expectAllUpToDate();
      }
      expect(shop.pageOf(shop.till).loads).toBe(0);
      db.close();
    }),
    { numRuns: 12 },
  );
});
