/*
 * Posts documents straight into a shop and then uses two pages of the utilities on them: the one
 * that checks the books, and the one that closes the financial year. One shop serves all tests, so
 * each has to undo what would disturb the next: a setting, an invoice of the far future, a role.
 * Closing the year comes last, because documents of the closed days are refused from then on.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { LedgerDocKey, LedgerDraft } from '#shared/records/documents';
import { todayStr } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { becomeStaff, openListPage } from './listPages';
import { startShop, type Shop } from './shop';
import { scan } from './till';

// All tests of this file use one shop, in this order.
let shop: Shop;
let office: Page;
/**
 * Worked out once, so that the dates of the documents and the texts looked for on the page agree.
 */
const today = todayStr();

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Soap']);
  await shop.write({ kind: 'createBankAccount', name: 'Habib Bank', accountNo: '1', opening: 1000 });
  await shop.write({ kind: 'createParty', form: { name: 'Asif', openingBalance: 99.99 } });
  await office.bringToFront();
});
afterAll(() => shop?.program.remove());

/**
 * Takes the first value of the first row. A query that finds nothing gives NaN, not an error.
 */
const idFrom = (sql: string) => Number(shop.stored(sql).flat()[0]);
const open = (page: string) => openListPage(office, 'Utilities', page);
const button = (name: string) => office.getByRole('main').getByRole('button', { name, exact: true });

/** Posts a document of so many pieces of soap. */
function post(docKey: LedgerDocKey, ref: string, qty: number, more: Partial<LedgerDraft> = {}) {
  // The shop has a single product, so the query needs no condition.
  const line = { itemId: idFrom('SELECT id FROM products'), qty, unitId: 0, price: 33.33 };
  // The total is rounded in hundredths: 7.5 pieces give 7.5 × 3333 = 24997.5, rounded to 24998,
  // which is 249.98. `more` is spread last, so a caller's date or balance wins over what stands
  // above it.
  const draft: LedgerDraft = {
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref,
    date: today,
    partyId: idFrom(`SELECT id FROM companies WHERE name = 'Asif'`),
    items: [line],
    total: Math.round(qty * 3333) / 100,
    paymentMethod: 'cash',
    ...more,
  };
  return shop.write({ kind: 'postLedgerTxn', draft });
}

/**
 * The button that closes the year stays disabled until both boxes are ticked.
 */
async function tickBoth(): Promise<void> {
  await office.getByRole('checkbox', { name: 'I have backed up my data' }).check();
  await office.getByRole('checkbox', { name: 'All transactions for the year have been entered' }).check();
}

/** What the check says of the shop's data, each line with its verdict. */
async function verify(press: 'Verify Now' | 'Re-run'): Promise<string[]> {
  await button(press).click();
  await button('Re-run').waitFor();
  const lines = await office
    .getByRole('main')
    .getByRole('listitem')
    .filter({ hasText: /Passed|Review/ })
    .allInnerTexts();
  // The parts of a line stand below each other on the page. Joined, they read like "Stock levels |
  // Negative stock: Soap. | Review".
  return lines.map((line) => line.replace(/\s*\n\s*/g, ' | '));
}

