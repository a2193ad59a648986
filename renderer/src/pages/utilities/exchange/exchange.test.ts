import { execFileSync } from 'node:child_process';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  ITEMS,
  PARTIES,
  SAMPLE_TXNS,
  getItemsByName,
  getPartyByName,
  showOtherBooks,
  write,
  type ItemRow,
} from '#data/books';
import { findProgram } from '#platform/programs';
import { openTestBooks } from '#data/books/testBooks';
import { overhearToasts } from '#kit/toasts/notify';
import { gridRowsToRecords } from '#services/spreadsheets';
import { readWorkbook } from '#services/spreadsheets/readFiles';
import { writeCsv, writeXlsx } from '#services/spreadsheets/writeFiles';
import { BOX, DOZEN, EGGS, PIECE, SOAP, TEA } from '#shared/erp/write/testShop';
import { codesOfItem } from '#shared/rules/itemCodes';
import { itemEditOf } from '#shared/rules/itemEdits';
import { buildAccountingFile, documentsWithin } from './accounting';
import { isTotalLine } from './cellTexts';
import { NOT_MAPPED, mappingOf, matchColumns, tableOf } from './columnMatching';
import type { RowValues } from './domain';
import { getDomain } from './domains';
import { PARTY_LIST } from './parties';
import { importRows, type Cells } from './testImport';

const host = vi.hoisted(() => ({ state: 'connected' }));
vi.mock('#device/connection', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  connectionState: () => host.state,
}));

type Books = Awaited<ReturnType<typeof openTestBooks>>;

let books: Books;
beforeEach(async () => {
  books = await openTestBooks();
});

const exportOf = (key: string) => {
  const { exportColumns, exportRows } = getDomain(key);
  return gridRowsToRecords(exportColumns, exportRows());
};

