/*
 * Checks what the office page shows while its history is still loading, when loading fails, and
 * when the host has been started anew. An init script wraps the host's historySlice, and the
 * page's global variable slices decides whether a call waits, throws or goes through. The tests
 * change that variable from outside through letSlices. They share one shop and one page, and the
 * second test starts from the loaded home page that the first leaves behind.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { sellSoap } from './till';

declare global {
  /** How the host answers when the page asks for a slice of the history. */
  var slices: 'wait' | 'fail' | 'come';
}

let shop: Shop;
let office: Page;

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Soap']);
  await shop.write({ kind: 'createParty', form: { name: 'Inv-entive Traders', openingBalance: 40 } });
  await sellSoap(await shop.openTill(), 'INV-1');
  await office.addInitScript(() => {
    let given: HostApi | undefined;
    globalThis.slices = 'wait';
    // The setter catches the moment when the host's api is put on the page, so the wrapper is in
    // place before other code can read it.
    Object.defineProperty(globalThis, 'api', {
      get: () => given,
      set(api: HostApi) {
        const { historySlice } = api.erp;
        api.erp.historySlice = async (table, keys) => {
          // Looks again every 20 ms, so calls that are already waiting go on by themselves once
          // the test changes the variable.
          while (slices === 'wait') await new Promise((resolve) => setTimeout(resolve, 20));
          if (slices === 'fail') throw new Error('The disk cannot be read.');
          return historySlice(table, keys);
        };
        given = api;
      },
    });
  });
  await office.reload();
  await passWelcome(office);
});
afterAll(() => shop?.program.remove());

const letSlices = (fate: typeof slices) => office.evaluate((next) => void (slices = next), fate);
const progress = () => office.getByRole('progressbar', { name: 'Loading your history' });
const homePage = () => office.locator('[data-tour="home-widgets"]');
const found = () => office.getByRole('listbox', { name: 'Search results' });

it('keeps pages and the search from a history that is not whole, while the tills sell', async () => {
  await progress().waitFor();
  expect(await homePage().count()).toBe(0);
  await office.getByRole('combobox', { name: 'Search anything' }).fill('INV-');
  await found().getByText('Still loading your history').waitFor();
  await sellSoap(await shop.openTill(), 'INV-2');
  // The customer's name matches the search too, which shows that the search works. Neither INV-1
  // from before the reload nor INV-2 from just now may be listed yet.
  expect(await found().getByRole('option').allInnerTexts()).toEqual(['Inv-entive Traders\nCustomer']);

  await letSlices('come');
  await homePage().waitFor();
  await expect
    .poll(() =>
      found()
        .getByRole('option')
        .filter({ hasText: /INV-[12]/ })
        .count(),
    )
    .toBe(2);
  await found().getByText('Customer · Rs 40').waitFor();
  await office.keyboard.press('Escape');
});

it('loads again behind the gate when the host was started anew, and offers another try when that fails', async () => {
  // A handle to this very element, not a locator: a locator would also find a rebuilt page, and
  // the last check would prove nothing.
  const shown = await homePage().elementHandle();
  // Set before the restart, or the new load could be over before the progress bar is seen.
  await letSlices('wait');
  await shop.program.kill();
  await shop.program.start();
  await progress().waitFor();
  expect(await homePage().isVisible()).toBe(false);

  await letSlices('fail');
  await office.getByText('The disk cannot be read.').waitFor();
  await letSlices('come');
  await office.getByRole('button', { name: 'Try again' }).click();
  await homePage().waitFor();
  // The page wasn't built anew, so it has kept what was entered there.
  expect(await shown?.isVisible()).toBe(true);
});
