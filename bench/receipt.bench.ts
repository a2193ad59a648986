/*
 * Measures two waits for a printed receipt and gives both as ratios with a limit. One prints the
 * same page ten times through one browser, and sets the nine later times against the first. The
 * other runs a whole shop with a till and a network printer, and sells the same item with a photo
 * as logo and with none. Both work in temporary folders, which they remove at the end.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { systemClock } from '#main/clock/clock';
import { openPages } from '#platform/pages';
import { sampleDoc } from '#shared/printing/document';
import { printPage } from '#shared/printing/printPage';
import { DEFAULTS } from '#shared/settings/defaults';
import { findBrowser } from '../tests/browser';
import { openListPage } from '../tests/listPages';
import { startNetworkPrinter } from '../tests/networkPrinter';
import { takePhoto } from '../tests/phonePhoto';
import { startShop } from '../tests/shop';
import { SEARCH_BOX } from '../tests/till';
import { byTurns, compare, type Benchmark, type Comparison } from './benchmark';
import { until } from './program/until';

/** Printing a page once the browser runs, to printing the first one. */
async function nextToFirst(): Promise<Comparison> {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-bench-'));
  const pages = openPages({ ...(await findBrowser()), folder, after: systemClock.after });
  const { html } = printPage(DEFAULTS, sampleDoc(), {});
  const times: number[] = [];
  for (let turn = 0; turn < 10; turn++) {
    const start = performance.now();
    await pages.toPdf(html);
    times.push(performance.now() - start);
  }
  await pages.close();
  rmSync(folder, { recursive: true, force: true });
  // Times of 400, 150 and 160 ms would give 400 as the first and the other two as next. A missing
  // first time would be NaN, and a ratio of NaN is never within a limit.
  const [first = NaN, ...next] = times;
  return compare(next, [first]);
}

/** From the key that saves a sale to its whole receipt at the printer: with an owner's photo as logo, and with none. */
async function photoToNoLogo(): Promise<Comparison> {
  const home = mkdtempSync(join(tmpdir(), 'tavo-bench-'));
  const printer = await startNetworkPrinter();
  const shop = await startShop({ env: { HOME: home } });
  try {
    writeFileSync(join(home, 'photo.jpg'), await takePhoto(shop.office));
    await shop.addItems(['Tea']);
    const [[itemId]] = shop.stored('SELECT id FROM products') as [[number]];
    await shop.write({ kind: 'adjustStock', itemId, delta: 1000 });
    await shop.office.evaluate(
      (address) => api!.printing.addPrinter({ name: 'Till', connectionType: 'network', address, isDefault: true }),
      printer.address,
    );
    await openListPage(shop.office, 'Grow Your Business', 'Business Profile Manager');
    await shop.office.getByRole('button', { name: 'Upload Logo' }).click();
    await shop.office.getByRole('dialog').getByText('photo.jpg').dblclick();
    await shop.office.getByText('Logo updated').first().waitFor();
    // The upload has stored the logo in its final form. Reading it back lets each round switch
    // logos by a setting alone, without another upload.
    const [logo, none] = await shop.office.evaluate(async () => [(await api!.settings.get()).vals.companyLogo, '']);
    const till = await shop.openTill();

    const { large, small } = await byTurns(12, { large: logo, small: none }, async (companyLogo) => {
      await shop.office.evaluate((value) => api!.settings.set({ vals: { companyLogo: value } }), companyLogo);
      const price = till.getByLabel('Price/Unit').first();
      // The last sale must have left the cart first. Otherwise its price of 250 would pass for the
      // new item's, and F2 could come too early.
      await until('the cart is empty', async () => (await price.inputValue()) !== '250');
      await till.getByLabel(SEARCH_BOX).fill('Tea');
      await till.getByLabel(SEARCH_BOX).press('Enter');
      await until('the item is in the cart', async () => (await price.inputValue()) === '250');
      // Counted before the key is pressed, so that an earlier receipt can't end the wait.
      const before = printer.arrivals.length;
      const start = performance.now();
      await till.keyboard.press('F2');
      await until('the receipt is printed', async () => printer.arrivals.length > before);
      // The arrival time comes from the printer's own list, so the wait's delay in noticing it
      // isn't counted.
      return (printer.arrivals.at(-1) ?? NaN) - start;
    });
    return compare(large, small);
  } finally {
    printer.close();
    // The program has the folder as its home, so it goes first.
    await shop.program.remove();
    rmSync(home, { recursive: true, force: true });
  }
}

export const benchmarks: Benchmark[] = [
  { name: "receipt: with an owner's photo as logo to one without a logo", limit: 1.3, measure: photoToNoLogo },
  { name: 'receipt: next page to the first, which starts the browser', limit: 0.5, measure: nextToFirst },
];
