/*
 * Tries the page of account.tsx in a browser: signing in on a device that holds another user's
 * data, and the phone field with its list of countries. The page is served once for all tests, but
 * each test loads it anew. That matters because the page remembers whether its pretended disk is
 * full, and which phone number it shows.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { servePage, type ServedPage } from '../browser';

let served: ServedPage;
let page: Page;

beforeAll(async () => void (served = await servePage('tests/pages/account.tsx')));
afterAll(() => served?.close());
beforeEach(async () => {
  page = await served.browser.newPage();
  await page.goto(served.url);
  // Vitest runs a function that `beforeEach` returns once the test is over.
  return () => page.close();
});

it("asks before another user's data makes room, and says why when that fails", async () => {
  const dialog = page.getByRole('dialog');
  await page.getByRole('button', { name: 'Sign in' }).click();
  await dialog.getByText("This device holds amna's data").waitFor();
  await dialog.getByRole('button', { name: "Don't sign in" }).click();
  await dialog.waitFor({ state: 'detached' });

  await page.getByRole('button', { name: 'Sign in' }).click();
  await dialog.getByRole('button', { name: 'Put it away and sign in' }).click();
  await dialog.getByText('The disk is full. Free some space and try again.').waitFor();
  // The page's `takeOver` fails the first time and works the second. The open dialog may hide the
  // rest of the page from a search by role, so without `includeHidden` a wrong sign-in could go
  // unseen.
  expect(await page.getByRole('heading', { name: 'Shop of bilal', includeHidden: true }).count()).toBe(0);
  await dialog.getByRole('button', { name: 'Put it away and sign in' }).click();
  await page.getByRole('heading', { name: 'Shop of bilal' }).waitFor();
  await page.getByText("amna's data is put away", { exact: true }).waitFor();
});

it('keeps a phone number as it is typed and reports its national digits', async () => {
  const box = page.locator('#phone');
  const reported = page.locator('output');
  expect(await box.inputValue()).toBe('3001234567');
  await box.fill('');
  // The two spaces become one and the hyphen goes, which leaves "0300 76543219" in the box. What
  // is reported loses the space and the leading zero as well.
  await box.pressSequentially('0300  765-43219');
  expect([await box.inputValue(), await reported.textContent()]).toEqual(['0300 76543219', 'pk 92 30076543219']);
  await page.getByRole('button', { name: 'Another record' }).click();
  expect([await box.inputValue(), await reported.textContent()]).toEqual(['501234567', 'ae 971 501234567']);
});

it('finds a country by typing its name in the open list', async () => {
  const reported = page.locator('output');
  await page.getByRole('button', { name: 'Country: Pakistan +92' }).click();
  const chosen = page.getByRole('option', { selected: true });
  await chosen.waitFor();
  // The list's search by typing starts again after a pause, so the clock stands still unless the test moves it.
  await page.clock.install({ time: 0 });
  // After `install` the clock runs on from 0, so it is stopped at a time that it can't have
  // reached yet, one hour later.
  await page.clock.pauseAt(3_600_000);
  await page.keyboard.type('united s');
  expect(await reported.textContent()).toBe('us 1 3001234567');
  await expect
    .poll(
      () =>
        chosen.evaluate((option) => {
          // The chosen option has to be scrolled into view. One pixel either way allows for
          // rounding.
          const [row, list] = [option.getBoundingClientRect(), option.parentElement!.getBoundingClientRect()];
          return row.top >= list.top - 1 && row.bottom <= list.bottom + 1;
        }),
      { timeout: 30_000 },
    )
    .toBe(true);
  // Lets the pause pass. Otherwise "taiwan, c" would be added to "united s" and match no country.
  await page.clock.runFor(1200);
  await page.keyboard.type('taiwan, c');
  expect(await reported.textContent()).toBe('tw 886 3001234567');
  expect(
    await chosen.locator('img').evaluate((flag: HTMLImageElement) => flag.decode().then(() => flag.naturalWidth > 0)),
  ).toBe(true);
  await page.clock.resume();
  await page.keyboard.press('Enter');
  await page.getByRole('listbox').waitFor({ state: 'detached' });
  // The focus is back on the button that opened the list, and its label names the new country.
  expect(await page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe(
    'Country: Taiwan, China +886',
  );
});
