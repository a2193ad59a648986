/*
 * Plays a shop's day through its pages and checks the result on the screen and in the stored
 * tables. The tests share one running program, one main window, one till and one stock, so they
 * must run in this order: the first creates the items, and the later ones count on its soap and on
 * the number of sales so far. The helpers press keys and wait until focus, cart or message is as
 * expected. Later tests kill the program around a save and play the tax authorities with local
 * servers.
 */
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEFAULTS } from '#shared/settings/defaults';
import { chooseForRow, openListPage } from './listPages';
import type { Program } from './program';
import { startShop, type Shop } from './shop';
import { listen } from './taxAuthority';
import { SEARCH_BOX, cartOf, scan } from './till';

let program: Program;
let main: Page;
let till: Page;
let openTill: Shop['openTill'];
let stored: Shop['stored'];

beforeAll(async () => {
  ({ program, office: main, openTill, stored } = await startShop());
  till = await openTill();
});
// The program is unset if the start itself failed, and then there is nothing to remove.
afterAll(() => program?.remove());

/**
 * Also serves as a subquery in WHOLE, which picks the soap out of it by name.
 */
const STOCK =
  'SELECT p.name, w.quantity FROM products p JOIN warehouses_products w ON w.product_id = p.id ORDER BY p.id';
const SALES = 'SELECT reference_no, round(grand_total, 2), round(paid, 2) FROM sales ORDER BY id';

const press = async (page: Page, ...keys: string[]): Promise<void> => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * Names the focused element by its aria-label, else by its first label without the asterisk, else
 * by its text. Only inputs, text areas and buttons are asked for labels here; anything else falls
 * through to its text.
 */
const focused = (page: Page) =>
  page.evaluate(() => {
    const { activeElement: at } = document;
    const isField =
      at instanceof HTMLInputElement || at instanceof HTMLTextAreaElement || at instanceof HTMLButtonElement;
    const label = isField ? at.labels?.[0]?.textContent?.replace('*', '') : undefined;
    return at?.getAttribute('aria-label') ?? label ?? at?.textContent ?? '';
  });
/**
 * Polls, because the focus may move a moment after the key that causes it. The result has to be
 * awaited, or the check is not part of the test.
 */
const focusIs = (page: Page, name: string) => expect.poll(() => focused(page)).toBe(name);
/** Presses the Tab key until an element of this name has the focus. */
async function tabTo(page: Page, name: string, key = 'Tab'): Promise<void> {
  // Gives up after 20 presses, so a missing element can't keep the loop going for ever. The check
  // below then fails and shows where the focus ended.
  for (let steps = 0; steps < 20 && (await focused(page)) !== name; steps++) await page.keyboard.press(key);
  expect(await focused(page)).toBe(name);
}
/** Fills in the field that should have the focus now, and presses Enter. */
async function fill(page: Page, name: string, text: string): Promise<void> {
  await focusIs(page, name);
  // Slower than a scanner, as people are.
  await page.keyboard.type(text, { delay: 55 });
  await page.keyboard.press('Enter');
}
/**
 * A row reads as quantity, name and price, so two soaps at 10 each are "2 Soap 10".
 */
const cartIs = (page: Page, rows: string[]) => expect.poll(() => cartOf(page)).toEqual(rows);
const told = (page: Page, title: string) => page.getByText(title, { exact: true }).last().waitFor();

