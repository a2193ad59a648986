// Prints and exports the gallery's list, under the program's content security policy and with its host.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { hasCups, startCups } from '#main/printing/testCups';
import { findProgram } from '#platform/programs';
import { servePage, type ServedPage } from './browser';
import { startNetworkPrinter } from './networkPrinter';
import { holdToasts } from './pages/toasts';
import { startShop, type Shop } from './shop';

const folder = mkdtempSync(join(tmpdir(), 'lists-'));
/**
 * The printer has to listen before CUPS is set up, because the Laser queue is given its port.
 */
const laser = await startNetworkPrinter();
/**
 * Stays undefined on a machine without CUPS. The shop then starts without a server of its own to
 * print to, and the tests that need one are skipped.
 */
let cups: Awaited<ReturnType<typeof startCups>> | undefined;
let shop: Shop;
let gallery: ServedPage;
let policy: string;
let page: Page;

beforeAll(async () => {
  // No printer answers for the first queue.
  if (hasCups) cups = await startCups({ Attic: 9, Laser: laser.port });
  gallery = await servePage('renderer/kit.html');
  shop = await startShop({ env: cups && { CUPS_SERVER: cups.server } });
  // The policy is read from the answer that the shop gives its own page, so the gallery is held to
  // the same rules as the program. The check below stops the run if the header is missing, as the
  // tests would otherwise pass under no policy at all.
  policy = await shop.office.evaluate(async () => (await fetch('/')).headers.get('content-security-policy') ?? '');
  expect(policy).toContain('default-src');
});
afterEach(() => page?.close());
// The queue's server stops before the printer behind it closes. The question marks cover a setup
// that failed halfway.
afterAll(async () => {
  await Promise.all([shop?.program.remove(), gallery?.close(), cups?.stop()]);
  laser.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Opens the gallery with so many rows. With `settings` the page has a host, and uses the shop's printers. */
async function open(rows: number, settings?: object): Promise<void> {
  page = await gallery.browser.newPage({ viewport: { width: 1366, height: 768 } });
  // Every answer of the gallery's server is passed on with the shop's policy added. This must
  // stand before the page is opened, since a document takes its policy from the headers it arrives
  // with.
  await page.route('**/*', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, headers: { ...response.headers(), 'content-security-policy': policy } });
  });
  // The gallery's page can't reach the shop's host itself. A call there goes through this function
  // to the test, which repeats it in the shop's office page and hands the result back. The input
  // travels as JSON, so only plain values get through.
  await page.exposeFunction('askHost', (verb: string, input: unknown[]) =>
    shop.office.evaluate(`api.printing.${verb}(...${JSON.stringify(input)})`),
  );
  // The script runs before the page's own code, which therefore finds `api` from the start. The
  // Proxy turns any method name into a call of askHost, so printing methods need no list here. The
  // settings are fixed: subscribing to changes does nothing and returns an empty unsubscribe
  // function.
  if (settings) {
    await page.addInitScript(`globalThis.api = {
      printing: new Proxy({}, { get: (_, verb) => (...input) => askHost(verb, input) }),
      settings: { get: async () => (${JSON.stringify(settings)}), onChanged: () => () => {} },
      secrets: { load: async () => ({}), onChanged: () => () => {} },
    }`);
  }
  await page.goto(`${gallery.url}?page=print&rows=${rows}`);
  await holdToasts(page);
}

const dialog = (): Locator => page.getByRole('dialog', { name: 'Print — Parties / Balances' });
const field = (name: string): Locator => dialog().getByRole('combobox', { name });
const press = (name: string): Promise<void> => dialog().getByRole('button', { name }).click();
const printButton = (): Locator => page.locator('[data-tour=grid-print]');
const toolbarButton = (name: string): Locator => page.locator('[data-tour=txn-toolbar]').getByRole('button', { name });
const preview = (): Locator => page.frameLocator('iframe[title="Print preview"]').locator('body');
/**
 * Finds codes from 00000 to 00999. The word boundaries keep out digits inside a phone number:
 * +923001000000 holds 00100, but has digits on both sides of it.
 */
const codesIn = (text: string): string[] => text.match(/\b00\d{3}\b/g) ?? [];

