/*
 * Works the till and the office as a user would and compares what they show with rows read
 * straight from the shop's database. All tests share one shop, one office page and one till, so
 * numbers and stock run on from test to test. The first test needs a shop without sales, as it
 * counts invoice numbers from 1. Later ones add their own parties, items and windows, and the race
 * for the last packets puts the stock back afterwards. Two tests let two windows act at the same
 * moment, and others save or print old documents again.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { printed } from '#shared/printing/escpos/testPrinter';
import { chooseForRow, openListPage, rowOf } from './listPages';
import { startNetworkPrinter } from './networkPrinter';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, scan } from './till';

// What a window showed when Save was pressed is what the shop's file holds.

let shop: Shop;
let office: Page;
let till: Page;

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Soap']);
  await shop.write({
    kind: 'adjustStock',
    itemId: Number(shop.stored('SELECT id FROM products').flat()[0]),
    delta: 90,
  });
  await shop.write({ kind: 'createParty', form: { name: 'Asif', phone: '+923001234567' } });
  await office.evaluate(() => api?.settings.set({ toggles: { txn_backdate: true } }));
  till = await shop.openTill();
});
afterAll(() => shop?.program.remove());

/**
 * The save button picks out the document editor, as other dialogs, such as the one for printing,
 * can be open too.
 */
const editor = () => office.locator('[role=dialog]:has([data-tour="txn-save"])');
const dateIn = (page: Page) => page.getByRole('textbox', { name: 'Date' });
/**
 * Messages repeat from sale to sale, so the last match is the one to wait for.
 */
const told = (page: Page, text: string) => page.getByText(text, { exact: true }).last().waitFor();
/**
 * Flattens the rows, so a query for one column gives a plain list: [[1], [2]] becomes [1, 2].
 */
const stored = (sql: string) => shop.stored(sql).flat();
/**
 * The highest key belongs to the row added last, so this has to be called before another row
 * follows. An empty table gives 0.
 */
const idOf = (table: string, key = 'id') => Number(stored(`SELECT max(${key}) FROM ${table}`)[0]);
const stockOfSoap = () => Number(stored('SELECT quantity FROM warehouses_products WHERE product_id = 1')[0]);
const lastDate = () => String(stored('SELECT date FROM sales ORDER BY id DESC LIMIT 1')[0]).slice(0, 10);
/**
 * Asks the browser, whose clock fills the date boxes, for the day as dd/mm/yyyy.
 */
const today = () => office.evaluate(() => new Date().toLocaleDateString('en-GB'));
/** Some weeks ago. Whoever types a day long ago is asked about it. */
const PAST = new Date(Date.now() - 30 * 86_400_000).toISOString().slice(0, 10);
const [YEAR = '', MONTH = '', DAY = ''] = PAST.split('-');
/**
 * The short way of writing it, without leading zeros: 2025-03-05 becomes 5, 3 and 25.
 */
const SHORT_PAST = [Number(DAY), Number(MONTH), YEAR.slice(2)];
const WRONG_DATE = 'Date must be a valid date (dd/mm/yyyy)';

