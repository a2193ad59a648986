import Database from 'better-sqlite3';
import initSqlJs from 'sql.js';
import { expect, it, onTestFinished, vi } from 'vitest';
import { createExecutor } from '#main/db/executor';
import { sealedMigrations } from '#main/db/migrate';
import type { ErpExecutor } from '#shared/db/executor';
import { openBusyShop } from '#shared/erp/checks/testWrites';
import { hydrateAll } from '#shared/erp/read/snapshot';
import { applyWrite } from '#shared/erp/write/applyWrite';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { PageDatabase } from './pageDatabase';
import { createPhoneExecutor } from './phoneDatabase';
import { connectionTo } from './testPhone';

it('every kind of write gives the same books on the desktop, in a browser and on a phone', async () => {
  // Numbers are taken from the clock.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { shop, sound } = await openBusyShop();
  const image = shop.db.serialize();
  const [engine, migrations] = [await initSqlJs(), sealedMigrations()];
  const open = (): Database.Database => {
    const db = new Database(image);
    db.pragma('foreign_keys = ON');
    return db;
  };
  const builds: Record<string, () => Promise<ErpExecutor>> = {
    async desktop() {
      const db = open();
      return createExecutor(() => db);
    },
    browser: () =>
      PageDatabase.open(engine, { load: async () => new Uint8Array(image), save: async () => undefined }, migrations),
    phone: async () => createPhoneExecutor(connectionTo(open())),
  };

  for (const [kind, fields] of Object.entries(sound)) {
    const books = [];
    for (const open of Object.values(builds)) {
      const exec = await open();
      await applyWrite(exec, { kind, ...fields } as ErpWriteOp, 7);
      books.push(await hydrateAll(exec));
    }
    const [desktop, browser, phone] = books;
    expect(browser, `${kind} in a browser`).toEqual(desktop);
    expect(phone, `${kind} on a phone`).toEqual(desktop);
  }
});
