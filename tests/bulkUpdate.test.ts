/*
 * Drives the screen that edits many items in one table, and compares what its boxes show with what
 * the database holds. One shop and one office window serve the whole run: `beforeAll` adds 300
 * soaps and a service, then opens the screen. The tests depend on their order, since the first
 * raises the soaps to the 275 that later ones expect, and one that leaves the screen has to open
 * it again. Edits go through the office window, while a till and `shop.write` change the same
 * items from elsewhere.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { makeGrid } from '#shared/permissions/permissions';
import { becomeStaff, openListPage } from './listPages';
import { startShop, type Shop } from './shop';
import { cartOf, scan } from './till';

let shop: Shop;
let office: Page;
const NAMES = Array.from({ length: 300 }, (_, place) => `Soap ${place + 1}`);

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(NAMES);
  await shop.write({ kind: 'createItem', form: { name: 'Delivery', kind: 'service', salePrice: 99 } });
  await openBulkUpdate();
});
// The hook runs even if the shop failed to start, and then there is nothing to remove.
afterAll(() => shop?.program.remove());

const openBulkUpdate = (): Promise<void> => openListPage(office, 'Utilities', 'Update Items In Bulk');
const press = (name: string): Promise<void> => office.getByRole('button', { name, exact: true }).click();
/**
 * Without `exact`, a name also matches as part of a longer one: "Sale Price of Soap 1" would find
 * Soap 10 and Soap 100 too, and Playwright refuses to act on several boxes.
 */
const cell = (column: string, item: string): Locator =>
  office.getByRole('textbox', { name: `${column} of ${item}`, exact: true });
const search = (text: string): Promise<void> => office.getByRole('textbox', { name: 'Search items' }).fill(text);
const percentage = (): Locator => office.getByRole('textbox', { name: 'Percentage' });
const toast = (text: string): Promise<void> => office.getByText(text, { exact: true }).first().waitFor();
/**
 * Answers rows of price, cost and quantity, so one item in one warehouse reads `[[275, 0, 10]]`.
 */
const storedOf = (name: string): unknown[] =>
  shop.stored(
    `SELECT price, cost, stock.quantity FROM products JOIN warehouses_products AS stock ON product_id = products.id WHERE name = '${name}'`,
  );

it('raises all prices while a till sells, and keeps its sales', async () => {
  const till = await shop.openTill();
  await office.bringToFront();
  // Nothing is filled in before this, so the screen itself has to start with an increase of 10%.
  // The 301 items are the soaps and the delivery service.
  await press('Apply to 301 items');
  await toast('Increased sale price by 10% for 301 items');
  // Typed while the stock is still 10, so the edit amounts to 5 more.
  await cell('Stock Qty', 'Soap 2').fill('15');
  await scan(till, 'Soap 300');
  await scan(till, 'Soap 2');
  // Both scans must have reached the cart before either window saves.
  await expect.poll(() => cartOf(till)).toHaveLength(2);
  await press('Save Changes');
  // The click doesn't wait for the office's save to finish, so the two may overlap. The stock
  // below has to come out the same whichever is stored first.
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  await expect.poll(() => shop.stored('SELECT count(*) FROM sales')).toEqual([[1]]);
  await toast('301 items updated');
  await office.getByText('Changes saved').waitFor();

  // The delivery went from 99 to 108.9, which is rounded to 109. The soaps went from 250 to 275.
  expect(shop.stored('SELECT price, count(*) FROM products GROUP BY price')).toEqual([
    [109, 1],
    [275, 300],
  ]);
  // Soap 2 had 10, lost 1 to the sale and gained 5 from the edit: 14, not the 15 that was typed.
  // Soap 300 was only sold, Soap 1 neither sold nor counted.
  expect([storedOf('Soap 1'), storedOf('Soap 2'), storedOf('Soap 300')]).toEqual([
    [[275, 0, 10]],
    [[275, 0, 14]],
    [[275, 0, 9]],
  ]);
  // The box has to take over the merged quantity. If it kept 15, it would no longer agree with the
  // stock.
  expect(await cell('Stock Qty', 'Soap 2').inputValue()).toBe('14');
  await till.close();
});

