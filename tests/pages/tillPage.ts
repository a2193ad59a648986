import type { Browser, Page } from 'playwright-core';
import type { Caller } from '#bridge/server';
import { ErpService } from '#main/erp/erpService';
import { openTestShop } from '#shared/erp/write/testShop';
import type { ErpWriteOp } from '#shared/erp/writeOp';

const caller: Caller = { id: 'till', windowId: undefined, push() {}, onGone() {} };

export interface TillOptions {
  settings?: object;
  viewport?: { width: number; height: number };
  /** Fills the shop before the page reads it. */
  prepare?: (shop: ReturnType<typeof openTestShop>) => void;
  /** Acts, or fails, before a write reaches the books. */
  beforeWrite?: (op: ErpWriteOp) => Promise<void>;
}

/** The checkout in a browser, over the real books of a shop of its own. */
export async function openTillPage(
  browser: Browser,
  url: string,
  { settings = {}, viewport, prepare, beforeWrite }: TillOptions = {},
) {
  const shop = openTestShop();
  // The short names that people see.
  shop.db.exec("UPDATE units SET code = 'old ' || id WHERE id < 500; UPDATE units SET code = name WHERE id > 500");
  prepare?.(shop);
  const { handlers } = new ErpService(() => shop.db, { pushExcept() {} }, { info() {}, warn() {}, error() {} });
  const page: Page = await browser.newPage({ viewport: viewport ?? { width: 1280, height: 800 } });
  await page.exposeFunction('askHost', async (channel: string, op: ErpWriteOp, createdBy?: number) => {
    if (channel === 'settings') return settings;
    if (channel === 'hydrate') return handlers.hydrate(caller);
    await beforeWrite?.(op);
    return handlers.write(caller, op, createdBy);
  });
  const problems: string[] = [];
  page.on('pageerror', (error) => problems.push(String(error)));
  page.on('console', (message) => message.type() === 'error' && problems.push(message.text()));
  await page.goto(url);
  await page.getByRole('button', { name: 'Save', exact: true }).waitFor();
  return { shop, page, problems };
}
