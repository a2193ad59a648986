/*
 * Drives the till's page with keys and scans as a cashier would, and checks the cart, the focus,
 * the notices and what is stored in the shop behind it. Each test calls `open` first, which sets
 * `till` and `page` for the helpers, with settings or changed data where the case needs them.
 * Scans arrive faster than typed text, and much here depends on the till telling the two apart.
 * After each test the problems that the page gave are checked, and the page is closed.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { EGGS, SOAP, TEA, draftOf } from '#shared/erp/write/testShop';
import { servePage, type ServedPage } from '../browser';
import { SEARCH_BOX, cartOf, scan as scanInto } from '../till';
import { openTillPage, type TillOptions } from './tillPage';

let served: ServedPage;
let till: Awaited<ReturnType<typeof openTillPage>>;
let page: Page;

beforeAll(async () => void (served = await servePage('tests/pages/checkout.tsx')));
afterAll(() => served?.close());
afterEach(async () => {
  // A problem that the page reports fails the test even if its own checks passed. Messages with
  // "404" in them don't count.
  expect(till.problems.filter((problem) => !problem.includes('404'))).toEqual([]);
  await page.close();
});

async function open(options?: TillOptions): Promise<void> {
  till = await openTillPage(served.browser, served.url, options);
  page = till.page;
}

const scan = (code: string) => scanInto(page, code);
/** Slower than a scanner, as people are. */
const delay = 60;
/**
 * Presses the keys one after another, since one key may move the focus to the box that the next is
 * meant for.
 */
const press = async (...keys: string[]): Promise<void> => {
  for (const key of keys) await page.keyboard.press(key, { delay });
};
const type = (text: string) => page.keyboard.type(text, { delay });
/** A busy machine may take its time. */
const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 10_000 });
/**
 * Gives the `aria-label` of what has the focus, else its text. A box without that label has no
 * text either, so '' stands for such a box, like the name in the form for a new item. A button
 * gives its caption.
 */
const focused = () =>
  page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent ?? '');
/**
 * A row reads as quantity, name and price per unit, so two Tea at 20 are "2 Tea 20" and not 40. A
 * missing price leaves a space at the end.
 */
const rows = () => cartOf(page);
/** The first scan of a page, after which the search box takes the focus. */
async function scanFirst(code: string): Promise<void> {
  await scan(code);
  await eventually(focused).toBe(SEARCH_BOX);
}
const partyBox = () => page.getByLabel('Party (by name)');
async function scanAtParty(code: string): Promise<void> {
  await partyBox().focus();
  await scan(code);
}
/**
 * The same title may show more than once, so this waits for the last one.
 */
const toast = (title: string) => page.getByText(title, { exact: true }).last().waitFor();

it('puts the cursor where the work goes on after every notice', async () => {
  await open();
  // An unknown code opens the form for a new item, which is then put into the cart.
  await scan('8964000123');
  const form = page.getByRole('dialog', { name: 'Add Item' });
  await form.waitFor();
  await eventually(focused).toBe('');
  await type('Rice 5 kg');
  // The scanned code has gone into the barcode box, while the cursor stands in the name.
  expect(await form.getByLabel('Barcode / SKU').inputValue()).toBe('8964000123');
  // Enter leads from box to box, and three of them go from the name to the sale price.
  await press('Enter', 'Enter', 'Enter');
  await type('1000');
  // Past the purchase price and the opening quantity.
  await press('Enter', 'Enter', 'Enter');
  await eventually(rows).toEqual(['1 Rice 5 kg 1000']);

  // It has no stock yet, so it can't be sold.
  await page.getByText('Low Stock Warning').waitFor();
  await eventually(focused).toBe(SEARCH_BOX);
  // The refused sale leaves the cart as it was. Once the notice is closed with Enter, the cursor
  // is at the quantity, from where the row can be removed.
  await press('F2');
  await page.getByText('Rice 5 kg is out of stock.').waitFor();
  await press('Enter');
  await eventually(focused).toBe('Qty');
  await press('Control+Delete');
  expect(await rows()).toEqual([]);
});

