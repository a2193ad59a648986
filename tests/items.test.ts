/*
 * Drives the office window and the till of one running shop through Playwright, and compares what
 * the screens show with the rows in the shop's database. The tests run in the order written and
 * build on each other: Eggs, Butter and Cake are created early and are sold, moved, searched and
 * restricted later, so a test run alone lacks its data. Small helpers find controls by their
 * accessible names and poll for focus, rows or closed dialogs, as the program answers a key or
 * click with some delay. Most stock figures follow from all the steps before them, so a changed
 * quantity in one test shifts the figures expected further down.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { LedgerDocKey } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { addButton } from './listPages';
import { startShop, type Shop } from './shop';
import { cartOf, scan } from './till';

/** Where the file dialog starts. */
const home = mkdtempSync(join(tmpdir(), 'items-'));
let shop: Shop;
let page: Page;
let till: Page;

const DESKTOP = { width: 1366, height: 768 };
const PHONE = { width: 390, height: 800 };
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
);

beforeAll(async () => {
  // The picture has to lie in the home directory before a later test picks it in the file dialog.
  writeFileSync(join(home, 'cake.png'), PICTURE);
  shop = await startShop({ env: { HOME: home } });
  till = await shop.openTill();
  page = shop.office;
  // The till was opened last, so the office window has to come to the front again before keys and
  // focus can be checked in it.
  await page.bringToFront();
  await page.setViewportSize(DESKTOP);
  await button('Items').click();
});
afterAll(async () => {
  // The shop is unset if its start failed. The optional call lets the temporary directory be
  // removed even then.
  await shop?.program.remove();
  rmSync(home, { recursive: true, force: true });
});

/**
 * Only getByRole is needed, so a whole page and a locator such as a dialog both fit as the place
 * to search in.
 */
type Scope = Pick<Page, 'getByRole'>;
const dialog = (name: string | RegExp) => page.getByRole('dialog', { name });
const button = (name: string, scope: Scope = page) => scope.getByRole('button', { name, exact: true });
const box = (name: string, scope: Scope = page) => scope.getByRole('textbox', { name, exact: true });
const openTab = (name: string) => page.getByRole('tab', { name, exact: true }).click();
/**
 * Matches part of the text and ignores case, so a name contained in another row's text would match
 * both rows, and a click would then fail.
 */
const listRow = (name: string) => page.locator('[data-tour=list-items] button', { hasText: name });
/**
 * Name and figure come without a space between them, such as “EggsRs 300” for a product or
 * “Bakery1” for a category.
 */
const listed = () => page.locator('[data-tour=list-items] button').allTextContents();
const gridRows = () => page.locator('[role=grid] [data-index]');
/**
 * Asks for the first dialog because waiting on several matches is an error. Once one goes, the
 * next becomes the first, so the wait ends when none is left in the page, faded out or not.
 */
const noDialog = () => page.locator('[role=dialog]').first().waitFor({ state: 'detached' });
/**
 * Presses the closing button of a dialog and waits until that dialog has left the page. The wait
 * looks for the heading by CSS, since a search by role would overlook a dialog that is still there
 * but hidden from assistive technology.
 */
async function finish(title: string | RegExp, label = 'Save'): Promise<void> {
  await button(label, dialog(title)).click();
  await page.locator('[role=dialog]', { has: page.locator('h2', { hasText: title }) }).waitFor({ state: 'detached' });
}
/**
 * Returns only when the name field has the focus, so that keys or a scan sent next reach the open
 * form.
 */
async function edit(name: string): Promise<void> {
  await listRow(name).click();
  await button('Edit').click();
  await focusIs('Item Name');
}

/**
 * Names the focused element as a user would: by its aria-label, else by its first label without
 * the asterisk, else by its own text. That lets one helper follow the focus through text fields,
 * pickers and plain buttons.
 */
const focused = () =>
  page.evaluate(() => {
    const at = document.activeElement;
    const labels = at instanceof HTMLInputElement || at instanceof HTMLButtonElement ? at.labels : null;
    return at?.getAttribute('aria-label') ?? labels?.[0]?.textContent.replace('*', '') ?? at?.textContent;
  });
