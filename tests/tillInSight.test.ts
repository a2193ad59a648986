/*
 * Checks in a real page that a cashier can see and reach what a sale needs, in windows from a
 * phone's size to a full screen. Most tests open a fresh till through `open`, add items by
 * keyboard, and then ask `isInSight` or compare the boxes of elements. One shop serves all tests,
 * so items, parties and settings that a test adds are still there for the next. Layout settles
 * some time after an action, which is why many checks poll instead of looking once.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { holdToasts } from './pages/toasts';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf, forgetOpenSales, scan } from './till';

/**
 * There are 40 names, and the number in a spice's name is its place in the list: "Spice 3" is the
 * third. Added in this order to an empty sale, each lands in the row of that number.
 */
const ITEMS = ['Bread', 'Shampoo', ...Array.from({ length: 38 }, (_, place) => `Spice ${place + 3}`)];
const LONG_NAME = 'Bombay Biryani Masala Family Pack with Free Recipe Book 130 g (Pack of 2), Export Quality';
const SCREEN = { width: 1366, height: 768 };
/** The part of a 1366 × 768 screen that the system's title bar and task bar leave free. */
const WINDOW = { width: 1366, height: 690 };

let shop: Shop;
beforeAll(async () => {
  shop = await startShop();
  await shop.addItems([...ITEMS, LONG_NAME]);
});
afterAll(() => shop?.program.remove());

/**
 * The same sale screen can stand in a window of its own or in the main window, and the tests below
 * run in both.
 */
const OPEN = {
  till: () => shop.openTill(),
  async main(): Promise<Page> {
    // The setting is saved before the page is opened, because it decides where the new page lands.
    await shop.office.evaluate(() => globalThis.api?.settings.set({ onboarding: { landingKey: 'tavo' } }));
    const page = await shop.program.openPage();
    await passWelcome(page);
    return page;
  },
};

/**
 * Gives an empty sale at the wanted size. Sales that are still open are dropped first, and if the
 * new page shows rows even so, it is closed and the whole thing starts over.
 */
async function open(window: keyof typeof OPEN, size: typeof SCREEN): Promise<Page> {
  await forgetOpenSales(shop.office);
  const page = await OPEN[window]();
  // The host may hear late that the last till has closed, and then this one goes on with its sale.
  if ((await cartOf(page)).length > 0) {
    await page.close();
    return open(window, size);
  }
  await page.setViewportSize(size);
  await page.emulateMedia({ reducedMotion: 'reduce' });
  // Toasts are held here because many tests look at them or at what they cover. The test about a
  // toast that has gone opens its till without this function.
  await holdToasts(page);
  return page;
}

/**
 * This doesn't wait for the rows to appear, so a caller that needs them has to poll the cart.
 */
async function add(page: Page, ...names: string[]): Promise<void> {
  for (const name of names) {
    await page.getByLabel(SEARCH_BOX).fill(name);
    await page.keyboard.press('Enter');
  }
}

/** Whether all of it is inside the window, with nothing in front of it. */
const isInSight = (part: Locator): Promise<boolean> =>
  part.evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    // There are 21 points from left to right, 3 pixels in from the edges so that round corners and
    // borders don't count. A box 206 pixels wide is tested every 10 pixels.
    const across = Array.from({ length: 21 }, (_, step) => left + 3 + ((width - 6) * step) / 20);
    // Each point is tried near the top and near the bottom, 42 in all. Outside the window
    // `elementFromPoint` gives null, which no element contains, so a part that is scrolled away
    // fails just like one that is covered.
    return across.every((x) =>
      [top + 3, top + height - 3].every((y) => element.contains(document.elementFromPoint(x, y))),
    );
  });

/**
 * Places count from 1, as a cashier would count the rows.
 */
const rowAt = (page: Page, place: number) => page.locator('tbody tr').nth(place - 1);
const toasts = (page: Page) => page.locator('.fui-ToastContainer');

