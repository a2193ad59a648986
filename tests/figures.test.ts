// Goes to every box for a figure in the program, in each way there is, and types over what it holds.
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { STOPS, fillShop, openStop, settle } from './everyStop';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf, scan } from './till';

let shop: Shop;

beforeAll(async () => {
  shop = await startShop();
  // The walk needs records: without them there would be no rows to open and no documents with
  // boxes in them.
  await fillShop(shop);
});
afterAll(() => shop?.program.remove());

/** What opens a form, as far as it may hold figures. */
const OPENS_FORM = /^(Add|Adjust|Edit|Reduce|Make|Withdraw|View \/ Edit|Cash to|Bank to)\b/;

/** The boxes that can be typed into. Of a table its first two rows will do. */
async function figureBoxes(within: Locator): Promise<Locator[]> {
  const boxes = within.locator('input:is([inputmode=decimal], [inputmode=numeric], [type=number], [role=spinbutton])');
  // Answers places, not elements, as elements can't leave the page. An empty array makes flatMap
  // drop a box. The places count all matching inputs, disabled ones too, so nth() below finds the
  // right ones as long as no input is added or removed before them.
  const places = await boxes.evaluateAll((all) =>
    all.flatMap((box, place) => {
      const row = box.closest('tr, [role=row]');
      // Skips a row if the row two above it holds an input. With a heading and three rows, the
      // second row looks at the heading, which has no input, and is kept; the third looks at the
      // first and is dropped. A box outside a table has no row and stays.
      const isFarDown = row?.previousElementSibling?.previousElementSibling?.querySelector('input') ?? false;
      return box.matches(':disabled, :read-only') || isFarDown ? [] : place;
    }),
  );
  return places.map((place) => boxes.nth(place));
}

/** The boxes that were typed into, by their names. Most kinds of documents share a form, which is tried once. */
const tried: string[] = [];

/** Types into all boxes and answers which of them hold something else then. */
async function typeIntoAll(page: Page, within: Locator, place: string): Promise<string[]> {
  const wrong: string[] = [];
  const boxes = await figureBoxes(within);
  // nameOf is sent to the page as source text, so it must not use anything from this module.
  const names = await Promise.all(boxes.map((box) => box.evaluate(nameOf)));
  // Lists of one or two names are tried again wherever they appear, since different forms can
  // easily share those.
  if (names.length > 2 && tried.includes(names.join())) return [];
  // Nothing is awaited between the check and this line, so two windows that reach the same form
  // together can't both go on to type into it.
  tried.push(names.join());
  for (const [index, box] of boxes.entries()) {
    const type = async (figure: string, way: string, at = index): Promise<void> => {
      // At the speed of a person: what comes faster is a scanner's.
      await page.keyboard.type(figure, { delay: 60 });
      // Compares the whole value, so a figure that was added to the old one is noticed: 1250.75
      // typed behind a 3 would read 31250.75. A box that doesn't exist gives undefined and is
      // reported too.
      const held = await boxes[at]?.inputValue();
      if (held !== figure) wrong.push(`${place}, ${names[at]} by ${way}: ${held} instead of ${figure}`);
    };
    await box.click();
    await type('3', 'a click');
    // Leaves the box and comes back by keyboard. The 3 must survive that, and then give way to the
    // next figure.
    await page.keyboard.press('Shift+Tab');
    await page.keyboard.press('Tab');
    if ((await box.inputValue()) !== '3') wrong.push(`${place}, ${names[index]} holds no 3 any more`);
    await type('1250.75', 'Tab');
    // In the last box of a form it would store that.
    if (index === boxes.length - 1 && (await box.evaluate((one) => one.closest('[role=dialog], form') !== null))) break;
    await page.keyboard.press('Enter');
    // Enter may keep the cursor in the box or lead to the next one, and both are fine. If it went
    // to something else, such as a name or a button, nothing is typed.
    const at = (await box.evaluate((one) => one === document.activeElement)) ? index : index + 1;
    if (await boxes[at]?.evaluate((one) => one === document.activeElement)) await type('5', 'Enter', at);
  }
  return wrong;
}