it("takes a cashier's morning by keyboard alone, which the main window follows", async () => {
  // An unknown code becomes an item, counted in a unit that the shop didn't have.
  await scan(till, '8964000123');
  await fill(till, 'Item Name', 'Basmati Rice');
  // Typing nothing leaves the field as the form has it, and Enter just moves on to the next one.
  await fill(till, 'Item Code', '');
  await fill(till, 'Barcode / SKU', '');
  await fill(till, 'Sale Price', '1200');
  await tabTo(till, 'Unit', 'Shift+Tab');
  await press(till, 'Enter');
  await fill(till, 'Unit Name', 'Sack');
  await fill(till, 'Short Code', 'Sk');
  await told(till, 'Unit added');
  await focusIs(till, 'Base Unit');
  await tabTo(till, 'Save');
  await press(till, 'Enter');
  await focusIs(till, 'Unit');
  await tabTo(till, 'Pricing');
  await press(till, 'ArrowRight', 'Enter', 'Tab');
  await fill(till, 'Opening Quantity', '50');
  // The scan that opened the form counts as well: once the item is saved, one of it is in the cart
  // without a second scan.
  await cartIs(till, ['1 Basmati Rice 1200']);

  // The back office adds soap, which comes in boxes of 12. The till knows it at once.
  await main.evaluate(
    async (unitId) => {
      const soap = {
        name: 'Soap',
        kind: 'product',
        unitId,
        salePrice: 10,
        stock: 100,
        itemCode: 'SOAP',
        packQty: 12,
        boxPrice: 110,
        boxBarcode: 'BOXSOAP',
      } as const;
      await globalThis.api?.erp.write({ kind: 'createItem', form: soap });
    },
    Number(stored('SELECT max(id) FROM units').flat()[0]),
  );

  // More than there are in stock.
  await focusIs(till, SEARCH_BOX);
  // From the search box, ArrowUp leads to the quantity of the newest row.
  await press(till, 'ArrowUp');
  await fill(till, 'Qty', '60');
  await focusIs(till, SEARCH_BOX);
  await press(till, 'F2');
  await till.getByText('Only 50 Sk in stock', { exact: true }).waitFor();
  await focusIs(till, 'OK');
  await press(till, 'Enter');
  await focusIs(till, 'Qty');
  // The refused save must leave nothing behind. The cashier is back in the quantity and can
  // correct it at once.
  expect(stored(SALES)).toEqual([]);
  await fill(till, 'Qty', '3');
  await focusIs(till, SEARCH_BOX);

  // The codes were stored in capitals and are scanned in small letters. The box gets a row of its
  // own at the box price, while the two single pieces share one.
  for (const code of ['boxsoap', 'soap', 'soap']) await scan(till, code);
  await cartIs(till, ['3 Basmati Rice 1200', '1 Soap 110', '2 Soap 10']);
  await press(till, 'Control+d');
  await focusIs(till, 'Discount %');
  await till.keyboard.type('10');
  // Tab goes on from the discount to the tax, where End takes the last choice. The total below
  // shows that this is 18 %.
  await press(till, 'Tab', 'ArrowDown', 'End', 'Enter');

  await press(till, 'Alt+c');
  await focusIs(till, 'Party (by name)');
  await till.keyboard.type('Nadia', { delay: 55 });
  await till.getByRole('option', { name: '+ Add New Party' }).waitFor();
  await press(till, 'ArrowDown', 'Enter');
  await fill(till, 'Party Name', ' Khan');
  await press(till, 'F2');
  await told(till, 'Party added');
  await focusIs(till, SEARCH_BOX);
  await press(till, 'Alt+c');
  await tabTo(till, 'Payment Method');
  await press(till, 'ArrowDown', 'Home', 'Enter');
  // Nothing can be received on a credit sale. That is why the sale below is stored with 0 paid and
  // the whole total is owed by the customer.
  expect(await till.getByLabel('Received').isDisabled()).toBe(true);

  await main.getByPlaceholder(/^Search Anything/).fill('Nadia');
  await main.getByText('Customer · Rs 0', { exact: true }).waitFor();

  // A second connection to the same file adds a trigger that fails on each new sale line. So the
  // save breaks off at its lines, and the checks below show that no sale remains without them and
  // that the cart is kept.
  const disk = new Database(join(program.dataFolder, 'tavo.db'));
  disk.exec("CREATE TRIGGER full BEFORE INSERT ON sale_items BEGIN SELECT RAISE(ABORT, 'the disk is full'); END");
  await press(till, 'F2');
  await told(till, 'Could not save the transaction');
  // Has to go before the next F2, which must succeed with the same cart.
  disk.exec('DROP TRIGGER full');
  disk.close();
  expect([await cartOf(till), stored(SALES)]).toEqual([['3 Basmati Rice 1200', '1 Soap 110', '2 Soap 10'], []]);
  await press(till, 'F2');
  await told(till, 'Sale completed');
  await cartIs(till, []);

  // 3 × 1200 + 110 + 2 × 10 = 3730; less 10 % is 3357; with 18 % tax 3961.26.
  await main.getByText('Customer · Rs 3,961.26', { exact: true }).waitFor();
  // The number is still INV-1, so the failed attempt used none up.
  expect(stored(SALES)).toEqual([['INV-1', 3961.26, 0]]);
  // The box is stored as 12 pieces, each at 110 / 12 = 9.1667, and stays apart from the two sold
  // singly at 10.
  expect(stored('SELECT product_name, quantity, round(unit_price, 4) FROM sale_items ORDER BY id')).toEqual([
    ['Basmati Rice', 3, 1200],
    ['Soap', 12, 9.1667],
    ['Soap', 2, 10],
  ]);
  // 50 − 3 = 47 sacks of rice, and 100 − 12 − 2 = 86 pieces of soap.
  expect(stored(STOCK)).toEqual([
    ['Basmati Rice', 47],
    ['Soap', 86],
  ]);
});