/** The names of what the cashier needs and can't see. */
async function outOfSight(page: Page, row: number): Promise<string[]> {
  const line = (label: string) => page.locator('[data-tour=pos-totals]').getByText(label, { exact: true });
  // The labels alone would not be enough, so the money parts climb from the label to the element
  // around it, which holds the figure too.
  const parts = {
    Total: line('Total').locator('..'),
    Received: line('Received').locator('..'),
    Balance: line('Balance').locator('../..'),
    row: rowAt(page, row),
    headers: page.locator('thead'),
    party: page.getByLabel('Party (by name)'),
    settings: page.getByRole('button', { name: 'Invoice settings' }),
    Save: page.getByRole('button', { name: 'Save', exact: true }),
  };
  // Names are collected instead of stopping at the first hidden part, so a failed test tells
  // everything that was out of sight.
  const hidden: string[] = [];
  for (const [name, part] of Object.entries(parts)) if (!(await isInSight(part))) hidden.push(name);
  return hidden;
}

describe.each(['till', 'main'] as const)('in the %s window', (window) => {
  it.each([SCREEN, WINDOW])('the money and the last row are in sight at $width × $height', async (size) => {
    const page = await open(window, size);
    let rows = 0;
    // The numbers are totals, not steps: the rounds add 1, 4 and 35 items, and the cart then has
    // 1, 5 and 40 rows.
    for (const wanted of [1, 5, 40]) {
      await add(page, ...ITEMS.slice(rows, wanted));
      rows = wanted;
      await expect.poll(() => cartOf(page)).toHaveLength(rows);
      // At most two toasts stand at a time, so 1 item shows one and 5 items still show two.
      await expect.poll(() => toasts(page).count()).toBe(Math.min(rows, 2));
      await expect.poll(() => outOfSight(page, rows)).toEqual([]);
    }
    // One more of the first item, whose row had left the table's view.
    expect(await isInSight(rowAt(page, 1))).toBe(false);
    // Bread has a row already, so only its quantity goes up, and the table must scroll back to the
    // first row to show it.
    await add(page, 'Bread');
    await expect.poll(() => outOfSight(page, 1)).toEqual([]);
    await page.getByRole('button', { name: 'Add Row' }).click();
    // The 40 items are followed by an empty row, so the added one is the 42nd.
    await expect.poll(() => outOfSight(page, 42)).toEqual([]);
    await page.close();
  });
});

it('keeps the toasts of long names off the rows', async () => {
  const page = await open('till', SCREEN);
  // The long name is added twice but takes one row, the 13th. The second time raises its quantity,
  // which gives the two toasts different titles. Row 14 is the empty one below.
  await add(page, ...ITEMS.slice(0, 12), LONG_NAME, LONG_NAME);
  await expect
    .poll(() => toasts(page).allTextContents())
    .toEqual([`Item added${LONG_NAME}`, `Quantity increased${LONG_NAME}`]);
  await expect.poll(() => outOfSight(page, 13)).toEqual([]);
  await expect.poll(() => outOfSight(page, 14)).toEqual([]);
  await page.close();
});

it('lists a long name to its end, where the size and the colour stand', async () => {
  const page = await open('till', SCREEN);
  await page.getByLabel(SEARCH_BOX).pressSequentially('bombay', { delay: 100 });
  const name = page.getByRole('option').getByText(LONG_NAME);
  await name.waitFor();
  // Text that is cut off is wider than the box it is shown in, so `scrollWidth` would exceed
  // `clientWidth`.
  expect(await name.evaluate((text) => text.scrollWidth <= text.clientWidth)).toBe(true);
  await page.close();
});

