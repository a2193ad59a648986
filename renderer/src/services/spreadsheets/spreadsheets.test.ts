/*
 * Tests saving and reading from end to end: an export goes through the stubbed dialog and worker
 * into `written`, and the reader turns those bytes back into rows. Before each test the shared
 * lists are emptied and the globals are stubbed, and afterwards both stubs and toast listener are
 * removed. `user` decides how the save ends, so a test sets it before it exports. Many checks of
 * the writer go through the reader, so a fault in either may fail them.
 */
import { createElement } from 'react';
import { utils, write, type WorkSheet } from '@e965/xlsx';
import fc from 'fast-check';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { FileFilter } from '#bridge/channels';
import type { GridColumn } from '#kit/grid/gridModel';
import { overhearToasts, type ToastMessage } from '#kit/toasts/notify';
import {
  exportGrid,
  exportMultiSectionCsv,
  exportMultiSheetXlsx,
  exportToCsv,
  exportToXlsx,
  parseWorkbookBase64,
  slugify,
} from '.';
import { workbookOf } from './testWorkbook';
import { TestWorker } from './testWorker';

let dialogs: { defaultPath: string; filters: FileFilter[] }[];
let written: string[];
/**
 * An Error stands for a write that fails: the dialog still gives a path, and only `writeBase64`
 * throws.
 */
let user: 'saves' | 'cancels' | Error;
let toasts: ToastMessage[];
let stop: () => void;

beforeEach(() => {
  [dialogs, written, toasts, user] = [[], [], [], 'saves'];
  stop = overhearToasts((toast) => void toasts.push(toast));
  const files = {
    pickSaveLocation: async (asked: (typeof dialogs)[number]) => {
      dialogs.push(asked);
      return user === 'cancels' ? { canceled: true } : { canceled: false, path: `/home/${asked.defaultPath}` };
    },
    writeBase64: async (_path: string, base64: string) => {
      if (user instanceof Error) throw user;
      written.push(base64);
    },
  };
  vi.stubGlobal('api', { files });
  vi.stubGlobal('Worker', TestWorker);
});
afterEach(() => {
  stop();
  vi.unstubAllGlobals();
});

/**
 * The latest file that was written. Bytes are decoded as they are, so a byte-order mark would show
 * in the comparison.
 */
const savedText = (): string => Buffer.from(written.at(-1) ?? '', 'base64').toString();
const savedWorkbook = () => parseWorkbookBase64(written.at(-1) ?? '', 'saved');
/**
 * The name stays "list.csv" even for XLSX bytes, since the reader goes by content.
 */
const parse = (content: string | Buffer) => parseWorkbookBase64(Buffer.from(content).toString('base64'), 'list.csv');
const parseSheet = (sheet: WorkSheet) => parse(write(utils.book_new(sheet), { type: 'buffer', bookType: 'xlsx' }));

describe('exporting a list', () => {
  // The second label is an element whose texts join to "In stock". The third has no text, so its
  // key "code" becomes the heading.
  const columns: GridColumn[] = [
    { key: 'name', label: 'Name' },
    { key: 'stock', label: createElement('b', null, 'In ', 'stock') },
    { key: 'code', label: createElement('svg') },
  ];
  // `hidden` has no column and is left out. The second row lacks `code`, which reads back as null.
  const rows = [
    { id: 1, cells: { name: 'چائے', stock: 0, code: '00123', hidden: 'x' } },
    { id: 2, cells: { name: '=1+1', stock: null } },
  ];

  it('saves its cells under the labels, numbers as numbers and texts as texts', async () => {
    expect(await exportGrid({ title: 'Items / Stock', columns, rows: () => rows })).toEqual({
      path: '/home/items-stock.xlsx',
    });
    expect(dialogs[0]?.filters).toEqual([{ name: 'Excel Workbook', extensions: ['xlsx'] }]);
    // The slash becomes a space between two others, hence three spaces in the sheet's name.
    expect((await savedWorkbook()).sheets['Items   Stock']?.grid).toEqual([
      ['Name', 'In stock', 'code'],
      ['چائے', 0, '00123'],
      ['=1+1', null, null],
    ]);
    expect(toasts).toEqual([{ title: 'Exported 2 rows', body: 'Items / Stock saved as XLSX', intent: 'success' }]);
  });

  it('has names for a list without a title', async () => {
    await exportGrid({ title: '', columns, rows });
    expect((await savedWorkbook()).sheetNames).toEqual(['Sheet1']);
    await exportGrid({ title: '', columns, rows: rows.slice(0, 1), format: 'csv' });
    expect(savedText()).toBe('Name,In stock,code\nچائے,0,00123');
    expect(dialogs[1]).toEqual({ defaultPath: 'export.csv', filters: [{ name: 'CSV', extensions: ['csv'] }] });
    expect(toasts[1]).toMatchObject({ title: 'Exported 1 row', body: 'Report saved as CSV' });
  });

  // The number counts the dialogs. A text beyond the cell limit of 32767 fails while the workbook
  // is built, before anybody is asked for a place, whereas a full disk shows only after the
  // dialog.
  it.each([
    ['no rows', 'saves', undefined, 0, ['warning: Nothing to export']],
    ['a change of mind', 'cancels', rows, 1, []],
    ['a full disk', new Error('The disk is full.'), rows, 1, ['error: The disk is full.']],
    ['a failure without words', new Error(''), rows, 1, ['error: Export failed']],
    ['a text too long for a cell', 'saves', [{ id: 1, cells: { name: 'x'.repeat(40_000) } }], 0, [/^error: .*32767/]],
  ] as const)('saves nothing after %s', async (_what, does, listed, asked, told) => {
    user = does;
    expect(await exportGrid({ title: 'Items', columns, rows: listed })).toBeNull();
    expect([dialogs.length, written]).toEqual([asked, []]);
    // `stringMatching` takes a plain text as a pattern too, so it need only occur in the toast.
    expect(toasts.map(({ intent, title }) => `${intent}: ${title}`)).toEqual(
      told.map((text) => expect.stringMatching(text)),
    );
  });

  it.each([
    [' Ali & Sons — Statement!', 'ali-sons-statement'],
    ['../../etc/passwd', 'etc-passwd'],
    ['علی', 'export'],
    [undefined, 'export'],
  ])('names the file of %j %j', (title, stem) => expect(slugify(title)).toBe(stem));
});

