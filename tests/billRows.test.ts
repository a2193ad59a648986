/*
 * Enters sales, payments and cheques by keyboard, scanner and mouse, and compares what the screen
 * shows with what the shop's database holds afterwards. One shop and one till window serve all
 * tests, so each test has to leave the till's cart empty, by saving or by F3, and items and
 * parties from earlier tests remain. `PLACES` opens a new cash sale at the till or in the office's
 * editor and returns its page with a matching `save`, which lets one test body run in both. Checks
 * of the cart poll, while checks of the database read once and therefore come after a save.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { addButton, chooseForRow, openListPage } from './listPages';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf, scan } from './till';

// What a bill shows when Save is pressed is what the shop's file holds afterwards.

let shop: Shop;
let till: Page;

beforeAll(async () => {
  shop = await startShop();
  const unit = async (full: string, short: string) =>
    (await shop.write({ kind: 'createUnit', full, short })).changes.units?.put?.[0]?.id;
  const [unitId, kilo, gram] = [await unit('Bar', 'Bar'), await unit('Kilo', 'Kilo'), await unit('Gram', 'Gram')];
  // The figures are picked to be told apart on a bill. Soap costs 100, but 70 from a quantity of
  // 10. Rice costs 400 a kilo, which makes 0.4 a gram. 'Green Tea' contains 'Tea', so a search for
  // 'tea' finds two items.
  const items = [
    {
      name: 'Soap',
      unitId,
      itemCode: '111',
      salePrice: 100,
      isWholesaleEnabled: true,
      wholesalePrice: 70,
      minWholesaleQty: 10,
    },
    { name: 'Rice', unitId: kilo, itemCode: '222', salePrice: 400, secondaryUnitId: gram, conversionRate: 1000 },
    { name: 'Green Tea', unitId, itemCode: '333', salePrice: 50 },
    { name: 'Tea', unitId, itemCode: '444', salePrice: 30 },
  ];
  for (const form of items) await shop.write({ kind: 'createItem', form: { ...form, stock: 100 } });
  for (const [place, name] of ['Ali Raza', 'Ali', 'Bilal'].entries())
    await shop.write({ kind: 'createParty', form: { name, phone: `+92300123456${place}` } });
  till = await shop.openTill();
  // A test clicks at fixed coordinates beside the boxes, so both pages need the same known size.
  for (const page of [till, shop.office]) await page.setViewportSize({ width: 1366, height: 768 });
});
afterAll(() => shop?.program.remove());

const cartIs = (page: Page, rows: string[]) => expect.poll(() => cartOf(page)).toEqual(rows);
const told = (page: Page, text: string | RegExp) => page.getByText(text, { exact: true }).last().waitFor();
/** Slower than a scanner, as people are. */
const type = (page: Page, text: string) => page.keyboard.type(text, { delay: 55 });
const press = async (page: Page, ...keys: string[]): Promise<void> => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * Replaces what the box holds and leaves the cursor in it, without Enter or Tab. Tests that press
 * Save with a text not yet taken over depend on that.
 */
async function typeInto(page: Page, box: string | RegExp, text: string, row = 0): Promise<void> {
  await page.getByLabel(box, { exact: true }).nth(row).focus();
  await press(page, 'Control+a');
  await type(page, text);
}
/** A required field's label ends with a mark. */
const PARTY = /^Party/;
/**
 * Gives the rows of the newest sale that has any, in the order in which they were stored.
 */
const lastLines = () =>
  shop.stored(`SELECT product_name, quantity, unit_price FROM sale_items
    WHERE sale_id = (SELECT max(sale_id) FROM sale_items) ORDER BY id`);

async function openEditor(section: string, list: string): Promise<void> {
  await shop.office.bringToFront();
  await openListPage(shop.office, section, list);
  await shop.office.locator('[data-tour="doc-add"]').click();
  await shop.office.locator('[data-tour="txn-save"]').waitFor();
}
/** Presses Save in the editor, which then closes. */
async function saveInEditor(): Promise<void> {
  // The button goes away with the editor, so waiting for that keeps a test from reading the
  // database too early.
  const save = shop.office.getByRole('button', { name: 'Save', exact: true });
  await save.press('Enter');
  await save.waitFor({ state: 'detached' });
}

