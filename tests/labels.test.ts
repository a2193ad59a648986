/*
 * Tests the page that makes barcode labels, from the choice of an item to what a scanner reads on
 * the printed page. One shop and one window serve the whole run, and the tests build on each
 * other: the first stores the item that the printing tests and several later ones use, and
 * settings chosen in one stay for the next. Print jobs go through CUPS to a network printer that
 * collects them; they are then drawn as pictures and read with zbarimg. Where these tools are
 * missing, the printing tests are skipped and the others still run.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { hasCups, startCups } from '#main/printing/testCups';
import { findProgram } from '#platform/programs';
import { chooseIn, openListPage } from './listPages';
import { startNetworkPrinter } from './networkPrinter';
import { startShop, type Shop } from './shop';

const folder = mkdtempSync(join(tmpdir(), 'labels-'));
/**
 * Has to listen before CUPS starts, because its port goes into the CUPS setup.
 */
const stickers = await startNetworkPrinter();
let cups: Awaited<ReturnType<typeof startCups>> | undefined;
let shop: Shop;
let office: Page;

/**
 * Both codes end in a valid check digit. The twelve digits of the UPC become an EAN-13 with a zero
 * in front.
 */
const EAN = '8964000123454';
const UPC = '036000291452';

beforeAll(async () => {
  if (hasCups) cups = await startCups({ Stickers: stickers.port });
  shop = await startShop({ env: cups && { CUPS_SERVER: cups.server } });
  office = shop.office;
  await openListPage(office, 'Utilities', 'Barcode Generator');
});
afterAll(async () => {
  // The shop is missing if the setup failed early, and CUPS where it is not installed; the rest
  // must be cleaned up even so.
  await Promise.all([shop?.program.remove(), cups?.stop()]);
  stickers.close();
  rmSync(folder, { recursive: true, force: true });
});

const settings = (): Locator => office.locator('[data-tour="barcode-form"]');
const preview = (): Locator => office.locator('[data-tour="barcode-preview"]');
const press = (name: string): Promise<void> => office.getByRole('button', { name, exact: true }).click();

const choose = (field: string, option: string) => chooseIn(settings(), field, option);

it('asks for an item first', async () => {
  await office.getByText('No items yet').waitFor();
  const form = { salePrice: 1250, stock: 5 };
  await shop.write({
    kind: 'createItem',
    form: {
      ...form,
      name: 'Basmati <b>Rice</b> of the Punjab, aged for two years, extra long grain, 5 kg',
      itemCode: EAN,
      altBarcodes: [UPC],
    },
  });
  await settings().waitFor();
});

describe.skipIf(!hasCups || !findProgram('pdftoppm') || !findProgram('zbarimg'))(
  'labels (needs CUPS, Poppler and ZBar)',
  () => {
    /** Prints, and answers what a scanner reads on each page. */
    async function scanPrinted(): Promise<string[][]> {
      // Empties the very array that the printer fills. A job left from an earlier call would end
      // the wait below at once.
      stickers.jobs.length = 0;
      await press('Print Barcodes');
      await expect.poll(() => stickers.jobs.length).toBe(1);
      // A folder for each job keeps the pages of earlier jobs out of the count.
      const place = mkdtempSync(join(folder, 'job-'));
      writeFileSync(join(place, 'job.pdf'), stickers.jobs[0] ?? '');
      execFileSync('pdftoppm', ['-r', '400', '-gray', join(place, 'job.pdf'), join(place, 'page')]);
      const pages = readdirSync(place).filter((name) => name.endsWith('.pgm'));
      return pages.map((page) => {
        const read = execFileSync('zbarimg', ['-q', '--raw', '--nodbus', join(place, page)], { encoding: 'utf8' });
        // A sheet with 24 equal labels gives 24 equal lines, which the set brings down to one. On
        // a page without a readable code zbarimg exits with an error, and execFileSync throws.
        return [...new Set(read.trim().split('\n'))];
      });
    }

    beforeAll(async () => {
      await choose('Printer', 'Stickers');
      await settings().getByRole('textbox', { name: 'Quantity' }).fill('3');
    });

    it.each(['CODE128', 'EAN-13', 'QR'])('of type %s fill one page each, and scan as the stored code', async (type) => {
      await press(type);
      for (const size of ['38 × 25 mm', '50 × 25 mm', '65 × 38 mm']) {
        await choose('Label size', size);
        expect(await scanPrinted(), size).toEqual([[EAN], [EAN], [EAN]]);
      }
    });

    it.each(['CODE128', 'EAN-13', 'QR'])('of type %s fill one sheet with 24', async (type) => {
      await settings().getByRole('textbox', { name: 'Quantity' }).fill('30');
      await press(type);
      await choose('Label size', 'A4 sheet (24 up)');
      await preview().getByText('Preview · 24 labels').waitFor();
      // Of the 30 asked for, a sheet takes 24: one page must come out, and no second one with the
      // other 6.
      expect(await scanPrinted()).toEqual([[EAN]]);
    });
  },
);

const texts = (): Promise<string> => preview().innerText();

it('makes labels for the item whose code is scanned into the box', async () => {
  const { changes } = await shop.write({
    kind: 'createItem',
    form: { name: 'Apple Juice', salePrice: 90, stock: 5, itemCode: '96385074' },
  });
  const box = settings().getByRole('combobox', { name: 'Item' });
  // A scanner types the code and presses Enter. Basmati comes last, so that the tests below find
  // it chosen and Apple Juice can be deleted.
  for (const [code, name] of [
    ['96385074', 'Apple Juice'],
    [EAN, 'Basmati'],
  ] as const) {
    await box.fill(code);
    await box.press('Enter');
    await expect.poll(texts).toContain(name);
  }
  await shop.write({ kind: 'deleteItem', id: changes.items?.put?.[0]?.id ?? 0 });
});

