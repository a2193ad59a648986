/*
 * Drives the office window of one shop through cheques, bank accounts, cash, loans and expenses,
 * and checks what the lists, summaries and database show after each step. The tests share that
 * shop and its data: each one starts from the balances, open page and signed-in role that the ones
 * before it left, so none can be moved, skipped or run alone without changing the amounts expected
 * further down. Input goes through the dialogs by way of small helpers, while `shop.write` stands
 * for changes that come from elsewhere and `shop.stored` reads the database directly. The last two
 * tests change the role to accountant and then to cashier, so whatever needs the owner's rights
 * has to come before them.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { draftOf } from '#shared/erp/write/testShop';
import { todayStr } from '#shared/rules/dates';
import {
  addButton,
  becomeStaff,
  chooseForRow,
  chooseIn,
  entriesOf,
  openListPage,
  rowOf,
  rowsInGrid,
} from './listPages';
import { startShop, type Shop } from './shop';
import { scan } from './till';

// All tests of this file use one shop, in this order.
let shop: Shop;
let office: Page;
/**
 * The day by the clock of the test process, taken once at load. Entries whose date the page fills
 * in carry it, while those dated by the host carry `hostDay()`.
 */
const today = todayStr();
/**
 * Both the first and the last day of the year that `beforeAll` closes. A later test types it into
 * an expense to have it refused.
 */
const CLOSED_DAY = '31/12/2024';

/** A time zone where the date differs from that in UTC now. Entries must show the date of the host's zone. */
const HOST_ZONE = new Date().getUTCHours() < 11 ? 'Etc/GMT+12' : 'Etc/GMT-14';
/**
 * Etc zones have their sign reversed: GMT+12 is twelve hours behind UTC. At 09:00 UTC the host is
 * thus at 21:00 of the day before, and at 15:00 UTC, with GMT-14, at 05:00 of the day after.
 * British format gives dd/mm/yyyy, as the lists show it.
 */
const hostDay = (): string => new Date().toLocaleDateString('en-GB', { timeZone: HOST_ZONE });

beforeAll(async () => {
  shop = await startShop({ env: { TZ: HOST_ZONE } });
  office = shop.office;
  // Two parties share a name and differ by phone, so the choice in the cheque dialog has to carry
  // the number to tell them apart.
  for (const phone of ['', '+923001112223'])
    await shop.write({ kind: 'createParty', form: { name: 'Bilal Traders', phone } });
  // Posted before the year is closed, as its date lies in that year. With a total of 0 it moves
  // none of the balances checked below.
  const old = { ref: 'INV-1', date: CLOSED_DAY, partyId: null, items: [], total: 0 };
  await shop.write({ kind: 'postLedgerTxn', draft: draftOf('sale-invoices', old) });
  await shop.write({ kind: 'closeFiscalYear', periodStart: CLOSED_DAY, periodEnd: CLOSED_DAY });
  await office.bringToFront();
});
// If the shop failed to start, `shop` is still undefined here, and the optional call keeps that
// first error from being joined by a second one.
afterAll(() => shop?.program.remove());

const dialog = (): Locator => office.getByRole('dialog');
/**
 * The exact name matters: "Delete" would otherwise also match "Delete Category" and "Delete
 * selected", and a click on several matches fails.
 */
const button = (name: string, within: Page | Locator = office): Locator =>
  within.getByRole('button', { name, exact: true });
/**
 * Looks in the open dialog only, and matches part of the label, so the text passed must fit a
 * single box of that dialog.
 */
const box = (name: string): Locator => dialog().getByRole('textbox', { name });
const expectRows = (rows: string[]) => expect.poll(() => rowsInGrid(office)).toEqual(rows);
/**
 * Joins the texts of all matching elements and evens out white space before comparing the whole.
 * An expected "Rent Rs 0 Tea Rs 530" therefore also proves that there are two entries, in this
 * order, and no third.
 */
const expectText = (shown: Locator, text: string) =>
  expect.poll(async () => (await shown.allInnerTexts()).join(' ').replace(/\s+/g, ' ')).toBe(text);
const expectListed = (text: string) => expectText(office.locator('[data-tour="list-items"] button'), text);
const expectSummary = (text: string) => expectText(office.locator('[data-tour="summary"]'), text);
/**
 * Expenses is the one page used here that sits in another menu group; every other name is looked
 * up under Cash & Bank.
 */