/** A new sale for cash, where one can be entered. `save` stores it. */
const PLACES = {
  till: async () => {
    await till.bringToFront();
    return {
      page: till,
      // The till stays open after a sale, so the emptied cart is the sign that it was stored.
      async save() {
        await press(till, 'F2');
        await cartIs(till, []);
      },
    };
  },
  editor: async () => {
    await openEditor('Sale', 'Sale Invoices');
    await shop.office.getByRole('combobox', { name: 'Payment Method' }).click();
    await shop.office.getByRole('option', { name: 'Cash' }).click();
    return { page: shop.office, save: saveInEditor };
  },
};
const places = ['till', 'editor'] as const;

it.each(places)('sells at the %s what was typed over a row, and refuses half a name', async (place) => {
  const { page, save } = await PLACES[place]();
  await scan(page, '111');
  await cartIs(page, ['1 Soap 100']);
  // 'Ric' is only part of a name, so Save refuses the row instead of guessing. The full name is
  // taken in small letters too, and the price changes with it from 100 to 400.
  await typeInto(page, 'Item', 'Ric');
  await page.getByRole('button', { name: 'Save', exact: true }).press('Enter');
  await told(page, 'Row 1: "Ric" isn\'t a saved item — pick it from the list or use + Add New Item');
  await typeInto(page, 'Item', 'ric');
  await press(page, 'Tab');
  await cartIs(page, ['1 Rice 400']);
  await save();
  expect(lastLines()).toEqual([['Rice', 1, 400]]);
});

it.each(places)(
  'adds to a sale at the %s the item beside the marked one after an arrow key, also before the list shows',
  async (place) => {
    const { page, save } = await PLACES[place]();
    await typeInto(page, SEARCH_BOX, 'soa');
    await press(page, 'ArrowDown');
    // The name that the arrow key brought is replaced.
    await type(page, 'tea');
    await page.getByRole('option', { name: 'Tea', selected: true }).waitFor();
    // Both teas match, and the one whose whole name was typed is marked. The arrow key moves from
    // there to the other one, and Enter has to take that.
    await press(page, 'ArrowDown', 'Enter');
    await cartIs(page, ['1 Green Tea 50']);
    await page.getByLabel('Item', { exact: true }).nth(1).focus();
    // So soon that no list can have shown.
    await page.evaluate(() => {
      // The text and the key arrive within one task of the page, so nothing can be drawn between
      // them. Enter must still find Green Tea, and raises its row to 2 instead of adding another.
      document.execCommand('insertText', false, 'tea');
      const down = new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true, cancelable: true });
      document.activeElement?.dispatchEvent(down);
    });
    await press(page, 'Enter');
    await cartIs(page, ['2 Green Tea 50']);
    await save();
    expect(lastLines()).toEqual([['Green Tea', 2, 50]]);
  },
);

it('leads at the till from a price to the next row, past the button that removes this one', async () => {
  await till.bringToFront();
  await scan(till, '111');
  // If Tab stopped at the button that removes the row, this Enter would empty the cart. The row
  // has to survive it.
  await press(till, 'ArrowUp', 'Tab', 'Tab', 'Enter');
  await cartIs(till, ['1 Soap 100']);
  await press(till, 'F3');
  await cartIs(till, []);
});

it.each(places)(
  'adds at the %s what is typed after a click beside the boxes, and removes one row at a double click',
  async (place) => {
    const { page, save } = await PLACES[place]();
    const besideTheBoxes = { click: () => page.mouse.click(600, 480) };
    const roundOff = page.getByRole('switch', { name: 'Round Off' });
    // The three names are typed without putting the cursor anywhere, once after a click on a
    // switch and twice after a click on empty space. Each has to reach the search box.
    for (const [name, spot] of Object.entries({ rice: besideTheBoxes, green: roundOff, soap: besideTheBoxes })) {
      await spot.click();
      await type(page, name);
      await press(page, 'Enter');
    }
    await cartIs(page, ['1 Rice 400', '1 Green Tea 50', '1 Soap 100']);
    await page.getByRole('combobox', { name: 'Tax' }).click();
    // The first one closes the list.
    await press(page, 'Escape', 'Escape');
    await page.getByLabel(SEARCH_BOX).and(page.locator(':focus')).waitFor();
    // After the first click the next row moves up under the pointer. The second click must not
    // remove that one, so Green Tea has to stay.
    await page.getByRole('button', { name: 'Remove row' }).first().dblclick();
    await type(page, 'rice');
    await press(page, 'Enter');
    await cartIs(page, ['1 Green Tea 50', '1 Soap 100', '1 Rice 400']);
    await save();
  },
);

