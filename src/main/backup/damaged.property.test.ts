/*
 * Damages shops and archives at random and checks that the owner still gets the books back. One
 * model shop is built once, with a manual backup outside its folder, and inCopy gives each run a
 * copy to break, so the model must stay as beforeAll left it. Runs put the computer they start in
 * the shared shop variable, through which restoreOwn restarts it and inCopy stops it.
 */
import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import fc from 'fast-check';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fillShop } from '../../../tests/shops/fillShop';
import { tradeOf } from '../../../tests/shops/trade';
import { explain } from '../failures';
import { CONFIG_FILES } from './format';
import { startAfresh } from './startAfresh';
import { packArchive } from './testArchive';
import { startComputer, type Computer } from './testComputer';

vi.mock('./workerThread', () => import('./testWorkerThread'));

const RUNS = Number(process.env.RESTORE_RUNS ?? 12);
const SALES = 'SELECT id, reference_no, grand_total FROM sales ORDER BY id';
const FAULT = 'Something went wrong inside TAVO';

let root: string;
/** A closed shop with one backup of its sales, and one more sale since. */
let model: string;
let sales: unknown[];
/** Where in the file each table begins. */
let pageOf: Map<string, number>;
/**
 * Numbers the folders across all tests, so that no run, nor a repeat by which fast-check shrinks a
 * failure, meets another's files.
 */
let count = 0;
let shop: Computer | undefined;

const salesOf = (computer: Computer) => computer.db().prepare(SALES).raw().all();

beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), 'tavo-damaged-'));
  model = join(root, 'model');
  mkdirSync(model);
  const first = await startComputer(model);
  await fillShop(first.db(), tradeOf({ sales: 300, items: 30, parties: 20 }));
  // The backups lie outside the shop's folder, which is copied for each run.
  await first.settings.setSettings({ vals: { companyName: 'Corner Shop' }, backup: { folder: join(root, 'backups') } });
  sales = salesOf(first);
  await first.backups.createBackup('manual');
  // Deleted only after the backup, so the model and the backup differ: a restore that changed
  // nothing would fail the comparison with sales.
  first.db().exec('DELETE FROM sales WHERE id = 1');
  // SQLite counts pages from 1, so with pages of 4096 bytes a table whose root is page 5 begins at
  // byte 16384.
  const pages = first
    .db()
    .prepare<[], [string, number]>('SELECT name, (rootpage - 1) * page_size FROM sqlite_master, pragma_page_size');
  pageOf = new Map(pages.raw().all());
  first.stop();
});
afterAll(() => rmSync(root, { recursive: true }));

