// Where a benchmark of the built program begins: a shop of any size on its computer, with the owner signed in.
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { connect, launch, type Browser, type Page } from 'puppeteer-core';
import { z } from 'zod';
import { databasePath } from '#main/db/database';
import { flush } from '#platform/files';
import { openTestDisplay } from '#platform/testDisplay';
import { findBrowser } from '../../tests/browser';
import { startNetworkPrinter, type NetworkPrinter } from '../../tests/networkPrinter';
import { ADDRESS, registerShop, startProgram, type Program } from '../../tests/program';
import { signInOwner } from '../../tests/shop';
import { acceptFunctions } from '../inPage';
import { replaceBooks, shopFile } from '../../tests/shops/shopFile';
import type { ShopSize } from '../../tests/shops/trade';
import { until } from './until';

/** A shop whose program isn't running. Each start is a morning like any other. */
export interface InstalledShop {
  size: ShopSize;
  databaseFile: string;
  printer: NetworkPrinter;
  /** `service` is the address of one that tills share. Without it, the shop has its accounts and books on its computer. */
  start(service?: string): Promise<RunningShop>;
  remove(): Promise<void>;
}

export interface RunningShop {
  /** When the process was started, by `performance.now()`. */
  startedAt: number;
  /** The main window. It may still be starting up. */
  office: Page;
  /** Resolves with the window that `open` makes the program open. It may still be starting up. */
  nextWindow(open: () => Promise<unknown>): Promise<Page>;
  stop(): Promise<HostCosts>;
}

/** What a run has cost the host: its longest pause in milliseconds, and its peak memory in megabytes. */
const HostCosts = z.object({ longestFreeze: z.number(), peakMemory: z.number() });
export type HostCosts = z.infer<typeof HostCosts>;

const PROBE = new URL('probe.mjs', import.meta.url).href;
// Without network events, which would send the driver a copy of every socket frame and double the times. Playwright
// can't switch them off. The protocol has no timeout, because `until` has one.
const UNSEEN = { networkEnabled: false, defaultViewport: null, protocolTimeout: 0 } as const;

/** Lends `work` a shop of each size, and removes them afterwards. */
export async function withShops<Name extends string, Result>(
  sizes: Record<Name, ShopSize>,
  work: (shops: Record<Name, InstalledShop>) => Promise<Result>,
): Promise<Result> {
  const shops: Record<string, InstalledShop> = {};
  try {
    for (const name in sizes) shops[name] = await installShop(sizes[name]);
    return await work(shops);
  } finally {
    for (const shop of Object.values(shops).reverse()) await shop.remove();
  }
}

/**
 * Installs the program with a shop. Its windows open on a display of their own, or in a headless browser where there is
 * no display.
 */
async function installShop(size: ShopSize): Promise<InstalledShop> {
  const file = await shopFile(size);
  const screen = await openTestDisplay();
  const display = screen && process.env.DISPLAY;
  const printer = await startNetworkPrinter();
  const env: Record<string, string> = { NODE_OPTIONS: `--import ${PROBE}` };
  const program = await startProgram({ display, env });
  const databaseFile = databasePath(program.dataFolder);
  let browser: Browser | undefined;

  const attach = async (): Promise<Page> => {
    browser = await (display ? ownBrowserOf(program) : headlessBrowserFor(program));
    return windowIn(browser, []);
  };
  const leave = async (): Promise<void> => {
    await (display ? browser?.disconnect() : browser?.close());
    browser = undefined;
  };
  const stop = async (): Promise<HostCosts> => {
    const costs = join(program.dataFolder, 'costs.json');
    await rm(costs, { force: true });
    await leave();
    await program.stop();
    return HostCosts.parse(JSON.parse(await readFile(costs, 'utf8')));
  };
  const remove = async (): Promise<void> => {
    await leave();
    await program.remove();
    printer.close();
    screen?.close();
  };

  try {
    await setUp(program, await attach(), printer);
    await stop();
    await replaceBooks(databaseFile, file);
    // Otherwise the first sale would wait until the disk has written the whole copy.
    await flush(databaseFile);
  } catch (error) {
    await remove();
    throw error;
  }

  return {
    size,
    databaseFile,
    printer,
    remove,
    async start(service = 'own') {
      env.API_BASE_URL = service;
      const startedAt = performance.now();
      await program.start(display);
      const office = await attach();
      const windows = [office];
      const nextWindow = async (open: () => Promise<unknown>): Promise<Page> => {
        await open();
        const opened = await windowIn(office.browser(), windows);
        windows.push(opened);
        return opened;
      };
      return { startedAt, office, nextWindow, stop };
    },
  };
}

async function ownBrowserOf(program: Program): Promise<Browser> {
  return connect({ browserURL: await until('the browser runs', program.browserUrl), ...UNSEEN });
}

async function headlessBrowserFor(program: Program): Promise<Browser> {
  const { executablePath, args } = await findBrowser();
  const userDataDir = join(program.dataFolder, 'browser');
  const browser = await launch({ executablePath, args: [...args, '--window-size=1366,768'], userDataDir, ...UNSEEN });
  const [address] = await program.said(ADDRESS);
  await (await browser.newPage()).goto(address);
  return browser;
}

/** A window that isn't among the known ones, once it has left its empty page for the program. */
async function windowIn(browser: Browser, known: readonly Page[]): Promise<Page> {
  const page = await until('a window shows the program', async () =>
    (await browser.pages()).find((one) => !known.includes(one) && /^https?:\/\/[^/]+\/(\?|$)/.test(one.url())),
  );
  await acceptFunctions(page);
  return page;
}

/** What the owner did on the first day: sign in, and add the receipt printer. */
async function setUp(program: Program, office: Page, { address }: NetworkPrinter): Promise<void> {
  const driver = await chromium.connectOverCDP(office.browser().wsEndpoint());
  const page = driver
    .contexts()[0]
    ?.pages()
    .find((one) => one.url() === office.url());
  if (!page) throw new Error('The window of the program is gone.');
  // Only a browser that somebody opens lets a test call the service.
  await (page.url().startsWith('https:') ? registerShop(program, page) : signInOwner(program, page));
  await page.evaluate(
    (at) => api?.printing.addPrinter({ name: 'Till', connectionType: 'network', address: at, isDefault: true }),
    address,
  );
  await driver.close();
}
