/*
 * Builds receipts as bytes and reads them back as paper. A case lays its settings over the
 * defaults and its document over the sample, bytesOf makes the stream, and printed turns that into
 * lines, pictures and drawn dots to compare. Bold lines come back between asterisks and italic
 * ones between slashes, so the expected texts hold those marks too. Images and drawn letters come
 * from small functions in the case, which makes their dots predictable.
 */
import { describe, expect, test } from 'vitest';
import { DEFAULTS } from '../../settings/defaults';
import { mergeIn, type SettingsPatch } from '../../settings/merge';
import type { ScreenSettings } from '../../settings/settings';
import { sampleDoc, type PrintDoc, type PrintDocItem } from '../document';
import { build, type PrintImages } from '../printModel';
import { thermalReceipt } from '../thermalReceipt';
import type { DrawTexts } from './drawnText';
import { OPEN_DRAWER, kindOfJob } from './jobs';
import type { Picture } from './raster';
import { buildReceiptEscPosBytes } from './receipt';
import { printed } from './testPrinter';

interface Case {
  settings?: SettingsPatch<ScreenSettings>;
  doc?: Partial<PrintDoc>;
  images?: PrintImages;
  copyLabel?: string;
  loadImage?: (source: string) => Promise<Picture>;
  drawTexts?: DrawTexts;
}
/**
 * Each call merges into its own deep copy of the defaults, so what one case sets can't reach the
 * next.
 */
const settingsWith = (settings: SettingsPatch<ScreenSettings>): ScreenSettings =>
  mergeIn(structuredClone<ScreenSettings>(DEFAULTS), settings);
/**
 * Both sources reject unless a case brings its own, so a picture or drawn letters can't get in
 * unnoticed. The document is merged one level deep: items given in doc replace all those of the
 * sample.
 */
const bytesOf = ({
  settings = {},
  doc = {},
  images = {},
  copyLabel,
  loadImage = () => Promise.reject(new Error('gone')),
  drawTexts = () => Promise.reject(new Error('Not drawn here')),
}: Case): Promise<Uint8Array> =>
  buildReceiptEscPosBytes(
    { ...sampleDoc(), ...doc },
    { copyLabel },
    { settings: settingsWith(settings), images, loadImage, drawTexts },
  );
const print = async (input: Case): Promise<string[]> => printed(await bytesOf(input)).paper;

/**
 * Without tax or discount and with the MRP equal to the price, the amount is simply qty times
 * price, and the empty fields keep extra lines off the paper.
 */
const item = (name: string, price = 1, qty = 1): PrintDocItem => ({
  ...{ name, qty, price, mrp: price, hsn: '', unit: 'Pcs', discP: 0, taxP: 0 },
  ...{ batch: '', exp: '', mfg: '', size: '', model: '', serial: '', descr: '' },
});

/** A receipt with nearly all that one can have. */
const FULL: Case = {
  copyLabel: 'Copy 1 of 2',
  doc: { title: 'Sale Invoice', partyName: 'Café Ali', partyGstin: '77', notes: 'Deliver by noon' },
  settings: {
    checks: { pr_companyLogo: false, pr_companyTin: true, pr_partyGstin: true, pr_fSignature: true, pr_autoCut: false },
    vals: {
      companyName: 'Corner Shop',
      companyPhone: '0300 1112233',
      companyAddress: '12 Canal Road\nLahore',
      companyEmail: 'a@shop.pk',
      companyTin: '123',
    },
  },
};

