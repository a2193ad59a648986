/*
 * Changes the settings in the office as a user would, then checks the settings file on disk, the
 * open till and the next sale. The tests share one shop and run in order, so a rate, a sale or a
 * language set by one is still there for the next. A mail server inside the test stands in for
 * Gmail, and its answers can be held back. Several tests disturb the saving on purpose, by putting
 * a folder in a file's place, by killing the host or by letting another window save meanwhile.
 */
import { once } from 'node:events';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { SMTPServer } from 'smtp-server';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SETTINGS_SEARCH_INDEX } from '#app/search/searchSettings';
import { SETTINGS_CATS } from '#data/navigation/settingsCategories';
import { makeGrid } from '#shared/permissions/permissions';
import type { HostSettings } from '#shared/settings/settings';
import { becomeStaff } from './listPages';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { listen } from './taxAuthority';
import { sellByName } from './till';

const PATIENCE = { timeout: 30_000 };
const APP_PASSWORD = 'abcd efgh ijkl mnop';

let shop: Shop;
let office: Page;
let till: Page;

/** The test's Gmail server answers a sign-in when this promise resolves. */
let gmailIsBusy: Promise<unknown> = Promise.resolve();

const gmail = new SMTPServer({
  secure: true,
  logger: false,
  // Looks at gmailIsBusy at each sign-in, so a test can hold back the answer by putting another
  // promise there.
  onAuth: ({ username, password }, _session, done) =>
    void gmailIsBusy.then(() =>
      password === APP_PASSWORD
        ? done(null, { user: username })
        : done(new Error('Username and Password not accepted')),
    ),
});

beforeAll(async () => {
  // Port 0 takes any free port. Without a listener, an error such as a broken connection would end
  // the test process.
  const server = gmail.on('error', () => undefined).listen(0, '127.0.0.1');
  await once(server, 'listening');
  // Makes the host load this module before its own code. The mail server has to listen by then, as
  // its port is passed along.
  const NODE_OPTIONS = `--import=${new URL('./gmailHere.mjs', import.meta.url).href}`;
  shop = await startShop({ env: { NODE_OPTIONS, GMAIL_TEST_PORT: String((server.address() as AddressInfo).port) } });
  ({ office } = shop);
  await shop.addItems(['Tea']);
  till = await shop.openTill();
});
afterAll(async () => {
  gmail.close();
  await shop?.program.remove();
});

const button = (name: string) => office.getByRole('button', { name, exact: true });
const box = (name: string) => office.getByRole('textbox', { name, exact: true });
const dialog = () => office.getByRole('dialog');
const entry = (name: string) => office.getByRole('group', { name, exact: true });
const shows = (text: string) => office.getByText(text, { exact: true }).last().waitFor();
/**
 * A found setting is recognised by the outline in its row's style, which goes away after a while.
 */
const outlined = () => office.locator('[data-setting-row][style*="2px solid"]');
const settingsFile = (): string => join(shop.program.dataFolder, 'settings.json');
/**
 * Reads the file afresh at each call, so a check sees what is stored and not what a window shows.
 */
const storedSettings = () => JSON.parse(readFileSync(settingsFile(), 'utf8')) as HostSettings;

async function open(category: string): Promise<void> {
  await office.keyboard.press('Alt+=');
  await office.getByRole('tab', { name: category, exact: true }).click();
}
async function choose(list: string, option: string): Promise<void> {
  await office.getByRole('combobox', { name: list }).click();
  await office.getByRole('option', { name: option }).first().click();
}
/** Presses the last button of that name in the dialog, and waits until the dialog has gone. */
async function finish(name: string): Promise<void> {
  await dialog().getByRole('button', { name, exact: true }).last().click();
  await dialog().waitFor({ state: 'detached' });
}
/**
 * Searches for a setting and opens the first result with the keyboard. A mouse click would wait each time until the
 * side bar has stopped moving.
 */