const open = (page: string) => openListPage(office, page === 'Expenses' ? 'Purchase & Expense' : 'Cash & Bank', page);

const choose = (field: string, option: string) => chooseIn(dialog(), field, option);

/** Presses a dialog's buttons, one after the other, and waits until it is gone. */
async function finish(...buttons: string[]): Promise<void> {
  // One click after the other, since a button such as "Done" may appear only once the one before
  // it has done its work. Each click waits for its button.
  for (const name of buttons) await button(name, dialog()).click();
  await dialog().waitFor({ state: 'detached' });
}

/**
 * Expects the dialog to stay open with the reason in it. The caller must then correct the input or
 * cancel, or the dialog stands in the way of the next step.
 */
async function refused(press: string, reason: string | RegExp): Promise<void> {
  await button(press, dialog()).click();
  await dialog().getByText(reason).waitFor();
}

async function addCategory(name: string): Promise<void> {
  await addButton(office, 'Add Category').click();
  await box('Category Name').fill(name);
  await finish('Save');
}

/**
 * `choices` maps a field's label to the option to take, in the order given. Without a Category the
 * expense goes to the one open in the list, as the totals further down show.
 */
async function addExpense(item: string, amount: string, choices: Record<string, string>): Promise<void> {
  await addButton(office, 'Add Expense').click();
  await box('Expense Item').fill(item);
  await box('Amount').fill(amount);
  for (const [field, option] of Object.entries(choices)) await choose(field, option);
  await finish('Save');
}

it('lets no money go to a bank while there is none', async () => {
  await open('Cheques');
  // The second click of a double click lands beside the dialog that the first one opened, and must not close it.
  await addButton(office, 'Add Cheque').dblclick();
  // Waits until the focus is inside the modal, which shows that the dialog survived the second
  // click.
  await office.locator('[aria-modal=true] :focus').waitFor();
  await box('Amount').fill('5000');
  await choose('Party', 'Bilal Traders (+923001112223)');
  await finish('Add Cheque', 'Done');
  await expectSummary('Open Cheques Rs 5,000 Received: Rs 5,000 Issued: Rs 0');
  // A bounced cheque counts as closed: it leaves the open sum, so 5,000 falls to 0, and moves to
  // the other tab. Reopening brings it back for the withdrawal below.
  await chooseForRow(office, 'CHQ-1', 'Mark Bounced');
  await expectSummary('Open Cheques Rs 0 Received: Rs 0 Issued: Rs 0');
  await office.getByRole('tab', { name: 'Closed' }).click();
  await expectRows([`${today} | Bilal Traders | CHQ-1 | Received | Bounced | +Rs 5,000`]);
  await chooseForRow(office, 'CHQ-1', 'Reopen');
  await office.getByText('No cheques found').waitFor();
  await office.getByRole('tab', { name: 'Open' }).click();
  await chooseForRow(office, 'CHQ-1', 'Withdraw');
  await refused('Withdraw', /no bank account yet/);
  await finish('Cancel');
  // The refused withdrawal must leave the cheque open, since a later test clears this same one.
  await expectRows([`${today} | Bilal Traders | CHQ-1 | Received | Open | +Rs 5,000`]);

  await open('Cash In Hand');
  await button('Cash to Bank').click();
  await box('Amount').fill('10');
  await refused('Deposit', /no bank account yet/);
  await finish('Cancel');

  await open('Loan Accounts');
  await addButton(office, 'Add Loan Account').click();
  await box('Lender / Name').fill('Van');
  await box('Loan Amount').fill('1000');
  await finish('Add Loan', 'Done');
  await button('Make Payment').click();
  await box('Amount').fill('400');
  await choose('Payment Account', 'Bank');
  await refused('Make Payment', /no bank account yet/);
  await finish('Cancel');
  // The balance is still the full 1,000, so the refused payment of 400 left no trace on the loan.
  await expectListed('Van Rs 1,000');
});