it('adjusts only what the search shows, and saves what it hides', async () => {
  await cell('Purchase Price', 'Soap 1').fill('200');
  // The search ignores case and the spaces around the text. "soap 77" isn't part of "Soap 177", so
  // one item is left.
  await search(' soap 77 ');
  await office.getByText('1 of 301 items').waitFor();
  await percentage().fill('0');
  await press('Apply to 1 item');
  await toast('Enter a percentage greater than 0');
  await percentage().fill('100');
  await office.getByRole('combobox', { name: 'Direction' }).click();
  await office.getByRole('option', { name: 'Decrease' }).click();
  await press('Apply to 1 item');
  await press('Save Changes');
  await toast('2 items updated');
  // Soap 77 fell by 100% from 275 to 0. Soap 1 was hidden during that, so it keeps its price, yet
  // its new cost is saved.
  expect([storedOf('Soap 1'), storedOf('Soap 77')]).toEqual([[[275, 200, 10]], [[0, 0, 10]]]);
  await search('tea');
  await office.getByText('No items match "tea"').waitFor();
  await search('');
  // The save before this one has to leave no edit behind, not even in rows that the search hid.
  await press('Save Changes');
  await toast('No changes to save');
});

it('counts the stock with a scanner: each label leads to its item, from the search and from the last count', async () => {
  const labels = { Veil: '8964000100028', Shawl: '8964000100035' };
  for (const [name, barcode] of Object.entries(labels))
    await shop.write({ kind: 'createItem', form: { name, barcode, salePrice: 500, stock: 2 } });
  // Veil comes twice, so that each label has to replace the one before it in the search box
  // instead of being added to it.
  for (const name of ['Veil', 'Shawl', 'Veil'] as const) {
    await office.getByRole('textbox', { name: 'Search items' }).click();
    await scan(office, labels[name]);
    await cell('Stock Qty', name).click();
  }
  // The last click left the focus in Veil's stock. The 4 replaces the 2 there, and the scan that
  // follows must move on to Shawl without adding its digits to this count.
  await office.keyboard.type('4', { delay: 60 });
  await scan(office, labels.Shawl);
  await expect.poll(() => cell('Stock Qty', 'Shawl').evaluate((box) => box === document.activeElement)).toBe(true);
  await office.keyboard.type('6', { delay: 60 });
  await press('Save Changes');
  await toast('2 items updated');
  expect([storedOf('Veil'), storedOf('Shawl')]).toEqual([[[500, 0, 4]], [[500, 0, 6]]]);

  // The search of a list takes one label after the other, too. A text that is being typed can be corrected by a click.
  await office.locator('[data-tour="nav"]').getByRole('button', { name: 'Items', exact: true }).click();
  const box = office.getByRole('textbox', { name: 'Search items…' });
  await box.click();
  for (const [name, label] of Object.entries(labels)) {
    await scan(office, label);
    await office.getByRole('button', { name: `${name} Rs 500` }).waitFor();
  }
  // The box still holds Shawl's label, which the first typed letter has to replace. The click
  // between "Ve" and "il" must not do the same to the typed text, or only "il" would be left.
  await office.keyboard.type('Ve', { delay: 60 });
  await box.click();
  await office.keyboard.type('il', { delay: 60 });
  expect(await box.inputValue()).toBe('Veil');
  await openBulkUpdate();
});

it('leaves alone what another window changed meanwhile', async () => {
  // The first column of the first row, as `stored` answers a list of rows.
  const id = Number((shop.stored("SELECT id FROM products WHERE name = 'Soap 3'")[0] as number[])[0]);
  // Only the cost is edited here, so the save must not send back the old price of 275 over the 300
  // that is written next.
  await cell('Purchase Price', 'Soap 3').fill('150');
  await shop.write({ kind: 'setItemPrice', itemId: id, price: 300 });
  await press('Save Changes');
  await toast('1 item updated');
  expect(storedOf('Soap 3')).toEqual([[300, 150, 10]]);

  // A price that both changed stays as the other window has it, and the user hears of it.
  await cell('Sale Price', 'Soap 3').fill('330');
  // The cost is in no conflict, so it is saved although the price of the same item is refused.
  await cell('Purchase Price', 'Soap 3').fill('160');
  await shop.write({ kind: 'setItemPrice', itemId: id, price: 500 });
  await press('Save Changes');
  await office.getByRole('listitem').filter({ hasText: 'Soap 3: the sale price is Rs 500 by now' }).waitFor();
  await expect.poll(() => storedOf('Soap 3')).toEqual([[500, 160, 10]]);
  expect(await cell('Sale Price', 'Soap 3').inputValue()).toBe('500');
});

