import type { Benchmark, Comparison } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { rawRead } from './program/rawRead';
import { openTill, search, sell, wholeHistory } from './program/screens';
import { withSales } from './shops/trade';

/** Sells as soon as the till lets it, and again when the history has come. Tells of each step, as it takes a while. */
async function openAndSell({ start, size, databaseFile }: InstalledShop): Promise<Comparison> {
  const read = await rawRead(databaseFile);
  const shop = await start();
  const sinceStart = () => Math.round(performance.now() - shop.startedAt);

  const till = await openTill(shop);
  console.log(`  the till is open after ${sinceStart()} ms`);
  console.log(`  its first sale is saved in ${Math.round((await sell(till, 1)).time)} ms`);
  await wholeHistory(shop.office);
  const whole = sinceStart();
  console.log(`  the history is there after ${whole} ms`);
  for (const sale of [1, size.sales + 1]) await search(shop.office, `INV-${sale}`);
  await till.bringToFront();
  console.log(`  the next sale is saved in ${Math.round((await sell(till, 1)).time)} ms`);

  const { peakMemory, longestFreeze } = await shop.stop();
  console.log(`  the host took ${Math.round(peakMemory)} MB, and froze for at most ${Math.round(longestFreeze)} ms`);
  return { figure: whole, against: read, unit: 'ms' };
}

export const benchmarks: Benchmark[] = [
  {
    name: 'million: a shop of 1,000,000 sales opens and sells; start to its whole history, to a raw read',
    // It is asked to work, not to be quick: a step that fails is what makes this red.
    limit: Infinity,
    onRequest: true,
    measure: () => withShops({ shop: withSales(1_000_000) }, ({ shop }) => openAndSell(shop)),
  },
];
