/*
 * Opens forms, pages and documents in a real browser, types into them, and leaves them in
 * different ways, to see whether the question about discarding comes up and what each answer does.
 * The tests share one shop and one office page, and each begins where the one before left that
 * page. `answer` ends a question and waits until it is gone, so that the next step meets the page
 * beneath. Whether a plain form asks depends on a setting, while the bulk update and the sign-out
 * from it ask with the setting off, too.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { openListPage } from './listPages';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf, scan } from './till';

let shop: Shop;
let office: Page;
const questionIn = (page: Page): Locator => page.getByRole('dialog', { name: 'Discard your changes?' });
const answer = async (page: Page, name: 'Keep Editing' | 'Discard'): Promise<void> => {
  await questionIn(page).getByRole('button', { name }).click();
  await questionIn(page).waitFor({ state: 'detached' });
};
/**
 * Compared inside the page, as `document.activeElement` exists only there.
 */
const isFocused = (field: Locator): Promise<boolean> => field.evaluate((box) => box === document.activeElement);
const setAsking = (isOn: boolean) =>
  office.evaluate((gen_confirm) => api!.settings.set({ toggles: { gen_confirm } }), isOn);

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Tea', 'Soap']);
});
// Some tests switch the asking off in the shop that they all share, so it is put back on before
// each one.
beforeEach(() => setAsking(true));
// `shop` stays undefined when the start fails, and the clean-up must not hide that error with its
// own.
afterAll(() => shop?.program.remove());

it('asks before a form drops what was typed, and only then', async () => {
  await openListPage(office, 'Parties', 'Party Details');
  const form = office.getByRole('dialog', { name: 'Add Party' });
  const name = form.getByRole('textbox', { name: 'Party Name' });
  // The cursor reaches the name a moment after the click. A key pressed sooner could go to the
  // page behind the form.
  const open = async (): Promise<void> => {
    await office.getByRole('button', { name: 'Add Party' }).first().click();
    await expect.poll(() => isFocused(name)).toBe(true);
  };
  const isGone = (): Promise<void> => form.waitFor({ state: 'detached' });

  // Nothing has been typed yet, so Escape closes the form at once. A question here would keep it
  // open, and `isGone` would time out.
  await open();
  await office.keyboard.press('Escape');
  await isGone();

  await open();
  await name.fill('Ali');
  // The last way is a click beside the form, at the left edge of the window.
  const ways: (() => Promise<void>)[] = [
    () => office.keyboard.press('Escape'),
    () => form.getByRole('button', { name: 'Cancel' }).click(),
    () => form.getByRole('button', { name: 'Close' }).click(),
    () => office.mouse.click(5, 400),
  ];
  // One name outlives all four ways. Each raises the question with the cursor on Keep Editing, and
  // the Escape that follows closes the question alone. The cursor must then be back in the name,
  // or the next way would start from elsewhere.
  for (const leave of ways) {
    await leave();
    await expect.poll(() => isFocused(questionIn(office).getByRole('button', { name: 'Keep Editing' }))).toBe(true);
    await office.keyboard.press('Escape');
    await questionIn(office).waitFor({ state: 'detached' });
    await expect.poll(() => isFocused(name)).toBe(true);
  }
  // An emptied name equals the untouched form again, so Cancel asks nothing.
  await name.fill('');
  await form.getByRole('button', { name: 'Cancel' }).click();
  await isGone();

  await open();
  await name.fill('Ali');
  // The wait begins before the closing, or the browser's own question could come up unheard. With
  // `runBeforeUnload`, `close` doesn't wait for the page to go, and dismissing that question keeps
  // the page open for the steps below.
  const closing = office.waitForEvent('dialog');
  await office.close({ runBeforeUnload: true });
  expect((await closing).type()).toBe('beforeunload');
  await (await closing).dismiss();
  await office.keyboard.press('Escape');
  await answer(office, 'Discard');
  await isGone();

  // With the setting off, the same typed name goes without a question.
  await setAsking(false);
  await open();
  await name.fill('Ali');
  await office.keyboard.press('Escape');
  await isGone();
});

