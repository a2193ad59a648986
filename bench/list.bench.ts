// Every timing is the first of its kind in a freshly loaded page, from the user's key or press to the paint that shows
// the result.
import type { Page } from 'playwright-core';
import { servePage } from '../tests/browser';
import { medianRatio, type Benchmark } from './benchmark';
import { acceptFunctions } from './inPage';

/** The least that a quick user takes between one action and the next. */
const PAUSE_MS = 200;

const tab = (page: Page, name: string) => page.getByRole('tab', { name });
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

const LISTS = [
  {
    list: 'sales by date',
    tabName: 'Sale list',
    keys: { many: 'k', one: 'x' },
    enterSearch: (page: Page) => button(page, 'Search').click(),
  },
  {
    list: 'parties by name',
    tabName: 'Party list',
    keys: { many: 'k', one: 'w' },
    enterSearch: (page: Page) => page.getByRole('textbox').click(),
  },
];

export const benchmarks: Benchmark[] = [
  ...LISTS.flatMap(({ list, tabName, keys, enterSearch }) => [
    benchmark(`opening ${list}`, (page) => timeToRows(page, 'click', () => tab(page, tabName).click(), '.')),
    ...Object.entries(keys).map(([finds, key]) =>
      benchmark(`first keystroke in ${list}, finding ${finds}`, async (page) => {
        await tab(page, tabName).click();
        await enterSearch(page);
        await page.waitForTimeout(PAUSE_MS);
        return timeToRows(page, 'keydown', () => page.keyboard.press(key), `^(.*${key}.*\n)+$`);
      }),
    ),
  ]),
  benchmark('one new record in sales by date', async (page, records) => {
    await tab(page, 'Sale list').click();
    await page.waitForTimeout(PAUSE_MS);
    return timeToRows(page, 'click', () => button(page, 'Add Sale').click(), `^.*INV-${records + 1}`);
  }),
];

function benchmark(name: string, time: (page: Page, records: number) => Promise<number>): Benchmark {
  return {
    name: `list: ${name}, 50,000 against 500`,
    limit: 2,
    measure: async () => {
      const { browser, url, close } = await servePage('renderer/kit.html');
      const inNewPage = async (records: number): Promise<number> => {
        const page = await browser.newPage({ viewport: { width: 1366, height: 768 } });
        await page.goto(`${url}?page=dialogs&rows=${records}`);
        await acceptFunctions(page);
        await page.waitForTimeout(PAUSE_MS);
        const taken = await time(page, records);
        await page.close();
        return taken;
      };
      try {
        return await medianRatio(
          () => inNewPage(50_000),
          () => inNewPage(500),
          9,
          0,
        );
      } finally {
        await close();
      }
    },
  };
}

/** The milliseconds from an event to the first paint at which the drawn rows, one to a line, match `expected`. */
async function timeToRows(
  page: Page,
  type: 'click' | 'keydown',
  act: () => Promise<void>,
  expected: string,
): Promise<number> {
  const watch = await page.evaluateHandle(
    (given) => {
      // Beside the parties stands the statement of one of them, which isn't searched.
      const rowsMatch = (): boolean =>
        new RegExp(given.expected, 'i').test(
          [...(document.querySelector('[data-index]')?.parentElement?.children ?? [])]
            .map((row) => `${row.textContent}\n`)
            .join(''),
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
    { type, expected },
  );
  await act();
  return watch.evaluate(({ time }) => time);
}