it('has room for names and for the low-stock notice in a narrow window', async () => {
  // The extra columns take width from the name, which makes the narrow window a harder case.
  await shop.office.evaluate(() =>
    api!.settings.set({ checks: { ai_mrp: true, ai_mrpBatchTracking: true, ai_expiryTracking: true } }),
  );
  await shop.write({ kind: 'createItem', form: { name: 'Deep Freezer 15 Cubic Feet', salePrice: 90_000, stock: 2 } });
  const page = await open('till', { width: 1024, height: 768 });
  await add(page, 'Deep Freezer 15 Cubic Feet');
  const name = page.locator('tbody').getByLabel('Item', { exact: true }).first();
  await expect.poll(() => name.inputValue()).toBe('Deep Freezer 15 Cubic Feet');
  expect(await name.evaluate((box) => box.scrollWidth <= box.clientWidth)).toBe(true);
  await toasts(page).waitFor();
  await expect.poll(() => isInSight(page.getByRole('button', { name: 'Got it' }))).toBe(true);
  await page.close();
  await shop.office.evaluate(() => api!.settings.set({ checks: { ai_mrp: false, ai_expiryTracking: false } }));
});

it('is done with a toast that has gone, however many there were', async () => {
  await forgetOpenSales(shop.office);
  const page = await shop.openTill();
  await add(page, ...ITEMS.slice(0, 12));
  await toasts(page).first().waitFor({ state: 'detached', timeout: 10_000 });
  // From here on, every dismissal of a toast leaves a mark in the title. The earlier toasts have
  // gone by now, so a mark after the next item would mean that one of them was dismissed again.
  await page.evaluate(() => {
    const note = () => (document.title += ' removed');
    document.addEventListener('fui-toast-dismiss', note);
  });
  await add(page, 'Bread');
  await toasts(page).waitFor();
  expect(await page.title()).not.toContain('removed');
  await page.close();
});

it('leaves the rows their room whatever the bank account is called', async () => {
  await shop.write({ kind: 'createBankAccount', name: LONG_NAME, accountNo: '1', opening: 0 });
  const page = await open('till', SCREEN);
  const table = () => page.locator('[data-tour=pos-items-table]').boundingBox();
  // The table is measured before and after, and both its place and its size must stay the same
  // once the long name stands in the payment part.
  const before = await table();
  await page.getByLabel('Payment Method').click();
  await page.getByRole('option', { name: 'Bank' }).click();
  await page.getByRole('combobox', { name: 'Bank Selection' }).click();
  await page.getByRole('option', { name: LONG_NAME }).click();
  await expect.poll(() => page.getByLabel('Bank Selection').first().textContent()).toBe(LONG_NAME);
  expect(await table()).toEqual(before);
  await page.close();
});

it('scrolls a small window as a page, where the party box shows when it has the focus', async () => {
  const page = await open('till', { width: 800, height: 600 });
  await add(page, ...ITEMS.slice(0, 15));
  const party = page.getByLabel('Party (by name)');
  // The test means something only if the box starts out of sight, so that is checked first.
  await expect.poll(() => isInSight(party)).toBe(false);
  // Just far enough to be out of sight.
  await party.evaluate((box) => {
    box.scrollIntoView({ block: 'start' });
    box.closest('[data-tour]')?.parentElement?.parentElement?.scrollBy(0, 40);
  });
  expect(await isInSight(party)).toBe(false);
  // The shortcut puts the focus in the party box, and the page has to scroll by itself to show it.
  await page.keyboard.press('Alt+c');
  await expect.poll(() => isInSight(party)).toBe(true);
  await page.close();
});