it('sells under the date that the till shows, and the next sale is for today again', async () => {
  const now = await today();
  // Turns the shown day into the stored form: 05/12/2025 becomes 2025-12-05.
  const iso = now.split('/').reverse().join('-');
  // Counts each sale of this test. A refused one must not use up a number, which the later
  // messages would show.
  let number = 0;
  // The same day typed in four ways, for example 05/03/2025, 05-03-2025, 5/3/25 and 2025-03-05.
  for (const typed of [`${DAY}/${MONTH}/${YEAR}`, `${DAY}-${MONTH}-${YEAR}`, SHORT_PAST.join('/'), PAST]) {
    await scan(till, 'Soap');
    await dateIn(till).fill(typed);
    await till.keyboard.press('F2');
    await told(till, `INV-${++number} · Rs 250`);
    expect(lastDate()).toBe(PAST);
    expect(await dateIn(till).inputValue()).toBe(now);
    // This second sale leaves the date box alone, so it shows that the earlier date doesn't stick.
    await scan(till, 'Soap');
    await till.keyboard.press('F2');
    await told(till, `INV-${++number} · Rs 250`);
    expect(lastDate()).toBe(iso);
  }

  // Who comes back to a date types another one over it.
  await dateIn(till).focus();
  // Tabbing out and back has to select the old text. Otherwise the second date would be added to
  // the first instead of replacing it.
  for (const date of ['1-12-2025', '05/12/2025']) {
    await till.keyboard.type(date);
    await till.keyboard.press('Tab');
    await till.keyboard.press('Shift+Tab');
  }
  expect(await dateIn(till).inputValue()).toBe('05/12/2025');
  await dateIn(till).fill('');
  await till.getByLabel(SEARCH_BOX).focus();

  // The first has the right form but names a day that June doesn't have; the second is no date at
  // all.
  for (const typed of ['31/06/2026', 'abc']) {
    await scan(till, 'Soap');
    await dateIn(till).fill(typed);
    await till.keyboard.press('F2');
    await told(till, WRONG_DATE);
    // A refusal leaves the typed text to be corrected and stores nothing, so the count still
    // equals the last number used.
    expect([await dateIn(till).inputValue(), stored('SELECT count(*) FROM sales')]).toEqual([typed, [number]]);
    // An emptied box is no date of its own.
    await dateIn(till).fill('');
    // The goods are still on the till after the refusal, so the sale goes through without scanning
    // again.
    await till.keyboard.press('F2');
    await told(till, `INV-${++number} · Rs 250`);
    expect(lastDate()).toBe(iso);
  }
});

it('stores a document under the date that the editor shows, and the next one is for today again', async () => {
  await office.bringToFront();
  await openListPage(office, 'Sale', 'Sale Invoices');
  await office.locator('[data-tour="doc-add"]').click();
  // Fills in a whole cash document. The focus has to be on the item box before the scan, because a
  // scan types wherever the focus is.
  const save = async (typed: string): Promise<void> => {
    await editor().getByRole('combobox', { name: 'Payment Method' }).click();
    await office.getByRole('option', { name: 'Cash' }).click();
    await editor()
      .getByRole('combobox', { name: /^Scan or enter/ })
      .focus();
    await scan(office, 'Soap');
    await dateIn(office).fill(typed);
    await editor().getByRole('button', { name: 'Save & New' }).press('Enter');
  };
  await save('31/06/2026');
  await told(office, WRONG_DATE);
  // The refused document is still open, so only its date needs correcting.
  await dateIn(office).fill(SHORT_PAST.join('-'));
  await editor().getByRole('button', { name: 'Save & New' }).press('Enter');
  await told(office, 'Sale Invoice saved');
  expect([lastDate(), await dateIn(office).inputValue()]).toEqual([PAST, await today()]);

  // A date that was typed and then emptied must come back as today once the box is left.
  await dateIn(office).fill('10/12/2025');
  await dateIn(office).fill('');
  await dateIn(office).blur();
  expect(await dateIn(office).inputValue()).toBe(await today());
  await editor().getByTitle('Close', { exact: true }).click();
});