/**
 * Takes the aria-label, else the text of the first label, else an empty string. These names make
 * up the keys in `tried`, so they must be the same each time a form is opened.
 */
const nameOf = (box: Element): string =>
  box.ariaLabel ?? (box instanceof HTMLInputElement ? box.labels?.[0]?.textContent : undefined) ?? '';

/**
 * Each entry is the joined names of one set of boxes, exactly as typeIntoAll records them.
 * Renaming, adding or moving a box in such a form means changing its entry here. Qty and
 * Price/Unit appear twice because two rows of the table are tried.
 */
const ALWAYS_THERE = [
  'Purchase Price,Sale Price*,Wholesale Price,Min. Wholesale Qty',
  'Opening Quantity*',
  'Opening Balance',
  'Qty,Price/Unit,Qty,Price/Unit,Discount %,Received',
  'Amount*',
  'Exchange Rate*',
  'Backups to Keep',
  'Tax Rate — Card (%),Tax Rate — Cash (%)',
];

/** Waits for a page or tab that was opened. What was typed into the last one isn't needed any more. */
async function arrive(page: Page): Promise<void> {
  // The question about unsaved entries may take a moment to come up, and isVisible() doesn't wait,
  // so the page has to be quiet first.
  await settle(page);
  const discard = page.getByRole('button', { name: 'Discard', exact: true });
  if (!(await discard.isVisible())) return;
  await discard.click();
  await settle(page);
}

/** Looks at what is shown, and then at each of its other tabs. */
async function eachTab(within: Locator, place: string, look: (place: string) => Promise<void>): Promise<void> {
  await look(place);
  // The names are collected before the first click, because clicking changes which tabs count as
  // not selected.
  for (const name of await within.getByRole('tab', { selected: false, disabled: false }).allInnerTexts()) {
    // Its buttons ask for keys and open no form.
    if (name === 'Keyboard Shortcuts') continue;
    await within.getByRole('tab', { name, exact: true }).click();
    await arrive(within.page());
    await look(`${place} ▸ ${name}`);
  }
}

async function typeIntoForm(page: Page, place: string): Promise<string[]> {
  const form = page.getByRole('dialog');
  // A button that opens nothing would otherwise end in a bare timeout. The new error tells which
  // button it was and keeps the timeout as its cause.
  await form.waitFor({ timeout: 30_000 }).catch((cause: unknown) => {
    throw new Error(`"${place}" opened no form.`, { cause });
  });
  await settle(page);
  const wrong: string[] = [];
  await eachTab(form, place, async (shown) => void wrong.push(...(await typeIntoAll(page, form, shown))));
  const close = form.getByRole('button', { name: /^(Cancel|Close)$/ });
  // Leaves without storing. The last match is taken because a form can have more than one such
  // button.
  await close.last().click();
  // The next form is also looked up as "the dialog", so this one must be gone by then.
  await form.waitFor({ state: 'detached' });
  return wrong;
}

/** Types into the boxes of a page, and into those of each form that opens there. */
async function typeIntoPage(page: Page, place: string): Promise<string[]> {
  const main = page.getByRole('main');
  // Such a page shows boxes and buttons for a chosen entry, so the first entry is opened before
  // anything is looked up.
  if (await main.getByText('Select an entry to see details').isVisible()) {
    await main.locator('[data-index]').first().click();
    await settle(page);
  }
  const wrong = await typeIntoAll(page, main, place);
  const buttons = main
    .getByRole('button', { name: OPENS_FORM, disabled: false })
    // These store the form that they stand in.
    .and(page.locator(':not([type=submit])'));
  // Names are kept rather than elements, since the page may draw its buttons anew while a form is
  // open. The Set opens a form once even if several buttons share a name.
  const names = await buttons.evaluateAll((all) => all.map((one) => one.ariaLabel ?? one.textContent.trim()));
  for (const name of new Set(names)) {
    await buttons
      .and(page.getByRole('button', { name, exact: true }))
      .first()
      .click();
    wrong.push(...(await typeIntoForm(page, `${place} ▸ ${name}`)));
  }
  const menu = main.getByRole('button', { name: 'Row actions' }).first();
  if (!(await menu.isVisible())) return wrong;
  await menu.click();
  // The check for an entry below doesn't wait, so the menu has to be there before it.
  await page.getByRole('menuitem').first().waitFor();
  const entry = page.getByRole('menuitem', { name: OPENS_FORM }).first();
  if (await entry.isVisible()) {
    await entry.click();
    wrong.push(...(await typeIntoForm(page, `${place} ▸ a row`)));
  } else await page.keyboard.press('Escape');
  return wrong;
}

