/*
 * Runs the host's database module against real files. Each test gets a temporary folder, prepares
 * a shop in it, starts the database, and then looks at the rows, the log or the files that are
 * left. The module keeps one open connection for the whole process, so it has to be closed before
 * another folder is used, and afterEach sees to that. The cases that must be refused stand in a
 * table and share one test body. The last tests write through the executor, on top of the same
 * connection.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { closeDatabase, databasePath, getDb, getLatestMigrationName, initDatabase } from './database';
import { fillTables, openEarlierDatabase } from './testEarlierDatabase';
import { createExecutor } from './executor';
import { checksummedMigrations } from './migrate';

/** The size of the disk in database pages; undefined for a disk that is never full. */
let diskPages: number | undefined;
// The real opening still runs, so the settings under test are the host's own. SQLite keeps
// max_page_count per connection and not in the file, so a change of diskPages reaches only
// connections that are opened later.
vi.mock(import('./connection'), async (importOriginal) => {
  const { openConnection } = await importOriginal();
  return {
    openConnection: (path) => {
      const db = openConnection(path);
      if (diskPages) db.pragma(`max_page_count = ${diskPages}`);
      return db;
    },
  };
});

const MIGRATIONS = checksummedMigrations().map(({ name }) => name);
const LATEST = MIGRATIONS.at(-1);
const log = { info: vi.fn(), warn: vi.fn() };
let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tavo-db-'));
  path = databasePath(folder);
});

// Closing comes before deleting, as Windows does not delete a file that is open. A limit left by a
// failed test is lifted, too.
afterEach(() => {
  closeDatabase();
  diskPages = undefined;
  vi.clearAllMocks();
  rmSync(folder, { recursive: true });
});

/** Starts and stops the host's database once. */
function start(): void {
  initDatabase(folder, log);
  closeDatabase();
}

const earlier = (latest: string) => openEarlierDatabase(path, latest).close();

const copies = () =>
  readdirSync(folder)
    .filter((name) => name.endsWith('.bak'))
    .sort();

test('opens a new shop with the settings that keep its data safe, once for all', () => {
  const db = initDatabase(folder, log);
  expect(
    ['journal_mode', 'synchronous', 'foreign_keys', 'busy_timeout'].map((name) => db.pragma(name, { simple: true })),
  ).toEqual(['wal', 2, 1, 5000]);
  expect(getLatestMigrationName()).toBe(LATEST);
  expect(initDatabase(folder, log)).toBe(db);
  expect(getDb()).toBe(db);
  closeDatabase();
  closeDatabase();
  expect(getDb).toThrow('Database not initialized — call initDatabase() before getDb().');
  // The second start finds nothing pending, so it makes no copy, and closing the last connection
  // removes the files of the write-ahead log.
  start();
  expect(readdirSync(folder)).toEqual([basename(path)]);
});

test('keeps a copy of an earlier database, with all that was stored, before it is updated', () => {
  const old = openEarlierDatabase(path, '0036_bank_go_sync.sqm');
  const rows = fillTables(old);
  // The database stays open, so its last changes are only in the write-ahead log.
  initDatabase(folder, log);
  old.close();
  expect(getLatestMigrationName()).toBe(LATEST);
  expect(copies()).toEqual([
    expect.stringMatching(/^tavo\.db\.pre-migration-0036_bank_go_sync-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z\.bak$/),
  ]);
  const file = join(folder, copies()[0]!);
  // With the 86 published migrations, this one has index 41, so 86 - 1 - 41 = 44 are still to run.
  const pending = MIGRATIONS.length - 1 - MIGRATIONS.indexOf('0036_bank_go_sync.sqm');
  expect(log.info).toHaveBeenCalledWith(`db: ${pending} pending migration(s) — backed up to ${file}`);
  const copy = new Database(file);
  expect(getLatestMigrationName(copy)).toBe('0036_bank_go_sync.sqm');
  for (const [table, stored] of rows) expect(copy.prepare(`SELECT * FROM "${table}"`).all(), table).toEqual(stored);
  copy.close();
});

test('keeps the three copies whose names come last', () => {
  earlier('0036_bank_go_sync.sqm');
  for (const name of ['0002_erp_schema', '0030_deleted_tavo_sync', '0037_update_check_marker'])
    writeFileSync(`${path}.pre-migration-${name}-2026.bak`, '');
  start();
  // Four names compete for three places. 0002 sorts first, so it goes. The name of the real copy
  // is longer than the made-up ones, so part of its time is left after the cut, hence the looser
  // match.
  expect(copies().map((name) => name.slice('tavo.db.pre-migration-'.length, -'-2026.bak'.length))).toEqual([
    '0030_deleted_tavo_sync',
    expect.stringContaining('0036_bank_go_sync'),
    '0037_update_check_marker',
  ]);
});

test('starts with a database that a newer release has updated', () => {
  initDatabase(folder, log).exec(
    "INSERT INTO _migrations (name, checksum, duration_ms) VALUES ('0040_new.sqm', '', 1)",
  );
  closeDatabase();
  initDatabase(folder, log);
  // This name sorts before the last of the known migrations, so the answer goes by the order in
  // which they ran and not by the name.
  expect(getLatestMigrationName()).toBe('0040_new.sqm');
});

test('goes on without a copy when none can be made', () => {
  earlier('0036_bank_go_sync.sqm');
  // A folder with the name of the partial copy makes copying fail.
  mkdirSync(`${path}.copy.partial`);
  initDatabase(folder, log);
  expect(getLatestMigrationName()).toBe(LATEST);
  expect(log.warn).toHaveBeenCalledWith(
    { err: expect.any(Error) as Error },
    'db: pre-migration backup failed — continuing with migrations',
  );
  expect(copies()).toEqual([]);
});

