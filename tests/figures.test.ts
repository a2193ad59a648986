// Goes to every box for a figure in the program, in each way there is, and types over what it holds.
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { STOPS, fillShop, openStop, settle } from './everyStop';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';

let shop: Shop;
let windows: Page[];

beforeAll(async () => {
  shop = await startShop();
  await fillShop(shop);
  await shop.office.evaluate(() => api!.settings.set({ toggles: { gen_confirm: false } }));
  windows = [shop.office, ...(await Promise.all([1, 2].map(() => shop.program.openPage())))];
  await Promise.all(windows.slice(1).map(passWelcome));
  await Promise.all(windows.map((page) => page.emulateMedia({ reducedMotion: 'reduce' })));
});
afterAll(() => shop?.program.remove());

/** What opens a form, as far as it may hold figures. */
const OPENS_FORM = /^(Add|Adjust|Edit|Reduce|Make|Withdraw|View \/ Edit|Cash to|Bank to)\b/;

/** The boxes that can be typed into. Of a table its first two rows will do. */
async function figureBoxes(within: Locator): Promise<Locator[]> {
  const boxes = within.locator('input:is([inputmode=decimal], [inputmode=numeric], [type=number], [role=spinbutton])');
  const places = await boxes.evaluateAll((all) =>
    all.flatMap((box, place) => {
      const row = box.closest('tr, [role=row]');
      const isFarDown = row?.previousElementSibling?.previousElementSibling?.querySelector('input') ?? false;
      return box.matches(':disabled, :read-only') || isFarDown ? [] : place;
    }),
  );
  return places.map((place) => boxes.nth(place));
}

/** Answers what boxes hold other than what was typed into them last. */
async function typeIntoAll(page: Page, within: Locator, place: string): Promise<string[]> {
  const wrong: string[] = [];
  const boxes = await figureBoxes(within);
  for (const [index, box] of boxes.entries()) {
    const type = async (figure: string, way: string): Promise<void> => {
      await page.keyboard.press(figure);
      const held = await box.inputValue();
      if (held !== figure) wrong.push(`${place}, box ${index + 1} by ${way}: ${held} instead of ${figure}`);
    };
    await box.click();
    await type('3', 'a click');
    await page.keyboard.press('Shift+Tab');
    await page.keyboard.press('Tab');
    await type('7', 'Tab');
  }
  return wrong;
}

async function typeIntoForm(page: Page, place: string): Promise<string[]> {
  const form = page.getByRole('dialog');
  await form.waitFor();
  await settle(page);
  const wrong = await typeIntoAll(page, form, place);
  for (const tab of await form.getByRole('tab', { selected: false }).all()) {
    const name = await tab.innerText();
    await tab.click();
    wrong.push(...(await typeIntoAll(page, form, `${place} ▸ ${name}`)));
  }
  await form.getByRole('button', { name: /^(Cancel|Close)$/ }).last().click();
  await form.waitFor({ state: 'detached' });
  return wrong;
}

it('replaces the figure in every box of the program', async () => {
  const wrong: string[] = [];
  const left = [...STOPS];
  const walk = async (page: Page): Promise<void> => {
    for (let stop = left.shift(); stop; stop = left.shift()) {
      const t = Date.now();
      const { label } = stop;
      const main = page.getByRole('main');
      await openStop(page, stop);
      await settle(page);
      wrong.push(...(await typeIntoAll(page, main, label)));
      const buttons = await main.getByRole('button', { name: OPENS_FORM, disabled: false }).all();
      for (const button of buttons) {
        const name = (await button.getAttribute('aria-label')) ?? (await button.innerText());
        await button.click();
        wrong.push(...(await typeIntoForm(page, `${label} ▸ ${name}`)));
      }
      const menu = main.getByRole('button', { name: 'Row actions' }).first();
      if (await menu.isVisible()) {
        await menu.click();
        const entry = page.getByRole('menuitem', { name: OPENS_FORM }).first();
        await page.getByRole('menuitem').first().waitFor();
        if (await entry.isVisible()) {
          await entry.click();
          wrong.push(...(await typeIntoForm(page, `${label} ▸ Edit`)));
        } else await page.keyboard.press('Escape');
      }
      console.log(label, Date.now() - t);
    }
  };
  await Promise.all(windows.map(walk));
  expect(wrong).toEqual([]);
}, 200_000);
