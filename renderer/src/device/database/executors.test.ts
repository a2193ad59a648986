/*
 * Runs the same work against the database of each build and compares what comes out. `buildsOf`
 * turns one serialized image into three openers, and each call of an opener gives an executor over
 * a fresh copy, so no write is seen by another build or a later case. The first test applies each
 * kind of sound write and compares the books read back, with the desktop's as the measure. The
 * second provokes refusals and checks the sentences that `DATABASE_FAILURES` gives for them.
 */
import Database from 'better-sqlite3';
import initSqlJs from 'sql.js';
import { expect, it, onTestFinished, vi } from 'vitest';
import { explainWith } from '#basics/errors';
import { createExecutor } from '#main/db/executor';
import { checksummedMigrations } from '#main/db/migrate';
import { openTestDatabase } from '#main/db/testDatabase';
import type { ErpExecutor } from '#shared/db/executor';
import { DATABASE_FAILURES } from '#shared/db/failures';
import { openBusyShop } from '#shared/erp/checks/testWrites';
import { hydrateAll } from '#shared/erp/read/testSnapshot';
import { applyWrite } from '#shared/erp/write/applyWrite';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { PageDatabase } from './pageDatabase';
import { createPhoneExecutor, openConnection } from './phoneDatabase';
import { createTestPhone } from './testPhone';

const [engine, migrations] = [await initSqlJs(), checksummedMigrations()];

/** Opens copies of one database, as each build has it. */
function buildsOf(image: Buffer): Record<string, () => Promise<ErpExecutor>> {
  const open = (): Database.Database => {
    const db = new Database(image);
    // SQLite keeps this setting per connection, not in the image, so each copy has to turn it on.
    db.pragma('foreign_keys = ON');
    return db;
  };
  return {
    async desktop() {
      const db = open();
      return createExecutor(() => db);
    },
    browser: () =>
      PageDatabase.open(engine, { load: async () => new Uint8Array(image), save: async () => undefined }, migrations),
    phone: async () => createPhoneExecutor(await openConnection(createTestPhone(open).plugin)),
  };
}

it('every kind of write gives the same books on the desktop, in a browser and on a phone', async () => {
  // Some numbers of new records are made from the current time.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { shop, sound } = await openBusyShop();
  const builds = buildsOf(shop.db.serialize());
  for (const [kind, fields] of Object.entries(sound)) {
    const books = [];
    for (const open of Object.values(builds)) {
      const exec = await open();
      await applyWrite(exec, { kind, ...fields } as ErpWriteOp, 7);
      books.push(await hydrateAll(exec));
    }
    // The order is that of the keys in `buildsOf`.
    const [desktop, browser, phone] = books;
    expect(browser, `${kind} in a browser`).toEqual(desktop);
    expect(phone, `${kind} on a phone`).toEqual(desktop);
  }
});

it.each(Object.entries(buildsOf(openTestDatabase().db.serialize())))(
  'the %s build says in a sentence why its database refused',
  async (_build, open) => {
    const exec = await open();
    const refusal = (work: Promise<unknown>) =>
      work.then(
        () => 'none',
        (error: unknown) => explainWith(DATABASE_FAILURES, error, 'a fault of the program'),
      );
    const add = (name: string) => exec.writeTx([{ sql: `INSERT INTO brands (name) VALUES (${name})` }]);
    // `add` supplies the outer brackets, so this becomes `VALUES ('Lux'), ('LUX')`: two names that
    // differ only in case, which the table refuses.
    expect(await refusal(add("'Lux'), ('LUX'"))).toMatch('clashes with something');
    expect(await refusal(exec.query('SELECT * FROM nowhere'))).toBe('a fault of the program');
    // SQLite doesn't go below the pages that the database already has, so the limit becomes the
    // present size. The million zero bytes give two million hex digits, which need new pages.
    await exec.query('PRAGMA max_page_count = 1');
    expect(await refusal(add('hex(zeroblob(1000000))'))).toMatch('The disk is full');
  },
);
