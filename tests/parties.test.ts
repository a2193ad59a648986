/*
 * Runs the program with a shop of its own and checks the Parties page in the office window:
 * balances, statements, messages, deleting and what a role may do. The tests share one shop and
 * one window and run in order, as later ones need the parties, documents and filters that earlier
 * ones left. Some changes go through the page and others straight to the books, and the results
 * are read from the screen or by SQL. Links that the program opens are noted in a temporary
 * folder, so messages can be compared word for word.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { makeGrid } from '#shared/permissions/permissions';
import type { LedgerDocKey, LedgerDraft } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { addButton, becomeStaff, chooseForRow, entriesOf, openListPage, rowOf, rowsInGrid } from './listPages';
import { noteLinksIn } from './openedLinks';
import { startShop, type Shop } from './shop';
import { scan } from './till';

/**
 * A fresh folder for each run. It goes to the front of PATH below, so that what lies in it is
 * found before the computer's own programs.
 */
const programs = mkdtempSync(join(tmpdir(), 'tavo-links-'));
const links = noteLinksIn(programs);

let shop: Shop;
let office: Page;

beforeAll(async () => {
  shop = await startShop({ env: { PATH: programs + delimiter + process.env.PATH } });
  office = shop.office;
  // The one item of the shop. Documents posted below take its id, and the till scans it by name.
  await shop.addItems(['Soap']);
  await openListPage(office, 'Parties', 'Party Details');
});
afterAll(async () => {
  // The program goes first, as it was started with the folder that is deleted next. The question
  // mark covers a shop that failed to start.
  await shop?.program.remove();
  rmSync(programs, { recursive: true });
});

const dialog = () => office.getByRole('dialog');
const press = (name: string) => office.getByRole('button', { name, exact: true }).click();
/**
 * Looks just in the list of parties, so that the same name in a statement or a dialog doesn't
 * count. Part of a name is enough to match.
 */
const listed = (name: string) => office.locator('[data-tour="list-items"]').getByRole('button', { name });
/**
 * Takes the first cell of the first row. A query without rows gives NaN, not zero.
 */
const numberIn = (sql: string) => Number(shop.stored(sql).flat()[0]);

async function closeWith(name: string): Promise<void> {
  await dialog().getByRole('button', { name, exact: true }).click();
  // Waits until the dialog is gone. A save that was refused fails here, and the next step can't
  // hit the old dialog.
  await dialog().waitFor({ state: 'detached' });
}

/**
 * Posts a document straight to the books, without the form. The party has to exist, and its name
 * goes into the SQL as it is, so it can't hold an apostrophe.
 */
function post(docKey: LedgerDocKey, ref: string, party: string, fields: Partial<LedgerDraft> & { total: number }) {
  // One piece at the price of the total makes the line agree with the document. Payments have no
  // lines, so it is left out for them. The given fields come last in the draft and replace its
  // date and payment method.
  const line = { itemId: numberIn('SELECT id FROM products'), qty: 1, unitId: 0, price: fields.total };
  const draft: LedgerDraft = {
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref,
    date: '01/03/2025',
    partyId: numberIn(`SELECT id FROM companies WHERE name = '${party}'`),
    items: DOC_KINDS[docKey].kind === 'payment' ? [] : [line],
    paymentMethod: 'cash',
    ...fields,
  };
  return shop.write({ kind: 'postLedgerTxn', draft });
}

it('says the same balance of a supplier in the list, the statement, the form and on paper', async () => {
  await office.getByText('No parties found').waitFor();
  await addButton(office, 'Add Party').click();
  await dialog().getByRole('textbox', { name: 'Party Name' }).fill('Bilal Mills');
  await dialog().getByRole('textbox', { name: 'Phone Number' }).fill('3001234567');
  await closeWith('Save');
  await office.getByText('No transactions yet').waitFor();

  // The bill leaves -1,000 and the payment of 600 brings that to -400. Of the return of 200 just
  // its open balance of 150 counts, which gives -250.
  await post('purchase-bills', 'BILL-1', 'Bilal Mills', { total: 1000, balance: 1000, paymentMethod: 'credit' });
  await post('payment-out', '', 'Bilal Mills', { total: 600, date: '02/03/2025' });
  await post('purchase-return', 'PR-1', 'Bilal Mills', { total: 200, balance: 150, date: '03/03/2025' });
  await expect
    .poll(() => rowsInGrid(office))
    .toEqual([
      '01/03/2025 | Purchase Bill | BILL-1 | Rs 1,000 | -Rs 1,000',
      '02/03/2025 | Payment Out | DEP-1 | Rs 600 | -Rs 400',
      '03/03/2025 | Purchase Return | PR-1 | Rs 200 | -Rs 250',
    ]);
  expect(await listed('Bilal Mills').innerText()).toMatch(/-Rs 250$/);
  // The shop owes him and not he the shop, so there is nothing to remind him of.
  expect(await office.getByRole('button', { name: 'Payment reminder' }).count()).toBe(0);

  await press('Filter Parties');
  await office.keyboard.press('Escape');
  await press('Edit');
  expect(await dialog().getByRole('textbox', { name: 'Current Balance' }).inputValue()).toBe('-Rs 250');
  await closeWith('Cancel');
  // The focus returns to the button that opened the dialog, and not to the filter, which was open before.
  await office
    .locator(':focus')
    .and(office.getByRole('button', { name: 'Edit', exact: true }))
    .waitFor();

  await chooseForRow(office, 'PR-1', 'Print');
  await dialog().getByText('Opening Balance').waitFor();
  // Paper writes the amount with two decimals and without the currency, but it must be the same
  // balance.
  expect(await dialog().innerText()).toMatch(/\sTotal\s+-250\.00\s/);
  await closeWith('Cancel');
});

