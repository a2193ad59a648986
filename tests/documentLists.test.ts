/*
 * Drives the document lists of the office window in a browser, and checks each result on the
 * screen, in the shop's tables or in both. One shop serves all the tests, and they run in order on
 * what earlier ones left: INV-5 and INV-6 survive the first test, later conversions continue with
 * INV-7 and INV-8, and DEP-1 is printed, shared and then edited. Changes made "elsewhere" come
 * from the till's page or from `shop.write`, so the open list has to follow them without being
 * loaded again.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { LedgerDraft } from '#shared/records/documents';
import { addButton, chooseForRow, entriesOf, openListPage, rowOf, rowsInGrid } from './listPages';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, scan, sellSoap } from './till';

let shop: Shop;
let office: Page;

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Soap']);
  await shop.write({ kind: 'createBankAccount', name: 'Habib Bank', accountNo: '1', opening: 0 });
  await shop.write({ kind: 'createParty', form: { name: 'Asif', phone: '+923001234567' } });
});
// `shop` is still undefined if `startShop` failed, and a second error here would only hide the
// first.
afterAll(() => shop?.program.remove());

const dialog = () => office.getByRole('dialog');
/**
 * Takes the first cell of the first row. A query without rows gives NaN, which no expected number
 * equals.
 */
const numberIn = (sql: string) => Number(shop.stored(sql).flat()[0]);
/**
 * `first` is needed because Playwright refuses to wait for a locator that matches several
 * elements.
 */
const toast = (text: string) => office.getByText(text, { exact: true }).first().waitFor();
/**
 * Each line of the summary becomes one entry, so a label and its amount are compared as separate
 * strings.
 */
const summary = async () => (await office.locator('[data-tour="summary"]').innerText()).split('\n');
const invoices = () => shop.stored('SELECT reference_no FROM sales ORDER BY id').flat();

it('deletes exactly the ticked invoices while the till sells', async () => {
  await openListPage(office, 'Sale', 'Sale Invoices');
  // The list is seen empty before the first sale. The rows that are ticked below must therefore
  // arrive while the page stands open.
  await office.getByText('No transactions yet').waitFor();
  const till = await shop.openTill();
  for (const ref of ['INV-1', 'INV-2', 'INV-3', 'INV-4']) await sellSoap(till, ref);
  for (const ref of ['INV-2', 'INV-3']) await rowOf(office, ref).getByRole('checkbox').check();
  await office.getByRole('button', { name: 'Delete selected' }).click();
  // This sale reaches the list while the question is open, and the next one starts together with
  // the click that confirms. Neither invoice was ticked, so both must survive, even though the
  // rows have moved since the ticks were set.
  await sellSoap(till, 'INV-5');
  await Promise.all([sellSoap(till, 'INV-6'), dialog().getByRole('button', { name: 'Delete', exact: true }).click()]);
  await toast('2 Sale Invoices deleted');
  expect(invoices()).toEqual(['INV-1', 'INV-4', 'INV-5', 'INV-6']);
  expect(numberIn('SELECT quantity FROM warehouses_products')).toBe(6);

  // The oldest document is deleted in another window while the question about INV-4 is open. The right one must be
  // deleted all the same.
  await chooseForRow(office, 'INV-4', 'Delete');
  // The smallest id belongs to INV-1 here. Its removal moves INV-4 to another place in the list,
  // so a deletion that went by position would hit the wrong invoice.
  await shop.write({ kind: 'removeLedgerTxn', source: { table: 'sales', pk: numberIn('SELECT min(id) FROM sales') } });
  await dialog().getByRole('button', { name: 'Delete', exact: true }).click();
  await toast('INV-4 removed');
  expect(invoices()).toEqual(['INV-5', 'INV-6']);
  await till.close();
});

it('opens filtered to the document that the search found, under the totals of all', async () => {
  await office.getByRole('combobox', { name: 'Search anything' }).fill('INV-6');
  await office.getByRole('option', { name: /^INV-6/ }).click();
  // The pattern is tied to the end of the row only and leaves its beginning open. Polling is
  // needed because the filter takes effect some time after the click.
  await expect.poll(() => rowsInGrid(office)).toEqual([expect.stringMatching(/INV-6 \| Cash \| Rs 250 \| Rs 0$/)]);
  // One row is shown, yet the total is 250 + 250 = 500, from INV-5 and INV-6. The summary does not
  // follow the filter.
  expect(await summary()).toEqual(['Total Sale Invoices', 'Rs 500', 'Received: Rs 500', 'Balance: Rs 0']);
  // From the search on, no hand leaves the keyboard.
  for (const key of ['ArrowDown', 'Enter']) await office.keyboard.press(key);
  await office.getByRole('menuitem', { name: 'View / Edit' }).waitFor();
  // Closes the menu, which would otherwise still be open when the next test begins.
  await office.keyboard.press('Escape');
});

