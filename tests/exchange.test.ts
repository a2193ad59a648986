/*
 * Drives the import and export pages of the running program as a user would, and then compares
 * what the page says with what the database holds. The tests share one shop, one window and one
 * temporary folder. That folder is the program's HOME: lists are written there to be picked in the
 * open dialog, and exports are read back from there. The tests run in order on the same records,
 * so those that import products before the export test delete them again, as it expects a single
 * product.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { utils, write, type CellObject } from '@e965/xlsx';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { findProgram } from '#platform/programs';
import { openListPage } from './listPages';
import { startShop, type Shop } from './shop';

/**
 * Made while the module loads, so that it exists when beforeAll passes it to the program as HOME.
 */
const folder = mkdtempSync(join(tmpdir(), 'exchange-'));
let shop: Shop;
let office: Page;

beforeAll(async () => {
  shop = await startShop({ env: { HOME: folder } });
  office = shop.office;
  // This item and this party are what the rows of sales.csv refer to. The item is also the single
  // product that the export test finds.
  await shop.addItems(['چائے']);
  await shop.write({ kind: 'createParty', form: { name: 'Salt & Pepper' } });
  await office.bringToFront();
});
afterAll(async () => {
  // The shop is undefined if it failed to start, and the folder must be removed even then. The
  // program goes first, because the folder is its HOME.
  await shop?.program.remove();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * With a string the whole name must match. A pattern decides for itself, as Playwright ignores
 * `exact` for it.
 */
const press = (name: string | RegExp): Promise<void> => office.getByRole('button', { name, exact: true }).click();
const openTab = (name: string): Promise<void> => office.getByRole('tab', { name }).click();

/**
 * The dialog is searched for the bare file name, so the file must lie in the folder that the
 * dialog shows, and its name must appear there once.
 */
async function chooseFile(path: string, page = office): Promise<void> {
  await page.getByText('or browse from your computer').click();
  await page.getByRole('dialog', { name: 'Open a file' }).getByText(basename(path), { exact: true }).dblclick();
}

/**
 * Joins the lines as they are and quotes nothing: a cell that holds a comma needs its quotes from
 * the caller, as "1,250.50" has below.
 */
function writeList(name: string, lines: string[]): string {
  const path = join(folder, name);
  writeFileSync(path, lines.join('\n'));
  return path;
}

it.skipIf(!findProgram('soffice'))(
  'imports what LibreOffice saved, with a reason for each row that it skips',
  async () => {
    // One good row and three bad ones. The first writes the party in small letters and the price
    // with a thousands comma, and both must be understood. Messages count the heading as row 1, so
    // the row with # 2 is called row 3.
    const list = writeList('sales.csv', [
      '#,Date,Customer,Item,Quantity,Price,نوٹ',
      '1,2025-03-05,salt & pepper,چائے,2,"1,250.50",x',
      '2,someday,Salt & Pepper,چائے,1,100,x',
      '3,2025-03-06,علی,چائے,1,100,x',
      '4,2025-03-07,Salt & Pepper,چائے,some,100,x',
    ]);
    // A profile of its own keeps this run apart from a LibreOffice that is already open on the
    // computer, and it disappears with the folder. The option takes a URL, not a path.
    const profile = `-env:UserInstallation=${pathToFileURL(join(folder, 'office'))}`;
    // Blocks until the conversion is over and throws if it fails. The result keeps the base name
    // of the list, hence sales.xlsx below.
    execFileSync('soffice', [
      profile,
      '--headless',
      '--infilter=CSV:44,34,76',
      '--convert-to',
      'xlsx',
      '--outdir',
      folder,
      list,
    ]);

    await openListPage(office, 'Utilities', 'Import Data');
    await openTab('Sales');
    await chooseFile(join(folder, 'sales.xlsx'));
    const answer = (question: string, name: string): Promise<void> =>
      office.getByRole('radiogroup', { name: question }).getByRole('radio', { name }).check();
    await answer('The date in row 2 is …', '5 March 2025');
    // The answers decide the figures checked at the end. The stock goes down with the bill, while
    // the balance is to stay: the bill adds 2 × 1,250.50 = 2,501 on credit, so the opening balance
    // becomes -2501 to offset it.
    await answer("Today's stock …", 'change with these bills');
    await answer("Today's cash and balances …", 'have them already, and stay');
    await answer('Bills with no word on their payment are …', 'not paid yet');
    expect(await office.getByRole('list', { name: 'Preview' }).getByRole('listitem').allInnerTexts()).toEqual([
      'Salt & Pepper will be new: Sale of 5 March 2025 · 2 Pkt چائے at Rs 1,250.5 · Rs 2,501 · on credit',
    ]);
    const reasons = [
      "Row 3: date 'someday' is not valid. Write the day first, such as 31/12/2025",
      "Row 4: party 'علی' not found — import Parties first",
      expect.stringContaining("Row 5: quantity 'some' is not a plain number"),
    ];
    // Read once before the import and once after it, because the reasons must be the same in both
    // places.
    const leftOut = async () => (await office.getByRole('log', { name: 'Skipped rows' }).innerText()).split('\n');
    expect(await leftOut()).toEqual(reasons);
    // The button counts the rows of the file, bad ones included: 4 here, of which 1 is created and
    // 3 are skipped.
    await press('Import 4 rows');
    await office.getByText('1 created · 0 updated · 3 skipped').waitFor();
    expect(await leftOut()).toEqual(reasons);
    // The same list again has nothing new, and its answers are known.
    await chooseFile(join(folder, 'sales.xlsx'));
    await office.getByText('Nothing to import.').waitFor();
    expect(shop.stored('SELECT substr(date, 1, 10), grand_total, paid FROM sales')).toEqual([['2025-03-05', 2501, 0]]);
    // The party owes as much as before: the bill was part of what it owed at first.
    expect(shop.stored("SELECT opening_balance FROM companies WHERE name = 'Salt & Pepper'")).toEqual([[-2501]]);
    // The 2 Pkt were taken off once. Had the second choice of the file stored the bill again, 6
    // would be left.
    expect(shop.stored('SELECT quantity FROM warehouses_products')).toEqual([[8]]);
  },
);

it('says that a column which completes the names is imported with them', async () => {
  // Two rows are called Physics, so the title alone doesn't tell the items apart. Joined with the
  // publisher they become “Physics Gohar” and “Physics Ilmi”.
  const path = join(folder, 'books.csv');
  writeFileSync(path, 'Title,Publisher,Shelf,Sale Price\nPhysics,Gohar,7,450\nPhysics,Ilmi,7,520\nAtlas,Ilmi,7,900');
  await openListPage(office, 'Utilities', 'Import Data');
  await openTab('Products');
  await chooseFile(path);
  await office.getByText('Not imported: “Publisher”, “Shelf”.').waitFor();
  // Ticking the longer name puts Publisher to use, so it must drop out of the list of columns that
  // are not imported. Nothing is imported here, so there is nothing to delete.
  await office.getByRole('radio', { name: '“Physics Gohar”' }).check();
  await office.getByText('Not imported: “Shelf”.').waitFor();
});

it("takes over a messy stock list: what the file doesn't give stays, and each row left out has its reason", async () => {
  // The list has no column for the purchase price or the stock, so 80 and 7 must still be there
  // after the import.
  const price = { salePrice: 100, purchasePrice: 80, stock: 7 };
  for (const form of [
    { name: 'Ghee', itemCode: 'SHELF-1', ...price },
    { name: 'Oil', itemCode: 'Oil-9', boxBarcode: 'BOX-9', ...price },
  ])
    await shop.write({ kind: 'createItem', form });
  // A cell whose formula failed: its type is 'e', and its value is an error code instead of a
  // result. The messages expected below show the two codes as #DIV/0! and #NAME?.
  const failed = (f: string, v: number): CellObject => ({ t: 'e', f, v });
  const [divided, unknown] = [failed('1/0', 0x07), failed('price(A2)', 0x1d)];
  // The headings mix languages, and two columns are bait: Retail holds a plain count and Stock
  // Value an amount of money, and neither may pass for a price or a stock. Codes such as oil-9
  // differ from stored ones by their case alone.
  const sheet = utils.aoa_to_sheet([
    ['S#', 'Item Name / چیز کا نام', 'Qeemat (Sale Price)', 'Retail', 'Stock Value', 'بارکوڈ Barcode'],
    [1, 'Ghee', 120, 1, 840, 8961000000017],
    [2, 'Honey', 500, 2, 0, 'oil-9'],
    [3, 'Jam', 300, 3, 0, 'box-9'],
    [4, 'Rice', divided, 4, 0, '444'],
    [5, unknown, 60, 5, 0, '555'],
    [6, 'Salt', 50, 6, 0, unknown],
    [7, 'Tea bags', 250, 7, 0, '777'],
    [8, 'Coffee', 900, 8, 0, '777'],
    [9, 'Oil', '', 9, 700, ''],
  ]);
  const path = join(folder, 'stock.xlsx');
  writeFileSync(path, write(utils.book_new(sheet), { type: 'buffer', bookType: 'xlsx' }) as Buffer);

  await openListPage(office, 'Utilities', 'Import Data');
  await openTab('Products');
  await chooseFile(path);
  // Checks which heading was chosen for each field before anything is imported, so that a wrong
  // guess shows up here and not as an odd figure later.
  for (const [field, header] of [
    ['Item Name *', 'Item Name / چیز کا نام'],
    ['Sale Price', 'Qeemat (Sale Price)'],
    ['Purchase Price', '— Not mapped —'],
    ['Stock', '— Not mapped —'],
    ['Barcode', 'بارکوڈ Barcode'],
    ['Item Code', '— Not mapped —'],
  ] as const)
    expect(await office.getByRole('combobox', { name: field, exact: true }).innerText()).toBe(header);
  await press('Import 9 rows');
  // These add up to 8 of the 9 rows. Oil has neither a price nor a barcode in the file, so nothing
  // about it changes and it is counted nowhere.
  await office.getByText('1 created · 1 updated · 6 skipped').waitFor();
  expect((await office.getByRole('log', { name: 'Skipped rows' }).innerText()).split('\n')).toEqual([
    'Row 3: “Oil” already has the code oil-9. Give this item another code.',
    'Row 4: “Oil” already has the code box-9. Give this item another code.',
    expect.stringMatching(/^Row 5: the formula for Sale Price failed with #DIV\/0!/),
    expect.stringMatching(/^Row 6: the formula for Item Name failed with #NAME\?/),
    expect.stringMatching(/^Row 7: the formula for Barcode failed with #NAME\?/),
    'Row 9: “Tea bags” in another row has 777 too. If several share it, choose no column for such codes',
  ]);
  // Ghee takes the barcode of the file as its code and keeps SHELF-1 as a further one. Oil is as
  // before. For the stock of Tea bags, which the file doesn't give, both 0 and a missing row will
  // do.
  expect(
    shop.stored(`SELECT p.name, p.code, b.product_code, p.price, p.cost, w.quantity FROM products p
      LEFT JOIN product_barcodes b ON b.product_id = p.id LEFT JOIN warehouses_products w ON w.product_id = p.id
      WHERE p.name <> 'چائے' ORDER BY p.id`),
  ).toEqual([
    ['Ghee', '8961000000017', 'SHELF-1', 120, 80, 7],
    ['Oil', 'Oil-9', null, 100, 80, 7],
    ['Tea bags', '777', null, 250, 0, expect.toSatisfy((stock) => !stock)],
  ]);
  // The next file has reasons of its own.
  await chooseFile(writeList('next.csv', ['Name,Unit,Sale Price', 'Salt,Pkt,x']));
  await office.getByText(/^Row 2: sale price 'x' is not a plain number/).waitFor();
  // The export test counts the products, so these must be gone by then.
  for (const name of ['Ghee', 'Oil', 'Tea bags']) {
    const [[id]] = shop.stored(`SELECT id FROM products WHERE name = '${name}'`) as [[number]];
    await shop.write({ kind: 'deleteItem', id });
  }
});

it('imports no price or cost of Rs 0 because its column has an unknown heading', async () => {
  await openListPage(office, 'Utilities', 'Import Data');
  await openTab('Products');
  await chooseFile(writeList('price.csv', ['Name,Unit,Purchase,Sale', 'Salt,Pkt,40,50']));
  // Neither heading is recognised as a price. The button is checked before each choice, so one
  // open question must be enough to keep it disabled.
  for (const [field, heading] of [
    ['Sale Price', 'Sale'],
    ['Purchase Price', 'Purchase'],
  ] as const) {
    // In the first round both fields ask for a column, hence first().
    await office
      .getByText(/^Choose the column that holds it/)
      .first()
      .waitFor();
    expect(await office.getByRole('button', { name: 'Import 1 rows' }).isDisabled()).toBe(true);
    await office.getByRole('combobox', { name: field, exact: true }).click();
    await office.getByRole('option', { name: heading, exact: true }).click();
  }
  await press('Import 1 rows');
  await office.getByText('1 created · 0 updated').waitFor();
  expect(shop.stored("SELECT price, cost FROM products WHERE name = 'Salt'")).toEqual([[50, 40]]);
  const [[id]] = shop.stored("SELECT id FROM products WHERE name = 'Salt'") as [[number]];
  await shop.write({ kind: 'deleteItem', id });

  // A list of phone numbers alone has no balances.
  await openTab('Parties');
  await chooseFile(writeList('phones.csv', ['Name,Phone,Shelf', 'Bilal,03001234567,4']));
  // The party counts as new once it is settled that no column holds its balance. The list isn't
  // imported, so Bilal isn't stored.
  const balance = office.getByRole('combobox', { name: 'Opening Balance', exact: true });
  await balance.click();
  await office.getByRole('option', { name: '— Not mapped —' }).click();
  await office.getByText('1 new party.').waitFor();
});

it('shows a phone the whole way from a short list to its button', async () => {
  // Later tests use the same window, so its size is put back at the end.
  const usual = office.viewportSize();
  await openListPage(office, 'Utilities', 'Import Data');
  await openTab('Products');
  await chooseFile(writeList('short.csv', ['Name,Category,Unit,Sale Price,Stock', 'A,Tea,Pkt,5,1', 'B,Tea,Pkt,x,1']));
  const button = office.getByRole('button', { name: 'Import 2 rows' });
  await button.waitFor();
  await office.setViewportSize({ width: 390, height: 844 });
  await office.getByText('will be new').waitFor();
  // Refuses to click what something else covers.
  await button.click({ trial: true });
  if (usual) await office.setViewportSize(usual);
});

it('lets other windows write in between, and goes on when its page is left', async () => {
  await openListPage(office, 'Utilities', 'Import Data');
  await openTab('Categories');
  // Long enough that the import is still running when the other write arrives and the page is
  // left.
  await chooseFile(writeList('categories.csv', ['Name', ...Array.from({ length: 500 }, (_, n) => `Category ${n}`)]));
  await press('Import 500 rows');
  // Without this wait the other category could be stored before the import has begun, and the test
  // would prove nothing.
  await office.getByText(/Importing row [\d,]+ of 500/).waitFor();
  await shop.write({ kind: 'createCategory', name: 'In between' });
  await openListPage(office, 'Utilities', 'Export Data');
  await office.getByText('Categories: 500 created, 0 updated').first().waitFor();
  // Ids grow with each insert, so categories with a higher id than 'In between' were imported
  // after it.
  const [[after]] = shop.stored(
    "SELECT count(*) FROM categories WHERE id > (SELECT id FROM categories WHERE name = 'In between')",
  ) as [[number]];
  expect(after).toBeGreaterThan(0);
});

it('saves the ticked columns, all lists in one file, and what an accountant imports', async () => {
  // Finds the saved file by comparing the folder before and after, so a name that is already there
  // would not be noticed. The message is awaited first, as the file may not be complete before it.
  // Name and content come back as one string, to be checked together.
  const save = async (button: string, told: string): Promise<string> => {
    const before = readdirSync(folder);
    await press(button);
    const dialog = office.getByRole('dialog', { name: 'Save as' });
    await dialog.getByRole('button', { name: 'Save', exact: true }).click();
    await office.getByText(told).first().waitFor();
    const [file = ''] = readdirSync(folder).filter((name) => !before.includes(name));
    return `${file}\n${readFileSync(join(folder, file), 'utf8')}`;
  };
  const choose = async (field: string, option: string): Promise<void> => {
    await office.getByRole('combobox', { name: field }).click();
    await office.getByRole('option', { name: option }).click();
  };

  await openListPage(office, 'Utilities', 'Export Data');
  await office.getByRole('checkbox', { name: 'Category' }).uncheck();
  await office.getByText('3 columns · 1 rows').waitFor();
  await choose('File format', 'CSV (.csv)');
  expect(await save('Export', 'Exported 1 row')).toBe('products.csv\nName,Unit,Sale Price\nچائے,Pkt,Rs 250');
  await openTab('Units');
  await office.getByText(/^2 columns/).waitFor();

  await office.getByRole('checkbox', { name: 'Categories' }).uncheck();
  await office.getByRole('checkbox', { name: 'Combine into a single file' }).check();
  await choose('Combined format', 'PDF (.pdf)');
  // Not awaited here: the promise is fulfilled when the print dialog gets its content, which the
  // next line sets off. Listening afterwards could miss it.
  const asked = office.evaluate(() => new Promise<string | null>((resolve) => api!.printing.onDialog(resolve)));
  await press('Export Combined');
  expect(await asked).toMatch(/Combined Export[^]*Salt &amp; Pepper/);
  await choose('Combined format', 'CSV (.csv)');
  expect(await save('Export Combined', 'Combined export saved')).toMatch(
    /^combined-export\.csv\nProducts\nName,Category,[^]*\n\nParties\n/,
  );

  await openTab('Accounting Software');
  await office.getByRole('textbox', { name: 'From date' }).fill('');
  expect(await save('Export for Tally', 'Exported for Tally')).toMatch(
    /^tally-export\.xml\n[^]*<LEDGER NAME="Salt &amp; Pepper">/,
  );
});

it('imports nothing while another window does, as both would add what the books lack', async () => {
  // The time in the name makes sure that no earlier record matches when the count must be 0.
  const name = `Sweet ${Date.now()}`;
  const list = writeList('sweets.csv', ['Name,Sale Price', `${name},50`]);
  const other = await shop.program.openPage();
  // Holds the lock until its page closes, because the inner promise never settles. `void` keeps
  // evaluate from waiting for it.
  await other.evaluate(() => void navigator.locks.request('tavo.import', () => new Promise(() => undefined)));
  await office.bringToFront();
  await openListPage(office, 'Utilities', 'Import Data');
  await office.getByRole('tab', { name: 'Products' }).click();
  await chooseFile(list, office);
  const start = office.getByRole('button', { name: 'Import 1 row' });
  await start.click();
  await office.getByText('Another window is importing a list').first().waitFor();
  expect(shop.stored(`SELECT count(*) FROM products WHERE name = '${name}'`)).toEqual([[0]]);
  // Closing the page frees the lock, so the same button now imports the list that is still chosen.
  await other.close();
  await start.click();
  await office.getByText('1 created · 0 updated').waitFor();
});
