/*
 * Drives the dialogs, toasts and window buttons of a gallery page in a real browser, mostly
 * through the keyboard and the mouse as a user would. One served gallery lasts for the whole run,
 * while each test puts a fresh page into the shared `page` variable, which is closed after it. The
 * helpers read that variable when they are called, so a test has to open its page first. State
 * that changes with a delay is polled instead of read once.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import type { Locator, Page } from 'playwright-core';
import { servePage, type ServedPage } from '../browser';
import { holdToasts } from './toasts';

let gallery: ServedPage;
let page: Page;

beforeAll(async () => void (gallery = await servePage('renderer/kit.html')));
// The `?.` matters when `servePage` has failed: `gallery` is then undefined, and the hook should
// not add an error of its own.
afterAll(() => gallery?.close());
afterEach(() => page.close());

async function open(query: string, viewport = { width: 1280, height: 800 }): Promise<void> {
  page = await gallery.browser.newPage({ viewport });
  await page.goto(`${gallery.url}?${query}`);
  await holdToasts(page);
}

/** A busy machine may take its time. */
const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 10_000 });
/**
 * Without `exact`, the name 'Close' would also match 'Close year', as Playwright otherwise looks
 * for a part of the name.
 */
const button = (name: string): Locator => page.getByRole('button', { name, exact: true });
/**
 * An input has no text content, so this tells buttons apart but gives an empty string for a field.
 */
const focusedText = (): Promise<string> => page.evaluate(() => document.activeElement?.textContent ?? '');

describe('dialogs', () => {
  const dialog = (): Locator => page.getByRole('dialog');

  it('go from field to field with Enter, check them, run the action and give the focus back', async () => {
    await open('page=dialogs');
    await button('Form').click();
    const amount = page.getByLabel('Amount');
    // Keys go to whatever has the focus, so the test waits for the field before it types.
    await eventually(() => amount.evaluate((field) => field === document.activeElement)).toBe(true);
    // Amount is still empty here. The form has to refuse, say why and put the focus back into the
    // field, where the typing below must land.
    await button('Save').click();
    await page.getByText('Amount is required').waitFor();
    await eventually(() => amount.evaluate((field) => field === document.activeElement)).toBe(true);
    // Slower than a scanner, whose code would be no amount.
    await page.keyboard.type('12.5', { delay: 60 });
    // Enter takes the focus from Amount to the date, the next one from there to the reference, and
    // the one after 'slip 7' to the note. Enter in the note, the last field, runs the action.
    await page.keyboard.press('Enter');
    // The date stays as it is.
    await page.keyboard.press('Enter');
    await page.keyboard.type('slip 7');
    await page.keyboard.press('Enter');
    await page.keyboard.type('paid');
    await page.keyboard.press('Enter');
    await dialog().getByText('The balance is up to date.').waitFor();
    // With the focus on Done, the Enter further down presses that button and closes the dialog.
    await eventually(focusedText).toBe('Done');
    // The second half of a double press comes when the button has the focus back. It must not open the form again.
    const isSecondIgnored = page.evaluate(
      () =>
        new Promise<boolean>((tell) => {
          const press = (): void => {
            const { activeElement } = document;
            // Looks again in every frame until Form has the focus. The promise is not awaited yet,
            // so this watch is already running when the test presses Enter.
            if (activeElement?.textContent !== 'Form') return void requestAnimationFrame(press);
            const second = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
            // `dispatchEvent` returns false when a listener has called `preventDefault` on a
            // cancelable event. The negation therefore tells true when the second press was
            // swallowed.
            tell(!activeElement.dispatchEvent(second));
          };
          press();
        }),
    );
    await page.keyboard.press('Enter');
    await dialog().waitFor({ state: 'detached' });
    expect(await isSecondIgnored).toBe(true);
    await eventually(focusedText).toBe('Form');
    // The test left date and account alone, so these two show that preset values are handed over
    // with the typed ones.
    expect(JSON.parse(await page.locator('output').innerText())).toMatchObject({
      amount: '12.5',
      date: '05/01/2025',
      reference: 'slip 7',
      note: 'paid',
      account: 'hbl',
    });
    // A form opened anew must not show the 12.5 of the last time.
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
    // `pauseAt` only goes forward, which is why the clock was installed at time 0 before.
    await page.clock.pauseAt('2030-01-01');
    await button(primary).click();
    // Escape comes while the action is still under way. If it closed the dialog, the reason
    // expected below would have no dialog to appear in.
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
    // The difference is 0 when the whole text fits in the bar. Anything above 0 is the number of
    // pixels cut off.
    expect(await note.evaluate((bar) => bar.scrollHeight - bar.clientHeight)).toBe(0);
    await button('Save').click();
    const reason = dialog().getByText('A payment with this reference is there already.');
    // Runs in the page. It asks which element is drawn two pixels inside the lower left corner of
    // the text. If the message is scrolled out of view or something covers it, the answer is
    // another element or null.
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
    // `force` skips Playwright's wait for an enabled element. The click lands 18 pixels from the
    // right edge.
    await date.locator('..').click({ force: true, position: { x: (box?.width ?? 0) - 18, y: 16 } });
    // An open calendar would show the month of 05/01/2025, which is read day first.
    expect(await page.getByText('January 2025').count()).toBe(0);
  });
});

