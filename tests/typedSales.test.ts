import fc from 'fast-check';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startShop, type Shop } from './shop';
import { SALES, openTypistsTill, seeded, sell, stock, storedSales } from './typedSales';
import type { Typist } from './typist';

let shop: Shop;
let till: Typist | undefined;
beforeAll(async () => {
  shop = await startShop();
  await stock(shop);
});
afterAll(() => shop?.program.remove());

it('charges what was meant', { retry: 0, timeout: 0 }, async () => {
  let made = 0;
  await fc.assert(
    fc.asyncProperty(SALES, fc.integer(), async (sales, seed) => {
      const chance = seeded(seed);
      const before = storedSales(shop).length;
      const typist = (till ??= await openTypistsTill(shop, chance));
      typist.chance = chance;
      try {
        const meant = [];
        for (const sale of sales) meant.push(await sell(typist, sale));
        await expect
          .poll(async () => {
            await typist.wait(50);
            return storedSales(shop).length - before;
          })
          .toBe(sales.length);
        expect(storedSales(shop).slice(before)).toEqual(meant);
        made += sales.length;
      } catch (error) {
        await typist.page.screenshot({ path: '/tmp/typist.png' });
        await typist.page.close();
        till = undefined;
        throw error;
      }
    }),
    { numRuns: Number(process.env.TYPED_SALES ?? 20), endOnFailure: true },
  );
  console.log(made);
});