async function search(label: string): Promise<void> {
  const input = office.locator('input[aria-label="Search settings"]');
  await office.evaluate(() => document.querySelector<HTMLElement>('button[aria-label="Search settings"]')?.click());
  await input.fill(label);
  await office.keyboard.press('Enter');
}
/**
 * Returns the waiting expectation on the newest sale; the caller adds the values and awaits it.
 */
const lastSale = (columns: string) =>
  expect.poll(() => shop.stored(`SELECT ${columns} FROM sales ORDER BY id DESC`)[0], PATIENCE);

it('outlines the row of each setting that the search finds', async () => {
  // For these settings the search only opens their category. The first ones stand in the item form, and the others
  // aren't the text of a row.
  const withoutRow =
    /^(MRP|Serial No|Batch No|Exp Date|Mfg Date|Model No|Size$|Additional Field|Enable Multi-Currency|Integration Type)/;
  // The pattern leaves out settings without a row of their own, except in the print category,
  // where labels that match it do have one.
  const rows = SETTINGS_SEARCH_INDEX.filter(({ category, label }) => category === 'print' || !withoutRow.test(label));
  // Their other words tell settings of the same name apart.
  const isOneOfMany = (label: string) => SETTINGS_SEARCH_INDEX.filter((row) => row.label === label).length > 1;
  // Maps what is typed to the label it should find. A label that occurs once is typed alone, a
  // shared one together with its keywords.
  const queries = new Map(
    rows.map(({ label, keywords }) => [isOneOfMany(label) ? `${label} ${keywords}` : label, label]),
  );
  for (const [query, label] of queries) {
    await search(query);
    // Exactly one row may be outlined, and it must begin with the label. The short interval is
    // needed because the outline doesn't last.
    await expect
      .poll(async () => (await outlined().allTextContents()).map((row) => row.slice(0, label.length)), {
        ...PATIENCE,
        interval: 20,
      })
      .toEqual([label]);
  }
  await search('Print Terms');
  await outlined().locator(':focus').waitFor();
  await outlined().waitFor({ state: 'detached' });
  // The seen categories are listed once each, in the order in which the searches first opened
  // them.
  expect(storedSettings().onboarding?.settingsSeen).toEqual([...new Set(rows.map(({ category }) => category))]);
}, 180_000);

it('connects a tax authority, which hears of the next sale', async () => {
  await open('Integration');
  await choose('Tax Status', 'Active');
  await choose('Integration Type', 'SRB');
  await button('Save').click();
  await shows('POSID is required');
  // Besides the message, the focus must move to the box that needs filling in.
  await box('POSID').and(office.locator(':focus')).waitFor();
  await box('POSID').fill('S-9');
  await box('POS User').fill('till');
  await office.getByLabel('POS Password').fill('hush-hush');
  await box('Tax Rate — Cash (%)').fill('-8');
  await button('Save').click();
  await shows('A tax rate cannot be negative');
  await box('Tax Rate — Cash (%)').and(office.locator(':focus')).waitFor();
  await box('Tax Rate — Cash (%)').fill('10');

  // Another window saves the same settings meanwhile.
  await till.evaluate(() =>
    api?.settings.set({ appearance: { fontSize: 'sm' }, taxIntegration: { integrationType: 'PRA' } }),
  );
  // The new font size shows that the other window's change has arrived here. Only then does it
  // mean something that the unsaved POSID is still in its box.
  await expect.poll(() => office.evaluate(() => document.documentElement.style.fontSize), PATIENCE).toBe('100%');
  expect(await box('POSID').inputValue()).toBe('S-9');

  // A folder of that name makes writing the file fail.
  rmSync(settingsFile());
  mkdirSync(settingsFile());
  await button('Save').click();
  await shows('Could not save the settings');
  expect(await office.getByText('Tax Integration settings saved').count()).toBe(0);
  // With the folder gone the same press of Save succeeds, so the failure has not lost what was
  // typed.
  rmSync(settingsFile(), { recursive: true });
  await button('Save').click();
  await shows('Tax Integration settings saved');
  expect(await button('Save').isDisabled()).toBe(true);
  // The login typed above must not stand in the settings file, which has only empty texts in its
  // place.
  expect(storedSettings().taxIntegration?.srb).toMatchObject({ posUser: '', posPass: '' });

  const authority = await listen(8282, (response) =>
    response.end(JSON.stringify({ resCode: '00', srbInvoiceId: 'SRB-1' })),
  );
  try {
    // The till has to know the new rate before it sells, or the sale would go through without the
    // tax.
    await till.getByText('SRB — Cash (10%)').waitFor();
    await sellByName(till, 'Tea');
    // 250 and 10% tax make 275. SRB counts although the till chose PRA, because the office saved
    // last.
    await lastSale('grand_total, tax_authority_status, tax_authority_invoice_no').toEqual([275, 'synced', 'SRB-1']);
  } finally {
    // Connections that are kept alive would hold the server open, so they are closed as well.
    authority.close().closeAllConnections();
  }
});