const focusIs = (name: string) => expect.poll(focused).toBe(name);
/** Presses keys once the focus has come to a field. */
async function pressIn(name: string, ...keys: string[]): Promise<void> {
  await focusIs(name);
  for (const key of keys) await page.keyboard.press(key);
}
/**
 * Enter at the end moves on to the next field, so a run of these calls also proves the order of
 * the focus. In a form's last field, Enter saves.
 */
async function typeIn(name: string, text: string): Promise<void> {
  await focusIs(name);
  // Only a scanner types faster.
  await page.keyboard.type(text, { delay: 55 });
  await page.keyboard.press('Enter');
}
/**
 * Opens a picker, goes to its first entry and chooses it. This relies on the entry for adding
 * something new standing first.
 */
const ADD_NEW = ['Space', 'Home', 'Enter'];

/**
 * Gives the first matching row as an array of one value, hence comparisons such as toEqual([7]).
 * It is undefined if the product has no stock row.
 */
const stockOf = (name: string) =>
  shop.stored(`SELECT w.quantity FROM products p JOIN warehouses_products w ON w.product_id = p.id
    WHERE p.name = '${name}'`)[0];
/**
 * Sells one product at the till and returns to the office window. It ends only when one more sale
 * is stored and the cart is empty, so the stock can be read straight afterwards.
 */
async function sell(code: string, count: number): Promise<void> {
  const before = shop.stored('SELECT id FROM sales').length;
  await till.bringToFront();
  for (let sold = 1; sold <= count; sold++) {
    await scan(till, code);
    // Waits for each scan to arrive before the next. The same code has to raise the count of one
    // line, so the third scan gives a single line that starts with “3 ”, not three lines.
    await expect.poll(() => cartOf(till)).toEqual([expect.stringMatching(`^${sold} `)]);
  }
  await till.keyboard.press('F2');
  await expect.poll(() => shop.stored('SELECT id FROM sales').length).toBe(before + 1);
  await expect.poll(() => cartOf(till)).toEqual([]);
  await page.bringToFront();
}

it('adds the first product by keyboard, with its category, brand and units, and the till sells it', async () => {
  await page.getByText('Nothing found').waitFor();
  await addButton(page, 'Add Item').press('Enter');
  await typeIn('Item Name', 'Eggs');
  await pressIn('Category', ...ADD_NEW);
  await typeIn('Category Name', 'Dairy');
  // The new category is already chosen when the focus returns, so Enter just goes on to the brand.
  await pressIn('Category', 'Enter');
  await pressIn('Brand', ...ADD_NEW);
  await typeIn('Brand Name', 'Farm');
  await pressIn('Brand', 'Enter');
  // No unit exists yet, so Enter leads straight to naming one. The next test, with units in place,
  // gets the unit picker from the same key.
  await pressIn('Unit', 'Enter');
  await typeIn('Unit Name', 'Dozen');
  await typeIn('Short Name', 'Dz');
  await pressIn('Base Unit', 'Tab');
  await pressIn('Secondary Unit', ...ADD_NEW);
  await typeIn('Unit Name', 'Piece');
  await typeIn('Short Name', 'Pcs');
  await pressIn('Secondary Unit', 'Tab');
  await typeIn('Piece in one Dozen', '12');
  await pressIn('Item Code', 'Enter');
  await typeIn('Barcode / SKU', '8961000000017');
  await typeIn('Purchase Price', '240');
  await typeIn('Sale Price', '300');
  await typeIn('Opening Quantity', '0');
  await noDialog();

  await expect.poll(listed).toEqual(['EggsRs 300']);
  expect(await listRow('Eggs').getAttribute('aria-current')).toBe('true');
  // The 12 typed as pieces in one dozen has to end up both with the product and in the conversion
  // between the two units. The pack quantity stays null because no carton code was given.
  expect(
    shop.stored(`SELECT p.name, c.name, b.name, u.code, s.code, p.conversion_rate, p.pack_quantity, p.cost, v.factor
      FROM products p JOIN categories c ON c.id = p.category_id JOIN brands b ON b.id = p.brand
      JOIN units u ON u.id = p.unit JOIN units s ON s.id = p.secondary_unit_id
      JOIN unit_conversions v ON v.big_unit_id = u.id AND v.small_unit_id = s.id`),
  ).toEqual([['Eggs', 'Dairy', 'Farm', 'Dz', 'Pcs', 12, null, 240, 12]]);

  // The product was saved with 0 in stock. Adding 11 and selling 1 leaves the 10 awaited below.
  await adjust('Add Stock', '11');
  await sell('8961000000017', 1);
  await expect.poll(() => gridRows().allTextContents()).toEqual([expect.stringMatching(/Sale Invoice.*Rs 300/)]);
  await page.getByText('Stock: 10').waitFor();
});