it('sells the last packets once when two tills save at the same moment', async () => {
  const other = await shop.openTill();
  // The difference brings the stock to exactly 3, whatever earlier tests sold: from 80 it would be
  // -77.
  await shop.write({ kind: 'adjustStock', itemId: idOf('products'), delta: 3 - stockOfSoap() });
  const before = stored('SELECT count(*) FROM sales')[0];
  for (const page of [till, other]) {
    await page.bringToFront();
    await scan(page, 'Soap');
    await page.getByRole('spinbutton', { name: 'Qty' }).or(page.getByLabel('Qty')).first().fill('3');
  }
  // Each till holds all 3 packets, and both save without waiting for the other.
  await Promise.all([till, other].map((page) => page.keyboard.press('F2')));
  const refused = (page: Page) => page.getByText(/^Soap is out of stock\. This sale can't be completed/).count();
  // Which till loses is open, so the refusals of both are added up.
  await expect.poll(async () => (await refused(till)) + (await refused(other))).toBe(1);
  // One sale more and a stock of 0. Had both gone through, it would be -3.
  expect([stored('SELECT count(*) FROM sales'), stockOfSoap()]).toEqual([[Number(before) + 1], 0]);
  await other.close();
  await till.keyboard.press('Escape');
  await till.keyboard.press('F3');
  await shop.write({ kind: 'adjustStock', itemId: idOf('products'), delta: 100 });
});

it('converts an estimate once when two windows do so at the same moment', async () => {
  const { changes } = await shop.write({ kind: 'createParty', form: { name: 'Asif' } });
  const items = [{ itemId: idOf('products'), qty: 1, unitId: 0, price: 250 }];
  // The party's id comes from the answer to the write, because an Asif exists already from the
  // setup.
  const estimate = {
    docKey: 'estimate',
    ref: 'EST-1',
    date: '01/03/2025',
    partyId: changes.parties?.put?.[0]?.id ?? 0,
    total: 250,
  } as const;
  await shop.write({ kind: 'postNonLedgerDoc', draft: { ...estimate, items } });
  const other = await shop.program.openPage();
  await passWelcome(other);
  const before = Number(stored('SELECT count(*) FROM sales')[0]);
  for (const page of [office, other]) {
    await page.bringToFront();
    await openListPage(page, 'Sale', 'Estimate/ Quotation');
    await rowOf(page, 'EST-1').getByRole('button', { name: 'Row actions' }).click();
  }
  const entries = [office, other].map((page) => page.getByRole('menuitem', { name: 'Convert to Sale' }));
  // Clicking inside the pages skips the checks before a mouse click, which would spread the two
  // clicks in time.
  await Promise.all(entries.map((entry) => entry.evaluate((element: HTMLElement) => element.click())));
  // Tells for each window whether the text shows, sorted so that it doesn't matter which window
  // won. One false and one true means exactly one of them.
  const told = (text: RegExp) =>
    Promise.all([office, other].map((page) => page.getByText(text).count())).then((counts) =>
      counts.map(Boolean).sort(),
    );
  await expect.poll(() => told(/has been converted/)).toEqual([false, true]);
  await expect.poll(() => told(/^EST-1 → /)).toEqual([false, true]);
  expect(stored('SELECT count(*) FROM sales')).toEqual([before + 1]);
  await other.close();
});

it('prints a receipt again with the time at which the sale was saved', async () => {
  const printer = await startNetworkPrinter();
  // Closes the printer even when an expectation below fails.
  onTestFinished(() => printer.close());
  const desk = await office.evaluate(
    (address) => api!.printing.addPrinter({ name: 'Desk', connectionType: 'network', address, isDefault: true }),
    printer.address,
  );
  const counter = await shop.openTill();
  await scan(counter, 'Soap');
  await counter.keyboard.press('F2');
  await expect.poll(() => printer.jobs.length).toBe(1);
  // Moves this window's clock five hours on, so a receipt that took the present time would differ
  // from the first.
  await counter.clock.setFixedTime(Date.now() + 5 * 3600_000);
  await counter.keyboard.press('Control+P');
  await expect.poll(() => printer.jobs.length).toBe(2);
  const [first, again] = printer.jobs.map((job) => printed(job).paper);
  expect(again).toEqual(first);
  // Equal receipts would prove nothing if neither had a time on it.
  expect(first?.join('\n')).toMatch(/\d:\d\d/);
  await counter.close();
  // Else the next tests would hear of receipts that it misses.
  await office.evaluate((id) => api!.printing.removePrinter(id), desk.id);
});

/** Opens a document from its list, lets the test change it, and saves it. */
async function saveAgain(section: string, list: string, ref: string, change?: () => Promise<void>): Promise<void> {
  await office.bringToFront();
  await openListPage(office, section, list);
  await chooseForRow(office, ref, 'View / Edit');
  await editor().waitFor();
  // Without a change the document is saved just as it was opened, which must alter nothing either.
  await change?.();
  await editor().getByRole('button', { name: 'Save', exact: true }).press('Enter');
  await editor().waitFor({ state: 'detached' });
}

it('keeps the number of a payment that is edited', async () => {
  const payment = {
    date: '01/03/2025',
    partyId: idOf('companies'),
    total: 500,
    paymentMethod: 'cash',
  } as const;
  await shop.write({
    kind: 'postLedgerTxn',
    draft: { ...payment, items: [], docKey: 'payment-in', type: 'Payment In', ref: '' },
  });
  await shop.write({
    kind: 'postLedgerTxn',
    draft: { ...payment, items: [], docKey: 'payment-out', type: 'Payment Out', ref: '' },
  });
  // Both kinds of payment are kept in one table and share one row of numbers, hence DEP-1 for the
  // first and DEP-2 for the second.
  await saveAgain('Sale', 'Payment-In', 'DEP-1', () => editor().getByLabel('Amount').fill('600'));
  await saveAgain('Purchase & Expense', 'Payment-Out', 'DEP-2', () => editor().getByLabel('Amount').fill('700'));
  expect(shop.stored('SELECT id, amount FROM deposits')).toEqual([
    [1, 600],
    [2, 700],
  ]);
});

it('leaves the name of a deleted party, the names of deleted items and the money of a cleared cheque as they were', async () => {
  await shop.write({ kind: 'createBankAccount', name: 'Habib', accountNo: '1', opening: 0 });
  await shop.write({ kind: 'createParty', form: { name: 'Gone Traders' } });
  await shop.write({ kind: 'createItem', form: { name: 'Old Radio', stock: 5 } });
  // Read right after adding, so these are the new party, the radio and the bank account. The item
  // before the radio, radio - 1, is Soap.
  const [partyId, radio, bankAccountId] = [idOf('companies'), idOf('products'), idOf('accounts', 'a_id')];
  const sale = { docKey: 'sale-invoices', type: 'Sale Invoice', date: '01/03/2025', partyId, total: 250 } as const;
  const lineOf = (itemId: number) => [{ itemId, qty: 1, unitId: 0, price: 250 }];
  await shop.write({
    kind: 'postLedgerTxn',
    draft: { ...sale, ref: 'OLD-1', items: lineOf(radio - 1), paymentMethod: 'cheque' },
  });
  await shop.write({
    kind: 'postLedgerTxn',
    draft: { ...sale, ref: 'OLD-2', items: lineOf(radio), paymentMethod: 'cash' },
  });
  const id = Number(stored("SELECT id FROM payments WHERE paid_by = 'cheque'")[0]);
  await shop.write({ kind: 'settleCheque', id, result: 'cleared', destination: 'bank', bankAccountId });
  // The deletions come last, since the sales above need the party and the item to exist.
  await shop.write({ kind: 'deleteParty', id: partyId });
  await shop.write({ kind: 'deleteItem', id: radio });

  await saveAgain('Sale', 'Sale Invoices', 'OLD-1');
  expect(shop.stored("SELECT customer FROM sales WHERE reference_no = 'OLD-1'")).toEqual([['Gone Traders']]);
  // The account opened with 0 and got the cheque's 250 once. Saving the sale again must neither
  // take it back nor add it a second time.
  expect(shop.stored("SELECT a_balance FROM accounts WHERE a_type = 'bank'")).toEqual([[250]]);

  // The printout still has to name the item, although it is gone from the list.
  await chooseForRow(office, 'OLD-2', 'Print');
  await office.getByRole('dialog').getByText('Old Radio').first().waitFor();
  await office.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
});