it('loses no scan while a form is open or a sale is being saved, and lets none into a price', async () => {
  // Set when the sale's posting is about to be written, which then waits until this is called. So
  // the test can scan in the middle of a save.
  let storing: (() => void) | undefined;
  await open({
    // A narrower one has room for one notice.
    viewport: { width: 1366, height: 768 },
    beforeWrite: ({ kind }) => (kind === 'postLedgerTxn' ? new Promise((done) => (storing = done)) : Promise.resolve()),
  });
  await scanFirst('soap');
  await page.getByLabel('Price/Unit').first().focus();
  // With the cursor in the price, the code must still go to the cart. Soap keeps its 10.
  await scan('eggs');
  await eventually(rows).toEqual(['1 Soap 10', '1 Eggs 5']);

  // The unknown code opens the form, and the two scans of tea come while it is open, the second
  // with the cursor in a price. Both are in the cart after Escape, as "2 Tea 20".
  await scan('nobody knows it');
  await scan('tea');
  await page.getByRole('dialog', { name: 'Add Item' }).waitFor();
  await page.getByLabel('Sale Price').focus();
  await scan('tea');
  expect(await page.getByLabel('Sale Price').inputValue()).toBe('');
  await press('Escape');
  await eventually(rows).toEqual(['1 Soap 10', '1 Eggs 5', '2 Tea 20']);
  await eventually(focused).toBe(SEARCH_BOX);

  await press('F2');
  await eventually(() => storing !== undefined).toBe(true);
  await scan('soap');
  storing?.();
  await toast('Sale completed');
  await eventually(rows).toEqual(['1 Soap 10']);
  // The sale took one Soap, one Eggs and two Tea. The Soap that was scanned during the save is in
  // the next cart and has not left the stock.
  expect([SOAP, EGGS, TEA].map(till.shop.stock)).toEqual([99, 99, 98]);
});

it('adds what the text in the search box says, whichever way it came there', async () => {
  await open();
  const search = page.getByLabel(SEARCH_BOX);
  await search.click();
  await page.getByRole('option').first().waitFor();
  expect(await page.getByRole('option').allTextContents()).toEqual([
    'Soapsoap',
    'Teatea',
    'Eggseggs',
    '+ Add New Item',
  ]);
  await search.pressSequentially('e', { delay: 80 });
  // Eggs begins with the letter and so comes before Tea, which only contains it. Soap has no "e"
  // and drops out.
  await eventually(() => page.getByRole('option').allTextContents()).toEqual([
    'Eggseggs',
    'Teatea',
    '+ Add New Item: "e"',
  ]);
  await press('Enter');
  await eventually(rows).toEqual(['1 Eggs 5']);
  await search.pressSequentially('e', { delay: 80 });
  await page.getByRole('option').first().waitFor();
  await press('ArrowDown');
  // The arrow writes the name of the option into the box, and Enter then adds that item.
  expect(await search.inputValue()).toBe('Tea');
  await press('Enter');
  await eventually(rows).toEqual(['1 Eggs 5', '1 Tea 20']);
  // A further Enter has no text to act on, so it must neither add a row nor open the form for a
  // new item.
  await press('Enter');
  expect(await page.getByRole('dialog').count()).toBe(0);
});

it('adds the very item that the arrows went to, though another has its name, and asks who presses Enter', async () => {
  // Soap at 10 and Tea at 20 now share a name, so just the price in the row tells which of them
  // was added.
  await open({ prepare: ({ db }) => db.exec(`UPDATE products SET name = 'Shirt' WHERE id IN (${SOAP}, ${TEA})`) });
  await page.getByLabel(SEARCH_BOX).fill('shi');
  await page.getByRole('option').first().waitFor();
  await press('ArrowDown', 'Enter');
  await eventually(rows).toEqual(['1 Shirt 20']);
  await type('shirt');
  await press('Enter');
  // Typed in full, the name fits two items. Enter then adds nothing but puts a question at the top
  // of the list, and the arrow goes from there to the first of them, at 10.
  await page.getByRole('option', { name: 'Which item is "shirt"?', selected: true }).waitFor();
  expect(await rows()).toEqual(['1 Shirt 20']);
  await press('ArrowDown', 'Enter');
  await eventually(rows).toEqual(['1 Shirt 20', '1 Shirt 10']);
});