it('goes on with the next sale after a double click on Save', async () => {
  await till.bringToFront();
  for (const name of ['rice', 'soap']) {
    await type(till, name);
    await press(till, 'Enter');
    await cartIs(till, [name === 'rice' ? '1 Rice 400' : '1 Soap 100']);
    // The first click stores the sale and the second meets an empty till. The next name is typed
    // at once and has to arrive whole, as the only row.
    await till.getByRole('button', { name: 'Save', exact: true }).dblclick();
    await cartIs(till, []);
  }
});

it('shows the whole name of an item that is cut off to whoever points at it', async () => {
  const name = `Physics for Class 9${', with solved papers of ten years'.repeat(5)}`;
  await shop.write({ kind: 'createItem', form: { name, itemCode: '999', salePrice: 450, stock: 3 } });
  await till.bringToFront();
  await scan(till, '999');
  await cartIs(till, [`1 ${name} 450`]);
  await till.getByRole('combobox', { name: 'Item', exact: true }).first().hover();
  await till.getByTitle(name, { exact: true }).waitFor();
  await press(till, 'F3');
  await cartIs(till, []);
});

it('leads from the money up to the items, so that a quantity stands beside no figure', async () => {
  await till.bringToFront();
  await scan(till, '111');
  // F4 leads to the money and the arrow key back to the quantity. The 3 has to replace the 1
  // there, as 13 or 31 would show that it was put beside it. Received then follows with 3 × 100 =
  // 300.
  await press(till, 'F4', 'ArrowUp', '3', 'Enter');
  await cartIs(till, ['3 Soap 100']);
  expect(await till.getByLabel('Received').inputValue()).toBe('300');
  await type(till, 'rice');
  // From the search box the arrow key goes up to Rice's quantity, and Tab to its price, which
  // becomes 90. The next arrow key stays in the price column, so 80 goes to Soap.
  await press(till, 'Enter', 'ArrowUp', 'Tab', '9', '0', 'ArrowUp', '8', '0', 'Enter');
  await cartIs(till, ['3 Soap 80', '1 Rice 90']);
  await press(till, 'F3');
  await cartIs(till, []);
});

it('takes a figure in the form for a new item into the part that an arrow key went to', async () => {
  await till.bringToFront();
  await scan(till, '4006381333931');
  await till.getByLabel('Sale Price').focus();
  // Shift+Tab goes back to the choice of parts, the arrow key changes the part, and Tab enters it.
  // The digits have to land there and not in the sale price.
  await press(till, 'Shift+Tab', 'ArrowRight', 'Tab', '1', '2');
  expect(await till.getByLabel('Opening Quantity').inputValue()).toBe('12');
  await press(till, 'Escape');
  await till.getByRole('dialog').waitFor({ state: 'detached' });
});

it('sells one of a new item whose scanned code has a star in it', async () => {
  await till.bringToFront();
  await till.getByLabel(SEARCH_BOX).focus();
  // The whole text is the item's code. None of its numbers may be taken for a quantity, so the
  // cart has to show 1.
  await scan(till, '25*40*8');
  const form = till.getByRole('dialog');
  await form.getByLabel('Item Name').fill('Oil Seal');
  await form.getByLabel('Sale Price').fill('130');
  await form.getByRole('button', { name: 'Save', exact: true }).click();
  await cartIs(till, ['1 Oil Seal 130']);
  await press(till, 'F3');
  await cartIs(till, []);
});

it.each(places)(
  'sells at the %s to nobody whom the typed name did not find, and goes on to the next item',
  async (place) => {
    const { page, save } = await PLACES[place]();
    await scan(page, '111');
    const party = page.getByLabel(PARTY);
    await party.focus();
    await type(page, 'raz');
    await press(page, 'Enter');
    // Enter has picked the party and moved on, so this text has to become an item and not a part
    // of the party's name.
    await type(page, 'tea');
    await press(page, 'Enter');
    await cartIs(page, ['1 Soap 100', '1 Tea 30']);
    expect(await party.inputValue()).toBe('Ali Raza');
    // Another name replaces the one that was picked.
    await party.focus();
    // Two parties begin with these letters. The one whose whole name this is has to win over the
    // longer one that was picked before.
    await type(page, 'ali');
    await press(page, 'Enter');
    await save();
    expect(shop.stored('SELECT customer FROM sales ORDER BY id DESC LIMIT 1')).toEqual([['Ali']]);
  },
);

