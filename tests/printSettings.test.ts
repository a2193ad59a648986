import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { toBuffer } from 'qrcode';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { hasCups, startCups } from '#main/printing/testCups';
import { printed } from '#shared/printing/escpos/testPrinter';
import type { HostSettings } from '#shared/settings/settings';
import { startNetworkPrinter } from './networkPrinter';
import { startShop, type Shop } from './shop';
import { sellByName } from './till';

/**
 * Settings reach the file, and jobs the printer, some time after the click. Vitest's own limit for
 * a poll is one second, which is short for that.
 */
const PATIENCE = { timeout: 30_000 };

let shop: Shop;
let office: Page;
let till: Page;
let cups: Awaited<ReturnType<typeof startCups>> | undefined;
/** Where the file dialog starts. */
const home = mkdtempSync(join(tmpdir(), 'home-'));

const [counter, kitchen, spare, laser] = await Promise.all([
  startNetworkPrinter(),
  startNetworkPrinter(),
  startNetworkPrinter(),
  startNetworkPrinter(),
]);

beforeAll(async () => {
  writeFileSync(join(home, 'logo.png'), await toBuffer('logo'));
  // Both queues lead to the same printer, so its list of jobs alone can't tell which of them was
  // used.
  cups = hasCups ? await startCups({ Laser: laser.port, Inkjet: laser.port }) : undefined;
  // Without CUPS the spread adds nothing, and the shop gets only its home folder.
  shop = await startShop({ env: { HOME: home, ...(cups && { CUPS_SERVER: cups.server }) } });
  ({ office } = shop);
  await shop.addItems(['Tea']);
  till = await shop.openTill();
});
afterAll(async () => {
  for (const printer of [counter, kitchen, spare, laser]) printer.close();
  await shop?.program.remove();
  await cups?.stop();
  rmSync(home, { recursive: true, force: true });
});

const button = (name: string) => office.getByRole('button', { name, exact: true });
const box = (name: string) => office.getByRole('textbox', { name, exact: true });
const check = (name: string) => office.getByRole('checkbox', { name, exact: true });
const tab = (name: string) => office.getByRole('tab', { name, exact: true });
const group = (name: string) => office.getByRole('group', { name, exact: true });
/** What the Hardware page says of a kind of paper. */
const printer = (of: string) => office.getByRole('combobox', { name: of, exact: true });
/**
 * Looks for a part of the text, so 'Laser' is enough where the layout that follows the name
 * doesn't matter.
 */
const prints = (of: string, on: string) => expect.poll(() => printer(of).innerText(), PATIENCE).toContain(on);
async function choosePrinter(of: string, name: string): Promise<void> {
  await printer(of).click();
  await office.getByRole('option', { name }).click();
}
/**
 * Takes the last match, since older messages may still be on the screen. An old one with the very
 * same words would satisfy it too, so it only proves something for words that are new.
 */
const shows = (text: string) => office.getByText(text, { exact: true }).last().waitFor();
const sample = () => office.getByRole('img', { name: 'Sample invoice' });
/**
 * Reads the file afresh at each try, so it sees what was really written and not what the page
 * believes.
 */
const stored = () =>
  expect.poll(
    () => JSON.parse(readFileSync(join(shop.program.dataFolder, 'settings.json'), 'utf8')) as HostSettings,
    PATIENCE,
  );

/**
 * Every test begins with this, and so doesn't depend on the category in which the one before it
 * ended.
 */
async function open(category: string): Promise<void> {
  await office.keyboard.press('Alt+=');
  await tab(category).click();
}
async function addPrinter(name: string, address: string): Promise<void> {
  await box('Name').fill(name);
  await box('Host:Port').fill(address);
  await button('Add printer').press('Enter');
}

