/*
 * Checks the import of product lists, whose prices and stock may be for a piece or a carton, from
 * CSV text to the stored item, and of sales by the carton. Before each test the books are opened
 * anew with the same few units and products, so each expected number follows from those figures
 * and the rows of the test. Most tests pass lines through `imported`, which returns only the
 * errors, then read the item back by name. The tests of warnings, of the remedy for a shop without
 * units and of the preview call the domain's own functions instead.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { ITEMS, UNITS, getItemsByName, getUnitShort, write } from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import type { ItemInput } from '#shared/records/items';
import { mappingOf, matchColumns, rowsOf, tableOf } from './columnMatching';
import { getDomain } from './domains';
import { runImport } from './runImport';
import { importRows } from './testImport';

// The lists of distributors name prices and stock by the piece and by the carton.

const [PCS, CTN, BOX, KG, GRAM, PKT] = [901, 902, 903, 904, 905, 906];
/**
 * Takes the first item of the name and fails the test when there is none. Call it after the
 * import: it also finds products that the list itself has created, such as Ghee.
 */
const item = (name: string) => getItemsByName(name)[0] ?? expect.unreachable();
const PRODUCTS = getDomain('products');

// Replaces the units with fixed ids, so that the forms and the expected values can name them. A
// carton gets no general conversion here: its size is known only from an item that states it.
beforeEach(async () => {
  await openTestBooks(({ db }) =>
    db.exec(`
      DELETE FROM units;
      INSERT INTO units (id, code, name) VALUES
        (${PCS}, 'Pcs', 'Piece'), (${CTN}, 'Ctn', 'Carton'), (${BOX}, 'Box', 'Box'), (${KG}, 'Kg', 'Kilogram'), (${GRAM}, 'g', 'Gram'), (${PKT}, 'Pkt', 'Packet');
      INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (${KG}, ${GRAM}, 1000), (${BOX}, ${PCS}, 10)`),
  );
  // The size of the carton is both the conversion rate and the packing. `prices` is spread last,
  // so a form could also replace the stock of 48 pieces.
  const inCartons = (name: string, size: number, prices: Omit<ItemInput, 'name'>): ItemInput => ({
    name,
    unitId: PCS,
    secondaryUnitId: CTN,
    conversionRate: size,
    packQty: size,
    stock: 48,
    ...prices,
  });
  // Pepsi's carton has a price of its own: 1320, where 24 pieces at 60 make 1440. Fanta has none,
  // so its carton follows the piece. Juice is the other way round: it is counted in cartons, and
  // the piece is its second unit. Milk has no second unit at all, so a carton or box of it can't
  // be converted.
  const forms = [
    inCartons('Pepsi', 24, { salePrice: 60, purchasePrice: 50, boxPrice: 1320, packCost: 1150 }),
    inCartons('Fanta', 24, { salePrice: 60, purchasePrice: 50 }),
    inCartons('Surf', 10, { salePrice: 115, boxPrice: 1040 }),
    { name: 'Milk', unitId: PCS, salePrice: 100, stock: 3 },
    { name: 'Dove', unitId: PCS, secondaryUnitId: BOX, conversionRate: 10, packQty: 10, salePrice: 9 },
    { name: 'Juice', unitId: CTN, secondaryUnitId: PCS, conversionRate: 24, salePrice: 1200, stock: 4 },
    { name: 'Sugar', unitId: KG, salePrice: 150, stock: 50 },
  ];
  for (const form of forms) await write({ kind: 'createItem', form });
});

/**
 * Encodes the file as base64, the form in which `importRows` is given it here.
 */
const csv = (lines: readonly string[]): string => Buffer.from(lines.join('\n')).toString('base64');
const imported = async (...lines: string[]) => (await importRows('products', [], csv(lines))).errors;

/**
 * Rows under this heading need their empty cells: 'Fanta,Ctn,1440,,5,' has no purchase price, a
 * stock of 5 and no barcode.
 */
const HEAD = 'Item Name,Unit,Sale Price,Purchase Price,Stock,Barcode';