/**
 * Whatever is passed as the last argument runs after the quantity is typed and before it is saved,
 * so a test can change the stock in between.
 */
async function adjust(how: string, qty: string, meanwhile?: () => Promise<unknown>): Promise<void> {
  await button('Adjust').click();
  await button(how).click();
  await box('Quantity').fill(qty);
  await meanwhile?.();
  await button('Save Adjustment').click();
  await finish('Stock adjusted', 'Done');
}

it('leads Enter alone past all that needs no choice', async () => {
  await addButton(page, 'Add Item').press('Enter');
  await typeIn('Item Name', 'Milk');
  // Save here belongs to the unit picker, which opens on Enter at Unit. The focus comes back to
  // the form at Item Code.
  for (const place of ['Category', 'Brand', 'Unit', 'Base Unit', 'Secondary Unit', 'Save', 'Item Code'])
    await pressIn(place, 'Enter');
  await focusIs('Barcode / SKU');
  // Milk is never stored, so the lists and counts of later tests do not include it.
  await button('Cancel').click();
  await noDialog();
});

it('keeps what the till sold while the form was open', async () => {
  await edit('Eggs');
  // The form was opened at a stock of 10. Saving the new price has to leave the 7 that remain
  // after three sales, and not put the 10 back.
  await sell('8961000000017', 3);
  await box('Sale Price').fill('320');
  await finish('Edit Item');
  expect(stockOf('Eggs')).toEqual([7]);
  await expect.poll(listed).toEqual(['EggsRs 320']);
});

it('asks how many there are in another base unit, and again once it is another one', async () => {
  const [[unitId]] = shop.stored("SELECT id FROM units WHERE code = 'Pcs'") as [[number]];
  await shop.write({ kind: 'createItem', form: { name: 'Candle', salePrice: 120, stock: 24, unitId } });
  const pickUnit = async (now: string, next: string): Promise<void> => {
    await button(`Unit ${now}`).click();
    await page.getByRole('combobox', { name: 'Base Unit' }).click();
    await page.getByRole('option', { name: next }).click();
    await finish('Select Unit');
  };
  // Save has to stop at a question and leave the form open. Pressing it a second time with the
  // question unanswered by any change accepts the stock as shown.
  const asks = async (stock: string): Promise<void> => {
    await button('Save', dialog('Edit Item')).click();
    await page.getByText(`24 Pcs in stock become ${stock} at Rs 120 each.`).waitFor();
  };
  await edit('Candle');
  await pickUnit('Pcs', 'Dozen');
  await asks('24 Dz');
  await openTab('Stock');
  await box('Opening Quantity').fill('2');
  await pickUnit('Dz', 'Piece');
  // Back in the unit that the item is stored in, the field shows the stored 24 again, not the 2
  // typed for dozens.
  expect(await box('Opening Quantity').inputValue()).toBe('24');
  await pickUnit('Pcs', 'Dozen');
  // The question comes again with 24, so the 2 given for the earlier change of unit has not been
  // carried over.
  await asks('24 Dz');
  await box('Opening Quantity').fill('2');
  await asks('2 Dz');
  await finish('Edit Item');
  expect(stockOf('Candle')).toEqual([2]);
});

