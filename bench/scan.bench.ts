import type { HostApi } from '../src/bridge/channels';
import type { Caller } from '../src/bridge/server';
import { openTestDatabase } from '../src/main/db/testDatabase';
import { ErpService } from '../src/main/erp/erpService';
import { createCheckout } from '../renderer/src/checkout/core';
import { ITEMS, ensureHydrated, resetAndRehydrate } from '../renderer/src/data';
import type { Benchmark } from './benchmark';
import { fillShop, type ShopSize } from './shop';

const EMPTY: ShopSize = { sales: 0, items: 1, parties: 0 };
const LARGE: ShopSize = { sales: 50_000, items: 10_000, parties: 2_000 };

const page: Caller = { id: 'till', windowId: undefined, push() {}, onGone() {} };

/** What it takes from the end of a scan until the cart and all its figures have the new row, in milliseconds. */
async function scanTime(size: ShopSize, rowsInCart: number, rounds = 2000): Promise<number> {
  const { db, close } = openTestDatabase();
  fillShop(db, size);
  const host = new ErpService(() => db, { pushExcept() {} }, { info() {}, warn() {}, error: console.error });
  const hydrate = async () => host.handlers.hydrate(page);
  // The books ask for nothing else of the host, and a reset that empties nothing makes the page load them again.
  globalThis.api = { erp: { hydrate, reset: hydrate, onChanged: () => () => {} } } as unknown as HostApi;
  await ensureHydrated();
  await resetAndRehydrate();
  close();

  const checkout = createCheckout({
    notify() {},
    can: () => true,
    focusSearch() {},
    submitTaxInvoice: async () => ({ ok: false, error: 'No tax authority selected' }),
    printReceipt() {},
  });
  const codes = ITEMS.map(({ barcode }) => barcode);
  for (const code of codes.slice(0, rowsInCart)) checkout.applyBarcode(code);

  const times: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const code = codes[rowsInCart + (round % (codes.length - rowsInCart))] ?? '';
    const start = performance.now();
    checkout.applyBarcode(code);
    times.push(performance.now() - start);
    const { draft, figures } = checkout.getState();
    if (draft.rows.length !== rowsInCart + 2 || figures.totalQty !== rowsInCart + 1) throw new Error('The scan is not in the cart');
    checkout.removeLastRow();
  }
  // The first half warms the compiler up. The quicker ones of the second were left alone by what else the machine does.
  const counted = times.slice(rounds / 2).sort((a, b) => a - b);
  return counted[Math.floor(counted.length / 4)] ?? NaN;
}

export const benchmarks: Benchmark[] = [
  {
    name: 'scan: 100 rows in a large shop to an empty cart in an empty one',
    limit: 2,
    async measure() {
      // The compiler works best for the first cart that it sees. That one doesn't count.
      await scanTime(EMPTY, 0);
      const large = await scanTime(LARGE, 100);
      return large / (await scanTime(EMPTY, 0));
    },
  },
];