it('replaces the figure in every box of the program', async () => {
  // Switches on fields that are not shown by default settings alone would leave out of the walk;
  // the wholesale boxes in ALWAYS_THERE are among them.
  await shop.office.evaluate(() =>
    api!.settings.set({
      toggles: { gen_confirm: false },
      checks: { ai_wholesalePricing: true },
      taxIntegration: { integrationType: 'SRB' },
    }),
  );
  // Three windows share the work. The two new ones have to get past the welcome before they can
  // reach the navigation.
  const others = await Promise.all([1, 2].map(() => shop.program.openPage()));
  await Promise.all(others.map(passWelcome));
  const wrong: string[] = [];
  // A common queue: shift() takes a stop out in one step, so no two windows visit the same one,
  // and a window that is done early simply takes the next.
  const left = [...STOPS];
  const walk = async (page: Page): Promise<void> => {
    for (let stop = left.shift(); stop; stop = left.shift()) {
      await openStop(page, stop);
      await arrive(page);
      const look = async (place: string): Promise<void> => void wrong.push(...(await typeIntoPage(page, place)));
      await eachTab(page.getByRole('main'), stop.label, look);
    }
  };
  await Promise.all([shop.office, ...others].map(walk));
  // Faults are collected and compared at the end, so one run lists them all instead of stopping at
  // the first.
  expect(wrong).toEqual([]);
  // Otherwise the steps above would have missed them.
  for (const names of ALWAYS_THERE) expect(tried).toContain(names);
  // Takes half a minute, but far longer on a busy computer.
}, 400_000);

it('replaces a figure where a shortcut leads back to it, and refuses what can mean two', async () => {
  await shop.addItems(['Tea']);
  const till = await shop.openTill();
  await scan(till, 'Tea');
  await expect.poll(() => cartOf(till)).toEqual(['1 Tea 250']);
  // Presses the shortcut before each figure, so the second one finds the first in the box. After
  // 10 and 5 the discount must be 5, not 105.
  const typeAt = async (shortcut: string, ...figures: string[]): Promise<void> => {
    for (const figure of figures) {
      await till.keyboard.press(shortcut);
      await till.keyboard.type(figure);
    }
  };
  const discount = till.getByRole('textbox', { name: 'Discount %' });
  const received = till.getByRole('textbox', { name: 'Received' });
  await typeAt('Control+d', '10', '5');
  await typeAt('F4', '500', '1,300');
  // The comma in 1,300 can only separate thousands, so it is dropped. In 12,5 below it could also
  // be a decimal point, and that is refused.
  expect([await discount.inputValue(), await received.inputValue()]).toEqual(['5', '1300']);

  for (const [shortcut, box, figure, right] of [
    ['Control+d', discount, '150', '15'],
    ['F4', received, '12,5', '125'],
  ] as const) {
    await typeAt(shortcut, figure);
    // Whoever goes on to another box isn't called back: what they type next is for that one.
    await till.keyboard.press('Tab');
    expect(await box.evaluate((one) => one === document.activeElement)).toBe(false);
    // F2 tries to store the sale. It must be refused with a message while the figure in the box is
    // over 100 or can be read in two ways.
    await till.keyboard.press('F2');
    const says = till.getByRole('alert').filter({ hasText: /at most 100|two figures/ });
    await says.waitFor();
    // It says so each time.
    await till.keyboard.press('Control+f');
    // The message has to go first, or the wait after the second F2 would be satisfied by the old
    // one.
    await says.waitFor({ state: 'hidden' });
    await till.keyboard.press('F2');
    await says.waitFor();
    expect(await box.evaluate((one) => one === document.activeElement)).toBe(true);
    // Typed without the shortcut: the refusal has put the cursor back in the box and marked the
    // wrong figure, so this replaces it.
    await till.keyboard.type(right);
    expect(await box.inputValue()).toBe(right);
    await till.getByRole('alert').waitFor({ state: 'detached' });
  }
  // A bill stored in spite of a refusal would have taken Tea below the 10 it started with.
  expect(shop.stored("SELECT count(*) FROM products WHERE name = 'Tea' AND quantity < 10")).toEqual([[0]]);
});