describe('products', () => {
  it('come with their prices, stock and codes, and later rows see what earlier ones made', async () => {
    const result = await importRows('products', [
      { 'Item Name': ' چائے ', 'Sale Price': 'Rs 1,200', Stock: '12 pcs', Barcode: 8964000123456, Unit: 'PIECE' },
      {
        'Item Name': 'چائے',
        'Purchase Price': 'PKR 900',
        'Item Code': 'T-1',
        Barcode: 8964000123456,
        Unit: 'pcs',
      },
      { 'Item Name': ' ', 'Sale Price': 5 },
      { 'Item Name': 'Sugar', 'Item Code': 'soap' },
      { 'Item Name': 'Salt', 'Sale Price': '-Rs 50' },
      { 'Item Name': 'SOAP', Stock: 40 },
    ]);
    expect(result).toMatchObject({ created: 1, updated: 2, skipped: 3 });
    expect(result.errors).toEqual([
      'Row 3: item name is required',
      expect.stringMatching(/^Row 4: “Soap” already has the code soap/),
      expect.stringMatching(/^Row 5: The sale price can’t be negative/),
    ]);
    expect(getItemsByName('چائے')).toMatchObject([
      {
        salePrice: 1200,
        purchasePrice: 900,
        stock: 12,
        itemCode: 'T-1',
        altBarcodes: ['8964000123456'],
        unitId: PIECE,
      },
    ]);
    expect(books.item(SOAP)).toMatchObject({ name: 'SOAP', stock: 40, salePrice: 10, itemCode: 'soap' });
    expect(books.shop.stock(SOAP)).toBe(40);
  });

  it('keep their figures when a column of words feeds them', async () => {
    const before = books.item(SOAP);
    const result = await importRows('products', [
      { Name: 'Soap', Stock: 'Shelf A' },
      { Name: 'Soap', Stock: ' ', Price: '-' },
      { Name: 'Soap', Price: 'ask' },
    ]);
    expect(result).toMatchObject({ updated: 1, skipped: 2 });
    expect(result.errors).toEqual([
      "Row 1: stock 'Shelf A' is not a number",
      "Row 3: sale price 'ask' is not a number",
    ]);
    expect(books.item(SOAP)).toEqual(before);
    const parties = structuredClone(PARTIES);
    const { errors } = await importRows('parties', [{ Name: 'Asif', 'Opening Balance': 'see book' }]);
    expect(errors).toEqual(["Row 1: balance 'see book' is not a number"]);
    expect(PARTIES).toEqual(parties);
  });

  it('keep the code of their labels when they get another, and refuse one that another item has', async () => {
    const form = { name: 'Ghee', itemCode: 'OLD-1', boxBarcode: '900', altBarcodes: ['77'] };
    await write({ kind: 'createItem', form });
    const ghee = () => getItemsByName('ghee')[0];
    await importRows('products', [{ Name: 'Ghee', Barcode: '555' }]);
    const relabelled = { ...form, itemCode: '555', altBarcodes: ['77', 'OLD-1'] };
    expect(ghee()).toMatchObject(relabelled);
    // Codes that the item carries already change nothing.
    for (const Barcode of ['old-1', '900', '555', ''])
      expect(await importRows('products', [{ Name: 'Ghee', Barcode }])).toMatchObject({ updated: 1 });
    expect(ghee()).toMatchObject(relabelled);

    const { errors } = await importRows('products', [
      { Name: 'Oil', Barcode: 'Old-1', 'Item Code': '' },
      { Name: 'Oil', Barcode: '', 'Item Code': '900' },
      { Name: 'Salt', Barcode: '31', 'Item Code': 'S' },
      { Name: 'Rice', Barcode: '31', 'Item Code': 'R' },
      { Name: 'Rice', Barcode: '8.96E+12', 'Item Code': '' },
    ]);
    expect(errors).toEqual([
      'Row 1: “Ghee” already has the code Old-1. Give this item another code.',
      'Row 2: “Ghee” already has the code 900. Give this item another code.',
      'Row 4: “Salt” already has the code 31. Give this item another code.',
      expect.stringMatching(/^Row 5: the spreadsheet program shortened a number to 8\.96E\+12\. /),
    ]);
  });

  it('take no dash for a code, no total for a product, and Urdu digits for numbers', async () => {
    const rows = ['-', 'N/A', '0', '#B'].map((Barcode, place) => ({ Name: `Rice ${place}`, Stock: '۴۵۰', Barcode }));
    const { created, errors } = await importRows('products', [
      ...rows,
      { Name: 'Grand Total', Stock: 1800, Barcode: '' },
    ]);
    expect([created, errors]).toEqual([4, ['Row 5: it is a total of other rows']]);
    expect(ITEMS.filter(({ name }) => name.startsWith('Rice')).map(({ stock, barcode }) => [stock, barcode])).toEqual([
      [450, expect.stringMatching(/^(?!-$)/)],
      [450, expect.stringMatching(/^(?!N)/)],
      [450, expect.stringMatching(/^(?!0$)/)],
      [450, '#B'],
    ]);
  });

  it.each([
    ['8,961,000,000,999', ['8961000000999']],
    ['89,61,00,00,00,999.00', ['8961000000999']],
    ['8961000000017.00', ['8961000000017']],
    ['8961000000017, 8961000000024', ['8961000000017', '8961000000024']],
    ['12,345', ['12,345']],
    ['AB-1,2', ['AB-1,2']],
    ['1.00', ['1.00']],
  ])('with the barcode "%s" scan by %j', async (Barcode, codes) => {
    await importRows(
      'products',
      [{ Name: 'Ghee', Barcode, Price: 5 }],
      writeCsv([{ Name: 'Ghee', Barcode, Price: 5 }]),
    );
    expect(codesOfItem(getItemsByName('ghee')[0] ?? {})).toEqual([codes[0], ...codes]);
  });

  it.each([
    ['Total Qty', true],
    ['Grand Total Rs.', true],
    ['Sub-Total:', true],
    ['مجموعہ', true],
    ['کل رقم', true],
    ['Total', true],
    ['Total Shampoo', false],
    ['Total 7000', false],
    ['Rs 10 Balance', false],
  ])('called "%s" are a total: %s', (name, isTotal) => expect(isTotalLine(name)).toBe(isTotal));

  describe('counted in another unit than the row says', () => {
    const cola = () => getItemsByName('cola')[0];
    beforeEach(async () => {
      const form = { name: 'Cola', unitId: PIECE, salePrice: 50, purchasePrice: 40, stock: 100 };
      const box = { secondaryUnitId: BOX, conversionRate: 12, packQty: 12, boxPrice: 550 };
      await write({ kind: 'createItem', form: { ...form, ...box } });
      await write({ kind: 'createItem', form: { ...form, name: 'Juice' } });
      await write({ kind: 'createItem', form: { name: 'Water', unitId: PIECE, salePrice: 50 } });
    });

    it.each([
      [
        { Stock: 7, Unit: 'Box' },
        { salePrice: 50, purchasePrice: 40, stock: 84, boxPrice: 550 },
      ],
      [
        { Stock: 2, Unit: 'Boxes', Price: 660 },
        { salePrice: 50, purchasePrice: 40, stock: 24, boxPrice: 660 },
      ],
      [
        { Stock: '', Unit: 'box', Price: 'Rs 600', Cost: 500 },
        { salePrice: 50, purchasePrice: 41.67, packCost: 500, stock: 100, boxPrice: 600 },
      ],
      [
        { Stock: 7, Unit: 'Piece.' },
        { salePrice: 50, stock: 7 },
      ],
    ])('take %j for what is in them', async (row, expected) => {
      expect(await importRows('products', [{ Name: 'Cola', ...row }])).toMatchObject({ updated: 1 });
      expect(cola()).toMatchObject({ unitId: PIECE, secondaryUnitId: BOX, conversionRate: 12, ...expected });
    });

    it('take pieces for their part of a box', async () => {
      const form = { name: 'Ghee', unitId: BOX, secondaryUnitId: PIECE, conversionRate: 12, salePrice: 600, stock: 5 };
      await write({ kind: 'createItem', form });
      await importRows('products', [{ Name: 'Ghee', Stock: 120, Unit: 'Piece', Price: 55 }]);
      expect(getItemsByName('ghee')).toMatchObject([{ unitId: BOX, stock: 10, salePrice: 660 }]);
    });

    it('take no box for the dozen that the item is sold in, but a bottle for a piece', async () => {
      const dozen = { secondaryUnitId: DOZEN, conversionRate: 24, packQty: 24 };
      const form = { name: 'Fanta', unitId: PIECE, salePrice: 10, stock: 5, ...dozen };
      books.shop.db.exec('DELETE FROM unit_conversions');
      await showOtherBooks();
      await write({ kind: 'createItem', form });
      const { errors } = await importRows('products', [
        { Name: 'Fanta', Unit: 'Box', Price: 120 },
        { Name: 'Fanta', Unit: 'Dozen', Price: 264 },
        { Name: 'Fanta', Unit: 'Bottles', Price: '' },
      ]);
      expect(errors).toEqual([expect.stringMatching(/^Row 1: “Fanta” .* one Box is/)]);
      expect(getItemsByName('fanta')).toMatchObject([{ salePrice: 11, stock: 5 }]);
    });

    it('stay as they are where nothing links the two, unless nothing was counted yet', async () => {
      const before = structuredClone(getItemsByName('juice'));
      const { errors } = await importRows('products', [
        { Name: 'Juice', Stock: 7, Unit: 'Dozen' },
        { Name: 'Juice', Stock: 7, Unit: 'Crates' },
        { Name: 'Juice', Stock: 7, Unit: 'Tray', Price: 240 },
        { Name: 'Water', Stock: 7, Unit: 'Dozen' },
      ]);
      expect(errors).toEqual([
        expect.stringMatching(
          /^Row 1: “Juice” is counted in Piece, and nothing says how many Piece one Dozen is\. Write/,
        ),
        expect.stringMatching(/^Row 2: “Juice” .* one Crates is/),
        expect.stringMatching(/^Row 3: “Juice” .* one Tray is\. Write .* or add Tray to the item's units/),
      ]);
      expect(getItemsByName('juice')).toEqual(before);
      expect(getItemsByName('water')).toMatchObject([{ unitId: DOZEN, stock: 7 }]);
    });
  });

  it('stay apart when two share a name, and no heading of a group becomes one', async () => {
    const row = (Name: string, Price: number | string, Stock: number | string, Barcode: number | string) => ({
      Name,
      Price,
      Stock,
      Barcode,
    });
    const list = [
      row('SNACKS', '', '', ''),
      row('Kurkure', 50, 30, 111),
      row('kurkure ', 100, 12, 128),
      row('Kurkure', 50, '', 111),
      row('Soap', '', '', ''),
      row('Lays', 60, 5, 7),
    ];
    const result = await importRows('products', list);
    expect(result).toMatchObject({ created: 2, updated: 2, skipped: 2 });
    expect(result.errors).toEqual([
      expect.stringMatching(/^Row 1: it has nothing but a name/),
      expect.stringMatching(/^Row 3: row 2 has the same name with another code\. Give each product a name of its own/),
    ]);
    const kurkure = { salePrice: 50, stock: 30, itemCode: '111', altBarcodes: [] };
    expect(getItemsByName('kurkure')).toMatchObject([kurkure]);
    // The other one comes first now, and is still no new label of the stored one.
    expect(await importRows('products', list.slice(2))).toMatchObject({ updated: 3, skipped: 1 });
    expect(getItemsByName('kurkure')).toMatchObject([kurkure]);

    await write({ kind: 'createItem', form: { name: 'Kurkure', itemCode: '128', salePrice: 90, stock: 1 } });
    expect(await importRows('products', list.slice(1))).toMatchObject({ updated: 5, skipped: 0 });
    expect(getItemsByName('kurkure')).toMatchObject([kurkure, { salePrice: 100, stock: 12, itemCode: '128' }]);
  });

  it('skip a row with a failed formula, in a column of texts too', async () => {
    const before = structuredClone(ITEMS);
    const { errors } = await importRows('products', [
      { Name: '#NAME?', Stock: 1, Barcode: '' },
      { Name: 'Soap', Stock: '#DIV/0!', Barcode: '' },
      { Name: 'Soap', Stock: '', Barcode: '#N/A' },
      { Name: 'Soap', Stock: '', Barcode: 'Err:502' },
    ]);
    expect(errors).toEqual([
      expect.stringMatching(/^Row 1: the formula for Item Name failed with #NAME\?/),
      expect.stringMatching(/^Row 2: the formula for Stock failed with #DIV\/0!/),
      expect.stringMatching(/^Row 3: the formula for Barcode failed with #N\/A/),
      expect.stringMatching(/^Row 4: the formula for Barcode failed with Err:502/),
    ]);
    expect(ITEMS).toEqual(before);
  });

  it('are announced when nobody could sell them for want of a unit', async () => {
    await write({ kind: 'createItem', form: { name: 'Repair', kind: 'service' } });
    const warningFor = (rows: RowValues[]) => getDomain('products').warningFor?.(rows, {});
    expect(warningFor([{ name: 'Salt', unit: 'Piece' }, { name: 'soap' }, { name: 'repair' }, {}])).toBeUndefined();
    expect(
      warningFor([{ name: 'Salt', unit: 'Sack' }, { name: 'Rice' }, { name: 'Soap' }, { name: 'Grand Total' }]),
    ).toMatch(/2 products/);
  });

  it('get the stock of the row though they have batches, less what was sold meanwhile', async () => {
    const form = { name: 'Milk', stock: 10, batches: [{ batchNo: 'B1', qty: 10 }], serials: [{ serialNo: 'S1' }] };
    await write({ kind: 'createItem', form });
    const [milk] = getItemsByName('milk');
    books.onWrite(async ({ kind }) => {
      if (milk && kind === 'updateItem')
        await books.writeElsewhere({ kind: 'adjustStock', itemId: milk.id, delta: -3 });
    });
    await importRows('products', [{ Name: 'Milk', Stock: 25 }]);
    expect(getItemsByName('milk')).toMatchObject([
      { stock: 22, batches: [{ batchNo: 'B1', qty: 10 }], serials: [{ serialNo: 'S1' }] },
    ]);
  });

  it.each([
    ['—', 'service', null],
    ['', 'service', null],
    ['7', 'product', 7],
  ])('that match a service, with the stock "%s", leave a %s', async (stock, kind, stored) => {
    await write({ kind: 'createItem', form: { name: 'Repair', kind: 'service', salePrice: 5 } });
    await importRows('products', [{ Name: 'repair', Stock: stock, 'Sale Price': 6 }]);
    expect(getItemsByName('repair')).toMatchObject([{ kind, stock: stored, salePrice: 6 }]);
  });
});

it('leaves out a second customer of one name, whose balance would replace that of the first', async () => {
  const row = (Name: string, Phone: number | string, Balance: number | string) => ({ Name, Phone, Balance });
  const list = [row('Ali', '0300 1234567', 500), row('ali', 3217654321, 2000), row('Ali', '+92 300 1234567', '')];
  const result = await importRows('parties', list);
  expect(result).toMatchObject({ created: 1, updated: 1, skipped: 1 });
  expect(result.errors).toEqual([expect.stringMatching(/^Row 2: row 1 has the same name with another phone\. Give/)]);
  await write({ kind: 'createParty', form: { name: 'Ali', phone: '0321-7654321', openingBalance: 600 } });
  expect(await importRows('parties', list)).toMatchObject({ updated: 3, skipped: 0 });
  expect(PARTIES.filter(({ name }) => /^ali$/i.test(name)).map(({ openingBalance }) => openingBalance)).toEqual([
    500, 2000,
  ]);
  const { errors } = await importRows('parties', [row('Zain', '9.23E+11', 5)]);
  expect(errors).toEqual([expect.stringMatching(/^Row 1: the spreadsheet program shortened a number/)]);
});

describe('the balances of a list of parties', () => {
  const imported = async (cells: Cells) => {
    const { errors } = await importRows('parties', [{ 'Party Name': 'Ali', ...cells }]);
    return errors[0] ?? getPartyByName('Ali')?.openingBalance;
  };

  it.each<[number, Cells[]]>([
    [1500, ['1500 Dr', 'Dr. 1,500', 'Rs 1,500/-', '1500/- DR', 1500, '۱۵۰۰', '+1500'].map((Balance) => ({ Balance }))],
    [
      -1500,
      [
        '1500 Cr',
        '1500CR.',
        '1500 (Cr)',
        'Cr Rs. 1,500',
        '(1,500)',
        'Rs (1,500.00)',
        '-1500',
        '-Rs 1,500',
        '1500-',
        '−1500',
      ].map((Balance) => ({ Balance })),
    ],
    [-1500, ['Dr/Cr', 'Balance Type', 'Type', 'Bal.'].map((heading) => ({ 'Opening Balance': 1500, [heading]: 'Cr' }))],
    [1500, [{ Balance: 1500, 'Dr/Cr': 'Debit' }]],
    [1500, ['Receivable', 'You will get', 'To Receive', 'بنام'].map((Type) => ({ Balance: 1500, Type }))],
    [-1500, ['Payable', 'You’ll give'].map((Status) => ({ Balance: 1500, Status }))],
    [-1500, [{ Balance: 1500, 'D/C': 'C' }]],
    [0, [{ Balance: 0, 'Dr/Cr': 'Settled' }]],
  ])('%s is read however it is written', async (balance, ways) => {
    for (const way of ways) {
      books = await openTestBooks();
      expect([way, await imported(way)]).toEqual([way, balance]);
    }
  });

  it.each<[headings: string, rows: (number | string)[][], balances: number[]]>([
    [
      'Debit,Credit',
      [
        [1500, ''],
        ['', 2500],
        [0, 'Rs 300/-'],
        ['-', 'Nil'],
        ['', ''],
      ],
      [1500, -2500, -300, 0, 0],
    ],
    [
      'Closing Cr.,Closing Dr.',
      [
        [1500, 0],
        [0, '2,500'],
      ],
      [-1500, 2500],
    ],
    [
      'Receivable,Payable',
      [
        [1500, ''],
        ['', 2500],
      ],
      [1500, -2500],
    ],
    [
      'Debit,Credit,Balance',
      [
        [900, 400, 500],
        [900, 1000, -100],
      ],
      [500, -100],
    ],
    [
      'Closing Balance,',
      [
        [1500, 'Dr'],
        [2500, 'Cr'],
      ],
      [1500, -2500],
    ],
    [
      'To Receive,To Pay',
      [
        [1500, ''],
        ['', 2500],
      ],
      [1500, -2500],
    ],
    [
      'Opening Balance,Debit,Credit,Closing Bal.',
      [
        [1000, 500, '', 1500],
        [1000, '', 300, 700],
        [800, 0, 0, 800],
      ],
      [1500, 700, 800],
    ],
    [
      'Opening Balance (Dr),Opening Balance (Cr),Debit,Credit,Closing Balance (Dr),Closing Balance (Cr)',
      [
        [1000, '', '', 300, 700, ''],
        ['', 200, 50, '', '', 150],
      ],
      [700, -150],
    ],
    [
      'Terms,Balance',
      [
        ['Credit', 500],
        ['Credit', 900],
      ],
      [500, 900],
    ],
    [
      'Remarks,Balance',
      [
        ['Credit', 500],
        ['', 900],
      ],
      [500, 900],
    ],
    ['Credit,Balance', [['Yes', 500]], [500]],
    [
      "Opening Balance,Today's Balance",
      [
        [0, 0],
        [1500, 1500],
        [0, 700],
        [800, ''],
      ],
      [0, 1500, 700, 800],
    ],
    ['Balance (Cr)', [[2500], ['300 Dr'], ['']], [-2500, 300, 0]],
    ['Payable', [[2500]], [-2500]],
    ['Balance', [['Nil'], ['N/A'], ['nil.']], [0, 0, 0]],
  ])('are read from the columns "%s"', async (headings, rows, balances) => {
    const table = [
      `Name,${headings}`,
      ...rows.map((row, place) => [`P${place}`, ...row.map((cell) => `"${cell}"`)].join()),
    ];
    expect(await importRows('parties', [], Buffer.from(table.join('\n')).toString('base64'))).toMatchObject({
      errors: [],
    });
    expect(rows.map((_, place) => getPartyByName(`P${place}`)?.openingBalance)).toEqual(balances);
  });

  it('are read below a heading that spans two columns, with their sides in the next line', async () => {
    const list = `Particulars,Opening Balance,,Transactions,,Closing Balance,
,Debit,Credit,Debit,Credit,Debit,Credit
Ali,700,,300,,1000,
Zain,,300,50,,,250`;
    await importRows('parties', [], Buffer.from(list).toString('base64'));
    expect(['Ali', 'Zain'].map((name) => getPartyByName(name)?.openingBalance)).toEqual([1000, -250]);
  });

  it.each([
    ['Name,Credit', ['Credit']],
    ['Name,Opening Balance,Closing Balance', ['Opening Balance']],
    ['Name,Opening Balance,Debit,Credit', ['Opening Balance', 'Debit', 'Credit']],
    ['Name,Credit Limit,Balance', ['Credit Limit']],
    ["Name,Opening Balance,Today's Balance", []],
  ])('are left to the user where the columns "%s" don\'t say which counts', (headings, unclear) => {
    const headers = headings.split(',');
    const table = {
      headers,
      rows: [Object.fromEntries(headers.map((header) => [header, header === 'Name' ? 'Ali' : 1500]))],
    };
    expect(matchColumns(PARTY_LIST.dbColumns, table).unclear).toEqual(unclear);
  });

  it("are the opening ones where the user says so of a column that would be today's", () => {
    const mapping = mappingOf(PARTY_LIST.dbColumns, { balance: 'Balance' }, { openingBalance: 'Balance' });
    expect(mapping).toMatchObject({ openingBalance: 'Balance', balance: NOT_MAPPED });
  });

  it('stand beside no phone where the list has none', async () => {
    await importRows('parties', [{ Name: 'Ali', Phone: 'N/A', Balance: 5 }]);
    expect(getPartyByName('Ali')?.phone).toBeFalsy();
  });

  it('are not lost when an amount is chosen for the side', () => {
    expect(PARTY_LIST.resolveRow({ name: 'Ali', side: '2500' })).toHaveProperty('error');
    expect(PARTY_LIST.warningFor?.([{ name: 'Ali', side: 'Cr' }], {})).toMatch(/Choose above which column/);
  });

  it.each<[Cells, string]>([
    [{ 'Balance (Credit)': 1500 }, "balance '1500 Credit' is not clear. Write Dr for"],
    [{ Debit: 900, Credit: 400 }, "balance '900 Dr + 400 Cr' is not clear. Write only"],
    [{ Balance: '-1500 Cr' }, "balance '-1500 Cr' is not clear"],
    [{ Balance: '1500 Dr', 'Dr/Cr': 'Cr' }, "balance '1500 Dr' with 'Cr' is not clear"],
    [{ Balance: '1500 credit' }, "balance '1500 credit' is not clear"],
    [{ 'Balance (Cr)': -200 }, "balance '-200 Cr' is not clear. Write 1500 Dr if"],
    [{ 'Balance (To Pay)': 1500 }, "balance '1500 To Pay' is not clear. Write Dr for"],
    [{ Balance: '1500-2000' }, "balance '1500-2000' is not clear"],
    [{ 'Opening Balance': 1000, "Today's Balance": 1500 }, "its opening balance and today's differ by more than"],
    [{ Balance: 1500, 'Dr/Cr': 'paid' }, "'paid' beside balance '1500' is neither Dr nor Cr"],
  ])('%j is refused, as it could be either', async (cells, why) => {
    expect(await imported(cells)).toContain(`Row 1: ${why}`);
    expect(getPartyByName('Ali')).toBeUndefined();
  });

  it.each<[why: RegExp | undefined, rows: RowValues[], name?: string]>([
    [/^“Dena” beside a balance isn't read/, [{ name: 'Ali', balance: '5', type: 'Dena' }]],
    [/^1 supplier would owe the shop money, such as “Lever”/, [{ name: 'Lever', balance: '5', type: 'Supplier' }]],
    [
      /^2 suppliers would/,
      ['Total', 'A', 'B'].map((name, place) => ({ name, balance: `${place + 1}` })),
      'Supplier Name',
    ],
    [undefined, [{ name: 'Lever', balance: '5 Dr', type: 'Supplier' }]],
    [undefined, [{ name: 'Lever', balance: '5', side: 'Payable', type: 'Supplier' }]],
    [undefined, [{ name: 'Ali', balance: '5', type: 'Customer' }], 'Customer / Supplier'],
  ])('are announced with %s where their side may be another one', (why, rows, name = 'Name') => {
    const warning = PARTY_LIST.warningFor?.(rows, { name });
    expect(warning).toEqual(why && expect.stringMatching(why));
  });

  it('are named with the few words beside them that nothing has read', () => {
    const rows = ['Lena', 'Dena', 'Saaf', ''].map((Hisab) => ({ Name: 'A', Balance: 5, Hisab }));
    const matched = matchColumns(PARTY_LIST.dbColumns, { headers: ['Name', 'Balance', 'Hisab'], rows });
    expect(matched.unclear).toEqual(['Hisab']);
  });

  it('are refused where a party has several, as the last would replace the others', async () => {
    const row = (Name: string, Balance: number | string) => ({ Name, Balance });
    const { errors } = await importRows('parties', [row('Ali', 500), row('Zain', 5), row('ali', 700), row('Zain', '')]);
    expect(errors).toEqual([
      expect.stringMatching(/^Row 1: row 3 has a balance of the same party\. Give/),
      expect.stringMatching(/^Row 3: row 1 has/),
    ]);
    expect(getPartyByName('Zain')).toMatchObject({ openingBalance: 5 });
    expect(await importRows('parties', [row('Omar', 0), row('Omar', 0)])).toMatchObject({ errors: [] });
    // A list that changes nothing may name a party as often as it likes.
    expect(await importRows('parties', [row('Zain', 5), row('Zain', 5)])).toMatchObject({ updated: 2 });
  });

  describe('of a party with a bill of 1,900 in the books', () => {
    const asif = () => getPartyByName('Asif');
    beforeEach(async () => {
      await importRows('parties', [{ Name: 'Asif', 'Opening Balance': 100 }]);
      const sale = { Date: '05/03/2025', Customer: 'Asif', Item: 'Soap', Quantity: 1, Price: 1900 };
      await importRows('sales', [sale]);
      expect(asif()).toMatchObject({ openingBalance: 100, balance: 2000 });
    });

    it.each<[Cells, opening: number]>([
      [{ Balance: 2000 }, 100],
      [{ Receivable: 'Rs 2,000', Payable: 'Rs 0' }, 100],
      [{ 'Opening Balance': 300 }, 300],
      // The list that he came from.
      [{ Balance: 100 }, 100],
      [{ Balance: '' }, 100],
    ])('count nothing twice: %j', async (cells, openingBalance) => {
      expect(await importRows('parties', [{ Name: 'Asif', ...cells }])).toMatchObject({ updated: 1, errors: [] });
      expect(asif()).toMatchObject({ openingBalance, balance: openingBalance + 1900 });
    });

    it('are announced when the list is older than the bill', () =>
      expect(PARTY_LIST.warningFor?.([{ name: 'Asif', balance: '100' }], {})).toMatch(
        /^The list says what 1 party owed before .* such as Rs 2,000 for “Asif”/,
      ));

    it.each(['Balance', 'Closing Balance', 'Receivable'])(
      'are refused when they differ from it: %s',
      async (heading) => {
        const { errors } = await importRows('parties', [{ Name: 'Asif', [heading]: 1900 }]);
        expect(errors).toEqual([
          expect.stringMatching(
            /^Row 1: with its bills and payments, the balance of “Asif” is Rs 2,000, and not Rs 1,900/,
          ),
        ]);
        expect(asif()).toMatchObject({ openingBalance: 100 });
      },
    );
  });
});

it.each([
  ['XLSX', (rows: Cells[]) => writeXlsx([{ name: 'List', rows }])],
  ['CSV', writeCsv],
])('exporting products and parties as %s and importing them again changes nothing', async (_format, save) => {
  books = await openTestBooks(({ db }) => db.exec(`UPDATE units SET code = 'same' WHERE id IN (${PIECE}, ${BOX})`));
  for (const form of [
    { name: 'Rice', salePrice: 0.12345, stock: 1.23456, itemCode: '007', altBarcodes: ['1'] },
    { name: 'rice', salePrice: 99, itemCode: '=1+1', unitId: BOX, batches: [{ batchNo: 'B', qty: 3 }], stock: 4 },
    { name: 'Repair', kind: 'service' as const, salePrice: 1_234_567 },
  ])
    await write({ kind: 'createItem', form });
  for (const form of [
    { name: 'علی', phone: '+92 300 1234567', openingBalance: -1500.5, address: 'Main Road,\nLahore' },
    { name: 'علی', phone: '0300', openingBalance: 20, email: 'ali@example.com' },
    { name: 'Trader', gstin: '0012' },
  ])
    await write({ kind: 'createParty', form });

  // The host stores the lines of a batch anew.
  const withoutLineIds = ({ batches, ...item }: ItemRow) => ({
    ...item,
    batches: batches.map(({ batchNo, qty }) => [batchNo, qty]),
  });
  const stored = () => structuredClone({ items: ITEMS.map(withoutLineIds), parties: PARTIES });
  const before = stored();
  expect(before.items).toHaveLength(6);
  for (const key of ['products', 'parties']) {
    const records = exportOf(key);
    expect(await importRows(key, records, save(records))).toMatchObject({ created: 0, updated: 6, errors: [] });
  }
  expect(stored()).toEqual(before);
});

describe('sales and purchases', () => {
  const row = { Date: 45721, Customer: 'asif', Item: 'Soap', Quantity: 2, Price: 'Rs 150' };

  it('become a document each, and every other row is skipped with its reason', async () => {
    const toasts: string[] = [];
    const stop = overhearToasts(({ title }) => toasts.push(title));
    const result = await importRows('sales', [
      row,
      { ...row, Date: '05-Mar-2025 14:30', 'Payment Method': ' Cash ', Unit: 'piece' },
      { ...row, Customer: '' },
      { ...row, Customer: 'Nobody' },
      { ...row, Item: '' },
      { ...row, Item: 'صابن' },
      { ...row, Quantity: 'two' },
      { ...row, Date: '31/02/2025' },
      { ...row, Date: '' },
      { ...row, Price: 'free', 'Payment Method': 'card', 'Reference No.': 'X-9' },
      { ...row, 'Reference No.': 'X-9' },
      { ...row, 'Payment Method': 'bank' },
    ]);
    stop();
    expect(result.errors).toEqual([
      'Row 3: party is required',
      "Row 4: party 'Nobody' not found — import Parties first",
      'Row 5: item is required',
      "Row 6: item 'صابن' not found — import Products first",
      'Row 7: quantity must be greater than zero',
      "Row 8: date '31/02/2025' is not valid. Write the day first, such as 31/12/2025",
      'Row 9: date is required',
      expect.stringMatching(/^Row 11: .*X-9/),
    ]);
    expect(toasts).toEqual(['Sales: 4 created, 0 updated, 8 skipped']);
    const asif = getPartyByName('Asif')?.id;
    expect(SAMPLE_TXNS).toMatchObject([
      { ref: 'INV-1', date: '05/03/2025', partyId: asif, total: 300, balance: 300, paymentMethod: 'credit' },
      { ref: 'INV-2', date: '05/03/2025', items: [{ unitId: PIECE }], balance: 0, paymentMethod: 'cash' },
      { ref: 'X-9', total: 0, paymentMethod: 'card' },
      { ref: 'INV-3', balance: 0, paymentMethod: 'bank' },
    ]);
    expect([books.shop.cash(), books.shop.bank()]).toEqual([300, 5000]);
  });

  it('say why a number can stand for one row only', async () => {
    const numbered = (ref: string, others: Cells = {}) => ({ ...row, 'Reference No.': ref, ...others });
    const list = [numbered('A-1', { Customer: 'Nobody' }), numbered('A-1'), numbered('A-1'), numbered('A-2')];
    expect(await importRows('sales', list)).toMatchObject({
      created: 2,
      errors: [
        "Row 1: party 'Nobody' not found — import Parties first",
        expect.stringMatching(/^Row 3: row 2 has the number A-1 too\. Each row becomes a document of its own\./),
      ],
    });
    const { errors } = await importRows('sales', [numbered('A-2')]);
    expect(errors).toEqual([expect.stringMatching(/^Row 1: the number A-2 is in the books already\./)]);
  });

  const dated = (...dates: (string | number)[]) =>
    importRows(
      'sales',
      dates.map((Date) => ({ ...row, Date })),
    );

  it('stay out where their date may be another day, as one of them has its month first', async () => {
    const { errors } = await dated('12/05/2026', 46154, '12/31/2026', '7-Mar-2026', '2026-03-07', '05/05/2026');
    expect(errors).toEqual([
      expect.stringMatching(/^Row 1: row 3 has the month first, 12\/31\/2026, so this date may be another day\. Write/),
      expect.stringMatching(/^Row 2: row 3 has/),
      expect.stringMatching(/^Row 3: date '12\/31\/2026' is not valid/),
    ]);
  });

  it.each<[string, (string | number)[], string[]]>([
    ['a slip', ['12/05/2026', 46154, '12/31/2026', '25/03/2026'], ['12/05/2026', '12/05/2026', '25/03/2026']],
    ['no date', ['12/05/2026', '31/02/2026', '5-13'], ['12/05/2026']],
    [
      'all months first',
      ['12/05/2026', '12/31/2026', '3-25-26 14:30', '7-Mar-2026'],
      ['05/12/2026', '31/12/2026', '25/03/2026', '07/03/2026'],
    ],
    ['all months first, of which some were taken for days', ['12/31/2026', '03/25/2026', 46154], []],
  ])('are posted on their days in a list with %s', async (_, dates, posted) => {
    await dated(...dates);
    expect(SAMPLE_TXNS.map(({ date }) => date)).toEqual(posted);
  });

  it('are announced with the debts that they would make, and with what they do to the stock', () => {
    const { warningFor } = getDomain('sales');
    const sale = { date: '5/3/2025', party: 'Asif', item: 'Soap', qty: '2', price: 'Rs 150' };
    expect(warningFor?.([sale, sale, { ...sale, paymentMethod: 'cash' }, { ...sale, party: 'Nobody' }], {})).toMatch(
      /^Without a payment method, Rs 600 would be added to the balance of 1 customer\. .* taken off today's stock/,
    );
    expect(warningFor?.([{ ...sale, paymentMethod: 'Cash' }], {})).toMatch(/^The goods are taken off/);
  });

  it('come back from an export with their whole total', async () => {
    const sale = { ...row, Quantity: 48, Price: 2200 / 48 };
    await importRows('sales', [sale, { ...row, Quantity: 3, Price: 10 }]);
    const exported = exportOf('sales').map((record) => ({ ...record, 'Reference No.': '' }));
    expect(exported).toMatchObject([{ Price: 'Rs 45.833', Total: 'Rs 2,200' }, { Price: 'Rs 10' }]);
    // A discount is no rounding.
    await importRows('sales', [...exported, { ...exported[1], Total: 'Rs 29' }]);
    expect(SAMPLE_TXNS.map(({ total }) => total)).toEqual([2200, 30, 2200, 30, 30]);
  });

  it('take a box for the pieces in it', async () => {
    const units = { secondaryUnitId: BOX, conversionRate: 12, packQty: 12 };
    await write({ kind: 'updateItem', ...itemEditOf(books.item(SOAP), units) });
    const before = books.shop.stock(SOAP);
    await importRows('sales', [{ ...row, Unit: 'Box' }]);
    expect(SAMPLE_TXNS).toMatchObject([{ total: 300, items: [{ qty: 24, unitId: PIECE, price: 12.5 }] }]);
    expect(books.shop.stock(SOAP)).toBe(before - 24);
  });

  it('refuse a unit where nothing says how much it holds', async () => {
    const form = { unitId: PIECE, secondaryUnitId: BOX, conversionRate: 12, packQty: 12, salePrice: 50, stock: 100 };
    await write({ kind: 'createItem', form: { ...form, name: 'Cola' } });
    await write({ kind: 'createItem', form: { name: 'Salt', stock: 100 } });
    const [cola, salt] = ['Cola', 'Salt'].map((name) => getItemsByName(name)[0]?.id ?? 0);
    const sold = (Item: string, Unit: string) => ({ ...row, Item, Unit });
    const { errors } = await importRows('sales', [
      ...['Boxes', 'Pc.', 'Bottle', ''].map((unit) => sold('Cola', unit)),
      ...['Carton', 'Dozen', 'Sack'].map((unit) => sold('Cola', unit)),
      ...['Dozen', 'Sack'].map((unit) => sold('Salt', unit)),
    ]);
    expect(errors).toEqual([
      expect.stringMatching(
        /^Row 5: “Cola” is counted in Piece, and nothing says how many Piece one Carton is\. Write/,
      ),
      expect.stringMatching(/^Row 6: “Cola” .* one Dozen is/),
      expect.stringMatching(/^Row 7: “Cola” .* one Sack is/),
      "Row 9: unit 'Sack' not found — import Units first",
    ]);
    expect([cola, salt].map((item) => books.shop.stock(item ?? 0))).toEqual([100 - 24 - 3 * 2, 98]);
  });

  it('stay out of a closed year', async () => {
    await write({ kind: 'closeFiscalYear', periodStart: '01/07/2024', periodEnd: '30/06/2025' });
    const { Customer, ...rest } = row;
    const result = await importRows('purchases', [{ ...rest, Supplier: Customer }]);
    expect(result.errors).toEqual([expect.stringMatching(/^Row 1: .*closed financial year/)]);
  });

  it('are exported with their first line and whole total', async () => {
    const items = [SOAP, TEA, EGGS].map((itemId) => ({ itemId, qty: 2, unitId: PIECE, price: 1000.5 }));
    const draft = { docKey: 'sale-invoices' as const, type: 'Sale Invoice', ref: 'A-1', date: '01/01/2025', items };
    await write({ kind: 'postLedgerTxn', draft: { ...draft, partyId: null, total: 6003, paymentMethod: 'cash' } });
    expect(exportOf('sales')).toEqual([
      {
        Date: '01/01/2025',
        'Reference No.': 'A-1',
        Customer: '',
        Item: 'Soap',
        Quantity: 2,
        Unit: 'Piece',
        Price: 'Rs 1,000.5',
        Total: 'Rs 6,003',
        'Payment Method': 'cash',
      },
    ]);
  });
});

it('takes categories and units by their full names', async () => {
  await importRows('categories', [{ 'Category Name': 'Drinks' }, { 'Category Name': ' DRINKS ' }]);
  expect(exportOf('categories').filter(({ Name }) => /drinks/i.test(String(Name)))).toEqual([{ Name: 'DRINKS' }]);
  const changedAt = () =>
    books.shop.rows('SELECT updated_at, NULL FROM categories UNION ALL SELECT NULL, last_updated FROM units');
  const before = changedAt();
  for (const key of ['categories', 'units']) expect(await importRows(key, exportOf(key))).toMatchObject({ errors: [] });
  expect(changedAt()).toEqual(before);
  const result = await importRows('units', [
    { 'Full Name': 'piece', 'Short Name': 'pc' },
    { 'Full Name': 'Packet', 'Short Name': 'pc' },
    { 'Full Name': 'Kilo', 'Short Name': '' },
  ]);
  expect(result).toMatchObject({ created: 1, updated: 1, errors: ['Row 3: full and short unit names are required'] });
});

it('goes on after a refused row, and ends when the host is gone', async () => {
  const rows = ['A', 'B', 'C', 'D'].map((Name) => ({ Name }));
  books.openSales.length = 0;
  books.onWrite(async (op) => {
    if (op.kind !== 'createCategory' || op.name === 'A') return;
    if (op.name === 'C') host.state = 'lost';
    throw new Error(`No ${op.name}.`);
  });
  const result = await importRows('categories', rows);
  host.state = 'connected';
  expect(books.openSales, 'the window asks before it closes meanwhile').toEqual([true, false]);
  expect(result).toEqual({
    created: 1,
    updated: 0,
    skipped: 3,
    errors: [
      'Row 2: No B.',
      'Row 3: No C.',
      'All rows from row 3 on were left out. Import them again from a file without the others.',
    ],
  });
});

describe('the columns of a file', () => {
  /** What feeds the fields when the rows hold these cells under each heading. */
  const match = (key: string, headers: readonly string[], cells: readonly Cells[string][] = ['x']) =>
    matchColumns(getDomain(key).dbColumns, {
      headers,
      rows: cells.map((cell) => Object.fromEntries(headers.map((header) => [header, cell]))),
    });

  it.each([
    ['products', ['S#', 'Item Name', 'Retail', 'Qty'], { name: 'Item Name', salePrice: 'Retail' }],
    ['products', ['Sr. No.', 'ID', 'No', 'Product', 'U'], { name: 'Product' }],
    ['products', ['Product Name', 'Price'], { name: 'Product Name', salePrice: 'Price' }],
    ['products', ['Item', 'Code'], { name: 'Item', itemCode: 'Code' }],
    ['products', ['#', 'نام', 'SALE-PRICE'], { salePrice: 'SALE-PRICE' }],
    [
      'products',
      ['Item Name / نام', 'Qeemat (Sale Price)', 'Purchase Price خرید', 'Opening Stock - Maal', 'بارکوڈ Barcode'],
      {
        name: 'Item Name / نام',
        salePrice: 'Qeemat (Sale Price)',
        purchasePrice: 'Purchase Price خرید',
        stock: 'Opening Stock - Maal',
        barcode: 'بارکوڈ Barcode',
      },
    ],
    ['products', ['Name', 'Wholesale Price', 'Stock Value', 'Min Stock', 'Unit Cost', 'Stockist'], { name: 'Name' }],
    ['products', ['Stock Code', 'Item Name', 'Sale Price'], { name: 'Item Name', salePrice: 'Sale Price' }],
    ['products', ['Name', 'Stock Sold', 'Stock Location', 'Price/Unit'], { name: 'Name', salePrice: 'Price/Unit' }],
    ['products', ['Item', 'Opening Stock', 'Stock In', 'Stock Out', 'Closing Stock'], { name: 'Item' }],
    ['products', ['Name', 'Carton Sale Price', 'Purchase Price On', 'Price'], { name: 'Name', salePrice: 'Price' }],
    [
      'products',
      ['Item #', 'Description', 'Stock in hand'],
      { itemCode: 'Item #', name: 'Description', stock: 'Stock in hand' },
    ],
    [
      'sales',
      ['Customer Name', 'Quantity', 'Unit Price'],
      { party: 'Customer Name', qty: 'Quantity', price: 'Unit Price' },
    ],
    [
      'sales',
      ['Bill No', 'Bill Date', 'Party', 'Product', 'Qty', 'Rate', 'Payment'],
      { ref: 'Bill No', date: 'Bill Date', party: 'Party', item: 'Product', qty: 'Qty', price: 'Rate' },
    ],
    ['sales', ['Bill', 'Date', 'Invoice Number'], { date: 'Date', ref: 'Invoice Number' }],
    ['purchases', ['Purchase Date', 'Purchase Rate'], { date: 'Purchase Date', price: 'Purchase Rate' }],
    ...['Mobile', 'Mobile No', 'Mobile Number', 'Contact No', 'Contact', 'Cell', 'Cell #', 'Phone Number'].map(
      (phone): [string, string[], Record<string, string>] => ['parties', ['Contact Person', phone], { phone }],
    ),
    [
      'products',
      ['Item Description', 'UOM', 'Group', 'Pur. Rate', 'Qty In Hand'],
      { name: 'Item Description', unit: 'UOM', category: 'Group', purchasePrice: 'Pur. Rate', stock: 'Qty In Hand' },
    ],
    ['products', ['Item Name', 'Item Description', 'Cash in Hand'], { name: 'Item Name' }],
    ['units', ['Unit Name', 'Short Name'], { full: 'Unit Name', short: 'Short Name' }],
    ['sales', ['Customer', 'Reference No.', 'Cash'], { party: 'Customer', ref: 'Reference No.' }],
    [
      'parties',
      ['Sr', 'Customer', 'Phone No', 'Email Address', 'Type (Customer/Supplier)'],
      {
        name: 'Customer',
        phone: 'Phone No',
        email: 'Email Address',
        type: 'Type (Customer/Supplier)',
      },
    ],
  ])('of %s %j feed only what they name', (key, headers, expected) =>
    expect(match(key, headers).mapping).toEqual(expected),
  );

  const LISTS: [headings: string, fields: Record<string, string>][] = [
    // Reports of what was bought and sold have no prices, and their stock is that of another day.
    ['S#,Item Name,Opening Stock,Purchase,Sale,Closing Stock', { name: 'Item Name' }],
    ['Item Name,Opening Stock,Purchase,Sale,Balance', { name: 'Item Name' }],
    ['Item Name,Stock In,Stock Out,Balance', { name: 'Item Name' }],
    ['Item Name,Stock (In),Stock (Out),Stock (Balance)', { name: 'Item Name', stock: 'Stock (Balance)' }],
    ['Item,Purchase (Qty),Sale (Qty),Stock (Rs)', { name: 'Item' }],
    ['Product,Sale Amount,Sale Qty,Retail Value,Profit', { name: 'Product' }],
    ['Item Name,Purchase,Column D,Sale,Column F', { name: 'Item Name' }],
    ['Item Name,Qty,Price,Qty (2),Price (2)', { name: 'Item Name' }],
    [
      'Item,Purchase,Sale,Purchase Price,Sale Price',
      { name: 'Item', purchasePrice: 'Purchase Price', salePrice: 'Sale Price' },
    ],
    [
      'Item,Purchase\nQty,Purchase\nPrice,Sale\nQty,Sale\nPrice',
      { name: 'Item', purchasePrice: 'Purchase\nPrice', salePrice: 'Sale\nPrice' },
    ],
    // Price lists.
    [
      'Item Name,Cost,Retail,In Stock',
      { name: 'Item Name', purchasePrice: 'Cost', salePrice: 'Retail', stock: 'In Stock' },
    ],
    [
      'Product Name,Purchase Rate,Sale Rate,Stock in Hand',
      { name: 'Product Name', purchasePrice: 'Purchase Rate', salePrice: 'Sale Rate', stock: 'Stock in Hand' },
    ],
    [
      'Item,Price (Purchase),Price (Sale)',
      { name: 'Item', purchasePrice: 'Price (Purchase)', salePrice: 'Price (Sale)' },
    ],
    [
      'Item,Cost Price,Selling Price (Rs.)',
      { name: 'Item', purchasePrice: 'Cost Price', salePrice: 'Selling Price (Rs.)' },
    ],
    ['Barcode,Description,Price in Rs', { barcode: 'Barcode', name: 'Description', salePrice: 'Price in Rs' }],
    ['Name,Price,Retail Price,Wholesale Price', { name: 'Name', salePrice: 'Retail Price' }],
    ['Name,Old Price,New Price', { name: 'Name', salePrice: 'New Price' }],
    ['Name,Sale Price,Price', { name: 'Name', salePrice: 'Sale Price' }],
    [
      'Item Name,Unit,Opening Stock,Sale Price',
      { name: 'Item Name', unit: 'Unit', stock: 'Opening Stock', salePrice: 'Sale Price' },
    ],
    ['Stock No,Name,Stock Qty', { name: 'Name', stock: 'Stock Qty' }],
  ];
  it.each(LISTS)('of the list %j overwrite no price or stock with another figure', (headings, fields) =>
    expect(match('products', headings.split(',')).mapping).toEqual(fields),
  );

  it('are named to the user where they may be prices or stock', () => {
    expect(match('products', ['Item', 'Opening Stock', 'Sale', 'Balance']).unclear).toEqual(['Opening Stock', 'Sale']);
    expect(match('products', ['Item', 'Purchase', 'Sale', 'Cost', 'Retail']).unclear).toEqual([]);
    const stockList = ['Description', 'SKU', 'Rate', 'T.P.', 'Qty'];
    expect(match('products', stockList, ['Rs 12', '7 Pcs'])).toEqual({
      mapping: { name: 'Description', itemCode: 'SKU' },
      counters: [],
      unclear: ['Rate', 'T.P.', 'Qty'],
    });
    expect(match('products', ['Item', 'Expiry', 'Maker'], ['05/03/2026', '5 Main Road']).unclear).toEqual([]);
  });

  it.each([
    [[1, 2, 3], true],
    [['1', '2', '', '3'], true],
    [[1, 2], false],
    [[1, 2, 4], false],
    [[7, 8, 9], false],
  ])('that hold %j number the rows: %s', (cells, counts) => {
    const header = 'Item Code';
    expect(match('products', [header], cells)).toEqual(
      counts
        ? { mapping: {}, counters: [header], unclear: [] }
        : { mapping: { itemCode: header }, counters: [], unclear: [] },
    );
  });

  it('stand below the title of a list', () => {
    const csv = Buffer.from('Karachi Traders,,\n,,\nItem Name,Price,\nTea,5,').toString('base64');
    expect(tableOf(readWorkbook(csv, 'list.csv'), true)).toEqual({
      headers: ['Item Name', 'Price'],
      rows: [{ 'Item Name': 'Tea', Price: '5' }],
    });
  });

  it('are named by letters when the first row is data', () => {
    const workbook = readWorkbook(writeCsv([{ Tea: 'Sugar', 5: '' }]), 'list.csv');
    expect(tableOf(workbook, false)).toEqual({
      headers: ['Column A', 'Column B'],
      rows: [
        { 'Column A': '5', 'Column B': 'Tea' },
        { 'Column A': null, 'Column B': 'Sugar' },
      ],
    });
  });
});

describe('the file for an accountant', () => {
  const sale = (date: string, ref: string, partyId: number | null) =>
    write({
      kind: 'postLedgerTxn',
      draft: {
        docKey: 'sale-invoices',
        type: 'Sale Invoice',
        ref,
        date,
        partyId,
        items: [{ itemId: SOAP, qty: 1, unitId: PIECE, price: 1250.5 }],
        total: 1250.5,
        balance: partyId ? 1250.5 : 0,
        paymentMethod: partyId ? 'credit' : 'cash',
      },
    });

  it('holds all parties and the documents of the period, and XML and tabs stay whole', async () => {
    await write({ kind: 'createParty', form: { name: "Salt & Pepper\t<'چائے'>\u0001", phone: '12\n3' } });
    const party = PARTIES.at(-1)?.id ?? 0;
    await sale('31/03/2026', 'OLD', null);
    await sale('01/04/2026', 'A&1', party);
    await sale('05/07/2026', 'A-2', null);
    await sale('06/07/2026', 'NEW', null);

    const file = buildAccountingFile('Tally', '1/4/2026', '5/7/2026');
    expect(file.replace(/ {2}<LEDGER NAME="(Asif|Bilal|Chand)".*\n/g, '')).toBe(`<?xml version="1.0" encoding="UTF-8"?>
<ENVELOPE software="Tally" from="1/4/2026" to="5/7/2026">
  <MASTERS>
  <LEDGER NAME="Salt &amp; Pepper &lt;&#39;چائے&#39;&gt; "><PHONE>12 3</PHONE><OPENINGBALANCE>1250.5</OPENINGBALANCE></LEDGER>
  </MASTERS>
  <VOUCHERS>
  <VOUCHER date="01/04/2026" type="Sale Invoice" ref="A&amp;1"><PARTY>Salt &amp; Pepper &lt;&#39;چائے&#39;&gt; </PARTY><AMOUNT>1250.5</AMOUNT><BALANCE>1250.5</BALANCE></VOUCHER>
  <VOUCHER date="05/07/2026" type="Sale Invoice" ref="A-2"><PARTY></PARTY><AMOUNT>1250.5</AMOUNT><BALANCE>0</BALANCE></VOUCHER>
  </VOUCHERS>
</ENVELOPE>
`);
    if (findProgram('xmllint')) execFileSync('xmllint', ['--noout', '-'], { input: file });

    const iif = buildAccountingFile('QuickBooks', '1/4/2026', '5/7/2026').split('\n');
    expect(iif.slice(4)).toEqual([
      "CUST\tSalt & Pepper <'چائے'> \t\t12 3",
      '',
      '!TRNS\tTRNSTYPE\tDATE\tNAME\tAMOUNT\tDOCNUM',
      "TRNS\tSale Invoice\t01/04/2026\tSalt & Pepper <'چائے'> \t1250.5\tA&1",
      'TRNS\tSale Invoice\t05/07/2026\t\t1250.5\tA-2',
      '; Period 1/4/2026 to 5/7/2026',
      '',
    ]);
  });

  it.each([
    ['2026-04-01', '05/07/2026', ['OLD', 'MID']],
    ['01/04/2026', '', ['MID', 'NEW']],
    ['31/02/2026', '0/4/2026', ['OLD']],
  ])('from "%s" to "%s" has the documents %j', async (from, to, refs) => {
    await sale('31/03/2026', 'OLD', null);
    await sale('01/04/2026', 'MID', null);
    await sale('06/07/2026', 'NEW', null);
    expect(documentsWithin(from, to).map(({ ref }) => ref)).toEqual(refs);
  });

  it('has an empty line where there are no parties or documents', async () => {
    books = await openTestBooks(({ db }) => db.exec('DELETE FROM companies'));
    expect(buildAccountingFile('Busy', '', '')).toContain('<MASTERS>\n\n  </MASTERS>\n  <VOUCHERS>\n\n  </VOUCHERS>\n');
    expect(buildAccountingFile('QuickBooks', '', '')).toMatch(/PHONE1\n\n\n!TRNS.*\n\n; Period {2}to \n$/);
  });
});
