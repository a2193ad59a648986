// The lists of a shop that has traded for years.
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { dbDateToDisplay, todayStr } from '#shared/rules/dates';
import { openListPage } from './listPages';
import { startLongShop, type LongShop } from './longShop';

const SALES = 2000;
const LONG_NAME = 'The Quetta Dry Fruit and General Merchants Company';
const WIDE = { width: 1366, height: 768 };
const PHONE = { width: 400, height: 800 };

let shop: LongShop;
let page: Page;

beforeAll(async () => {
  shop = await startLongShop({ sales: SALES, items: 60, parties: 300 });
  page = shop.office;
  // 5 is to receive, -5 is to pay, and 0 is neither, so the filter can tell the three apart. Pay
  // is also the beginning of Payless, which the test of a typed whole name needs.
  for (const [name, openingBalance] of Object.entries({ Receive: 5, Pay: -5, Payless: 0 }))
    await shop.write({ kind: 'createParty', form: { name: `Filtered ${name}`, openingBalance } });
});
afterAll(() => shop?.program.remove());

/**
 * Reads again until the matcher holds, for up to 10 seconds. It gives back the bare poll, so the
 * matcher put on it has to be awaited.
 */
const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 10_000 });
const button = (name: string): Locator => page.getByRole('button', { name, exact: true });
/**
 * The index counts places, not records: when a new sale comes in on top, what was row 3 is row 4.
 */
const row = (index: number): Locator => page.locator(`[data-tour=data-grid] [data-index="${index}"]`);
const textOfRow = (index: number) => eventually(() => row(index).innerText());
const focusedText = (): Promise<string> => page.evaluate(() => document.activeElement?.textContent ?? '');
const focusedName = (): Promise<string | null | undefined> =>
  page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
const surplusWidth = (): Promise<number> =>
  page.locator('[data-tour=data-grid]').evaluate((grid) => grid.scrollWidth - grid.clientWidth);

async function searchFor(text: string): Promise<void> {
  await button('Search').click();
  await page.getByRole('textbox', { name: 'Search' }).fill(text);
}
async function findAnywhere(text: string, hit: RegExp): Promise<void> {
  await page.getByRole('combobox', { name: 'Search anything' }).fill(text);
  await page.getByRole('option', { name: hit }).first().click();
}

/** One more sale, of today. */
let sold = SALES;
/**
 * The tests share the counter, so no number is given twice; the first is INV-2001. The sales stay
 * in the shop, and the test of deleting relies on their low total of 5.
 */
async function sell(partyId: number): Promise<string> {
  const ref = `INV-${++sold}`;
  const items = [{ itemId: 1, qty: 1, unitId: 0, price: 5 }];
  const sale = { docKey: 'sale-invoices', type: 'Sale Invoice', date: todayStr(), paymentMethod: 'cash' } as const;
  await shop.write({ kind: 'postLedgerTxn', draft: { ...sale, ref, partyId, total: 5, items } });
  return ref;
}