interface Refusal {
  what: string;
  prepare: () => void;
  sentence: string;
}

const REFUSALS: Refusal[] = [
  {
    what: 'a file that is no database',
    prepare: () => writeFileSync(path, 'The recipe of the day. '.repeat(500)),
    sentence: 'is not a database. Move it to another folder and start again; then restore the newest backup.',
  },
  {
    what: 'a database cut short',
    prepare: () => {
      earlier('0036_bank_go_sync.sqm');
      // SQLite's header, the first 100 bytes, survives the cut. The file still counts as a
      // database, but pages are missing.
      writeFileSync(path, readFileSync(path).subarray(0, 20_000));
    },
    sentence: 'is damaged. Move it to another folder and start again; then restore the newest backup.',
  },
  {
    what: 'a migration that was changed after the shop had it',
    prepare: () => {
      const db = openEarlierDatabase(path, '0036_bank_go_sync.sqm');
      // Without its first row, '0001_init.sqm' is pending as well. The changed checksum therefore
      // has to be found before a copy is made or a migration runs, or the folder would not stay as
      // it was.
      db.exec(
        "UPDATE _migrations SET checksum = 'other' WHERE name = '0036_bank_go_sync.sqm'; DELETE FROM _migrations WHERE name < '0002'",
      );
      db.close();
    },
    sentence:
      'Migration "0036_bank_go_sync.sqm" was modified after it was already applied to this database (checksum mismatch). Never edit an applied migration — add a new one instead.',
  },
  {
    what: 'a folder that may only be read',
    prepare: () => {
      earlier('0036_bank_go_sync.sqm');
      chmodSync(path, 0o444);
      chmodSync(folder, 0o555);
      // Root may write anywhere, so the test goes on as a user without rights.
      if (process.getuid?.() === 0) process.seteuid?.(65534);
    },
    sentence: "The shop's database can't be opened for writing. Check the permissions of the folder",
  },
];

for (const { what, prepare, sentence } of REFUSALS) {
  test.skipIf(process.platform === 'win32')(`refuses ${what} in a sentence, and leaves the folder as it was`, () => {
    prepare();
    const before = readFileSync(path);
    try {
      expect(() => initDatabase(folder, log)).toThrow(sentence);
      // A refusal that comes after the opening leaves the connection open. Closing it removes the
      // files of its write-ahead log, which the list below would show.
      closeDatabase();
    } finally {
      // The rights of root come back first, as the other user may not change the mode of a folder
      // that it doesn't own. afterEach needs that mode to empty the folder.
      if (process.getuid?.() === 0) process.seteuid?.(0);
      chmodSync(folder, 0o755);
    }
    expect(readdirSync(folder)).toEqual([basename(path)]);
    expect(readFileSync(path).equals(before)).toBe(true);
  });
}

test('a full disk stops the start, and once there is space the update goes on', () => {
  const old = openEarlierDatabase(path, '0001_init.sqm');
  old.exec("INSERT INTO app_kv (key, value) VALUES ('a', '1')");
  old.close();
  const before = readFileSync(path);
  diskPages = 100;
  expect(() => initDatabase(folder, log)).toThrow("The disk is full, so the shop's database can't be opened.");
  // The next start would otherwise reuse this connection, which keeps its limit of 100 pages
  // whatever diskPages says.
  closeDatabase();
  expect(readFileSync(path).equals(before)).toBe(true);
  diskPages = undefined;
  expect(initDatabase(folder, log).prepare('SELECT value FROM app_kv').pluck().get()).toBe('1');
  expect(getLatestMigrationName()).toBe(LATEST);
});

test('a write happens whole or not at all, also after the database was closed for a restore', async () => {
  const exec = createExecutor(getDb);
  const add = { sql: 'INSERT INTO categories (code, name, slug) VALUES (?, ?, ?)', params: ['a', 'Rice', undefined] };
  const stored = () => exec.query('SELECT name, slug FROM categories');
  initDatabase(folder, log);
  // The first statement is valid on its own, so its row would show up if the two were not one
  // transaction. The second fails for its missing name.
  await expect(exec.writeTx([add, { ...add, params: ['b', null, null] }])).rejects.toThrow('NOT NULL');
  expect(await stored()).toEqual([]);
  closeDatabase();
  initDatabase(folder, log);
  // The executor asks for the connection on each call and keeps prepared statements per
  // connection, so those of the closed database are not used again. The undefined slug is bound as
  // null.
  await exec.writeTx([add]);
  expect(await stored()).toEqual([{ name: 'Rice', slug: null }]);
});

test.skipIf(process.platform === 'win32')('nothing counts as saved once the data folder is gone', async () => {
  const exec = createExecutor(getDb);
  initDatabase(folder, log);
  // The open file stays writable under its new path, so SQLite itself would report no error. The
  // look at the path before the transaction is what stops the write.
  renameSync(folder, `${folder}-moved`);
  const add = { sql: "INSERT INTO categories (code, name) VALUES ('a', 'Rice')" };
  await expect(exec.writeTx([add])).rejects.toThrow("isn't there any more, so nothing was saved");
  renameSync(`${folder}-moved`, folder);
  await exec.writeTx([add]);
  expect(await exec.query('SELECT name FROM categories')).toEqual([{ name: 'Rice' }]);
});
