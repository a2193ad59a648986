// Puts all pages side by side, so that a page which looks unlike the others shows at a glance.
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { SETTINGS_CATS } from '#data/navigation/settingsCategories';
import { STOPS, openStop, settle } from './everyStop';
import { fillBusyShop } from './busyShop';
import { startShop, type Shop } from './shop';
import { scan } from './till';

const FOLDER = join('.cache', 'sheet');
/**
 * The width can be given as the first argument of the command, to see the pages in another size.
 */
const SCREEN = { width: Number(process.argv[2] ?? 1366), height: 768 };
const COLUMNS = 4;
const ON_A_SHEET = 16;
const SCHEMES = ['light', 'dark'] as const;

/**
 * `take` adds to this list and `sheets` reads it, so the sheets can only be made after all
 * pictures are taken.
 */
const pictures: { name: string; file: string; scheme: string }[] = [];

await mkdir(FOLDER, { recursive: true });
const shop = await startShop();
try {
  const { office } = shop;
  await office.setViewportSize(SCREEN);
  // With the theme left to the system, the colour scheme that `take` emulates decides between
  // light and dark.
  await office.evaluate(() => api!.settings.set({ appearance: { themeMode: 'system' } }));
  // The empty pages have to come first, since the shop is filled right after and isn't emptied
  // again.
  await everyPage(office, 'empty');
  await fillBusyShop(shop);
  await everyPage(office, 'at work');
  await everySetting(office);
  await checkout(shop);
  for (const scheme of SCHEMES) await sheets(office, scheme);
} finally {
  await shop.program.remove();
}

async function everyPage(office: Page, state: string): Promise<void> {
  for (const stop of STOPS) {
    await openStop(office, stop);
    await take(office, `${stop.label}, ${state}`);
  }
}

async function everySetting(office: Page): Promise<void> {
  await openStop(office, { label: 'Settings' });
  for (const { label } of SETTINGS_CATS) {
    await office.getByRole('main').getByRole('tab', { name: label, exact: true }).click();
    await take(office, `Settings, ${label}`);
  }
}

async function checkout({ openTill }: Shop): Promise<void> {
  const till = await openTill();
  await till.setViewportSize(SCREEN);
  await take(till, 'Checkout, empty');
  for (const item of ['Sugar 1kg', 'Generator', 'Cooking Oil 5L']) {
    await scan(till, item);
    // Waits until the item stands in a row, so that the next scan doesn't start while this one is
    // still being handled.
    await till.locator(`input[aria-label=Item][value="${item}"]`).waitFor();
  }
  await take(till, 'Checkout, at work');
  await till.close();
}

async function take(page: Page, name: string): Promise<void> {
  // Away from the entry that was clicked, whose name would lie over the page.
  await page.mouse.move(SCREEN.width - 1, SCREEN.height - 1);
  await page.getByRole('tooltip').waitFor({ state: 'detached' });
  for (const scheme of SCHEMES) {
    await page.emulateMedia({ colorScheme: scheme, reducedMotion: 'reduce' });
    // The program sets its theme on its own after the emulated scheme changes. Without this wait,
    // a picture could still show the scheme before.
    await page.locator(`html[data-theme=${scheme}]`).waitFor();
    await settle(page);
    // Each run of other characters becomes one dash, so "Checkout, at work" is saved as
    // Checkout-at-work-light.png. Names that differ only in such characters would overwrite each
    // other's file.
    const file = join(FOLDER, `${name.replace(/\W+/g, '-')}-${scheme}.png`);
    await page.screenshot({ path: file });
    pictures.push({ name, file, scheme });
  }
}

/** The pictures of one scheme, side by side on as many sheets as can still be read. */
async function sheets(office: Page, scheme: string): Promise<void> {
  const own = pictures.filter((one) => one.scheme === scheme);
  // The page is half as wide as four pictures, 2732 pixels for a width of 1366, so each one is
  // shown at slightly less than half its size.
  const page = await office
    .context()
    .browser()!
    .newPage({ viewport: { width: (COLUMNS * SCREEN.width) / 2, height: 1 } });
  // Sixteen pictures make four rows. With 40 of them, the sheets hold 16, 16 and 8, and `start`
  // values of 0, 16 and 32 give the numbers 1, 2 and 3.
  for (let start = 0; start < own.length; start += ON_A_SHEET) {
    const figures = own.slice(start, start + ON_A_SHEET).map(async ({ name, file }) => {
      // The pictures are put into the markup itself, so the page doesn't have to load any file.
      const data = (await readFile(file)).toString('base64');
      return `<figure><img src="data:image/png;base64,${data}"><figcaption>${name}</figcaption></figure>`;
    });
    // `Promise.all` keeps the order of the list, whichever file is read first.
    await page.setContent(`<style>
      body { display: grid; grid-template-columns: repeat(${COLUMNS}, 1fr); gap: 12px; font: 16px sans-serif }
      figure { margin: 0 }
      img { width: 100%; outline: 1px solid grey }
    </style>${(await Promise.all(figures)).join('')}`);
    const path = join(FOLDER, `sheet-${scheme}-${start / ON_A_SHEET + 1}.png`);
    await page.screenshot({ path, fullPage: true });
    console.log(path);
  }
  await page.close();
}
