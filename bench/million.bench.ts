import { compare, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { openTill, scanItem, search, sell, wholeHistory } from './program/screens';
import { withSales } from '../tests/shops/trade';

/**
 * Sells as soon as the till lets it, and again when the history has come. Tells of each step, as it takes a while, and
 * answers the time to the first scanned row.
 */
async function openAndSell({ start, size }: InstalledShop): Promise<number> {
  const tell = (text: string) => console.log(`  ${size.sales.toLocaleString('en')} sales: ${text}`);
  const shop = await start();
  const sinceStart = () => Math.round(performance.now() - shop.startedAt);

  const till = await openTill(shop);
  await scanItem(till, 1);
  const firstRow = sinceStart();
  tell(`the first sale is saved in ${Math.round((await sell(till, 2)).time)} ms`);
  await wholeHistory(shop.office);
  tell(`the history is there ${sinceStart()} ms after the start`);
  for (const sale of [1, size.sales + 1]) await search(shop.office, sale);
  await till.bringToFront();
  tell(`the next sale is saved in ${Math.round((await sell(till, 1)).time)} ms`);

  const { peakMemory, longestFreeze } = await shop.stop();
  tell(`the host took ${Math.round(peakMemory)} MB, and froze for at most ${Math.round(longestFreeze)} ms`);
  return firstRow;
}

export const benchmarks: Benchmark[] = [
  {
    name: 'million: opens, sells and gets its history; start to the first scanned row, 1,000,000 sales to 500',
    limit: 2,
    onRequest: true,
    measure: () =>
      withShops({ large: withSales(1_000_000), small: withSales(500) }, async ({ large, small }) =>
        compare([await openAndSell(large)], [await openAndSell(small)]),
      ),
  },
];
