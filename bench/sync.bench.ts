import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import Database from 'better-sqlite3';
import type { Page } from 'puppeteer-core';
import { accountsPath } from '#main/dataFolder';
import type { SyncStatus } from '#shared/sync/status';
import { byTurns, compare, median, shared, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { openTill, sell, wholeHistory } from './program/screens';
import { until } from './program/until';
import { withSales, type ShopSize } from './shops/trade';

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
  if (times.length < 3) throw new Error('The sync was over before three sales were made.');
  return times;
}

function hasSales({ databaseFile }: InstalledShop): boolean {
  const db = new Database(databaseFile, { readonly: true });
  const sale = db.prepare('SELECT 1 FROM sales').get();
  db.close();
  return sale !== undefined;
}

/** When the files were last written that a sync could write: the books, the settings and the local service's store. */
function writtenAt({ databaseFile }: InstalledShop): Promise<number[]> {
  const folder = dirname(databaseFile);
  const files = [databaseFile, accountsPath(folder)].flatMap((file) => [file, `${file}-wal`]);
  return Promise.all([...files, join(folder, 'settings.json')].map(async (file) => (await stat(file)).mtimeMs));
}

/**
 * A shop that has never synced starts, and syncs until nothing is left to send. Then its books are emptied, as by a
 * sign-out, and loaded again from the cloud.
 */
const run = shared(() =>
  withShops(SIZES, async (shops) => {
    const small = (await shops.small.start()).office;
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

    const { kind } = await office.evaluate(() => api!.sync.wipeIfSynced());
    if (kind !== 'wiped') throw new Error(`The books were not emptied: ${kind}.`);
    const pull = syncUntilQuiet(office);
    // Nothing can be sold before the items have come, which they have when the first sale is there.
    await until('the first sales have come', async () => hasSales(shops.large));
    const duringPull = await sellWhileSyncing(office, till);
    await pull;
    return { idle, filesWritten, usual, duringPush, duringPull };
  }),
);

const sales = `${SALES.toLocaleString('en')} sales`;

const saleDuring = (what: string, figure: 'duringPush' | 'duringPull'): Benchmark => ({
  name: `sync: Save to "Sale completed" during a first ${what} of ${sales}, to its usual`,
  limit: 3,
  measure: async () => compare((await run())[figure], (await run()).usual),
});

export const benchmarks: Benchmark[] = [
  {
    name: `sync: an idle cycle, ${sales} to 500`,
    limit: 2,
    measure: async () => compare((await run()).idle.large, (await run()).idle.small),
  },
  { name: 'sync: files that an idle cycle writes', limit: 0, measure: async () => (await run()).filesWritten },
  saleDuring('push', 'duringPush'),
  saleDuring('pull', 'duringPull'),
];