it('goes on to the quantity of an item that was picked in a row, also after it was saved too early', async () => {
  await open({
    settings: { checks: { ai_serialTracking: true } },
    prepare: ({ db }) =>
      db.exec(`INSERT INTO product_serials (product_id, serial_no, sort_order) VALUES (${TEA}, 'SN-1', 1)`),
  });
  await page.getByLabel('Item', { exact: true }).first().focus();
  await type('soa');
  await press('F2');
  await page.getByRole('alert').getByText('"soa" isn\'t a saved item').waitFor();
  // The first Enter still finds Soap for "soa" and leads to its quantity, where the 3 replaces the
  // 1. The second goes back to the search box.
  await press('Enter', '3', 'Enter');
  expect([await rows(), await focused()]).toEqual([['3 Soap 10'], SEARCH_BOX]);

  await page.getByLabel('Item', { exact: true }).nth(1).focus();
  await type('te');
  await press('Enter');
  const picker = page.getByRole('dialog', { name: 'Pick a Serial Number' });
  // Tea has a serial number on record, so picking it opens a dialog first, and the focus must be
  // inside that.
  await eventually(() => picker.locator(':focus').count()).toBe(1);
});

it('leads to the box that a sale has for a figure, and asks first where it has none yet', async () => {
  await open({ settings: { txnEntry: { itemWiseDiscount: true } } });
  await scanFirst('tea');
  await scan('soap');
  await press('Control+d', '5', 'Enter');
  await eventually(focused).toBe(SEARCH_BOX);
  // The 5 stands in the second box, because the shortcut leads to the row that was scanned last.
  expect(
    await page.getByLabel('Disc %').evaluateAll((boxes) => boxes.map((box) => (box as HTMLInputElement).value)),
  ).toEqual(['', '5', '']);

  await page.getByLabel('Party (by name)').focus();
  await scan('BILAL');
  const method = page.getByRole('combobox', { name: 'Payment Method' });
  await method.click();
  await page.getByRole('option', { name: 'Credit' }).click();
  // On credit, F4 first asks what is paid now. Escape must leave the payment method alone.
  await press('F4', 'Escape');
  await eventually(() => method.textContent()).toBe('Credit');
  await press('F4', '1', '2', 'Enter', 'F2');
  await toast('Sale completed');
  // Tea at 20 and Soap at 10 less 5 percent, which is 9.50, make 29.50. The 12 from the question
  // are stored as paid.
  expect(till.shop.db.prepare('SELECT grand_total, paid FROM sales').all()).toEqual([{ grand_total: 29.5, paid: 12 }]);
});

it('takes a figure for typed, also one that stood there already', async () => {
  await open();
  await scanFirst('soap');
  // Types the 1 and the 10 that are there already. From then on they count as the user's own: the
  // next Soap gets a new row instead of making "2 Soap 10", and the money stays at 10 although the
  // bill is now 20.
  await press('ArrowUp', '1', 'Enter', 'F4', '1', '0');
  await scan('soap');
  await eventually(rows).toEqual(['1 Soap 10', '1 Soap 10']);
  expect(await page.getByLabel('Received', { exact: true }).inputValue()).toBe('10');
});

it('takes a name that is typed in place of a figure for the next item', async () => {
  await open();
  await scanFirst('soap');
  await press('F4', '5', '0', '0', 'Escape');
  // The cursor was last in the box for the money, yet letters there begin a search. After a typed
  // digit they belong to the figure, which is why "2kg" stays in the quantity below.
  await type('tea');
  await press('Enter');
  await eventually(rows).toEqual(['1 Soap 10', '1 Tea 20']);
  await press('ArrowUp', '2');
  await type('kg');
  expect(await page.getByLabel('Qty').nth(1).inputValue()).toBe('2kg');
});