it('refuses a taken code with the form intact', async () => {
  const [[code]] = shop.stored('SELECT code FROM products') as [[string]];
  await addButton(page, 'Add Item').click();
  await box('Item Name').fill('Butter');
  await box('Item Code').fill(code);
  await box('Purchase Price').fill('80');
  // The sale price is still empty, so this first try stops there and moves the focus to that
  // field. Enter in Opening Quantity then saves again, and only that try meets the taken code.
  await button('Save').click();
  await dialog('Add Item').getByText('Please enter a valid Sale Price').waitFor();
  await typeIn('Sale Price', '95');
  await typeIn('Opening Quantity', '0');
  await dialog('Add Item').getByText(`“Eggs” already has the code ${code}.`).waitFor();
  await box('Item Code').fill('BUT');
  await finish('Add Item');
  // The name and the purchase price were typed before both refusals, so finding them stored shows
  // that the form kept them.
  expect(shop.stored("SELECT name, price, cost FROM products WHERE code = 'BUT'")).toEqual([['Butter', 95, 80]]);
});

it('never takes a barcode for a figure, and shows a wrong one until it is removed', async () => {
  const extraCodes = () =>
    shop.stored(
      `SELECT b.product_code FROM product_barcodes b JOIN products p ON p.id = b.product_id WHERE p.name = 'Butter'`,
    );
  const scanned = '8964000300044';
  await edit('Butter');
  await box('Sale Price').click();
  await scan(page, scanned);
  await expect.poll(() => box('Barcode / SKU').inputValue()).toBe(scanned);
  expect(await box('Sale Price').inputValue()).toBe('95');
  // Typing has to replace the price after the scan. If it were added to the old text, the field
  // would hold 9595.
  await page.keyboard.type('95', { delay: 60 });
  expect(await box('Sale Price').inputValue()).toBe('95');
  await finish('Edit Item');
  expect(extraCodes()).toEqual([[scanned]]);

  await button('Adjust').click();
  await focusIs('Quantity');
  await scan(page, scanned);
  await page.getByText(`Barcode ${scanned} was not used`, { exact: true }).waitFor();
  // This form has no place for a barcode, so the scan is reported and the focused quantity stays
  // empty.
  expect(await box('Quantity').inputValue()).toBe('');
  await button('Cancel').click();
  await noDialog();

  await edit('Butter');
  await expect.poll(() => box('Additional Barcodes').inputValue()).toBe(scanned);
  await box('Additional Barcodes').clear();
  const others = ['8964000300051', '8964000300068'];
  for (const code of others) await scan(page, code);
  // Each scan adds its code and a separator, so the text ends in a comma and a space. The stored
  // rows checked below show that this makes no empty code, and that the cleared one is gone.
  await expect.poll(() => box('Additional Barcodes').inputValue()).toBe(`${others.join(', ')}, `);
  await finish('Edit Item');
  expect(extraCodes()).toEqual(others.map((code) => [code]));
});

it('takes the code of a carton for an item that is there already', async () => {
  const carton = '18964000300041';
  await edit('Butter');
  await scan(page, carton);
  await button('This code is on a box').click();
  await pressIn('Pcs per Scan', '2', '4');
  await finish('Edit Item');
  const codes = `SELECT code, box_barcode, pack_quantity,
    (SELECT count(*) FROM product_barcodes WHERE product_code = box_barcode) FROM products WHERE name = 'Butter'`;
  // The carton's code is kept with its 24 pieces on the product itself. The 0 shows that it was
  // not stored among the ordinary barcodes as well.
  expect(shop.stored(codes)).toEqual([['BUT', carton, 24, 0]]);
});

const MORE_SWITCHES = [
  'Manufacturing',
  'Serial No. Tracking',
  'Expiry Date Tracking',
  'Manufacturing Date Tracking',
  'Wholesale Price',
  'Model',
  'Size',
  'MRP',
];
const MRP_SWITCHES = ['Calculate Sale Price From MRP & Disc.', 'Use MRP for Batch Tracking'];

