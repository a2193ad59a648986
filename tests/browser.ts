import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright-core';
import react from '@vitejs/plugin-react';
import { build, preview, type InlineConfig, type PreviewOptions } from 'vite';
import { findProgram } from '#platform/programs';
import { installedBrowser } from './packagedBrowser';

/** The browser to test with: `CHROME_PATH`, else an installed one, else the headless one that comes as a package. */
export async function findBrowser(): Promise<{ executablePath: string; args: string[] }> {
  const executablePath = installedBrowser();
  if (executablePath) return { executablePath, args: ['--no-sandbox'] };

  const { default: packaged } = await import('@sparticuz/chromium');
  // Without the package's own arguments: they run everything in one process, which ends when the first page is closed.
  return { executablePath: await packaged.executablePath(), args: ['--no-sandbox'] };
}

/**
 * A headless browser for a test. The caller closes it. One that is only made for pages is taken first: a whole browser
 * spends more time on its own buttons and menus, which nobody sees, than on the page.
 */
export async function launchBrowser(): Promise<Browser> {
  const shell = process.env.CHROME_PATH ? undefined : findProgram('chromium-headless-shell');
  const found = shell ? { executablePath: shell, args: ['--no-sandbox'] } : await findBrowser();
  return chromium.launch({ ...found, headless: true });
}

/** An empty page in a window of its own. A tab would cover the other pages, which then paint only once a second. */
export async function newWindow(context: BrowserContext): Promise<Page> {
  const [other] = context.pages();
  if (!other) return context.newPage();
  const session = await context.newCDPSession(other);
  const { browserContextId } = (await session.send('Target.getTargetInfo')).targetInfo;
  await session.detach();

  const browser = await context.browser()!.newBrowserCDPSession();
  const url = `about:blank#${randomUUID()}`;
  const [page] = await Promise.all([
    context.waitForEvent('page', (opened) => opened.url() === url),
    browser.send('Target.createTarget', { url, newWindow: true, browserContextId }),
  ]);
  await browser.detach();
  return page;
}

/** The page finds what a browser shows that keeps no data for its address. */
export const refuseStorage = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    const refuse = {
      get: () => {
        throw new DOMException('Access is denied for this document.', 'SecurityError');
      },
    };
    Object.defineProperties(window, { localStorage: refuse, sessionStorage: refuse });
  });

/** A page of the screens by itself, and a browser to open it with. */
export interface ServedPage {
  browser: Browser;
  url: string;
  close(): Promise<void>;
}

/**
 * Builds a page, or a script of `tests/pages` as one, and serves it from a temporary folder, so that tests that run at the
 * same time don't overwrite each other's build.
 */
export async function servePage(page: string, { proxy }: Pick<PreviewOptions, 'proxy'> = {}): Promise<ServedPage> {
  const html = page.replace(/\w+\.tsx$/, 'page.html');
  const folder = await mkdtemp(join(tmpdir(), 'page-'));
  // Without the project's Vite settings, which also build the program's other pages: an error in one of those must not
  // fail this test.
  const settings: InlineConfig = {
    configFile: false,
    root: dirname(html),
    logLevel: 'error',
    plugins: [react()],
    resolve: { tsconfigPaths: true },
    define: { 'import.meta.env.PAGE': JSON.stringify(basename(page)) },
    build: {
      outDir: folder,
      emptyOutDir: true,
      target: 'esnext',
      chunkSizeWarningLimit: 4000,
      rolldownOptions: { input: html },
    },
    preview: { port: 0, host: '127.0.0.1', proxy },
  };
  await build(settings);
  const [browser, server] = await Promise.all([launchBrowser(), preview(settings)]);
  return {
    browser,
    url: new URL(basename(html), server.resolvedUrls?.local[0]).href,
    close: async () => {
      await browser.close();
      await server.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