it('converts an order whose party is gone for the party that it asks for', async () => {
  await shop.write({ kind: 'createParty', form: { name: 'Gone' } });
  // The id is read before the party is deleted, because the order has to be written with a party
  // that exists at that moment.
  const partyId = numberIn(`SELECT id FROM companies WHERE name = 'Gone'`);
  const items = [{ itemId: numberIn('SELECT id FROM products'), qty: 1, unitId: 0, price: 250 }];
  // `as const` keeps `docKey` a literal type instead of widening it to `string`. The total agrees
  // with the single line: 1 × 250.
  const order = { docKey: 'sale-order', ref: 'SO-1', date: '01/03/2025', total: 250 } as const;
  await shop.write({ kind: 'postNonLedgerDoc', draft: { ...order, partyId, items } });
  await shop.write({ kind: 'deleteParty', id: partyId });

  await openListPage(office, 'Sale', 'Sale Order');
  // The order still shows the name of its deleted party, so the list does not depend on the
  // party's record for it.
  await expect.poll(() => rowsInGrid(office)).toEqual(['01/03/2025 | SO-1 | Gone | Rs 250 | Open']);
  expect(await summary()).toEqual(['Total Sale Orders', 'Rs 250']);
  await chooseForRow(office, 'SO-1', 'Convert to Sale');
  await dialog().getByRole('combobox', { name: 'Party' }).click();
  await office.getByRole('option', { name: 'Asif' }).click();
  await dialog().getByRole('button', { name: 'Convert' }).click();
  await toast('SO-1 → INV-7');
  // The rows are read once below, without polling, so the end of the dialog has to be awaited
  // first.
  await dialog().waitFor({ state: 'detached' });
  // The conversion also changes the order itself: the chosen party replaces the deleted one, and
  // the status goes from Open to Completed.
  expect(await rowsInGrid(office)).toEqual(['01/03/2025 | SO-1 | Asif | Rs 250 | Completed']);
  // "Convert to Sale" is no longer among the entries, so a completed order can't be converted a
  // second time from here.
  expect(await entriesOf(office.getByRole('button', { name: 'Row actions' }))).toEqual([
    'View / Edit',
    'Print',
    'Share',
    'Delete',
  ]);
});

it('takes an estimate through a proforma that is paid in part to an invoice, of which a part comes back', async () => {
  // Without `exact`, a name also matches as a part of a longer one: "Save" would find "Save & New"
  // as well.
  const press = (name: string) => office.getByRole('button', { name, exact: true }).click();
  const box = (name: string) => dialog().getByRole('textbox', { name, exact: true });
  // The field is sought in the dialog but its options in the whole page, so it doesn't matter
  // whether the list is drawn inside the dialog or beside it.
  const pick = async (name: string, option: string) => {
    await dialog().getByRole('combobox', { name }).click();
    await office.getByRole('option', { name: option }).click();
  };
  // Waits for the dialog to go, because the steps that follow use the list behind it.
  const save = async () => {
    await press('Save');
    await dialog().waitFor({ state: 'detached' });
  };
  // Waits first until the search box has the focus by itself, which shows that the form is ready.
  // Choosing the party moves the focus away, so the box is given it again before the scan. The
  // quantity is filled in last, since its row exists only after the scan.
  const enterSoap = async (addLabel: string, qty: string) => {
    await addButton(office, addLabel).click();
    await dialog().getByPlaceholder(SEARCH_BOX).and(office.locator(':focus')).waitFor();
    await pick('Party (by name)', 'Asif');
    await dialog().getByPlaceholder(SEARCH_BOX).focus();
    await scan(office, 'Soap');
    await box('Qty').first().fill(qty);
  };
  // Earlier tests have changed the stock, so the check at the end compares with this figure and
  // not with a fixed one.
  const stockBefore = numberIn('SELECT quantity FROM warehouses_products');

  await openListPage(office, 'Sale', 'Estimate/ Quotation');
  await enterSoap('Add Estimate', '4');
  await save();
  // No dialog is answered here: the message follows directly on the menu entry. The proforma below
  // does ask before it becomes an invoice.
  await chooseForRow(office, 'EST-1', 'Convert to Proforma');
  await toast('EST-1 → PF-1');

  await openListPage(office, 'Sale', 'Proforma Invoice');
  await chooseForRow(office, 'PF-1', 'View / Edit');
  await pick('Payment Method', 'Bank');
  await pick('Bank Selection', 'Habib Bank');
  await box('Received').fill('400');
  await save();
  // 4 × 250 = 1,000, of which 400 is received and 600 stays open.
  expect(await summary()).toEqual(['Total Proforma Invoice', 'Rs 1,000', 'Received: Rs 400', 'Balance: Rs 600']);
  await chooseForRow(office, 'PF-1', 'Convert to Sale');
  // The only account that there is.
  await dialog().getByText('Habib Bank', { exact: true }).waitFor();
  await press('Convert');
  await toast('PF-1 → INV-8');
  // The list is still that of the proformas. Unlike the order above, which stays as Completed, a
  // converted proforma leaves its list.
  await office.getByText('No transactions yet').waitFor();

  await openListPage(office, 'Sale', 'Sale Return/ Credit Note');
  await enterSoap('Add Sale Return', '1');
  await save();

  // The account opened with 0 and holds 400, so the money received on the proforma is counted
  // once, although the invoice takes it over.
  expect(numberIn(`SELECT a_balance FROM accounts WHERE a_type = 'bank'`)).toBe(400);
  // Four go out with the invoice and one comes back, which makes 3. If the estimate or the
  // proforma moved stock too, the difference would be larger.
  expect(numberIn('SELECT quantity FROM warehouses_products')).toBe(stockBefore - 3);
  await openListPage(office, 'Parties', 'Party Details');
  // Asif's balance: 250 from the order and 600 still open, less 250 for the return.
  await office.getByRole('button', { name: 'Asif Rs 600' }).waitFor();
});

