import type { HostApi } from '../src/bridge/channels';
import type { Caller } from '../src/bridge/server';
import { openTestDatabase } from '../src/main/db/testDatabase';
import { ErpService } from '../src/main/erp/erpService';
import type { ErpDelta } from '../src/shared/erp/delta';
import { BOOK_COLUMNS } from '../src/shared/erp/read/columns';
import { ensureHydrated, getItemById, getPartyById, postLedgerTxnAction, resetAndRehydrate } from '../renderer/src/data';
import { medianTime, type Benchmark } from './benchmark';
import { fillShop, type ShopSize } from './shop';

const SMALL: ShopSize = { sales: 500, items: 100, parties: 20 };
const LARGE: ShopSize = { sales: 50_000, items: 10_000, parties: 2_000 };

const page: Caller = { id: 'till', windowId: undefined, push() {}, onGone() {} };

/** What a shop's work costs: times in milliseconds, and the characters that cross the bridge for a saved sale. */
interface Costs {
  save: number;
  saveSize: number;
  load: number;
  rawRead: number;
  lookups: number;
}

async function measure(size: ShopSize): Promise<Costs> {
  const { db, close } = openTestDatabase();
  fillShop(db, size);
  const host = new ErpService(() => db, { pushExcept() {} }, { info() {}, warn() {}, error: console.error });
  let crossed = 0;
  const carry = async (answer: ErpDelta | Promise<ErpDelta>): Promise<ErpDelta> => {
    const text = JSON.stringify(await answer);
    crossed = text.length;
    return JSON.parse(text) as ErpDelta;
  };
  const erp: HostApi['erp'] = {
    hydrate: () => carry(host.handlers.hydrate(page)),
    write: (op, createdBy) => carry(host.handlers.write(page, op, createdBy)),
    // The page loads its books once; a reset that empties nothing makes it load them again.
    reset: () => carry(host.handlers.hydrate(page)),
    onChanged: () => () => {},
  };
  // The books ask for nothing else of the host.
  globalThis.api = { erp } as HostApi;

  const rawRead = await medianTime(
    () => Object.entries(BOOK_COLUMNS).forEach(([table, columns]) => db.prepare(`SELECT ${columns.join(', ')} FROM ${table}`).all()),
    3,
    1,
  );
  await ensureHydrated();
  const load = await timeOf(resetAndRehydrate);

  let sale = 0;
  const save = await medianTime(async () => {
    sale++;
    const items = [1, 2, 3].map((step) => ({ itemId: ((sale * step * 7) % size.items) + 1, qty: 1, unitId: 0, price: 100 }));
    const draft = { type: 'Sale Invoice', ref: `TILL-${sale}`, date: '01/07/2025', partyId: (sale % size.parties) + 1, items, total: 300, balance: 100 };
    if (!(await postLedgerTxnAction({ ...draft, docKey: 'sale-invoices', paymentMethod: 'cash' }))) throw new Error('The sale was not saved');
  }, 101, 50);

  const saveSize = crossed;
  const lookups = await medianTime(() => {
    for (let n = 0; n < 100_000; n++) if (!getItemById((n % size.items) + 1) || !getPartyById((n % size.parties) + 1)) throw new Error('Not found');
  });
  close();
  return { save, saveSize, load, rawRead, lookups };
}

async function timeOf(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

let measured: Promise<{ small: Costs; large: Costs }> | undefined;
const costs = () => (measured ??= measureBoth());

async function measureBoth(): Promise<{ small: Costs; large: Costs }> {
  // The compiler works best for the first shop that it sees. That one doesn't count.
  await measure(SMALL);
  const large = await measure(LARGE);
  return { small: await measure(SMALL), large };
}

export const benchmarks: Benchmark[] = [
  { name: 'books: save a sale, 50,000 stored to 500', limit: 2, measure: async () => ratio(await costs(), 'save') },
  { name: 'books: bytes for a saved sale, 50,000 stored to 500', limit: 1.1, measure: async () => ratio(await costs(), 'saveSize') },
  { name: 'books: look up by id, large shop to small', limit: 2, measure: async () => ratio(await costs(), 'lookups') },
  {
    name: 'books: first load to a raw read',
    limit: 2.5,
    measure: async () => {
      const { large } = await costs();
      return large.load / large.rawRead;
    },
  },
];

const ratio = ({ small, large }: { small: Costs; large: Costs }, cost: keyof Costs): number => large[cost] / small[cost];