it('takes what fingers type for a price, and what a scanner types for a code, however short', async () => {
  // The code has three digits, just like a price, so the speed of typing is what tells the two
  // apart.
  await shop.write({ kind: 'createItem', form: { name: 'Soap', itemCode: '275', salePrice: 40, stock: 10 } });
  const till = await shop.openTill();
  await scan(till, 'Soap');
  await expect.poll(() => cartOf(till)).toEqual(['1 Soap 40']);
  const price = till.getByRole('textbox', { name: 'Price/Unit' }).first();
  await price.focus();
  // At 60 ms a key this counts as typed by hand, so 250 becomes the price.
  await till.keyboard.type('250', { delay: 60 });
  await till.keyboard.press('Enter');
  await price.focus();
  // The same box and as many digits, but at the speed of a scanner: one more Soap is added and the
  // price stays at 250.
  await scan(till, '275');
  await expect.poll(() => cartOf(till)).toEqual(['2 Soap 250']);
  await price.focus();
  // No item has this code, so the form for a new item opens. The code must not end up in the price
  // box that had the cursor.
  await scan(till, '251');
  await till.getByRole('dialog', { name: 'Add Item' }).waitFor();
  expect(await cartOf(till)).toEqual(['2 Soap 250']);
});

it('adds what is typed or scanned while the cursor is on Save, and stores no sale without it', async () => {
  const form = { name: 'Bun', barcode: '8964000000055', salePrice: 20, stock: 10 };
  await shop.write({ kind: 'createItem', form });
  const till = await shop.openTill();
  await scan(till, 'Bun');
  // The row with the count, kept to show at the end that none of these keys stored a sale.
  const [before] = shop.stored('SELECT count(*) FROM sales');
  const goToSave = (): Promise<void> => till.getByRole('button', { name: 'Save', exact: true }).focus();
  await goToSave();
  // With the cursor on Save, Enter would store the sale. After a digit it must ask what the 3 is
  // for instead, and the button then makes it the quantity of Bun.
  await till.keyboard.press('3');
  await till.keyboard.press('Enter');
  await till.getByRole('button', { name: '3 × Bun in all' }).click();
  await till.keyboard.type('bun', { delay: 60 });
  await till.keyboard.press('Enter');
  // Typing the name adds a line of its own and leaves the line of 3 as it is.
  await expect.poll(() => cartOf(till)).toEqual(['3 Bun 20', '1 Bun 20']);

  await goToSave();
  // The first digit of the barcode arrives alone, and the other twelve follow after the pause.
  // They must still be read as one code, which raises the second line to 2.
  await till.keyboard.press('8');
  // The computer holds up the scanner's next keys.
  await till.waitForTimeout(100);
  await scan(till, '964000000055');
  await expect.poll(() => cartOf(till)).toEqual(['3 Bun 20', '2 Bun 20']);
  expect(shop.stored('SELECT count(*) FROM sales')).toEqual([before]);
});

