// What people do on the screens, with real keys and clicks, and what they wait for there.
import type { CDPSession, Page } from 'puppeteer-core';
import { SEARCH_BOX } from '../../tests/till';
import { timeUntilShown } from '../inPage';
import { barcodeOf } from '../../tests/shops/trade';
import type { RunningShop } from './installShop';
import { until } from './until';

const POS_BUTTON = '[data-tour="add-pos"]';
const TILL_SEARCH = `input[placeholder="${SEARCH_BOX}"]`;
const ITEM_CELL = 'tbody input[aria-label="Item"]';
const GLOBAL_SEARCH = 'input[aria-label="Search anything"]';

/** Clicks POS in the main window as soon as it can be clicked, and resolves when the new window takes a scan. */
export async function openTill({ office, nextWindow }: RunningShop): Promise<Page> {
  const till = await nextWindow(() => click(office, POS_BUTTON));
  await click(till, TILL_SEARCH);
  return till;
}

/** Scans an item that isn't in the cart, and answers the time from its first key to its painted row. */
export async function scanItem(till: Page, item: number): Promise<number> {
  const row = { selector: ITEM_CELL, text: `^Item ${item}$` };
  return timeUntilShown(till, row, () => press(till, [...barcodeOf(item), 'Enter']));
}

export const rowsInCart = (till: Page): Promise<number> =>
  till.evaluate(
    (cell) => [...document.querySelectorAll<HTMLInputElement>(cell)].filter(({ value }) => value).length,
    ITEM_CELL,
  );

/** Scans three items and saves the cart. Answers when Save was pressed, and the time from there to "Sale completed". */
export async function sell(till: Page, firstItem: number): Promise<{ savedAt: number; time: number }> {
  for (let item = firstItem; item < firstItem + 3; item++) await scanItem(till, item);
  let savedAt = NaN;
  const time = await timeUntilShown(till, { selector: '.fui-ToastTitle', text: '^Sale completed' }, () => {
    savedAt = performance.now();
    return press(till, ['F2']);
  });
  await until('the cart is empty', async () => (await rowsInCart(till)) === 0);
  return { savedAt, time };
}

/** Types an item's name at the till, and resolves when it is offered there. */
export async function findItem(till: Page, name: string): Promise<void> {
  await timeUntilShown(till, { selector: '[role=option]', text: `^${name}` }, () => press(till, [...name]));
  const deletion = [...name].map(() => 'Backspace');
  await press(till, deletion);
}

/** Looks a sale up in the main window, and answers the time from the click into the box to the painted hit. */
export async function search(office: Page, sale: number): Promise<number> {
  const ref = `INV-${sale}`;
  const hit = { selector: '[role=listbox] [role=option]', text: `^${ref} ` };
  await office.bringToFront();
  const { x, y } = await placeOf(office, GLOBAL_SEARCH);
  const time = await timeUntilShown(office, hit, async () => {
    await office.mouse.click(x, y);
    await press(office, [...'INV-']);
    // In one piece, or a long history would be searched more often for its longer numbers.
    await office.keyboard.sendCharacter(String(sale));
  });
  await press(office, [...Array.from(ref, () => 'Backspace'), 'Escape']);
  return time;
}

/** Whether the main window still waits for the history. */
const isLoadingHistory = (office: Page): Promise<boolean> =>
  office.evaluate(() => document.querySelector('[role=progressbar][aria-label="Loading your history"]') !== null);

/** Resolves when the main window has the whole history and can be used. */
export async function wholeHistory(office: Page): Promise<void> {
  await office.bringToFront();
  await placeOf(office, POS_BUTTON);
  await until('the history is there', async () => !(await isLoadingHistory(office)));
}

export async function click(page: Page, selector: string): Promise<void> {
  const { x, y } = await placeOf(page, selector);
  await page.mouse.click(x, y);
}

/** The middle of an element, once it is there and nothing covers it, as the splash does. */
export const placeOf = (page: Page, selector: string) =>
  until(`${selector} can be clicked`, () =>
    page.evaluate((wanted) => {
      const element = document.querySelector(wanted);
      if (!element) return undefined;
      const { left, top, width, height } = element.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      return element.contains(document.elementFromPoint(x, y)) && { x, y };
    }, selector),
  );

const KEY_CODES: Partial<Record<string, number>> = { Backspace: 8, Enter: 13, Escape: 27, F2: 113 };
const keyboards = new WeakMap<Page, CDPSession>();

/**
 * Sends keys in one go, as a scanner does. Puppeteer's own keyboard waits for the page after each one. All carry the
 * time of the press: on a busy computer some arrive late, and the till would take only those after the pause for a scan.
 */
async function press(page: Page, keys: string[]): Promise<void> {
  const keyboard = keyboards.get(page) ?? (await page.createCDPSession());
  keyboards.set(page, keyboard);
  const timestamp = Date.now() / 1000;
  await Promise.all(
    keys.flatMap((key) => {
      const text = key === 'Enter' ? '\r' : key.length === 1 ? key : undefined;
      const named = { key, windowsVirtualKeyCode: KEY_CODES[key], timestamp };
      return [
        keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', text, ...named }),
        keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...named }),
      ];
    }),
  );
}
