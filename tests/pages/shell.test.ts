/*
 * Drives the frame around the pages in a real browser: navigation, search, dialogs, theme, the
 * checkout window and the welcome. The tests share one server, but each gets a browser context of
 * its own, and with it fresh storage. Opening a window makes it the current page, which the short
 * helpers read, so a test that needs an earlier window has to keep what it was given for it.
 * Rights, view and theme go in through the query of the address.
 */
import type { BrowserContext, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { MAIN_NAV } from '#data/navigation/nav';
import { servePage, type ServedPage } from '../browser';
import { holdToasts } from './toasts';

let served: ServedPage;
let context: BrowserContext;
let page: Page;

beforeAll(async () => void (served = await servePage('tests/pages/shell.tsx')));
afterAll(() => served?.close());
// Windows of one context share local storage, which the tests with several windows build on.
// Closing the context afterwards closes all of them.
beforeEach(async () => void (context = await served.browser.newContext({ reducedMotion: 'reduce' })));
afterEach(() => context.close());

const SIZES = {
  phone: { width: 390, height: 800 },
  tablet: { width: 900, height: 800 },
  desktop: { width: 1280, height: 800 },
};

/** Opens a window and waits until the splash has gone. */
async function open(query = '', size: keyof typeof SIZES = 'desktop', greets = false): Promise<Page> {
  page = await context.newPage();
  page.setDefaultTimeout(15_000);
  await page.setViewportSize(SIZES[size]);
  // Runs before the scripts of the page on every load, so the welcome takes itself for already
  // shown and does not cover what is tested.
  if (!greets) await page.addInitScript(() => sessionStorage.setItem('tavo.betaNotice.shownThisSession', '1'));
  await page.goto(`${served.url}?${query}`);
  await holdToasts(page);
  await passSplash();
  return page;
}
/**
 * Waits for the page and then for the end of the splash. On a busy computer the splash may be gone before it could be
 * seen.
 */
async function passSplash(): Promise<void> {
  // This wait has to come first: a text that was never there counts as detached too, so the next
  // line alone would pass on a page that has drawn nothing yet.
  await page.locator('main').waitFor();
  await page.getByText('Starting up…').waitFor({ state: 'detached' });
}
const focusedName = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
/** A busy machine may take its time. */
const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 15_000 });
/**
 * Without exact, a name also matches as a part of a longer one, so Sale would find Sale Order as
 * well.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const title = () => page.locator('header h1').innerText();
/**
 * Has to be exact, or the button called Open the navigation would match too.
 */
const rail = () => page.getByLabel('Navigation', { exact: true });
// The text of a toast is in the page twice, the second time for screen readers.
const toast = (text: string) => page.getByText(text, { exact: true }).last().waitFor();
const withRights = (rights: object): string => `rights=${encodeURIComponent(JSON.stringify(rights))}`;

