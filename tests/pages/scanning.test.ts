/*
 * Plays a barcode scanner on a small till page and checks whether a code lands in the cart, in a
 * field or nowhere. The page is bundled in memory and loaded once for the whole run. The tests
 * therefore depend on their order: cart rows, typed prices and the count of submissions carry over
 * from one to the next.
 */
import { build } from 'esbuild';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { launchBrowser } from '../browser';
import { scan as scanInto } from '../till';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const bundle = build({
    entryPoints: ['tests/pages/scanning.tsx'],
    bundle: true,
    write: false,
    jsx: 'automatic',
    define: { 'process.env.NODE_ENV': '"production"' },
    // The database file of pages without a host, which this page never loads.
    external: ['*?url'],
  });
  browser = await launchBrowser();
  page = await browser.newPage();
  // A page with an address of its own, because random ids need a secure origin.
  await page.route('https://till.test/', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<!doctype html><body></body>' }),
  );
  await page.goto('https://till.test/');
  await page.addScriptTag({ content: (await bundle).outputFiles[0]?.text ?? '' });
});
afterAll(() => browser?.close());

/**
 * Reads quantity, name and price from the titles of the cart rows, followed by the word typed if
 * the price was edited. A row in which all of these are blank is left out.
 */
const rows = () =>
  page
    .locator('p')
    .evaluateAll((all) => all.map((row) => row.getAttribute('title') ?? '').filter((title) => title.trim()));
const field = (name: string) => page.getByLabel(name, { exact: true });

const scan = (code: string) => scanInto(page, code);

it('puts scans into the cart, and does not change the field that has the focus', async () => {
  await scan('8964000001');
  await expect.poll(rows).toEqual(['1 Soap 10']);

  await field('Price of Soap').focus();
  await scan('8964000002');
  await expect.poll(rows).toEqual(['1 Soap 10', '1 Tea 10']);
  expect(await field('Price of Soap').inputValue()).toBe('10');

  await field('Form').focus();
  await scan('8964000002');
  await expect.poll(rows).toEqual(['1 Soap 10', '2 Tea 10']);
  // The number box keeps its 7, and the Enter at the end of the scan has not submitted the form.
  expect([await field('Form').inputValue(), await page.locator('output').textContent()]).toEqual(['7', '0']);
});

it('takes only what must be a code for a scan where text could be meant', async () => {
  await field('Price of Soap').fill('');
  await scan('AB-125');
  await expect.poll(rows).toEqual(['1 Soap AB-125 typed', '2 Tea 10']);
  await field('Price of Soap').fill('125');
  await scan('4006381333931');
  // Of the two scans in this test only one may submit the form. AB-125 stays in the price box as
  // text, while the EAN-13 code is taken out again and leaves the 125 as it was.
  await expect.poll(() => page.locator('output').textContent()).toBe('1');
  expect(await rows()).toEqual(['1 Soap 125 typed', '2 Tea 10']);
});

it.each(['AB12', '123456', '1250'])('lets the unknown code %s into no number box', async (code) => {
  await field('Form').focus();
  await scan(code);
  expect(await field('Form').inputValue()).toBe('7');
});

// With 90 milliseconds between the keys, and again before Enter, digits that look like a short
// code have to stay in the price box.
it('does not take a person’s typing for a scan', async () => {
  await field('Price of Tea').fill('');
  await field('Price of Tea').pressSequentially('1250', { delay: 90 });
  await page.waitForTimeout(90);
  await page.keyboard.press('Enter');
  await expect.poll(rows).toEqual(['1 Soap 125 typed', '2 Tea 1250 typed']);
});

it('leaves scans to a field that is there for them', async () => {
  await field('Code').focus();
  await scan('8964000001');
  await expect.poll(() => field('Code').inputValue()).toBe('8964000001');
  // The code belongs to Soap, yet its quantity is still 1: the field got the scan instead of the
  // cart.
  expect(await rows()).toEqual(['1 Soap 125 typed', '2 Tea 1250 typed']);
});
