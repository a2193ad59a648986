/*
 * Fills in, saves and prints documents in the editor of the office window, by mouse, by keys and
 * by scanned codes, and compares the cart, the stored rows and the printed paper. The tests share
 * one shop and one network printer that collects its jobs, and they run in order: stock, bank
 * balance, invoice numbers and the count of receipts carry over. The last test turns the office
 * user into a cashier, so tests that need full rights have to come before it.
 */
import type { ServerResponse } from 'node:http';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { printed } from '#shared/printing/escpos/testPrinter';
import { DEFAULTS } from '#shared/settings/defaults';
import { becomeStaff, chooseForRow, chooseIn, openListPage } from './listPages';
import { startNetworkPrinter } from './networkPrinter';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { listen } from './taxAuthority';
import { SEARCH_BOX, cartOf, scan } from './till';

let shop: Shop;
let office: Page;

/**
 * Started while the module loads, because `beforeAll` needs the printer's address.
 */
const printer = await startNetworkPrinter();
/**
 * The same array grows with each job, so lengths and positions count from the start of the file
 * and not from the start of a test.
 */
const receipts = printer.jobs;
/**
 * An index past the end gives undefined, which is read here as an empty receipt.
 */
const paperOf = (receipt: Buffer | undefined): string => printed(receipt ?? Buffer.of()).paper.join('\n');

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  const { changes } = await shop.write({ kind: 'createUnit', full: 'Piece', short: 'Pc' });
  const unitId = changes.units?.put?.[0]?.id;
  // `packQty` makes a box of 12 pieces. The first test relies on this when it changes the unit.
  const soap = { name: 'Soap', itemCode: '896100', salePrice: 100, purchasePrice: 80, packQty: 12, pctCode: '3401' };
  await shop.write({ kind: 'createItem', form: { ...soap, unitId, stock: 10 } });
  await shop.write({ kind: 'createCategory', name: 'Grocery' });
  await shop.write({ kind: 'createBankAccount', name: 'Habib Bank', accountNo: '1', opening: 5000 });
  await shop.write({ kind: 'createParty', form: { name: 'Bilal', phone: '+923001234567' } });
  await office.evaluate(
    (address) => api?.printing.addPrinter({ name: 'Desk', connectionType: 'network', address, isDefault: true }),
    printer.address,
  );
  // In front, because a covered page paints only once a second.
  await office.bringToFront();
});
afterAll(async () => {
  printer.close();
  await shop?.program.remove();
});

/**
 * Recognises the editor by its save bar, because other dialogs, such as the one for a new item,
 * can be open above it.
 */
const editor = () => office.locator('[role=dialog]:has([data-tour="txn-save"])');
const save = () => editor().getByRole('button', { name: 'Save', exact: true });
const toast = (text: string) => office.getByText(text, { exact: true }).last().waitFor();
const cartIs = (rows: string[]) => expect.poll(() => cartOf(office)).toEqual(rows);
const bank = () => shop.stored("SELECT a_balance FROM accounts WHERE a_type = 'bank'").flat();
/**
 * `dispatchEvent` answers false when a listener has called `preventDefault`, which is how a page
 * asks the browser to question the user. The event must be cancelable, or the answer would be true
 * in any case.
 */
const asksBeforeLeaving = () => office.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })));

async function add(section: string, list: string): Promise<void> {
  await openListPage(office, section, list);
  await office.locator('[data-tour="doc-add"]').click();
  await save().waitFor();
}

/**
 * `part` becomes a regular expression, so a piece of the option's text is enough. The default for
 * `within` is worked out anew at each call.
 */
const choose = (field: string, part: string, within = editor()) => chooseIn(within, field, RegExp(part));

/** Waits until the barcode box gets the focus by itself, and scans. */
async function scanIn(code: string): Promise<void> {
  await office.locator(`input[aria-label="${SEARCH_BOX}"]:focus`).waitFor();
  await scan(office, code);
}