it('edits either template, and moves the default only by its switch', async () => {
  await open('Print');
  await check('Make Thermal Printer Default').click();
  expect(await check('Make Thermal Printer Default').isChecked()).toBe(true);
  await button('Theme 7').click();
  await button('4 Inch · 88mm').click();
  await office.getByRole('combobox', { name: 'Printer Scale' }).click();
  await office.getByRole('option', { name: '15%' }).click();
  await group('Number of copies').getByLabel('Decrease').click();
  await group('Extra lines at the end').getByLabel('Increase').click();

  await tab('Regular Printer').click();
  await button('French Elite').click();
  await tab('CHANGE COLORS').click();
  await button('Green').click();
  // The regular template was edited last, and `tab` says so, yet the thermal one is still the
  // default. One step down leaves 1 copy and one step up 1 extra line, both kept as text.
  await stored().toMatchObject({
    print: {
      tab: 'regular',
      thermalTheme: 7,
      pageSize: '4',
      printerScale: 15,
      regTheme: 'frenchElite',
      color: '#107C10',
    },
    vals: { copies: '1', extraLines: '1' },
    checks: { pr_thermalDefault: true, pr_regDefault: false },
  });
  // The two switches exclude each other: turning one on turns the other off.
  await check('Make Regular Printer Default').click();
  await stored().toMatchObject({ checks: { pr_thermalDefault: false, pr_regDefault: true } });

  await tab('Thermal Printer').click();
  // Waiting for a thermal theme makes sure that the tab has changed, as the colours would still be
  // counted on the old one.
  await button('Theme 7').waitFor();
  expect(await button('Green').count()).toBe(0);
  await check('Make Thermal Printer Default').click();
  await stored().toMatchObject({ checks: { pr_thermalDefault: true, pr_regDefault: false } });
});

it('shows typed header lines, terms and a chosen logo in the sample', async () => {
  await open('Print');
  // Typed key by key, the line break arrives as the Enter key, which must start a second line of
  // the address and not leave the box.
  await box('Address').pressSequentially('7 Mall Road\nLahore');
  await box('Email').fill('hello@corner.pk');
  await box('Phone Number').fill('042 111 222');
  await box('Terms and Conditions').fill('No medicine is taken back');
  for (const line of ['7 Mall Road', 'hello@corner.pk', '042 111 222', 'No medicine is taken back'])
    await sample().getByText(line).waitFor();
  // The list has to match as a whole: the three company details are noted as unsent, and the
  // terms, which were typed as well, are not among them.
  await stored().toMatchObject({
    vals: { companyAddress: '7 Mall Road\nLahore', unsentDetails: ['companyAddress', 'companyEmail', 'companyPhone'] },
  });
  // This stays switched off, and a later test relies on it when it finds no email on the receipt.
  await check('Print Email').click();
  await sample().getByText('hello@corner.pk').waitFor({ state: 'detached' });

  await button('(Change)').click();
  await office.getByText('logo.png').dblclick();
  await shows('Company logo updated');
  // The picture is kept under a name of its own with a number, so the setting doesn't depend on
  // the chosen file.
  await stored().toMatchObject({ print: { companyLogo: expect.stringMatching(/^companyLogo-\d+\.png$/) } });
  await sample().locator('img[src^="data:image/png"]').waitFor();
});

it('keeps renamed transactions only when they are saved, an empty name too', async () => {
  await open('Print');
  await button('Change Transaction Names >').click();
  await box('Sale').fill('Cash Memo');
  await button('Cancel').click();
  await button('Change Transaction Names >').click();
  // The name typed before Cancel must not come back when the dialog is opened again.
  expect(await box('Sale').inputValue()).toBe('Sale Invoice');
  await box('Delivery Challan').clear();
  await box('Delivery Challan').press('Enter');
  await office.getByRole('dialog').waitFor({ state: 'detached' });
  // An empty name is stored as it is and not replaced by the usual one, and the cancelled 'Cash
  // Memo' has left no trace.
  await stored().toMatchObject({ txnNames: { sale: 'Sale Invoice', challan: '' } });
});

it.runIf(hasCups)("makes one of the system's printers the default, and sends it a test page", async () => {
  await open('Hardware');
  await prints('Invoices', 'No printer chosen');
  await choosePrinter('Invoices', 'Inkjet · on A4');
  await shows('"Inkjet" set as the default printer');
  // Invoices and reports share one default printer, so a choice for either moves both. The next
  // steps show it the other way round with Laser.
  await prints('Reports', 'Inkjet');
  await choosePrinter('Reports', 'Laser');
  await shows('"Laser" set as the default printer');
  await prints('Invoices', 'Laser · on A4');
  await choosePrinter('Invoices', 'as a receipt');
  await prints('Invoices', 'Laser · as a receipt');
  // Printing invoices as a receipt changes only their layout: the default printer is still Laser.
  await stored().toMatchObject({ hardware: { defaultPrinterName: 'Laser' } });
  await group('Laser').getByText('Test page').click();
  await shows('Test page sent to "Laser"');
  // The job comes by way of the print server, so there may be none at first. Its first four bytes
  // show that the page arrives as a PDF.
  await expect.poll(() => laser.jobs[0]?.toString('latin1', 0, 4), PATIENCE).toBe('%PDF');
});