describe('the sale invoices', () => {
  beforeEach(async () => {
    // The window must be wide before the navigation can be used. The way over another page opens
    // the list anew, but what earlier tests sold, renamed or deleted stays.
    await page.setViewportSize(WIDE);
    await openListPage(page, 'Parties', 'Party Details');
    await openListPage(page, 'Sale', 'Sale Invoices');
    await row(0).waitFor();
  });

  it('are drawn as far as they are in view, and all of them sorted', async () => {
    expect(await page.locator('[data-index]').count()).toBeLessThan(60);
    const heading = (name: string) => page.getByRole('columnheader', { name });
    const ofAll = `SELECT min(grand_total), min(date), max(date) FROM sales WHERE reference_no LIKE 'INV-%'`;
    const [least, ...days] = shop.stored(ofAll).flat();
    await heading('Total').click();
    await textOfRow(0).toContain(`Rs ${Number(least).toLocaleString('en')}`);
    // The first click on Date puts the earliest day on top, the second the latest. The expected
    // values come from the database, so sorting just the few rows that are drawn would not do.
    for (const day of days) {
      await heading('Date').click();
      await textOfRow(0).toContain(dbDateToDisplay(String(day)));
    }
  });

  it('are walked with the keyboard, past the rows that are drawn', async () => {
    await row(0).focus();
    for (const key of ['ArrowDown', ' ']) await page.keyboard.press(key);
    await page.getByText('1 Sale Invoice selected').waitFor();
    await button('Clear').click();
    await row(0).press('End');
    await eventually(focusedText).toContain('INV-1');
    // Two steps to the right lead from the row to its Row actions button, where Enter opens the
    // menu.
    for (const key of ['ArrowRight', 'ArrowRight', 'Enter']) await page.keyboard.press(key);
    // Cancel has to give the focus back to the button, so that Enter can open the menu for the
    // second round. After Delete the row is gone, and the focus must go to INV-2, which is now the
    // last.
    for (const answer of ['Cancel', 'Delete']) {
      await page.getByRole('menuitem', { name: 'Delete' }).click();
      await page.getByRole('dialog').getByRole('button', { name: answer, exact: true }).click();
      if (answer === 'Delete') break;
      await eventually(focusedName).toBe('Row actions');
      await page.keyboard.press('Enter');
    }
    await eventually(focusedText).toContain('INV-2');
  });

  it('have the keyboard no longer after an arrow key at their edge', async () => {
    await row(0).focus();
    // Pressed twice, because the first press may still redraw the grid.
    for (const key of ['ArrowUp', 'ArrowUp']) await page.keyboard.press(key);
    await button('Search').click();
    // Typed keys go to whatever has the focus. They reach the box only if the grid does not pull
    // the focus back to a row.
    await page.keyboard.type('party');
    expect(await page.getByRole('textbox', { name: 'Search' }).inputValue()).toBe('party');
  });

  it('show the menu of a row at Enter, and close it with the button that opened it', async () => {
    await row(3).focus();
    await page.keyboard.press('Enter');
    await page.getByRole('menuitem').first().waitFor();
    await page.keyboard.press('Escape');
    const opener = row(3).getByRole('button', { name: 'Row actions' });
    await opener.click();
    await page.getByRole('menu').waitFor();
    // The press on the button must not close the menu as a press outside it and then open it again
    // as a click.
    await opener.click();
    await page.getByRole('menu').waitFor({ state: 'detached' });
  });

  it('take in a new one in place, and keep ticks and focus on their rows', async () => {
    const total = await page.locator('[data-tour=summary]').innerText();
    await row(0).getByRole('checkbox').click();
    await row(3).focus();
    const [ticked, focused] = [await row(0).innerText(), await row(3).innerText()];
    const ref = await sell(7);
    // The new sale comes in on top and moves the others down by one: the ticked row from 0 to 1,
    // the focused one from 3 to 4. Tick and focus must follow the sale, not the place.
    await textOfRow(0).toContain(ref);
    await textOfRow(4).toBe(focused);
    expect(await page.locator('[data-tour=summary]').innerText()).not.toBe(total);
    expect(await page.getByRole('row', { selected: true }).innerText()).toBe(ticked);
    await page.keyboard.press('Space');
    expect(await row(4).getAttribute('aria-selected')).toBe('true');
    await page.keyboard.press('ArrowDown');
    expect(await page.locator(':focus').getAttribute('data-index')).toBe('5');
  });

  it('show and find a party by its new name, in a wider column as far as the figures leave room', async () => {
    await sell(8);
    await textOfRow(0).toContain('Party 8');
    await shop.write({ kind: 'updateParty', id: 8, changes: { name: LONG_NAME } });
    const name = row(0).getByText(LONG_NAME);
    // The height of the text over that of one line: about 1 for an unbroken name, about 2 when it
    // wraps.
    const lines = () => name.evaluate((text) => text.clientHeight / parseFloat(getComputedStyle(text).lineHeight));
    expect(await lines()).toBeCloseTo(1, 0);
    await page.setViewportSize({ width: 1050, height: 768 });
    await eventually(lines).toBeGreaterThan(1.5);
    // The distance between the tops of two neighbouring rows is the height of the upper one. So
    // heightOver(1) measures row 0 with its wrapped name, and heightOver(2) the row below it.
    const heightOver = async (next: number) =>
      ((await row(next).boundingBox())?.y ?? 0) - ((await row(next - 1).boundingBox())?.y ?? 0);
    expect(await heightOver(1)).toBeGreaterThan(await heightOver(2));
    expect(await surplusWidth()).toBe(0);
    await searchFor('quetta');
    // Counts the party's sales from before the renaming too, since these must also be found by the
    // new name. Each hit has to be drawn for the two counts to agree.
    const [found] = shop.stored('SELECT count(*) FROM sales WHERE customer_id = 8').flat();
    await eventually(() => page.getByText(LONG_NAME).count()).toBe(found);
  });

  it('are found from the search of the program, which leads elsewhere for documents of another kind', async () => {
    await findAnywhere('INV-77', /^INV-77 /);
    await textOfRow(0).toContain('INV-77');
    await findAnywhere('EST-5', /^EST-5 /);
    await textOfRow(0).toContain('EST-5');
  });

  it('show what a search finds from its beginning', async () => {
    // Begins at the far end, because the shorter list of hits must not stay scrolled. INV-2 is the
    // last row since the keyboard test above has deleted INV-1.
    await row(0).press('End');
    await eventually(focusedText).toContain('INV-2');
    await searchFor('party');
    await eventually(() => page.locator('[data-tour=data-grid]').evaluate((grid) => grid.scrollTop)).toBe(0);
  });

  it.each([
    ['left to right', 'en', 1],
    ['right to left', 'ur', -1],
  ] as const)('let a column be dragged wider, %s', async (_, language, outwards) => {
    await page.evaluate((chosen) => api!.settings.set({ appearance: { language: chosen } }), language);
    await page.locator(`html[lang=${language}]`).waitFor();
    const header = page.getByRole('columnheader').nth(1);
    const before = (await header.boundingBox())!;
    // A column is dragged by the edge where it ends: the right one in English, the left one in
    // Urdu. Moving 60 pixels outwards, which is to the left in Urdu, must widen it by 60 both
    // times.
    const edge = outwards > 0 ? before.x + before.width - 1 : before.x + 1;
    await page.mouse.move(edge, before.y + 15);
    await page.mouse.down();
    await page.mouse.move(edge + outwards * 60, before.y + 15, { steps: 4 });
    await page.mouse.up();
    expect((await header.boundingBox())?.width).toBeCloseTo(before.width + 60, 0);
    expect(await surplusWidth()).toBe(0);
    await page.evaluate(() => api!.settings.set({ appearance: { language: 'en' } }));
    await page.locator('html[lang=en]').waitFor();
  });

  it('are deleted where they are ticked and still listed, and say which stayed and why', async () => {
    const sale = await sell(9);
    const db = new Database(join(shop.program.dataFolder, 'tavo.db'));
    // Makes SQLite refuse to delete this one sale. An abort raised by a trigger counts as a
    // constraint error, so the message expected below speaks of a clash.
    db.exec(`CREATE TRIGGER refuse BEFORE DELETE ON sales WHEN old.reference_no = '${sale}'
      BEGIN SELECT RAISE(ABORT, 'Not now'); END`);
    db.close();
    await page.getByRole('columnheader', { name: 'Total' }).click();
    // With the lowest total first, the Rs 5 sales made by these tests are on top, and the new one
    // is among the four ticked. The line break keeps Rs 50 from matching.
    await textOfRow(0).toContain('Rs 5\n');
    const boxes = page.getByRole('checkbox', { name: 'Select row' });
    for (const place of [0, 1, 2, 3]) await boxes.nth(place).click();
    await searchFor(sale);
    // Four are ticked, but one counts while the search lists just that one. With the search closed
    // all four count again: 3 go and 1 stays.
    await page.getByText('1 Sale Invoice selected').waitFor();
    await button('Close search').click();
    await button('Delete selected').click();
    await button('Delete').click();
    await page.getByText('3 Sale Invoices deleted, 1 not deleted', { exact: true }).waitFor();
    await page
      .getByText(/^This clashes with something that is stored already/)
      .last()
      .waitFor();
    expect(await page.getByRole('dialog').count()).toBe(0);
    await page.locator('[role=row]:focus').waitFor();
  });

  it('are cards on a phone', async () => {
    await page.setViewportSize(PHONE);
    await page.getByText(/^INV-/).first().waitFor();
    expect(await page.getByRole('columnheader').count()).toBe(0);
    expect(await page.getByText(/^INV-/).count()).toBeLessThan(30);
  });
});