it('leaves no text behind at Tab, and leads from a question back to what it was about', async () => {
  await shop.addItems(['Khatai']);
  const till = await shop.openTill();
  const search = till.getByRole('combobox', { name: SEARCH_BOX });
  await search.pressSequentially('khatai');
  // Enter once more, as after any box: it led to the camera.
  for (const key of ['Tab', 'Enter']) await till.keyboard.press(key);
  await expect.poll(() => cartOf(till)).toEqual(['1 Khatai 250']);
  expect(await till.getByRole('dialog').count()).toBe(0);
  // Only Enter opens the form for a new item.
  await search.pressSequentially('khat ai');
  await till.keyboard.press('Tab');
  await till.getByText(/^"khat ai" isn't on the bill yet/).waitFor();
  expect(await till.getByRole('dialog').count()).toBe(0);
  await till.keyboard.press('Escape');
  expect(await search.inputValue()).toBe('');

  // A discount of 100 % is allowed but makes the bill free, so F2 asks first. Going back must lead
  // to the discount.
  await till.keyboard.press('Control+d');
  await till.keyboard.type('100');
  await till.keyboard.press('F2');
  await till.getByRole('button', { name: 'Go Back' }).press('Enter');
  const discount = till.getByRole('textbox', { name: 'Discount %' });
  await expect.poll(() => discount.evaluate((one) => one === document.activeElement)).toBe(true);
  // Replaces the 100 that is still in the box: 250 less 10 % is 225.
  await till.keyboard.type('10');
  await till.keyboard.press('F2');
  await expect.poll(() => shop.stored('SELECT grand_total FROM sales ORDER BY id DESC LIMIT 1')).toEqual([[225]]);
});

it('takes what is marked in a list however it is left, and shows a total that it changes before storing it', async () => {
  const unitId = Number(shop.stored('SELECT max(id) FROM units').flat()[0]);
  // A crate of 12 costs 2640, which is 12 × 220. The unit of a line can therefore be told from its
  // price alone.
  const crate = { packQty: 12, boxPrice: 2640, boxBarcode: 'CRATE' };
  await shop.write({ kind: 'createItem', form: { name: 'Eggs', unitId, salePrice: 220, stock: 99, ...crate } });
  await shop.write({ kind: 'createParty', form: { name: 'Bilal', phone: '03001234567' } });
  const till = await shop.openTill();
  const press = async (...keys: string[]): Promise<void> => {
    for (const key of keys) await till.keyboard.press(key, { delay: 60 });
  };
  const lastSale = () => shop.stored('SELECT grand_total, paid FROM sales ORDER BY id DESC LIMIT 1');
  await scan(till, 'CRATE');
  await expect.poll(() => cartOf(till)).toEqual(['1 Eggs 2640']);
  const before = lastSale();
  // F2 is pressed while a unit is marked in the list. Taking it turns the crate for 2640 into one
  // piece for 220, so this F2 must show the new total and store nothing. The next one stores it.
  await press('ArrowUp', 'Tab', 'p', 'F2');
  await till
    .getByText(/changes the total/)
    .last()
    .waitFor();
  expect([await cartOf(till), lastSale()]).toEqual([['1 Eggs 220'], before]);
  await press('F2');
  await expect.poll(lastSale).toEqual([[220, 220]]);

  await scan(till, 'CRATE');
  await expect.poll(() => cartOf(till)).toEqual(['1 Eggs 2640']);
  // The key that opens a list already leads to the next line.
  for (const [key, row] of [
    ['ArrowUp', '1 Eggs 220'],
    ['ArrowDown', '1 Eggs 2640'],
  ] as const) {
    // Starts from the unit box in both rounds: up leads from the crate to the piece, and down
    // leads back again.
    await till.getByRole('combobox', { name: 'Unit' }).first().focus();
    await press(key, 'Enter');
    expect(await cartOf(till)).toEqual([row]);
  }

  // A figure that is typed at the unit is the price, and a list that was only looked at changes nothing, not even that.
  await press('ArrowUp', 'Tab', '7', 'Shift+Tab', 'Space', 'Tab');
  // Opening the list with Space and leaving it with Tab must not set the price of the unit again:
  // it stays 7 and doesn't go back to 220.
  expect(await cartOf(till)).toEqual(['1 Eggs 7']);

  // A scanner types into the list.
  await press('Alt+c', ...'bilal', 'Enter', 'Alt+c', 'Tab', 'Tab', 'c', 'r');
  await scan(till, 'Khatai');
  await expect.poll(() => cartOf(till)).toEqual(['1 Eggs 7', '1 Khatai 250']);
  await press('F2');
  // 7 + 250 = 257, with nothing paid. The payment marked by the two letters was therefore taken as
  // credit, although the scan came while its list was in use.
  await expect.poll(lastSale).toEqual([[257, 0]]);
});

it('sells what is typed after a choice, after a scan that came instead of a name, and by its code in a row', async () => {
  await shop.write({ kind: 'createItem', form: { name: 'Patty', itemCode: '15', salePrice: 90, stock: 10 } });
  await shop.write({
    kind: 'createItem',
    form: { name: 'Cake', itemCode: '8964000000062', salePrice: 500, stock: 10 },
  });
  const till = await shop.openTill();
  const enter = async (text: string): Promise<void> => {
    await till.keyboard.type(text, { delay: 60 });
    await till.keyboard.press('Enter');
  };
  await till.getByRole('combobox', { name: /^Payment Method/ }).focus();
  // The first Enter picks the payment method and must also take the cursor on, so that the next
  // word is looked up as an item.
  for (const text of ['credit', 'cake']) await enter(text);
  await expect.poll(() => cartOf(till)).toEqual(['1 Cake 500']);

  // The scan comes on top of a half-typed name. It must count as a code by itself, and the three
  // letters must not get into the search for patty either.
  await till.keyboard.type('cak', { delay: 60 });
  await scan(till, '8964000000062');
  await enter('patty');
  await expect.poll(() => cartOf(till)).toEqual(['2 Cake 500', '1 Patty 90']);

  await till.getByRole('combobox', { name: 'Item', exact: true }).last().focus();
  // In the item box of a row, 15 is the code of Patty and not a figure, so the Patty line goes up
  // to 2.
  await enter('15');
  await expect.poll(() => cartOf(till)).toEqual(['2 Cake 500', '2 Patty 90']);
  await till.keyboard.press('F3');
});

it('opens no form for who means an item, and one for who names a new customer', async () => {
  const till = await shop.openTill();
  const press = async (...keys: string[]): Promise<void> => {
    for (const key of keys) await till.keyboard.press(key, { delay: 60 });
  };
  await press(...'khatai');
  await till.getByRole('option', { name: 'Khatai' }).first().waitFor();
  // An item picked from the list goes on the bill, without a form for a new one.
  await press('ArrowDown', 'Enter');
  await expect.poll(() => cartOf(till)).toEqual(['1 Khatai 250']);

  // The figure before the scan could mean 0.5 or 5, so the crate must not be added in either
  // quantity.
  await press(...'0,5');
  await scan(till, 'CRATE');
  await till.getByRole('alert').filter({ hasText: 'two figures' }).waitFor();
  expect(await cartOf(till)).toEqual(['1 Khatai 250']);

  await press('Escape', 'Alt+c', ...'Zubeda', 'Enter');
  const form = till.getByRole('dialog');
  // The value of the input that has the cursor, or false if the cursor is elsewhere. It is polled
  // because the form moves the cursor after it has opened.
  const focused = () =>
    till.evaluate(() => document.activeElement instanceof HTMLInputElement && document.activeElement.value);
  await form.getByLabel('Party Name').waitFor();
  await expect.poll(focused).toBe('Zubeda');
  expect(await form.getByLabel('Party Name').inputValue()).toBe('Zubeda');
  await press('Escape');
  await form.waitFor({ state: 'detached' });

  const phone = till.getByLabel('Phone No');
  await phone.fill('0300');
  await phone.selectText();
  // The whole number is marked, so a letter that was let in would replace it. Refusing the letter
  // must also keep what was marked.
  await press('x');
  expect(await phone.inputValue()).toBe('0300');
});

/** The boxes that only come up once something was clicked, on the page of that name. */
const FURTHER_IN: readonly { page: string; clicks: readonly string[]; boxes: string }[] = [
  { page: 'Items', clicks: ['Add Item'], boxes: 'MRP,Disc. On MRP For Sale (%),Purchase Price' },
  { page: 'Items', clicks: ['Add Item', 'Stock', 'Batch'], boxes: 'Opening Qty' },
  { page: 'Items', clicks: ['Add Item', 'Manufacturing', '+ Add row', '+ Add additional cost'], boxes: 'Qty,Cost' },
  { page: 'Items', clicks: ['Add Item', 'Unit Pcs', 'Secondary Unit', 'Box'], boxes: 'Pieces in one Box' },
  { page: 'Items', clicks: ['Add Item', 'Auto-generate barcode', 'This code is on a box'], boxes: 'Pcs per Scan' },
  { page: 'Sale Invoices', clicks: ['Add Sale'], boxes: 'Qty,Price/Unit,Disc %' },
  { page: 'Sale Invoices', clicks: ['Add Sale', 'Tax', '+ Add Tax'], boxes: 'Rate %*' },
  { page: 'Sale Invoices', clicks: ['Row actions', 'Print'], boxes: 'Copies' },
  { page: 'Settings', clicks: ['Integration', 'Integration Type', 'FBR'], boxes: 'Tax Percentage (%)' },
];

it('replaces the figure in boxes that come up further in', async () => {
  const { office } = shop;
  // Switches on the optional fields that FURTHER_IN names, such as MRP, manufacturing, and
  // discount and tax for each item.
  await office.evaluate(() =>
    api!.settings.set({
      toggles: { gen_confirm: false },
      checks: {
        it_manufacturingTab: true,
        ai_mrp: true,
        ai_mrpCalcSalePrice: true,
        ai_mrpBatchTracking: true,
        ai_wholesalePricing: true,
      },
      txnEntry: { itemWiseDiscount: true, itemWiseTax: true },
    }),
  );
  const wrong: string[] = [];
  for (const { page, clicks, boxes } of FURTHER_IN) {
    const stop = STOPS.find(({ label }) => label === page);
    if (!stop) throw new Error(`There is no page "${page}".`);
    await openStop(office, stop);
    await arrive(office);
    for (const name of clicks) {
      await settle(office);
      // FURTHER_IN gives names without saying what kind of control they belong to, so all five
      // roles are tried. The last match is the one furthest down in the document, which prefers a
      // control in an open form to one of the same name before it.
      const named = (['button', 'tab', 'combobox', 'option', 'menuitem'] as const).map((role) =>
        office.getByRole(role, { name, exact: true }),
      );
      await named
        .reduce((all, one) => all.or(one))
        .last()
        .click();
    }
    await settle(office);
    // Takes the form if one is open, as it follows the page in the document, and the page itself
    // otherwise.
    const form = office.getByRole('dialog').or(office.getByRole('main')).last();
    // Emptied for two reasons: a form that was tried before would be skipped, and the check below
    // must see the boxes of this entry alone.
    tried.length = 0;
    wrong.push(...(await typeIntoAll(office, form, [page, ...clicks].join(' ▸ '))));
    // Looks for part of the joined names, so an entry may list just the boxes that matter,
    // provided that they are next to each other.
    expect(tried.join()).toContain(boxes);
    const close = office.getByRole('dialog').getByRole('button', { name: /^(Cancel|Close)$/ });
    // Forms can lie on top of each other. The last one is closed first, and the count is taken
    // again after each, until none covers the navigation.
    while ((await close.count()) > 0) {
      await close.last().click();
      await settle(office);
    }
  }
  expect(wrong).toEqual([]);
}, 200_000);
