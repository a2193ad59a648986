import { copyFileSync, writeFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it, onTestFailed } from 'vitest';
import { printed } from '#shared/printing/escpos/testPrinter';
import { todayStr } from '#shared/rules/dates';
import { addButton, chooseIn, openListPage, rowsInGrid, syncNow } from './listPages';
import { startNetworkPrinter, type NetworkPrinter } from './networkPrinter';
import { OWNER, goOn, passWelcome, registerShop, startProgram, type Program } from './program';
import { startService, type Service } from './service';
import { signIn } from './shop';
import { SEARCH_BOX, cartOf, scan } from './till';

/*
 * The first month of a shop, as its owner lives it. What happens in it, with every figure worked out by hand:
 *
 * | Item      | costs | sells at | opening | bought          | sold        | back | left | at cost |
 * | Eggs, Dz  | 240   | 300      | 10      | 5 at 240        | 6 Pc, 2 Dz  |      | 12.5 | 3,000   |
 * | Green Tea | 200   | 250      | 8       | 12 at 210       | 1, 4        | 1    | 16   | 3,200   |
 *
 * BILL-1  5 × 240 + 12 × 210 = 3,720 from Bilal Mills. 1,720 from the bank, and 500 more by DEP-2: 1,500 are owed.
 * INV-1   6 × 25 + 250 = 400, less 10 % is 360, with 18 % tax (64.80) 424.80. Cash.
 * INV-2   2 × 300 + 4 × 250 = 1,600 to Nadia. 500 in cash: 1,100 are due.
 * SR-1    250 off what Nadia owes: 850. With DEP-1, 350 in cash: 500.
 * EXP-1   150 of rent in cash.
 *
 * Cash    424.80 + 500 + 350 - 150 = 1,124.80
 * Bank    20,000 - 1,720 - 500 = 17,780
 * Profit  Sold for 360 + 1,600 - 250 = 1,710. Cost 2.5 × 240 + 4 × 200 = 1,400, and the rent 150: 160.
 * Equity  1,124.80 + 17,780 + 500 + 6,200 - 1,500 = 24,104.80
 */

const EGGS = '8961000000017';
const TEA = '8961000000024';