it('takes a scanned purchase, paid in part by bank and the rest by a payment', async () => {
  await add('Purchase & Expense', 'Purchase Bills');
  // An untouched form can be left without a question. The first scanned item changes that, and
  // saving changes it back.
  expect(await asksBeforeLeaving()).toBe(false);
  await scanIn('896100');
  await cartIs(['1 Soap 80']);
  expect(await asksBeforeLeaving()).toBe(true);

  // No item has this code yet, so the scan opens the form for a new one. The code isn't typed
  // there, yet the next scan finds Rice by it.
  await scanIn('896200');
  const form = office.getByRole('dialog', { name: 'Add Item' });
  await form.getByRole('textbox', { name: 'Item Name' }).fill('Rice');
  await choose('Category', 'Grocery', form);
  await form.getByRole('textbox', { name: 'Purchase Price' }).fill('200');
  await form.getByRole('textbox', { name: 'Sale Price' }).fill('250');
  await form.getByRole('button', { name: 'Save', exact: true }).click();
  await scanIn('896200');
  // A scan counts wherever the focus is. It must not change a focused quantity or press a focused button.
  for (const place of [editor().getByLabel('Qty').first(), save()]) {
    await place.focus();
    await scan(office, '896100');
  }
  // Soap was scanned once at first and twice in the loop. Rice is there twice because saving its
  // form put one into the cart and the scan after it added another.
  await cartIs(['3 Soap 80', '2 Rice 200']);
  // At the till this key cancels a sale, and brings it back. Here nothing would.
  await office.keyboard.press('F3');
  // The price follows the unit: 12 × 80 = 960 for a box.
  await choose('Unit', 'Box');
  await editor().getByLabel('Qty').first().fill('2');
  await cartIs(['2 Soap 960', '2 Rice 200']);

  await choose('Party', 'Bilal');
  await choose('Payment Method', 'Bank');
  await choose('Bank Selection', 'Habib Bank');
  // The bill comes to 2 × 960 + 2 × 200 = 2,320. With 1,000 paid, 1,320 stays owed to Bilal, which
  // the payment below settles.
  await editor().getByLabel('Paid').fill('1000');
  await save().click();
  await toast('Purchase Bill saved');
  await editor().waitFor({ state: 'detached' });
  expect(await asksBeforeLeaving()).toBe(false);
  // Stock is kept in pieces: 10 + 2 × 12 = 34 of Soap, and 2 of Rice.
  expect(shop.stored('SELECT quantity FROM warehouses_products ORDER BY product_id').flat()).toEqual([34, 2]);
  expect(bank()).toEqual([4000]);

  await add('Purchase & Expense', 'Payment-Out');
  await choose('Party', 'Bilal');
  await editor().getByText('-Rs 1,320').waitFor();
  await choose('Payment Method', 'Bank');
  await choose('Bank Selection', 'Habib Bank');
  await editor().getByLabel('Amount').fill('1320');
  await editor().getByRole('button', { name: 'Save & New' }).click();
  await toast('Payment Out DEP-1 · Desk');
  expect(paperOf(receipts.at(-1))).toMatch(/Total +1,?320\.00/);
  // "Save & New" leaves the editor open with an empty form, so the party has to be chosen again
  // before its balance shows.
  await choose('Party', 'Bilal');
  await expect.poll(() => editor().getByText('Current Balance').locator('..').innerText()).toMatch(/\nRs 0$/);
  // The bank falls from 4,000 to 2,680. The payment also counts towards the purchase, whose paid
  // amount rises from 1,000 to its full 2,320.
  expect([bank(), shop.stored('SELECT grand_total, paid FROM purchases')]).toEqual([[2680], [[2320, 2320]]]);
  await editor().getByRole('button', { name: 'Cancel' }).click();
});

it('posts, reports and prints one invoice when Save is pressed twice, with two tabs and a slow tax service', async () => {
  // The responses are kept and not answered, which holds the save open for as long as the test
  // needs.
  const asked: ServerResponse[] = [];
  const authority = await listen(8524, (response) => asked.push(response));
  // Runs even if the test fails. A request that was never answered would keep its connection open,
  // so the connections are closed as well.
  onTestFinished(() => void authority.close().closeAllConnections());
  const taxIntegration = {
    ...DEFAULTS.taxIntegration,
    integrationType: 'FBR',
    status: 'active',
    posIds: { FBR: '123', PRA: '', SRB: '' },
  } as const;
  await office.evaluate((settings) => api?.settings.set(settings), { taxIntegration });
  // Two jobs must have arrived before the invoice is begun, so that its receipt is the third.
  await expect.poll(() => receipts).toHaveLength(2);

  await add('Sale', 'Sale Invoices');
  await scanIn('896100');
  await choose('Party', 'Bilal');
  // A second invoice in a tab of its own, with two Soap for cash. Bilal's, with one, waits in the
  // first tab.
  await editor().getByTitle('New Sale Invoice').click();
  await scanIn('896100');
  await scanIn('896100');
  await choose('Payment Method', 'Cash');
  await save().dblclick();
  await expect.poll(() => asked).toHaveLength(1);
  // `force` skips Playwright's wait for an enabled button. Without it, the click would wait for
  // the very save that it is meant to disturb.
  await save().click({ force: true });
  expect(await editor().getByLabel('Qty').first().isDisabled()).toBe(true);

  // While one tab is being saved, the other can be opened and edited, but its own Save must not
  // start a second save.
  await editor().getByRole('tab', { name: 'Bilal' }).click();
  await save().click({ force: true });
  await editor().getByLabel('Qty').first().fill('3');
  asked[0]?.end(JSON.stringify({ Code: '100', InvoiceNumber: 'F-77' }));
  await toast('Sale Invoice INV-1 · Desk');
  await cartIs(['3 Soap 100']);

  // A second click that comes after the save has ended must not save again.
  await save().hover();
  // `clickCount: 2` makes the browser report this press as the second of a double click, although
  // no first one was sent here.
  await office.mouse.down({ clickCount: 2 });
  await office.mouse.up({ clickCount: 2 });
  expect(await save().isEnabled()).toBe(true);
  // The saved invoice has closed its tab, and Bilal's draft is left with its Save enabled again.
  expect(await editor().getByRole('tab').allInnerTexts()).toEqual(['Bilal']);
  expect(shop.stored('SELECT reference_no, grand_total, tax_authority_invoice_no FROM sales')).toEqual([
    ['INV-1', 200, 'F-77'],
  ]);
  // One request and one further receipt, in spite of all the clicks on Save.
  expect([asked.length, receipts.length]).toEqual([1, 3]);
  expect(paperOf(receipts[2])).toContain('F-77');
  await editor().getByTitle('Close', { exact: true }).click();
});