/**
 * Sets the switches for the fields of the item form and closes the settings again.
 */
async function switchAll(on: boolean): Promise<void> {
  const set = async (names: string[]): Promise<void> => {
    for (const name of names) await page.getByRole('switch', { name, exact: true }).setChecked(on);
  };
  await button('Item Settings').click();
  await set(['Item Category', 'Description', 'Barcode Field', 'Item Image']);
  await page.getByRole('button', { name: 'Item Custom Fields' }).click();
  await set(['Custom Field 2']);
  await button('Back').click();
  await button('More Settings').click();
  // MRP stands last in the first list, so it is on before the two switches that depend on it are
  // set. They are left alone when switching off.
  await set(on ? [...MORE_SWITCHES, ...MRP_SWITCHES] : MORE_SWITCHES);
  await button('Close').click();
  await noDialog();
}

/**
 * A paste event made by a script inserts nothing by itself. If no handler cancels it, the text is
 * therefore inserted by command, as the browser would do for a real paste.
 */
const pasteHere = (text: string): Promise<void> =>
  page.evaluate((pasted) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text', pasted);
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    const isTaken = !document.activeElement?.dispatchEvent(paste);
    if (!isTaken) document.execCommand('insertText', false, pasted);
  }, text);

/**
 * Reads everything stored for Cake, to compare it before and after further saves. The batches,
 * serials and recipe are not filtered by product, so another item that had any would appear here
 * too.
 */
const cake = () => ({
  item: shop.stored(`SELECT price, mrp, mrp_disc_percent, is_wholesale_enabled, wholesale_price, min_wholesale_qty,
    model_number, size, product_details, cf2, expiry_date, mfg_date, quantity, image, category_id IS NOT NULL
    FROM products WHERE name = 'Cake'`),
  batches: shop.stored('SELECT batch_no, qty FROM product_batches ORDER BY sort_order'),
  serials: shop.stored('SELECT serial_no FROM product_serials ORDER BY sort_order'),
  recipe: shop.stored('SELECT label, qty, price_per_unit, cost FROM product_bom_items ORDER BY sort_order'),
});