it('gives every sheet a name that a workbook may have', async () => {
  const long = 'Purchases of the last twelve months';
  // The order matters, as later names give way to earlier ones. The first two are alike once cut
  // to 31 characters, so the second is cut to 27 to make room for " (2)". "???" turns into blanks
  // and falls back to "Sheet", which is taken by then. In the last name the cut splits the emoji,
  // and the half that is left becomes a space.
  const names = [
    [long, 'Purchases of the last twelve mo'],
    [`${long}, again`, 'Purchases of the last twelv (2)'],
    ['', 'Sheet'],
    ['???', 'Sheet (2)'],
    ['a:b\\c/d?e*f[g]h\ni', 'a b c d e f g h i'],
    ["'Brothers'", ' Brothers '],
    ['History', 'History '],
    [`${'x'.repeat(30)}😀`, `${'x'.repeat(30)} `],
  ] as const;
  await exportMultiSheetXlsx(names.map(([name]) => ({ name, rows: [] })));
  expect((await savedWorkbook()).sheetNames).toEqual(names.map(([, given]) => given));
});

describe('a CSV file', () => {
  // A sign at the start is left alone before a phone number or an amount, but "-2+3" gets an
  // apostrophe. A text that has one before "=" gets a second, so that reading can take off exactly
  // one. The guard also applies behind a line break or semicolon inside a text, where another
  // program may begin a new field: in "Tea;=1+1;-5" the middle part is guarded and the number -5
  // isn't. The last sum is -0.30000000000000004 before it is rounded to fifteen digits.
  it.each([
    ['=HYPERLINK(A1)', "'=HYPERLINK(A1)"],
    ['@SUM(A1)', "'@SUM(A1)"],
    ["+1+cmd|' /C calc'!A0", "'+1+cmd|' /C calc'!A0"],
    ['-2+3', "'-2+3"],
    ['-Rs 5+A1', "'-Rs 5+A1"],
    ['-Special offer', "'-Special offer"],
    ["'=quoted", "''=quoted"],
    ['x\r=1+1', `"x\r'=1+1"`],
    ['Tea;=1+1;-5', `"Tea;'=1+1;-5"`],
    ['+923001234567', '+923001234567'],
    ['+92 (300) 123-4567', '+92 (300) 123-4567'],
    ['-Rs 1,200.50', '"-Rs 1,200.50"'],
    ['-12.5', '-12.5'],
    ["'Tis", "'Tis"],
    ['5" nails', '"5"" nails"'],
    [8964000123456, '8964000123456'],
    [-(0.1 + 0.2), '-0.3'],
  ])('holds %j as %s', async (value, field) => {
    await exportToCsv([{ Value: value }]);
    expect(savedText()).toBe(`Value\n${field}`);
  });

  // The headings are gathered over all records, so Stock follows Name although only the second
  // record has it, and Café ends with an empty field.
  it('has one empty line between two sections, and every field that any record has', async () => {
    await exportMultiSectionCsv([
      { name: 'Items, all', rows: [{ Name: 'Café' }, { Stock: 2, Name: 'Tea' }] },
      { name: 'Template', rows: [{ A: '', B: '', C: '' }] },
    ]);
    expect(savedText()).toBe('"Items, all"\nName,Stock\nCafé,\nTea,2\n\nTemplate\nA,B,C\n,,');
  });

  // All of these must give the same single row. The é of the "Windows letters" is one byte that
  // isn't valid UTF-8 there, which sends the text to the second decoder. "Ali Store" has no
  // separator, so the line below it decides, having three fields like the one after it.
  it.each([
    ['UTF-8', 'Name,Code,Date\nCafé,00123,5/3/2025'],
    ['UTF-8 with a byte-order mark', '\uFEFFName,Code,Date\r\nCafé,00123,5/3/2025\r\n'],
    ['UTF-16 with tabs', Buffer.from('\uFEFFName\tCode\tDate\r\nCafé\t00123\t5/3/2025', 'utf16le')],
    ['Windows letters with semicolons', Buffer.from('Name;Code;Date\nCafé;00123;5/3/2025', 'latin1')],
    ['semicolons below a title', 'Ali Store\nName;Code;Date\nCafé;00123;5/3/2025'],
    ['a declared separator', 'sep=|\nName|Code|Date\nCafé|00123|5/3/2025'],
    ['codes that a spreadsheet program shall leave alone', 'Name,Code,Date\nCafé,="00123",5/3/2025'],
    ['empty lines', '\nName,Code,Date\n\nCafé,00123,5/3/2025\n,,\n'],
  ])('is read as texts from %s', async (_how, content) => {
    expect((await parse(content)).rows).toEqual([{ Name: 'Café', Code: '00123', Date: '5/3/2025' }]);
  });

  it('may have Urdu in the code page of Windows', async () => {
    // The byte 0xff occurs nowhere in UTF-8, so strict decoding fails and the Windows code page is
    // used.
    const urdu = Buffer.from([0x8d, 0xc7, 0xc6, 0xff]);
    expect((await parse(Buffer.concat([Buffer.from('Name,Code\n'), urdu, Buffer.from(',7')]))).rows).toEqual([
      { Name: 'چائے', Code: '7' },
    ]);
  });

  // The opening tag hands the text to the library as a page. Its entities are decoded, and the
  // code keeps its zeros.
  it('may be a web page with a table, as other programs write an ".xls" file', async () => {
    const rowOf = (...texts: string[]): string => `<tr><td>${texts.join('</td><td>')}</td></tr>`;
    const page = `<html><body><table>${rowOf('Name', 'Code')}${rowOf('Salt &amp; Pepper', '00123')}</table></body></html>`;
    expect((await parse(page)).rows).toEqual([{ Name: 'Salt & Pepper', Code: '00123' }]);
  });

  // The heading has no separator, and the semicolons below don't count because the next line has
  // none. With no line to go by, the comma wins and the second line stays one field. "<Name>"
  // isn't a tag that marks a web page.
  it.each(['ID', 'TABLE', '<Name>', ' Name', 'نام'])('may begin with the heading %j', async (heading) => {
    expect((await parse(`${heading}\nچائے; سبز; کالی`)).rows).toEqual([{ [heading]: 'چائے; سبز; کالی' }]);
  });
});