describe('printing a list', () => {
  it.skipIf(!hasCups || !findProgram('pdftotext'))(
    'puts 200 rows on A5 landscape as previewed, with the headings on every page (needs CUPS and Poppler)',
    async () => {
      await open(200, { vals: { companyName: 'Khan & Sons' }, hardware: { defaultPrinterName: 'Attic' } });
      await printButton().click();
      // The dialog starts on the default from the settings. That queue leads to a port where
      // nothing answers, so the job can only arrive if the choice of Laser below is obeyed.
      expect(await field('Printer').inputValue()).toBe('Attic');
      await field('Printer').selectOption('Laser');
      await field('Orientation').selectOption('Landscape');
      await field('Page size').selectOption('A5');
      await dialog().getByText('200 records will be printed in a tabular layout on A5 (landscape), exactly').waitFor();
      // The preview may still show the former paper just after a choice. A first page of 8 to 12
      // rows tells that it has caught up, and only then are its codes kept for comparison with the
      // paper.
      await expect.poll(async () => codesIn(await preview().innerText()).length).toBeOneOf([8, 9, 10, 11, 12]);
      const previewed = codesIn(await preview().innerText());
      await press('Print');
      await dialog().waitFor({ state: 'detached' });

      await expect.poll(() => laser.jobs.length, { timeout: 60_000 }).toBe(1);
      // The bytes that the printer received are fed to the Poppler tools on standard input, which
      // is what the dash among the arguments stands for.
      const poppler = (tool: string, ...words: string[]): string =>
        execFileSync(tool, words, { input: laser.jobs[0], encoding: 'utf8' });
      // A5 on its side is 210 x 148 mm, which makes about 595 x 420 points of 1/72 inch. The
      // pattern allows for rounding.
      expect(poppler('pdfinfo', '-')).toMatch(/Page size: +59[456][.\d]* x 4(19|20)/);
      // pdftotext ends each page with a form feed, so the split leaves one empty piece at the end,
      // which is dropped.
      const sheets = poppler('pdftotext', '-layout', '-', '-').split('\f').slice(0, -1);
      expect(sheets.length).toBeGreaterThan(10);
      for (const sheet of sheets) {
        expect(sheet).toMatch(/CODE +PARTY NAME +PHONE +NOTE +BILLS +BALANCE/);
        expect(sheet).toMatch(/Khan & Sons · Parties \/ Balances\s*$/);
      }
      expect(codesIn(sheets[0] ?? '')).toEqual(previewed);
      const text = sheets.join('');
      // The set shows that no row is lost between two sheets. It wouldn't notice a row printed
      // twice, but the count of phone numbers below would.
      expect(new Set(codesIn(text)).size).toBe(200);
      // The tags must come out as text. One name in five has them, so 200 rows give 40.
      expect(text.match(/<b>Bold<\/b>/g)).toHaveLength(40);
      expect(text.match(/\+92300\d{7}/g), 'no figure is broken').toHaveLength(200);
      expect(text).toMatch(/[\u0600-\u06FF]/);
      expect(laser.jobs[0]?.includes('NotoSansArabic'), 'the Urdu font goes along').toBe(true);
    },
  );

  it.skipIf(!hasCups)('tells when the printer of the settings is gone (needs CUPS)', async () => {
    await open(3, { hardware: { defaultPrinterName: 'Sold' } });
    await printButton().click();
    // A printer that the system no longer knows stays in the list as the chosen one, so that
    // printing fails with its name instead of quietly going to another.
    await expect
      .poll(() => field('Printer').locator('option').allTextContents())
      .toEqual([...['Sold', 'Attic', 'Laser', 'Save as PDF']]);
    await press('Print');
    await page.getByText('The printer "Sold" isn\'t set up').first().waitFor();
  });

  it("starts on the settings' paper; a screen's dialog keeps the choice, the button's doesn't", async () => {
    await open(1, { print: { regPageSize: 'A5' } });
    // The dialogs are both left by Cancel after Legal was chosen. Opened again, the button's is
    // back on the settings' A5, while the toolbar's still has Legal. As the button comes first,
    // the toolbar's start on A5 also shows that the button's choice didn't leak into it.
    for (const [opener, second] of [
      [printButton(), 'A5'],
      [toolbarButton('Print'), 'Legal'],
    ] as const) {
      await opener.click();
      await dialog().getByText('1 record will be printed in a tabular layout on A5 (portrait)').waitFor();
      await field('Page size').selectOption('Legal');
      await press('Cancel');
      await opener.click();
      expect(await field('Page size').inputValue()).toBe(second);
      await press('Close');
    }
  });

  it('lays out one page of 50,000 rows, and offers no printer without a host', async () => {
    await open(50_000);
    await printButton().click();
    await preview().getByText('50000 records').waitFor();
    // The text counts all 50,000 records, but only the rows of one page are built. Laying out the
    // whole list would make the dialog wait for it.
    expect(await preview().locator('tbody tr').count()).toBeLessThan(100);
    expect(await preview().locator('tfoot').innerText()).toBe('My Business · Parties / Balances');
    expect(await field('Printer').count()).toBe(0);
  });
});