it('shows a long name to its end, where the size and the colour stand', async () => {
  await press('CODE128');
  for (const size of ['38 × 25 mm', '50 × 25 mm', 'A4 sheet (24 up)']) {
    await choose('Label size', size);
    const name = preview().getByText('extra long grain, 5 kg').first();
    // Text that is cut off still counts in the scroll size, so a clipped name measures more than
    // its box.
    const isWhole = () =>
      name.evaluate((box) => box.scrollWidth <= box.clientWidth && box.scrollHeight <= box.clientHeight);
    await expect.poll(isWhole, { message: size }).toBe(true);
  }
});

it('ticks the box whose text was pressed', async () => {
  await settings().getByText('Show price', { exact: true }).click();
  await expect.poll(texts).not.toContain('Rs 1,250');
  // Without this, an empty preview would pass for one without a price.
  expect(await texts()).toContain('Basmati');
  await settings().getByText('Show additional text', { exact: true }).click();
  await settings().getByRole('textbox', { name: 'Additional text' }).fill('Batch 12');
  await expect.poll(texts).toContain('Batch 12');
});

it('warns of a code that scans as another than the stored one', async () => {
  await choose('Barcode to print', `Alt 1 · ${UPC}`);
  await press('EAN-13');
  // Twelve digits fit with a zero in front, so no warning is due. The count below does not wait,
  // so the preview must have changed before it is taken.
  await expect.poll(texts).toContain('0 036000 291452');
  expect(
    await settings()
      .getByText(/These labels/)
      .count(),
  ).toBe(0);
  await shop.write({ kind: 'createItem', form: { name: 'Loose sugar', itemCode: 'SUGAR-1' } });
  await settings().getByRole('combobox', { name: 'Item' }).fill('sugar');
  await office.getByRole('option', { name: 'Loose sugar' }).click();
  // EAN-13 is still chosen at this point, and it cannot hold letters or a dash.
  await settings()
    .getByText(/but the item is stored under SUGAR-1. Choose CODE128/)
    .waitFor();
  await press('CODE128');
  await expect.poll(texts).toContain('SUGAR-1');
  expect(
    await settings()
      .getByText(/These labels/)
      .count(),
  ).toBe(0);
});

/** Types into a box, and tries to go to another page. */
async function expectKept(box: Locator, text: string): Promise<void> {
  await box.fill(text);
  // Alt+1 would lead to another page. The text is still in the box at the end, and the test of the
  // box size goes on to save it.
  await office.keyboard.press('Alt+1');
  await office.getByRole('dialog', { name: 'Discard your changes?' }).waitFor();
  await press('Keep Editing');
  expect(await box.inputValue()).toBe(text);
}

it('asks before a typed box size goes with the page', async () => {
  await shop.write({ kind: 'createItem', form: { name: 'Candles', itemCode: 'CANDLE', boxBarcode: 'CRATE' } });
  await settings().getByRole('combobox', { name: 'Item' }).fill('candles');
  await office.getByRole('option', { name: 'Candles' }).click();
  await choose('Barcode to print', 'Box · CRATE');
  await expectKept(settings().getByRole('textbox', { name: /per Scan/ }), '12');
  await press('Save');
  await office.getByText('Candles · 12 in the box').first().waitFor();
});

it('gives an item without a code one of its own, and changes nothing else', async () => {
  await shop.write({ kind: 'createBrand', name: 'Acme' });
  const brandId = Number((shop.stored('SELECT max(id) FROM brands')[0] as number[])[0]);
  const batches = [{ batchNo: 'B1', qty: 4 }];
  await shop.write({ kind: 'createItem', form: { name: 'Honey', brandId, stock: 4, batches, description: 'Wild' } });
  const id = Number((shop.stored('SELECT max(id) FROM products')[0] as number[])[0]);
  // Only the cloud brings items without a code.
  const db = new Database(join(shop.program.dataFolder, 'tavo.db'));
  db.prepare("UPDATE products SET code = '' WHERE id = ?").run(id);
  db.close();
  // Goes through the program, unlike the change of the code above. It has to come before the
  // snapshot, which includes the price.
  await shop.write({ kind: 'setItemPrice', itemId: id, price: 900 });
  // Leaves out the code, the one thing that is meant to change. Because of the join, a lost batch
  // would show as a missing row.
  const stored = () =>
    shop.stored(
      `SELECT brand, product_details, batch_no, qty, price, quantity FROM products JOIN product_batches ON product_id = products.id WHERE products.id = ${id}`,
    );
  const before = stored();

  await settings().getByRole('combobox', { name: 'Item' }).fill('honey');
  await office.getByRole('option', { name: 'Honey' }).click();
  // Until a code is saved, the preview uses one made from the id, such as ITEM7 for id 7.
  await expect.poll(texts).toContain(`ITEM${id}`);
  await settings().getByText('using an auto-generated code').waitFor();
  const box = settings().getByRole('textbox', { name: 'New barcode' });
  const proposed = await box.inputValue();
  await expectKept(box, 'HONEY-1');
  await box.fill(' ');
  expect(await office.getByRole('button', { name: 'Generate & Save' }).isDisabled()).toBe(true);
  // Has to bring back the first proposal: the code stored below must equal the one that was read
  // before the typing.
  await press('Regenerate');
  await press('Generate & Save');
  await office.getByText(`Honey · ${proposed}`).first().waitFor();
  await box.waitFor({ state: 'detached' });
  await expect.poll(texts).toContain(proposed);
  expect(shop.stored(`SELECT code FROM products WHERE id = ${id}`)).toEqual([[proposed]]);
  expect(stored()).toEqual(before);
});
