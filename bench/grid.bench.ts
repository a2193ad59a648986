/*
 * Compares how fast a grid of 10,000 rows and one of 100 are painted. Both galleries stay open in
 * one browser, and medianRatio switches each by turns to another tab and back to the grid, timing
 * only the way back.
 */
import type { Browser, Page } from 'playwright-core';
import { servePage } from '../tests/browser';
import { medianRatio, type Benchmark } from './benchmark';
import { acceptFunctions } from './inPage';

async function openGallery(browser: Browser, url: string, rows: number): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await page.goto(`${url}?page=dialogs&rows=${rows}`);
  // Must follow the navigation, since a newly loaded page starts with fresh globals.
  await acceptFunctions(page);
  return page;
}

/** The time in milliseconds from choosing the page with the grid to its first paint, in the page itself. */
function firstPaint(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const choose = (label: string): void =>
      [...document.querySelectorAll<HTMLElement>('[role=tab]')]
        .find((tab) => tab.textContent?.includes(label))
        ?.click();
    // Leaves the grid first, so that choosing it is a real change of tab in each round. The wait
    // keeps this switch out of the timing.
    choose('Dialogs');
    await new Promise((resolve) => setTimeout(resolve, 60));
    const start = performance.now();
    choose('Sale list');
    await new Promise<void>((resolve) =>
      requestAnimationFrame(() => {
        // The message is handled in a task after the frame callback, so the time includes the
        // frame's rendering work.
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
        // Without this await, the browser would close while the rounds still run.
        return await medianRatio(
          () => firstPaint(long),
          () => firstPaint(short),
        );
      } finally {
        await close();
      }
    },
  },
];
