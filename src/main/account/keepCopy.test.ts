/*
 * Runs `keepShop` on a real shop filled with 500 sales, once in this process and once in a child
 * whose file sizes the shell can limit. Each test has a temporary data folder of its own, so
 * whatever lies in the kept folder comes from that test alone.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fillShop } from '../../../bench/shops/fillShop';
import { tradeOf } from '../../../bench/shops/trade';
import { closeDatabase, databasePath, initDatabase } from '../db/database';
import { keepShop, keptFolder } from './keepCopy';

const CHILD = fileURLToPath(new URL('testKeepCopy.child.ts', import.meta.url));

let folder: string;
let db: Database.Database;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavo-kept-'));
  db = initDatabase(folder, { info: vi.fn(), warn: vi.fn() });
  await fillShop(db, tradeOf({ sales: 500, items: 20, parties: 20 }));
});
afterEach(() => {
  closeDatabase();
  rmSync(folder, { recursive: true });
});

test('keeps a copy that opens by itself and holds every sale', async () => {
  const path = await keepShop(db, folder, '../Amna & Sons');
  // Each run of other characters becomes one hyphen, so `../Amna & Sons` gives `-Amna-Sons` and
  // can't lead out of the kept folder. The exact list also shows that no `.partial` folder is
  // left.
  expect(readdirSync(keptFolder(folder))).toEqual([expect.stringMatching(/^-Amna-Sons-\d{4}-.*Z$/)]);
  const copy = new Database(databasePath(path), { readonly: true });
  for (const table of ['sales', 'sale_items', 'payments']) {
    const rows = `SELECT * FROM ${table} ORDER BY id`;
    expect(copy.prepare(rows).all()).toEqual(db.prepare(rows).all());
  }
  copy.close();
});

test.skipIf(process.platform === 'win32')('fails when the disk takes no more, and leaves no half copy', () => {
  closeDatabase();
  // The limit is set in the shell, and `exec` hands it on to Node. The later run without one shows
  // that the first failed because of the limit, not the setup.
  const keep = (limit: string): string =>
    execFileSync('sh', ['-c', `${limit} exec "$@"`, 'sh', process.execPath, '--import', 'tsx', CHILD, folder], {
      encoding: 'utf8',
    });
  expect(keep('ulimit -f 200;')).toMatch(/^failed .*SqliteError/);
  expect(readdirSync(keptFolder(folder))).toEqual([]);
  expect(keep('')).toMatch(/^kept /);
});
