import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import type { Locator, Page } from 'playwright-core';
import { servePage, type ServedPage } from './browser';

let gallery: ServedPage;
let page: Page;

beforeAll(async () => void (gallery = await servePage('renderer/kit.html')));
afterAll(() => gallery?.close());
afterEach(() => page.close());

async function open(name: string): Promise<void> {
  page = await gallery.browser.newPage({ viewport: { width: 1366, height: 768 } });
  await page.goto(`${gallery.url}?page=${name}&rows=20000`);
}

const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 10_000 });
const button = (name: string): Locator => page.getByRole('button', { name, exact: true });
const row = (index: number): Locator => page.locator(`[data-index="${index}"]`);
const textOfRow = (index: number) => eventually(() => row(index).textContent());

const rowInTheMiddle = (): Promise<string | undefined> =>
  page.locator('[data-tour=list-items]').evaluate((list) => {
    const { left, top, height } = list.getBoundingClientRect();
    return document.elementFromPoint(left + 20, top + height / 2)?.closest('[data-index]')?.textContent;
  });

async function fromMenu(opener: Locator, entry: string): Promise<void> {
  await opener.click();
  await page.getByRole('menuitem', { name: entry }).click();
}

describe('a list of documents', () => {
  it('takes in a record that was added in place, and keeps its ticks on their records', async () => {
    await open('sales');
    const ref = await row(0).getByText(/^INV-/).innerText();
    const total = await page.locator('[data-tour=summary]').innerText();
    await row(0).getByRole('checkbox').click();
    await button('Add Sale').click();
    await textOfRow(0).toContain('INV-20001');
    expect(await page.locator('[data-tour=summary]').innerText()).not.toBe(total);
    await button('Delete selected').click();
    await button('Delete').click();
    await page.getByText(ref, { exact: true }).waitFor({ state: 'detached' });
    await textOfRow(0).toContain('INV-20001');
  });

  it('opens the menu of the row at Enter', async () => {
    await open('sales');
    await row(3).focus();
    await page.keyboard.press('Enter');
    await page.getByRole('menuitem').first().waitFor();
  });

  it('gives a key to the row that has the focus, after a new record has moved it', async () => {
    await open('sales');
    await row(3).focus();
    const focused = await row(3).textContent();
    // Dispatched as an event, because a real click would take the focus from the row.
    await button('Add Sale').dispatchEvent('click');
    await textOfRow(4).toBe(focused);
    await page.keyboard.press('Space');
    expect(await page.getByRole('row', { selected: true }).textContent()).toBe(focused);
    await page.keyboard.press('ArrowDown');
    expect(await page.locator(':focus').getAttribute('data-index')).toBe('5');
  });

  it('shows and finds what its rows look up, once that has changed', async () => {
    await open('sales');
    await button('Search').click();
    await page.keyboard.type('inv-123x');
    await fromMenu(row(0).getByRole('button'), 'Rename party');
    const name = row(0).getByText('The Quetta Dry Fruit and General Merchants Company');
    await name.waitFor();
    await page.getByRole('textbox').fill('quetta');
    await eventually(() => page.getByText(/^The Quetta/).count()).toBe(10);
  });

  it('widens a column for a long text that comes into view, as far as the figures leave room', async () => {
    const cutOff = (box: Locator) => box.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth);
    await open('sales');
    await page.setViewportSize({ width: 1366, height: 768 });
    await fromMenu(row(3).getByRole('button'), 'Rename party');
    const name = row(3).getByText(/^The Quetta/);
    const lines = () => name.evaluate((text) => text.clientHeight / parseFloat(getComputedStyle(text).lineHeight));
    expect(await lines()).toBeCloseTo(1, 0);
    await page.setViewportSize({ width: 800, height: 768 });
    await eventually(lines).toBeCloseTo(2, 0);
    const heightOver = async (next: number) =>
      ((await row(next).boundingBox())?.y ?? 0) - ((await row(next - 1).boundingBox())?.y ?? 0);
    expect(await heightOver(4)).toBeGreaterThan(await heightOver(3));
    expect(await cutOff(page.locator('[data-tour=data-grid]'))).toBe(0);
  });

  it('shows what a search finds from its beginning', async () => {
    await open('sales');
    await row(0).press('End');
    await textOfRow(19_999).toContain('/12/2022');
    await button('Search').click();
    await page.keyboard.type('noor');
    await eventually(() => page.locator('[data-tour=data-grid]').evaluate((grid) => grid.scrollTop)).toBe(0);
  });
});