/** What the pages show in the end, by the way that leads to each. */
const SCREENS: Record<string, string[]> = {
  Home: [
    'Total Receivable | Rs 500',
    'Total Payable | Rs 1,500',
    'Total Sale | Rs 2,024.8 | This Month',
    'Sales | All Time | Rs 2,025',
    'Purchases | All Time | Rs 3,720',
    'Cash In Hand | As of Now | Rs 1,125',
    'Total Bank Balance | As of Now | Rs 17,780',
    'Stock Value | As of Now | Rs 6,200',
    'Expenses | All Time | Rs 150',
    'Total Receivable | As of Now | Rs 500',
    'Total Payable | As of Now | Rs 1,500',
  ],
  'Parties > Party Details > Nadia': [
    'Bilal Mills | -Rs 1,500',
    'Nadia | Rs 500',
    'today | Sale Invoice | INV-2 | Rs 1,600 | Rs 1,100',
    'today | Sale Return | SR-1 | Rs 250 | Rs 850',
    'today | Payment In | DEP-1 | Rs 350 | Rs 500',
  ],
  'Parties > Party Details > Bilal Mills': [
    'Bilal Mills | -Rs 1,500',
    'Nadia | Rs 500',
    'today | Purchase Bill | BILL-1 | Rs 3,720 | -Rs 2,000',
    'today | Payment Out | DEP-2 | Rs 500 | -Rs 1,500',
  ],
  'Items > Eggs': [
    'Eggs | Rs 300',
    'Green Tea | Rs 250',
    'Stock: 12.5',
    'today | Sale Invoice | Rs 159.3',
    'today | Sale Invoice | Nadia | Rs 600',
    'today | Purchase Bill | Bilal Mills | Rs 1,200',
  ],
  'Items > Green Tea': [
    'Eggs | Rs 300',
    'Green Tea | Rs 250',
    'Stock: 16',
    'today | Sale Invoice | Rs 265.5',
    'today | Sale Invoice | Nadia | Rs 1,000',
    'today | Sale Return | Nadia | Rs 250',
    'today | Purchase Bill | Bilal Mills | Rs 2,520',
  ],
  'Sale > Sale Invoices': [
    'Total Sale Invoices | Rs 2,024.8 | Received: Rs 1,524.8 | Balance: Rs 500',
    'today | INV-2 | Nadia | Cash | Rs 1,600 | Rs 500',
    'today | INV-1 | Cash | Rs 424.8 | Rs 0',
  ],
  'Sale > Sale Return/ Credit Note': [
    'Total Sale Return / Credit Note | Rs 250 | Refund: Rs 0 | Balance: Rs 0',
    'today | SR-1 | Nadia | Rs 250 | Rs 0',
  ],
  'Sale > Payment-In': ['Total Payment-In Amount | Rs 350', 'today | DEP-1 | Nadia | Cash | Rs 350 | Rs 0'],
  'Purchase & Expense > Purchase Bills': [
    'Total Purchase Bills | Rs 3,720 | Paid: Rs 2,220 | Balance: Rs 1,500',
    'today | BILL-1 | Bilal Mills | Rs 3,720 | Rs 1,500',
  ],
  'Purchase & Expense > Payment-Out': [
    'Total Payment-Out Amount | Rs 500',
    'today | DEP-2 | Bilal Mills | Bank Transfer | Rs 500 | Rs 0',
  ],
  'Purchase & Expense > Expenses': ['Rent | Rs 150', 'today | EXP-1 | Shop | Cash | Rs 150'],
  'Cash & Bank > Cash In Hand': [
    'Cash In Hand | Rs 1,124.8',
    'today | Expense | -Rs 150',
    'today | Payment In | +Rs 350',
    'today | Sale Invoice | +Rs 500',
    'today | Sale Invoice | +Rs 424.8',
  ],
  'Cash & Bank > Bank Accounts': [
    'Habib Bank | Rs 17,780',
    'Balance | Rs 17,780',
    'Account No',
    'Opening | Rs 20,000',
    'today | Payment Out | DEP-2 | -Rs 500',
    'today | Purchase Bill | BILL-1 | -Rs 1,720',
  ],
  'Reports > Sale Report': [
    'Total Sales | Rs 2,024.8',
    'Amount Received | Rs 1,524.8',
    'Outstanding | Rs 500',
    'today | INV-1 | Rs 424.8 | Rs 0',
    'today | INV-2 | Nadia | Rs 1,600 | Rs 500',
  ],
  'Reports > Purchase Report': [
    'Total Purchases | Rs 3,720',
    'Amount Paid | Rs 2,220',
    'Outstanding | Rs 1,500',
    'today | BILL-1 | Bilal Mills | Rs 3,720 | Rs 1,500',
  ],
  'Reports > Daybook': [
    'Cash In | Rs 1,274.8',
    'Cash Out | Rs 2,220',
    'Net | -Rs 945.2',
    'today | Sale Invoice | Rs 424.8 | Rs 0',
    'today | Sale Invoice | Nadia | Rs 500 | Rs 0',
    'today | Purchase Bill | Bilal Mills | Rs 0 | Rs 1,720',
    'today | Payment In | Nadia | Rs 350 | Rs 0',
    'today | Payment Out | Bilal Mills | Rs 0 | Rs 500',
  ],
  'Reports > All Transactions': [
    'Transactions | 6',
    'Total Amount | Rs 6,844.8',
    'today | Sale Invoice | INV-1 | Rs 424.8',
    'today | Sale Invoice | INV-2 | Nadia | Rs 1,600',
    'today | Sale Return | SR-1 | Nadia | Rs 250',
    'today | Purchase Bill | BILL-1 | Bilal Mills | Rs 3,720',
    'today | Payment In | DEP-1 | Nadia | Rs 350',
    'today | Payment Out | DEP-2 | Bilal Mills | Rs 500',
  ],
  'Reports > Profit & Loss': [
    'Total Income | Rs 1,710',
    'Total Expense | Rs 1,550',
    'Gross Profit | Rs 310',
    'Net Profit | Rs 160',
    'Sales (net of returns) | Income | Rs 1,710',
    'Cost of Goods Sold | Expense | Rs 1,400',
    'Rent | Expense | Rs 150',
  ],
  'Reports > Balance Sheet': [
    'Total Assets | Rs 25,604.8',
    'Liabilities | Rs 1,500',
    'Equity | Rs 24,104.8',
    'Cash in Hand | Asset | Rs 1,124.8',
    'Bank Balance | Asset | Rs 17,780',
    'Accounts Receivable | Asset | Rs 500',
    'Closing Stock | Asset | Rs 6,200',
    'Accounts Payable | Liability | Rs 1,500',
    'Owner Equity | Equity | Rs 24,104.8',
  ],
  'Reports > Party Statement': [
    'Total Debit | Rs 1,100',
    'Total Credit | Rs 600',
    'Closing Balance | Rs 500',
    '— | Opening | Rs 0 | Rs 0 | Rs 0',
    'today | Sale Invoice | Rs 1,100 | Rs 0 | Rs 1,100',
    'today | Sale Return | Rs 0 | Rs 250 | Rs 850',
    'today | Payment In | Rs 0 | Rs 350 | Rs 500',
  ],
  'Reports > Party wise Outstanding': [
    'Total Receivable | Rs 500',
    'Total Payable | Rs 1,500',
    'Parties | 2',
    'Bilal Mills | +923007654321 | Rs 0 | Rs 1,500',
    'Nadia | +924235761234 | Rs 500 | Rs 0',
  ],
  'Reports > Party Report by Item': [
    'Total Qty | 7.5',
    'Total Amount | Rs 2,000',
    'Eggs | 0.5 | Rs 150',
    'Green Tea | 1 | Rs 250',
    'Nadia | Eggs | 2 | Rs 600',
    'Nadia | Green Tea | 4 | Rs 1,000',
  ],
  'Reports > Stock Summary': [
    'Total Items | 2',
    'Stock Qty | 28.5',
    'Stock Value | Rs 6,200',
    'Eggs | 12.5 | Rs 3,000',
    'Green Tea | 16 | Rs 3,200',
  ],
  'Reports > Item wise Profit': [
    'Total Sale | Rs 1,710',
    'Total Cost | Rs 1,400',
    'Total Profit | Rs 310',
    'Eggs | Rs 735 | Rs 600 | Rs 135',
    'Green Tea | Rs 975 | Rs 800 | Rs 175',
  ],
  'Reports > GST Report': [
    'Taxable Value | Rs 1,710',
    'Total GST | Rs 64.8',
    'Invoice Total | Rs 1,774.8',
    'INV-1 | Rs 360 | Rs 64.8 | Rs 424.8',
    'INV-2 | Nadia | Rs 1,600 | Rs 0 | Rs 1,600',
    'SR-1 | Nadia | -Rs 250 | Rs 0 | -Rs 250',
  ],
  'Reports > Tax Rate Report': [
    'Taxable Value | Rs 1,710',
    'Total Tax | Rs 64.8',
    '0% | Rs 1,350 | Rs 0',
    '18% | Rs 360 | Rs 64.8',
  ],
  'Reports > Expense Report': ['Total Expenses | Rs 150', 'Entries | 1', 'Rent | 1 | Rs 150'],
};

