/*
 * Times a scan at the till in two installed shops: a large one whose cart already holds 100 rows,
 * and one with a single item and an empty cart. Each timed scan takes its row out again, so the
 * carts keep their size from round to round.
 */
import type { Page } from 'puppeteer-core';
import { byTurns, compare, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { openTill, rowsInCart, scanItem } from './program/screens';
import { until } from './program/until';

const FULL_CART = 100;
const SIZES = {
  large: { sales: 50_000, items: 10_000, parties: 2_000 },
  small: { sales: 0, items: 1, parties: 0 },
};

async function tillWith(rows: number, { start }: InstalledShop): Promise<Page> {
  const till = await openTill(await start());
  // Starts at item 2, because item 1 is kept for the timed scans: 100 rows are items 2 to 101.
  for (let item = 2; item < 2 + rows; item++) await scanItem(till, item);
  return till;
}

/** Scans an item that isn't in the cart yet, and takes it out again. */
async function scanTime(till: Page): Promise<number> {
  const rows = await rowsInCart(till);
  const time = await scanItem(till, 1);
  await till.keyboard.down('Control');
  await till.keyboard.press('Delete');
  await till.keyboard.up('Control');
  // Without this wait, the next scan could find item 1 still in the cart.
  await until('the row is out of the cart', async () => (await rowsInCart(till)) === rows);
  return time;
}

export const benchmarks: Benchmark[] = [
  {
    name: 'till: from a scan to its painted row, 100 rows in a large shop to an empty cart in an empty one',
    limit: 2,
    measure: () =>
      withShops(SIZES, async (shops) => {
        const tills = { large: await tillWith(FULL_CART, shops.large), small: await tillWith(0, shops.small) };
        const { large, small } = await byTurns(25, tills, scanTime);
        return compare(large, small);
      }),
  },
];