it('sends receipts to the first printer that is added, and finds out when it is off', async () => {
  await open('Hardware');
  await choosePrinter('Receipts', 'Add a receipt printer…');
  // The option leads to the form and puts the focus in its first box. Filling it earlier could
  // find the form not ready.
  await box('Name').and(office.locator(':focus')).waitFor();
  await addPrinter('  ', '127.0.0.1:9100');
  await shows('Name and address/port are required');
  await addPrinter('Counter', '127.0.0.1:');
  await shows('Network printer address must be "host:port", got "127.0.0.1:"');
  // A refused entry keeps what was typed, so only the address has to be corrected.
  expect(await box('Name').inputValue()).toBe('Counter');
  await addPrinter('Counter', counter.address);
  await group('Counter').getByText('Test connection').click();
  await shows('"Counter" is online');
  await group('Counter').getByText('online').waitFor();
  await addPrinter('Kitchen', kitchen.address);
  await group('Kitchen').waitFor();
  // Counter took over the receipts because there was no printer for them. Kitchen, added second,
  // must not take them away.
  await prints('Receipts', `Counter · ${counter.address}`);
  // Invoices on pages don't silence the till's printer.
  await choosePrinter('Invoices', hasCups ? 'Laser · on A4' : 'on A4');

  await sellByName(till, 'Tea');
  await till.getByText('Sale Invoice INV-1 · Counter').last().waitFor();
  const paper = counter.jobs.flatMap((job) => printed(job).paper).join('\n');
  // The pattern runs across lines and so checks the order too: phone number, address, invoice
  // number, item.
  expect(paper).toMatch(/042 111 222[^]*7 Mall Road[^]*INV-1[^]*Tea/);
  // The email was switched off in an earlier test, and no copy of the sale may go to the printer
  // that wasn't chosen.
  expect([paper.includes('hello@corner.pk'), kitchen.jobs.length]).toEqual([false, 0]);

  // From here on nothing answers at Counter's address. The printer stays in the settings, which
  // the next test needs in order to remove it.
  counter.close();
  await group('Counter').getByText('Test connection').click();
  await shows('"Counter" is offline');
  await group('Counter').getByText('offline').waitFor();
});

it('prints the next receipt on the printer that replaces a broken one', async () => {
  await open('Hardware');
  // The double click, held for 150 ms each time, must remove Counter alone. Kitchen has to survive
  // it, because the receipts pass to it.
  await group('Counter').getByLabel('Remove').dblclick({ delay: 150 });
  await shows('Receipts now print on "Kitchen"');
  await prints('Receipts', 'Kitchen');
  expect(await group('Counter').count()).toBe(0);
  await sellByName(till, 'Tea');
  await till.getByText('Sale Invoice INV-2 · Kitchen').last().waitFor();

  await addPrinter('Spare', spare.address);
  // Kitchen still works, so a new printer doesn't replace it by itself. The page only offers the
  // change, and the button below accepts it.
  await shows(`Receipts still print on "Kitchen" at ${kitchen.address}.`);
  await button('Print them on the new one').press('Enter');
  await shows('Receipts now print on "Spare"');
  await prints('Receipts', 'Spare');
  await sellByName(till, 'Tea');
  await till.getByText('Sale Invoice INV-3 · Spare').last().waitFor();
  // One sale each: INV-2 went to Kitchen before the change and INV-3 to Spare after it, with
  // neither printed twice.
  expect([kitchen, spare].map(({ jobs }) => jobs.length)).toEqual([1, 1]);
  await choosePrinter('Receipts', 'Kitchen');
  await prints('Receipts', 'Kitchen');
});