it('shows a sale of the till in the open statement, and its points', async () => {
  // The opening balance is all he owes. The sale below is paid at once, so its row shows Rs 250
  // and still a balance of Rs 1,000.
  await shop.write({ kind: 'createParty', form: { name: 'Asif 24', openingBalance: 1000, gstin: '12-3' } });
  await listed('Asif 24').click();
  const till = await shop.openTill();
  await scan(till, 'Soap');
  await till.getByPlaceholder('Search party by name / phone').fill('Asif');
  await till.getByRole('option', { name: /Asif 24/ }).click();
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  // The statement was open before the sale, and nothing reloads it here. Polling gives the change
  // from the till time to arrive.
  await expect.poll(() => rowsInGrid(office)).toEqual([expect.stringMatching(/INV-1 \| Rs 250 \| Rs 1,000$/)]);
  await till.close();

  await openListPage(office, 'Parties', 'Loyalty Points');
  await office.getByRole('textbox', { name: 'Points earned per Rs 100 spent' }).fill('10');
  // At 10 points per Rs 100 the sale of Rs 250 gives 25, so the new rate also reaches a sale made
  // before it was set.
  await expect.poll(() => rowsInGrid(office)).toEqual(['Bilal Mills | 0 | 0 | 0', 'Asif 24 | 25 | 0 | 25']);
});

it('shows a long Urdu name whole, from its first letter', async () => {
  // Twice the text, so that the name is too long for one line of the list.
  const name = 'حاجی محمد عبدالرحمٰن اینڈ سنز ہول سیل ڈیلر رجسٹرڈ لاہور کینٹ نزد جامع مسجد '.repeat(2).trim();
  await shop.write({ kind: 'createParty', form: { name } });
  await openListPage(office, 'Parties', 'Party Details');
  const showsFirstLetter = listed(name)
    .getByText(name)
    .evaluate((element) => {
      // A range around the first letter alone gives its place on the screen. Urdu runs from right
      // to left, so a name that is cut at the wrong end loses this letter. The height check finds
      // lines cut off below, and one pixel on the right is left for rounding.
      const letter = document.createRange();
      letter.setStart(element.firstChild!, 0);
      letter.setEnd(element.firstChild!, 1);
      const [shown, box] = [letter.getBoundingClientRect(), element.getBoundingClientRect()];
      return element.scrollHeight <= element.clientHeight && shown.left >= box.left && shown.right <= box.right + 1;
    });
  expect(await showsFirstLetter).toBe(true);
});