it('gives a payment, and a sale at the till, to the party to which the arrow key went', async () => {
  await openEditor('Sale', 'Payment-In');
  const { office } = shop;
  for (const page of [office, till]) {
    await page.bringToFront();
    await typeInto(page, PARTY, 'Ali');
    await page.getByRole('option', { name: 'Ali', selected: true }).waitFor();
    await press(page, 'ArrowDown', 'Enter');
    await expect.poll(() => page.getByLabel(PARTY).inputValue()).toBe('Ali Raza');
  }
  // The payment stays open and unsaved in the office meanwhile. Its party must still be the chosen
  // one after the till has stored a sale.
  await scan(till, '111');
  await press(till, 'F2');
  await cartIs(till, []);
  await office.bringToFront();
  await typeInto(office, /^Amount/, '500');
  await saveInEditor();
  expect(shop.stored('SELECT customer FROM sales ORDER BY id DESC LIMIT 1')).toEqual([['Ali Raza']]);
  expect(shop.stored('SELECT name FROM companies WHERE id = (SELECT company_id FROM deposits)')).toEqual([
    ['Ali Raza'],
  ]);
});

it('pays a sale at the till into the bank account to which the arrow key went in a short list', async () => {
  for (const name of ['Bank Alfalah', 'Bank Al Habib', 'Meezan'])
    await shop.write({ kind: 'createBankAccount', name, accountNo: '1', opening: 0 });
  await till.bringToFront();
  // The first text matches one account, so the arrow key has nowhere else to go. The second
  // matches two, and the arrow key goes on to the second of them. Each sale brings 100, so the
  // first match has to stay at 0.
  for (const [typed, take] of [
    ['mee', 'Enter'],
    ['bank a', 'Tab'],
  ] as const) {
    await scan(till, '111');
    for (const [field, text] of [
      ['Payment Method', 'ban'],
      ['Bank Selection', typed],
    ] as const) {
      await till.getByRole('combobox', { name: field }).focus();
      await type(till, text);
      await press(till, 'ArrowDown', take);
    }
    await press(till, 'F2');
    await cartIs(till, []);
  }
  expect(shop.stored("SELECT a_title, a_balance FROM accounts WHERE a_title <> 'Cash in Hand' ORDER BY a_id")).toEqual([
    ['Bank Alfalah', 0],
    ['Bank Al Habib', 100],
    ['Meezan', 100],
  ]);
});

it('takes a cheque only from a party that was chosen, the one that a short list marks', async () => {
  const { office } = shop;
  await office.bringToFront();
  await openListPage(office, 'Cash & Bank', 'Cheques');
  await addButton(office, 'Add Cheque').click();
  // Looks inside the dialog only, because the page behind it has a button with the same name.
  const click = (name: string) => office.getByRole('dialog').getByRole('button', { name }).click();
  await typeInto(office, /^Amount/, '700');
  await click('Add Cheque');
  await told(office, 'Party is required');
  await office.getByRole('combobox', { name: 'Party' }).focus();
  await type(office, 'bil');
  await press(office, 'ArrowDown', 'Enter');
  await click('Add Cheque');
  await click('Done');
  expect(
    shop.stored('SELECT name FROM companies WHERE id = (SELECT customer_id FROM payments WHERE amount = 700)'),
  ).toEqual([['Bilal']]);
});

it.each(places)('opens a row of its own at the %s for a kilo scanned after 250 grams', async (place) => {
  const { page, save } = await PLACES[place]();
  await scan(page, '222');
  await page.getByRole('combobox', { name: 'Unit' }).first().click();
  await page.getByRole('option', { name: 'Gram' }).click();
  await typeInto(page, 'Qty', '250');
  await cartIs(page, ['250 Rice 0.4']);
  await scan(page, '222');
  await scan(page, '222');
  // The scanned code stands for a kilo, so it can't raise the row in grams. 250 × 0.4 = 100 and 2
  // × 400 = 800 make the 900 that is shown and stored.
  await cartIs(page, ['250 Rice 0.4', '2 Rice 400']);
  await page.getByText('Rs 900').first().waitFor();
  await save();
  expect(shop.stored('SELECT grand_total FROM sales ORDER BY id DESC LIMIT 1')).toEqual([[900]]);
});