it.each([
  ['CSV', exportToCsv],
  ['XLSX', exportToXlsx],
])('reads back every text that it wrote as %s', { retry: 0 }, async (_format, save) => {
  // These characters separate, quote or guard fields, or look like numbers. Spreading the string
  // keeps the emoji whole. Empty texts are left out because they read back as null.
  const unit = fc.constantFrom(...'\'"=+-@,;\t\n 019aRs.<&چ😀');
  const text = fc.string({ unit, minLength: 1 });
  await fc.assert(
    fc.asyncProperty(fc.array(fc.record({ Name: text, Note: text }), { minLength: 1 }), async (records) => {
      await save(records);
      expect((await savedWorkbook()).rows).toEqual(records);
    }),
  );
});

describe('reading a workbook', () => {
  it('gives stored values, and a name to every column', async () => {
    // The table starts at B3, so its lines are 3 and 4. "Column B" counts from the first used
    // column, not from the sheet's own A. The day number 45721 becomes a date through its format,
    // and 0.35 becomes "35%".
    const sheet = utils.sheet_add_aoa(
      {},
      [
        ['Name', null, 'Name', 'constructor', 2025, 'Less'],
        ['Tea', true, null, { t: 'n', v: 45721, z: 'dd/mm/yyyy' }, { t: 'e', v: 7 }, { t: 'n', v: 0.35, z: '0.0%' }],
      ],
      { origin: 'B3' },
    );
    const day = '2025-03-05T00:00:00.000Z';
    // The range claims 2000 lines, yet only the two with values may come back.
    expect((await parseSheet({ ...sheet, '!ref': 'A1:Z2000' })).sheets.Sheet1).toEqual({
      rows: [{ Name: 'Tea', 'Column B': true, 'Name (2)': null, constructor: day, 2025: '#DIV/0!', Less: '35%' }],
      grid: [
        ['Name', null, 'Name', 'constructor', 2025, 'Less'],
        ['Tea', true, null, day, '#DIV/0!', '35%'],
      ],
      lineNumbers: [3, 4],
    });
  });

  // The claimed range has over 17 thousand million cells, so a reader that walked through all of
  // them wouldn't finish. Only three lines and three columns hold anything. The library has no
  // text for "#SPILL!", so it reads as "#VALUE!".
  it('takes only what a sheet holds, though a cell is forgotten in its last corner', async () => {
    const text = (cell: string, value: string) => `<c r="${cell}" t="inlineStr"><is><t>${value}</t></is></c>`;
    const file = await workbookOf(
      `<dimension ref="A1:XFD1048576"/><sheetData>
        <row r="1">${text('A1', 'Name')}${text('C1', 'Stock')}</row>
        <row r="3">${text('A3', 'Tea')}<c r="C3" t="e"><v>#SPILL!</v></c></row>
        <row r="1048576"><c r="XFD1048576"><v>7</v></c></row>
      </sheetData>`,
    );
    expect((await parse(file)).sheets.Sheet1?.grid).toEqual([
      ['Name', 'Stock', null],
      ['Tea', '#VALUE!', null],
      [null, null, 7],
    ]);
  });

  it('gives a cell that is merged over several lines to each that holds more', async () => {
    const sheet = utils.aoa_to_sheet([
      ['Bill', 'Item'],
      [101, 'Tea'],
      [null, 'Soap'],
      [null, null],
      [102, 'Salt'],
    ]);
    // The merged cell spans three lines. Soap takes over bill 101, but the third line holds
    // nothing else and is left out rather than filled.
    sheet['!merges'] = [utils.decode_range('A2:A4')];
    expect((await parseSheet(sheet)).rows).toEqual([
      { Bill: 101, Item: 'Tea' },
      { Bill: 101, Item: 'Soap' },
      { Bill: 102, Item: 'Salt' },
    ]);
  });

  it('reads what the format of a number says beside it', async () => {
    // Where the format hides decimals the stored number replaces the digits shown: 1250.5 would
    // show rounded, and comes out as "1250.5 Dr" without a thousands separator.
    const formats = [
      [380000, '#,##0.00" Cr"', '380,000.00 Cr'],
      [1250.5, '#,##0" Dr"', '1250.5 Dr'],
      [5, '0 "Dzn"', '5 Dzn'],
      [12, '0000', '0012'],
      [3001234567, '0000-0000000', '0300-1234567'],
      [450.5, '"Rs "#,##0', 'Rs 450.5'],
    ] as const;
    // A single line is taken for headings and gives no rows, so the grid is compared.
    const { sheets } = await parseSheet(utils.aoa_to_sheet([formats.map(([v, z]) => ({ t: 'n', v, z }))]));
    expect(sheets.Sheet1?.grid).toEqual([formats.map(([, , read]) => read)]);
  });

  it('gives the right day though a workbook counts its days from 1904', async () => {
    // Counting from 1904 puts a day 1462 lower: 44259 + 1462 = 45721, the fifth of March 2025. The
    // same number without a date format stays a number.
    const workbook = utils.book_new(utils.aoa_to_sheet([['Day'], [{ t: 'n', v: 44259, z: 'dd/mm/yyyy' }], [44259]]));
    workbook.Workbook = { WBProps: { date1904: true } };
    const { rows } = await parse(write(workbook, { type: 'buffer', bookType: 'xlsx' }));
    expect(rows).toEqual([{ Day: '2025-03-05T00:00:00.000Z' }, { Day: 44259 }]);
  });

  it('finds no rows under a header alone, or in an empty file', async () => {
    const { fileName, rows, sheets } = await parseSheet(utils.aoa_to_sheet([['Name']]));
    expect([fileName, rows, sheets.Sheet1?.grid]).toEqual(['list.csv', [], [['Name']]]);
    expect((await parse('')).rows).toEqual([]);
  });

  it('refuses a picture and a workbook that was cut off', async () => {
    await exportToXlsx([{ Name: 'Tea' }]);
    // The first 900 bytes still begin like an archive, so this fails in the library. The picture
    // has no such beginning and is refused for its zero bytes.
    const cutOff = Buffer.from(written[0] ?? '', 'base64').subarray(0, 900);
    for (const bytes of [Buffer.from('ffd8ffe000104a46494600', 'hex'), cutOff])
      await expect(parse(bytes)).rejects.toThrow(/^"list\.csv" can't be read .* Save it as an XLSX or CSV file/);
  });
});
