import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import type { Locator, Page } from 'playwright-core';
import { servePage, type ServedPage } from '../browser';
import { holdToasts } from './toasts';

let gallery: ServedPage;
let page: Page;

beforeAll(async () => void (gallery = await servePage('renderer/kit.html')));
afterAll(() => gallery?.close());
afterEach(() => page.close());

async function open(query: string, viewport = { width: 1280, height: 800 }): Promise<void> {
  page = await gallery.browser.newPage({ viewport });
  await page.goto(`${gallery.url}?${query}`);
  await holdToasts(page);
}

/** A busy machine may take its time. */
const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 10_000 });
const button = (name: string): Locator => page.getByRole('button', { name, exact: true });
const focusedText = (): Promise<string> => page.evaluate(() => document.activeElement?.textContent ?? '');
const focusedName = (): Promise<string | null | undefined> =>
  page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
const firstCells = (column: number): Promise<string[]> =>
  page.locator('[data-index]').evaluateAll(
    (rows, nth) =>
      rows
        .sort((a, b) => Number(a.getAttribute('data-index')) - Number(b.getAttribute('data-index')))
        .slice(0, 3)
        .map((row) => row.querySelectorAll('[role=gridcell]')[nth]?.textContent ?? ''),
    column,
  );

describe('the grid', () => {
  it('has nothing to scroll sideways while its columns fit', async () => {
    await open('page=parties');
    expect(await page.locator('[data-tour=data-grid]').evaluate((grid) => grid.scrollWidth - grid.clientWidth)).toBe(0);
  });

  it('draws only the rows in view, and sorts all of them', async () => {
    await open('page=sales&rows=10000');
    expect(await page.locator('[data-index]').count()).toBeLessThan(60);
    await page.getByRole('columnheader', { name: 'Total' }).click();
    expect(await firstCells(4)).toEqual(['Rs 124.5', 'Rs 128.5', 'Rs 132.5']);
    await page.getByRole('columnheader', { name: 'Date' }).click();
    expect((await firstCells(1))[0]).toMatch(/\/12\/2022$/);
    await page.getByRole('columnheader', { name: 'Date' }).click();
    expect((await firstCells(1))[0]).toMatch(/\/09\/2025$/);
  });

  it('is walked with the keyboard, past the rows that are drawn', async () => {
    await open('page=sales&rows=5000');
    await page.locator('[data-index="0"]').focus();
    await page.keyboard.press('ArrowDown');
    await page.keyboard.press(' ');
    expect(await page.getByText('1 sale selected').isVisible()).toBe(true);
    await page.keyboard.press('End');
    await eventually(focusedText).toContain('INV-4');
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('Enter');
    await page.getByRole('menuitem', { name: 'Delete' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
    await eventually(focusedName).toBe('Row actions');
    await page.keyboard.press('Enter');
    await page.getByRole('menuitem', { name: 'Delete' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
    await eventually(focusedText).toContain('INV-14');
  });

  it('does not move the focus later after an arrow key at the edge of the grid', async () => {
    await open('page=sales');
    await page.locator('[data-index="0"]').focus();
    // Pressed twice, because the first press may still redraw the grid.
    for (const key of ['ArrowUp', 'ArrowUp']) await page.keyboard.press(key);
    await button('Search').click();
    await page.keyboard.type('noor');
    expect(await page.getByPlaceholder('Search transactions…').inputValue()).toBe('noor');
  });

  it("closes a row's menu with the button that opened it", async () => {
    await open('page=sales');
    await button('Row actions').first().click();
    await page.getByRole('menu').waitFor();
    await button('Row actions').first().click();
    expect(await page.getByRole('menu').count()).toBe(0);
  });

  it.each([
    ['left to right', 'en', 1],
    ['right to left', 'ur', -1],
  ])('lets a column be dragged wider, %s', async (_, language, outwards) => {
    await open(`page=sales&language=${language}`);
    const header = page.getByRole('columnheader').nth(1);
    const before = await header.boundingBox();
    if (!before) throw new Error('no header');
    const edge = outwards > 0 ? before.x + before.width - 1 : before.x + 1;
    await page.mouse.move(edge, before.y + 15);
    await page.mouse.down();
    await page.mouse.move(edge + outwards * 60, before.y + 15, { steps: 4 });
    await page.mouse.up();
    expect((await header.boundingBox())?.width).toBeCloseTo(before.width + 60, 0);
    expect(await page.locator('[data-tour=data-grid]').evaluate((grid) => grid.scrollWidth - grid.clientWidth)).toBe(0);
  });

  it('deletes the ticked rows that are still listed, and says which stayed and why', async () => {
    await open('page=sales');
    const boxes = page.getByRole('checkbox', { name: 'Select row' });
    for (const row of [0, 1, 2]) await boxes.nth(row).click();
    await button('Search').click();
    await page.getByPlaceholder('Search transactions…').fill('general');
    await eventually(() => page.getByText('1 sale selected').isVisible()).toBe(true);
    await button('Close search').click();
    await button('Delete selected').click();
    await button('Delete').click();
    await page.getByText('2 sales deleted, 1 not deleted', { exact: true }).waitFor();
    await page.getByText('INV-199 is used by a sale return. Delete that one first.', { exact: true }).waitFor();
    expect(await firstCells(2)).toEqual(['INV-199', 'INV-197', 'INV-196']);
    expect(await page.getByRole('dialog').count()).toBe(0);
    await page.locator('[role=row]:focus').waitFor();
  });

  it('becomes a list of cards on a phone', async () => {
    await open('page=sales&rows=10000', { width: 400, height: 800 });
    await page.getByText(/^INV-/).first().waitFor();
    expect(await page.getByRole('columnheader').count()).toBe(0);
    expect(await page.getByText(/^INV-/).count()).toBeLessThan(30);
  });
});

describe('dialogs', () => {
  const dialog = (): Locator => page.getByRole('dialog');

  it('go from field to field with Enter, check them, run the action and give the focus back', async () => {
    await open('page=dialogs');
    await button('Form').click();
    const amount = page.getByLabel('Amount');
    await eventually(() => amount.evaluate((field) => field === document.activeElement)).toBe(true);
    await button('Save').click();
    await page.getByText('Amount is required').waitFor();
    await eventually(() => amount.evaluate((field) => field === document.activeElement)).toBe(true);
    // Slower than a scanner, whose code would be no amount.
    await page.keyboard.type('12.5', { delay: 60 });
    await page.keyboard.press('Enter');
    // The date stays as it is.
    await page.keyboard.press('Enter');
    await page.keyboard.type('slip 7');
    await page.keyboard.press('Enter');
    await page.keyboard.type('paid');
    await page.keyboard.press('Enter');
    await dialog().getByText('The balance is up to date.').waitFor();
    await eventually(focusedText).toBe('Done');
    // The second half of a double press comes when the button has the focus back. It must not open the form again.
    const isSecondIgnored = page.evaluate(
      () =>
        new Promise<boolean>((tell) => {
          const press = (): void => {
            const { activeElement } = document;
            if (activeElement?.textContent !== 'Form') return void requestAnimationFrame(press);
            const second = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
            tell(!activeElement.dispatchEvent(second));
          };
          press();
        }),
    );
    await page.keyboard.press('Enter');
    await dialog().waitFor({ state: 'detached' });
    expect(await isSecondIgnored).toBe(true);
    await eventually(focusedText).toBe('Form');
    expect(JSON.parse(await page.locator('output').innerText())).toMatchObject({
      amount: '12.5',
      date: '05/01/2025',
      reference: 'slip 7',
      note: 'paid',
      account: 'hbl',
    });
    await button('Form').click();
    await eventually(() => amount.inputValue()).toBe('');
  });

  it.each([
    ['Refused', 'Delete'],
    ['Confirm', 'Close year'],
  ])('%s: stay open with the reason when the action fails', async (name, primary) => {
    await open('page=dialogs');
    await button(name).click();
    await button(primary).waitFor();
    // The clock stands still, so the action goes on until the test moves it.
    await page.clock.install({ time: 0 });
    await page.clock.pauseAt('2030-01-01');
    await button(primary).click();
    await page.keyboard.press('Escape');
    await page.clock.resume();
    await dialog().getByText('This date falls within a closed financial year and cannot be modified').waitFor();
    await button('Cancel').click();
    await dialog().waitFor({ state: 'detached' });
  });

  it('show their messages whole in a form that has to scroll', async () => {
    await open('page=dialogs&size=lg', { width: 320, height: 500 });
    await button('Form').click();
    await page.getByLabel('Amount').fill('5');
    await page.getByLabel('Reference').fill('twice');
    const note = page.locator('.fui-MessageBar').first();
    expect(await note.evaluate((bar) => bar.scrollHeight - bar.clientHeight)).toBe(0);
    await button('Save').click();
    const reason = dialog().getByText('A payment with this reference is there already.');
    const isOnTop = (text: Element): boolean => {
      const { x, bottom } = text.getBoundingClientRect();
      return document.elementFromPoint(x + 2, bottom - 2) === text;
    };
    await eventually(() => reason.evaluate(isOnTop)).toBe(true);
  });

  it('keep a user from changing what may only be read', async () => {
    await open('page=dialogs');
    await button('Locked').click();
    expect(await page.getByLabel('Amount').isDisabled()).toBe(true);
    expect(await dialog().getByRole('button', { name: 'Confirm' }).count()).toBe(0);
    const date = page.getByLabel('Date');
    expect(await date.inputValue()).toBe('05/01/2025');
    // At the place of the calendar's button.
    const box = await date.locator('..').boundingBox();
    await date.locator('..').click({ force: true, position: { x: (box?.width ?? 0) - 18, y: 16 } });
    expect(await page.getByText('January 2025').count()).toBe(0);
  });
});

it('stacks toasts in the end corner, the newest lowest, each for its own three seconds', async () => {
  await open('page=dialogs&language=ur');
  const toast = (intent: string): Locator => page.locator('.fui-ToastContainer', { hasText: `A toast of ${intent}` });
  const timer = (intent: string): Locator => toast(intent).locator('[data-timer-status]');
  for (const intent of ['success', 'error']) await button(`Toast: ${intent}`).click();
  const [first, second] = [toast('success'), toast('error')];
  await second.hover();
  const [upper, lower] = [await first.boundingBox(), await second.boundingBox()];
  expect(upper && lower && upper.y < lower.y && lower.x < 400).toBe(true);
  for (const intent of ['success', 'error']) {
    await eventually(() => timer(intent).getAttribute('data-timer-status')).toBe('running');
    expect(await timer(intent).evaluate((span) => getComputedStyle(span).animationDuration)).toBe('3s');
  }
  await timer('success').evaluate((span) => span.getAnimations()[0]?.finish());
  await first.waitFor({ state: 'detached' });
  expect(await second.isVisible()).toBe(true);
  await button('Dismiss').click();
  await second.waitFor({ state: 'detached' });
});

it('draws the window buttons that the system leaves out, as the host reports the window', async () => {
  page = await gallery.browser.newPage();
  await page.addInitScript(`
    const told = [];
    const tell = (verb) => async () => void told.push(verb);
    globalThis.told = told;
    globalThis.api = { window: {
      getState: async () => ({ isMaximized: false, isFullScreen: false }),
      onState: (listener) => { globalThis.report = listener; return () => {}; },
      ...Object.fromEntries(['minimize', 'toggleMaximize', 'close', 'toggleFullscreen'].map((verb) => [verb, tell(verb)])),
    } };`);
  await page.goto(gallery.url);
  await button('Full Screen').click();
  expect(await button('Minimize').count()).toBe(0);
  await page.evaluate('report({ isMaximized: true, isFullScreen: true })');
  for (const name of ['Minimize', 'Restore Down', 'Exit Full Screen', 'Close']) await button(name).click();
  expect(await page.evaluate('told')).toEqual([
    'toggleFullscreen',
    'minimize',
    'toggleMaximize',
    'toggleFullscreen',
    'close',
  ]);
});

describe('list and detail', () => {
  it('shows one pane at a time on a phone', async () => {
    await open('page=parties', { width: 400, height: 800 });
    await button('Back').waitFor({ state: 'detached' });
    await page.getByText('Ahmed & Sons 13', { exact: true }).click();
    expect((await page.locator('header').getByText('Ahmed & Sons 13').boundingBox())?.width).toBeGreaterThan(90);
    await button('Back').click();
    await page.getByPlaceholder('Search Party Name').waitFor();
  });

  it('is one stop for Tab, and is walked to its end with the other keys', async () => {
    await open('page=parties&rows=5000');
    await button('Amount').first().focus();
    for (const key of ['Tab', 'ArrowDown']) await page.keyboard.press(key);
    expect(await focusedText()).toMatch(/^Ahmed & Sons 1091Rs/);
    for (const key of ['End', 'Enter', 'Tab']) await page.keyboard.press(key);
    expect(await focusedName()).toBe('Show the picture of عائشہ Traders 995');
  });

  it("keeps the focus in a phone's detail page, and returns it afterwards", async () => {
    await open('page=parties', { width: 400, height: 800 });
    const row = page.getByRole('button', { name: /^Ahmed & Sons 13/ });
    await row.press('Enter');
    await eventually(focusedName).toBe('Back');
    await page.keyboard.press('Shift+Tab');
    // The last place in it is in its list of sales.
    await eventually(focusedName).toBe('Row actions');
    await button('Back').press('Enter');
    await eventually(focusedText).toMatch(/^Ahmed & Sons 13/);
  });

  it('narrows the list on a tablet, and opens and closes the picture', async () => {
    await open('page=parties', { width: 900, height: 800 });
    expect((await page.locator('[data-tour=list-pane]').boundingBox())?.width).toBeCloseTo(260, -1);
    await page.getByRole('button', { name: /^Show the picture/ }).click();
    await button('Close').click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  });
});

it('lets English keep its order in a right-to-left page, at the side where the page begins', async () => {
  await open('page=dialogs&language=ur');
  await button('Refused').click();
  const [first, last, side] = await page.getByText('This cannot be undone.').evaluate((line) => {
    const text = line.firstChild ?? line;
    const rightOf = (letter: number): number => {
      const range = document.createRange();
      range.setStart(text, letter);
      range.setEnd(text, letter + 1);
      return range.getBoundingClientRect().right;
    };
    return [rightOf(0), rightOf((text.textContent ?? '').length - 1), line.getBoundingClientRect().right];
  });
  expect(last).toBeGreaterThan(first ?? NaN);
  expect(last).toBeCloseTo(side ?? NaN, 0);
});