// The figures follow from the two items: 2 × 100 + 3 × 150 = 650, less 10 and plus 90.50 is
// 730.50. The MRPs come to 700, so 700 - 650 + 10 = 60 is saved. The five empty lines before the
// blade are the feed of the cut, which is in the stream although pr_autoCut is off.
test('a receipt reads from top to bottom', async () => {
  const paper = await print(FULL);
  expect(paper.join('\n')).toMatchInlineSnapshot(`
    "*             Corner Shop*
    *           Ph: 0300 1112233*
    *            12 Canal Road*
    *                Lahore*
    *              a@shop.pk*
    *               TIN: 123*
    ──────────────────────────────────────
                 Copy 1 of 2
    *             Sale Invoice*
    ──────────────────────────────────────
    *No: INV-101                 04/07/2026*
    *                              12:30 PM*
    ──────────────────────────────────────
    *Bill To:*
    *Café Ali*
    GSTIN: 77
    ──────────────────────────────────────
    *Item                            Amount*
    ──────────────────────────────────────
    *1. Dark Chocolate Cake          199.50*
    2 Box   SrNo SN-0091   MRP 110.00
    100.00
    /Rich dark cocoa sponge/
    Batch B-2231
    Exp 08/26
    Mfg 02/26
    Size 500g
    Model BC-500
    *2. Milk Chocolate Pack          531.00*
    3 Pac   SrNo SN-0102   MRP 160.00
    150.00
    /Milk chocolate pack/
    Batch C-8890
    Exp 11/26
    Mfg 05/26
    Size 150g
    Model DM-150
    ──────────────────────────────────────
    *Total Items: 2   Qty: 5*
    *Sub Total                       650.00*
    *Discount                        -10.00*
    *Tax                              90.50*
    *Total                           730.50*
    *Received                        438.30*
    *Balance                         292.20*
    *You Saved                        60.00*
    ──────────────────────────────────────
    *In words: Rupees Seven Hundred Thirty*
    *One only*
    ──────────────────────────────────────
    *Thanks for doing business with us!*
    *Notes: Deliver by noon*

    *                  Authorized Signatory*
    *    *** Thank you, visit again ****





    ✂"
  `);
});

test('a receipt says the same as the page for the same roll, which alone has the tax and discount of each item', async () => {
  const { settings = {}, doc, copyLabel } = FULL;
  const model = build(
    settingsWith({ ...settings, print: { thermalTheme: 1 } }),
    { ...sampleDoc(), ...doc },
    {},
    { copyLabel },
  );
  // Style elements go with their content, so their alternative must stand before the one for
  // single tags, which would leave the CSS behind as words. A space takes the place of each tag,
  // or the texts of neighbouring cells would run together.
  const page = thermalReceipt(model).markup.replace(/<style>.*?<\/style>|<[^>]*>/gs, ' ');
  // Just one mark is taken off each end, because the closing thanks have asterisks of their own
  // that the page shows as well.
  const paper = (await print(FULL)).map((line) => line.replace(/^[*/]|[*/]$|[─✂]/g, ''));
  // Sorting makes the comparison blind to order and line breaks, while a word that is missing or
  // printed twice still fails.
  const wordsOf = (text: string): string[] => text.split(/\s+/).filter(Boolean).sort();
  const ofItems = model.thItems.flatMap(({ taxStr, discStr }) => [taxStr, discStr]);
  expect(wordsOf([...paper, ...ofItems].join(' '))).toEqual(wordsOf(page));
});

test('a shop without phone, address and e-mail prints no lines for them', async () => {
  expect((await print({})).slice(0, 2)).toEqual([expect.stringMatching(/^\* +My Business\*$/), '─'.repeat(38)]);
});

test('a stream sets the printer up first, and the last line is past the blade when it cuts', async () => {
  const bytes = await bytesOf({});
  // Four commands in ten bytes: reset, leave the mode for Kanji, choose the font, choose the code
  // page. The reset has to lead, as it would undo the other three.
  expect([...bytes.subarray(0, 10)]).toEqual([0x1b, 0x40, 0x1c, 0x2e, 0x1b, 0x4d, 0, 0x1b, 0x74, 0]);
  // The end of the last line, a feed of five lines, and the cut. The feed must come between the
  // other two, or the blade would go through text that is still below it.
  expect([...bytes.subarray(-8)]).toEqual([0x0a, 0x0d, 0x1b, 0x64, 5, 0x1d, 0x56, 0]);
});

test.each([
  ['2', 32],
  ['3', 38],
  ['4', 46],
  ['custom', 48],
  ['9', 48],
])('a roll of size %s takes %i characters a line', async (pageSize, columns) => {
  const long = 'A very long name of a thing that nobody would ever buy '.repeat(3).trim();
  const paper = await print({
    settings: { print: { pageSize: pageSize as '2' }, vals: { terms: long } },
    doc: { notes: long, items: [item(long, 123456789.5)] },
  });
  // The marks for bold and italic are added by the test printer and take no room on the roll, so
  // they don't count. The maximum must equal the columns exactly, which catches a line that is too
  // wide as well as room left unused.
  const widths = paper.filter((line) => line !== '✂').map((line) => line.replace(/^[*/]+|[*/]+$/g, '').length);
  expect(Math.max(...widths)).toBe(columns);
  expect(paper).toContain('─'.repeat(columns));
});