it('reports a message as sent only when it was handed over, and asks for a missing number first', async () => {
  await openListPage(office, 'Parties', 'Party Details');
  await press('More');
  await office.getByRole('menuitem', { name: 'Bulk Payment Reminder' }).click();
  // Asif is the one party with a balance due, and he has no phone number yet, so exactly one is
  // skipped.
  await press('Send to All');
  await dialog().getByText('Skipped 1 party with no phone number.').waitFor();
  await closeWith('Cancel');

  await listed('Asif 24').click();
  await press('Payment reminder');
  await dialog().getByRole('textbox', { name: 'Mobile Number' }).waitFor();
  // Cancelling saves no number, so the message on WhatsApp has to ask for it again.
  await closeWith('Cancel');
  await press('Message on WhatsApp');
  await dialog().getByRole('textbox', { name: 'Mobile Number' }).fill('300 765-4321');
  await press('Update');
  await dialog().getByRole('textbox', { name: 'Message' }).fill('Thanks');
  // A new line, and not "Send".
  await dialog().getByRole('textbox', { name: 'Message' }).press('Enter');
  await office.keyboard.type('Desk');
  // From here no program opens the link, until the second toggle. The failed try must keep the
  // message in the dialog, so that pressing Send again is enough.
  links.toggle();
  await press('Send');
  await dialog().getByText('No program on this computer opened the link.').waitFor();
  links.toggle();
  await press('Send');
  await closeWith('Done');

  const id = numberIn(`SELECT id FROM companies WHERE name = 'Asif 24'`);
  // Sets what he owes through the opening balance, which works because his sale is paid.
  const owes = (openingBalance: number) => shop.write({ kind: 'updateParty', id, changes: { openingBalance } });
  await press('Payment reminder');
  await press('SMS');
  // He pays at the till while the message is read in the office.
  const message = () => dialog().getByRole('textbox', { name: 'Reminder Message' }).inputValue();
  await owes(0);
  // The open dialog has to follow the books, or the reminder would ask for money that was already
  // paid.
  await expect.poll(message).toContain('a payment of Rs 0 is due');
  // Nothing is due now, so no message may go out. The list of opened links below holds just the
  // later one for Rs 1,000.
  await press('Send Reminder');
  await dialog().getByText('Asif 24 has paid in the meantime and owes nothing any more.').waitFor();
  await owes(1000);
  await expect.poll(message).toContain('a payment of Rs 1,000 is due');
  await press('Send Reminder');
  await closeWith('Done');

  await shop.write({ kind: 'updateParty', id, changes: { email: 'asif@shop.pk' } });
  await press('Payment reminder');
  await press('Email');
  await press('Send Reminder');
  // Opening the mail program is not sending. The dialog must say so and show a warning instead of
  // reporting success.
  await dialog().getByText('Reminder not sent yet').first().waitFor();
  await dialog()
    .getByText(/^No Gmail account is connected.* The reminder is open in your mail program. Send it there.$/)
    .waitFor();
  await dialog().getByRole('img', { name: 'Warning' }).waitFor();
  await closeWith('Done');
  // Other users of the computer can read what a browser is started with.
  expect(links.given()[0]).not.toContain('923007654321');
  // In the order of sending, without the failed WhatsApp try and the reminder at Rs 0. The number
  // typed as 300 765-4321 gets its country code here, while the books keep it as it was typed.
  expect(links.opened()).toEqual([
    'https://wa.me/923007654321?text=Thanks\nDesk',
    'sms:923007654321?body=Dear Asif 24, a payment of Rs 1,000 is due. Please clear it at your earliest convenience.',
    expect.stringMatching(/^mailto:asif@shop.pk\?/),
  ]);
  // Changing the balance and the email must leave the other fields alone, such as the tax number
  // given at the start.
  expect(shop.stored(`SELECT phone, gst_no, opening_balance FROM companies WHERE name = 'Asif 24'`)).toEqual([
    ['300 765-4321', '12-3', 1000],
  ]);
});

it('reminds everybody who owes at once, however many they are', async () => {
  const schools = Array.from({ length: 12 }, (_, n) => `School ${n + 1}`);
  const ids: number[] = [];
  for (const [n, name] of schools.entries()) {
    // Adding 10 keeps the ending at two digits, from 10 to 21, so that all numbers are equally
    // long. The debts run from 100 to 1,200.
    const form = { name, phone: `030012345${n + 10}`, openingBalance: 100 * (n + 1) };
    // The write answers with the rows it changed, and the new party is the first of them. Its id
    // is needed for deleting it at the end.
    ids.push((await shop.write({ kind: 'createParty', form })).changes.parties!.put![0]!.id);
  }
  // Marks where the earlier links end, so that old messages can't stand in for missing ones.
  const before = links.given().length;
  await press('More');
  await office.getByRole('menuitem', { name: 'Bulk Payment Reminder' }).click();
  const template = dialog().getByRole('textbox', { name: 'Message Template' });
  const text = await template.inputValue();
  // An empty template must be refused before anything is sent. The original text is then put back,
  // as the check below looks for its words.
  await template.fill('');
  await press('Send to All');
  await dialog().getByText('Message Template is required').waitFor();
  await template.fill(text);
  await press('Send to All');
  await dialog().getByText('Payment reminders were sent to all customers with a due balance.').waitFor();
  await closeWith('Done');
  const messages = links.opened().slice(before);
  // The comma after the name keeps 'School 1' from matching a message to 'School 10'. Comparing
  // the missing names with an empty list makes a failure say who got none.
  expect(schools.filter((name) => !messages.some((text) => text.includes(`Dear ${name}, a payment`)))).toEqual([]);
  // Later tests count on the parties from before, so the schools go again.
  for (const id of ids) await shop.write({ kind: 'deleteParty', id });
});