describe('exporting a list', () => {
  async function save(button: Locator): Promise<string> {
    // The download is awaited before the click, as its event could otherwise pass unheard.
    const [download] = await Promise.all([page.waitForEvent('download'), button.click()]);
    const file = join(folder, download.suggestedFilename());
    await download.saveAs(file);
    return file;
  }

  /** The lines that LibreOffice shows of a file. Texts stand in quotes, numbers and results of formulas don't. */
  function seenByOffice(file: string, ...options: string[]): string[] {
    // A profile of its own keeps this run apart from a LibreOffice that is already open on the
    // machine and from its settings.
    const profile = `-env:UserInstallation=${pathToFileURL(join(folder, 'office'))}`;
    const convert = ['--convert-to', 'csv:Text - txt - csv (StarCalc):44,34,76,1,,0,true'];
    // The result goes to a folder of its own, because an exported CSV has the same name as the
    // converted one and would be overwritten. A second conversion replaces the first.
    execFileSync('soffice', [profile, '--headless', ...options, ...convert, '--outdir', join(folder, 'seen'), file], {
      stdio: 'pipe',
    });
    return readFileSync(join(folder, 'seen', 'parties-balances.csv'), 'utf8')
      .trim()
      .split(/\r?\n/);
  }

  it.skipIf(!findProgram('soffice'))('gives files that LibreOffice opens, and runs nothing of (needs it)', async () => {
    await open(200);
    const lines = seenByOffice(await save(toolbarButton('Export to Excel')));
    await page.getByText('Exported 200 rows').first().waitFor();
    // One line of headings and 200 rows.
    expect(lines).toHaveLength(201);
    expect(lines.slice(0, 3)).toEqual([
      '"Code","Party name","Phone","Note","Bills","Balance"',
      expect.stringMatching(/^"00001","عائشہ بیکرز","\+923001000000",("")?,0,"Rs 0.00"$/),
      '"00002","<b>Bold</b> & Sons","+923001000001","Pays on Fridays",1,"Rs 7,919.00"',
    ]);
    expect(lines[4]).toContain('"=1+1"');

    const fromCsv = seenByOffice(await save(page.getByRole('button', { name: 'CSV' })), '--infilter=CSV:44,34,76');
    // A CSV file can't mark a cell as text, so the export puts an apostrophe before the equals
    // sign, which keeps it from being read as a formula.
    expect(fromCsv[4]).toContain(`"'=1+1"`);
  });

  it('writes and reads 50,000 rows in a worker, which ends with its job', async () => {
    await open(50_000);
    let workers = 0;
    page.on('worker', () => workers++);
    const file = await save(toolbarButton('Export to Excel'));
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      page.getByRole('button', { name: 'Read a file' }).click(),
    ]);
    await chooser.setFiles(file);
    await page.getByText('Rows read: 50000').first().waitFor();
    await page.getByText('00001 | عائشہ بیکرز | +923001000000 | | 0 | Rs 0.00').first().waitFor();
    // One worker wrote the file and another read it. Both must be gone afterwards, which is polled
    // because ending takes a moment.
    expect(workers).toBe(2);
    await expect.poll(() => page.workers()).toEqual([]);
  });
});
