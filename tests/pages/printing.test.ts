/*
 * Drives the print dialog, the share dialog and the print previews in a real browser, and reads
 * back the jobs that the page's host was handed. One server serves the whole run, while each test
 * opens a page of its own and so begins with an empty list of jobs. Within a test the steps build
 * on each other, because the jobs pile up in that page.
 */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { servePage, type ServedPage } from '../browser';

let served: ServedPage;
let page: Page;

beforeAll(async () => void (served = await servePage('tests/pages/printing.tsx')));
afterAll(() => served?.close());
afterEach(() => page.close());

const button = (name: string) => page.getByRole('button', { name, exact: true });
// The text of a toast is in the page twice, the second time for screen readers.
const toast = (text: string) => page.getByText(text, { exact: true }).last().waitFor();
/**
 * The inner name is looked up in the page, where it is the global list; the function is sent there
 * as text and does not see the constant declared here.
 */
const jobs = () => page.evaluate(() => jobs);

async function open(show: string): Promise<void> {
  page = await served.browser.newPage({ viewport: { width: 900, height: 900 } });
  await page.goto(`${served.url}?show=${show}`);
  if (show !== 'preview') await button('Open').click();
}

describe('the print dialog', () => {
  it('sends a receipt to the default printer, and pages to one of the system', async () => {
    await open('dialog');
    await expect.poll(() => page.getByRole('combobox', { name: 'Printer' }).inputValue()).toBe('Till');
    await button('Print').click();
    await toast('Sale Invoice INV-7 · 1 copy');

    await button('Open').click();
    await page.getByRole('combobox', { name: 'Printer' }).selectOption('Laser');
    await page.getByLabel('Copies').fill('2');
    await page.getByLabel('Copies').press('Tab');
    await button('Print').click();
    await toast('Sale Invoice INV-7 · 2 copies');

    await button('Open').click();
    await page.getByRole('combobox', { name: 'Printer' }).selectOption('Save as PDF');
    await button('Export PDF').click();
    await toast('Receipt ready to save as PDF');
    // One job for each copy, in the order they were sent. The PDF comes out twice as well,
    // although Copies is not filled in again after the dialog was reopened.
    expect(await jobs()).toEqual([
      ['Till', true],
      ['Laser', true],
      ['Laser', true],
      ['dialog', true],
      ['dialog', true],
    ]);
  });

  it('keeps the printer that was picked before the system has listed them anew', async () => {
    await open('dialog');
    const printer = page.getByRole('combobox', { name: 'Printer' });
    await expect.poll(() => printer.inputValue()).toBe('Till');
    await button('Cancel').click();
    await page.evaluate(() => {
      const { printing } = api!;
      const list = printing.listSystemPrinters;
      // The first function is kept in a constant, because reading it from its property here would
      // call this wrapper again without end. The second of delay leaves time to pick Laser before
      // Attic turns up.
      printing.listSystemPrinters = async () => {
        await new Promise((done) => setTimeout(done, 1000));
        return [...(await list()), { name: 'Attic', displayName: 'Attic', isDefault: false, status: 0 }];
      };
    });
    await button('Open').click();
    await printer.selectOption('Laser');
    await printer.getByText('Attic').waitFor({ state: 'attached' });
    expect(await printer.inputValue()).toBe('Laser');
  });

  it('shows the stored total and what is still unpaid', async () => {
    await open('dialog');
    const receipt = page.locator('.roll');
    await receipt.getByText('Walk-in').waitFor({ state: 'detached' });
    expect(await receipt.innerText()).toMatch(/Total\s+1,180.00\s+Received\s+1,000.00\s+Balance\s+180.00/);
  });

  it('hands the page on for sharing', async () => {
    await open('dialog');
    await button('Share').click();
    await page.getByRole('heading', { name: 'Share Sale Invoice' }).waitFor();
    await button('Download PDF').click();
    await toast('Opening print / Save as PDF…');
    expect(await jobs()).toEqual([['dialog', true]]);
  });
});

// The local number 0300 1112233 must come out as 923001112233, with 92 in place of its leading 0.
// Text and link are joined by a line break, a blank line or a space, depending on the channel.
it.each([
  ['WhatsApp', 'https://wa.me/923001112233?text=Here%20is%20your%20invoice.%0Ahttps%3A%2F%2Fexample.com%2F7'],
  ['Email', 'mailto:?subject=Your%20invoice&body=Here%20is%20your%20invoice.%0A%0Ahttps%3A%2F%2Fexample.com%2F7'],
  ['SMS', 'sms:923001112233?body=Here%20is%20your%20invoice.%20https%3A%2F%2Fexample.com%2F7'],
])('shares by %s', async (channel, url) => {
  await open('share');
  await button(channel).click();
  await expect.poll(jobs).toEqual([url]);
});

it('previews the whole sample, however long the paper is', async () => {
  await open('preview');
  for (const [tab, sheet] of [
    ['thermal', '.receipt'],
    ['regular', '.invoice'],
  ] as const) {
    await page.evaluate((mode) => setPrintSettings({ tab: mode }), tab);
    // Half a pixel above the 400 of the frame allows for rounding.
    await expect.poll(async () => (await page.locator(sheet).boundingBox())?.height).toBeLessThanOrEqual(400.5);
    const box = await page.locator(sheet).boundingBox();
    // The larger side must nearly fill the frame, so that a sheet shrunk too far fails: 283 by 400
    // would pass, 200 by 283 would not.
    expect(Math.max(box?.height ?? 0, box?.width ?? 0)).toBeGreaterThan(390);
  }
});