it('gives a bill to no party that was not named or chosen, and keeps a list that shows', async () => {
  await open();
  const party = partyBox();
  await scanAtParty('BILAL');
  await eventually(() => party.inputValue()).toBe('Bilal');
  // The others have an "a", too, but don't begin with it.
  await scanAtParty('a');
  await eventually(() => party.inputValue()).toBe('Asif');
  // Case and hyphens make no difference to a name. "il" merely occurs inside one, which is not
  // enough to choose a party, so the till asks.
  await scanAtParty('bi-lal');
  await eventually(() => party.inputValue()).toBe('Bilal');
  await scanAtParty('il');
  await page.getByRole('option', { name: 'Which party is "il"?', selected: true }).waitFor();
  // Enter on the question itself chooses nobody. The arrow has to go to a party first.
  await press('Enter', 'ArrowDown', 'Enter');
  await eventually(() => party.inputValue()).toBe('Bilal');
  // Enter leads to the items, and Tab goes on all the same.
  expect(await focused()).toBe(SEARCH_BOX);
  await press('Tab', 'Tab');
  await eventually(focused).toBe('Cash');

  await party.focus();
  await page.keyboard.type('asi', { delay });
  // Tab takes the party that the typed beginning fits, just as Enter does, and moves on to the
  // next box.
  await press('Tab');
  await eventually(() => party.inputValue()).toBe('Asif');
  expect(await focused()).toBe('');

  await party.click();
  // A handle stays with this one element, where a locator would also find a new list. So it shows
  // whether the list was kept while its options changed.
  const list = await page.getByRole('listbox').elementHandle();
  await party.fill('ha');
  await page.getByRole('option', { name: 'Which party is "ha"?', selected: true }).waitFor();
  expect(await list?.evaluate((shown) => shown.isConnected)).toBe(true);
});

it('picks the customer whose card is scanned into the party box, and leaves the codes of items and products out of it', async () => {
  // In SQL the right sides of an UPDATE read the old row, so `company` becomes "Bilal" while the
  // name gets the number of the card.
  await open({
    prepare: ({ db }) =>
      db.exec("UPDATE companies SET name = 'Bilal 1B 20260002', company = name WHERE name = 'Bilal'"),
  });
  const party = partyBox();
  // Its last digit fits, as if it were an EAN.
  await scanAtParty('20260002');
  await eventually(() => party.inputValue()).toBe('Bilal 1B 20260002');
  await scanAtParty('soap');
  await eventually(rows).toEqual(['1 Soap 10']);
  // Looks much like the card's number, and its last digit fits an EAN, too. But no party has it,
  // so it is taken for an unknown item, and the chosen party stays.
  await scanAtParty('20260019');
  await page.getByRole('dialog', { name: 'Add Item' }).waitFor();
  expect(await party.inputValue()).toBe('Bilal 1B 20260002');
});

it('does not take the focus back from a user who has left the quantity, on a busy computer either', async () => {
  await open();
  await scanFirst('soap');
  // Makes what waits for the next frame come 300 ms late, as on a slow computer. The 500 ms below
  // are long enough for a late move of the focus to show itself.
  await page.evaluate(() => {
    window.requestAnimationFrame = (paint) => Number(setTimeout(paint, 300));
  });
  await page.getByLabel('Qty').first().press('Enter');
  const party = page.getByPlaceholder('Search party by name / phone');
  await party.fill('Nadia');
  await page.waitForTimeout(500);
  expect(await party.evaluate((box) => box === document.activeElement)).toBe(true);
});

it('says what becomes of an advance while money is typed for a bill on credit', async () => {
  // Leaves an advance of Rs 5 on the account. Tea costs 20, so 15 are still to pay. From 50 in
  // cash the change is 30, which pays the 20 in full and doesn't touch the advance.
  await open({ prepare: (shop) => void shop.post(draftOf('payment-in', { total: 5 })) });
  await scanFirst('tea');
  await page.getByLabel('Party (by name)').focus();
  await scan('asif');
  await page.getByRole('combobox', { name: 'Payment Method' }).click();
  await page.getByRole('option', { name: 'Credit' }).click();
  await page.getByText('Settled by', { exact: false }).waitFor();
  await press('F4');
  const form = page.getByRole('dialog', { name: 'What is paid in cash now?' });
  await form.getByText('Balance Rs 15.', { exact: true }).waitFor();
  await type('50');
  await form
    .getByText('Change Rs 30. Rs 5 stay on the account. To use them, receive Rs 15.', { exact: true })
    .waitFor();
});