describe('the parties', () => {
  const listed = (name: string | RegExp): Locator =>
    page.locator('[data-tour=list-items]').getByRole('button', { name });
  const detail = (name: string): Locator => page.locator('header').getByText(name, { exact: true });

  beforeEach(async () => {
    await page.setViewportSize(WIDE);
    await openListPage(page, 'Sale', 'Sale Invoices');
    await openListPage(page, 'Parties', 'Party Details');
    await listed(/^Party/)
      .first()
      .waitFor();
  });

  it('have nothing to scroll sideways beside them', async () => {
    expect(await surplusWidth()).toBe(0);
  });

  it('are filtered by several choices, once these are applied', async () => {
    await page.getByPlaceholder('Search Party Name').fill('filtered');
    const names = () =>
      eventually(async () => (await listed(/^Filtered/).allInnerTexts()).map((text) => text.split(/\s/)[1]).sort());
    const box = (name: string): Locator => page.getByRole('checkbox', { name, exact: true });
    const ticks = () => Promise.all(['All', 'To Receive', 'To Pay'].map((name) => box(name).isChecked()));

    await button('Filter Parties').click();
    await box('To Pay').click();
    // A choice takes the tick from All, and taking back the last choice ticks All again.
    expect(await ticks()).toEqual([false, false, true]);
    await box('To Pay').click();
    expect(await ticks()).toEqual([true, false, false]);
    await box('To Pay').click();
    // Escape drops the ticks without applying them: the list stays whole, and the filter opens
    // with All the next time.
    await page.keyboard.press('Escape');
    await names().toEqual(['Pay', 'Payless', 'Receive']);

    await button('Filter Parties').click();
    expect(await ticks()).toEqual([true, false, false]);
    // Both together are not the same as All, since Payless with its balance of 0 drops out.
    for (const name of ['To Pay', 'To Receive']) await box(name).click();
    await button('Apply').click();
    await names().toEqual(['Pay', 'Receive']);

    await button('Filter Parties').click();
    await button('Clear').click();
    await names().toEqual(['Pay', 'Payless', 'Receive']);
  });

  it('are one stop for Tab, and walked to their end with the other keys', async () => {
    await button('Amount').first().focus();
    for (const key of ['Tab', 'ArrowDown']) await page.keyboard.press(key);
    expect(await focusedText()).toMatch(/^Filtered Payless/);
    await page.keyboard.press('End');
    // The name is what stands before the first amount, with or without a minus: a row that reads
    // 'Party 99Rs 250' gives 'Party 99'.
    const [last = ''] = /^.*?(?=-?Rs )/.exec(await focusedText()) ?? [];
    for (const key of ['Enter', 'Tab']) await page.keyboard.press(key);
    expect(await focusedName()).toBe('Edit');
    await detail(last).waitFor();
  });

  it('take a phone one at a time, whose page keeps the focus and returns it', async () => {
    await page.setViewportSize(PHONE);
    await button('Back').waitFor({ state: 'detached' });
    const party = listed(/^Party 10(?!\d)/).first();
    await party.press('Enter');
    await eventually(focusedName).toBe('Back');
    expect((await page.locator('header').getByText('Party 10', { exact: true }).boundingBox())?.width).toBeGreaterThan(
      50,
    );
    // Back is the first place on the page, so a step backwards must come round to the last one and
    // not go out to the list.
    await page.keyboard.press('Shift+Tab');
    // The last place in it is in its list of sales.
    expect(await focusedName()).toBe('Row actions');
    await button('Back').press('Enter');
    await eventually(focusedText).toMatch(/^Party 10(?!\d)/);
    await page.getByPlaceholder('Search Party Name').waitFor();
  });

  it('leave a tablet room for the detail', async () => {
    await page.setViewportSize({ width: 900, height: 800 });
    expect((await page.locator('[data-tour=list-pane]').boundingBox())?.width).toBeCloseTo(260, -1);
  });

  it('show the one that the search has found, in the middle of the list', async () => {
    await openListPage(page, 'Sale', 'Sale Invoices');
    await findAnywhere('Party 150', /^Party 150/);
    await detail('Party 150').waitFor();
    await eventually(() =>
      page.locator('[data-tour=list-items]').evaluate((list) => {
        // Asks what is really on the screen at half the height of the list, 20 pixels in from its
        // left edge, and climbs from there to the row.
        const { left, top, height } = list.getBoundingClientRect();
        return document.elementFromPoint(left + 20, top + height / 2)?.closest('[data-index]')?.textContent;
      }),
    ).toContain('Party 150');
  });
});