describe('the navigation', () => {
  it('opens every page from the folded rail', async () => {
    await open();
    for (const { label, submenu } of MAIN_NAV) {
      await rail().getByRole('button', { name: label, exact: true }).click();
      if (!submenu) expect(await title()).toBe(label);
      // The place is counted after the checkout entry has been taken out, because that one opens a
      // window instead of a page.
      for (const [place, sub] of (submenu ?? []).filter(({ key }) => key !== 'tavo').entries()) {
        // The menu is already open for the first entry. Choosing an entry closes it, so it is
        // opened again for each later one.
        if (place > 0) await rail().getByRole('button', { name: label, exact: true }).click();
        await page.getByRole('menuitem', { name: sub.label, exact: true }).click();
        expect(await title()).toBe(sub.label);
      }
    }
  });

  it('unfolds over the page on the section of the current page, and folds again', async () => {
    await open();
    await page.keyboard.press('Alt+4');
    const content = await page.getByRole('main').boundingBox();
    await button('Expand').click();
    await rail().getByRole('button', { name: 'Estimate/ Quotation' }).waitFor();
    // The box of the page has not moved or shrunk, so the unfolded rail lies over it instead of
    // pushing it aside.
    expect(await page.getByRole('main').boundingBox()).toEqual(content);
    await rail().getByRole('button', { name: 'Parties', exact: true }).click();
    await rail().getByRole('button', { name: 'Estimate/ Quotation' }).waitFor({ state: 'detached' });
    await rail().getByRole('button', { name: 'Loyalty Points' }).click();
    expect(await title()).toBe('Loyalty Points');
    // Escape, a click beside the rail and the shortcut of the search each have to fold it. The
    // next use of Expand is the proof, because it waits until a button of that name is there
    // again.
    await button('Expand').click();
    await page.keyboard.press('Escape');
    await button('Expand').click();
    await page.mouse.click(900, 600);
    await button('Expand').click();
    await page.keyboard.press('Control+f');
    await button('Expand').waitFor();
  });

  it('is walked with the keyboard, which keeps a place when the rail folds', async () => {
    await open();
    await rail().getByRole('button', { name: 'Home' }).focus();
    for (const key of ['ArrowDown', 'ArrowDown']) await page.keyboard.press(key);
    expect(await focusedName()).toBe('Items');
    for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
    await page.getByRole('menuitem', { name: 'Sale Order' }).press('Enter');

    await button('Expand').press('Enter');
    await rail().getByRole('button', { name: 'Payment-In' }).press('Enter');
    // After a choice in the unfolded rail the focus goes to the page itself.
    expect([await title(), await page.locator('main:focus').count()]).toEqual(['Payment-In', 1]);
    await button('Search settings').press('Enter');
    await page.getByPlaceholder('Search settings').press('Escape');
    // The search field is gone once the rail folds, so the focus needs another place in the rail
    // and must not be lost.
    expect(await focusedName()).toBe('Expand');
  });

  it('finds settings', async () => {
    await open();
    await button('Search settings').click();
    // The option that is found does not have a4 in its name, so the search has to look at more
    // than the names.
    await page.keyboard.type('a4');
    await page.getByRole('option', { name: 'Page Size' }).waitFor();
    await page.keyboard.press('Enter');
    expect(await title()).toBe('Settings');
  });

  it('is a drawer and a row of tabs on a phone', async () => {
    await open('', 'phone');
    await button('Reports').click();
    expect(await title()).toBe('Reports');
    await button('Open the navigation').click();
    await rail().getByRole('button', { name: 'Sale', exact: true }).click();
    await rail().getByRole('button', { name: 'Sale Order' }).waitFor();
    expect(await rail().getByRole('button', { name: 'TAVO' }).count()).toBe(0);
    await rail().getByRole('button', { name: 'Sale Order' }).click();
    await rail().waitFor({ state: 'detached' });
    expect(await title()).toBe('Sale Order');
    // The focus returns to the button that opened the drawer. The Enter that follows relies on
    // this, since it goes to whatever has the focus.
    await eventually(focusedName).toBe('Open the navigation');
    await page.keyboard.press('Enter');
    await rail().waitFor();
    await page.keyboard.press('Escape');
    await rail().waitFor({ state: 'detached' });
    await eventually(focusedName).toBe('Open the navigation');
  });

  it('opens the drawer on the section of the current page', async () => {
    await open('', 'phone');
    await button('Purchase').click();
    await button('Open the navigation').click();
    await rail().getByRole('button', { name: 'Payment-Out' }).waitFor();
  });

  it.each([
    ['phone', [0, 0, 0]],
    ['tablet', [1, 0, 0]],
    ['desktop', [1, 1, 1]],
  ] as const)('shows on a %s what there is room for', async (size, shown) => {
    await open('', size);
    // In the same order as the numbers in the table: search box, POS button, theme button. A
    // tablet shows only the first of them.
    const counts = [
      page.getByRole('combobox', { name: 'Search anything' }),
      button('POS'),
      page.getByRole('button', { name: /^Theme:/ }),
    ].map((one) => one.count());
    expect(await Promise.all(counts)).toEqual(shown);
    // The content is no wider than the window, so nothing scrolls sideways.
    expect(await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)).toBe(0);
  });
});

