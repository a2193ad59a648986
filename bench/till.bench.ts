import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { registerShop, startProgram, type Program } from '../tests/program';
import { SEARCH_BOX, cartOf, scan } from '../tests/till';
import { medianRatio, type Benchmark } from './benchmark';
import { acceptFunctions, timeToPaint } from './inPage';
import { fillShop } from './shops/fillShop';
import { barcodeOf, tradeOf, type ShopSize } from './shops/trade';

const LARGE: ShopSize = { sales: 50_000, items: 10_000, parties: 2_000 };
const EMPTY: ShopSize = { sales: 0, items: 1, parties: 0 };
const FULL_CART = 100;

/** The till of the built program, in a shop of this size. */
async function openTill(program: Program, size: ShopSize): Promise<Page> {
  const main = await program.openPage();
  await registerShop(program, main);
  await main.close();
  await program.stop();
  const db = new Database(join(program.dataFolder, 'tavo.db'));
  await fillShop(db, tradeOf(size));
  db.close();
  await program.start();
  const till = await program.openPage('/?view=tavo');
  await till.getByPlaceholder(SEARCH_BOX).click();
  await acceptFunctions(till);
  return till;
}

/** Scans an item that isn't in the cart yet, and takes it out again. */
async function scanTime(till: Page, item: number): Promise<number> {
  const time = await timeToPaint(till, () => scan(till, barcodeOf(item)));
  const cart = await cartOf(till);
  if (!cart.at(-1)?.startsWith(`1 Item ${item} `)) throw new Error('The scan is not in the cart');
  await till.keyboard.press('Control+Delete');
  if ((await cartOf(till)).length !== cart.length - 1) throw new Error('The row is still in the cart');
  return time;
}

export const benchmarks: Benchmark[] = [
  {
    name: 'till: from a scan to its painted row, 100 rows in a large shop to an empty cart in an empty one',
    limit: 2,
    async measure() {
      const [busy, idle] = await Promise.all([startProgram(), startProgram()]);
      try {
        const [full, empty] = await Promise.all([openTill(busy, LARGE), openTill(idle, EMPTY)]);
        for (let item = 1; item <= FULL_CART; item++) await scan(full, barcodeOf(item));
        let next = FULL_CART;
        return await medianRatio(
          () => scanTime(full, ++next),
          () => scanTime(empty, 1),
        );
      } finally {
        await Promise.all([busy.remove(), idle.remove()]);
      }
    },
  },
];