it('keeps bank, cash and an expense category in step', async () => {
  await open('Bank Accounts');
  await addButton(office, 'Add Bank Account').click();
  await box('Account Display Name').fill('Habib');
  await box('Opening Balance').fill('10000');
  await finish('Save Details');
  await button('Bank to Cash Transfer').click();
  await box('Amount').fill('0');
  // The dialog stays after the refusal, so the next amount simply replaces the 0.
  await refused('Transfer', 'Enter a valid amount greater than 0');
  await box('Amount').fill('2000');
  await finish('Transfer', 'Done');

  await open('Expenses');
  // There is no category yet to put an expense in, so the button is off until one is added.
  expect(await addButton(office, 'Add Expense').isDisabled()).toBe(true);
  await addCategory('Rent');
  await addExpense('Shop', '500', { 'Paid From': 'Habib' });
  await chooseForRow(office, 'EXP-1', 'Edit');
  await box('Amount').fill('700');
  await box('Date').fill('5/3/2062');
  await refused('Save', 'This day is years ahead. Check the year.');
  // Typed without leading zeros, day first; the list below shows it as 05/03/2025.
  await box('Date').fill('5/3/2025');
  await finish('Save');
  await expectRows(['05/03/2025 | EXP-1 | Shop | Habib | Rs 700']);
  await expectListed('Rent Rs 700');
  await open('Bank Accounts');
  // 10,000 − 2,000 moved to cash − 700 = 7,300. The edit from 500 to 700 replaced the first
  // amount; had both been taken, 6,800 would be left.
  await expectListed('Habib Rs 7,300');

  await open('Cash In Hand');
  // Only the transfer is in cash. The loan of 1,000 entered earlier is not part of it.
  await expectSummary('Cash In Hand Rs 2,000');
  await expectRows([`${hostDay()} | Bank to Cash | Bank to Cash | +Rs 2,000`]);
  // The row is found by its amount, as it has no reference of its own. Deleting the transfer on
  // the cash side also gives the bank its 2,000 back: 7,300 + 2,000 = 9,300.
  await chooseForRow(office, '+Rs 2,000', 'Delete');
  await expectSummary('Cash In Hand Rs 0');
  await open('Bank Accounts');
  await expectListed('Habib Rs 9,300');
  await button('Delete').click();
  await office.getByText('Its balance is Rs 9,300. This will remove Habib and cannot be undone.').waitFor();
  await finish('Cancel');
  // The bank entry carries the host's day, although the expense itself was dated 05/03/2025.
  await expectRows([`${hostDay()} | Expense | EXP-1 | -Rs 700`]);
});

it('prints a statement that adds up, and hands its rows to the list’s print and chart', async () => {
  await button('More').click();
  await office.getByRole('menuitem', { name: 'Print Bank Details' }).click();
  // The figures must come in this order and add up: 10,000 − 700 = 9,300. It is still the account
  // opened at the end of the test before.
  await expect
    .poll(async () => (await dialog().innerText()).replace(/\s+/g, ' '))
    .toMatch(/Habib .*Opening Balance .*10,000\.00 .*Expense .*-700\.00 .*Total 9,300\.00/);
  await finish('Cancel');

  const toolbar = office.locator('[data-tour="txn-toolbar"]');
  await button('Print', toolbar).click();
  await dialog().getByText('Print — Bank Statement — Habib').waitFor();
  await office.frameLocator('iframe[title="Print preview"]').getByText('-Rs 700').first().waitFor();
  await finish('Cancel');
  await toolbar.getByRole('button', { name: 'Visualize' }).click();
  // The chart writes the sign after the currency, "Rs -700", unlike the "-Rs 700" of list and
  // print.
  await dialog().getByText('Rs -700').first().waitFor();
  await finish('Close');
});

it('clears a cheque once, however often the button is pressed', async () => {
  await open('Cheques');
  await chooseForRow(office, 'CHQ-1', 'Withdraw');
  // Both clicks happen in one script inside the page, so no other task of the page, such as an
  // answer from the host, can come between them. Two clicks sent from the test would leave such a
  // gap.
  await button('Withdraw', dialog()).evaluate((pressed: HTMLElement) => [pressed.click(), pressed.click()]);
  await finish('Done');
  await office.getByRole('tab', { name: 'Closed' }).click();
  expect(await entriesOf(button('Row actions', rowOf(office, 'CHQ-1')))).toEqual(['Delete']);
  await open('Bank Accounts');
  // 9,300 + 5,000 = 14,300. Clearing the cheque twice would show 19,300.
  await expectListed('Habib Rs 14,300');
});

it('opens on the tab of a cheque that was searched for', async () => {
  await office.getByRole('combobox', { name: 'Search anything' }).fill('CHQ-1');
  await office.getByRole('option', { name: /CHQ-1/ }).click();
  // The cheque is closed by now, so the row shows up only if the page opens on the Closed tab by
  // itself.
  await expectRows([`${today} | Bilal Traders | CHQ-1 | Received | Cleared | +Rs 5,000`]);
  await button('Close search').click();
});

