// The host is killed while it handles a write: before the write is stored, or after that but before the answer arrives.
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Page } from 'playwright-core';
import { WebSocket } from 'ws';
import { connectBridge } from '#bridge/client';
import { PAGE_KEY } from '#bridge/pageKey';
import { createExpenseAction, ensureHydrated, postLedgerTxnAction, todayStr } from '#data/books';
import { overhearToasts } from '#kit/toasts/notify';
import { findBrowser as findInstalled } from '#platform/browser';
import { openTestDisplay } from '#platform/testDisplay';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { cartOf, scan } from './till';

/**
 * This is settled while the file loads, because `skipIf` below reads `display` when the tests are
 * collected, before `beforeAll` has run. Without an installed browser it stays undefined, and the
 * test with real windows is skipped.
 */
const display = findInstalled('pages').executablePath ? await openTestDisplay() : undefined;
afterAll(() => display?.close());

let shop: Shop;
let partyId: number;
let categoryId: number;

beforeAll(async () => {
  shop = await startShop();
  await shop.addItems(['Soap']);
  const party = await shop.write({ kind: 'createParty', form: { name: 'Asif' } });
  const category = await shop.write({ kind: 'createExpenseCategory', name: 'Rent' });
  partyId = party.changes.parties?.put?.[0]?.id ?? 0;
  categoryId = category.changes.expenseCategories?.put?.[0]?.id ?? 0;
});
// The question mark matters when `startShop` fails: `shop` is still undefined then, and this hook
// runs all the same.
afterAll(() => shop?.program.remove());

/**
 * The order counts. The payment test takes the place of a moment in this list as the number of
 * rows that are stored before it.
 */
const MOMENTS = ['before it is stored', 'after it is stored'] as const;
type Moment = (typeof MOMENTS)[number];

/**
 * This is also called between the kill and the next start, so it must read the stored data while
 * the host is down. The table name goes into the SQL as it is.
 */
const count = (table: string): number => Number(shop.stored(`SELECT count(*) FROM ${table}`).flat()[0]);

/** Passes messages between a page and the host, and kills the host at the next write into `table`. */
function createPowerCut() {
  // A plan is good for one kill. `passes` takes it away at the first write it sees, so the same
  // write gets through when it is sent again.
  let planned: { moment: Moment; table: string } | undefined;
  let isDeaf = false;
  let restarted: Promise<unknown> = Promise.resolve();
  async function cut(moment: Moment, table: string, before: number): Promise<void> {
    // With 3 rows before, the count to wait for is 3 if the write was dropped and 4 if it was let
    // through.
    const stored = before + Number(moment === 'after it is stored');
    await vi.waitFor(() => expect(count(table)).toBe(stored), 20_000);
    await shop.program.kill();
    // The count is read again after the kill, since a row could have been added or lost between
    // the last look and the end of the host.
    expect(count(table)).toBe(stored);
    await shop.program.start();
  }
  return {
    plan: (moment: Moment, table: string) => void (planned = { moment, table }),
    reconnected: () => void (isDeaf = false),
    hears: () => !isDeaf,
    /** Whether a message of the page reaches the host. */
    passes(text: string): boolean {
      // Messages are told apart by their raw text. Whatever isn't a write goes through without
      // using up the plan.
      if (!planned || !text.includes('"erp:write"')) return true;
      const { moment, table } = planned;
      // The page is made deaf before the write is passed on, so that not even a fast answer can
      // reach it. Only a new socket ends this, through `reconnected`.
      [planned, isDeaf] = [undefined, true];
      // The rows are counted here, before the caller sends the message, so `before` can't include
      // this write. The promise is kept for `over`, where a failure in `cut` comes to light.
      restarted = cut(moment, table, count(table));
      return moment === 'after it is stored';
    },
    async over() {
      await restarted;
      // A plan that is still there means that no write came and nothing was killed, so the test
      // would have proved nothing.
      expect(planned).toBeUndefined();
    },
  };
}

it.each(MOMENTS)('completes a sale at the till once, with a kill %s', async (moment) => {
  const power = createPowerCut();
  const till = await shop.openTill();
  // The route holds only for sockets that are opened after it is set, hence the reload below. The
  // handler runs again for the socket that the page opens after the restart.
  await till.routeWebSocket(/\/bridge/, (page) => {
    const host = page.connectToServer();
    power.reconnected();
    page.onMessage((text) => power.passes(String(text)) && host.send(text));
    host.onMessage((text) => power.hears() && page.send(text));
  });
  await till.reload();
  await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
  await till.getByText('Starting up…').waitFor({ state: 'detached' });

  const before = count('sales');
  await scan(till, 'Soap');
  // The plan is made as late as possible, so that no write before the click on Save can use it up.
  power.plan(moment, 'sales');
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  await till.getByText(`INV-${before + 1} · Rs 250`, { exact: true }).waitFor();
  await power.over();
  // One row more rules out both a lost sale and a second one, and the empty cart shows that the
  // till counts the sale as done.
  expect([count('sales'), await cartOf(till)]).toEqual([before + 1, []]);
  expect(await till.getByText('Could not save').count()).toBe(0);
  await till.close();
});