let folder: string;
let service: Service;
let printer: NetworkPrinter;
let program: Program;
let office: Page;
let second: Program | undefined;
let hasFailed = false;

/** A time zone where it is noon now, so that the shop's day doesn't end during the test. */
function noonZone(): string {
  const ahead = 12 - new Date().getUTCHours();
  return `Etc/GMT${ahead > 0 ? '-' : '+'}${Math.abs(ahead)}`;
}

/** Starts the program as on a new computer. The user's home is the test's folder. */
const startComputer = () => startProgram({ env: { API_BASE_URL: service.cloud.origin, HOME: folder } });

async function openPage(of: Program, path?: string): Promise<Page> {
  const page = await of.openPage(path);
  await page.setViewportSize({ width: 1366, height: 768 });
  return page;
}

beforeAll(async () => {
  process.env.TZ = noonZone();
  [folder, service, printer] = await Promise.all([
    mkdtemp(join(tmpdir(), 'tavo-month-')),
    startService(),
    startNetworkPrinter(),
  ]);
  program = await startComputer();
  office = await openPage(program);
});
afterAll(async () => {
  printer?.close();
  await Promise.all([program?.remove(), second?.remove()]);
  await service?.cloud.close();
  await rm(folder, { recursive: true });
});

type Scope = Page | Locator;
const button = (name: string, within: Scope = office) => within.getByRole('button', { name, exact: true });
const box = (name: string, within: Scope = office) => within.getByRole('textbox', { name, exact: true });
const dialog = (page = office) => page.getByRole('dialog').last();
const told = (text: string | RegExp, page = office) => page.getByText(text).last().waitFor();