it('resets everything but the backup plan', async () => {
  // Gives the backup plan a value of its own, so that surviving the reset can be told from a
  // default.
  await till.evaluate(() => api?.settings.set({ backup: { retentionCount: 30 } }));
  await open('General');
  await button('Reset to Defaults').click();
  await finish('Reset to Defaults');
  await shows('Settings restored to defaults');
  const { backup, appearance, taxIntegration } = storedSettings();
  expect([backup?.retentionCount, appearance.fontSize, taxIntegration]).toEqual([30, 'md', undefined]);
  // Receipts still carry the shop's name, which its account has.
  await expect.poll(() => storedSettings().vals?.companyName, PATIENCE).toBe('Corner Shop');
  // The reset also switched the tours on again, which would disturb the next tests.
  await office.evaluate(() => api?.settings.set({ tour: { auto: false } }));
  // The tax password was kept among the secrets, and the reset has to clear it there too.
  expect(JSON.stringify(await office.evaluate(() => api?.secrets.load()))).not.toContain('hush-hush');
});

it('loads the sample data', async () => {
  await open('General');
  await button('Insert Sample Data').click();
  await finish('Insert Sample Data');
  await shows('6 items, 5 parties, 4 documents and more added.');
  await lastSale('reference_no, grand_total').toEqual(['INV-2', 2840]);
});

it('keeps tax rates and the groups they are in', async () => {
  await open('Taxes');
  await button('Add tax rate').click();
  await box('Rate (%)').fill('-1');
  await box('Rate (%)').press('Enter');
  // Both mistakes are reported together, not one after the other.
  await Promise.all([shows('Name is required'), shows('Enter a valid rate')]);
  // The spaces are dropped on saving, as the label "Levy (0.5%)" below shows.
  await box('Name').fill(' Levy ');
  await box('Rate (%)').fill('0.5');
  await finish('Save');
  await entry('GST 5% + 17%').getByLabel('Edit').click();
  await dialog().getByLabel('Levy (0.5%)').check();
  // 5, 17 and 0.5 add up to 22.5.
  await shows('Combined rate: 22.5%');
  await finish('Save');
  await entry('GST @ 17%').getByLabel('Delete').click();
  await finish('Delete');
  // The deleted row took the focus with it, so the next row's button gets it, for those who work
  // by keyboard.
  await entry('GST @ 18%').getByLabel('Delete').and(office.locator(':focus')).waitFor();
  // Deleting the 17% rate also takes it out of the group, which leaves 5 + 0.5 = 5.5 under its old
  // name.
  expect(await entry('GST 5% + 17%').innerText()).toMatch(/GST @ 5% \+ Levy\s+5\.5%/);
  expect(storedSettings().taxGroups[0]?.rateIds).toEqual(['gst5', expect.stringMatching(/^rate_\d+$/)]);
});