it('keeps the name, the amount and the bin of a row in sight, however many columns the shop wants', async () => {
  const page = await open('till', { width: 1100, height: 768 });
  const wanted = {
    checks: {
      ai_mrp: true,
      ai_mrpBatchTracking: true,
      ai_serialTracking: true,
      ai_expiryTracking: true,
      ai_mfgTracking: true,
    },
    txnEntry: { itemWiseTax: true, itemWiseDiscount: true },
  };
  // Builds the same switches with every value false, so whatever `wanted` turns on is turned off
  // again at the end.
  const off = (switches: object) => Object.fromEntries(Object.keys(switches).map((key) => [key, false]));
  const setSettings = (patch: object) => page.evaluate((changed) => globalThis.api?.settings.set(changed), patch);
  await setSettings(wanted);
  await add(page, 'Bread');
  const tax = rowAt(page, 1).getByRole('combobox', { name: 'Tax' });
  const rest = [
    rowAt(page, 1).getByRole('combobox', { name: 'Item' }),
    rowAt(page, 1).getByText('Rs 250'),
    rowAt(page, 1).getByRole('button', { name: 'Remove row' }),
  ];
  // The order of the answers is tax, name, amount, bin. At first only the tax is out of sight,
  // because the columns between scroll while the other three stay.
  const seen = async () => Promise.all([tax.locator('..'), ...rest].map(isInSight));
  await expect.poll(seen).toEqual([false, true, true, true]);
  // Tab leads from the discount to the tax, and the focus must bring that column into view without
  // hiding the other three.
  await rowAt(page, 1).getByRole('textbox', { name: 'Disc %' }).focus();
  await page.keyboard.press('Tab');
  await expect.poll(seen).toEqual([true, true, true, true]);
  await add(page, 'Shampoo');
  // The row number stands at the left end, so seeing it shows that the table has scrolled back for
  // the next item.
  await expect.poll(() => isInSight(rowAt(page, 1).getByText('1', { exact: true }))).toBe(true);
  // The box of the name before it is no wider than its column.
  const batches = ['First edition', 'Second edition'].map((batchNo) => ({ batchNo, qty: 1 }));
  await shop.write({ kind: 'createItem', form: { name: 'School Atlas', salePrice: 900, stock: 2, batches } });
  await add(page, 'School Atlas');
  await expect.poll(() => isInSight(rowAt(page, 3).getByRole('combobox', { name: 'Batch' }))).toBe(true);
  await setSettings({ checks: off(wanted.checks), txnEntry: off(wanted.txnEntry) });
  await page.close();
});

it('shows every figure whole without a scroll sideways, in large text at 150 %', async () => {
  // This is what a screen of 1366 × 768 leaves at 150 %: 1366 / 1.5 is about 911, and 768 / 1.5 is
  // 512.
  const page = await open('till', { width: 911, height: 512 });
  const setText = (fontSize: 'lg' | 'md') =>
    page.evaluate((size) => api!.settings.set({ appearance: { fontSize: size } }), fontSize);
  await setText('lg');
  await add(page, 'Bread');
  await rowAt(page, 1).getByRole('textbox', { name: 'Qty' }).fill('1234.567');
  await rowAt(page, 1).getByRole('textbox', { name: 'Price/Unit' }).fill('1234567.89');
  // 1234.567 × 1234567.89 is 1524156776.2536…, rounded to two places. Waiting for it makes sure
  // that all figures are worked out before they are measured.
  await expect.poll(() => page.getByLabel('Received').inputValue()).toBe('1524156776.25');
  // Returns the values that don't fit their boxes, so a failure names the figures. Empty boxes are
  // left out.
  const cut = page
    .locator('input')
    .evaluateAll((boxes: HTMLInputElement[]) =>
      boxes.flatMap(({ value, scrollWidth, clientWidth }) => (value && scrollWidth > clientWidth ? value : [])),
    );
  expect(await cut).toEqual([]);
  expect(await isInSight(rowAt(page, 1).getByText('Rs 1,524,156,776.25'))).toBe(true);
  expect(await isInSight(rowAt(page, 1).getByRole('button', { name: 'Remove row' }))).toBe(true);
  // The size is a setting of the shop and outlasts this page, so it is put back for the tests that
  // follow.
  await setText('md');
  await page.close();
});

it('goes up from the search box to the row that was scanned last', async () => {
  const page = await open('till', SCREEN);
  // Bread is scanned last but stands in the first row, so going to the lowest row would be wrong
  // here. The typed 6 replaces its quantity of 2.
  await add(page, 'Bread', 'Shampoo', 'Bread');
  for (const key of ['ArrowUp', '6', 'Enter']) await page.keyboard.press(key, { delay: 60 });
  await expect.poll(() => cartOf(page)).toEqual(['6 Bread 250', '1 Shampoo 250']);

  // If that row was removed, the arrow key goes to the lowest one.
  await rowAt(page, 1).getByRole('button', { name: 'Remove row' }).click();
  // Removing a row moves the focus, and the arrow key counts only from the search box, so the test
  // waits until the focus is back there.
  await page.getByLabel(SEARCH_BOX).and(page.locator(':focus')).waitFor({ timeout: 10_000 });
  for (const key of ['ArrowUp', '3', 'Enter']) await page.keyboard.press(key, { delay: 60 });
  await expect.poll(() => cartOf(page)).toEqual(['3 Shampoo 250']);
  await page.close();
});