// Fanta at 1440 a carton gives 1440 / 24 = 60 a piece. As 60 × 24 is 1440 again, no boxPrice is
// stored, and 5 cartons become 120 pieces. At 1450 the piece is rounded to 60.42, which makes
// 1450.08 for 24, so the carton keeps 1450 as its boxPrice.
it.each<[name: string, expected: Partial<ReturnType<typeof item>>, ...lines: string[]]>([
  // A carton with a price of its own says nothing about a piece.
  ['Pepsi', { salePrice: 60, boxPrice: 1320, purchasePrice: 50, packCost: 1150 }, HEAD, 'Pepsi,Ctn,1320,1150,,'],
  ['Pepsi', { salePrice: 60, boxPrice: 1400, purchasePrice: 50, packCost: 1150 }, HEAD, 'Pepsi,Ctn,1400,,,'],
  ['Fanta', { salePrice: 60, boxPrice: null, stock: 120 }, HEAD, 'Fanta,Ctn,1440,,5,'],
  ['Fanta', { salePrice: 60.42, boxPrice: 1450, purchasePrice: 50 }, HEAD, 'Fanta,Ctn,1450,,,'],
  // A row for each unit, in any order.
  ['Surf', { salePrice: 120, boxPrice: 1000, stock: 150 }, HEAD, 'Surf,Pcs,120,,,', 'Surf,Ctn,1000,,15,'],
  ['Surf', { salePrice: 120, boxPrice: 1000 }, HEAD, 'Surf,Ctn,1000,,,', 'Surf,Pcs,120,,,'],
  ['Fanta', { salePrice: 65, boxPrice: 1500 }, HEAD, 'Fanta,Ctn,1500,,,', 'Fanta,,65,,,'],
  // The unit of a heading, then that of a cell, goes before that of the row.
  [
    'Fanta',
    { salePrice: 61, boxPrice: null, stock: 120 },
    'Item Name,Unit,Sale Price (Pcs),Sale Price (Ctn),Stock (Pcs)',
    'Fanta,Ctn,61,1460,120',
  ],
  ['Fanta', { salePrice: 65, boxPrice: null, stock: 240 }, 'Item Name,Stock,Sale Price', 'Fanta,10 ctn,1560/Ctn'],
  ['Fanta', { stock: 240 }, 'Item Name,Stock,Sale Price', 'Fanta,10 Carton (24 Pcs),'],
  ['Sugar', { salePrice: 160, stock: 12 }, HEAD, 'Sugar,,"Rs 160/-",,12kg,'],
  ['Sugar', { salePrice: 160, stock: 2.5 }, HEAD, 'Sugar,,0.16/g,,2500 g,'],
  ['Fanta', { salePrice: 60, stock: 120 }, 'Item Name,Packing,Sale Price,Stock', 'Fanta,Ctn,1440,5'],
  ['Juice', { salePrice: 1300, stock: 10 }, HEAD, 'Juice,Ctn,1300,,10,'],
  ['Ghee', { unitId: KG, salePrice: 550, stock: 12 }, 'Item Name,Sale Price,Stock (Kg)', 'Ghee,550,12'],
  // Its cells could be units, but their headings say what they are.
  ['Jar', { salePrice: 50 }, 'Name,Category,Price', 'Jar,Box,50'],
  ['Pepsi', { salePrice: 65, packCost: 1150 }, 'Item Name,Unit,Purchase Price,Retail Price', 'Pepsi,Ctn,1150,65/Pcs'],
  ['Fanta', { salePrice: 45.83, purchasePrice: 50 }, HEAD, 'Fanta,Ctn,1100,1200,,'],
  ['Surf Excel', { unitId: PKT, salePrice: 450, stock: 12 }, 'Item Name,Price,Stock', 'Surf Excel,450,12 packets'],
  // A heading above all kinds of products leaves the unit to each.
  ['Sugar', { salePrice: 160, stock: 12 }, 'Item Name,Price (Per Kg/Ltr/Pc),Stock (Pcs/Kg)', 'Sugar,160,12'],
  ['Sugar', { salePrice: 160, stock: 12 }, 'Item Name,Price,Stock (Units)', 'Sugar,160,12'],
  ['Ghee', { unitId: KG, stock: 12 }, 'Item Name,Unit,Price,Stock (Pcs)', 'Ghee,Kg,550,12'],
  ['Juice', { stock: 5 }, 'Item Name,Stock (Pcs)', 'Juice,120'],
  // A batch that is sold, and a carton without loose pieces beside it.
  ['Milk', { salePrice: 100, stock: 70 }, HEAD, 'Milk,Pcs,100,,70,', 'Milk,Pcs,100,,0,'],
  ['Fanta', { salePrice: 60, boxPrice: 1400, stock: 120 }, HEAD, 'Fanta,Ctn,1400,,5,', 'Fanta,Pcs,60,,0,'],
  ['Milk', { stock: 0 }, HEAD, 'Milk,Pcs,,,0,', 'Milk,Pcs,,,0,'],
])('give %s %j', async (name, expected, ...lines) => {
  // Must be checked beside the fields: the first Pepsi row expects just the prices that the item
  // had before, so a refused row would otherwise pass unnoticed.
  expect(await imported(...lines)).toEqual([]);
  expect(item(name)).toMatchObject(expected);
});

