import type { Page } from 'puppeteer-core';
import { byTurns, compare, type Benchmark } from './benchmark';
import { withShops, type InstalledShop } from './program/installShop';
import { timeOfClick } from './program/pages';
import { rawRead } from './program/rawRead';
import { click, openTill, sell, wholeHistory } from './program/screens';
import { LARGE_AND_SMALL, LARGE_SALES } from '../tests/shops/sizes';

const NAV = '[data-tour="nav"] button';
const WIDGETS = '[data-tour="home-widgets"]';
const LOADING_HISTORY = '[role=progressbar][aria-label="Loading your history"]';

interface OpenDashboard {
  office: Page;
  till: Page;
}

async function openDashboard({ start }: InstalledShop): Promise<OpenDashboard> {
  const shop = await start();
  await wholeHistory(shop.office);
  await shop.office.waitForSelector(WIDGETS);
  return { office: shop.office, till: await openTill(shop) };
}

/**
 * From Save at the till until the main window has the sale in its figures. The till may cover that window, which then
 * isn't painted, so the change of its text is awaited.
 */
async function timeToTakeIn({ office, till }: OpenDashboard): Promise<number> {
  const change = await office.evaluateHandle((widgets) => {
    const pane = document.querySelector(widgets);
    if (!pane) throw new Error('The dashboard is not open.');
    const at = new Promise<number>((resolve) => {
      const observer = new MutationObserver(() => {
        observer.disconnect();
        resolve(performance.timeOrigin + performance.now());
      });
      observer.observe(pane, { subtree: true, childList: true, characterData: true });
    });
    return { at };
  }, WIDGETS);
  await till.bringToFront();
  const { savedAt } = await sell(till, 1);
  return (await change.evaluate(({ at }) => at)) - (performance.timeOrigin + savedAt);
}

/** From the click on Home to the painted figures, in a window that has worked out none of them before. */
async function firstPaint({ start, databaseFile }: InstalledShop): Promise<{ paint: number; read: number }> {
  const read = await rawRead(databaseFile);
  const { office, stop } = await start();
  await click(office, `${NAV}[aria-label="Reports"]`);
  // The history must still be loading, or the dashboard may have computed its figures before Home is clicked.
  await office.waitForSelector(LOADING_HISTORY);
  await wholeHistory(office);
  const paint = await timeOfClick(office, `${NAV}[aria-label="Home"]`, { selector: `${WIDGETS} li`, text: 'Rs ' });
  await stop();
  return { paint, read };
}

export const benchmarks: Benchmark[] = [
  {
    name: `dashboard: from Save at the till to its new figures, ${LARGE_SALES} to 500`,
    limit: 2,
    measure: () =>
      withShops(LARGE_AND_SMALL, async (shops) => {
        const open = { large: await openDashboard(shops.large), small: await openDashboard(shops.small) };
        const { large, small } = await byTurns(9, open, timeToTakeIn);
        return compare(large, small);
      }),
  },
  {
    name: `dashboard: its first paint over ${LARGE_SALES}, to a raw read`,
    limit: 0.2,
    measure: () =>
      withShops({ large: LARGE_AND_SMALL.large }, async ({ large }) => {
        const paints = [await firstPaint(large), await firstPaint(large), await firstPaint(large)];
        return compare(
          paints.map(({ paint }) => paint),
          paints.map(({ read }) => read),
        );
      }),
  },
];