it('stores all that the switches offer, and loses none of it when they are off', async () => {
  await switchAll(true);
  await addButton(page, 'Add Item').click();
  const typed = {
    'Item Name': 'Cake',
    MRP: '1200',
    'Disc. On MRP For Sale (%)': '15',
    'Wholesale Price': '900',
    'Min. Wholesale Qty': '2.9',
    'Model Number': 'AB-12/3456',
    Size: '2 lb',
    Description: 'With cream',
    'Custom Field 2': 'Halal',
  };
  for (const [label, text] of Object.entries(typed)) await box(label).fill(text);
  await button('Add Item Image').click();
  await page.getByRole('dialog', { name: 'Open a file' }).getByText('cake.png').dblclick();
  await page.getByRole('img', { name: 'Item' }).waitFor();

  await openTab('Stock');
  await button('Batch').click();
  await typeIn('Batch Number', '230145');
  await typeIn('Opening Qty', '5');
  await button('Batch').click();
  await button('Add Row').click();
  await typeIn('Batch Number', 'B-2');
  await typeIn('Opening Qty', '2.5');
  await button('Serial No').click();
  await typeIn('Serial Number', 'SN1');
  await typeIn('Serial Number', 'SN2');
  // The two lines have to become two serial numbers, without the leading space and without an
  // empty one for the last line break.
  await pasteHere('SN3\r\n SN4\n');
  await finish('Add Stock - Serial Numbers');
  for (const [opener, label, date] of [
    ['Exp', 'Expiry Date', '1/5/2030'],
    ['Mfg', 'Manufacturing Date', '01/05/2029'],
  ] as const) {
    await button(opener).click();
    // February has no 31st, so the date is refused and the dialog stays open for the valid one.
    await typeIn(label, '31/02/2030');
    await page.getByText(`${label} must be a valid date (dd/mm/yyyy)`).waitFor();
    await box(label).clear();
    await typeIn(label, date);
    await page.getByRole('heading', { name: `Add Stock - ${label}` }).waitFor({ state: 'detached' });
  }

  await openTab('Manufacturing');
  await button('+ Add row').click();
  await page.getByRole('combobox', { name: 'Raw material' }).click();
  await page.getByRole('option', { name: 'Eggs' }).click();
  await box('Qty').fill('6');
  await page.getByRole('combobox', { name: 'Unit' }).click();
  await page.getByRole('option', { name: 'Pcs' }).click();
  await button('+ Add additional cost').click();
  await box('Description').fill('Labour');
  await box('Cost').fill('50');
  // Six pieces are half a dozen, which costs 120 at 240 a dozen. With 50 for labour that makes
  // 170.
  await page.getByText('Rs. 170.00').waitFor();
  await button('+ Add row').click();
  await button('Remove row').last().press('Enter');
  // Once the third row is removed by keyboard, the focus has to land on the button of the second
  // row and not be lost.
  await button('Remove row').nth(1).and(page.locator(':focus')).waitFor();
  await finish('Add Item');

  const stored = cake();
  // The price is 1200 less 15 percent, so 1020. A minimum wholesale quantity of 2.9 is stored as
  // 2, and the batches of 5 and 2.5 make a stock of 7.5. Dates are read with the day first, so
  // 1/5/2030 is the first of May. The eggs are stored as 0.5 of their base unit.
  expect(stored).toEqual({
    item: [
      [
        ...[1020, 1200, 15, 1, 900, 2, 'AB-12/3456', '2 lb', 'With cream', 'Halal', '2030-05-01', '2029-05-01', 7.5],
        ...[expect.stringMatching(/\.png$/), 1],
      ],
    ],
    batches: [
      ['230145', 5],
      ['B-2', 2.5],
    ],
    serials: [['SN1'], ['SN2'], ['SN3'], ['SN4']],
    recipe: [
      [null, 0.5, 240, 120],
      ['Labour', null, null, 50],
    ],
  });

  await edit('Cake');
  await openTab('Manufacturing');
  // Stored as half a dozen, the eggs still have to appear as the 6 pieces that were typed.
  expect(await box('Qty').inputValue()).toBe('6');
  await finish('Edit Item');
  expect(cake()).toEqual(stored);
  await page.getByRole('button', { name: /^Show the picture of Cake/ }).click();
  await button('Close').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  await switchAll(false);
  await edit('Cake');
  expect(await dialog('Edit Item').getByRole('textbox').count()).toBe(4);
  await finish('Edit Item');
  // The form now shows four text fields. Saving it must not clear the values whose fields are
  // hidden.
  expect(cake()).toEqual(stored);
});

it('switches what the till asks of each item', async () => {
  const asked = till.getByRole('columnheader', { name: 'Disc %' });
  for (const state of ['visible', 'hidden'] as const) {
    await button('Item Settings').click();
    await button('More Settings').click();
    await page.getByRole('switch', { name: 'Item wise Discount', exact: true }).setChecked(state === 'visible');
    await button('Close').click();
    await noDialog();
    await asked.waitFor({ state });
  }
});

it('reduces stock, and sets it as it was when that was typed', async () => {
  await listRow('Eggs').click();
  // Eggs stood at 7, so taking 9 gives -2: an adjustment may go below zero.
  await adjust('Reduce Stock', '9');
  expect(stockOf('Eggs')).toEqual([-2]);
  await adjust('Set Exact', '4');
  expect(stockOf('Eggs')).toEqual([4]);
  // At a stock of 4, setting 6 means adding 2. Two are sold before the save, which leaves 2, and
  // the addition brings it to 4. Storing 6 as typed would lose the sale.
  await adjust('Set Exact', '6', () => sell('8961000000017', 2));
  expect(stockOf('Eggs')).toEqual([4]);
});