it('asks one thing after another about what is scanned into an open form', async () => {
  await open({
    settings: { checks: { ai_serialTracking: true } },
    prepare: ({ db }) =>
      db.exec(`UPDATE warehouses_products SET quantity = 2 WHERE product_id = ${SOAP};
        INSERT INTO product_serials (product_id, serial_no, sort_order) VALUES (${TEA}, 'SN-1', 1), (${TEA}, 'SN-2', 2)`),
  });
  // Reads the titles of all open dialogs, so comparing them with a list of one also proves that no
  // second one lies on top or beneath.
  const asked = () => page.locator('[aria-modal=true] h2').allTextContents();
  const isAsked = async (title: string): Promise<void> => {
    await eventually(asked).toEqual([title]);
    await eventually(() => page.locator('[aria-modal=true] :focus').count()).toBe(1);
  };
  await page.getByLabel('Party (by name)').click();
  await page.getByRole('option', { name: '+ Add New Party' }).click();
  await isAsked('Add Party');
  // The first leaves little stock, the second needs a serial number and the third is unknown. The
  // known items go into the cart at once, but what there is to ask about them waits until the form
  // for the party is closed.
  for (const code of ['soap', 'tea', '4006381333931']) await scan(code);
  await eventually(rows).toEqual(['1 Soap 10', '1 Tea 20']);
  await isAsked('Add Party');
  await press('Escape');

  // A scanned serial number answers the question, whichever number is ticked.
  await isAsked('Pick a Serial Number');
  await scan('SN-2');
  await isAsked('Add Item');
  await press('Escape');
  await page.getByText('Low Stock Warning').waitFor();
  await eventually(focused).toBe(SEARCH_BOX);
  expect(await page.getByLabel('Serial No').nth(1).inputValue()).toBe('SN-2');
});

it('asks for one more serial number after a quantity is typed, before the sale is saved', async () => {
  await open({
    settings: { checks: { ai_serialTracking: true } },
    prepare: ({ db }) =>
      db.exec(`INSERT INTO product_serials (product_id, serial_no, sort_order)
        VALUES (${TEA}, 'SN-1', 1), (${TEA}, 'SN-2', 2), (${TEA}, 'SN-3', 3)`),
  });
  const picker = page.getByRole('dialog', { name: 'Pick a Serial Number' });
  const answer = async (serial: string): Promise<void> => {
    await picker.waitFor();
    await scan(serial);
    await picker.waitFor({ state: 'detached' });
    await eventually(focused).toBe(SEARCH_BOX);
  };
  await scan('tea');
  await answer('SN-1');
  // Raising a quantity to 2 asks for one more number, and the added piece gets a row of its own.
  // F2 must ask as well, instead of saving a piece without its number.
  for (const [place, leave, serial] of [
    [0, 'Enter', 'SN-2'],
    [1, 'F2', 'SN-3'],
  ] as const) {
    await page.getByLabel('Qty').nth(place).fill('2');
    await press(leave);
    await answer(serial);
  }
  expect(await rows()).toEqual(['1 Tea 20', '1 Tea 20', '1 Tea 20']);
  // Three rows of one piece now have a number each, so nothing is left to ask, and the cart
  // empties as the sale is saved.
  await press('F2');
  await eventually(rows).toEqual([]);
});