const lastReceipt = () =>
  printed(printer.jobs.at(-1) ?? Buffer.of())
    .paper.join('\n')
    .replaceAll('*', '');

async function fill(fields: Record<string, string>, within: Scope = dialog()): Promise<void> {
  for (const [name, text] of Object.entries(fields)) await box(name, within).fill(text);
}

const choose = (field: string, part: string) => chooseIn(dialog(), field, RegExp(part));

/** Presses a button of the dialog in front, and waits until that is gone. */
async function finish(name: string, page = office): Promise<void> {
  const closing = await dialog(page).elementHandle();
  await button(name, dialog(page)).click();
  await closing?.waitForElementState('hidden');
}

/** `answer` is given to each question about what the list could mean in two ways. */
async function importList(tab: string, lines: string[], answer?: string): Promise<void> {
  const path = join(folder, `${tab}.csv`);
  writeFileSync(path, lines.join('\n'));
  await office.getByRole('tab', { name: tab, exact: true }).click();
  await office.getByText('or browse from your computer').click();
  await office.getByRole('dialog', { name: 'Open a file' }).getByText(`${tab}.csv`).dblclick();
  const answers = office.getByRole('radio', { name: answer, exact: true });
  if (answer) await answers.first().check();
  for (const one of answer ? await answers.all() : []) await one.check();
  await button(`Import ${lines.length - 1} rows`).click();
  await told(`${lines.length - 1} created · 0 updated`);
}

async function addDocument(section: string, list: string): Promise<void> {
  await openListPage(office, section, list);
  await office.locator('[data-tour="doc-add"]').click();
  await office.locator('[data-tour="txn-save"]').waitFor();
}

/** Scans an item, and changes its line. */
async function addLine(page: Page, code: string, fields: Record<string, string>, unit?: string): Promise<void> {
  const lines = await cartOf(page);
  await page.getByLabel(SEARCH_BOX).focus();
  await scan(page, code);
  await expect.poll(() => cartOf(page)).toHaveLength(lines.length + 1);
  const row = page.locator('tbody tr').nth(lines.length);
  if (unit) {
    await row.getByRole('combobox', { name: 'Unit' }).click();
    await page.getByRole('option', { name: unit }).click();
  }
  for (const [name, text] of Object.entries(fields)) await row.getByLabel(name).fill(text);
  // Enter leads on to the next scan.
  if (fields.Qty) await row.getByLabel('Qty').press('Enter');
}

async function openAsOwner(to: Program): Promise<Page> {
  const page = await openPage(to);
  await signIn(page, OWNER.email, OWNER.password);
  return page;
}

/** The figures, lists and rows of a page, from top to bottom. */
async function figuresOn(page: Page): Promise<string[]> {
  const texts = await page
    .locator(
      [
        '[data-tour="home-kpis"] [role=group]',
        '[data-tour="home-chart"] > :first-child',
        '[data-tour="home-widgets"] li',
        '[data-tour="summary"]',
        '[data-tour="list-items"] button',
        'main :text-matches("^Stock: ")',
        '[data-tour="data-grid"] [data-index]',
      ].join(),
    )
    .allInnerTexts();
  return texts.map((text) =>
    text
      .trim()
      .replace(/\s*[\n\t]\s*/g, ' | ')
      .replaceAll(todayStr(), 'today')
      // Each till has letters of its own in its numbers.
      .replace(/\b([A-Z]+-)[A-Z]{2}(?=\d)/g, '$1'),
  );
}

