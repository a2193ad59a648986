// Opens the build without a host in a browser, with a service of its own.
import Database from 'better-sqlite3';
import type { BrowserContext, Page } from 'playwright-core';
import { startBrowserBuildServer } from '#main/browserBuild/browserBuildServer';
import { NO_OUTSIDE_ADDRESSES } from '#shared/deployment/deployment';
import { connectionTo } from '#device/database/testPhone';
import { launchBrowser, newWindow } from './browser';
import { addButton } from './listPages';
import { startService, type Service } from './service';

const PATIENCE_MS = 60_000;

export interface WebShop extends Service {
  origin: string;
  context: BrowserContext;
  /** One more page of the program in the same browser. */
  openPage(path?: string): Promise<Page>;
  /** What the browser has stored of the shop, each row as the list of its values. */
  stored(sql: string): Promise<unknown[]>;
  close(): Promise<void>;
}

/** With `phone`, the pages find the interface of the phone app, with this database behind it. */
export async function startWebShop({ phone }: { phone?: Database.Database } = {}): Promise<WebShop> {
  const service = await startService();
  const { cloud } = service;
  const web = await startBrowserBuildServer({
    port: 0,
    cloud: cloud.origin,
    deployment: { apiKey: '', googleWebClientId: '', hasOwnAccounts: true, outside: NO_OUTSIDE_ADDRESSES },
  });
  const viewport = phone ? { width: 390, height: 800 } : { width: 1366, height: 768 };
  const context = await (await launchBrowser()).newContext({ viewport, reducedMotion: 'reduce' });
  if (phone) await givePhone(context, phone);
  context.setDefaultTimeout(PATIENCE_MS);
  await context.addInitScript(() => (localStorage['tavo.settings.v1'] ??= JSON.stringify({ tour: { auto: false } })));

  return {
    ...service,
    origin: web.origin,
    context,
    async openPage(path = '/') {
      const page = await newWindow(context);
      await page.goto(web.origin + path);
      return page;
    },
    async stored(sql) {
      // A picture of the same origin has access to the same storage, and the program doesn't run there.
      const page = await newWindow(context);
      await page.goto(`${web.origin}/icon.svg`);
      const db = new Database(Buffer.from(await page.evaluate(readImage), 'base64'));
      await page.close();
      try {
        return db.prepare(sql).raw().all();
      } finally {
        db.close();
      }
    },
    async close() {
      await context.browser()?.close();
      await web.close();
      await cloud.close();
    },
  };
}

async function givePhone(context: BrowserContext, db: Database.Database): Promise<void> {
  const connection = connectionTo(db);
  // Playwright passes functions to a page one by one, with plain values only.
  await context.exposeFunction('queryPhone', connection.query);
  await context.exposeFunction('executeOnPhone', connection.execute);
  await context.exposeFunction('executeSetOnPhone', connection.executeSet);
  await context.addInitScript(`
    isPhoneShell = true;
    const connection = { open: async () => {}, query: queryPhone, execute: executeOnPhone, executeSet: executeSetOnPhone };
    phonePlugins = { Sqlite: { findConnection: async () => connection } };
  `);
}

/** Runs in a page, and answers the stored image of its database. */
async function readImage(): Promise<string> {
  const opening = indexedDB.open('tavo.database');
  await new Promise((done) => (opening.onsuccess = done));
  const reading = opening.result.transaction('pieces').objectStore('pieces').getAll();
  await new Promise((done) => (reading.onsuccess = done));
  opening.result.close();
  const image = await new Blob(reading.result as BlobPart[]).arrayBuffer();
  let text = '';
  for (const byte of new Uint8Array(image)) text += String.fromCharCode(byte);
  return btoa(text);
}

/** Adds an item from the list of items, with a category and a unit of its own. */
export async function addTea(page: Page, stock: number): Promise<void> {
  const box = (name: string) => page.getByRole('textbox', { name });
  /** Fills the small form that adds a new record to a list. */
  const fillNew = async (fields: Record<string, string>): Promise<void> => {
    for (const [name, text] of Object.entries(fields)) await box(name).fill(text);
    await page.keyboard.press('Enter');
    await box(Object.keys(fields)[0]!).waitFor({ state: 'detached' });
  };
  await addButton(page, 'Add Item').click();
  await box('Item Name').fill('Green tea');
  await page.getByRole('combobox', { name: 'Category' }).click();
  await page.getByRole('option').first().click();
  await fillNew({ 'Category Name': 'Drinks' });
  await page.getByRole('button', { name: 'Select Unit' }).click();
  await fillNew({ 'Unit Name': 'Packet', 'Short Name': 'Pkt' });
  await page.getByRole('dialog').last().getByRole('button', { name: 'Save' }).click();
  await box('Purchase Price').fill('200');
  await box('Sale Price').fill('250');
  await page.getByRole('tab', { name: 'Stock' }).click();
  await box('Opening Quantity').fill(String(stock));
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}