/**
 * A function and not a constant, because the party's id can be read only once the shop runs. Each
 * call makes a new draft that differs in its total alone.
 */
const paymentOf = (total: number): LedgerDraft => ({
  docKey: 'payment-in',
  type: 'Payment In',
  ref: '',
  date: '02/03/2025',
  partyId: numberIn(`SELECT id FROM companies WHERE name = 'Asif'`),
  items: [],
  total,
  paymentMethod: 'cash',
});

it('prints a payment with its amount', async () => {
  await shop.write({ kind: 'postLedgerTxn', draft: paymentOf(500) });
  await openListPage(office, 'Sale', 'Payment-In');
  await chooseForRow(office, 'DEP-1', 'Print');
  // `[^]*` also runs across line breaks, which a plain dot does not. The pattern thus fixes the
  // order of number, date and total, and ignores what stands between them.
  expect(await dialog().innerText()).toMatch(/DEP-1[^]*02\/03\/2025[^]*\nTotal\s+500\.00/);
  await dialog().getByRole('button', { name: 'Cancel' }).click();
});

it('shares a document with its page, and has the keyboard back once that is printed', async () => {
  await office.evaluate(() => {
    // A test can't see the browser's print dialog, so `print` is replaced.
    const watch = new MutationObserver(([change]) => {
      const frame = [...(change?.addedNodes ?? [])].find((node) => node instanceof HTMLIFrameElement);
      // `print` is replaced on `load`, when the frame's window holds the document that is to be
      // printed. The replacement writes the text of that document to the console, where the test
      // can read it.
      frame?.addEventListener('load', () => {
        const page = frame.contentWindow;
        if (page) page.print = () => console.log(`printed: ${page.document.body.innerText}`);
      });
    });
    // Without `subtree`, only direct children of the body are noticed, so the frame has to be
    // added right there.
    watch.observe(document.body, { childList: true });
  });
  // The wait begins before the click, because a message that came earlier would be missed.
  const printed = office.waitForEvent('console', (message) => message.text().startsWith('printed: '));
  await chooseForRow(office, 'DEP-1', 'Share');
  await dialog().getByRole('button', { name: 'Download PDF' }).click();
  expect((await printed).text()).toMatch(/DEP-1[^]*Asif[^]*500\.00/);
  // A button has the focus again, and not the body or the frame. This is polled because the focus
  // returns some time after printing.
  await expect.poll(() => office.evaluate(() => document.activeElement?.tagName)).toBe('BUTTON');
});