it('moves an item between categories, and a deleted category leaves its items', async () => {
  await openTab('Categories');
  await addButton(page, 'Add Category').click();
  await typeIn('Category Name', 'Bakery');
  await noDialog();
  await listRow('Bakery').click();
  await page.getByText('No items in this category').waitFor();
  await addButton(page, 'Move To This Category').click();
  await page.getByRole('combobox', { name: 'Select Item' }).click();
  await page.getByRole('option', { name: 'Cake' }).click();
  await button('Move Item').click();
  await finish('Item moved', 'Done');
  expect(await listed()).toEqual(['Bakery1', 'Dairy2']);

  await button('Delete category').click();
  await page.getByText('1 item in this category will be unlinked, not deleted.').waitFor();
  await finish('Delete this category?', 'Delete');
  expect(await listed()).toEqual(['Dairy2']);
  // Asks for the data that the office window itself would load, so the unlinked category is
  // checked there and not just in the database.
  const { changes } = await page.evaluate(() => api!.erp.hydrate());
  expect(changes.items?.put?.find(({ name }) => name === 'Cake')?.categoryId).toBeNull();
  await openTab('Products');
});

/**
 * Posts a cash document for Butter without going through a form. The total stays 160 whatever the
 * quantity, so 8 pieces cost 20 each and 2 cost 80 each.
 */
async function postWithButter(docKey: LedgerDocKey, ref: string, qty = 2): Promise<void> {
  const [[itemId]] = shop.stored("SELECT id FROM products WHERE code = 'BUT'") as [[number]];
  const items = [{ itemId, qty, unitId: 0, price: 160 / qty }];
  const head = { docKey, type: DOC_KINDS[docKey].txnTitle, ref, date: '05/01/2026', partyId: null };
  await shop.write({ kind: 'postLedgerTxn', draft: { ...head, items, total: 160, paymentMethod: 'cash' } });
}

it('prints an item’s part of a document, and deletes the ticked documents whatever went before them', async () => {
  // Enough for both sales, as a sale takes the stock no lower than 0.
  await postWithButter('purchase-bills', 'PB-1', 8);
  const [bought] = stockOf('Butter') as [number];
  for (const ref of ['S-1', 'S-2']) await postWithButter('sale-invoices', ref);
  await page.bringToFront();
  await listRow('Butter').click();
  await expect.poll(() => gridRows().count()).toBe(3);
  await gridRows().last().getByRole('button').click();
  await page.getByRole('menuitem', { name: 'Print' }).click();
  await finish(/Item Report/, 'Cancel');

  await gridRows().nth(1).getByRole('checkbox').check();
  // Another sale disappears between the tick and the deletion. The tick has to stay with its own
  // document, S-2, so that S-1 survives and only 2 of the pieces bought are gone.
  await shop.write({ kind: 'removeLedgerTxn', source: { table: 'sales', pk: 1 } });
  await button('Delete selected').click();
  await finish('Delete 1 transaction?', 'Delete');
  expect(shop.stored("SELECT reference_no FROM sales WHERE reference_no LIKE 'S-%'")).toEqual([['S-1']]);
  expect(stockOf('Butter')).toEqual([bought - 2]);
});

it('edits one of an item’s documents, and the list and the stock follow', async () => {
  const [before] = stockOf('Butter') as [number];
  await gridRows().first().getByRole('button').click();
  await page.getByRole('menuitem', { name: 'View / Edit' }).click();
  const editor = dialog('Sale Invoice');
  await box('Qty', editor).first().fill('1');
  await page.setViewportSize(PHONE);
  // The open editor hides the rest of the page from searches by role, so the region behind it is
  // found only with hidden elements included. The switch to phone width and back must not lose the
  // quantity typed in the editor.
  await page.getByRole('region', { name: 'Butter', includeHidden: true }).waitFor();
  await page.setViewportSize(DESKTOP);
  await button('Save', editor).click();
  await expect
    .poll(() => gridRows().allTextContents())
    .toEqual([expect.stringMatching(/Sale Invoice.*Rs 80/), expect.stringMatching(/Purchase Bill.*Rs 160/)]);
  // The sale went from 2 pieces to 1, so one piece returns to stock and the sale's amount halves
  // to Rs 80.
  expect(stockOf('Butter')).toEqual([before + 1]);
});

