/*
 * Exercises `PageDatabase`, mostly together with the image store on an IndexedDB in memory. A test
 * writes through one database, then often calls `open` again: that reads the stored image into a
 * second, independent database, which shows what would survive a reload. Failures are provoked by
 * spies on `put` and `export` or by faulty SQL, and after a refused write memory and storage must
 * still hold the same brands. The last test does this with random, overlapping writes.
 */
import { IDBFactory, IDBObjectStore } from 'fake-indexeddb';
import 'fake-indexeddb/auto';
import fc from 'fast-check';
import initSqlJs from 'sql.js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { checksummedMigrations } from '#main/db/migrate';
import { completed, openStore } from '../indexedDb';
import { openImageStore } from './imageStore';
import { PageDatabase } from './pageDatabase';

const engine = await initSqlJs();
const migrations = checksummedMigrations();

// Empties the storage, so the first `open` of a test finds no image and runs the migrations.
beforeEach(() => void (globalThis.indexedDB = new IDBFactory()));
afterEach(() => void vi.restoreAllMocks());

/** Opens the stored database, as a reloaded page does. */
const open = () => PageDatabase.open(engine, openImageStore(), migrations);
const brand = (name: string) => ({ sql: 'INSERT INTO brands (name) VALUES (?)', params: [name] });
async function brandsIn(database: PageDatabase): Promise<string[]> {
  return (await database.query<{ name: string }>('SELECT name FROM brands ORDER BY id')).map(({ name }) => name);
}

/** Makes the browser refuse one piece of the next image, as it does when the disk is full. */
function refuseOnce(piece = 0): void {
  const { put } = IDBObjectStore.prototype;
  let calls = 0;
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...args) {
    // The count starts at 0 and covers the head too, which is put after the pieces. Throwing here
    // makes the store abort its transaction, so the pieces already put are dropped.
    if (calls++ === piece) throw new DOMException('', 'QuotaExceededError');
    return put.apply(this, args);
  });
}

it('stores a new database once, and nothing more until something is written', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  const first = await open();
  expect(await first.query('SELECT name FROM _migrations ORDER BY id')).toEqual(
    migrations.map(({ name }) => ({ name })),
  );
  const stored = put.mock.calls.length;
  // Nothing is pending and an image is stored, so `open` has no reason to save.
  const second = await open();
  expect(put.mock.calls.length).toBe(stored);
  expect(await second.query('PRAGMA foreign_keys')).toEqual([{ foreign_keys: 1 }]);
});

it('a write stores only the pieces that it changed', async () => {
  const database = await open();
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  await database.writeTx([brand('Lux')]);
  // One of these is the head, so at most six pieces of 32 KiB may have been written.
  expect(put.mock.calls.length).toBeLessThan(8);
  expect(await brandsIn(await open())).toEqual(['Lux']);

  put.mockClear();
  expect(await database.inOneCommit((exec) => exec.query('SELECT name FROM brands'))).toEqual([{ name: 'Lux' }]);
  expect(put).not.toHaveBeenCalled();
});

it('stores nothing of what was deleted once it is compacted', async () => {
  let image = Buffer.alloc(0);
  const store = { load: async () => null, save: async (saved: Uint8Array) => void (image = Buffer.from(saved)) };
  const database = await PageDatabase.open(engine, store, migrations);
  await database.writeTx([brand('Lifebuoy'), { sql: 'DELETE FROM brands' }]);
  // SQLite only marks a deleted row's space as free; its bytes can stay in the file until `VACUUM`
  // rewrites it.
  expect(image.includes('Lifebuoy')).toBe(true);
  await database.compact();
  expect(image.includes('Lifebuoy')).toBe(false);
});

it('a failed migration leaves what is stored as it was, and runs again at the next opening', async () => {
  await open();
  const next = { name: '9999_next.sqm', checksum: '1', sql: 'CREATE TABLE next (a); INSERT INTO nowhere VALUES (1);' };
  await expect(PageDatabase.open(engine, openImageStore(), [...migrations, next])).rejects.toThrow('nowhere');
  // The table's name stays the same: had the failed run been stored, creating it again would fail.
  const mended = { ...next, sql: 'CREATE TABLE next (a);' };
  const database = await PageDatabase.open(engine, openImageStore(), [...migrations, mended]);
  expect(await database.query('SELECT * FROM next')).toEqual([]);
});

it.each([
  ['stored', () => refuseOnce()],
  [
    'copied for want of memory',
    () =>
      vi.spyOn(engine.Database.prototype, 'export').mockImplementationOnce(() => {
        // The export fails before the store is reached, while the other case fails inside it. Both
        // lead to the reopening of the last stored image.
        throw new RangeError('Array buffer allocation failed');
      }),
  ],
])('takes a write back that could not be %s, and goes on', async (_what, refuse) => {
  const database = await open();
  await database.writeTx([brand('Lux')]);
  refuse();
  await expect(database.writeTx([brand('Dove')])).rejects.toThrow('nothing was saved');
  expect(await brandsIn(database)).toEqual(['Lux']);
  await database.writeTx([brand('Lifebuoy')]);
  for (const page of [database, await open()]) expect(await brandsIn(page)).toEqual(['Lux', 'Lifebuoy']);
});

it('stores everything anew after the user has cleared the site', async () => {
  const database = await open();
  const stores = (await openStore('tavo.database')).transaction(['pieces', 'head'], 'readwrite');
  // Without a head the store can't match its last save, so it puts all pieces again instead of the
  // few that changed.
  for (const name of ['pieces', 'head']) stores.objectStore(name).clear();
  await completed(stores);
  await database.writeTx([brand('Lux')]);
  expect(await brandsIn(await open())).toEqual(['Lux']);
});

it(
  'holds every write that was reported as saved, and no other, whatever the browser refuses',
  { retry: 0 },
  async () => {
    const deed = fc.record({ refused: fc.option(fc.nat(4)), isWrong: fc.boolean(), joined: fc.boolean() });
    const database = await open();
    // The database and this list live on through the runs, so each run builds on the brands of the
    // earlier ones.
    const saved: string[] = [];
    let serial = 0;
    await fc.assert(
      fc.asyncProperty(fc.array(deed, { maxLength: 8 }), async (deeds) => {
        // The writes start together, without waiting for each other.
        const writes = deeds.map(async ({ refused, isWrong, joined }) => {
          const name = `Brand ${++serial}`;
          const statements = [brand(name), ...(isWrong ? [{ sql: 'INSERT INTO nowhere VALUES (1)' }] : [])];
          // The writes overlap, so the refusal may hit another write than this one. Only how each
          // write ends decides what belongs in `saved`.
          if (refused !== null) refuseOnce(refused);
          const write = joined
            ? database.inOneCommit((exec) => exec.writeTx(statements))
            : database.writeTx(statements);
          await write.then(
            () => saved.push(name),
            () => undefined,
          );
        });
        await Promise.all(writes);
        vi.restoreAllMocks();
        expect(await brandsIn(database)).toEqual(saved);
        expect(await brandsIn(await open())).toEqual(saved);
      }),
      { numRuns: 12 },
    );
  },
);
