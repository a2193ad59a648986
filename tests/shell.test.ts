/*
 * Drives the built program in real windows to check its navigation, search, appearance, tips and
 * handling of drops. One program, started with its owner signed in, serves all tests, and each
 * test opens windows of its own at a chosen width and closes them at its end. Settings belong to
 * the program rather than to a window, so a language set in one test can carry over into the next.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { MAIN_NAV, SETTINGS_NAV_ITEM } from '#data/navigation/nav';
import { translate } from '#data/translations/translations';
import { OWNER, passWelcome, type Program } from './program';
import { startShop } from './shop';

let program: Program;

beforeAll(async () => {
  const shop = await startShop();
  program = shop.program;
  await shop.office.close();
});
afterAll(() => program?.remove());

/** All pages but the checkout, which opens a window of its own. */
const PAGES = [...MAIN_NAV, SETTINGS_NAV_ITEM]
  .flatMap(
    ({ label, submenu }) =>
      submenu?.map((sub, place) => ({ label: sub.label, unfold: place === 0 ? label : undefined })) ?? [
        { label, unfold: undefined },
      ],
  )
  .filter(({ label }) => label !== 'TAVO');

/**
 * Exact, because Playwright otherwise accepts any part of a name in any case: 'Items' would also
 * find 'Sale items'.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const title = (page: Page) => page.locator('header h1').innerText();

async function openWindow(width: number): Promise<Page> {
  const page = await program.openPage();
  await page.setViewportSize({ width, height: 800 });
  await passWelcome(page);
  return page;
}

it.each([
  { layout: 'phone', width: 390, opener: 'Open the navigation', themeMode: 'dark', language: 'ur', dir: 'rtl' },
  { layout: 'tablet', width: 900, opener: 'Expand', themeMode: 'light', language: 'fr', dir: 'ltr' },
  { layout: 'desktop', width: 1280, opener: 'Expand', themeMode: 'dark', language: 'ar', dir: 'rtl' },
] as const)(
  'on a $layout: signs in, opens every page, and changes its look in two windows',
  async ({ layout, width, opener, themeMode, language, dir }) => {
    const page = await openWindow(width);
    // The row before leaves its language behind, such as 'ur' after the phone, while the names and
    // titles below are English.
    await page.evaluate(() => globalThis.api?.settings.set({ appearance: { language: 'en' } }));
    await button(page, 'Profile').click();
    await page.getByRole('menuitem', { name: 'Sign out' }).click();
    await page.getByRole('textbox').first().fill(OWNER.email);
    await page.getByRole('textbox', { name: 'Password' }).fill(OWNER.password);
    await page.keyboard.press('Enter');
    await page.locator('header h1').waitFor();
    await passWelcome(page);

    // Looks only inside the navigation, as a button of the page itself may bear the same name and
    // Playwright refuses to click when two match.
    const entry = (window: Page, name: string) =>
      window.getByLabel('Navigation', { exact: true }).getByRole('button', { name, exact: true });
    for (const { label, unfold } of PAGES) {
      await button(page, opener).click();
      // Only the first entry of a submenu carries `unfold`; its siblings count on the group
      // staying open from one page to the next.
      if (unfold) await entry(page, unfold).click();
      await entry(page, label).click();
      expect(await title(page)).toBe(label);
    }

    // A phone has no search.
    if (layout !== 'phone') {
      await page.keyboard.press('Control+f');
      await page.keyboard.type('cheq');
      await page.keyboard.press('Enter');
      expect(await title(page)).toBe('Cheques');
      await page.keyboard.press('Control+f');
      await page.keyboard.press('Escape');
      await page.locator('main:focus').waitFor();
    }

    // Opened before the change, so this window has to hear of it from the other one instead of
    // loading it at its start.
    const second = await openWindow(width);
    await page.evaluate((appearance) => globalThis.api?.settings.set({ appearance }), { themeMode, language });
    for (const window of [page, second]) {
      await window.locator(`html[data-theme=${themeMode}][lang=${language}][dir=${dir}]`).waitFor();
      await button(window, opener).click();
      await entry(window, translate(language, 'Reports')).click();
      // Zero means that nothing sticks out sideways: content 400 wide in the phone's 390 would
      // give 10.
      expect(await window.evaluate(() => document.body.scrollWidth - innerWidth)).toBe(0);
      await window.close();
    }
  },
);

it('shows every entry of the navigation whole, whatever the language', async () => {
  const page = await openWindow(1366);
  await button(page, 'Expand').click();
  const nav = page.getByLabel('Navigation', { exact: true });
  // Answers the texts that don't fit: a span 120 wide whose text needs 135 is listed. Spans
  // without a width, hidden or laid out inline, are passed over.
  const cut = () =>
    nav.evaluate((entries) =>
      [...entries.querySelectorAll('span')]
        .filter((text) => text.children.length === 0 && text.clientWidth > 0 && text.scrollWidth > text.clientWidth)
        .map(({ textContent }) => textContent),
    );
  for (const language of ['en', 'ur', 'ar', 'es', 'fr'] as const) {
    await page.evaluate((to) => globalThis.api?.settings.set({ appearance: { language: to } }), language);
    for (const { label, submenu = [] } of MAIN_NAV.filter((entry) => entry.submenu)) {
      await nav.getByRole('button', { name: translate(language, label), exact: true }).click();
      // The entries must be unfolded before they are measured, since hidden ones would be passed
      // over.
      await nav.getByRole('button', { name: translate(language, submenu[0]?.label ?? ''), exact: true }).waitFor();
      expect(await cut(), language).toEqual([]);
    }
  }
  await page.evaluate(() => globalThis.api?.settings.set({ appearance: { language: 'en' } }));
  await page.close();
});

it('shows a tip only to a pointer that rests, not again after a click, and at one on what does nothing else', async () => {
  const page = await openWindow(1366);
  await page.evaluate(() => globalThis.api?.settings.set({ appearance: { language: 'en' } }));
  const items = button(page, 'Items').first();
  const tip = page.getByRole('tooltip').filter({ visible: true });
  const staysAway = async (): Promise<void> => {
    // Longer than a tip takes to show.
    await page.waitForTimeout(600);
    expect(await tip.count()).toBe(0);
  };
  await items.click();
  await staysAway();
  // The click has left the pointer on the button, so it must move off before a hover counts as a
  // new arrival.
  await page.mouse.move(700, 500);
  await items.hover();
  await tip.waitFor();
  // Presses in place while the tip is showing, so only the press can send it away.
  await page.mouse.down();
  await page.mouse.up();
  await staysAway();
  await button(page, 'Expand').click();
  await button(page, 'Utilities').click();
  await button(page, 'Import Data').click();
  await page.getByRole('note').first().click();
  await tip.waitFor();
  await page.close();
});

it('stays when a link or a file is dropped on it', async () => {
  const page = await openWindow(1366);
  // `dispatchEvent` answers false once a handler has prevented the default, here the browser's
  // opening of what is dropped. An event that isn't cancelable would always give true.
  const isKeptOut = await page.evaluate(() =>
    ['dragover', 'drop'].map(
      (type) => !document.body.dispatchEvent(new DragEvent(type, { cancelable: true, bubbles: true })),
    ),
  );
  expect(isKeptOut).toEqual([true, true]);
  await page.close();
});