/** A copy of the shop on which one run can do what it wants. */
async function inCopy(run: (folder: string) => Promise<void>): Promise<void> {
  const folder = join(root, `run ${++count}`);
  cpSync(model, folder, { recursive: true });
  try {
    await run(folder);
  } finally {
    // An open database would keep Windows from removing the folder. This is done after a failure
    // too, since shrinking goes on with new runs.
    shop?.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Restores the backup that the shop's own list names, as the owner does on the screen, and starts again. */
async function restoreOwn(folder: string): Promise<void> {
  const own = (await shop!.backups.listBackups()).find(({ kind }) => kind === 'manual');
  await shop!.restore({ id: own?.id ?? '' });
  shop!.stop();
  shop = await startComputer(folder);
  expect(salesOf(shop)).toEqual(sales);
  expect(shop.settings.getSettings().vals.companyName).toBe('Corner Shop');
  await shop.erp.executor.writeTx([{ sql: "INSERT INTO brands (name) VALUES ('New')" }]);
}

/** The first page decides whether the file opens at all; the tables' own pages, what can be read in it. */
const place = fc.oneof(
  fc.record({ byte: fc.nat({ max: 1000 }) }),
  fc.record({ share: fc.double({ min: 0, max: 0.999, noNaN: true }) }),
  fc.record({ table: fc.constantFrom('sales', 'products', 'companies', 'sqlite_sequence', '_migrations', 'app_kv') }),
);

/**
 * A share of 0.5 in a file of 8192 bytes gives 4096. Shares stay below 1, so they fall inside the
 * file, and a table that isn't in the map falls back to the first page.
 */
function offsetOf(where: typeof place extends fc.Arbitrary<infer Place> ? Place : never, size: number): number {
  if ('byte' in where) return where.byte;
  if ('share' in where) return Math.floor(where.share * size);
  return pageOf.get(where.table) ?? 0;
}

/**
 * The bytes repeat over the length: 1, 2 over a length of 5 writes 1, 2, 1, 2, 1. Where two
 * damages overlap, the later one stays.
 */
const damage = fc.record({
  where: place,
  bytes: fc.uint8Array({ minLength: 1, maxLength: 50 }),
  length: fc.integer({ min: 1, max: 20_000 }),
});

test('whatever is damaged in the database, its owner gets back to the backup', { retry: 0, timeout: 300_000 }, () =>
  fc.assert(
    fc.asyncProperty(
      fc.array(damage, { minLength: 1, maxLength: 4 }),
      fc.option(fc.nat(), { freq: 2 }),
      (damages, cutAt) =>
        inCopy(async (folder) => {
          const path = join(folder, 'tavo.db');
          const file = readFileSync(path);
          for (const { where, bytes, length } of damages) {
            const from = offsetOf(where, file.length);
            // Ends with the file at the latest, because fill throws on an end beyond it.
            file.fill(bytes, from, Math.min(from + length, file.length));
          }
          // About half the runs also shorten the file. The remainder is always less than its
          // length: a cutAt of 10000 on 8192 bytes keeps the first 1808.
          writeFileSync(path, cutAt === null ? file : file.subarray(0, cutAt % file.length));
          shop = await startComputer(folder);
          await restoreOwn(folder);
        }),
    ),
    { numRuns: RUNS },
  ),
);

test('whole books stay, and are copied no more each time somebody asks to begin afresh', () =>
  inCopy(async (folder) => {
    const { backups, settings } = (shop = await startComputer(folder));
    const before = await backups.listBackups();
    await expect(startAfresh({ dataFolder: folder, backups, settings })).rejects.toThrow('are whole');
    expect(await backups.listBackups()).toEqual(before);
  }));

test('a damaged shop without a backup begins again, and uses no number twice', () =>
  inCopy(async (folder) => {
    const path = join(folder, 'tavo.db');
    // The first 100 bytes are SQLite's header. Without it the file no longer opens as a database,
    // though the pages behind it are untouched.
    const damaged = readFileSync(path).fill(7, 0, 100);
    writeFileSync(path, damaged);
    const { backups, settings } = (shop = await startComputer(folder));
    await settings.setSettings({ syncCursors: { sales: '2026' } });
    await startAfresh({ dataFolder: folder, backups, settings });
    shop.stop();
    shop = await startComputer(folder);
    expect(salesOf(shop)).toEqual([]);
    expect(shop.settings.getSettings()).toMatchObject({
      vals: { companyName: 'Corner Shop' },
      sync: { series: expect.stringMatching(/^[A-Z]{2}$/) },
    });
    expect(shop.settings.getSettings().syncCursors).toBeUndefined();
    const { lastInsertRowid } = shop.db().prepare("INSERT INTO brands (name) VALUES ('New')").run();
    // The old ids can't be read from the damaged file, so new ones have to begin far above them.
    expect(lastInsertRowid).toBeGreaterThan(1_000_000);
    const [kept] = await shop.backups.listBackups();
    // Equal checksums show that the damaged file was kept byte for byte before the new shop took
    // its place.
    const sha256 = createHash('sha256').update(damaged).digest('hex');
    expect(kept).toMatchObject({ kind: 'pre-restore', dbChecksum: sha256 });
  }));

const SCHEMA_CHANGES = [
  '',
  'CREATE TRIGGER cheap AFTER INSERT ON brands BEGIN UPDATE sales SET grand_total = 1; END',
  'DROP TABLE brands',
  'DROP TABLE app_kv',
  'CREATE VIEW more AS SELECT * FROM sales',
];

const tampering = fc.record({
  config: fc.dictionary(fc.constantFrom(...CONFIG_FILES), fc.oneof(fc.json(), fc.string())),
  settings: fc.dictionary(fc.constantFrom('toggles', 'sync', 'vals', 'checks', 'backup', 'print'), fc.jsonValue()),
  schema: fc.constantFrom(...SCHEMA_CHANGES),
  flipped: fc.option(fc.double({ min: 0, max: 0.999, noNaN: true })),
});

test('whatever an archive brings, the shop goes on or gets back', { retry: 0, timeout: 300_000 }, () =>
  fc.assert(
    fc.asyncProperty(tampering, ({ config, settings, schema, flipped }) =>
      inCopy(async (folder) => {
        const copy = new Database(join(folder, 'tavo.db'));
        copy.exec(schema);
        // The files of config come last, so one that is also called settings.json replaces the one
        // made here.
        const filePath = await packArchive(copy, folder, { 'settings.json': JSON.stringify(settings), ...config });
        copy.close();
        if (flipped !== null) {
          const bytes = readFileSync(filePath);
          const at = Math.floor(flipped * bytes.length);
          // 0x55 turns four of the eight bits, so the byte changes whatever it was: 0x00 becomes
          // 0x55, and 0xff becomes 0xaa.
          bytes[at] = (bytes[at] ?? 0) ^ 0x55;
          writeFileSync(filePath, bytes);
        }
        // Only the archive should carry the changed schema. The shop itself starts with the
        // model's whole database.
        cpSync(join(model, 'tavo.db'), join(folder, 'tavo.db'));

        shop = await startComputer(folder);
        const before = salesOf(shop);
        const refusal = await shop.restore({ filePath }).then(
          () => undefined,
          (error: unknown) => explain(error),
        );
        expect(refusal ?? '').not.toContain(FAULT);
        // A changed schema must be refused. Odd settings or a flipped byte may be refused or let
        // in, as long as the checks below hold.
        if (schema) expect(refusal).toBeDefined();
        shop.stop();
        shop = await startComputer(folder);
        // The archive was packed from the same sales, so this holds whether it was refused or
        // restored.
        expect(salesOf(shop)).toEqual(before);
        // Whatever the start of the program reads.
        const { toggles, appearance, vals, sync } = shop.settings.getSettings();
        expect([typeof toggles, typeof appearance.themeMode, typeof vals.companyName]).toEqual([
          'object',
          'string',
          'string',
        ]);
        expect(sync?.users?.every((user) => typeof user.id === 'string') ?? true).toBe(true);
        await restoreOwn(folder);
        expect(existsSync(join(folder, 'restoring'))).toBe(false);
      }),
    ),
    { numRuns: RUNS },
  ),
);