// The page is in Urdu and runs from right to left, so its end corner is on the left. That is why
// the lower toast must begin within the first 400 of 1280 pixels.
it('stacks toasts in the end corner, the newest lowest, each for its own three seconds', async () => {
  await open('page=dialogs&language=ur');
  const toast = (intent: string): Locator => page.locator('.fui-ToastContainer', { hasText: `A toast of ${intent}` });
  const timer = (intent: string): Locator => toast(intent).locator('[data-timer-status]');
  for (const intent of ['success', 'error']) await button(`Toast: ${intent}`).click();
  const [first, second] = [toast('success'), toast('error')];
  // Before hovering, Playwright waits until the element has stopped moving, so the boxes are
  // measured at rest.
  await second.hover();
  const [upper, lower] = [await first.boundingBox(), await second.boundingBox()];
  expect(upper && lower && upper.y < lower.y && lower.x < 400).toBe(true);
  for (const intent of ['success', 'error']) {
    await eventually(() => timer(intent).getAttribute('data-timer-status')).toBe('running');
    expect(await timer(intent).evaluate((span) => getComputedStyle(span).animationDuration)).toBe('3s');
  }
  // Finishing the first animation by hand saves the three seconds. The second toast must outlive
  // it, which shows that they don't share a timer.
  await timer('success').evaluate((span) => span.getAnimations()[0]?.finish());
  await first.waitFor({ state: 'detached' });
  expect(await second.isVisible()).toBe(true);
  await button('Dismiss').click();
  await second.waitFor({ state: 'detached' });
});

it('draws the window buttons that the system leaves out, as the host reports the window', async () => {
  page = await gallery.browser.newPage();
  // The init script runs before the scripts of the page, so the page finds this host as it starts.
  // `open` would load the page too early for that.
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
  // Calls the listener that the page handed to `onState`, as a host does when the window changes.
  await page.evaluate('report({ isMaximized: true, isFullScreen: true })');
  for (const name of ['Minimize', 'Restore Down', 'Exit Full Screen', 'Close']) await button(name).click();
  // The first entry comes from the Full Screen click before the report, the other four from the
  // loop in its order.
  expect(await page.evaluate('told')).toEqual([
    'toggleFullscreen',
    'minimize',
    'toggleMaximize',
    'toggleFullscreen',
    'close',
  ]);
});

it('lets English keep its order in a right-to-left page, at the side where the page begins', async () => {
  await open('page=dialogs&language=ur');
  await button('Refused').click();
  const [first, last, side] = await page.getByText('This cannot be undone.').evaluate((line) => {
    const text = line.firstChild ?? line;
    // Measures a range of a single letter, which gives the place where that letter is drawn,
    // whatever its place in the text.
    const rightOf = (letter: number): number => {
      const range = document.createRange();
      range.setStart(text, letter);
      range.setEnd(text, letter + 1);
      return range.getBoundingClientRect().right;
    };
    return [rightOf(0), rightOf((text.textContent ?? '').length - 1), line.getBoundingClientRect().right];
  });
  // The last character is the full stop. Plain right-to-left layout would move it to the left end,
  // left of the first letter. A missing number becomes NaN, which fails the comparison.
  expect(last).toBeGreaterThan(first ?? NaN);
  expect(last).toBeCloseTo(side ?? NaN, 0);
});