/** Looks at every screen that says something of the month. A second till has the entries of a day in an order of its own. */
async function expectMonth(page: Page, isSecondTill = false): Promise<void> {
  const ordered = (figures: string[]) => (isSecondTill ? figures.toSorted() : figures);
  for (const [path, figures] of Object.entries(SCREENS)) {
    const [section = '', ...steps] = path.split(' > ');
    await button(section, page.locator('[data-tour="nav"]')).click();
    for (const name of steps)
      await page
        .getByRole('menuitem', { name, exact: true })
        .or(button(name, page.locator('[data-tour="reports-list"]')))
        .or(page.locator('[data-tour="list-items"] button').filter({ hasText: name }))
        .click();
    await expect.poll(async () => ordered(await figuresOn(page)), { message: path }).toEqual(ordered(figures));
  }
}

describe('the first month of a shop', { retry: 0, timeout: 300_000 }, () => {
  beforeEach(({ skip }) => {
    skip(hasFailed, 'The month ended before.');
    onTestFailed(() => void (hasFailed = true));
  });

  it('opens the shop', async () => {
    await registerShop(service, office);
    await box('Address').fill('Shop 7, Anarkali');
    await button('Save Profile').click();
    await told('Business profile saved');

    await button('Settings').click();
    await office.getByRole('tab', { name: 'Hardware' }).click();
    await fill({ Name: 'Counter', 'Host:Port': printer.address }, office);
    await button('Add printer').click();
    await told(`Counter · ${printer.address}`);

    await openListPage(office, 'Cash & Bank', 'Bank Accounts');
    await addButton(office, 'Add Bank Account').click();
    await fill({ 'Account Display Name': 'Habib Bank', 'Opening Balance': '20000' });
    await finish('Save Details');
  });

  it('imports the items', async () => {
    await openListPage(office, 'Utilities', 'Import Data');
    await importList('Units', ['Full Name,Short Name', 'Dozen,Dz', 'Piece,Pc', 'Packet,Pkt']);
    await importList('Categories', ['Category Name', 'Grocery', 'Drinks']);
    const products = [
      'Item Name,Category,Unit,Purchase Price,Sale Price,Stock,Barcode',
      `Eggs,Grocery,Dozen,240,300,10,${EGGS}`,
      `Green Tea,Drinks,Packet,200,250,8,${TEA}`,
    ];
    await importList('Products', products, 'Dozen');
    await button('Items').click();
    await office.getByRole('button', { name: /^Eggs/ }).click();
    await button('Edit').click();
    await office.getByRole('button', { name: /^Unit.*Dz$/ }).click();
    await choose('Secondary Unit', 'Piece');
    await fill({ 'Piece in one Dozen': '12' });
    await finish('Save');
    await finish('Save');
  });

  it('buys stock', async () => {
    await openListPage(office, 'Parties', 'Party Details');
    await addButton(office, 'Add Party').click();
    await fill({ 'Party Name': 'Bilal Mills', 'Phone Number': '3007654321' });
    await finish('Save');

    await addDocument('Purchase & Expense', 'Purchase Bills');
    await addLine(office, EGGS, { Qty: '5' });
    await addLine(office, TEA, { Qty: '12', 'Price/Unit': '210' });
    await choose('Party', 'Bilal Mills');
    await choose('Payment Method', 'Bank');
    await choose('Bank Selection', 'Habib Bank');
    await dialog().getByLabel('Paid').fill('1720');
    await finish('Save');
  });

  it('sells for cash with a discount and tax, and on credit', async () => {
    const till = await openPage(program, '/?view=tavo');
    await button('Save', till).waitFor();
    await till.getByText('Starting up…').waitFor({ state: 'detached' });
    await addLine(till, EGGS, { Qty: '6' }, 'Pc');
    await addLine(till, TEA, {});
    await till.getByLabel('Discount %').fill('10');
    await till.getByRole('combobox', { name: 'Tax' }).click();
    await till.getByRole('option', { name: 'GST @ 18%' }).click();
    await button('Save', till).click();
    await told(/Sale Invoice INV-[A-Z]{2}1 · Counter/, till);
    expect(lastReceipt()).toMatch(/Total +400\.00\s.*-40\.00\s.*Tax +64\.80\s.*Total +424\.80\s.*Received +424\.80\s/s);

    await addLine(till, EGGS, { Qty: '2' });
    await addLine(till, TEA, { Qty: '4' });
    await till.getByPlaceholder('Search party by name / phone').fill('Nadia');
    await till.getByRole('option', { name: '+ Add New Party' }).click();
    await fill({ 'Party Name': 'Nadia', 'Phone Number': '042 35761234' }, dialog(till));
    await finish('Save', till);
    await till.getByLabel('Received').fill('500');
    await button('Save', till).click();
    await dialog(till).getByText('Rs 1,100 stay unpaid, on the account of Nadia').waitFor();
    await finish('Save', till);
    await told(/Sale Invoice INV-[A-Z]{2}2 · Counter/, till);
    expect(lastReceipt()).toMatch(/Total +1,600\.00\s.*Received +500\.00\s.*Balance +1,100\.00\s/s);
    await till.close();
  });

  it('takes a return, takes and makes payments, and pays the rent', async () => {
    await office.bringToFront();
    await addDocument('Sale', 'Sale Return/ Credit Note');
    await addLine(office, TEA, {});
    await choose('Party', 'Nadia');
    await choose('Payment Method', 'Credit');
    await finish('Save');

    await addDocument('Sale', 'Payment-In');
    await choose('Party', 'Nadia');
    await fill({ Amount: '350' });
    await finish('Save');

    await addDocument('Purchase & Expense', 'Payment-Out');
    await choose('Party', 'Bilal Mills');
    await choose('Payment Method', 'Bank');
    await choose('Bank Selection', 'Habib Bank');
    await fill({ Amount: '500' });
    await finish('Save');

    await openListPage(office, 'Purchase & Expense', 'Expenses');
    await addButton(office, 'Add Category').click();
    await fill({ 'Category Name': 'Rent' });
    await finish('Save');
    await addButton(office, 'Add Expense').click();
    await fill({ 'Expense Item': 'Shop', Amount: '150' });
    await finish('Save');
  });

  it('shows the month alike on every screen', () => expectMonth(office));

  it('moves to a new computer by its backup', async () => {
    await openListPage(office, 'Sync, Share & Backup', 'Backup To Computer');
    // The program made a backup when it first started.
    await expect.poll(() => rowsInGrid(office)).toHaveLength(1);
    await button('Backup Now').click();
    await expect.poll(() => rowsInGrid(office)).toHaveLength(2);
    const newest = await office
      .getByText(/\.tavobackup$/)
      .first()
      .innerText();
    copyFileSync(newest.trim(), join(folder, 'month.tavobackup'));
    await program.remove();

    program = await startComputer();
    office = await openAsOwner(program);
    await openListPage(office, 'Sync, Share & Backup', 'Restore Backup');
    await office.getByText('Drop a backup file here').click();
    await dialog().getByText('month.tavobackup').dblclick();
    await told('Ready to restore');
    await button('Restore').first().click();
    const startedAgain = office.waitForEvent('load');
    await button('Restore', dialog()).click();
    await startedAgain;
    await goOn(office, office.getByRole('dialog', { name: 'Your backup is restored' }));
    await finish('OK');
    await passWelcome(office);
    await expectMonth(office);
  });

  it('reaches a second till', async () => {
    await syncNow(office);
    second = await startComputer();
    const other = await openAsOwner(second);
    await syncNow(other);
    await expectMonth(other, true);
  });
});