it('keeps a warning on the screen while items are scanned', async () => {
  const page = await open('till', SCREEN);
  await page.keyboard.press('F5');
  const warning = toasts(page).filter({ hasText: "A sale can't be put on hold" });
  await warning.waitFor();
  // Three more toasts are enough to push out an ordinary one, since only two stand at a time. The
  // warning has to outlast them.
  await add(page, ...ITEMS.slice(0, 3));
  await toasts(page).filter({ hasText: 'Item addedSpice 3' }).waitFor();
  expect(await warning.isVisible()).toBe(true);
  await page.close();
});

it('leads to what a sale lacks, and says so there between the rows, where it hides no figure', async () => {
  await shop.write({ kind: 'createItem', form: { name: 'Pen', itemCode: '4006381333931', salePrice: 250, stock: 10 } });
  const page = await open('till', SCREEN);
  await add(page, 'Bread');
  const quantity = rowAt(page, 1).getByRole('textbox', { name: 'Qty' });
  await quantity.fill('0');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  const sentence = page.getByRole('alert').getByText('Enter a quantity greater than zero');
  await sentence.waitFor();
  await quantity.and(page.locator(':focus')).waitFor();
  // The sentence must begin below the quantity box and end above the next row. Overlapping either
  // would cover a figure.
  const [above, line, next] = await Promise.all([quantity, sentence, rowAt(page, 2)].map((part) => part.boundingBox()));
  expect(line!.y).toBeGreaterThanOrEqual(above!.y + above!.height);
  expect(line!.y + line!.height).toBeLessThanOrEqual(next!.y);
  // The first digits of a code land in the marked box, which seems to be right then.
  await scan(page, '4006381333931');
  // The quantity is still 0, so the digits that landed in the box were taken back and the whole
  // code was read as an item. The sentence stays too, because the sale still lacks a quantity.
  await expect.poll(() => cartOf(page)).toEqual(['0 Bread 250', '1 Pen 250']);
  await sentence.waitFor();
  await rowAt(page, 2).getByRole('button', { name: 'Remove row' }).click();
  await quantity.fill('2');
  await sentence.waitFor({ state: 'detached' });
  await expect.poll(() => cartOf(page)).toEqual(['2 Bread 250']);
  await page.close();
});

it('shows a phone the whole sentence about a row, though the rows scroll sideways', async () => {
  const page = await open('till', { width: 390, height: 844 });
  await page.getByPlaceholder('Enter item name').first().fill('Something unknown');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  const box = await page.getByRole('alert').getByText('or use + Add New Item').boundingBox();
  // Both ends must lie within the 390 pixels of the phone, so the sentence may not be as wide as
  // the rows that scroll sideways.
  expect(box!.x).toBeGreaterThanOrEqual(0);
  expect(box!.x + box!.width).toBeLessThanOrEqual(390);
  await page.close();
});

it('lets a phone scroll the money above the change of the last sale', async () => {
  const page = await open('till', { width: 390, height: 844 });
  await add(page, 'Bread');
  // 500 received for a sale of 250 leaves a change of 250, which the toast then shows over the
  // next sale.
  await page.getByLabel('Received').fill('500');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await toasts(page).filter({ hasText: 'Change Rs 250' }).waitFor();
  await add(page, 'Shampoo');
  const balance = page.locator('[data-tour=pos-totals]').getByText('Balance', { exact: true });
  // The wheel scrolls whatever lies under the pointer, so the pointer is put on the money first.
  await balance.hover();
  await page.mouse.wheel(0, 1000);
  await expect.poll(() => isInSight(balance.locator('..'))).toBe(true);
  await page.close();
});