// The last two rows are caught by comparing price and cost. With a carton bought at 1150, a piece
// costs about 47.92. A carton's price must reach that times the square root of 24, about 235, and
// 60 doesn't. Without a cost in the row, the stored 50 a piece counts, which makes the limit about
// 245 for the 65.
it.each<[why: RegExp, ...lines: string[]]>([
  [
    /^Row 1: stock '2 ctn 3 pcs' is not clear\. Write it as one number in one unit, such as/,
    HEAD,
    'Fanta,,,,2 ctn 3 pcs,',
  ],
  [/^Row 1: stock '5-3' is not clear/, HEAD, 'Fanta,,,,5-3,'],
  [/^Row 1: sale price '1\/2' is not clear/, HEAD, 'Fanta,,1/2,,,'],
  // The size of another item's box.
  [/^Row 1: “Milk” is counted in Pcs, and nothing says how many Pcs one Box is/, HEAD, 'Milk,Box,1200,,10,'],
  [/^Row 1: “Fanta” .* one Box is/, HEAD, 'Fanta,Box,1440,,5,'],
  [/^Row 1: “Fanta” .* one Box is/, HEAD, 'Fanta,,,,5 Box,'],
  [/^Row 1: 'Ctn \(12 Pcs\)' doesn't fit “Fanta”, which has 24 Pcs in it/, HEAD, 'Fanta,Ctn (12 Pcs),700,,,'],
  [/^Row 1: its stock is for Box, and the product is counted in Pcs\. Write it for Pcs/, HEAD, 'New,Pcs,60,,10 Box,'],
  [/^Row 1: only some of its figures name a unit/, HEAD, 'New,,60,,10 Box,'],
  [/^Row 1: its sale price is far below .* for one Pcs\. If it is, write 60\/Pcs/, HEAD, 'Fanta,Ctn,60,1150,,'],
  [/^Row 1: its sale price is far below .* for one Pcs/, HEAD, 'Fanta,Ctn,65,,,'],
])('are refused with a way out: %s', async (why, ...lines) => {
  // A deep copy, so that a change made inside a stored item would show in the comparison, too.
  const before = structuredClone(ITEMS);
  expect(await imported(...lines)).toEqual([expect.stringMatching(why)]);
  // A row is refused as a whole: its clear figures aren't stored either, and no product "New" is
  // left behind.
  expect(ITEMS).toEqual(before);
});

// Stocks are compared in the item's own unit: 3 pieces and 5 cartons of Fanta are 3 against 120.
// In one and the same unit, even equal stocks are refused unless one of them is 0. "New" isn't
// stored yet, so its rows are brought together by their name.
it.each<[why: RegExp, ...rows: string[]]>([
  [/gives the same product a stock, too\. Write the whole stock into one/, 'Milk,Pcs,,,50,', 'Milk,Pcs,,,70,'],
  [/gives the same product a stock, too/, 'Fanta,Pcs,,,3,', 'Fanta,Ctn,,,5,'],
  // Two batches of as many each.
  [/gives the same product a stock, too/, 'Milk,Pcs,,,50,', 'Milk,Pcs,,,50,'],
  [/gives the same product another price\. Leave one/, 'Milk,Pcs,50,,,', 'Milk,Pcs,55,,,'],
  [/gives the same product a stock, too/, 'New,Pcs,,,50,', 'New,Pcs,,,70,'],
])('leave out two rows that contradict each other: %s', async (why, ...rows) => {
  const before = structuredClone(ITEMS);
  // Both rows are reported, since each is compared with the other. Importing one of them would be
  // a silent choice between the two.
  expect(await imported(HEAD, ...rows)).toEqual([expect.stringMatching(why), expect.stringMatching(why)]);
  expect(ITEMS).toEqual(before);
});

// The parameters are the places of the two rows in the file, counted from 1.
it.each([
  [1, 2],
  [2, 1],
])('bring a new product in its smaller unit, and say how its carton follows: rows %i and %i', async (pcs, ctn) => {
  // The order is swapped because the smaller unit has to win wherever it stands. The earlier row
  // decides only where neither unit is part of the other.
  const rows = pcs < ctn ? ['New,Pcs,60,,2,111', 'New,Ctn,1200,,1,222'] : ['New,Ctn,1200,,1,222', 'New,Pcs,60,,2,111'];
  // Only the carton's row is refused. The pattern ignores case because "Add" starts a sentence in
  // the message.
  expect(await imported(HEAD, ...rows)).toEqual([
    expect.stringMatching(new RegExp(`^Row ${ctn}: .*nothing says how many .*add Ctn to the .*units in its form`, 'i')),
  ]);
  // The row has no item code, so its barcode 111 becomes the code of the new item.
  expect(item('New')).toMatchObject({ unitId: PCS, salePrice: 60, stock: 2, itemCode: '111' });
});

it('take the price of the unit that the item is counted in, beside one of its pieces', async () => {
  // In cartons, 60 a piece is 60 × 24 = 1440, which contradicts 1300. The row in the item's own
  // unit wins, though it comes second.
  expect(await imported(HEAD, 'Juice,Pcs,60,,,', 'Juice,Ctn,1300,,10,')).toEqual([
    expect.stringMatching(/^Row 1: row 2 gives the same product another price/),
  ]);
  expect(item('Juice')).toMatchObject({ salePrice: 1300, stock: 10 });
});

describe('the barcode in the row of a carton', () => {
  it("becomes the carton's, beside that of a piece", async () => {
    const rows = ['Fanta,Pcs,60,,,111', 'Fanta,Ctn,1440,,,222'];
    // The second round has the carton's row alone, with the barcode that is stored by then. A code
    // that the item already has isn't new, so it is no error.
    for (const lines of [rows, rows.slice(1)]) expect(await imported(HEAD, ...lines)).toEqual([]);
    expect(item('Fanta')).toMatchObject({ itemCode: '111', boxBarcode: '222' });
    expect(item('Fanta').altBarcodes).not.toContain('222');
  });

  it('is one of its own, though it stands in both columns', async () => {
    const both = 'Item Name,Unit,Item Code,Barcode,Sale Price';
    // The same code in both columns counts once. Surf's two codes differ, and with 11 digits the
    // item code passes for a barcode as well, as 8 to 14 digits do.
    expect(await imported(both, 'Fanta,Ctn,8964000111222,8964000111222,1440')).toEqual([]);
    expect(item('Fanta').boxBarcode).toBe('8964000111222');
    expect(await imported(both, 'Surf,Ctn,89640001113,89640001114,1440')).toEqual([
      expect.stringMatching(/^Row 1: “Surf” can have only one barcode for its Ctn/),
    ]);
  });

  it('may stand in a column of codes', async () => {
    expect(await imported('Item Name,Unit,Code,Sale Price', 'Fanta,Ctn,8964000111222,1440')).toEqual([]);
    expect(item('Fanta')).toMatchObject({ boxBarcode: '8964000111222', itemCode: expect.stringMatching(/^ITM/) });
    // "F-24" isn't all digits, so it is taken as an item code, not as the carton's barcode. An
    // item has only one of those, and the row of the piece sets it.
    expect(await imported('Item Name,Unit,Code,Sale Price', 'Fanta,Pcs,F-1,60', 'Fanta,Ctn,F-24,1440')).toEqual([
      expect.stringMatching(/^Row 2: row 1 gives the same product another item code/),
    ]);
    expect(item('Fanta').itemCode).toBe('F-1');
  });

  it('changes no code that is there', async () => {
    await imported(HEAD, 'Fanta,Ctn,,,,222');
    const before = item('Fanta');
    // The row's new price of 1500 is given up together with its barcode, as the last check of this
    // test expects.
    expect(await imported(HEAD, 'Fanta,Ctn,1500,,,333')).toEqual([
      "Row 1: “Fanta” already has the barcode 222 for its Ctn. Empty this row's barcode",
    ]);
    // Juice is counted in cartons, so its piece is no pack that could hold a barcode of its own.
    expect(await imported(HEAD, 'Juice,Pcs,,,,444')).toEqual([
      expect.stringMatching(/^Row 1: “Juice” can't have a barcode for its Pcs\. Empty/),
    ]);
    expect(item('Fanta')).toEqual(before);
  });
});

it('are announced as without a unit only where no figure names one either', () => {
  const row = { name: 'Ghee', salePrice: '550' };
  expect(PRODUCTS.warningFor?.([{ ...row, stock: '12 Kg' }], {})).toBeUndefined();
  // Also shows that `warningFor` exists: without it, the optional call above would give undefined
  // and pass.
  expect(PRODUCTS.warningFor?.([row], {})).toMatch(/1 product can't be sold/);
});

it('get the units that they need in a new shop, and Pcs where they name none', async () => {
  await openTestBooks(({ db }) => db.exec('DELETE FROM unit_conversions; DELETE FROM units'));
  const rows = [
    { Name: 'Lux', Price: 90, Stock: 12 },
    { Name: 'Sugar', Price: 150, Stock: '50 Kg' },
    { Name: 'Ghee', Price: 550, Stock: '5 kg' },
  ];
  const table = { headers: ['Name', 'Price', 'Stock'], rows };
  const mapping = mappingOf(PRODUCTS.dbColumns, matchColumns(PRODUCTS.dbColumns, table).mapping, {});
  // Without units in the books, even the rows that name Kg are counted in the warning.
  expect(PRODUCTS.warningFor?.(rowsOf(PRODUCTS, table, mapping), mapping)).toMatch(/3 products can't be sold/);
  const whole = (await PRODUCTS.remedy?.apply(table, mapping)) ?? expect.unreachable();
  // The remedy returns a changed table and the columns chosen for it. From here on both must be
  // used together, in place of the old table and mapping.
  const found = { ...mapping, ...whole.chosen };
  expect(PRODUCTS.warningFor?.(rowsOf(PRODUCTS, whole.table, found), found)).toBeUndefined();
  expect(await runImport(PRODUCTS, whole.table.rows, found)).toMatchObject({ created: 3, errors: [] });
  // "Kg" and "kg" become one unit, and Lux, which names none, brings in the piece.
  expect(UNITS.map(({ full, short }) => [full, short])).toEqual([
    ['Piece', 'Pcs'],
    ['Kg', 'Kg'],
  ]);
  expect(['Lux', 'Sugar', 'Ghee'].map((name) => getUnitShort(item(name).unitId))).toEqual(['Pcs', 'Kg', 'Kg']);
});

it('show before the import what will be stored', () => {
  const table = tableOf(
    {
      rows: [
        { Name: 'Fanta', Unit: 'Ctn', Price: 1320, Stock: 5 },
        { Name: 'Pepsi', Unit: 'Ctn', Price: 1300, Stock: 1 },
      ],
      sheets: {},
      sheetNames: [],
      fileName: '',
    },
    true,
    PRODUCTS,
  );
  const mapping = mappingOf(PRODUCTS.dbColumns, matchColumns(PRODUCTS.dbColumns, table).mapping, {});
  const shown = rowsOf(PRODUCTS, table, mapping).map((row) =>
    ['salePrice', 'stock'].map((key) =>
      PRODUCTS.dbColumns.find((one) => one.key === key)?.shown?.(row[key] ?? '', row),
    ),
  );
  // Fanta's carton follows its piece, so the price is shown as 1320 / 24 = 55. Pepsi's carton has
  // its own price, so only that changes and is shown by the carton. Both stocks are shown in
  // pieces.
  expect(shown).toEqual([
    ['Rs 55 a Pcs', '120 Pcs'],
    ['Rs 1,300 a Ctn', '24 Pcs'],
  ]);
});

it('of sales by the carton take the carton out of the stock', async () => {
  const list = (...rows: string[]) => importRows('sales', [], csv(['Date,Customer,Item,Quantity,Unit,Price', ...rows]));
  const sold = '05/03/2025,Asif,Fanta';
  const { errors } = await list(
    `${sold},1 Ctn,,1430`,
    `${sold},1,Ctn,1430/ctn`,
    `${sold},1 Ctn,Pcs,60`,
    `${sold},5-3,,60`,
  );
  expect(errors).toEqual([
    expect.stringMatching(/^Row 3: it names two units, Pcs and Ctn/),
    expect.stringMatching(/^Row 4: quantity '5-3' is not clear/),
  ]);
  // Two cartons of 24 use up the 48 pieces. The two refused rows take nothing.
  expect(item('Fanta').stock).toBe(0);
  const mapping = { qty: 'Qty (Ctn)', price: 'Unit Price' };
  // The unit in the heading is written into the cell. "Unit Price" names no unit, so that figure
  // stays as it is.
  expect(rowsOf(getDomain('sales'), { rows: [{ 'Qty (Ctn)': 2, 'Unit Price': 1430 }] }, mapping)).toEqual([
    { qty: '2 Ctn', price: '1430' },
  ]);
});