it('keeps its draft when a shortcut asks for another page, here or at the till', async () => {
  await add('Sale', 'Sale Invoices');
  await scanIn('896100');
  await office.keyboard.press('Alt+3');
  const till = await shop.openTill();
  // The till sends such a request to the main window, which refuses it while a draft is open
  // there.
  await till.keyboard.press('Alt+3');
  await till.getByText('The main window is busy', { exact: true }).last().waitFor();
  await till.close();
  await office.bringToFront();
  await cartIs(['1 Soap 100']);
  await editor().getByRole('button', { name: 'Cancel' }).click();
});

it('opens a new document again that a reload took, until the user closes it', async () => {
  const reload = async (): Promise<void> => {
    // A moment after the last key.
    await office.waitForTimeout(500);
    await office.reload();
    await passWelcome(office);
  };
  // A reload with an open draft raises the browser's question about leaving. It has to be
  // accepted, or the page would stay. The listener remains for the tests that follow.
  office.on('dialog', (question) => void question.accept().catch(() => undefined));
  await add('Sale', 'Estimate/ Quotation');
  await scanIn('896100');
  await cartIs(['1 Soap 100']);
  await reload();
  await toast('A new Estimate was not saved');
  await toast('Press “Add Estimate” to go on with it.');

  await add('Sale', 'Estimate/ Quotation');
  await cartIs(['1 Soap 100']);
  // Closing the form by hand gives the draft up, so the next new estimate starts empty. A reload
  // alone does not.
  await editor().getByRole('button', { name: 'Close', exact: true }).click();
  await add('Sale', 'Estimate/ Quotation');
  expect(await cartOf(office)).toEqual([]);
  await editor().getByRole('button', { name: 'Close', exact: true }).click();
});

it('is filled in and saved by the keys of the till', async () => {
  await add('Sale', 'Sale Invoices');
  await scanIn('896100');
  await cartIs(['1 Soap 100']);
  const press = async (...keys: string[]): Promise<void> => {
    // Spreading a string, as in `...'bil'`, gives one key per letter. Named keys such as `Enter`
    // are passed whole.
    for (const key of keys) await office.keyboard.press(key, { delay: 60 });
  };
  await press('3', 'Enter');
  // The offer sets the quantity to 3 in all and doesn't add 3 to the one already there. The total
  // below depends on it: 3 × 100 less 10 % is 270, whereas four pieces would give 360.
  await office.getByRole('button', { name: '3 × Soap in all' }).click();
  await press('Alt+c', ...'bil', 'Enter', 'F1');
  await office.getByRole('dialog', { name: 'Keyboard Shortcuts' }).waitFor();
  await press('Escape');
  await office.getByRole('dialog', { name: 'Keyboard Shortcuts' }).waitFor({ state: 'detached' });
  // It is on credit at first, and a part is paid at once.
  await press('Control+d', ...'10%', 'F4');
  await office.getByRole('heading', { name: 'What is paid in cash now?' }).waitFor();
  await press(...'200', 'Enter');
  await office.getByRole('heading', { name: 'What is paid in cash now?' }).waitFor({ state: 'detached' });
  await press('F2');
  await save().waitFor({ state: 'detached' });
  // 200 of the 270 is paid, and the remaining 70 stays on Bilal's account.
  expect(shop.stored('SELECT customer, grand_total, paid FROM sales ORDER BY id DESC LIMIT 1')).toEqual([
    ['Bilal', 270, 200],
  ]);
});

it('lets a cashier look at an invoice, and neither change nor save it', async () => {
  await becomeStaff(office, 'cashier');
  await openListPage(office, 'Sale', 'Sale Invoices');
  await chooseForRow(office, 'INV-1', 'View / Edit');
  // Waits until the invoice is shown. The count of enabled fields is taken once, and would also be
  // 0 in a form that had not loaded yet.
  await cartIs(['2 Soap 100']);
  expect(await editor().locator('input:enabled').count()).toBe(0);
  expect(await editor().locator('[data-tour="txn-save"] button').allInnerTexts()).toEqual(['Cancel']);
});