describe('navigation intents', () => {
  it("reach a page that is open, unless they are another page's", async () => {
    await open('sales');
    await fromMenu(button('More'), 'Find INV-77');
    await textOfRow(0).toContain('INV-77');
    await fromMenu(button('More'), 'Find EST-5');
    await textOfRow(0).toContain('INV-77');
  });

  it('wait for the page that opens next', async () => {
    await open('sales');
    await page.clock.setFixedTime(0);
    const party = await row(0).getByRole('gridcell').nth(3).innerText();
    await fromMenu(row(0).getByRole('button'), 'Show party next');
    await page.getByRole('tab', { name: 'Party list' }).click();
    await page.locator('header').getByText(party).waitFor();
    await eventually(rowInTheMiddle).toContain(party);
  });
});

it('filters a master list by several choices, once they are applied', async () => {
  await open('parties');
  const box = (name: string): Locator => page.getByRole('checkbox', { name });
  const ticks = () => Promise.all(['All', 'To Receive', 'To Pay'].map((name) => box(name).isChecked()));
  const signs = async (): Promise<string[]> => {
    const texts = await page.locator('[data-tour=list-items] [data-index]').allTextContents();
    return [
      ...new Set(texts.map((text) => (/Rs 0(\.00)?$/.test(text) ? '0' : text.includes('-Rs') ? '-' : '+'))),
    ].sort();
  };
  await button('Filter Parties').click();
  await box('To Pay').click();
  expect(await ticks()).toEqual([false, false, true]);
  await box('To Pay').click();
  expect(await ticks()).toEqual([true, false, false]);
  await box('To Pay').click();
  await page.keyboard.press('Escape');
  expect(await signs()).toEqual(['+', '-', '0']);

  await button('Filter Parties').click();
  expect(await ticks()).toEqual([true, false, false]);
  for (const name of ['To Pay', 'To Receive']) await box(name).click();
  await button('Apply').click();
  await eventually(signs).toEqual(['+', '-']);

  await button('Filter Parties').click();
  await button('Clear').click();
  await eventually(signs).toEqual(['+', '-', '0']);
});

describe('a choice among many in a dialog', () => {
  const choice = (): Locator => page.getByRole('combobox', { name: 'Party' });
  const shown = (name: string): Promise<void> => page.locator('header').getByText(name, { exact: true }).waitFor();
  async function openDialog(): Promise<void> {
    await open('parties');
    await button('Go to').click();
    await eventually(() => choice().evaluate((box) => box === document.activeElement)).toBe(true);
  }

  it('starts on its value, draws only the lines in view, and is picked with the mouse', async () => {
    await openDialog();
    expect(await choice().inputValue()).toBe('Noor Traders 1');
    await choice().click();
    await page.getByRole('option', { name: 'Noor Traders 1', selected: true }).waitFor();
    expect(await page.getByRole('option').count()).toBeLessThan(30);
    await page.getByRole('option', { name: 'Madina Fabrics 3' }).click();
    await button('Confirm').click();
    await shown('Madina Fabrics 3');
  });

  it.each([
    ['picked with the keys', 'fabrics 1999', ['Enter'], 'Karim Fabrics 19995'],
    ['left on the line that the arrow keys went to', 'fabrics 1999', ['ArrowDown', 'Tab'], 'Karim Fabrics 19995'],
    ['left with a text that only one has', '123w', ['Tab'], 'Ahmed Cash & Carry 123W'],
    ['left with a whole name that others begin with', 'madina fabrics 3', [], 'Madina Fabrics 3'],
  ])('is %s', async (_, text, keys, name) => {
    await openDialog();
    await page.keyboard.type(text);
    for (const key of keys) await page.keyboard.press(key);
    await page.getByText('Go to a party').click();
    await button('Confirm').click();
    await shown(name);
  });

  it('keeps its value when the list is walked and closed again, and takes the next one by the first arrow key', async () => {
    await openDialog();
    for (const key of ['ArrowDown', 'ArrowDown', 'Escape']) await page.keyboard.press(key);
    await choice().click();
    await page.getByRole('option', { name: 'Noor Traders 1', selected: true }).waitFor();
    expect(await page.getByRole('option', { name: 'Madina Fabrics 3' }).count()).toBe(1);
    for (const key of ['Escape', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
    expect(await choice().inputValue()).toMatch(/ 2$/);
  });

  it('never falls back on the former choice when the text is unclear', async () => {
    await openDialog();
    await page.keyboard.type('Ahmed');
    await page.getByRole('listbox').waitFor();
    await page.keyboard.press('Escape');
    await button('Confirm').click();
    await page.getByText('Party is required').waitFor();
  });
});
