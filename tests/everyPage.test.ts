// Opens every page of the program, in light and dark, and fails on whatever the browser, React or axe complain of.
import { cp, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { AxeBuilder } from '@axe-core/playwright';
import type { BrowserContext, Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { build } from 'vite';
import { quickAddGroups } from '#app/shell/quickAdd';
import { findLabel } from '#data/navigation/nav';
import { REPORT_GROUPS } from '#data/navigation/reportGroups';
import { STOPS, fillShop, openStop, settle } from './everyStop';
import { BUILT, OWNER, passWelcome, verifyShop } from './program';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf, forgetOpenSales, scan } from './till';
import { startWebShop } from './webShop';

let folder: string;
let shop: Shop;
let office: Page;
let second: Page;

beforeAll(async () => {
  // The build lies inside the project, where the host finds its packages.
  const cache = join(BUILT, '..', '.cache');
  await mkdir(cache, { recursive: true });
  folder = await mkdtemp(join(cache, 'screens-'));
  await cp(join(BUILT, 'host'), join(folder, 'host'), { recursive: true });
  // This build contains React's warnings, which `npm run build` leaves out: Vite takes `NODE_ENV` from the test.
  await build({ logLevel: 'error', build: { outDir: join(folder, 'renderer') } });
  shop = await startShop({ built: folder });
  office = shop.office;
  listen(office.context());
  await office.evaluate(() => api!.settings.set({ appearance: { themeMode: 'system' } }));
  second = await shop.program.openPage();
  await passWelcome(second);
});
afterAll(async () => {
  await shop?.program.remove();
  if (folder) await rm(folder, { recursive: true, force: true });
});

/** Each complaint once, with the places where it was heard. */
const complaints = new Map<string, string[]>();
const places = new Map<Page, string>();

function complain(page: Page | null | undefined, text: string): void {
  const place = (page && places.get(page)) ?? 'at the start';
  complaints.set(text, [...(complaints.get(text) ?? []), place]);
}

/** A warning that Fluent UI itself causes. */
const OF_FLUENT = /does not recognize the .* reserveSelectedTabSpace/;

function listen(context: BrowserContext): void {
  context.on('console', (message) => {
    const text = message.text();
    if (['error', 'warning'].includes(message.type()) && !OF_FLUENT.test(text)) complain(message.page(), text);
  });
  context.on('weberror', (error) => complain(error.page(), String(error.error().stack)));
  context.on('requestfailed', (request) =>
    complain(request.frame().page(), `${request.url()}: ${request.failure()?.errorText}`),
  );
  context.on('response', (response) => {
    if (response.status() >= 400) complain(response.frame().page(), `${response.url()}: ${response.status()}`);
  });
}

/** The pages into which axe was loaded already. Loading it again would take longer than running it. */
const equipped = new WeakSet<Page>();

type Scheme = 'light' | 'dark';
const SCHEMES: readonly Scheme[] = ['light', 'dark'];

/** Looks at a page, or at one part of it, first in light and then in dark, where only the colours differ. */
async function inspect(page: Page, place: string, part?: string, schemes = SCHEMES): Promise<void> {
  for (const colorScheme of schemes) {
    places.set(page, `${place}, ${colorScheme}`);
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
    await page.locator(`html[data-theme=${colorScheme}]`).waitFor();
    await settle(page);
    const instead = page.getByText(/This \w+ (is coming soon|has stopped|could not be loaded)/);
    if (await instead.isVisible()) complain(page, await instead.innerText());

    if (colorScheme === 'light') for (const text of await nameless(page)) complain(page, text);
    const rules = colorScheme === 'dark' ? ['color-contrast'] : undefined;
    let found = await runAxe(page, part, rules);
    // Checks again what was found, because a button that is just being enabled still has the colours of a disabled one.
    if (found.length > 0) found = await settle(page).then(() => runAxe(page, part, rules));
    for (const text of found) complain(page, text);
  }
}

/** What a screen reader has to call by its name, beyond the fields that axe looks at. */
const NAMED = new Set(['button', 'link', 'image', 'grid', 'dialog', 'alertdialog', 'tablist']);

/** The elements that a screen reader finds no name for. */
async function nameless(page: Page): Promise<string[]> {
  const devTools = await page.context().newCDPSession(page);
  const { nodes } = await devTools.send('Accessibility.getFullAXTree');
  const found = nodes.filter(({ ignored, role, name }) => !ignored && NAMED.has(role?.value) && !name?.value);
  const texts = found.map(async ({ role, backendDOMNodeId }) => {
    const { outerHTML } = await devTools.send('DOM.getOuterHTML', { backendNodeId: backendDOMNodeId });
    return `A ${role?.value} without a name: ${outerHTML.slice(0, 300)}`;
  });
  return Promise.all(texts).finally(() => devTools.detach());
}

async function runAxe(page: Page, part?: string, rules?: string[]): Promise<string[]> {
  const axe = new AxeBuilder({ page, axeSource: equipped.has(page) ? ';' : undefined })
    // Frames are left out, because they hold pages to be printed.
    .options({ resultTypes: ['violations'], iframes: false })
    .setLegacyMode()
    // Fluent UI's invisible elements that keep the focus inside a dialog.
    .exclude('[data-tabster-dummy]');
  if (part) axe.include(part);
  if (rules) axe.withRules(rules);
  const { violations } = await axe.analyze();
  equipped.add(page);
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`));
}

/** Shows every page in turn, in two windows at once. */
async function walk(look: (page: Page, label: string) => Promise<void>): Promise<void> {
  const left = [...STOPS];
  await Promise.all(
    [office, second].map(async (page) => {
      for (let stop = left.shift(); stop; stop = left.shift()) {
        places.set(page, stop.label);
        await openStop(page, stop);
        await look(page, stop.label);
      }
    }),
  );
}

/** Looks at a page and at what can be opened there: its tabs, the menu of a row, and the forms that add something. */
async function openAll(page: Page, place: string): Promise<void> {
  const main = page.getByRole('main');
  const opened = new Set<string>();
  await eachTab(main, place, async (shown) => {
    await inspect(page, shown);
    const menu = main.getByRole('button', { name: 'Row actions' }).first();
    if (await menu.isVisible()) {
      await menu.click();
      await inspect(page, `${shown} ▸ Row actions`, '[role=menu]');
      await page.keyboard.press('Escape');
      await page.getByRole('menu').waitFor({ state: 'detached' });
    }
    const adding = main
      .getByRole('button', { name: /^(Add\b|New ticket)/, disabled: false })
      // Submit buttons are left out: they store the form that they stand in, and open none.
      .and(page.locator(':not([type=submit])'));
    for (const name of await adding.evaluateAll((all) => all.map((one) => one.ariaLabel ?? one.textContent.trim()))) {
      if (opened.has(name)) continue;
      opened.add(name);
      await main.getByRole('button', { name, exact: true }).first().click();
      await openForm(page, `${shown} ▸ ${name}`);
    }
  });
}

/** Looks at the form that is opening, and closes it. */
async function openForm(page: Page, place: string): Promise<void> {
  const form = page.getByRole('dialog');
  await form.waitFor({ timeout: 30_000 }).catch((cause: unknown) => {
    throw new Error(`"${place}" opened no form.`, { cause });
  });
  await eachTab(form, place, (shown) => inspect(page, shown, '[role=dialog]'));
  const close = form.getByRole('button', { name: 'Close', exact: true });
  if (await close.isVisible()) await close.click();
  else await page.keyboard.press('Escape');
  await form.waitFor({ state: 'detached' });
}

async function eachTab(within: Locator, place: string, look: (shown: string) => Promise<void>): Promise<void> {
  await look(place);
  const tabs = within.getByRole('tab');
  for (let index = 0; index < (await tabs.count()); index++) {
    const tab = tabs.nth(index);
    if ((await tab.getAttribute('aria-selected')) === 'true' || (await tab.isDisabled())) continue;
    await tab.click();
    await look(`${place} ▸ ${await tab.innerText()}`);
  }
}

/** Answers what was complained of since the last time, and where. */
function heard(): string[] {
  const list = [...complaints].map(([text, where]) => `${[...new Set(where)].join('; ')}\n${text}`);
  complaints.clear();
  return list;
}

it('opens every page of an empty shop', async () => {
  // In light only, because the test of the full shop checks the dark colours.
  await walk((page, label) => inspect(page, label, undefined, ['light']));
  expect(heard()).toEqual([]);
});

it.skipIf(process.env.QUICK)(
  'opens every page of a shop at work, with its tabs, menus and forms',
  async () => {
    await fillShop(shop);
    await walk(openAll);
    expect(heard()).toEqual([]);
    // About two hundred checks take this long on a busy computer.
  },
  400_000,
);

/**
 * The figures of a page that are cut off, and the menus that leave the window. Names may be cut, as they say the rest in
 * a tip.
 */
const misfits = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const isFigure = (text: string): boolean => /^[-+]?\s*(Rs\s?)?[-+]?[\d,]+(\.\d+)?%?$/.test(text.trim());
    const found: string[] = [];
    for (const element of document.querySelectorAll<HTMLElement>('body *')) {
      const { overflowX } = getComputedStyle(element);
      const text = element instanceof HTMLInputElement ? element.value : element.textContent;
      if (overflowX !== 'visible' && isFigure(text) && element.scrollWidth > element.clientWidth + 1)
        found.push(`The figure "${text}" is cut off.`);
    }
    for (const menu of document.querySelectorAll('[role=menu], [role=listbox], [role=tooltip], [role=dialog]')) {
      const { left, top, right, bottom } = menu.getBoundingClientRect();
      if (right > left && (left < -1 || top < -1 || right > innerWidth + 1 || bottom > innerHeight + 1))
        found.push(`A ${menu.role} leaves the window: ${[left, top, right, bottom].map(Math.round).join(' ')}`);
    }
    return found;
  });

it.each([
  { size: 'zoomed in to 150 %', enlarge: zoomIn },
  {
    size: 'in large text',
    enlarge: (page: Page) => page.evaluate(() => api!.settings.set({ appearance: { fontSize: 'lg' } })),
  },
])('fits every page into the window $size', async ({ enlarge }) => {
  for (const page of [office, second]) {
    await page.setViewportSize({ width: 1366, height: 768 });
    await enlarge(page);
  }
  const look = async (page: Page, place: string): Promise<void> => {
    places.set(page, place);
    await settle(page);
    for (const text of await misfits(page)) complain(page, text);
  };
  await walk(async (page, label) => {
    await look(page, label);
    const menu = page.getByRole('main').getByRole('button', { name: 'Row actions' }).last();
    if (!(await menu.isVisible())) return;
    await menu.click();
    await page.getByRole('menu').waitFor();
    await look(page, `${label} ▸ Row actions`);
    await page.keyboard.press('Escape');
  });
  await forgetOpenSales(office);
  const till = await shop.openTill();
  await till.setViewportSize({ width: 1366, height: 768 });
  await enlarge(till);
  for (const code of ['Generator', 'Sugar 1kg']) await scan(till, code);
  await expect.poll(() => cartOf(till)).toHaveLength(2);
  await look(till, 'Checkout');
  await till.close();
  await office.evaluate(() => api!.settings.set({ appearance: { fontSize: 'md' } }));
  for (const page of [office, second]) await page.keyboard.press('Control+0');
  expect(heard()).toEqual([]);
});

async function zoomIn(page: Page): Promise<void> {
  for (const step of [1.1, 1.25, 1.5]) {
    await page.keyboard.press('F10');
    const menus = page.getByRole('toolbar', { name: 'Application menu' });
    await menus.getByRole('button', { name: 'View', exact: true }).click();
    await page.getByRole('menuitem', { name: 'Zoom In' }).click();
    await expect.poll(() => page.evaluate(() => document.documentElement.style.zoom)).toBe(String(step));
  }
}

it('finds every report and every kind of record', async () => {
  const reports = REPORT_GROUPS.flatMap((group) => group.reports.map(({ label }) => label));
  const refs = shop.stored(`SELECT reference_no FROM sales UNION SELECT reference_no FROM purchases UNION
    SELECT reference_no FROM quotes`);
  const records = ['Ali Traders', 'Sugar 1kg', 'Beverages', 'Shop Rent', 'Meezan Savings', 'Bank Term Loan'];
  for (const name of [...reports, ...records, ...refs.flat().map(String)]) {
    places.set(office, `search for ${name}`);
    await office.getByRole('combobox', { name: 'Search anything' }).fill(name);
    await office.getByRole('option').filter({ hasText: name }).first().click();
    await office.getByRole('main').getByText(name).first().waitFor();
    if (reports.includes(name)) await inspect(office, name);
  }
  expect(heard()).toEqual([]);
});

it('leads from the quick-add menu to each page, and to the checkout in its window', async () => {
  for (const { key, label } of quickAddGroups(() => true).flatMap(({ items }) => items)) {
    await office.getByRole('button', { name: 'Quick add' }).click();
    const entry = office.getByRole('menuitem', { name: label, exact: true });
    if (key !== 'tavo') {
      await entry.click();
      expect(await office.locator('header h1').innerText()).toBe(findLabel(key));
      continue;
    }
    await forgetOpenSales(office);
    const [till] = await Promise.all([office.waitForEvent('popup'), entry.click()]);
    await till.getByLabel(SEARCH_BOX).waitFor();
    await inspect(till, 'Checkout');
    await scan(till, 'Sugar 1kg');
    await expect.poll(() => cartOf(till)).toEqual(['1 Sugar 1kg 140']);
    await inspect(till, 'Checkout with a sale');
    await till.close();
  }
  await office.getByRole('button', { name: 'Profile' }).click();
  await office.getByRole('menuitem').first().click();
  await inspect(office, 'Profile');
  await office.getByRole('button', { name: 'Resume Setup' }).click();
  await inspect(office, 'First steps');
  expect(heard()).toEqual([]);
});

it('opens the first screens of the browser build', async () => {
  const web = await startWebShop();
  onTestFinished(() => web.close());
  const page = await web.openPage();
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor();
  listen(web.context);
  await page.evaluate(() => {
    localStorage['tavo.settings.v1'] = JSON.stringify({ tour: { auto: false }, appearance: { themeMode: 'system' } });
  });
  await page.reload();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Forgot password?').waitFor();
  await inspect(page, 'Sign in');
  await button('Forgot password?').click();
  await inspect(page, 'Forgotten password');
  await page.reload();
  equipped.delete(page);
  await button('Create one').click();
  await inspect(page, 'Registration');
  await page.reload();
  equipped.delete(page);
  await verifyShop(web, page, OWNER);
  await page.getByRole('dialog', { name: 'Welcome to TAVO beta' }).waitFor();
  await inspect(page, 'Welcome');
  expect(heard()).toEqual([]);
});