it('has the keyboard in the list after a cheque was deleted, down to the last one', async () => {
  await shop.write({ kind: 'createParty', form: { name: 'Waqar' } });
  // `stored` gives rows of columns, so the single id is taken out of the flattened result. The
  // cheques and the clean-up at the end both need it.
  const partyId = Number(shop.stored(`SELECT id FROM companies WHERE name = 'Waqar'`).flat()[0]);
  for (const ref of ['W-1', 'W-2'])
    await shop.write({ kind: 'createCheque', date: today, ref, amount: 10, direction: 'in', partyId });
  await open('Cheques');
  await office.getByRole('tab', { name: 'Open' }).click();
  await chooseForRow(office, 'W-1', 'Delete');
  // After a deletion the focus must land on the row that is left, and, once the list is empty, on
  // the button that adds a cheque.
  await rowOf(office, 'W-2').and(office.locator(':focus')).waitFor();
  await chooseForRow(office, 'W-2', 'Delete');
  await button('Add Cheque').and(office.locator(':focus')).waitFor();
  await shop.write({ kind: 'deleteParty', id: partyId });
});

it('reckons a loan from its charges and payments, and takes those out of cash', async () => {
  await open('Loan Accounts');
  await addButton(office, 'Add Charges').click();
  await box('Amount').fill('100');
  // The browser draws its calendar outside the page, so the choice is made in the box behind it.
  const chooseDay = (day: string) =>
    dialog().locator('input[type=date]').fill(day.split('/').reverse().join('-'), { force: true });
  // The 15th of the current month: `today` without its first two characters is "/mm/yyyy".
  // `chooseDay` turns 15/03/2025 into 2025-03-15, the form a date input takes.
  await chooseDay(`15${today.slice(2)}`);
  await finish('Add Charges', 'Done');
  await button('Make Payment').click();
  await box('Amount').fill('400');
  await chooseDay(hostDay());
  await finish('Make Payment', 'Done');
  // 1,000 borrowed + 100 charges − 400 paid = 700.
  await expectText(office.getByRole('group', { name: 'Current Balance' }), 'Current Balance Rs 700');
  // The rows stand by order of entry, the last one first, so the charge stays between the other
  // two whether the 15th lies before or after the host's day.
  await expectRows([
    `${hostDay()} | Payment | PMT-1 | -Rs 400`,
    `15${today.slice(2)} | Interest | CHG-1 | +Rs 100`,
    `${hostDay()} | Loan Received | LN-1 | +Rs 1,000`,
  ]);
  await button('More').click();
  await office.getByRole('menuitem', { name: 'Print Loan Details' }).click();
  // The entries of one day stand in their order, so that the balance after each is right.
  await expect.poll(() => dialog().innerText()).toMatch(/Loan Received[^]*Payment[^]*-400\.00/);
  await finish('Cancel');

  await open('Cash In Hand');
  await addButton(office, 'Adjust Cash').click();
  await box('Amount').and(office.locator(':focus')).waitFor();
  await refused('Save', 'Amount is required');
  // Enter on the radio button has to move the focus to the amount, because the digits that follow
  // go to whatever has the focus.
  await office.getByRole('radio', { name: 'Add Cash' }).press('Enter');
  await office.keyboard.type('1000', { delay: 60 });
  await finish('Save');
  // Cash stood at 0, the loan payment took 400 and the adjustment added 1,000. The charge of 100
  // raised only the debt, or 500 would be left here.
  await expectSummary('Cash In Hand Rs 600');
});

it('pays a loan through the bank once its account is chosen', async () => {
  await shop.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '2', opening: 0 });
  await open('Loan Accounts');
  await button('Make Payment').click();
  await choose('Bank Account', 'Meezan');
  // Choosing a bank account alone must switch the payment account to Bank, without the test
  // touching that field.
  await dialog().getByRole('combobox', { name: 'Payment Account' }).getByText('Bank').waitFor();
  await finish('Cancel');
  const [id] = shop.stored("SELECT a_id FROM accounts WHERE a_title = 'Meezan'").flat();
  // Removed again, so the tests below find Habib as the only account.
  await shop.write({ kind: 'deleteBankAccount', id: Number(id) });
});