it('does not call a document deleted that another window edited while the question stood', async () => {
  await chooseForRow(office, 'DEP-1', 'Delete');
  // `source` names the stored payment, so the write replaces it instead of adding another. The
  // last check finds a single row with 450.
  const source = { table: 'deposits', pk: numberIn('SELECT id FROM deposits') } as const;
  await shop.write({ kind: 'postLedgerTxn', source, draft: paymentOf(450) });
  // The list must show the new amount before the deletion is confirmed. Otherwise the click might
  // come before the office has heard of the edit.
  await office.getByText('Rs 450').first().waitFor();
  await dialog().getByRole('button', { name: 'Delete', exact: true }).click();
  await toast('Nothing was deleted');
  expect(shop.stored('SELECT amount FROM deposits')).toEqual([[450]]);
});

it('says how far a long deletion is, and stops when asked', async () => {
  // So many invoices keep the deletion running long enough for its progress to be seen and for
  // Stop to be pressed.
  for (let sale = 1; sale <= 700; sale++) {
    const old = { docKey: 'sale-invoices', type: 'Sale', ref: `OLD-${sale}`, date: '20/12/2026' } as const;
    // The order of the spreads matters: `old` replaces the key, type, number and date of the
    // payment, while its total of 5 and its empty list of items remain.
    await shop.write({ kind: 'postLedgerTxn', draft: { ...paymentOf(5), ...old, partyId: 0 } });
  }
  await openListPage(office, 'Sale', 'Sale Invoices');
  await office.getByRole('checkbox', { name: 'Select all rows' }).check();
  await office.getByRole('button', { name: 'Delete selected' }).click();
  await dialog().getByRole('button', { name: 'Delete', exact: true }).click();
  await dialog()
    .getByText(/^\d+ of \d+ done$/)
    .waitFor();
  await dialog().getByRole('button', { name: 'Stop' }).click();
  await toast('You stopped it.');
  // How many are gone when Stop takes effect depends on the speed of the computer, so the test
  // demands merely that some are left.
  expect(invoices().length).toBeGreaterThan(0);
});

it('stores what the till says of a customer with an advance', async () => {
  const unitId = numberIn('SELECT max(id) FROM units');
  await shop.write({ kind: 'createItem', form: { name: 'Jug', unitId, salePrice: 250, stock: 5 } });
  // A negative opening balance is money that the shop owes the customer, here an advance of 100.
  await shop.write({ kind: 'createParty', form: { name: 'Dora', phone: '+923001234568', openingBalance: -100 } });
  const till = await shop.openTill();
  await till.getByRole('combobox', { name: /^Party/ }).fill('Dora');
  await till.getByRole('option', { name: /^Dora/ }).click();
  await scan(till, 'Jug');
  await till.getByText('Rs 100 stay on the account. To use them, receive Rs 150.', { exact: true }).waitFor();
  // The full price of 250 is filled in at first, which leaves the advance untouched. With 150
  // received, the advance covers the rest: 250 - 100 = 150.
  expect(await till.getByLabel('Received').inputValue()).toBe('250');
  await till.getByLabel('Received').fill('150');
  await till.getByText('Settled by the account', { exact: true }).waitFor();
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  // `paid` holds the 150 that was handed over, not the 250 that the sale is worth. The part
  // covered by the account is not stored as paid.
  const lastSale = () => shop.stored('SELECT grand_total, paid FROM sales ORDER BY id DESC LIMIT 1');
  await expect.poll(lastSale, { timeout: 20_000 }).toEqual([[250, 150]]);
});

it('finds the sale of a phone by its serial number', async () => {
  // The newest product is the Jug of the test before. Each serial number gets a line of its own
  // with quantity 1, and the two lines make the total of 500.
  const items = ['356938035643809', '356938035643817'].map((serialNo) => ({
    ...{ itemId: numberIn('SELECT max(id) FROM products'), qty: 1, unitId: 0, price: 250 },
    serialNo,
  }));
  const sale = { docKey: 'sale-invoices', type: 'Sale Invoice', date: '02/03/2025', paymentMethod: 'cash' } as const;
  await shop.write({ kind: 'postLedgerTxn', draft: { ...sale, ref: 'PHONES-1', partyId: null, total: 500, items } });
  await openListPage(office, 'Sale', 'Sale Invoices');
  await office.getByRole('button', { name: 'Search', exact: true }).click();
  // Searches for the second number, so a search that looked at the first line of a document alone
  // would find nothing.
  await office.getByRole('textbox', { name: 'Search' }).fill('356938035643817');
  await expect.poll(() => rowsInGrid(office)).toEqual([expect.stringContaining('PHONES-1')]);
});