it('saves all or nothing, and says what has to be put right first', async () => {
  await cell('Sale Price', 'Soap 4').fill('9'.repeat(20));
  await cell('Sale Price', 'Soap 5').fill('280');
  // Enter leads to the same column of the next row, so the 290 is typed into Soap 6 without a
  // click.
  await cell('Sale Price', 'Soap 5').press('Enter');
  await office.keyboard.type('290');
  await press('Save Changes');
  const fault = office.getByRole('listitem').filter({ hasText: 'Soap 4: The sale price is too large' });
  await fault.waitFor();
  await expect.poll(() => cell('Sale Price', 'Soap 4').evaluate((box) => box === document.activeElement)).toBe(true);
  // One faulty price holds back the good ones too.
  expect([storedOf('Soap 5'), storedOf('Soap 6')]).toEqual([[[275, 0, 10]], [[275, 0, 10]]]);
  // The focus is already on the faulty box, and typing replaces its text. As 275 is the stored
  // price, Soap 4 no longer counts as changed, and the save reports 2 items.
  await office.keyboard.type('275');
  await fault.waitFor({ state: 'detached' });
  await press('Save Changes');
  await toast('2 items updated');
  expect([storedOf('Soap 4'), storedOf('Soap 5'), storedOf('Soap 6')]).toEqual([
    [[275, 0, 10]],
    [[280, 0, 10]],
    [[290, 0, 10]],
  ]);
});

it('keeps what is typed while it saves, and is not left before it has saved', async () => {
  // The host answers late, as a slow computer's would.
  await office.evaluate(() => {
    const { write } = api!.erp;
    // Only the next write is late: it puts the real function back before it calls it, so the
    // second save below runs at full speed.
    api!.erp.write = async (...sent) => {
      await new Promise((resolve) => setTimeout(resolve, 1500));
      api!.erp.write = write;
      return write(...sent);
    };
  });
  await cell('Sale Price', 'Soap 8').fill('300');
  await press('Save Changes');
  await office.getByRole('progressbar', { name: 'Saving' }).waitFor();
  await cell('Sale Price', 'Soap 7').fill('777');
  // Listens before the page is closed, since Playwright dismisses a dialog by itself when nobody
  // listens, and the question would be missed.
  const closing = office.waitForEvent('dialog');
  await office.close({ runBeforeUnload: true });
  const question = await closing;
  expect(question.type()).toBe('beforeunload');
  // To dismiss this question is to stay on the page.
  await question.dismiss();
  await office.getByRole('button', { name: 'Save Changes' }).waitFor();
  expect([storedOf('Soap 7'), storedOf('Soap 8')]).toEqual([[[275, 0, 10]], [[300, 0, 10]]]);
  expect(await cell('Sale Price', 'Soap 7').inputValue()).toBe('777');
  // Soap 7 was typed after the save had begun, so the screen must not claim that everything is
  // stored.
  expect(await office.getByText('Changes saved').count()).toBe(0);
  await press('Save Changes');
  await expect.poll(() => storedOf('Soap 7')).toEqual([[777, 0, 10]]);
});

it('draws only the rows in view, and saves nothing without the right to edit', async () => {
  expect(await office.getByRole('row').count()).toBeLessThan(60);
  await becomeStaff(office, { name: 'Clerk', permissions: makeGrid({ utilities: { view: true } }) });
  await openBulkUpdate();
  // With an edit waiting, the button can't be disabled merely because there is nothing to save.
  await cell('Sale Price', 'Soap 1').fill('5');
  expect(await office.getByRole('button', { name: 'Save Changes' }).isDisabled()).toBe(true);
});