it('deletes the ticked documents of a statement, and a party that others still name', async () => {
  // A search in one party's statement must not hide documents of the next party.
  await office.locator('[data-tour="txn-toolbar"]').getByRole('button', { name: 'Search' }).click();
  await office.getByPlaceholder('Search transactions…').fill('INV');
  await listed('Bilal Mills').click();
  for (const ref of ['PR-1', 'DEP-1']) await rowOf(office, ref).getByRole('checkbox').check();
  await press('Delete selected');
  await closeWith('Delete');
  // Without the payment and the return the bill stands alone, and the balance is back at -1,000.
  expect(await rowsInGrid(office)).toEqual(['01/03/2025 | Purchase Bill | BILL-1 | Rs 1,000 | -Rs 1,000']);

  await press('Filter Parties');
  // The filter keeps Bilal, whom the shop owes, and hides Asif, who owes the shop. That is why the
  // list is empty after Bilal is deleted, although Asif is still in the books.
  await office.getByRole('checkbox', { name: 'To Pay' }).check();
  await press('Apply');
  await listed('Asif 24').waitFor({ state: 'detached' });
  await press('Delete');
  await dialog().getByText('1 linked transactions/cheques will be orphaned. This will remove Bilal Mills').waitFor();
  await closeWith('Delete');
  await office.getByText('Select a party to view its transactions').waitFor();
  await office.getByText('No parties found').waitFor();
  // The bill outlives its party, as the dialog announced with its one linked document.
  expect(shop.stored('SELECT reference_no FROM purchases')).toEqual([['BILL-1']]);

  // The filter is still on and hides Asif. Choosing him in the search has to bring him back into
  // the list and open his statement.
  await office.getByRole('combobox', { name: 'Search anything' }).fill('Asif');
  await office.getByRole('option', { name: /^Asif 24/ }).click();
  await listed('Asif 24').waitFor();
  await rowOf(office, 'INV-1').waitFor();
});

it('offers a cashier nothing that edits or deletes, on a desktop or a phone', async () => {
  // A locator is looked up again at each use, so this one serves for the owner, the cashier and
  // the phone.
  const rowMenu = office.getByRole('button', { name: 'Row actions' }).first();
  // Shows that Delete is there for the owner. Without this, its absence for the cashier would
  // prove little.
  expect(await entriesOf(rowMenu)).toContain('Delete');
  // Used at both window sizes. A cashier may open a document, but finds its boxes disabled and no
  // button to save.
  const expectOnlyToLook = async () => {
    expect(await entriesOf(rowMenu)).toEqual(['View / Edit', 'Print']);
    expect(await office.getByRole('checkbox').count()).toBe(0);
    await rowMenu.click();
    await office.getByRole('menuitem', { name: 'View / Edit' }).click();
    expect(await dialog().getByRole('textbox', { name: 'Qty' }).first().isDisabled()).toBe(true);
    expect(await dialog().getByRole('button', { name: /^Save/ }).count()).toBe(0);
    // The Tab key moves the focus inside the dialog, not on the page behind it.
    await office.keyboard.press('Tab');
    await dialog().locator(':focus').waitFor();
    await closeWith('Cancel');
  };

  await becomeStaff(office, 'cashier');
  await openListPage(office, 'Parties', 'Loyalty Points');
  expect(await office.getByRole('textbox', { name: 'Points earned per Rs 100 spent' }).isDisabled()).toBe(true);
  await openListPage(office, 'Parties', 'Party Details');
  await listed('Asif 24').click();
  // Waits until the party's buttons are drawn, because the count below doesn't wait and would also
  // be zero on an unfinished page.
  await office.getByRole('button', { name: 'Message on WhatsApp' }).waitFor();
  expect(await office.getByRole('button', { name: /^(Edit|Delete)$/ }).count()).toBe(0);
  await expectOnlyToLook();

  await office.setViewportSize({ width: 390, height: 800 });
  // On a narrow window the party's buttons sit in one menu, which must leave out editing and
  // deleting too.
  expect(await entriesOf(office.getByRole('button', { name: 'Party actions' }))).toEqual(['Message on WhatsApp']);
  await expectOnlyToLook();
  await press('Back');
  // Back leads to the list, where a cashier may still add a party.
  await addButton(office, 'Add Party').waitFor();
});

it('lists what a role may not open, as the balance needs it, without a way in', async () => {
  await office.setViewportSize({ width: 1366, height: 768 });
  // This role sees parties and purchases but has no right to sales, and INV-1 is a sale.
  await becomeStaff(office, {
    name: 'Buyer',
    permissions: makeGrid({ parties: { view: true }, purchase: { view: true } }),
  });
  await openListPage(office, 'Parties', 'Party Details');
  await listed('Asif 24').click();
  await rowOf(office, 'INV-1').waitFor();
  // The row has to stay, as the balance wouldn't add up without it, but it offers no menu through
  // which the sale could be opened.
  expect(await rowOf(office, 'INV-1').getByRole('button', { name: 'Row actions' }).count()).toBe(0);
});
