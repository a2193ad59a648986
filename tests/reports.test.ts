/*
 * Reads the reports page as an office user does: periods, search, documents opened from a row, a
 * phone's width and the turn of the day. Invoices are posted straight to the shop through post,
 * and the page has to follow them by itself. INV-1 is older and partly unpaid, INV-2 carries tax,
 * and INV-3 is added and later changed, so the figures expected in each test build on those before
 * it. The expect helpers poll, because the page catches up a little after each write.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { LedgerDocKey, LedgerDraft } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { todayStr } from '#shared/rules/dates';
import { chooseForRow, entriesOf, rowOf, rowsInGrid } from './listPages';
import { startShop, type Shop } from './shop';

// All tests of this file use one shop, in this order.
let shop: Shop;
let office: Page;
const today = todayStr();

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Soap']);
  await shop.write({ kind: 'createParty', form: { name: 'Asif' } });
  await post('sale-invoices', 'INV-1', { date: '01/03/2025', total: 500, balance: 200 });
  // Tax is part of the total: 1,000 for the goods and 180 on top, which is 18 percent.
  await post('sale-invoices', 'INV-2', { total: 1180, tax: 180, taxRate: 18 });
  await office.bringToFront();
  await office.locator('[data-tour="nav"]').getByRole('button', { name: 'Reports', exact: true }).click();
});
afterAll(() => shop?.program.remove());

/**
 * Posts a document with one Soap for Asif. The price is the total less the tax, for example 1180 -
 * 180 = 1000. The given fields are spread last, so they replace defaults such as today's date.
 */
function post(docKey: LedgerDocKey, ref: string, fields: Partial<LedgerDraft> & { total: number }) {
  // The aggregate folds the join into one row, and the condition leaves only Asif's id beside the
  // newest item.
  const [[itemId, partyId]] = shop.stored(
    "SELECT max(products.id), companies.id FROM products, companies WHERE companies.name = 'Asif'",
  ) as [[number, number]];
  const items = [{ itemId, qty: 1, unitId: 0, price: fields.total - (fields.tax ?? 0) }];
  const { txnTitle: type } = DOC_KINDS[docKey];
  const draft = { docKey, type, ref, date: today, partyId, items, paymentMethod: 'cash' as const, ...fields };
  return shop.write({ kind: 'postLedgerTxn', draft });
}

/**
 * The helpers are functions because office is set only in beforeAll; a locator made here at once
 * would find it undefined.
 */
const period = () => office.getByRole('combobox', { name: 'Period' });
const choose = (report: string) => office.getByRole('button', { name: report, exact: true }).click();
const expectRows = (rows: string[]) => expect.poll(() => rowsInGrid(office)).toEqual(rows);
/**
 * A tile shows its label and its figure on two lines. They are joined by a space to compare as one
 * text.
 */
const expectTiles = (tiles: string[]) =>
  expect
    .poll(async () =>
      (await office.locator('[data-tour="summary"]').allInnerTexts()).map((tile) => tile.replace('\n', ' ')),
    )
    .toEqual(tiles);
const opened = () =>
  office.evaluate(
    async () => ((await api!.settings.get()) as { onboarding: { reportsSeen: string[] } }).onboarding?.reportsSeen,
  );

/**
 * The list may appear before it has its place, so its position is polled before an option is
 * clicked.
 */
async function choosePeriod(name: string): Promise<void> {
  await period().click();
  await expect.poll(() => isBeneath(office.getByRole('listbox'), period())).toBe(true);
  await office.getByRole('option', { name, exact: true }).click();
}

/**
 * A box is null while its element isn't visible, which counts as not beneath and lets the poll go
 * on. Otherwise the list must start at or below the lower edge of the field and overlap it from
 * the left.
 */
async function isBeneath(list: Locator, box: Locator): Promise<boolean> {
  const [under, over] = [await list.boundingBox(), await box.boundingBox()];
  return !!under && !!over && under.y >= over.y + over.height && under.x < over.x + over.width;
}

