/*
 * Measures how much a running backup slows down saving a sale, in one large shop. Each round first
 * times sales with no backup, then starts one and keeps selling until it ends, and the medians of
 * the two series are compared.
 */
import { compare, type Benchmark } from './benchmark';
import { withShops } from './program/installShop';
import { openTill, sell, wholeHistory } from './program/screens';
import { LARGE_AND_SMALL, LARGE_SALES } from '../tests/shops/sizes';

const ROUNDS = 2;
const SALES_IN_A_ROW = 6;

export const benchmarks: Benchmark[] = [
  {
    name: `backup: Save to "Sale completed" during a backup of ${LARGE_SALES}, to the same without one`,
    limit: 2,
    measure: () =>
      withShops({ large: LARGE_AND_SMALL.large }, async ({ large }) => {
        const shop = await large.start();
        await wholeHistory(shop.office);
        const backUp = () => shop.office.evaluate(() => globalThis.api?.backup.create());
        // The start may have begun an automatic backup. This one waits for it, so that none runs during the
        // measurement.
        await backUp();

        const till = await openTill(shop);
        let item = 0;
        // The number passed on runs 3, 6 and so on to 501, then 4, since 501 % 500 is 1.
        const sellOne = async (): Promise<number> => (await sell(till, (item = (item % 500) + 3))).time;
        await sellOne();
        const during: number[] = [];
        const usual: number[] = [];
        for (let round = 0; round < ROUNDS; round++) {
          for (let sale = 0; sale < SALES_IN_A_ROW; sale++) usual.push(await sellOne());
          let isDone = false;
          // A backup that fails sets isDone as well, so the loop ends either way.
          const backup = backUp().finally(() => (isDone = true));
          while (!isDone) during.push(await sellOne());
          await backup;
        }
        return compare(during, usual);
      }),
  },
];
