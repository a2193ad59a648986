import type { Page } from 'puppeteer-core';
import { byTurns, compareBy, median, shared, type Benchmark, type Comparison } from './benchmark';
import { withShops, type HostCosts, type InstalledShop } from './program/installShop';
import { openTill, scanItem, sell, wholeHistory } from './program/screens';
import { until } from './program/until';
import { LARGE_AND_SMALL, LARGE_SALES } from '../tests/shops/sizes';

/** What people wait for on a morning, in milliseconds, and what it costs the host. */
interface Morning extends HostCosts {
  /** From the start of the process, through the main window and its POS button, to the first scanned row. */
  firstRow: number;
  /** From Save to "Sale completed". In a large shop the history is still loading. */
  firstSale: number;
  /** The same for the customers who come right after. */
  nextSales: number;
  /** From the click on POS to a scanned row, with the main window and a till open. */
  secondWindow: number;
  /** Once the main window has the history. */
  laterSales: number;
  /** From Save until the printer has the receipt, for all sales of the morning. */
  receipts: number;
}

const SALES_IN_A_ROW = 5;

async function morningIn({ start, printer }: InstalledShop): Promise<Morning> {
  const receipts: number[] = [];
  const serve = async (till: Page, firstItem: number): Promise<number> => {
    const printed = printer.arrivals.length;
    const { time, savedAt } = await sell(till, firstItem);
    receipts.push((await until('the receipt is printed', async () => printer.arrivals[printed])) - savedAt);
    return time;
  };
  const serveQueue = async (till: Page): Promise<number> => {
    const times: number[] = [];
    for (let sale = 1; sale <= SALES_IN_A_ROW; sale++) times.push(await serve(till, sale * 10));
    return median(times);
  };

  const shop = await start();
  const till = await openTill(shop);
  await scanItem(till, 1);
  const firstRow = performance.now() - shop.startedAt;
  const firstSale = await serve(till, 2);
  const nextSales = await serveQueue(till);

  await wholeHistory(shop.office);
  const clickedAt = performance.now();
  const second = await openTill(shop);
  await scanItem(second, 1);
  const secondWindow = performance.now() - clickedAt;
  const laterSales = await serveQueue(second);

  return {
    firstRow,
    firstSale,
    nextSales,
    secondWindow,
    laterSales,
    receipts: median(receipts),
    ...(await shop.stop()),
  };
}

const mornings = shared(() => withShops(LARGE_AND_SMALL, (shops) => byTurns(3, shops, morningIn)));

const ofMornings = (what: string, limit: number, figure: keyof Morning, unit?: Comparison['unit']): Benchmark => ({
  name: `morning: ${what}, ${LARGE_SALES} to 500`,
  limit,
  measure: async () => compareBy(await mornings(), figure, unit),
});

export const benchmarks: Benchmark[] = [
  ofMornings('start to the first scanned row', 1.3, 'firstRow'),
  ofMornings('a second window to its first scanned row', 1.3, 'secondWindow'),
  ofMornings('Save to "Sale completed", the first sale', 1.2, 'firstSale'),
  ofMornings('Save to "Sale completed", the next sales', 1.2, 'nextSales'),
  ofMornings('Save to "Sale completed", later at the second till', 1.2, 'laterSales'),
  ofMornings('Save to the printed receipt', 2, 'receipts'),
  ofMornings("the host's peak memory", 2, 'peakMemory', 'MB'),
  ofMornings("the host's longest freeze", 2, 'longestFreeze'),
];