it.each([
  ['item', SEARCH_BOX, 'samsoa', 'Item Name', 'Samosa'],
  ['party', 'Party (by name)', 'Asfi', 'Party Name', 'Asif Khan'],
])(
  'makes no new %s of a slip and the key for the sale, but saves the form with it once that is filled in',
  async (kind, box, slip, name, meant) => {
    await open();
    await scanFirst('soap');
    await page.getByLabel(box).focus();
    await type(slip);
    await press('Enter');
    // For a party, Enter doesn't open the form yet. The arrow up leads to the entry that does.
    if (kind === 'party') await press('ArrowUp', 'Enter');
    const form = page.getByRole('dialog');
    await eventually(() => form.getByLabel(name).inputValue()).toBe(slip);
    // The form holds nothing but the misspelt name here, so the key must not save it.
    await press('F2');
    // Long enough for a form to be saved.
    await page.waitForTimeout(700);
    expect(await form.getByLabel(name).inputValue()).toBe(slip);
    await form.getByLabel(name).fill(meant);
    await press('F2');
    await form.waitFor({ state: 'detached' });
    // The item was given no price, hence the space at the end of its row. A new party shows up in
    // the party box instead.
    await eventually(async () => [...(await rows()), await page.getByLabel('Party (by name)').inputValue()]).toContain(
      kind === 'item' ? '1 Samosa ' : meant,
    );
  },
);

it('takes a code of any kind that is scanned into the name of a new item for its barcode', async () => {
  await open();
  await page.getByLabel(SEARCH_BOX).fill('Marker');
  await press('Enter');
  const form = page.getByRole('dialog', { name: 'Add Item' });
  await form.getByLabel('Item Name').click();
  // Letters and a hyphen make no difference: the speed marks it as a scan, so it goes to the
  // barcode, and "Marker" stays as the name.
  await scan('AB-8964000');
  await eventually(() => form.getByLabel('Barcode / SKU').inputValue()).toBe('AB-8964000');
  expect(await form.getByLabel('Item Name').inputValue()).toBe('Marker');
});

it('shows the change together with the box for the money', async () => {
  await open({ viewport: { width: 800, height: 450 } });
  await scanFirst('soap');
  const bottomOf = (part: Locator) => part.evaluate((box) => box.getBoundingClientRect().bottom);
  // The box just shows above the footer, and the change beneath it doesn't.
  await page.getByLabel('Received').evaluate((box) => {
    box.style.scrollMargin = '0';
    box.scrollIntoView({ block: 'end' });
    // Takes the margin off again, so that F4 scrolls with the one that the page's styles give the
    // box.
    box.style.scrollMargin = '';
  });
  // Hidden means that the balance ends below the upper edge of the footer. Without a footer the
  // comparison with NaN is false, and the first check fails.
  const isHidden = async () =>
    (await bottomOf(page.getByText('Balance'))) > ((await page.locator('footer').boundingBox())?.y ?? NaN);
  expect(await isHidden()).toBe(true);
  await press('F4');
  await eventually(isHidden).toBe(false);
});

it('keeps only what can be valid in each box', async () => {
  await open({ settings: { txnEntry: { itemWiseDiscount: true }, toggles: { txn_backdate: true } } });
  await scanFirst('soap');
  for (const [label, typed, kept] of [
    // A figure that can't be meant stands as it was typed, and is refused when the bill is saved.
    ['Qty', '-1.2.3x', '-1.2.3x'],
    ['Price/Unit', '1,950', '1950'],
    ['Phone No', 'abc+92(300)', '+92300'],
  ] as const) {
    const box = page.getByLabel(label).first();
    await box.fill('');
    await box.pressSequentially(typed);
    // The label is compared as well, so that a failure names the box.
    expect([label, await box.inputValue()]).toEqual([label, kept]);
  }

  const date = page.locator('input[aria-label=Date]');
  // There is no 31 February, so that text is left as it is. "5-1-26" is read with the day first
  // and written out in full.
  for (const [typed, kept] of [
    ['31/02/2026', '31/02/2026'],
    ['5-1-26', '05/01/2026'],
  ] as const) {
    await date.focus();
    await press('Control+a');
    await type(typed);
    await press('Tab');
    await eventually(() => date.inputValue()).toBe(kept);
  }
});

