/*
 * Follows the office's home page from the first steps of a new shop to the dashboard and on to the
 * last step. Changes come from two sides: through the page itself, and through shop.write or a
 * till, which the open page has to take in without a reload. Where a test needs a certain starting
 * point, it writes settings or localStorage first and then reloads. What one test adds, such as
 * parties, items and sales, counts in the figures of the later ones.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { formatDMY } from '#shared/rules/dates';
import { addButton } from './listPages';
import { startShop, type Shop } from './shop';
import { cartOf, scan } from './till';

// All tests of this file use one shop, in this order.
let shop: Shop;
let office: Page;

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await office.setViewportSize({ width: 1366, height: 768 });
});
afterAll(() => shop?.program.remove());
beforeEach(() => office.bringToFront());

const button = (name: string, within: Page | Locator = office): Locator =>
  within.getByRole('button', { name, exact: true });
const part = (name: string): Locator => office.locator(`[data-tour="home-${name}"]`);
/**
 * Joins the lines of each list item with bars, so that a whole widget compares as one string, such
 * as "Sales | All Time | Rs 0".
 */
const widgets = (): Promise<string[]> =>
  part('widgets')
    .getByRole('listitem')
    .evaluateAll((rows) => rows.map((row) => (row as HTMLElement).innerText.replace(/\s*\n\s*/g, ' | ')));
const goHome = (): Promise<void> => button('Home', office.locator('[data-tour="nav"]')).click();
const steps = (): Promise<string[]> =>
  office
    .locator('ol li')
    .evaluateAll((rows) => rows.map((row) => (row as HTMLElement).innerText.split('\n').join(' ')));

const TITLES = [
  'Add Your Business Details',
  'Add Items / Products',
  'Add Parties / Customers',
  'Set Up Cash & Bank Accounts',
  'Complete Your Settings',
  'Explore Reports',
];

it('leads a new shop through its first steps, whatever their order, and replays the tour of each', async () => {
  await office.evaluate(async () => {
    localStorage.setItem('onboardingDashboard', '0');
    // Leaves traces of an items tour that was already finished, in localStorage here and in the
    // settings below, for the end of the test to see them cleared.
    localStorage.setItem('onboardingTourProgress', '{"items":{"steps":{"0":1},"done":true}}');
    await api!.settings.set({ tour: { auto: false, seen: { items: true, reports: true } } });
  });
  await office.reload();
  await office.getByText('0 of 6 steps completed').waitFor();
  // With nothing done yet, the first step is in progress and the other five are pending.
  expect(await steps()).toEqual(
    TITLES.map((title, place) =>
      expect.stringMatching(`^${place + 1} ${title} ${place === 0 ? 'In Progress' : 'Pending'} `),
    ),
  );

  // Finishes the third step before the first two. One of six is 16.7 percent, shown as 17%.
  await shop.write({ kind: 'createParty', form: { name: 'Bilal' } });
  await office.getByText('1 of 6 steps completed').waitFor();
  expect((await steps())[2]).toMatch(/^Add Parties \/ Customers Completed /);
  await office.getByText('17%').waitFor();

  await office.getByRole('button', { name: /^2 Add Items/ }).click();
  await office.getByRole('heading', { name: 'Items', exact: true }).waitFor();
  const tour = () =>
    office.evaluate(async () => [(await api!.settings.get()).tour, localStorage.getItem('onboardingTourProgress')]);
  // Opening the step makes its tour new again: the mark for items and the stored progress are
  // gone, while the mark for reports stays.
  await expect.poll(tour).toEqual([{ auto: true, seen: { reports: true } }, '{}']);
});

it('comes back from a page only when its step was finished there, and leaves an open report to its reader', async () => {
  const nav = (name: string) => button(name, office.locator('[data-tour="nav"]')).click();
  // The test before has left automatic tours switched on.
  await office.evaluate(() => api!.settings.set({ tour: { auto: false } }));
  await office.reload();
  await nav('Items');
  // Finishing the step on the Items page leads back to the home page, where the count is shown.
  await shop.addItems(['Tea']);
  await office.getByText('2 of 6 steps completed').waitFor();

  // The step is finished by now, so opening Items again must not lead home. The second wait below
  // checks this.
  await nav('Items');
  await nav('Reports');
  for (const report of ['Purchase Report', 'Daybook', 'Profit & Loss'])
    await office.getByRole('main').getByText(report, { exact: true }).first().click();
  await office.getByText('Explore Reports is done').first().waitFor();
  // Waits long enough for the page to change, if it wrongly did.
  await office.waitForTimeout(1500);
  // Opening three reports finishes the step, but the last one has to stay open for whoever reads
  // it.
  await office.getByRole('heading', { name: 'Profit & Loss' }).waitFor();
  await nav('Items');
  await office.waitForTimeout(1500);
  await office.getByRole('main').getByText('Tea').first().waitFor();
  await goHome();
});

it('makes room for the dashboard when the steps are skipped', async () => {
  await office.evaluate(() => api!.settings.set({ tour: { auto: false } }));
  await office.reload();
  await button('Skip for now').click();
  await part('kpis').getByText('Total Receivable').waitFor();
  expect(await part('chart').innerText()).toMatch(/^Total Sale\s+Rs 0\s+This Month\s+Rs 0\s/);
  expect(await widgets()).toEqual([
    'Sales | All Time | Rs 0',
    'Purchases | All Time | Rs 0',
    'Cash In Hand | As of Now | Rs 0',
    'Total Bank Balance | As of Now | Rs 0',
    'Stock Value | As of Now | Rs 0',
    'Expenses | All Time | Rs 0',
    'Total Receivable | As of Now | Rs 0',
    'Total Payable | As of Now | Rs 0',
  ]);
});

