import type { Page } from 'puppeteer-core';
import { byTurns, compare, compareBy, median, shared, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { rawRead } from './program/rawRead';
import { openTill, search, sell, wholeHistory } from './program/screens';
import { LARGE_AND_SMALL, LARGE_SALES } from '../tests/shops/sizes';

/** What the owner waits for in the main window, in milliseconds. */
interface Visit {
  rawRead: number;
  /** From the start of the process until the history is whole. */
  history: number;
  /** From the click into the search box to the painted hit. Whatever the search has to prepare is in it. */
  firstSearch: number;
  /** The same for a sale that a till has just made. */
  searchAfterSale: number;
  /** What the main window is sent for such a sale. */
  saleBytes: number;
}

const SALES_PER_VISIT = 3;

async function visit({ start, size, databaseFile }: InstalledShop, round: number): Promise<Visit> {
  const read = await rawRead(databaseFile);
  const shop = await start();
  const { office } = shop;
  await wholeHistory(office);
  const history = performance.now() - shop.startedAt;
  const firstSearch = await search(office, 499);
  // Finds the first and the last sale, to be sure that the whole history was loaded.
  for (const sale of [1, size.sales]) await search(office, sale);

  const till = await openTill(shop);
  const received = await countBytes(office);
  const searches: number[] = [];
  for (let sale = 1; sale <= SALES_PER_VISIT; sale++) {
    await till.bringToFront();
    await sell(till, 1);
    searches.push(await search(office, size.sales + round * SALES_PER_VISIT + sale));
  }
  const saleBytes = received() / SALES_PER_VISIT;
  await shop.stop();
  return { rawRead: read, history, firstSearch, searchAfterSale: median(searches), saleBytes };
}

/** Counts what the host sends to a page from now on. Not for a page that still loads: each frame is copied for this. */
async function countBytes(page: Page): Promise<() => number> {
  let bytes = 0;
  const session = await page.createCDPSession();
  session.on('Network.webSocketFrameReceived', ({ response }) => (bytes += Buffer.byteLength(response.payloadData)));
  await session.send('Network.enable');
  return () => bytes;
}

const visits = shared(() => withShops(LARGE_AND_SMALL, (shops) => byTurns(3, shops, visit)));

export const benchmarks: Benchmark[] = [
  {
    name: `office: start to the whole history of ${LARGE_SALES}, to a raw read`,
    limit: 2.5,
    async measure() {
      const { large } = await visits();
      return compare(
        large.map((one) => one.history),
        large.map((one) => one.rawRead),
      );
    },
  },
  {
    name: `office: the first search, ${LARGE_SALES} to 500`,
    limit: 2,
    measure: async () => compareBy(await visits(), 'firstSearch'),
  },
  {
    name: `office: a search after a sale, ${LARGE_SALES} to 500`,
    limit: 2,
    measure: async () => compareBy(await visits(), 'searchAfterSale'),
  },
  {
    name: `office: bytes sent for a sale, ${LARGE_SALES} to 500`,
    limit: 1.1,
    measure: async () => compareBy(await visits(), 'saleBytes', 'bytes'),
  },
];