it('asks everybody before the bulk update is left, and opens what was searched for then', async () => {
  // The setting is off for this whole test, and the questions below come all the same.
  await setAsking(false);
  await openListPage(office, 'Utilities', 'Update Items In Bulk');
  const price = office.getByRole('textbox', { name: 'Sale Price of Tea' });
  await price.fill('300');
  await office.keyboard.press('Alt+1');
  await answer(office, 'Keep Editing');
  expect(await price.inputValue()).toBe('300');

  const closing = office.waitForEvent('dialog');
  await office.close({ runBeforeUnload: true });
  expect((await closing).type()).toBe('beforeunload');
  await (await closing).dismiss();

  // The search wants to leave the page, too. What was chosen has to outlast the question, as the
  // item opens only after Discard.
  await office.getByRole('combobox', { name: 'Search anything' }).fill('Tea');
  await office.getByRole('option', { name: /Tea/ }).waitFor();
  await office.keyboard.press('Enter');
  await answer(office, 'Discard');
  const items = office.getByRole('main');
  await items.getByRole('button', { name: 'Adjust' }).waitFor();
  await expect.poll(() => items.getByText('Tea', { exact: true }).count()).toBe(2);
  // The cursor must have moved from the search box into the page that was opened.
  await expect.poll(() => items.evaluate((page) => page.contains(document.activeElement))).toBe(true);

  // A price that is typed over and then set back to the 250 it had is no change, so Alt+1 leaves
  // without asking.
  await openListPage(office, 'Utilities', 'Update Items In Bulk');
  await price.fill('300');
  await price.fill('250');
  await office.keyboard.press('Alt+1');
  await price.waitFor({ state: 'detached' });
});

it('asks before another category of the settings, or another page, takes typed tax settings away', async () => {
  await office.keyboard.press('Alt+=');
  const openTab = (name: string): Promise<void> => office.getByRole('tab', { name, exact: true }).click();
  await openTab('Integration');
  await office.getByRole('combobox', { name: 'Integration Type' }).click();
  await office.getByRole('option', { name: 'FBR' }).click();
  const posId = office.getByRole('textbox', { name: 'POSID' });
  await posId.fill('123456');
  // Both ways out are refused in turn, and the number must still be in its box after each.
  for (const leave of [() => openTab('Taxes'), () => office.keyboard.press('Alt+1')]) {
    await leave();
    await answer(office, 'Keep Editing');
    expect(await posId.inputValue()).toBe('123456');
  }
  await openTab('Taxes');
  await answer(office, 'Discard');
  await office.getByRole('heading', { name: 'Tax Rates' }).waitFor();
});

it('asks before a document or a sale is dropped, but not when it is kept', async () => {
  await openListPage(office, 'Sale', 'Sale Invoices');
  const editor = office.getByRole('dialog', { name: 'Sale Invoice', exact: true });
  const addSale = office.getByRole('button', { name: /Add Sale/ }).first();
  const open = async (): Promise<void> => {
    await addSale.click();
    await expect.poll(() => isFocused(editor.getByPlaceholder(SEARCH_BOX))).toBe(true);
  };
  // A document without lines closes unasked. The scan below gives the second one a line, and from
  // then on both its Close tab and its Cancel ask.
  await open();
  await editor.getByRole('button', { name: 'Cancel' }).click();
  await editor.waitFor({ state: 'detached' });
  await open();
  await scan(office, 'Tea');
  await expect.poll(() => cartOf(office)).toHaveLength(1);
  await editor.getByRole('button', { name: 'Close tab' }).click();
  await answer(office, 'Keep Editing');
  await editor.getByRole('button', { name: 'Cancel' }).click();
  await answer(office, 'Discard');
  await editor.waitFor({ state: 'detached' });
  // Once the editor is gone, the cursor returns to the button that opened it.
  await expect.poll(() => isFocused(addSale)).toBe(true);

  // Cancel at the till doesn't close the page, so the cart shows what came of it: one line after
  // Keep Editing, none after Discard.
  const till = await shop.openTill();
  await scan(till, 'Tea');
  await expect.poll(() => cartOf(till)).toHaveLength(1);
  await till.getByRole('button', { name: 'Cancel' }).click();
  await answer(till, 'Keep Editing');
  expect(await cartOf(till)).toHaveLength(1);
  await till.getByRole('button', { name: 'Cancel' }).click();
  await answer(till, 'Discard');
  await expect.poll(() => cartOf(till)).toEqual([]);
});

it('asks once before a sign-out takes away what was typed', async () => {
  await setAsking(false);
  await openListPage(office, 'Utilities', 'Update Items In Bulk');
  await office.getByRole('textbox', { name: 'Sale Price of Tea' }).fill('300');
  const asked: string[] = [];
  // Playwright leaves a dialog to the listener once there is one, so it has to be accepted here,
  // or the page would hang. The list must stay empty: after Discard in the page, the browser must
  // not ask a second time.
  office.on('dialog', (dialog) => {
    asked.push(dialog.type());
    void dialog.accept();
  });
  await office.getByRole('button', { name: 'Profile', exact: true }).last().click();
  await office.getByRole('menuitem', { name: 'Sign out' }).click();
  await answer(office, 'Discard');
  await office.getByText('Welcome back').waitFor();
  expect(asked).toEqual([]);
});