/** Presses Save with the cursor still in a box. */
const SAVES = {
  // A key press leaves the cursor where it is, while a click takes it out of the box. A double
  // click also presses Save again right after the first refusal, which must not store the sale
  // either.
  F2: (page: Page) => press(page, 'F2'),
  'double click': (page: Page) => page.getByRole('button', { name: 'Save', exact: true }).dblclick(),
};

it.each([
  ['till', 'F2'],
  ['till', 'double click'],
  ['editor', 'double click'],
] as const)('stores at the %s only a total that was on the screen at %s', async (place, how) => {
  const count = () => Number(shop.stored('SELECT count(*) FROM sales').flat()[0]);
  const partyId = Number(shop.stored("SELECT id FROM companies WHERE name = 'Bilal'").flat()[0]);
  const itemId = Number(shop.stored("SELECT id FROM products WHERE name = 'Tea'").flat()[0]);
  const sale = { docKey: 'sale-invoices', type: 'Sale Invoice', date: '01/03/2025', paymentMethod: 'cash' } as const;
  const items = [{ itemId, qty: 1, unitId: 0, price: 25 }];
  // An earlier sale of Tea at 25 gives the party a price of its own, which differs from the usual
  // 30. It is stored before `before` is counted, so it doesn't disturb the comparison.
  await shop.write({ kind: 'postLedgerTxn', draft: { ...sale, ref: `${place}-${how}`, partyId, items, total: 25 } });
  await shop.office.evaluate(() => api?.settings.set({ checks: { it_partyRate: true } }));
  const { page, save } = await PLACES[place]();
  const before = count();

  await scan(page, '444');
  await cartIs(page, ['1 Tea 30']);
  // The party is typed but not yet taken when Save is pressed. Taking it changes the price from 30
  // to 25, so the total on the screen was out of date and nothing may be stored.
  await typeInto(page, PARTY, 'bilal');
  await SAVES[how](page);
  await told(page, 'The prices for Bilal were just applied — check the total, then save again');
  await cartIs(page, ['1 Tea 25']);

  await scan(page, '111');
  // The same with an item: Soap's row is typed over, and Save turns it into Rice first. Only the
  // third attempt changes nothing on the bill, and stores 25 + 400 = 425.
  await typeInto(page, 'Item', 'Rice', 1);
  await SAVES[how](page);
  await told(page, 'Rice was just added — check the total, then save again');
  await cartIs(page, ['1 Tea 25', '1 Rice 400']);
  expect(count()).toBe(before);
  await save();
  expect(shop.stored('SELECT grand_total FROM sales ORDER BY id DESC LIMIT 1')).toEqual([[425]]);
  // The setting belongs to the whole shop, so it is switched off again before other tests expect
  // the usual prices.
  await shop.office.evaluate(() => api?.settings.set({ checks: { it_partyRate: false } }));
});

it('keeps a typed price in a reopened invoice, and takes a wholesale price back with its quantity', async () => {
  const { office } = shop;
  await till.bringToFront();
  // Both sales have 14 pieces, enough for the wholesale price of 70. In the first one a typed 85
  // has to stand against it.
  for (const price of ['85', undefined]) {
    await scan(till, '111');
    await typeInto(till, 'Qty', '14');
    if (price) await typeInto(till, 'Price/Unit', price);
    await cartIs(till, [`14 Soap ${price ?? 70}`]);
    await press(till, 'F2');
    await cartIs(till, []);
  }
  // The newest comes first from the database, so the order is turned round to match the loop
  // above. With 15 pieces the typed 85 stays. With 9 the quantity falls below 10, and the price
  // goes from 70 back to 100.
  const refs = shop.stored('SELECT reference_no FROM sales ORDER BY id DESC LIMIT 2').flat().reverse();
  await office.bringToFront();
  await openListPage(office, 'Sale', 'Sale Invoices');
  for (const [ref, qty, price] of [
    [refs[0], 15, 85],
    [refs[1], 9, 100],
  ]) {
    await chooseForRow(office, String(ref), 'View / Edit');
    await typeInto(office, 'Qty', String(qty));
    await cartIs(office, [`${qty} Soap ${price}`]);
    await saveInEditor();
    expect(lastLines()).toEqual([['Soap', qty, price]]);
  }
});