// Runs the actions of the books in the test itself, over the real bridge.
it('stores a payment and an expense once, and calls them saved', async () => {
  const power = createPowerCut();
  const { origin } = new URL(shop.office.url());
  const key = await shop.office.evaluate((name) => localStorage.getItem(name), PAGE_KEY.storedAs);
  const page = await shop.program.openPage();
  const loadedFor = await page.evaluate(() => {
    const [loading] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    return decodeURIComponent(loading?.serverTiming[0]?.description ?? '');
  });
  const connection = connectBridge({
    loadedFor,
    url: `${origin.replace('http', 'ws')}/bridge?${PAGE_KEY.parameter}=${key}`,
    openSocket(url) {
      // The listener does nothing but must be there: in Node, an `error` event that nobody listens
      // to is thrown, and a socket to a killed host can fail. The origin is given by hand because
      // no browser adds it here.
      const socket = new WebSocket(url, { origin }).on('error', () => undefined);
      power.reconnected();
      return {
        send: (text) => void (power.passes(text) && socket.send(text)),
        close: (code) => socket.close(code),
        // A close is reported even while messages are held back, since the connection has to learn
        // that its host is gone.
        addEventListener: (type: 'message' | 'close', listener: (event: { data: unknown }) => void) =>
          void socket.on(type, (data: unknown) => (type === 'close' || power.hears()) && listener({ data })),
      };
    },
  });
  globalThis.api = connection.api;
  const told = vi.fn();
  overhearToasts(told);
  await ensureHydrated();

  const date = todayStr();
  const payment = { docKey: 'payment-in', type: 'Payment In', ref: '', paymentMethod: 'cash' } as const;
  // The keys are the names of the tables that are counted. The values are functions, so that a
  // write starts only after its cut is planned.
  const writes = {
    deposits: () => postLedgerTxnAction({ ...payment, date, partyId, items: [], total: 500 }),
    expenses: () => createExpenseAction({ categoryId, date, total: 70 }),
  };
  // For each table, `before` is 0 and then 1, which expects 1 row and then 2. That holds only as
  // long as nothing else in this file adds deposits or expenses.
  for (const [table, save] of Object.entries(writes))
    for (const [before, moment] of MOMENTS.entries()) {
      power.plan(moment, table);
      const isSaved = await save();
      await power.over();
      expect([isSaved, count(table), told.mock.calls], `${table}, ${moment}`).toEqual([true, before + 1, []]);
    }
  // The numbers follow each other, so sending a write again neither used up a number nor gave one
  // out twice.
  expect(shop.stored('SELECT reference FROM expenses').flat()).toEqual(['EXP-1', 'EXP-2']);
  connection.close();
});

it.skipIf(!display).each([
  ['before it is stored', 0, ['1 Soap 250']],
  ['after it is stored', 1, []],
] as const)(
  'goes on at the next start with a sale whose window went with the host %s',
  async (_moment, stored, open) => {
    const { program } = shop;
    const mainWindow = async () => {
      await program.start(process.env.DISPLAY);
      const [main = expect.unreachable()] = await program.windows(1);
      await passWelcome(main);
      return main;
    };
    await program.stop();
    const main = await mainWindow();
    const openTillFrom = async (window: Page): Promise<Page> => {
      await window.getByRole('button', { name: 'POS' }).click();
      const till = (await program.windows(2)).find((one) => one !== window) ?? expect.unreachable();
      await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
      await till.getByText('Starting up…').waitFor({ state: 'detached' });
      return till;
    };
    const till = await openTillFrom(main);
    const before = count('sales');
    await scan(till, 'Soap');
    // The page's own `write` is replaced by one that never answers. It either stores the sale
    // first or sends nothing, and the new title tells the test that this point is reached, so the
    // kill can't come too early.
    await till.evaluate((isSent) => {
      const { erp } = api!;
      const { write } = erp;
      erp.write = async (...args) => {
        if (isSent) await write(...args);
        document.title = 'Unanswered';
        return new Promise(() => undefined);
      };
    }, stored === 1);
    await till.getByRole('button', { name: 'Save', exact: true }).click();
    await expect.poll(() => till.title()).toBe('Unanswered');

    // The window of the sale is still open and will report it, so the main window must not.
    await main.reload();
    await passWelcome(main);
    expect(await main.getByText('before TAVO stopped').count()).toBe(0);

    await program.kill();
    // The old windows must be gone before the next start, or they could be taken for the new ones.
    await expect.poll(() => main.context().browser()?.isConnected()).toBe(false);
    const again = await mainWindow();
    const news = stored ? "The last sale is in the books. Don't enter it again." : 'Go on with it';
    await again.getByText(news, { exact: true }).waitFor();
    const next = await openTillFrom(again);
    expect([count('sales'), await cartOf(next)]).toEqual([before + stored, open]);
    // Cancelling gives up the sale that was carried over, so the reload below has nothing left to
    // report.
    await next.getByRole('button', { name: 'Cancel', exact: true }).click();
    await again.reload();
    await passWelcome(again);
    expect(await again.getByText('before TAVO stopped').count()).toBe(0);
  },
);