it('says on a phone what is wrong above the rows, between the fields', async () => {
  await shop.office.evaluate(() => api!.settings.set({ toggles: { txn_backdate: true } }));
  const page = await open('till', { width: 390, height: 844 });
  const save = page.getByRole('button', { name: 'Save', exact: true });
  const date = page.getByRole('textbox', { name: 'Date' });
  // Checks three things at once: the words are shown, the field above them has the focus, and the
  // sentence overlaps neither that field nor the one below.
  const isBetween = async (upper: Locator, words: string, lower: Locator): Promise<void> => {
    const sentence = page.getByRole('alert').getByText(words);
    await sentence.waitFor();
    await upper.and(page.locator(':focus')).waitFor();
    const [above, line, below] = await Promise.all([upper, sentence, lower].map((part) => part.boundingBox()));
    expect(line!.y).toBeGreaterThanOrEqual(above!.y + above!.height);
    expect(line!.y + line!.height).toBeLessThanOrEqual(below!.y);
  };
  await save.click();
  await isBetween(page.getByLabel(SEARCH_BOX), 'Add at least one item', date);
  // February has no 31st day, so this is well formed but no date. The sale still has no item,
  // which shows that the date is reported before the missing item.
  await date.fill('31/02/2026');
  await save.click();
  await isBetween(date, 'Date must be a valid date', page.getByLabel('Party (by name)'));
  await page.close();
});

it('says why a sale is not saved where an open list was', async () => {
  await shop.write({ kind: 'createParty', form: { name: 'Nadia', phone: '+923331234567' } });
  const page = await open('till', SCREEN);
  await add(page, 'Bread');
  const sentence = page.getByRole('alert').getByText('Pick "Nadi" from the party list');
  const [lines, party] = [page.getByRole('option'), page.getByLabel('Party (by name)')];
  await party.click();
  // "Nadi" is only the beginning of the name, so the list stays open with a match while no party
  // is picked.
  await page.keyboard.type('Nadi');
  // The second time, the box has its mark already.
  for (const opens of [() => Promise.resolve(), () => party.click()]) {
    await opens();
    await lines.first().waitFor();
    await page.keyboard.press('F2');
    await sentence.waitFor();
    // The list has to close, or it would cover the sentence that appears in the same place.
    await expect.poll(() => lines.count()).toBe(0);
    await party.and(page.locator(':focus')).waitFor();
  }
  await page.close();
});

it("takes a click through the tip of the button's neighbour", async () => {
  const page = await open('till', SCREEN);
  await add(page, 'Bread');
  const tip = page.getByRole('tooltip').filter({ visible: true });
  // Moves the bare mouse, because a click on a locator would first wait until nothing covers the
  // button, and the tip over it is the very case to test.
  const pointAt = async (name: string): Promise<void> => {
    const box = await page.getByRole('button', { name, exact: true }).boundingBox();
    if (box) await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2);
  };
  await pointAt('Save');
  await tip.getByText('F2').waitFor();
  await pointAt('Save & New');
  await page.mouse.down();
  await page.mouse.up();
  // An empty cart shows that the press reached the button behind the tip and the sale was saved.
  await expect.poll(() => cartOf(page)).toEqual([]);
  await page.close();
});

it('tells two parties of one name apart by their phones', async () => {
  const page = await open('till', SCREEN);
  for (const phone of ['+923001234567', '+923217654321'])
    await shop.write({ kind: 'createParty', form: { name: 'Ali', phone } });
  const party = page.getByLabel('Party (by name)');
  await party.click();
  // Both parties are called Ali, so only the phone in the line of the list can tell which one is
  // picked.
  await page.getByRole('option', { name: /Ali.*\+923217654321/ }).click();
  expect(await page.getByLabel('Phone No').inputValue()).toBe('+923217654321');

  // Typed as customers say their number, without the country code.
  await party.fill('03001234567');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.getByLabel('Phone No').inputValue()).toBe('+923001234567');
  await page.close();
});