describe('a choice among many in a dialog', () => {
  const form = (): Locator => page.getByRole('dialog');
  const choice = (): Locator => form().getByRole('combobox', { name: 'Party' });
  const typed = (): Promise<string> => choice().inputValue();
  /** As the choices call it. */
  const party = (number: number): string => `Party ${number} (+92300${String(number).padStart(7, '0')})`;

  beforeEach(async () => {
    await page.setViewportSize(WIDE);
    await page.reload();
    await openListPage(page, 'Cash & Bank', 'Cheques');
    await button('Add Cheque').first().click();
    // The tests below may type without a click first, so the choice must have the focus by then.
    await eventually(() => choice().evaluate((box) => box === document.activeElement)).toBe(true);
  });

  it('draws only the lines in view, starts on its value, and is picked with the mouse', async () => {
    await choice().click();
    await page.getByRole('option', { name: party(1) }).click();
    await choice().click();
    await page.getByRole('option', { name: party(1), selected: true }).waitFor();
    expect(await page.getByRole('option').count()).toBeLessThan(30);
    await page.getByRole('option', { name: party(3) }).click();
    expect(await typed()).toBe(party(3));
  });

  // For 'party 29' the list has 29 first and then 290: Enter takes the one, an arrow down and Tab
  // the other. 'y 299' fits a single party. 'filtered pay' also fits Filtered Payless, but as a
  // whole name it wins, in small letters too.
  it.each([
    ['picked with the keys', 'party 29', ['Enter'], party(29)],
    ['left on the line that the arrow keys went to', 'party 29', ['ArrowDown', 'Tab'], party(290)],
    ['left with a text that only one has', 'y 299', ['Tab'], party(299)],
    ['left with a whole name that others begin with', 'filtered pay', [], 'Filtered Pay'],
  ])('is %s', async (_, text, keys, name) => {
    await page.keyboard.type(text);
    for (const key of keys) await page.keyboard.press(key);
    await form().getByText('Record a received or issued cheque').click();
    expect(await typed()).toBe(name);
  });

  it('keeps its value when the list is walked and closed again, and takes the next one by the first arrow key', async () => {
    await page.keyboard.type('party 1');
    await page.keyboard.press('Enter');
    await choice().focus();
    for (const key of ['ArrowDown', 'ArrowDown', 'Escape']) await page.keyboard.press(key);
    await choice().click();
    await page.getByRole('option', { name: party(1), selected: true }).waitFor();
    // Escape closes the list again. The first arrow key then goes straight to the line after the
    // value, so Enter takes Party 2.
    for (const key of ['Escape', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
    expect(await typed()).toBe(party(2));
  });

  it('never falls back on the former choice when the text is unclear', async () => {
    await page.keyboard.type('party 1');
    await page.keyboard.press('Enter');
    await choice().fill('party');
    // The list must be open by now, so that Escape closes it and leaves the dialog, whose button
    // is pressed next.
    await page.getByRole('listbox').waitFor();
    await page.keyboard.press('Escape');
    await form().getByRole('button', { name: 'Add Cheque' }).click();
    // 'party' fits many and settles nothing, so the form must see an empty choice and not the
    // Party 1 picked before.
    await page.getByText('Party is required').waitFor();
  });
});