describe('the search', () => {
  it('is reached and used with the keyboard alone', async () => {
    await open();
    await page.keyboard.press('Control+f');
    await page.getByText('Suggested Pages').waitFor();
    await page.keyboard.type('sale');
    // Waits for the results before the arrow keys are used, since a list that is still changing
    // could move the choice.
    await page.getByRole('option', { name: 'Sale & Sons' }).waitFor();
    // Four steps down and one up make three down in all, which also tests the way back.
    for (let presses = 0; presses < 4; presses++) await page.keyboard.press('ArrowDown');
    await page.keyboard.press('ArrowUp');
    await page.keyboard.press('Enter');
    expect(await title()).toBe('Sale Return/ Credit Note');
    // The focus is in the page again, not on what is behind the search.
    expect(await page.locator('main:focus').count()).toBe(1);
    await page.keyboard.press('Control+f');
    await page.keyboard.type('nothing like it');
    await page.getByText('No matches for “nothing like it”').waitFor();
    await page.keyboard.press('Escape');
    await page.getByText('No matches for').waitFor({ state: 'detached' });
  });

  it('is reached under an Urdu keyboard layout too', async () => {
    await open();
    // On such a layout the F key gives another letter, so the shortcut has to go by the position
    // of the key. The event is built by hand, because both values must be set separately.
    await page.locator('main').dispatchEvent('keydown', { key: 'ف', code: 'KeyF', ctrlKey: true });
    expect(await focusedName()).toBe('Search anything');
  });

  it('opens the checkout in a window of its own', async () => {
    await open();
    await page.keyboard.press('Control+f');
    await page.keyboard.type('tavo');
    await page.keyboard.press('Enter');
    await page.locator('body[data-asked-for=checkout]').waitFor();
    // The main window stays on its page; only the mark on the body tells that the checkout was
    // asked for.
    expect(await title()).toBe('Home');
  });
});

it('keeps from a helper what their role may not view', async () => {
  // The right to add sales without the right to view them must open nothing: neither the rail, nor
  // the search, nor the quick menu may offer Sale.
  await open(withRights({ items: { view: true, add: true }, sale: { add: true } }));
  expect(
    await rail()
      .getByRole('button')
      .evaluateAll((all) => all.map((one) => one.getAttribute('aria-label'))),
  ).toEqual(['Expand', 'Items', 'Support Tickets']);
  // A shortcut still leads to a page that the rail does not show, so the page itself has to
  // refuse.
  await page.keyboard.press('Alt+8');
  await page.getByText("You don't have access to Reports").waitFor();
  await page.getByText('Your role (Helper)').waitFor();
  await page.keyboard.press('Control+f');
  await page.keyboard.type('sale');
  await page.getByText('No matches for').waitFor();
  await button('Quick add').click();
  // Waiting for the permitted entry proves that the menu is open. Otherwise the count of 0 below
  // would also hold for a closed one.
  await page.getByRole('menuitem', { name: 'Item', exact: true }).waitFor();
  expect(await page.getByRole('menuitem', { name: 'Sale Order' }).count()).toBe(0);
});

it('leaves the keyboard to the dialog that is open', async () => {
  await open();
  await button('Guide and more').click();
  await page.getByRole('menuitem', { name: 'Send feedback' }).click();
  await page.getByRole('textbox', { name: 'Your feedback' }).fill('Faster');
  await page.keyboard.press('Control+f');
  await page.keyboard.press('Alt+3');
  // Typed without focusing the field again: had one of the shortcuts taken the focus away, this
  // text would be missing from the feedback.
  await page.keyboard.type(', please');
  expect(await page.getByRole('textbox', { name: 'Your feedback' }).inputValue()).toBe('Faster, please');
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await title()).toBe('Home');
});