it('keeps the last button of a page and of a dialog in sight when the page is zoomed in', async () => {
  // Three steps of zoom make the content larger while the window keeps its 768 pixels of height,
  // against which both buttons are measured.
  for (let step = 1; step <= 3; step++) {
    await office.keyboard.press('F10');
    await button('View', office.getByRole('toolbar', { name: 'Application menu' })).click();
    await office.getByRole('menuitem', { name: 'Zoom In' }).click();
  }
  const bottomOf = async (control: Locator) => control.evaluate((element) => element.getBoundingClientRect().bottom);
  expect(await bottomOf(button('Add Widget of Your Choice'))).toBeLessThan(768);
  await button('Quick add').click();
  await office.getByRole('menuitem', { name: 'Party Details' }).click();
  await addButton(office, 'Add Party').click();
  await office.getByRole('dialog').waitFor();
  expect(await bottomOf(button('Save', office.getByRole('dialog')))).toBeLessThan(768);
  await office.keyboard.press('Escape');
  // The later tests use the same page, so the zoom has to be undone.
  await office.keyboard.press('Control+0');
  await goHome();
});

it('takes in a sale of the till, and keeps the range and the figures that were chosen', async () => {
  await shop.addItems(['Soap']);
  // Dated yesterday and left unpaid: the sale raises the receivable to 200 but stays out of the
  // figures for today.
  const yesterday = formatDMY(new Date(Date.now() - 24 * 60 * 60 * 1000));
  await shop.write({
    kind: 'postLedgerTxn',
    draft: {
      docKey: 'sale-invoices',
      ...{ type: 'Sale', ref: 'INV-1', date: yesterday, partyId: 1, items: [], total: 200, balance: 200 },
      paymentMethod: 'credit',
    },
  });
  await part('kpis').getByText('Rs 200').waitFor();

  await button('Add Widget of Your Choice').click();
  const choice = (label: string): Locator =>
    office.getByRole('dialog').getByRole('listitem').filter({ hasText: label });
  // Five of the eight widgets go and one is added, so Sales, Cash In Hand, Total Receivable and
  // Net Profit remain, in this order.
  for (const label of ['Purchases', 'Total Bank Balance', 'Stock Value', 'Expenses', 'Total Payable'])
    await button('Remove', choice(label)).click();
  await button('Add', choice('Net Profit')).click();
  await button('Done').click();
  await part('chart').getByRole('combobox').click();
  await office.getByRole('option', { name: 'Today' }).click();
  await office.getByRole('img', { name: 'Total sale trend, Today' }).waitFor();

  // The till sells one Soap for 250 in cash. Sales become 200 + 250 = 450 and cash 250, while the
  // receivable stays at 200.
  const till = await shop.openTill();
  await scan(till, 'Soap');
  await button('Save', till).click();
  await expect
    .poll(widgets)
    .toEqual([
      'Sales | All Time | Rs 450',
      'Cash In Hand | As of Now | Rs 250',
      'Total Receivable | As of Now | Rs 200',
      'Net Profit | All Time | Rs 450',
    ]);
  await till.close();
  // Today is still the chosen range after the sale came in. 250 against yesterday's 200 is a rise
  // of 50, or 25%.
  expect(await part('chart').innerText()).toMatch(/^Total Sale\s+Rs 250\s+25%\s+Today\s+Rs 250\s+Rs 125\s+Rs 0\s/);
});

it('opens one of the reports that are read most', async () => {
  await button('Party Statement', part('reports')).click();
  await office.getByRole('heading', { name: 'Reports', exact: true }).waitFor();
  await office.getByText('Ledger for a single party').waitFor();
  await goHome();
  // The choices last only while the home page is open: after the visit to the reports, the month
  // and all eight widgets are back.
  await office.getByRole('img', { name: 'Total sale trend, This Month' }).waitFor();
  expect(await widgets()).toHaveLength(8);
});

it('congratulates on the last step, and leaves the sale on the screen', async () => {
  await office.evaluate(async () => {
    // Together with the items and the party from earlier tests, this finishes every step but the
    // bank account.
    await api!.settings.set({
      vals: { companyAddress: 'Mall Road', companyPhone: '+923001234567' },
      onboarding: { settingsSeen: ['taxes', 'print', 'general'], reportsSeen: ['sale', 'pnl', 'daybook'] },
    });
    localStorage.setItem('onboardingDashboard', '0');
  });
  await office.reload();
  await office.getByText('5 of 6 steps completed').waitFor();
  await button('New Sale').click();
  await button('Save').waitFor();
  await scan(office, 'Soap');
  await expect.poll(() => cartOf(office)).toEqual(['1 Soap 250']);
  // The last step is finished from outside, while a sale is open on the page.
  await shop.write({ kind: 'createBankAccount', name: 'Habib', accountNo: '', opening: 0 });
  await office.getByText('Congratulations!', { exact: true }).waitFor();
  // Waits long enough for the page to change, if it wrongly did.
  await office.waitForTimeout(1000);
  // Leaving the sale, even for a moment, could have emptied the cart.
  expect(await cartOf(office)).toEqual(['1 Soap 250']);
});