// The amount has 15 characters, so its column grows from 10 to 16 and leaves 22 of the 38 for the
// name. "1. Basmati rice extra" takes 21 of them, and "long" has to go below.
test('a long name goes on below in its own column, and a long amount stays in one piece', async () => {
  const paper = await print({
    doc: { items: [item('Basmati rice extra long grain, 5 kg bag', 123456789.5)] },
    settings: { checks: { pr_mrp: false } },
  });
  const first = paper.findIndex((line) => line.includes('Basmati'));
  expect(paper.slice(first, first + 3)).toEqual([
    '*1. Basmati rice extra  12,34,56,789.50*',
    '*long grain, 5 kg bag                  *',
    '1 Pcs   12,34,56,789.50',
  ]);
});

test.each([
  ['marks that show nothing', '\u2068Tea\u2069', 'Tea'],
  ['an accent that stands apart', 'Cafe\u0301 ½ £', 'Café ½ £'],
  ['a command for the printer', 'Tea\x1bp\x00', 'Tea?p?'],
  ['a gap of many lines', 'Ali\n\n\n\u200B\n \nShop', 'Ali*\n**\n*Shop'],
  ['a word longer than the line', `a ${'x'.repeat(40)}`, `a*\n*${'x'.repeat(38)}*\n*xx`],
])('%s in a name', async (_case, partyName, expected) => {
  // The outer asterisks stand here, so an expected name of several lines holds only those at its
  // inner breaks.
  expect((await print({ doc: { partyName } })).join('\n')).toContain(`*Bill To:*\n*${expected}*\n─`);
});

const picture = (
  width: number,
  height: number,
  dot: (x: number, y: number) => number[] = () => [0, 0, 0, 255],
): Picture => ({
  width,
  height,
  // The dots are computed for whatever size is asked, not resampled from the natural one, so no
  // edge is blurred and the expected bits can be exact.
  scaledTo: (columns, rows) =>
    Array.from({ length: columns * rows }, (_, at) => dot(at % columns, Math.floor(at / columns))).flat(),
});

describe('text that the printer has no letters for', () => {
  /** Draws frames instead of letters: one for each word, two thirds as wide as its column, on a line of its own. */
  const asked: string[] = [];
  // The lines lie off the edges of the 24-dot strips in which letters are printed, so a strip that
  // is lost, swapped or shifted changes the rows. In a column of 28 characters, 336 dots, ink ends
  // before dot 224, which takes 19 characters of 12 dots.
  const isInk = (x: number, y: number, width: number): boolean => x < width / 1.5 && (x % 30 === 0 || y % 24 === 9);
  const drawTexts: DrawTexts = async (texts) =>
    texts.map(({ text, width, align, bold }) => {
      asked.push(`${text} ${width} ${align}${bold ? ' bold' : ''}`);
      // A word is 48 dots high, or two printed lines. "1." and the name make two words, hence the
      // four lines of "▒" expected for one item.
      return picture(width * 12, text.split(' ').length * 48, (x, y) => [0, 0, 0, isInk(x, y, width * 12) ? 255 : 0]);
    });

  test('is drawn where it stands, and all the rest stays text', async () => {
    const bytes = await bytesOf({
      doc: { partyName: 'Ali', items: [item('چائے', 250), item('Soap')] },
      settings: { vals: { companyName: 'دکان' }, checks: { pr_mrp: false } },
      drawTexts,
    });
    // Taking the entries out with splice also empties the list, which the tests of this group
    // share.
    expect(asked.splice(0)).toEqual(['دکان 38 center bold', '1. \u2068چائے\u2069 28 left bold']);
    const { paper, drawn } = printed(bytes);
    const first = paper.findIndex((line) => line.includes('Item'));
    expect(paper.slice(first, first + 9)).toEqual([
      '*Item                            Amount*',
      '─'.repeat(38),
      `*${'▒'.repeat(19)}*`,
      `*${'▒'.repeat(19)}             250.00*`,
      `*${'▒'.repeat(19)}*`,
      `*${'▒'.repeat(19)}*`,
      '1 Pcs   250.00',
      '*2. Soap                           1.00*',
      '1 Pcs   1.00',
    ]);
    const rows = [38 * 12, 28 * 12, 28 * 12].flatMap((width) =>
      Array.from({ length: 48 }, (_row, y) =>
        Array.from({ length: 456 }, (_dot, x) => Number(isInk(x, y, width))).join(''),
      ),
    );
    // The printed rows end with the last character that has ink, so they are filled up with white
    // to the full 456 dots.
    expect(drawn.map((row) => row.padEnd(456, '0'))).toEqual(rows);
  });

  test.each([
    ['a party', { partyName: 'علی' }, ['علی 38 left bold']],
    ['a sign in a note', { notes: '5 × €' }, ['Notes: 5 × € 38 left bold']],
    ['a missing number', { invNo: '—' }, []],
    ['signs that a phone typed', { notes: 'Ali’s “6×2” – ok…' }, []],
  ])('is looked for in %s', async (_where, doc, expected) => {
    await bytesOf({ doc: { partyName: 'Ali', ...doc }, drawTexts });
    expect(asked.splice(0)).toEqual(expected);
  });
});

