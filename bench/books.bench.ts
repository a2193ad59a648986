/*
 * Times the functions of the books in this process, on a small and a large shop. For one shop,
 * measure takes a raw read, a load, a series of sales and many lookups, in that order. The
 * benchmarks share one run over both shops and only pick their ratio from it.
 */
import { ensureHydrated, getItemById, getPartyById, postLedgerTxnAction, resetAndRehydrate } from '#data/books';
import type { ErpDelta } from '#shared/erp/delta';
import { BOOK_COLUMNS } from '#shared/erp/read/columns';
import { medianTime, type Benchmark } from './benchmark';
import { openShop } from './openShop';
import { LARGE, SMALL, type ShopSize } from './shop';

/** What a shop's work costs: times in milliseconds, and the characters that cross the bridge for a saved sale. */
interface Costs {
  save: number;
  saveSize: number;
  load: number;
  rawRead: number;
  lookups: number;
}

async function measure(size: ShopSize): Promise<Costs> {
  let crossed = 0;
  // Turning the answer into text and back gives its size, and hands on a copy instead of the same
  // objects.
  const { db, close } = openShop(size, (answer) => {
    const text = JSON.stringify(answer);
    crossed = text.length;
    return JSON.parse(text) as ErpDelta;
  });

  // Reads the same tables and columns without the books, as the yardstick for load.
  const rawRead = await medianTime(
    () =>
      Object.entries(BOOK_COLUMNS).forEach(([table, columns]) =>
        db.prepare(`SELECT ${columns.join(', ')} FROM ${table}`).all(),
      ),
    3,
    1,
  );
  // Awaited before the clock starts, so that load times resetAndRehydrate alone.
  await ensureHydrated();
  const load = await timeOf(resetAndRehydrate);

  let sale = 0;
  const save = await medianTime(
    async () => {
      sale++;
      // The remainder keeps ids within 1 to size.items. With 500 items, the first sale takes items
      // 8, 15 and 22.
      const items = [1, 2, 3].map((step) => ({
        itemId: ((sale * step * 7) % size.items) + 1,
        qty: 1,
        unitId: 0,
        price: 100,
      }));
      const draft = {
        type: 'Sale Invoice',
        ref: `TILL-${sale}`,
        date: '01/07/2025',
        partyId: (sale % size.parties) + 1,
        items,
        total: 300,
        balance: 100,
      };
      if (!(await postLedgerTxnAction({ ...draft, docKey: 'sale-invoices', paymentMethod: 'cash' })))
        throw new Error('The sale was not saved');
    },
    101,
    50,
  );

  // Each answer overwrites crossed, so this is the size of the last one, not a sum.
  const saveSize = crossed;
  const lookups = await medianTime(() => {
    for (let n = 0; n < 100_000; n++)
      if (!getItemById((n % size.items) + 1) || !getPartyById((n % size.parties) + 1)) throw new Error('Not found');
  });
  close();
  return { save, saveSize, load, rawRead, lookups };
}

async function timeOf(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

/**
 * Holds the promise rather than its result, so a benchmark that asks during the run joins it. A
 * failed run is kept too.
 */
let measured: Promise<{ small: Costs; large: Costs }> | undefined;
const costs = () => (measured ??= measureBoth());

async function measureBoth(): Promise<{ small: Costs; large: Costs }> {
  // The compiler works best for the first shop that it sees. That one doesn't count.
  await measure(SMALL);
  // The books are reached through the same imported functions for each shop, so one run must end
  // before the next begins.
  const large = await measure(LARGE);
  return { small: await measure(SMALL), large };
}

export const benchmarks: Benchmark[] = [
  { name: 'books: save a sale, 50,000 stored to 500', limit: 2, measure: async () => ratio(await costs(), 'save') },
  {
    name: 'books: bytes for a saved sale, 50,000 stored to 500',
    limit: 1.1,
    measure: async () => ratio(await costs(), 'saveSize'),
  },
  { name: 'books: look up by id, large shop to small', limit: 2, measure: async () => ratio(await costs(), 'lookups') },
  {
    name: 'books: first load to a raw read',
    limit: 2.5,
    // Both figures come from the large shop: a load of 300 ms over a raw read of 150 ms gives 2.
    measure: async () => {
      const { large } = await costs();
      return large.load / large.rawRead;
    },
  },
];

const ratio = ({ small, large }: { small: Costs; large: Costs }, cost: keyof Costs): number =>
  large[cost] / small[cost];