it('opens the detail of a search hit at phone width', async () => {
  await page.getByLabel('Search anything').fill('cake');
  await page.getByRole('option', { name: /Cake/ }).click();
  await page.setViewportSize(PHONE);
  const detail = page.getByRole('region', { name: 'Cake' });
  await detail.getByText('Sale Rs 1,020 · Stock 7.5').waitFor();
  await button('Back', detail).click();
  await box('Search items…').fill('UTT');
  await expect.poll(listed).toEqual(['ButterRs 95']);
  await listRow('Butter').click();
  await page.getByRole('region', { name: 'Butter' }).getByText('Purchase Bill').waitFor();
  await page.setViewportSize(DESKTOP);
  await box('Search items…').clear();
});

it('shows a search that still hides an item’s documents', async () => {
  await button('Search', page.getByRole('main')).click();
  await box('Search transactions…').fill('purchase');
  await openTab('Units');
  await openTab('Products');
  await listRow('Butter').click();
  // Butter has a sale and a purchase left. Just one shows, because the search outlasted the change
  // of tabs, and its field has to be visible so that it can be closed.
  await expect.poll(() => gridRows().count()).toBe(1);
  await button('Close search').click();
  await expect.poll(() => gridRows().count()).toBe(2);
});

it('prints from a phone’s menu, and the page is free again though its dialog was still fading out', async () => {
  // Turns on the fading of dialogs, which this test needs. The last line turns it off again for
  // the test that follows.
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  await openTab('Units');
  await page.setViewportSize(PHONE);
  await button('Guide and more').click();
  await page.getByRole('menuitem', { name: 'Print' }).click();
  await dialog('Print — Units').getByText('2 records').waitFor();
  // A headless browser prints at once. A real one holds the page for longer than the fade lasts.
  await page.evaluate(`{
    const { get } = Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, 'contentWindow');
    Object.defineProperty(HTMLIFrameElement.prototype, 'contentWindow', { get() {
      for (const until = Date.now() + 300; Date.now() < until; );
      return get.call(this);
    } });
  }`);
  await finish('Print — Units', 'Print');
  await page.setViewportSize(DESKTOP);
  await openTab('Products');
  // This click goes through only if the page accepts input again after printing.
  await listRow('Butter').click();
  await page.emulateMedia({ reducedMotion: 'reduce' });
});

it('lets a role that may only look change nothing, and hides the documents that it may not see', async () => {
  // Rewrites the stored session with a role that may only view items and sales. Nothing restores
  // it, so a test placed after this one would run with the same rights.
  await till.evaluate(
    async (rights) => {
      const session = JSON.parse((await api!.secrets.load())['account.session'] ?? '') as { user: { id: number } };
      const user = { ...session.user, tavo_owner_id: session.user.id, tavo_role: 'Viewer', tavo_permissions: rights };
      await api!.secrets.set('account.session', JSON.stringify({ ...session, user }));
    },
    { items: { view: true }, sale: { view: true } },
  );
  // The purchase bill has to vanish from the list of Butter, the item still open from the test
  // before.
  await expect.poll(() => gridRows().allTextContents()).toEqual([expect.stringContaining('Sale Invoice')]);
  await gridRows().getByRole('button').click();
  await expect.poll(() => page.getByRole('menuitem').allTextContents()).toEqual(['View / Edit', 'Print']);
  await page.keyboard.press('Escape');

  const changers = page.getByRole('main').getByRole('button', { name: /^(Add|Adjust|Edit|Delete|Move|Item Settings)/ });
  for (const [tab, row] of Object.entries({ Categories: 'Dairy', Units: 'Dozen', Brands: 'Farm', Products: 'Eggs' })) {
    await openTab(tab);
    await listRow(row).click();
    // Waits for a row to appear, as an empty list would give the expected 0 buttons without
    // proving anything.
    await gridRows().first().waitFor();
    const inRows = gridRows().getByRole(tab === 'Products' ? 'checkbox' : 'button');
    expect([tab, await changers.count(), await inRows.count()]).toEqual([tab, 0, 0]);
  }
});
