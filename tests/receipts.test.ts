/*
 * Follows receipts from a sale at the till to a network printer, and checks what becomes of them
 * when the printer is off, a window closes or a copy fails. One shop and one printer port serve
 * all tests, so their order counts: invoice numbers run on from INV-1 to INV-6, and the third test
 * turns the printer off for those after it. Later tests start a printer on the same port, since
 * the shop keeps the address that beforeAll gave it. What arrived is read from the printer's list
 * of jobs.
 */
import { once } from 'node:events';
import { createServer as createPrinter } from 'node:net';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { printed } from '#shared/printing/escpos/testPrinter';
import { todayStr } from '#shared/rules/dates';
import { openListPage } from './listPages';
import { startNetworkPrinter } from './networkPrinter';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX } from './till';

let shop: Shop;
let page: Page;
const printer = await startNetworkPrinter();
const receipts = printer.jobs;

beforeAll(async () => {
  shop = await startShop();
  const { office } = shop;
  await office.evaluate(
    (address) => api?.printing.addPrinter({ name: 'Till', connectionType: 'network', address, isDefault: true }),
    printer.address,
  );
  await shop.addItems(['Green tea', 'چائے']);
  // The shop's logo, a black bar.
  await office.evaluate(async () => {
    // The canvas is filled edge to edge, so the logo shows up in the printed dots as long black
    // runs that letters don't have.
    const canvas = Object.assign(document.createElement('canvas'), { width: 1000, height: 200 });
    canvas.getContext('2d')?.fillRect(0, 0, 1000, 200);
    const [, drawn = ''] = canvas.toDataURL().split(',');
    const { fileName } = await api!.files.saveStoredImage(drawn, 'bar.png', 'logo');
    // The settings name the picture by its stored file, so it has to be saved before this call.
    await api!.settings.set({ print: { companyLogo: fileName } });
  });
  page = await shop.openTill();
});
afterAll(async () => {
  printer.close();
  await shop?.program.remove();
});

async function sell(item: string): Promise<void> {
  const search = page.getByLabel(SEARCH_BOX);
  await search.fill(item);
  await search.press('Enter');
  // The price shows that the item has reached the invoice. Pressing Save before that could save a
  // sale without it.
  await expect.poll(() => page.getByLabel('Price/Unit').first().inputValue()).toBe('250');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
}
const toast = (text: string | RegExp) => page.getByText(text).last().waitFor();

it('sends the receipt of a sale to the printer, with pictures of the letters that it lacks', async () => {
  await sell('Green tea');
  await toast('Sale Invoice INV-1 · Till');
  await sell('چائے');
  await toast('Sale Invoice INV-2 · Till');

  const papers = receipts.map((bytes) => printed(bytes).paper.join('\n'));
  // The second name is in letters that the printer lacks, so its line shows as shaded blocks,
  // while the price after it is still text.
  expect(papers).toEqual([
    expect.stringMatching(/\*No: INV-1 [^]*\n\*1\. Green tea +250\.00\*\n/),
    expect.stringMatching(/\*No: INV-2 [^]*\n\*[▒ ]+\*\n\*[▒ ]+ 250\.00\*\n/),
  ]);
  for (const bytes of receipts) {
    // A row counts as logo when it has a black run of 190 to 240 dots after a white one, or is 232
    // black dots and nothing else.
    const rowsOfLogo = printed(bytes)
      .pictures.flat()
      .filter((row) => /01{190,240}(0|$)|^1{232}$/.test(row));
    expect(rowsOfLogo.length).toBeGreaterThan(35);
  }
});

it('opens the cash drawer that is plugged into the printer', async () => {
  // Counting from here keeps the test free of how many receipts came before. The newest job is
  // then the drawer command.
  const before = receipts.length;
  await page.keyboard.press('Control+Alt+O');
  await expect.poll(() => receipts.length).toBe(before + 1);
  // The printer's command to open the cash drawer (ESC p).
  expect(Buffer.from(receipts.at(-1) ?? []).toString('latin1')).toMatch(/^\x1bp\x00/);
});

