/*
 * Checks that the quick way of filling a shop leaves the same database as real writes, and that
 * the trade it stores is varied enough to be of use. The first test runs one trade down both ways,
 * `fillShop` and `applyWrite`, and compares rows and schema. The second looks only at what
 * `fillShop` has stored.
 */
import type { Database } from 'better-sqlite3';
import { afterEach, expect, test, vi } from 'vitest';
import { openTestDatabase } from '#main/db/testDatabase';
import { BOOK_COLUMNS } from '#shared/erp/read/columns';
import { applyWrite } from '#shared/erp/write/applyWrite';
import { fillShop } from './fillShop';
import { tradeOf, type ShopSize } from './trade';

const SIZE: ShopSize = { sales: 500, items: 30, parties: 12 };
const TODAY = new Date(2026, 2, 10);
/** Columns that hold the time of the run, and so differ. */
const TIME_OF_RUN = /^(created_?at|updated_?at|last_updated)$/i;

afterEach(() => void vi.useRealTimers());

/**
 * Columns such as `created_at` are dropped, but `timestamp` stays and must agree. Row order counts
 * too.
 */
const rowsOf = (db: Database, table: string) =>
  db
    .prepare<[], object>(`SELECT * FROM ${table}`)
    .all()
    .map((row) => Object.fromEntries(Object.entries(row).filter(([column]) => !TIME_OF_RUN.test(column))));

test('a filled shop has the rows and indexes that real writes leave', async () => {
  const filled = openTestDatabase().db;
  await fillShop(filled, tradeOf(SIZE, TODAY));

  const { db: written, exec } = openTestDatabase();
  // Only the date is faked, so real timers still run while a write is awaited.
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const { at, op } of tradeOf(SIZE, TODAY)) {
    // Real writes take their time from the clock, whereas `fillShop` is handed `at` with each
    // deed.
    vi.setSystemTime(at);
    await applyWrite(exec, op);
  }

  for (const table of Object.keys(BOOK_COLUMNS)) expect(rowsOf(filled, table), table).toEqual(rowsOf(written, table));
  const schemaOf = (db: Database) => db.prepare('SELECT sql FROM sqlite_master ORDER BY name').pluck().all();
  // `fillShop` drops some indexes and builds them again, so one left out would show here.
  expect(schemaOf(filled)).toEqual(schemaOf(written));
});

test('even the smallest shop has done every kind of business, over years and up to today', async () => {
  const { db } = openTestDatabase();
  await fillShop(db, tradeOf(SIZE, TODAY));
  const all = (sql: string) => db.prepare(sql).raw().all().flat();

  expect(all('SELECT DISTINCT sale_status FROM sales ORDER BY 1')).toEqual(['completed', 'returned']);
  expect(all('SELECT DISTINCT paymentmethod FROM sales ORDER BY 1')).toEqual(['bank', 'cash', 'credit']);
  expect(all('SELECT DISTINCT status FROM purchases ORDER BY 1')).toEqual(['received', 'returned']);
  expect(all('SELECT DISTINCT type FROM deposits ORDER BY 1')).toEqual([0, 1]);
  // UNION ALL keeps both counts even when they are equal, so a zero from either table is seen.
  expect(all('SELECT count(*) FROM expenses UNION ALL SELECT count(*) FROM quotes')).not.toContain(0);
  // The joins lose a product without a unit or category, so all 30 must have both.
  expect(
    all('SELECT count(*) FROM products JOIN units u ON u.id = unit JOIN categories c ON c.id = category_id'),
  ).toEqual([SIZE.items]);
  expect(all('SELECT substr(min(date), 1, 4), max(date) FROM sales')).toEqual(['2022', '2026-03-10']);
});