it('adds a currency once, however often Save is pressed while its dialog fades out', async () => {
  // With motion switched on the dialog fades, and its button can still be pressed meanwhile. The
  // setting is put back below.
  await office.emulateMedia({ reducedMotion: 'no-preference' });
  await open('Multi-Currency');
  await button('Add New Currency').click();
  await choose('Currency Code', 'USD');
  await box('Exchange Rate').fill('278.50');
  // Presses Save once in each frame until the button has left the page.
  await button('Save Details').evaluate(async (save: HTMLElement) => {
    while (save.isConnected) {
      save.click();
      await new Promise(requestAnimationFrame);
    }
  });
  await office.emulateMedia({ reducedMotion: 'reduce' });
  // The table can be read again once the dialog has gone.
  const added = office.getByRole('cell', { name: 'Rs 278.5' });
  await added.first().waitFor();
  expect(await added.count()).toBe(1);
});

it('connects Gmail with the right password only, and says when it cannot disconnect', async () => {
  await open('Party');
  await button('Connect Gmail').click();
  await box('Gmail address').fill(' shop@gmail.com ');
  const password = office.getByLabel('Google App Password');
  await password.fill('my usual one');
  await password.press('Enter');
  await dialog().getByText('Gmail rejected the address/App Password.').waitFor();

  // The user is told of a refusal even if it comes after the dialog was closed.
  gmailIsBusy = dialog().waitFor({ state: 'detached' });
  // The server now answers only after the dialog has gone, so the refusal arrives when there is no
  // dialog left to show it.
  await password.press('Enter');
  await finish('Close');
  await shows('Could not connect Gmail');

  await button('Connect Gmail').click();
  await box('Gmail address').fill(' shop@gmail.com ');
  await password.fill(APP_PASSWORD);
  await finish('Connect');
  await button('Gmail: shop@gmail.com').click();

  const accountFile = join(shop.program.dataFolder, 'gmail-account.json');
  await shows('Connected as shop@gmail.com');
  rmSync(accountFile);
  mkdirSync(accountFile);
  // With a folder in the file's place the account can't be removed, and the user must hear of it.
  await button('Disconnect').click();
  await shows('Could not disconnect Gmail');
  rmSync(accountFile, { recursive: true });
  // Now there is nothing left to remove, and disconnecting still succeeds.
  await button('Disconnect').click();
  await box('Gmail address').waitFor();
  await finish('Close');
  await button('Connect Gmail').waitFor();
});

it('opens a page by a new shortcut, and refuses a key that is taken', async () => {
  await open('Keyboard Shortcuts');
  await entry('Go to Home').getByLabel('Edit').click();
  // Shift alone is no shortcut, so the entry must go on listening until F2 follows.
  await office.keyboard.press('Shift');
  await office.keyboard.press('F2');
  await shows(`"F2" already exists — it's assigned to "Save Sale"`);
  await entry('Go to Home').getByLabel('Edit').click();
  await entry('Go to Home').getByLabel('Cancel').click();
  // After the refused key and a cancelled edit the old shortcut still holds.
  await entry('Go to Home').getByText('Alt+1').waitFor();

  await button('Add Shortcut').click();
  await choose('Page', 'Cash & Bank › Cheques');
  const capture = dialog().getByText('Click here, then press');
  await capture.press('Control+Shift+K');
  await shows('A label is required');
  await dialog().getByRole('textbox', { name: 'Label' }).and(office.locator(':focus')).waitFor();
  await office.keyboard.type('My cheques');
  await office.keyboard.press('Tab');
  await office.keyboard.press('Enter');
  await dialog().getByText('"Enter" is needed to work by keyboard').waitFor();
  // Tab moves on to the next button instead of being taken as the shortcut, or the keyboard could
  // not leave this box.
  await office.keyboard.press('Tab');
  await dialog().getByRole('button', { name: 'Cancel' }).and(office.locator(':focus')).waitFor();
  // A label is there now, so pressing the keys is enough to save and close.
  await capture.press('Control+Shift+K');
  await shows('My cheques is now Ctrl+Shift+K');
  await dialog().waitFor({ state: 'detached' });
  await office.keyboard.press('Control+Shift+K');
  await office.locator('header h1', { hasText: 'Cheques' }).first().waitFor();
  await office.keyboard.press('F1');
  await dialog().getByText('My cheques').locator('xpath=following-sibling::dd[1]').getByText('Ctrl+Shift+K').waitFor();
  await finish('Got it');

  await open('Keyboard Shortcuts');
  await entry('My cheques').getByLabel('Delete').click();
  await finish('Delete');
  expect(await entry('My cheques').count()).toBe(0);
});