it('asks for the account when a bank expense of Rs 0 gets an amount', async () => {
  await open('Expenses');
  await addCategory('Tea');
  await addExpense('Kettle', '0', { Category: 'Tea', 'Paid From': 'Habib' });
  await chooseForRow(office, 'EXP-2', 'Edit');
  await box('Amount').fill('500');
  // Habib was chosen when the expense was entered, yet at Rs 0 that choice is not there any more
  // on editing. With an amount to pay, the account has to be given again.
  await refused('Save', 'Bank Account is required');
  await choose('Bank Account', 'Habib');
  await finish('Save');
  await expectRows([`${today} | EXP-2 | Kettle | Habib | Rs 500`]);
  // 14,300 − 500 = 13,800, read from the database rather than from the page.
  expect(shop.stored("SELECT a_balance FROM accounts WHERE a_title = 'Habib'")).toEqual([[13_800]]);
});

it('pays an expense whose entry was deleted again only from an account that is chosen for it', async () => {
  await open('Bank Accounts');
  // Deletes the bank's entry but not the expense, so the 500 returns to the account while EXP-2
  // stays in its list.
  await chooseForRow(office, '-Rs 500', 'Delete');
  await expectListed('Habib Rs 14,300');
  await open('Expenses');
  await office.getByRole('button', { name: /^Tea/ }).click();
  await chooseForRow(office, 'EXP-2', 'Edit');
  await finish('Save');
  // Saving without a choice is accepted, but must not pay from Habib unasked: the row names just
  // "Bank", with no account.
  await expectRows([`${today} | EXP-2 | Kettle | Bank | Rs 500`]);
  await chooseForRow(office, 'EXP-2', 'Edit');
  await choose('Bank Account', 'Habib');
  await finish('Save');
  await expectRows([`${today} | EXP-2 | Kettle | Habib | Rs 500`]);
});

it('goes on from a list in which Enter took a line, so that what is typed next chooses no other line', async () => {
  await addButton(office, 'Add Expense').click();
  const category = dialog().getByRole('combobox', { name: 'Category' });
  await category.focus();
  await office.keyboard.type('rent', { delay: 60 });
  await office.keyboard.press('Enter');
  // The text begins with the name of the other category, "Tea". If the keys still reached the
  // list, they could change the choice just made from Rent to Tea.
  await office.keyboard.type('Tea for guests', { delay: 60 });
  // This Enter must only move on; the dialog has to be open still for the values read next.
  await office.keyboard.press('Enter');
  expect(await box('Expense Item').inputValue()).toBe('Tea for guests');
  expect(await category.innerText()).toContain('Rent');
  await finish('Cancel');
});

it('does not delete what was ticked in another category, and empties a category before it deletes it', async () => {
  await addExpense('Milk', '30', {});
  // Ticked in Tea and then left behind. The deletion in Rent may take EXP-1 only, so Tea keeps its
  // 500 + 30 = 530.
  await rowOf(office, 'EXP-2').getByRole('checkbox').check();
  await office.getByRole('button', { name: /^Rent/ }).click();
  await rowOf(office, 'EXP-1').getByRole('checkbox').check();
  await button('Delete selected').click();
  await finish('Delete');
  await expectListed('Rent Rs 0 Tea Rs 530');

  await office.getByRole('button', { name: /^Tea/ }).click();
  await button('Delete Category').click();
  await dialog().getByText('"Tea" has 2 expenses recorded against it.').waitFor();
  // The other window enters one more before the question is answered.
  const [[categoryId]] = shop.stored("SELECT id FROM expense_categories WHERE name = 'Tea'") as [[number]];
  await shop.write({ kind: 'createExpense', form: { categoryId, date: '10/01/2026', total: 20, item: 'Cups' } });
  // The open question must count the new expense too, so that it names what will really be
  // deleted.
  await dialog().getByText('"Tea" has 3 expenses recorded against it.').waitFor();
  // The first confirmation deletes the expenses and keeps the empty category; a second one removes
  // the category itself. After that, Rent becomes the current entry.
  await finish('Delete');
  await expectListed('Rent Rs 0 Tea Rs 0');
  await button('Delete Category').click();
  await dialog().getByText('This will remove Tea.').waitFor();
  await finish('Delete');
  await expectText(office.locator('[data-tour="list-items"] [aria-current]'), 'Rent Rs 0');
});