it('finds the books of a busy shop in order, and then the stock that fell below zero', async () => {
  // The balances leave part of a total: 249.98 less 149.98 is 100.00 for the bill, and 99.99 less
  // 49.49 is 50.50 for the invoice. Such odd amounts would show a check that adds up without care
  // for rounding.
  await post('purchase-bills', 'PB-1', 7.5, { balance: 149.98 });
  await post('sale-invoices', 'INV-1', 3, { balance: 49.49 });
  await post('sale-return', 'SR-1', 1, { balance: 33.33 });
  const till = await shop.openTill();
  await scan(till, 'Soap');
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  // Waits for the number of the saved sale before the till closes, as the check below has to count
  // that sale, too.
  await till.getByText(/^INV-2 · /).waitFor();
  await till.close();

  await open('Verify My Data');
  expect(await verify('Verify Now')).toEqual([
    'Cash in hand | Cash balance reconciles with recorded transactions. | Passed',
    'Bank accounts | All 1 bank account match their opening + transaction totals. | Passed',
    'Party balances | All 1 party balance reconcile. | Passed',
    'Stock levels | No negative stock detected across 1 tracked items. | Passed',
  ]);
  await office.getByText('Verification complete — all clear').first().waitFor();

  // Of 7.5 pieces bought, 3 were sold, 1 came back and 1 went over the till, which adds 4.5 to the
  // stock. Taking 50 away brings it below zero.
  await shop.write({ kind: 'adjustStock', itemId: idFrom('SELECT id FROM products'), delta: -50 });
  expect((await verify('Re-run'))[3]).toBe('Stock levels | Negative stock: Soap. | Review');
  await office.getByText('1 issue found', { exact: true }).waitFor();

  // A bakery that doesn't count its stock has nothing to put right.
  await office.evaluate(() => api!.settings.set({ checks: { it_stock: false } }));
  // Runs the check again until the stock passes, with the count still below zero. Only the setting
  // has changed.
  await expect.poll(() => verify('Re-run').then((lines) => lines[3])).toMatch(/Passed$/);
  // Back on, as the tests below use the same shop.
  await office.evaluate(() => api!.settings.set({ checks: { it_stock: true } }));
});

it('closes no year through a day that is still to come', async () => {
  // One invoice dated 2062 is enough for the page to speak of that day as the one to close
  // through.
  await post('sale-invoices', 'INV-3', 1, { date: '01/01/2062' });
  await open('Close Financial Year');
  await office.getByText(/closed through 01\/01\/2062/).waitFor();
  expect(await button('Close Financial Year').isDisabled()).toBe(true);
  // With both boxes ticked the dialog does open. The refusal comes at its last button, and the
  // table must have no row afterwards.
  await tickBoth();
  await button('Close Financial Year').click();
  const dialog = office.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Close Year' }).click();
  await dialog.getByText(/closed through 01\/01\/2062/).waitFor();
  expect(shop.stored('SELECT * FROM fiscal_year_closes')).toEqual([]);
  await dialog.getByRole('button', { name: 'Cancel' }).click();

  // The invoice has to go again, or the last test couldn't close the year through today. The wait
  // shows that the open page has noticed.
  const pk = idFrom(`SELECT id FROM sales WHERE reference_no = 'INV-3'`);
  await shop.write({ kind: 'removeLedgerTxn', source: { table: 'sales', pk } });
  await office
    .getByRole('main')
    .getByText(/closed through/)
    .waitFor({ state: 'detached' });
});

it('lets only a role that may change the utilities close the year', async () => {
  // This role can open the page. The button must stay disabled even with both boxes ticked, so the
  // missing right is what holds it.
  await becomeStaff(office, {
    name: 'Auditor',
    permissions: { utilities: { view: true, edit: false } },
  });
  await open('Close Financial Year');
  await tickBoth();
  expect(await button('Close Financial Year').isDisabled()).toBe(true);
  // The next test closes the year, which needs the admin again.
  await becomeStaff(office, 'admin');
});

it('takes no sale of a day in the year that was closed', async () => {
  await open('Close Financial Year');
  await office.getByText(/^This locks today too/).waitFor();
  await tickBoth();
  await button('Close Financial Year').click();
  await office.getByText(`Lock all transactions up to ${today}`).waitFor();
  await office.getByRole('dialog').getByRole('button', { name: 'Close Year' }).click();
  await office.getByText(`Closed through ${today}`, { exact: true }).waitFor();
  await office.getByText(/A new financial year starts on/).waitFor();
  // The shop itself refuses the invoice here, as `post` doesn't go through a page. A day in 2020
  // counts as closed although the year was closed through today.
  await expect(post('sale-invoices', 'INV-4', 1, { date: '05/01/2020' })).rejects.toThrow(
    'This date falls within a closed financial year and cannot be modified',
  );
});