it('pays into the bank account that was added on the spot, and asks about typed prices', async () => {
  await open({ settings: { checks: { it_updateSale: true } } });
  await scanFirst('soap');
  await page.getByLabel('Price/Unit').first().fill('12');
  await page.getByLabel('Payment Method').click();
  await page.getByRole('option', { name: 'Bank' }).click();
  await page.getByRole('combobox', { name: 'Bank Selection' }).click();
  await page.getByRole('option', { name: '+ Add Bank Account' }).click();
  const form = page.getByRole('dialog', { name: 'Add Bank Account' });
  await form.getByRole('button', { name: 'Save Details' }).click();
  await form.getByText('Account display name is required').waitFor();
  await form.getByLabel('Account Display Name').fill('Meezan');
  // This text is no amount, so the form must stay open and quote it. After that, 500 is accepted.
  await form.getByLabel('Opening Balance').fill('-5x00');
  await form.getByRole('button', { name: 'Save Details' }).click();
  await form.getByText(`"-5x00" can't be used here`, { exact: false }).waitFor();
  await form.getByLabel('Opening Balance').fill('500');
  await form.getByRole('button', { name: 'Save Details' }).click();
  await toast('Bank account added');
  await form.waitFor({ state: 'detached' });

  await page.getByRole('button', { name: 'Save', exact: true }).click();
  const question = page.getByRole('dialog', { name: 'Update item price?' });
  await question.getByRole('button', { name: 'Update Price' }).click();
  await toast('Sale completed');
  // The opening 500 and the 12 for the Soap make 512. The bank account that was there before keeps
  // its 5000, so the sale went to the new one.
  expect(till.shop.number("SELECT a_balance FROM accounts WHERE a_title = 'Meezan'")).toBe(512);
  expect(till.shop.number('SELECT price FROM products WHERE id = ?', SOAP)).toBe(12);
  expect(till.shop.bank()).toBe(5000);
});

it('keeps toasts off the sale, and lets a quick row of scans not pile them up', async () => {
  // A narrower one has room for one notice.
  await open({ viewport: { width: 1366, height: 768 } });
  for (let scans = 0; scans < 5; scans++) await scan('soap');
  const toasts = page.locator('[data-toaster-position] [role=listitem]');
  // Five scans, but no more than two notices at a time.
  await eventually(() => toasts.count()).toBe(2);
  const reach = async (part: Locator) => (await part.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const [highest, bill, sale] = [
    await reach(toasts.first()),
    await reach(page.locator('[data-tour=pos-totals]')),
    await reach(page.locator('[data-tour=pos-items-table]')),
  ];
  // The notices keep to the left of the totals and below the table of items.
  expect([highest.x + highest.width < bill.x, highest.y > sale.y + sale.height]).toEqual([true, true]);
  // Who closes one by keyboard goes on where they were.
  await page.getByLabel(SEARCH_BOX).focus();
  await toasts.last().getByRole('button', { name: 'Dismiss' }).focus();
  await press('Enter');
  await eventually(() => page.getByLabel(SEARCH_BOX).evaluate((box) => box === document.activeElement)).toBe(true);
  await expect.poll(() => toasts.count(), { timeout: 5000 }).toBe(0);
});

it('moves the focus to the field that a new item still needs', async () => {
  // With no unit left in the shop, the form can't fill one in by itself and has to ask for it.
  await open({
    prepare: ({ db }) =>
      db.exec(
        'UPDATE products SET unit = NULL, secondary_unit_id = NULL; DELETE FROM unit_conversions; DELETE FROM units',
      ),
  });
  await scan('8964000123');
  await page.getByRole('dialog', { name: 'Add Item' }).waitFor();
  // The till has a button of this name as well. The form's is the last on the page.
  await page.getByRole('button', { name: 'Save', exact: true }).last().click();
  await page.getByRole('dialog').getByText('Please enter an Item Name').waitFor();
  await eventually(() =>
    page
      .getByRole('dialog')
      .getByLabel('Item Name')
      .evaluate((box) => box === document.activeElement),
  ).toBe(true);
  await type('Rice');
  await page.getByRole('button', { name: 'Save', exact: true }).last().click();
  await page.getByRole('dialog').getByText('Please select a unit').waitFor();
  // With the name filled in, the unit is the next thing missing, and the focus moves on to it.
  await eventually(focused).toBe('Select Unit');
});
