/*
 * Checks the small forms that add or change one record: what they refuse, what they hand over, and
 * that they stay open until the record is stored. Most cases run on a gallery page, which writes
 * the accepted record as JSON into its output element. Each of them begins with `open`, which sets
 * the `page` and `form` that the other helpers work on. The last test goes through the till of a
 * running shop and makes its database refuse the account.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it, onTestFinished } from 'vitest';
import { servePage, type ServedPage } from './browser';
import { startShop } from './shop';

describe('the quick forms', () => {
  let gallery: ServedPage;
  let page: Page;
  let form: Locator;
  beforeAll(async () => void (gallery = await servePage('renderer/kit.html')));
  afterAll(() => gallery?.close());

  async function open(name: string): Promise<void> {
    page = await gallery.browser.newPage();
    form = page.getByRole('dialog');
    await page.goto(`${gallery.url}?page=quickAdd`);
    await page.getByRole('button', { name, exact: true }).click();
    await form.waitFor();
  }
  // Fills the enabled boxes by their place and leaves those without a text as they are, while an
  // empty text clears its box. A locked box isn't counted: in "Edit account" the second text goes
  // to the account number, not to the opening balance.
  async function save(...texts: string[]): Promise<void> {
    for (const [place, text] of texts.entries()) await form.locator('input:enabled').nth(place).fill(text);
    await form.getByRole('button', { name: 'Save' }).click();
  }
  const typed = (): Promise<string[]> =>
    form.locator('input').evaluateAll((boxes: HTMLInputElement[]) => boxes.map(({ value }) => value));
  // The form has to be gone first, since it closes only once the record is accepted.
  async function handedOver(): Promise<unknown> {
    await form.waitFor({ state: 'detached' });
    return JSON.parse(await page.locator('output').innerText());
  }

  // The texts stand in the order of the boxes. Spaces around them are dropped, and a unit with
  // only one of its names gets that one for both: "Tin " and " " give Tin twice. An amount may
  // have a comma, so "1,500.5" becomes 1500.5.
  it.each([
    { name: 'Category', wrong: [' '], problem: 'Category name is required', right: [' Tea '], record: 'Tea' },
    {
      name: 'Unit',
      wrong: ['', ' '],
      problem: 'Short code is required',
      right: ['', 'Kg '],
      record: { full: 'Kg', short: 'Kg' },
    },
    {
      name: 'Unit',
      wrong: ['', ''],
      problem: 'Short code is required',
      right: ['Tin ', ' '],
      record: { full: 'Tin', short: 'Tin' },
    },
    {
      name: 'Tax',
      wrong: ['GST', '-1'],
      problem: 'Enter a valid rate',
      right: ['Exempt', '0'],
      record: { id: expect.stringMatching(/^tax\d+$/), name: 'Exempt', rate: 0, type: 'GST' },
    },
    {
      name: 'New account',
      wrong: ['1234', '5'],
      problem: 'Account display name cannot be only numbers',
      right: [' Al-Habib 2 ', '1,500.5', 'PK36 0001-7'],
      record: { name: 'Al-Habib 2', opening: 1500.5, accountNo: 'PK36 0001-7' },
    },
    {
      name: 'Edit account',
      wrong: [''],
      problem: 'Account display name is required',
      right: ['Meezan Gold'],
      record: { id: 7, name: 'Meezan Gold', accountNo: 'PK36', opening: -250.5, balance: 900 },
    },
  ])(
    '$name: checks what is typed, and stays open until it is stored',
    async ({ name, wrong, problem, right, record }) => {
      await open(name);
      await save(...wrong);
      await form.getByText(problem).waitFor();
      // The other boxes already have their right values, so only the name that is taken stands in
      // the way.
      await save('twice', ...right.slice(1));
      await form.getByText('That one is there already.').waitFor();
      expect((await typed())[0]).toBe('twice');
      await save(...right);
      expect(await handedOver()).toEqual(record);
    },
  );

  it('open on the account as it is stored, with its opening balance locked', async () => {
    await open('Edit account');
    // Neither this draft nor any complaint about it may show when the form opens again.
    await save('12', 'other');
    await form.getByRole('button', { name: 'Cancel' }).click();
    await page.getByRole('button', { name: 'Edit account' }).click();
    await form.getByRole('heading', { name: 'Edit Bank Account' }).waitFor();
    expect(await typed()).toEqual(['Meezan', '-250.5', 'PK36']);
    expect(await form.locator('[aria-invalid=true]').count()).toBe(0);
    expect(await form.getByLabel('Opening Balance').isDisabled()).toBe(true);
  });
});

it('keeps a new bank account in its form at the till until the books take it', async () => {
  const { program, openTill, stored } = await startShop();
  const db = new Database(join(program.dataFolder, 'tavo.db'));
  // Runs after a failed test too, and closes the database before its folder is removed.
  onTestFinished(async () => {
    db.close();
    await program.remove();
  });
  const till = await openTill();
  await till.getByLabel('Payment Method').click();
  await till.getByRole('option', { name: 'Bank' }).click();
  await till.getByRole('combobox', { name: 'Bank Selection' }).press('Enter');
  await till.getByRole('option', { name: '+ Add Bank Account', selected: true }).waitFor();
  await till.keyboard.press('Enter');
  const form = till.getByRole('dialog', { name: 'Add Bank Account' });
  await form.getByLabel('Account Display Name').fill('Meezan');
  await form.getByLabel('Opening Balance').fill('500');

  // The trigger lives in the database file, so it also stops the program's own connection. Once it
  // is dropped, the same form is saved without typing anything again.
  db.exec("CREATE TRIGGER refuse BEFORE INSERT ON accounts BEGIN SELECT RAISE(ABORT, 'Not now'); END");
  await form.getByRole('button', { name: 'Save Details' }).click();
  await form.locator('.fui-MessageBar').waitFor();
  db.exec('DROP TRIGGER refuse');
  await form.getByRole('button', { name: 'Save Details' }).click();
  await form.waitFor({ state: 'detached' });
  // A single row shows that the refused try left nothing behind.
  expect(stored("SELECT a_balance FROM accounts WHERE a_title = 'Meezan'")).toEqual([[500]]);
});
