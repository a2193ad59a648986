import type { Browser, Page } from 'playwright-core';
import { servePage } from '../tests/browser';
import { median, type Benchmark } from './benchmark';

const ROUNDS = 20;
const WARM_UP = 5;

async function openGallery(browser: Browser, url: string, rows: number): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  // The compiler of this file names functions with a helper that the page doesn't have.
  await page.addInitScript('globalThis.__name = (named) => named');
  await page.goto(`${url}?page=dialogs&rows=${rows}`);
  return page;
}

/** The time in milliseconds from choosing the grid's page to its first paint, in the page itself. */
function firstPaint(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const choose = (label: string): void => [...document.querySelectorAll<HTMLElement>('[role=tab]')].find((tab) => tab.textContent?.includes(label))?.click();
    choose('Dialogs');
    await new Promise((resolve) => setTimeout(resolve, 60));
    const start = performance.now();
    choose('Grid');
    await new Promise<void>((resolve) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve();
        port2.postMessage(0);
      }),
    );
    if (!document.querySelector('[data-index]')) throw new Error('The grid shows no rows.');
    return performance.now() - start;
  });
}

export const benchmarks: Benchmark[] = [
  {
    name: 'grid: first paint of 10,000 rows against 100',
    limit: 2,
    measure: async () => {
      const { browser, url, close } = await servePage('renderer/kit.html');
      try {
        const short = await openGallery(browser, url, 100);
        const long = await openGallery(browser, url, 10_000);
        const times = { short: [] as number[], long: [] as number[] };
        // In turns, so that whatever else the machine does slows both.
        for (let round = -WARM_UP; round < ROUNDS; round++) {
          const [few, many] = [await firstPaint(short), await firstPaint(long)];
          if (round < 0) continue;
          times.short.push(few);
          times.long.push(many);
        }
        return median(times.long) / median(times.short);
      } finally {
        await close();
      }
    },
  },
];
