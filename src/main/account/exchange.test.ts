import { existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { moveIntoPlace } from '#platform/files';
import type { Secrets } from '#platform/secrets';
import type { DeviceOwner } from '#shared/permissions/signedIn';
import { closeDatabase, getDb, initDatabase } from '../db/database';
import { MOST_ROWS } from '../backup/replaceShop';
import { assertOwnSchema } from '../db/ownSchema';
import {
  HalfMoved,
  exchangeShops,
  findFolderOf,
  finishExchange,
  followStaff,
  makeFolderFor,
  moveShops,
} from './exchange';
import { keptFolder, noteShop, readShop } from '../shopHere';

/** What happens to the move after the last one that works. */
type Trouble = 'fails' | 'fails, as all do from then on' | 'never ends';
const files = vi.hoisted(() => ({ movesLeft: Infinity, trouble: 'fails' as Trouble, stuck: () => undefined as void }));
vi.mock('#platform/files', async (original) => {
  const real = await original<typeof import('#platform/files')>();
  const move: typeof moveIntoPlace = async (from, to) => {
    const left = files.movesLeft--;
    if (left > 0 || (left < 0 && files.trouble === 'fails')) return real.moveIntoPlace(from, to);
    if (files.trouble !== 'never ends') throw new Error('no');
    files.stuck();
    return new Promise<never>(() => undefined);
  };
  return { ...real, moveIntoPlace: move };
});

const AMNA = { username: 'amna', account: '1' };
const BILAL = { username: 'bilal', account: '2' };
const log = { info: vi.fn(), warn: vi.fn() };

let folder: string;
let values: Map<string, string>;
const secrets: Secrets = {
  get: async (name) => values.get(name),
  set: async (name, value) => void values.set(name, value),
  delete: async (name) => void values.delete(name),
  edit: async (change) => change(values),
  all: async () => values,
};

const OWN = {
  'settings.json': '{"vals":{"companyName":"Corner Shop"}}',
  'gmail-account.json': '{}',
  'drafts.json': '[]',
  'printers.json': '[]',
  'shortcuts.json': '{}',
  'missing-receipts.json': '[]',
  'backup-manifest.json': '[]',
  'backups/one.tavobackup': 'archive',
  'images/logo.png': 'picture',
};
const KEY = 'taxIntegration.fbr.productionApiKey';

beforeEach(async () => {
  Object.assign(files, { movesLeft: Infinity, trouble: 'fails' });
  folder = mkdtempSync(join(tmpdir(), 'tavo-exchange-'));
  values = new Map([
    [KEY, "amna's"],
    ['account.session', 'who is in'],
    ['host.signedIn', 'who is in'],
  ]);
  for (const name of ['backups', 'images']) mkdirSync(join(folder, name));
  for (const [name, content] of Object.entries(OWN)) writeFileSync(join(folder, name), content);
  writeFileSync(join(folder, 'device.json'), 'the computer');
  await noteShop(folder, AMNA);
  initDatabase(folder, log).exec("INSERT INTO brands (name) VALUES ('Lux'), ('Dove')");
});
afterEach(() => {
  closeDatabase();
  rmSync(folder, { recursive: true });
});

const isStaffedThere = vi.fn(async () => false);
const prepare = async (newcomer: DeviceOwner, isOwnerKnown = true): Promise<string> =>
  (await findFolderOf({ ...newcomer, isOwnerKnown }, folder, getDb, isStaffedThere)) ??
  makeFolderFor(newcomer, folder, getDb);

async function letIn(newcomer: DeviceOwner, isOwnerKnown = true): Promise<void> {
  const coming = await prepare(newcomer, isOwnerKnown);
  closeDatabase();
  await exchangeShops(folder, coming, secrets);
  initDatabase(folder, log);
}

const brands = (): unknown[] =>
  getDb().prepare("SELECT name FROM brands WHERE name IN ('Lux', 'Dove') ORDER BY id").pluck().all();
const there = (): Record<string, string | null> =>
  Object.fromEntries(
    Object.keys(OWN).map((name) => {
      const path = join(folder, name);
      return [name, existsSync(path) ? readFileSync(path, 'utf8') : null];
    }),
  );
const nothing = Object.fromEntries(Object.keys(OWN).map((name) => [name, null]));
async function expectAmna(): Promise<void> {
  expect([await readShop(folder), there(), brands(), values.get(KEY)]).toEqual([
    expect.objectContaining(AMNA),
    OWN,
    ['Lux', 'Dove'],
    "amna's",
  ]);
}
async function expectBilal(): Promise<void> {
  expect([await readShop(folder), there(), brands(), values.get(KEY)]).toEqual([
    expect.objectContaining(BILAL),
    nothing,
    [],
    undefined,
  ]);
}

test('whatever numbers the shop before had, backups of the next one can be restored', async () => {
  getDb().prepare("UPDATE sqlite_sequence SET seq = ? WHERE name = 'brands'").run(MOST_ROWS);
  await letIn(BILAL);
  getDb().exec("INSERT INTO brands (name) VALUES ('Lux')");
  expect(() => assertOwnSchema(getDb())).not.toThrow();
});

test('another shop finds nothing of the one before, which comes back whole', async () => {
  await letIn(BILAL);
  await expectBilal();
  const { seq } = getDb().prepare("SELECT seq FROM sqlite_sequence WHERE name = 'brands'").get() as { seq: number };
  expect(seq).toBeGreaterThanOrEqual(2);
  values.set(KEY, "bilal's");
  // One of her staff is of her shop too.
  await letIn({ username: 'ali', account: '1' }, false);
  await expectAmna();
  expect(readFileSync(join(folder, 'device.json'), 'utf8')).toBe('the computer');
  expect([...values]).toEqual(expect.arrayContaining([['account.session', 'who is in']]));
  await letIn(BILAL);
  expect(values.get(KEY)).toBe("bilal's");
  expect(readdirSync(keptFolder(folder))).toHaveLength(1);
});

test("one of the staff of an unknown owner begins no shop beside that owner's data", async () => {
  const staff = { username: 'ali', account: '9', email: null, cloudBooks: 'elsewhere' };
  await expect(prepare(staff, false)).rejects.toThrow("Let the shop's owner sign in here first");
  expect(existsSync(keptFolder(folder))).toBe(false);
});

test('a shop with staff lets no new one in beside it, whose owner they could be', async () => {
  await letIn(BILAL);
  await letIn(AMNA);
  getDb().exec("INSERT INTO shared_users (local_id, name) VALUES ('u_7', 'Chand')");
  await expect(letIn({ username: 'chand', account: '3' })).rejects.toThrow('have the owner remove the staff first');
  await letIn(BILAL);
  await expectBilal();
});

test('a shop has staff until a sync finds none, whatever becomes of its books', async () => {
  const { lastInsertRowid } = getDb()
    .prepare("INSERT INTO shared_users (local_id, name) VALUES ('u_7', 'Chand')")
    .run();
  await followStaff(folder, getDb(), false);
  getDb().prepare('DELETE FROM shared_users WHERE id = ?').run(lastInsertRowid);
  await noteShop(folder, { ...AMNA, email: 'amna@shop.pk' });
  await followStaff(folder, getDb(), false);
  await expect(letIn(BILAL)).rejects.toThrow('This shop has staff');
  await followStaff(folder, getDb(), true);
  // Somebody was hired on another till since.
  isStaffedThere.mockResolvedValueOnce(true);
  await expect(letIn(BILAL)).rejects.toThrow('This shop has staff');
  await letIn(BILAL);
});

test('a file that cannot be moved leaves the shop as it was', async () => {
  for (let moves = 0; moves < 10; moves++) {
    files.movesLeft = Infinity;
    const coming = await prepare(BILAL);
    closeDatabase();
    files.movesLeft = moves;
    await expect(exchangeShops(folder, coming, secrets)).rejects.toThrow('no');
    initDatabase(folder, log);
    await expectAmna();
  }
});

test('an exchange that was cut short at any point is completed by the next start', async () => {
  for (let moves = 0; moves < 10; moves++) {
    const coming = await prepare(BILAL);
    closeDatabase();
    await new Promise<void>((stuck) => {
      Object.assign(files, { movesLeft: moves, trouble: 'never ends', stuck });
      void exchangeShops(folder, coming, secrets);
    });
    files.movesLeft = Infinity;
    await moveShops(folder);
    await finishExchange(folder, secrets);
    initDatabase(folder, log);
    await expectBilal();
    await letIn(AMNA);
    await expectAmna();
  }
});

test('a disk that takes no more moves at all stops the program, and the next start goes on', async () => {
  const coming = await prepare(BILAL);
  closeDatabase();
  Object.assign(files, { movesLeft: 4, trouble: 'fails, as all do from then on' });
  await expect(exchangeShops(folder, coming, secrets)).rejects.toThrow(HalfMoved);
  files.movesLeft = Infinity;
  await moveShops(folder);
  await finishExchange(folder, secrets);
  initDatabase(folder, log);
  await expectBilal();
});
