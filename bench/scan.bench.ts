import { ITEMS, ensureHydrated, resetAndRehydrate } from '#data/books';
import { createCheckout } from '#pages/checkout/core';
import type { Benchmark } from './benchmark';
import { openShop } from './openShop';
import { LARGE, type ShopSize } from './shop';

const EMPTY: ShopSize = { sales: 0, items: 1, parties: 0 };

/** What it takes from the end of a scan until the cart and all its figures have the new row, in milliseconds. */
async function scanTime(size: ShopSize, rowsInCart: number, rounds = 2000): Promise<number> {
  const { close } = openShop(size);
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
    if (draft.rows.length !== rowsInCart + 2 || figures.totalQty !== rowsInCart + 1)
      throw new Error('The scan is not in the cart');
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