describe('pictures', () => {
  const images = { logoDataUrl: 'logo', signatureDataUrl: 'signature' };
  const settings = { checks: { pr_fSignature: true } };

  // On the roll of size 2 a line has 32 × 12 = 384 dots. The logo gets half, 192, and a fifth of
  // that, 38.4, rounds to 40. The signature gets 35 %, 134.4, which rounds to 136, but its height
  // comes from the unrounded width: 26.88 becomes 24.
  test.each([
    ['2', '[192 × 40 center]', '[136 × 24 right]'],
    ['3', '[232 × 48 center]', '[160 × 32 right]'],
    ['4', '[280 × 56 center]', '[192 × 40 right]'],
    ['custom', '[288 × 56 center]', '[200 × 40 right]'],
  ] as const)('keep their proportions on a roll of size %s', async (pageSize, logo, signature) => {
    const paper = await print({
      settings: { ...settings, print: { pageSize } },
      images,
      loadImage: async () => picture(1000, 200),
    });
    expect(paper[0]).toBe(logo);
    expect(paper.slice(-10, -7)).toEqual(['', signature, expect.stringMatching(/^\* +Authorized Signatory\*$/)]);
  });

  test('are black where they are dark on white paper', async () => {
    const colours = [
      [0, 0, 0, 255],
      [255, 255, 255, 255],
      [0, 0, 0, 0],
      [0, 0, 0, 100],
      [0, 0, 0, 200],
      [255, 0, 0, 255],
      [0, 255, 0, 255],
      [0, 0, 255, 255],
    ];
    const bytes = await bytesOf({
      images,
      // At half of 384 dots this picture keeps its size of 192 × 8, so each colour lands on its
      // own bit. Black at opacity 100 leaves 155 on white paper, which is light, and at 200 leaves
      // 55, which is dark. The black bottom row shows that the picture isn't upside down.
      loadImage: async () => picture(192, 8, (x, y) => (y === 7 ? [0, 0, 0, 255] : (colours[x % 8] ?? []))),
      settings: { print: { pageSize: '2' } },
    });
    const [logo = []] = printed(bytes).pictures;
    expect(logo).toEqual([...Array<string>(7).fill('10001101'.repeat(24)), '1'.repeat(192)]);
  });

  test("that can't be loaded or drawn are left out", async () => {
    const broken: Picture = {
      width: 1,
      height: 1,
      scaledTo: () => {
        throw new Error('tainted');
      },
    };
    const without = await print({ settings });
    expect(await print({ settings, images })).toEqual(without);
    expect(await print({ settings, images, loadImage: async () => broken })).toEqual(without);
  });
});

test('a receipt is told from a job that opens the drawer, and from one that could change the printer for good', async () => {
  const drawn: Picture = { width: 192, height: 48, scaledTo: (width, height) => new Uint8Array(width * height * 4) };
  const receipt = await bytesOf({
    images: { logoDataUrl: 'logo' },
    doc: { items: [item('چائے')] },
    // A hundred times as high as wide, it is held to the 456 dots of the line in height and
    // becomes 8 dots wide, the least there is.
    loadImage: async () => ({ ...drawn, width: 6, height: 600 }),
    drawTexts: async (texts) => texts.map(() => drawn),
  });
  const topLogo = [0x1c, 0x28, 0x45, 6, 0, 62, 2, 32, 32, 48, 49];
  // "Cut, 27 steps further" takes a byte more than "cut".
  const behindCut = [0x1d, 0x56, 0x41, 0x1b, 0x2a, 33, 4, 0, ...topLogo, 0];
  expect([
    kindOfJob(receipt),
    kindOfJob(Uint8Array.of(...receipt, ...OPEN_DRAWER)),
    kindOfJob(Uint8Array.of(...receipt, ...topLogo)),
    kindOfJob(Uint8Array.of(...receipt, ...behindCut)),
    // The next job could go on where this one ends.
    ...[1, 2, 4].map((end) => kindOfJob(OPEN_DRAWER.slice(0, end))),
    kindOfJob(receipt.slice(0, -1)),
  ]).toEqual(['receipt', 'drawer', 'other', 'other', 'other', 'other', 'other', 'other']);
});