it('shows the sales of the period, and follows what other windows sell', async () => {
  await expectRows([`${today} | INV-2 | Asif | Rs 1,180 | Rs 0`]);
  await choosePeriod('Custom');
  // Custom takes in INV-1 too: 500 + 1180 = 1680, of which 200 is still owed. Today leaves it out,
  // and INV-3 then adds 100 that is wholly unpaid.
  await expectTiles(['Total Sales Rs 1,680', 'Amount Received Rs 1,480', 'Outstanding Rs 200']);
  await choosePeriod('Today');
  await post('sale-invoices', 'INV-3', { total: 100, balance: 100 });
  await expectTiles(['Total Sales Rs 1,280', 'Amount Received Rs 1,180', 'Outstanding Rs 100']);

  const toolbar = office.locator('[data-tour="txn-toolbar"]');
  await toolbar.getByRole('button', { name: 'Search' }).click();
  // The spaces around the words don't count, and part of a formatted amount is enough: it finds Rs
  // 1,180 but not Rs 100.
  await office.getByPlaceholder('Search rows…').fill(' 1,18 ');
  await expectRows([`${today} | INV-2 | Asif | Rs 1,180 | Rs 0`]);
  await toolbar.getByRole('button', { name: 'Print', exact: true }).click();
  await office.getByRole('dialog').getByText(`Print — Sale Report — ${today} — 1,18`).waitFor();
  await office.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
});

it('opens the document of a row, and shows the new figures once it is saved', async () => {
  await choose('GST Report');
  // INV-3 is back, so the search typed in the former report doesn't carry over.
  await expectRows([`INV-2 | Asif | Rs 1,000 | Rs 180 | Rs 1,180`, `INV-3 | Asif | Rs 100 | Rs 0 | Rs 100`]);
  expect(await entriesOf(rowOf(office, 'INV-3').getByRole('button', { name: 'Row actions' }))).toEqual([
    'View',
    'Print',
  ]);
  await chooseForRow(office, 'INV-3', 'View');
  const editor = office.getByRole('dialog');
  await editor.getByLabel('Price/Unit').first().fill('300');
  await editor.getByRole('button', { name: 'Save', exact: true }).click();
  // The new price raises the taxable value from 1,100 to 1,300, while the tax stays at 180 because
  // INV-3 has none.
  await expectTiles(['Taxable Value Rs 1,300', 'Total GST Rs 180', 'Invoice Total Rs 1,480']);
  await editor.waitFor({ state: 'detached' });
  await chooseForRow(office, 'INV-2', 'Print');
  await expect.poll(async () => (await editor.innerText()).replace(/\s+/g, ' ')).toMatch(/Sale Invoice .*INV-2/);
  await editor.getByRole('button', { name: 'Cancel' }).click();
});

it('opens a report that was searched for, and names whom and when it is about', async () => {
  // The sale report stood open from the start without being chosen, and isn't counted as seen.
  expect(await opened()).toEqual(['gst-report']);
  await office.getByRole('combobox', { name: 'Search anything' }).fill('party statement');
  await office.getByRole('option', { name: /^Party Statement/ }).click();
  await office.getByRole('heading', { name: 'Party Statement — Asif' }).waitFor();
  expect(await period().count()).toBe(0);
  await office.getByRole('main').getByText('All Time', { exact: true }).waitFor();
  await choose('GST Report');
  // A report without a period of its own leaves the chosen one alone, so Today is back here.
  await expect.poll(() => period().innerText()).toBe('Today');
  expect(await opened()).toEqual(['gst-report', 'party-statement']);
});

it('covers the list on a phone, until the report is left', async () => {
  await office.setViewportSize({ width: 390, height: 800 });
  await office.getByRole('button', { name: 'Back' }).click();
  // The word isn't in the report's name, so the search has to look further than the names.
  await office.getByPlaceholder('Search reports').fill('reorder');
  await choose('Low Stock Summary');
  await expectTiles(['Items Low on Stock 1', 'Units Remaining 7']);
  await office.getByRole('listitem').getByText('Reorder Level', { exact: true }).waitFor();
  await office.getByRole('button', { name: 'Back' }).click();
  await office.getByPlaceholder('Search reports').fill('nothing like it');
  await office.getByText('No reports found').waitFor();
});

it('begins a new day at midnight', async () => {
  await office.clock.install();
  // The last search found nothing and would still hide the report that is chosen next.
  await office.getByPlaceholder('Search reports').fill('');
  await choose('Sale Report');
  // INV-3 now comes to 300 and all of it is owed, since only its price was changed.
  await expectTiles(['Total Sales Rs 1,480', 'Amount Received Rs 1,180', 'Outstanding Rs 300']);
  const tomorrow = new Date();
  await office.clock.setSystemTime(tomorrow.setDate(tomorrow.getDate() + 1));
  // Setting the time fires no timers. Running the clock for one minute lets the page notice the
  // new date.
  await office.clock.runFor('01:00');
  await expectTiles(['Total Sales Rs 0', 'Amount Received Rs 0', 'Outstanding Rs 0']);
});
