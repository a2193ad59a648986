import type { Browser, Page } from 'playwright-core';
import type { HostApi } from '#bridge/channels';
import { startTestHost } from '#data/books/testHost';
import { openTestShop } from '#shared/erp/write/testShop';
import type { ErpWriteOp } from '#shared/erp/writeOp';

export interface TillOptions {
  settings?: object;
  viewport?: { width: number; height: number };
  /** Fills the shop before the page reads it. */
  prepare?: (shop: ReturnType<typeof openTestShop>) => void;
  /** Runs before each write, and can delay it or make it fail. */
  beforeWrite?: (op: ErpWriteOp) => Promise<void>;
}

/** The checkout in a browser, over the real books of a shop of its own. */
export async function openTillPage(
  browser: Browser,
  url: string,
  { settings = {}, viewport, prepare, beforeWrite }: TillOptions = {},
) {
  const shop = openTestShop();
  // Gives the units the short names that people see.
  shop.db.exec("UPDATE units SET code = 'old ' || id WHERE id < 500; UPDATE units SET code = name WHERE id > 500");
  prepare?.(shop);
  const { erp } = startTestHost(() => shop.db);
  const page: Page = await browser.newPage({ viewport: viewport ?? { width: 1280, height: 800 } });
  await page.exposeFunction('askHost', async (channel: keyof HostApi['erp'] | 'settings', ...args: [ErpWriteOp]) => {
    if (channel === 'settings') return settings;
    if (channel === 'write') await beforeWrite?.(args[0]);
    return Reflect.apply(erp[channel], erp, args);
  });
  const problems: string[] = [];
  page.on('pageerror', (error) => problems.push(String(error)));
  page.on('console', (message) => message.type() === 'error' && problems.push(message.text()));
  await page.goto(url);
  await page.getByRole('button', { name: 'Save', exact: true }).waitFor();
  return { shop, page, problems };
}
