import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import Database from 'better-sqlite3';
import type { Page } from 'puppeteer-core';
import { startCloud } from '#cloud/server';
import { accountsPath } from '#main/dataFolder';
import type { SyncStatus } from '#shared/sync/status';
import { OWNER, WELCOME_DISMISSED } from '../tests/program';
import { byTurns, compare, median, shared, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { findItem, openTill, sell, wholeHistory } from './program/screens';
import { PATIENCE_MS, until } from './program/until';
import { withSales, type ShopSize } from '../tests/shops/trade';

const SALES = Number(process.env.BENCH_SALES) || 50_000;
const neverSynced = (sales: number): ShopSize => ({ ...withSales(sales), neverSynced: true });
const SIZES = { large: neverSynced(SALES), small: neverSynced(500) };
/** The time between two customers during a first sync. */
const PAUSE_MS = 1000;

/** Asks for a sync as the screens do, and answers the time until the host has answered. A long one is only started. */
const syncNow = (office: Page): Promise<number> =>
  office.evaluate(async () => {
    const { token, cloudBooks } = JSON.parse((await api!.secrets.load())['account.session'] ?? '{}');
    const start = performance.now();
    // The driver gives up calls that take minutes.
    const tooLong = new Promise<null>((done) => setTimeout(done, 60_000, null));
    const status = await Promise.race([api!.sync.start({ token, cloudBooks }), tooLong]);
    const time = performance.now() - start;
    // A failed cycle is an error, because its short time would count as fast.
    if (status && !status.running && status.lastError !== null) throw new Error(`The sync failed: ${status.lastError}`);
    return time;
  });

const statusOf = (office: Page): Promise<SyncStatus> => office.evaluate(() => api!.sync.status());
const isSyncing = async (office: Page): Promise<boolean> => (await statusOf(office)).running;

async function syncUntilQuiet(office: Page): Promise<void> {
  for (let clean = 0; clean < 2;) {
    await syncNow(office);
    const { running, lastError, pendingCount } = await statusOf(office);
    if (!running && lastError !== null) throw new Error(`The sync failed: ${lastError}`);
    clean = running || pendingCount > 0 ? 0 : clean + 1;
  }
}

/** Serves customers from now until the running sync has ended. */
async function sellWhileSyncing(office: Page, till: Page): Promise<number[]> {
  const times: number[] = [];
  for (let sale = 0; await isSyncing(office); sale++) {
    const { time } = await sell(till, 1 + ((sale * 3) % 1500));
    if (await isSyncing(office)) times.push(time);
    await sleep(PAUSE_MS);
  }
  return times;
}

/**
 * Signs the owner out, which empties the books, and in again, which starts to load them. Answers when the sign-in was
 * sent.
 */
async function signOutAndIn(office: Page): Promise<number> {
  office.setDefaultTimeout(PATIENCE_MS);
  await office.locator('button[aria-label="Profile"]').click();
  await office.locator('[role=menuitem] ::-p-text(Sign out)').click();
  await office.locator('::-p-aria([name="Username or Email"][role="textbox"])').fill(OWNER.email);
  await office.locator('::-p-aria([name="Password"][role="textbox"])').fill(OWNER.password);
  // The sign-out has cleared it, and the welcome would cover the screens.
  await office.evaluate((key) => localStorage.setItem(key, '1'), WELCOME_DISMISSED);
  const signedInAt = performance.now();
  await office.keyboard.press('Enter');
  return signedInAt;
}

interface Reload {
  /** From the sign-in until the till knows every item. */
  untilItems: number;
  /** The sales between that and the end of the sync. */
  sales: number[];
}

/**
 * Loads a shop's books from the cloud. A sign-out empties them only where another computer may have the service, so the
 * shop's own one is run by itself for this.
 */
async function reload({ databaseFile, size, start }: InstalledShop): Promise<Reload> {
  const service = await startCloud({ path: accountsPath(dirname(databaseFile)), tellOwner: () => undefined });
  const shop = await start(service.origin);
  const { office } = shop;
  await wholeHistory(office);
  await syncUntilQuiet(office);
  const signedInAt = await signOutAndIn(office);
  const till = await openTill(shop);
  await findItem(till, await until('all items have come', async () => lastOfAllItems(databaseFile, size)));
  const untilItems = performance.now() - signedInAt;
  const sales = await sellWhileSyncing(office, till);
  await syncUntilQuiet(office);
  await shop.stop();
  await service.close();
  return { untilItems, sales };
}

/** The item that the books were given last, once they have all. The service lists them by their last change. */
function lastOfAllItems(databaseFile: string, { items }: ShopSize): string | undefined {
  const db = new Database(databaseFile, { readonly: true });
  const names = db.prepare<[], string>('SELECT name FROM products ORDER BY id').pluck().all();
  db.close();
  return names.length < items ? undefined : names.at(-1);
}

/** When the files were last written that a sync could write: the books, the settings and the local service's store. */
function writtenAt({ databaseFile }: InstalledShop): Promise<number[]> {
  const folder = dirname(databaseFile);
  const files = [databaseFile, accountsPath(folder)].flatMap((file) => [file, `${file}-wal`]);
  return Promise.all([...files, join(folder, 'settings.json')].map(async (file) => (await stat(file)).mtimeMs));
}

/**
 * A shop that has never synced starts, and syncs until nothing is left to send. Then its owner signs out and in again,
 * and its books come back from the cloud.
 */
const run = shared(() =>
  withShops(SIZES, async (shops) => {
    const smallShop = await shops.small.start();
    const small = smallShop.office;
    await wholeHistory(small);
    await syncUntilQuiet(small);

    const shop = await shops.large.start();
    const { office } = shop;
    const till = await openTill(shop);
    const duringPush = await sellWhileSyncing(office, till);
    await syncUntilQuiet(office);

    const idle = await byTurns(15, { large: office, small }, syncNow);
    // The median, because usage events are stored and sent at times of their own.
    const written: number[] = [];
    for (let cycle = 0; cycle < 9; cycle++) {
      const before = await writtenAt(shops.large);
      await syncNow(office);
      written.push((await writtenAt(shops.large)).filter((time, file) => time !== before[file]).length);
    }
    const filesWritten = median(written);

    const usual: number[] = [];
    for (let sale = 0; sale < 15; sale++) {
      usual.push((await sell(till, 1 + sale * 3)).time);
      await sleep(PAUSE_MS);
    }
    await syncUntilQuiet(office);

    await shop.stop();
    await smallShop.stop();
    const reloads = { small: await reload(shops.small), large: await reload(shops.large) };
    return { idle, filesWritten, usual, duringPush, reloads };
  }),
);

const sales = `${SALES.toLocaleString('en')} sales`;

const saleDuring = (what: string, timesOf: (figures: Awaited<ReturnType<typeof run>>) => number[]): Benchmark => ({
  name: `sync: Save to "Sale completed" during a first ${what} of ${sales}, to its usual`,
  limit: 3,
  async measure() {
    const figures = await run();
    const times = timesOf(figures);
    if (times.length < 3) throw new Error(`The ${what} was over before three sales were made.`);
    return compare(times, figures.usual);
  },
});

export const benchmarks: Benchmark[] = [
  {
    name: `sync: an idle cycle, ${sales} to 500`,
    limit: 2,
    measure: async () => compare((await run()).idle.large, (await run()).idle.small),
  },
  { name: 'sync: files that an idle cycle writes', limit: 0, measure: async () => (await run()).filesWritten },
  saleDuring('push', ({ duringPush }) => duringPush),
  saleDuring('pull', ({ reloads }) => reloads.large.sales),
  {
    name: `sync: from a sign-in on empty books to a till that knows all items, ${sales} to 500`,
    limit: 2,
    async measure() {
      const { large, small } = (await run()).reloads;
      return { figure: large.untilItems, against: small.untilItems, unit: 'ms' };
    },
  },
];