it('changes the theme for the next one and the page with it', async () => {
  await open('theme=light');
  // The name of the button tells both the present theme and the next one, so each name checks one
  // step of the round.
  await page.getByRole('button', { name: 'Theme: Light. Switch to Dark.' }).click();
  await page.locator('html[data-theme=dark]').waitFor();
  await page.getByRole('button', { name: 'Theme: Dark. Switch to System.' }).waitFor();
});

describe('the checkout window', () => {
  it('has no navigation, and shows other pages in the main window', async () => {
    // Kept here, because opening the checkout makes that window the current page.
    const main = await open();
    await open('view=tavo');
    await page.getByText('Fast checkout · scan or search to add items').waitFor();
    expect(await page.getByRole('button', { name: 'Exit Full Screen' }).count()).toBe(1);
    expect(await rail().count()).toBe(0);
    await page.keyboard.press('Alt+3');
    // The message appears in the checkout, while the page itself changes in the main window.
    await toast('Items is open in the main window');
    expect(await main.locator('header h1').innerText()).toBe('Items');
    await main.close();
    await page.keyboard.press('Alt+2');
    await toast('The main window is closed');
  });

  it('shows nothing to who may not sell', async () => {
    await open(`view=tavo&${withRights({ items: { view: true } })}`);
    await page.getByText("You don't have access to TAVO").waitFor();
    expect(await button('Go to Home').count()).toBe(0);
  });
});

it('shows the welcome once in each window, until it is switched off', async () => {
  // Has to come before the first window opens, so that the timers of every page run on this clock.
  await context.clock.install();
  await open('', 'desktop', true);
  const notice = () => page.getByRole('dialog', { name: 'Welcome to TAVO beta' });
  const staysAway = async (): Promise<void> => {
    // Moves the clock on by five seconds without waiting for them, so a welcome that comes with a
    // delay would be caught.
    await context.clock.runFor(5000);
    expect(await notice().count()).toBe(0);
  };
  // The button must have the focus by itself, since the Enter below is sent to no element in
  // particular.
  await button("Let's get started").and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Enter');
  await notice().waitFor({ state: 'detached' });
  // Loading anew keeps the session storage of the window, so the welcome stays away. A new window
  // starts with an empty one and shows it again.
  await page.reload();
  await passSplash();
  await staysAway();

  await open('', 'desktop', true);
  await page.getByLabel("Don't show this again").check();
  await button('Share feedback').click();
  await page.getByRole('textbox', { name: 'Your feedback' }).waitFor();
  await open('', 'desktop', true);
  await staysAway();

  // It also closes where another tab has filled the storage that they share.
  await page.evaluate(() => {
    // Also removes the choice made above, so that the welcome appears once more.
    localStorage.clear();
    // Fills the storage by halves, where every piece that fits stays. With room for 5,000,000
    // characters, 8,388,608 fail, 4,194,304 fit, and of the roughly 805,000 left the next to fit
    // are 524,288. Going down to 1 leaves next to no room for the choice.
    for (let size = 2 ** 23; size >= 1; size /= 2)
      try {
        localStorage.setItem(String(size), 'x'.repeat(size));
      } catch {
        // Then half of it.
      }
  });
  await open('', 'desktop', true);
  await page.getByLabel("Don't show this again").check();
  await button("Let's get started").click();
  await notice().waitFor({ state: 'detached' });
});

// The last number is how many of each control are expected. Viewing the settings is not enough;
// only the right to edit brings them up.
it.each([
  ['only sells', {}, 0],
  ['only views the settings too', { view: true }, 0],
  ['may change the settings', { view: true, edit: true }, 1],
])(
  'offers new tax rates and the invoice settings at the till by the right: a role that %s',
  async (_, settings, offered) => {
    await open(`view=tavo&${withRights({ sale: { view: true, add: true }, settings })}`);
    expect(await button('Invoice settings').count()).toBe(offered);
    await page.getByRole('combobox', { name: 'Tax' }).click();
    // None is always in the list, so seeing it proves that the list is open before the missing
    // entry is counted.
    await page.getByRole('option', { name: 'None' }).waitFor();
    expect(await page.getByRole('option', { name: '+ Add Tax' }).count()).toBe(offered);
  },
);
