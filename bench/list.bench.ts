// Every timing is the first of its kind in a freshly loaded window, from the user's key or press to the paint that shows
// the result.
import type { Page } from 'playwright-core';
import { todayStr } from '#shared/rules/dates';
import { startLongShop, type LongShop } from '../tests/longShop';
import { byTurns, compareBy, shared, type Benchmark } from './benchmark';
import { acceptFunctions } from './inPage';
import { withSales } from '../tests/shops/trade';

/** The least that a quick user takes between one action and the next. */
const PAUSE_MS = 200;

const SALES = '[data-tour=data-grid] [data-index]';
const PARTIES = '[data-tour=list-items] [data-index]';

/** What the owner waits for in a window, in milliseconds. Each is the first of its kind there. */
async function visit({ openOffice, write }: LongShop) {
  const office = await openOffice();
  await acceptFunctions(office);
  const pause = () => office.waitForTimeout(PAUSE_MS);
  const open = async (section: string, name: string, rows: string): Promise<number> => {
    await pause();
    await office.locator('[data-tour="nav"]').getByRole('button', { name: section, exact: true }).click();
    const entry = office.getByRole('menuitem', { name, exact: true });
    await entry.waitFor();
    return timeToRows(office, 'click', () => entry.click(), rows, '.');
  };
  const press = async (key: string, rows: string, found: string): Promise<number> => {
    await pause();
    return timeToRows(office, 'keydown', () => office.keyboard.press(key), rows, `^(.*${found}.*\n)+$`);
  };

  const sales = await open('Sale', 'Sale Invoices', SALES);
  await pause();
  const items = [{ itemId: 1, qty: 1, unitId: 0, price: 20 }];
  const kind = { docKey: 'sale-invoices', type: 'Sale Invoice', paymentMethod: 'cash', partyId: null } as const;
  const draft = { ...kind, ref: `NEW-${Date.now()}`, date: todayStr(), total: 20, items };
  const sell = async (): Promise<void> => {
    await office.locator('[data-tour=summary]').click();
    await write({ kind: 'postLedgerTxn', draft });
  };
  const newSale = await timeToRows(office, 'click', sell, SALES, draft.ref);
  await office.getByRole('button', { name: 'Search', exact: true }).click();
  const searchOfSales = await press('p', SALES, 'Party');
  const parties = await open('Parties', 'Party Details', PARTIES);
  await office.getByPlaceholder('Search Party Name').click();
  const searchOfParties = await press('7', PARTIES, '7');
  await office.close();
  return { sales, newSale, searchOfSales, parties, searchOfParties };
}

const visits = shared(async () => {
  const large = await startLongShop({ ...withSales(50_000), parties: 2000 });
  const small = await startLongShop({ ...withSales(500), parties: 20 });
  // The window that writes opens with the first write.
  for (const { write } of [large, small]) await write({ kind: 'createBrand', name: 'Any' });
  return byTurns(5, { large, small }, visit).finally(() =>
    Promise.all([large, small].map(({ program }) => program.remove())),
  );
});

const WAITS = {
  sales: 'opening sales by date',
  newSale: 'one new record in sales by date',
  searchOfSales: 'the first key in the search of sales',
  parties: 'opening parties by name',
  searchOfParties: 'the first key in the search of parties',
} as const;

export const benchmarks: Benchmark[] = (Object.keys(WAITS) as (keyof typeof WAITS)[]).map((figure) => ({
  name: `list: ${WAITS[figure]}, 50,000 sales and 2,000 parties to 500 and 20`,
  limit: 2,
  measure: async () => compareBy(await visits(), figure),
}));

/** The milliseconds from an event to the first paint at which the drawn rows, one to a line, match `expected`. */
async function timeToRows(
  page: Page,
  type: 'click' | 'keydown',
  act: () => Promise<void>,
  rows: string,
  expected: string,
): Promise<number> {
  const watch = await page.evaluateHandle(
    (given) => {
      const rowsMatch = (): boolean =>
        new RegExp(given.expected).test(
          [...document.querySelectorAll(given.rows)].map((row) => `${row.textContent}\n`).join(''),
        );
      if (rowsMatch()) throw new Error('The list shows the result before it was asked for.');
      const time = new Promise<number>((resolve, reject) => {
        const awaitPaint = (start: number): void =>
          void requestAnimationFrame(() => {
            if (performance.now() - start > 10_000) return reject(new Error('The list never shows the result.'));
            if (!rowsMatch()) return awaitPaint(start);
            const { port1, port2 } = new MessageChannel();
            port1.onmessage = () => resolve(performance.now() - start);
            port2.postMessage(0);
          });
        // The event's own time also counts how long it waited for a busy page.
        addEventListener(given.type, ({ timeStamp }) => awaitPaint(timeStamp), { capture: true, once: true });
      });
      return { time };
    },
    { type, rows, expected },
  );
  await act();
  return watch.evaluate(({ time }) => time);
}