it('brings theme, language and numbering to the open till, and keeps the last key over a restart', async () => {
  await search('Theme');
  await outlined().getByRole('button', { name: 'Dark' }).click();
  await open('Transaction');
  await box('Sale Invoice prefix').fill('SI');
  await box('Sale Invoice start number').clear();
  await office.keyboard.type('1000');
  await shows('SI-1000');
  await open('General');
  await choose('Language', 'Urdu');
  // All three have to stand on the page at once: dark theme, Urdu, and writing from right to left.
  const looks = 'html[data-theme=dark][lang=ur][dir=rtl]';
  await till.locator(looks).waitFor();
  await sellByName(till, 'Tea');
  await lastSale('reference_no').toEqual(['SI-1000']);

  await open('Transaction');
  await box('Estimate prefix').focus();
  await office.keyboard.type('QUOTE');
  // Closes the windows right after the last key, so a write that is put off must still happen on
  // closing.
  await Promise.all([office.close(), till.close()]);
  await shop.program.stop();
  await shop.program.start();
  office = await shop.program.openPage();
  await passWelcome(office);
  await office.locator(looks).waitFor();
  await open('Transaction');
  await shows('SI-1000');
  expect(await box('Estimate prefix').inputValue()).toContain('QUOTE');
});

it('keeps saved settings when the host is killed, and stores what was typed meanwhile once the host runs again', async () => {
  await open('Taxes');
  await button('Add tax rate').click();
  await box('Name').fill('Cess');
  await box('Rate (%)').fill('2');
  // Settings that change in quick succession are written together. The save has to wait for that write.
  await office.evaluate(() => api?.settings.set({ vals: { qty: '3' } }));
  await finish('Save');
  await shop.program.kill();
  // Read while the host is down: the dialog may only close once the rate is in the file.
  expect(storedSettings().taxRates.at(-1)?.name).toBe('Cess');
  await shop.program.start();
  await office.reload();
  await passWelcome(office);

  await open('Transaction');
  await box('Proforma Invoice prefix').fill('P');
  // Looks every 10 ms, so that the next text is typed just after this write and the host is killed
  // before the following one.
  await expect
    .poll(() => storedSettings().docNumberFormats?.['proforma']?.prefix, { ...PATIENCE, interval: 10 })
    .toBe('P');
  await box('Proforma Invoice prefix').fill('PRO');
  await shop.program.kill();
  await shop.program.start();
  // Nothing is loaded anew this time. The open window itself has to send the change when the host
  // is back.
  await expect.poll(() => storedSettings().docNumberFormats?.['proforma']?.prefix, PATIENCE).toBe('PRO');
  await shows('PRO-1');
});

it('shows every category to a role that may only view the settings, and lets it change nothing', async () => {
  // From here on the office page belongs to somebody who may look at the settings but not edit
  // them.
  await becomeStaff(office, { name: 'Auditor', permissions: makeGrid({ settings: { view: true } }) });
  const panel = office.getByRole('tabpanel');
  for (const { label } of SETTINGS_CATS) {
    await open(label);
    await panel
      .locator(label === 'Taxes' ? '[role=group]' : 'button, input')
      .first()
      .waitFor({ state: 'attached' });
    // count() doesn't wait, so the panel's content must be there first. In Taxes that is the
    // groups, because this role gets no buttons there.
    const usable = await panel.locator(':is(button, input, textarea, select):enabled').count();
    // The label goes along so that a failure names the category.
    expect([label, usable]).toEqual([label, 0]);
    if (label === 'Taxes') expect(await panel.getByRole('button').count()).toBe(0);
  }
});