/** Answers how many sales lack lines, the soap in stock and sold together, and the cash that no sale explains. */
const WHOLE = `SELECT
  (SELECT count(*) FROM sales WHERE total_items <> (SELECT count(*) FROM sale_items WHERE sale_id = sales.id)),
  (SELECT sum(quantity) FROM (${STOCK}) WHERE name = 'Soap') + (SELECT sum(quantity) FROM sale_items WHERE product_name = 'Soap'),
  (SELECT a_balance FROM accounts WHERE a_type = 'cash') - (SELECT sum(paid) FROM sales)`;

/** Sells one soap for cash. */
async function sellSoap(page: Page): Promise<void> {
  await scan(page, 'soap');
  // One row means that the cart was empty before. With rows left over from an earlier sale, this
  // would fail rather than sell them too.
  await expect.poll(() => cartOf(page)).toHaveLength(1);
  // The button is enabled once the page knows the outcome of the sale before, a moment after it was stored.
  await page.getByRole('button', { name: 'Save', exact: true, disabled: false }).waitFor();
  await press(page, 'F2');
}

it('keeps each sale whole or not at all when the power goes, and sells nothing twice', async () => {
  // `undefined` stands for the moment right after the sale was stored, a number for some milliseconds after "Save".
  const moments = [undefined, ...Array.from({ length: 4 }, () => Math.random() * 30)];
  // Counts from here, because the sale of the first test is in the same table.
  const before = stored(SALES).length;
  for (const [sold, moment] of moments.entries()) {
    await sellSoap(till);
    // The amount identifies this sale's toast, because that of the sale before may still show.
    if (moment === undefined) await till.getByText(/^INV-\d+ · Rs 10$/).waitFor();
    else await new Promise((pass) => setTimeout(pass, moment));
    // The till's page stays open meanwhile, with whatever it still has in its cart.
    await program.kill();

    const found = stored(SALES).length - before;
    // Right after the toast the sale must be there. At a random moment it may be there or not, so
    // in the third round, with sold = 2, both 2 and 3 will do.
    expect(moment === undefined ? [1] : [sold, sold + 1], `after ${moment} ms`).toContain(found);
    // No sale lacks lines, stock and sold soap still make up the 100 pieces, and the cash equals
    // what the sales were paid.
    expect(stored(WHOLE)).toEqual([[0, 100, 0]]);

    await program.start();
    await till.getByText('The connection to TAVO was lost.').waitFor({ state: 'detached' });
    // The cashier saves whatever is still in the cart.
    const save = till.getByRole('button', { name: 'Save', exact: true });
    // Save is enabled once the page knows what became of the last attempt. An empty cart then
    // means that the sale is stored, and a full one that it has to be saved again.
    for (;;) {
      await expect.poll(() => save.isEnabled(), { timeout: 30_000 }).toBe(true);
      if ((await cartOf(till)).length === 0) break;
      await save.click();
    }
    // Exactly one more sale per round. If a sale that was stored before the kill were saved again,
    // there would be one too many.
    expect(stored(SALES)).toHaveLength(before + sold + 1);
  }
});