it('saves an expense once while Enter is held down', async () => {
  await addButton(office, 'Add Expense').click();
  await box('Expense Item').fill('Bulb');
  // An amount of 0 leaves cash as it is, which the till test below relies on.
  await box('Amount').fill('0');
  // Presses Enter whenever the page is free, until the dialog is gone.
  await box('Amount').evaluate(async (amount) => {
    const { port1, port2 } = new MessageChannel();
    while (amount.isConnected) {
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
      port2.postMessage(0);
      // Waiting for a message gives the page one turn to work before the next Enter, without the
      // minimum delay that timers can have.
      await new Promise((resume) => (port1.onmessage = resume));
    }
  });
  await dialog().waitFor({ state: 'detached' });
  // All earlier expenses have been deleted by now, so one row in the whole table means one save.
  expect(shop.stored('SELECT note FROM expenses')).toEqual([['Bulb']]);
});

it('shows a sale of the till in the open cash list', async () => {
  await shop.addItems(['Soap']);
  // The pages' day is another one than the host's here.
  await office.evaluate(() => api!.settings.set({ toggles: { txn_backdate: true } }));
  // The list is opened before the sale, so it has to take in the new entry by itself.
  await open('Cash In Hand');
  const till = await shop.openTill();
  await scan(till, 'Soap');
  await button('Save', till).click();
  // 600 from the adjustment + 250 for the soap = 850.
  await expectSummary('Cash In Hand Rs 850');
  expect((await rowsInGrid(office))[0]).toMatch(/\+Rs 250$/);
  await till.close();
  await office.bringToFront();
});

it('keeps the dialog and its values when an expense falls into a closed year', async () => {
  await open('Expenses');
  await addButton(office, 'Add Expense').click();
  await box('Date').fill(CLOSED_DAY);
  await box('Expense Item').fill('Late bill');
  await box('Amount').fill('90');
  await refused('Save', 'This date falls within a closed financial year and cannot be modified');
  expect([await box('Expense Item').inputValue(), await box('Amount').inputValue()]).toEqual(['Late bill', '90']);
  await finish('Cancel');
  await expectListed('Rent Rs 0');
});

it('lets an accountant edit expenses, and neither add nor delete any', async () => {
  await becomeStaff(office, 'accountant');
  await open('Expenses');
  // Only the Rs 0 expense is left, so there is a single row menu to read.
  expect(await entriesOf(button('Row actions'))).toEqual(['Edit', 'Print']);
  const offered = office.getByRole('main').getByRole('button', { name: /^(Add|Edit|Delete) / });
  expect(await offered.evaluateAll((buttons) => buttons.map(({ ariaLabel }) => ariaLabel))).toEqual(['Edit Category']);
  // Without the right to delete there is nothing to tick rows for.
  expect(await office.getByRole('checkbox').count()).toBe(0);
});

it('offers a cashier nothing to edit or delete, in a wide window or on a phone', async () => {
  await becomeStaff(office, 'cashier');
  await open('Cheques');
  await office.getByRole('tab', { name: 'Closed' }).click();
  // The counts below are read once and do not wait. On a list that is still loading they would be
  // 0 and prove nothing.
  await rowOf(office, 'CHQ-1').waitFor();
  expect(await button('Row actions').or(office.getByRole('checkbox')).count()).toBe(0);
  // Bank Accounts comes last because the phone part below goes on from that page.
  for (const page of ['Cash In Hand', 'Loan Accounts', 'Bank Accounts']) {
    await open(page);
    await office.getByRole('main').getByText(page, { exact: true }).first().waitFor();
    expect(await entriesOf(button('Row actions').first())).toEqual(['View']);
    expect(await button('Edit').or(button('Delete')).or(office.getByRole('checkbox')).count()).toBe(0);
  }

  // Narrow enough for the phone layout, whose bottom bar is awaited before its menus are read.
  await office.setViewportSize({ width: 390, height: 800 });
  await office.locator('[data-tour="bottom-nav"]').waitFor();
  const pageMenu = await entriesOf(office.locator('[data-tour="guide"]'));
  expect(pageMenu.slice(-4)).toEqual(['Visualize', 'Print', 'Print Bank Details', 'Export to Excel']);
  await office.getByRole('button', { name: /^Habib/ }).click();
  // A cashier may still move money. What is missing is any way to change or delete what is already
  // entered.
  expect(await entriesOf(button('Actions'))).toEqual(['Add Money', 'Reduce Money', 'Bank to Cash']);
  expect(await entriesOf(button('Row actions').first())).toEqual(['View']);
  expect(await office.getByRole('checkbox').count()).toBe(0);
});