it('keeps the sale when the printer is off, and says what to do', async () => {
  printer.close();
  await sell('Green tea');
  await toast('The receipt is missing: Sale Invoice INV-3');
  await toast(/The printer "Till" doesn't take the receipt at .* Check that it is on/);
  // The sale is read from the file itself, opened read-only beside the running program, so the
  // check doesn't rest on what the window shows.
  const db = new Database(join(shop.program.dataFolder, 'tavo.db'), { readonly: true });
  expect(db.prepare('SELECT grand_total FROM sales WHERE reference_no = ?').pluck().get('INV-3')).toBe(250);
  db.close();
});

it('lets the last row of a list be pressed while the toast about a receipt stays', async () => {
  const { office, stored, write } = shop;
  await write({ kind: 'createParty', form: { name: 'Ali' } });
  // Ids only grow here, so the highest one belongs to the row that was written last.
  const newest = (table: string): number => Number(stored(`SELECT max(id) FROM ${table}`).flat()[0]);
  const partyId = newest('companies');
  const itemId = newest('products');
  // Twenty more sales make the list long enough to scroll. Each is 0.1 × 250 = 25, which has to
  // agree with the total in the draft.
  for (let count = 0; count < 20; count++) {
    const items = [{ itemId, qty: 0.1, unitId: 0, price: 250 }];
    const sale = { docKey: 'sale-invoices', type: 'Sale', ref: `OLD-${count}`, paymentMethod: 'cash' } as const;
    await write({ kind: 'postLedgerTxn', draft: { ...sale, date: todayStr(), partyId, items, total: 25 } });
  }
  await openListPage(office, 'Sale', 'Sale Invoices');
  await office.getByText('The receipt is missing').last().waitFor();
  await office.locator('[data-tour="data-grid"]').evaluate((grid) => grid.scrollTo({ top: grid.scrollHeight }));
  // Playwright clicks only once nothing else would receive the click. A toast lying over the last
  // row would make this time out.
  await office.getByRole('button', { name: 'Row actions' }).last().click({ timeout: 10_000 });
  await office.getByRole('menu').waitFor();
  await office.keyboard.press('Escape');
});

it('tells another window of receipts that a closed one leaves unprinted, and prints all of them there', async () => {
  await page.reload();
  // The program's parts that print load with the first sale. From now on they don't arrive.
  await page.getByLabel(SEARCH_BOX).waitFor();
  await page.waitForLoadState('networkidle');
  // A handler that neither continues nor answers a request leaves it hanging. It is set after the
  // page has gone quiet, because the till itself would not load otherwise.
  await page.route('**/*.js', () => undefined);
  await sell('Green tea');
  await toast('Sale completed');
  await page.close();
  const { office } = shop;
  // INV-3 is still missing from the test with the printer off, and INV-4 joins it when the till
  // closes before printing.
  await office.getByText('2 receipts are missing: INV-3, INV-4').last().waitFor();
  await office.getByText('The receipt is missing').first().waitFor({ state: 'detached' });
  const replacement = await startNetworkPrinter(printer.port);
  await office.getByRole('button', { name: 'Print again' }).press('Enter');
  await office.getByText('Sale Invoice INV-4 · Till').last().waitFor();
  // Read as latin1, each byte becomes one character, so the number can be found among the printer
  // commands. The older receipt has to come first.
  expect(replacement.jobs.map((bytes) => /INV-\d/.exec(bytes.toString('latin1'))?.[0])).toEqual(['INV-3', 'INV-4']);
  await office.getByText('are missing').first().waitFor({ state: 'detached' });

  page = await shop.openTill();
  // The shortcut prints the latest receipt once more, even in a newly opened till, which makes it
  // the third job after INV-3 and INV-4.
  await page.keyboard.press('Control+P');
  await toast('Sale Invoice INV-4 · Till');
  expect(replacement.jobs).toHaveLength(3);
  replacement.close();
});

it('misses a receipt until its last copy has printed', async () => {
  const { office } = shop;
  await office.evaluate(() => api?.settings.set({ vals: { copies: '2' } }));
  // Goes off after the first copy.
  const dying = createPrinter((socket) => socket.resume().on('end', () => dying.close()));
  // The sale must not start before the port is open, or the first copy would fail as well and the
  // test would show nothing about the second.
  await once(dying.listen(printer.port, '127.0.0.1'), 'listening');
  await sell('Green tea');
  await toast('The receipt is missing: Sale Invoice INV-5');
  const replacement = await startNetworkPrinter(printer.port);
  await office.getByRole('button', { name: 'Print again' }).press('Enter');
  // Both copies come again, although the first had already gone out: a receipt is repeated as a
  // whole.
  await expect.poll(() => replacement.jobs.length, { timeout: 10_000 }).toBe(2);
  await office.getByText('The receipt is missing').first().waitFor({ state: 'detached' });
  replacement.close();
  // Back to one copy, since the next test expects a single job.
  await office.evaluate(() => api?.settings.set({ vals: { copies: '1' } }));
});

it('knows the receipt of a sale whose window goes right after it was sent, and prints it as the last one', async () => {
  // The route applies to sockets opened from now on, so the till is closed and opened again below.
  // Once a message with the sale has passed, isSent stays true and every later answer of the host
  // is dropped.
  await page.context().routeWebSocket(/bridge/, (socket) => {
    const host = socket.connectToServer();
    let isSent = false;
    socket.onMessage((message) => {
      isSent ||= String(message).includes('postLedgerTxn');
      host.send(message);
    });
    // The window never hears what became of its sale.
    host.onMessage((message) => void (isSent || socket.send(message)));
  });
  await page.close();
  page = await shop.openTill();
  const search = page.getByLabel(SEARCH_BOX);
  await search.fill('Green tea');
  await search.press('Enter');
  await page.getByLabel('Received', { exact: true }).fill('1000');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  // The till can't report success here, so the stored sale is the only sign that the host has
  // finished and the window may close.
  await expect.poll(() => shop.stored("SELECT grand_total FROM sales WHERE reference_no = 'INV-6'")).toEqual([[250]]);
  await page.close();

  const { office } = shop;
  await office.getByText('The receipt is missing: Sale Invoice INV-6').last().waitFor();
  const replacement = await startNetworkPrinter(printer.port);
  page = await shop.openTill();
  await page.keyboard.press('Control+P');
  await toast('Sale Invoice INV-6 · Till');
  // The amount typed at the till has to survive its window: 1,000 received less 250 leaves 750
  // change.
  expect(replacement.jobs.map((bytes) => printed(bytes).paper.join('\n'))).toEqual([
    expect.stringMatching(/\*No: INV-6 [^]*\*Received +1,000\.00\*[^]*\*Change +750\.00\*/),
  ]);
  await office.getByText('The receipt is missing').first().waitFor({ state: 'detached' });
  replacement.close();
});