it('reports to the programs of the tax authorities, whatever they answer, while other tills go on', async () => {
  // Both servers take their answers from this one queue, the oldest first. A request that finds it
  // empty gets no answer.
  const answers: ((response: ServerResponse) => void)[] = [];
  const says = (reply: object) => (response: ServerResponse) => response.end(JSON.stringify(reply));
  const [fiscal, salesTax] = await Promise.all(
    [8524, 8282].map((port) => listen(port, (response) => answers.shift()?.(response))),
  );
  const settle = async (page: Page, integrationType: 'FBR' | 'SRB') => {
    // The outer spread replaces srb as a whole, so its defaults are spread here again to keep the
    // fields that the test doesn't set.
    const own = {
      integrationType,
      status: 'active',
      posIds: { FBR: '123', PRA: '', SRB: 'S-9' },
      srb: { ...DEFAULTS.taxIntegration.srb, posUser: 'till' },
    } as const;
    await main.evaluate(
      async (taxIntegration) => {
        await globalThis.api?.secrets.set('taxIntegration.srb.posPass', 'quiet');
        await globalThis.api?.settings.set({ taxIntegration });
      },
      { ...DEFAULTS.taxIntegration, ...own },
    );
    // The bridge keeps messages in order. So when this answer arrives, the page has the new settings.
    await page.evaluate(() => globalThis.api?.settings.get());
  };
  const REPORTS =
    'SELECT tax_authority_status, tax_authority_invoice_no, tax_authority_error FROM sales ORDER BY id DESC';
  // The query lists the newest sale first. Reversed and cut, place 0 is the first sale of this
  // test, whatever the tests before have sold.
  const report = (place: number) => stored(REPORTS).reverse().slice(first)[place];
  const first = stored(SALES).length;
  // Without an expected error the stored one must be null, otherwise it must contain the given
  // words.
  const reportIs = (place: number, status: string, number: string | null, error: string | null) =>
    expect
      .poll(() => report(place), { timeout: 30_000 })
      .toEqual([status, number, error && expect.stringContaining(error)]);

  await settle(till, 'FBR');
  // Takes the request and never answers it.
  answers.push(() => undefined);
  await sellSoap(till);
  await reportIs(0, 'pending', null, 'No answer has come yet');
  // Waits until the silent answer is taken. Otherwise the next sale's report might get it, and
  // this one the answer that was meant for the other.
  await expect.poll(() => answers.length).toBe(0);
  await told(till, 'Saved. Waiting for the tax authority to answer…');

  const other = await openTill();
  // One answer for each of the next three sales: accepted, rejected, and a connection that breaks
  // off.
  answers.push(says({ Code: '100', InvoiceNumber: 'F-77' }), says({ Code: '101', Response: 'Wrong POS' }), (response) =>
    response.destroy(),
  );
  await sellSoap(other);
  await reportIs(1, 'synced', 'F-77', null);
  await sellSoap(other);
  await reportIs(2, 'failed', null, 'Wrong POS');
  await sellSoap(other);
  // It had the whole report by then.
  await reportIs(3, 'pending', null, 'The FBR IMS service on this machine broke off');
  await settle(other, 'SRB');
  answers.push(says({ resCode: '00', srbInvoiceId: 'SRB-1' }));
  await other.getByText('SRB — Cash (8%)').waitFor();
  await sellSoap(other);
  await reportIs(4, 'synced', 'SRB-1', null);
  // The first till's report has run out of time by now. It is still pending rather than failed,
  // because nobody knows whether it arrived.
  await reportIs(0, 'pending', null, 'did not respond in time');
  // 10 with 8 % tax is 10.8, all of it paid in cash.
  expect(stored(SALES).at(-1)).toMatchObject([expect.any(String), 10.8, 10.8]);

  // The list names the reasons, and so does an invoice that is opened from it.
  await openListPage(main, 'Sale', 'Sale Invoices');
  const rejected = main.getByRole('img', { name: 'Not reported to the tax authority: Wrong POS' });
  await rejected.waitFor();
  expect(await main.getByRole('img', { name: /^Not reported to the tax authority: / }).count()).toBe(1);
  // The sale without an answer and the one whose connection broke off.
  expect(await main.getByRole('img', { name: /isn't known whether it was reported/ }).count()).toBe(2);
  // One sale from the first test and five from the second come before, so the third of this test,
  // the rejected one, is INV-9.
  await chooseForRow(main, 'INV-9', 'View / Edit');
  await main.getByText('Not reported to the tax authority: Wrong POS').waitFor();
  // Closing a server lets the connections in use finish first, so any that wait for an answer are
  // cut before.
  for (const service of [fiscal, salesTax]) service?.closeAllConnections();
  for (const service of [fiscal, salesTax]) service?.close();
});
