/*
 * Checks what ends up as dots on paper: logos, Urdu text, tax codes and barcodes. Drawing needs a
 * real browser, so a small module is bundled in memory, added to an empty page, and called through
 * the functions it leaves on the global object. Receipts come back as printer bytes, which a test
 * printer turns into lines and pictures that the tests compare or hand to a scanner. All tests
 * share that one page.
 */
import { build } from 'esbuild';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { sampleDoc, type PrintDoc, type PrintDocItem } from '#shared/printing/document';
import { printed } from '#shared/printing/escpos/testPrinter';
import type { PrintImages } from '#shared/printing/printModel';
import { launchBrowser } from '../browser';
import { scanQrCode } from '../scanner';

/**
 * Source of the module that runs in the page. Barcodes are drawn 3 pixels to the module, with 40
 * white pixels on either side because a reader needs a quiet margin: 95 modules would make 285
 * pixels on a label of 365. Receipt bytes are spread into a plain array to cross over to the test.
 * The written word comes back as 60 strings of 200 characters, where 1 marks a pixel that is more
 * than half opaque.
 */
const ENTRY = `
  import { BrowserMultiFormatOneDReader } from '@zxing/browser';
  import { generateQrCode } from '#services/scanning/qrCode';
  import { drawCode } from '#pages/utilities/labels/codeImages';
  import { code128Modules, ean13Modules } from '#pages/utilities/labels/barSymbols';
  import { drawTexts } from '#services/printing/drawTexts';
  import { loadImage } from '#services/printing/loadImage';
  import { urduFontDataUrl } from '#services/printing/urduFont';
  import { buildReceiptEscPosBytes } from '#shared/printing/escpos/receipt';
  import { sampleDoc } from '#shared/printing/document';
  import { DEFAULTS } from '#shared/settings/defaults';
  import { TAX_QR_WIDTH } from '#shared/printing/taxQr';
  const settings = (pageSize, vals) => ({ ...DEFAULTS, vals: { ...DEFAULTS.vals, ...vals }, print: { ...DEFAULTS.print, pageSize }, taxIntegration: { status: 'active', integrationType: 'FBR' } });
  globalThis.taxQr = (text) => generateQrCode(text, { width: TAX_QR_WIDTH });
  globalThis.drawAndScan = async (value, symbology) => {
    const { modules, text: read } = { code128: code128Modules, ean13: ean13Modules }[symbology](value);
    const bars = Object.assign(new Image(), { src: (await drawCode({ kind: 'bars', modules, read })).source });
    await bars.decode();
    const width = modules.length * 3;
    const label = Object.assign(document.createElement('canvas'), { width: width + 80, height: 100 });
    const ink = label.getContext('2d');
    ink.fillStyle = '#fff';
    ink.fillRect(0, 0, label.width, label.height);
    ink.drawImage(bars, 40, 0, width, 100);
    return new BrowserMultiFormatOneDReader().decodeFromCanvas(label).getText();
  };
  globalThis.printReceipt = async (doc, images, roll, vals) =>
    [...(await buildReceiptEscPosBytes({ ...sampleDoc(), ...doc }, {}, { settings: settings(roll, vals), images, loadImage, drawTexts }))];
  globalThis.write = async (word) => {
    document.fonts.add(await new FontFace('Written', 'url(' + (await urduFontDataUrl()) + ')', { weight: '100 900' }).load());
    const canvas = new OffscreenCanvas(200, 60).getContext('2d');
    canvas.font = '700 27px Written';
    canvas.fillText(word, 20, 40);
    const { data } = canvas.getImageData(0, 0, 200, 60);
    return Array.from({ length: 60 }, (_, y) => Array.from({ length: 200 }, (_, x) => (data[(y * 200 + x) * 4 + 3] > 127 ? '1' : '0')).join(''));
  };`;

let browser: Browser;
let page: Page;
beforeAll(async () => {
  // Not awaited yet, so that bundling goes on while the browser starts; the result is awaited
  // where the script is added.
  const bundle = build({
    stdin: { contents: ENTRY, resolveDir: '.' },
    bundle: true,
    write: false,
    loader: { '.woff2': 'dataurl' },
  });
  browser = await launchBrowser();
  page = await browser.newPage();
  await page.addScriptTag({ content: (await bundle).outputFiles[0]?.text ?? '' });
});
afterAll(() => browser?.close());

/**
 * The function exists only in the page, so the call is sent as text with its arguments as JSON.
 * The numbers that return are packed into bytes again.
 */
const bytesOf = async (doc: Partial<PrintDoc>, images: PrintImages = {}, roll = '3', vals = {}) =>
  Uint8Array.from((await page.evaluate(`printReceipt(...${JSON.stringify([doc, images, roll, vals])})`)) as number[]);
const print = async (...receipt: Parameters<typeof bytesOf>) => printed(await bytesOf(...receipt));

it('prints the logo, clear where it is see-through, and goes on without a broken one', async () => {
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="200"><rect width="500" height="200" fill="navy"/></svg>';
  const { paper, pictures } = await print({}, { logoDataUrl: `data:image/svg+xml,${encodeURIComponent(svg)}` });
  expect(paper[0]).toBe('[232 × 48 center]');
  // The left half of the logo is filled and the right half is transparent. All rows are alike, so
  // the set holds a single one: 116 dots of ink, then 116 blank ones. Transparency that turned
  // black would show up here.
  expect(new Set(pictures[0])).toEqual(new Set(['1'.repeat(116) + '0'.repeat(116)]));

  // A logo that cannot be decoded costs its own line and nothing else; the remaining lines have to
  // be the same.
  expect((await print({}, { logoDataUrl: 'data:image/png;base64,AAAA' })).paper).toEqual(paper.slice(1));
});

it('draws Urdu as people write it, whatever else was typed', async () => {
  // The notes hold a tag, a control character, an ampersand and half of a surrogate pair. JSON
  // writes that half as an escape, so it reaches the page unchanged.
  const { paper, drawn } = await print({ partyName: 'چائے', notes: '<b>\u0007 & \ud800' });
  expect(paper).toContainEqual(expect.stringMatching(/^\*Total +730\.50\*$/));
  // A missing dot would count as wrong even where the word is blank, so short rows are filled up.
  // The search looks no further right than column 298, well within 456.
  const rows = drawn.map((row) => row.padEnd(456, '0'));
  expect(await likeness(rows, 'چائے')).toBeGreaterThan(0.75);
  // The same letters in reverse order, as they would stand if the direction of writing were
  // ignored.
  expect(await likeness(rows, 'ےئاچ')).toBeLessThan(0.5);
});

it('takes a slow cable few seconds for a shop with an Urdu name', async () => {
  const item = { ...sampleDoc().items[0], name: 'Tea' } as PrintDocItem;
  const { length } = await bytesOf({ items: [item] }, {}, '3', { companyName: 'علی جنرل سٹور' });
  const bytesASecond = 960;
  // At 960 bytes a second, the whole receipt has to stay below 2,880 bytes.
  expect(length / bytesASecond).toBeLessThan(3);
});

it("prints a tax authority's code that a scanner reads", async () => {
  const code = 'FBR|POSID:123456|INV:123456261226105620000123|DATE:04/07/2026';
  const taxQrDataUrl = String(await page.evaluate(`taxQr('${code}')`));
  for (const roll of ['2', '3', '4', 'custom']) {
    // Looks at the last 400 rows of all pictures put together, or at fewer if there are not as
    // many.
    const rows = (await print({}, { taxQrDataUrl }, roll)).pictures.flat().slice(-400);
    // The scanner takes one byte for each dot, 0 for black and 255 for white, in rows of equal
    // width. A row longer than 576 would shift all that follow it.
    const dots = Uint8Array.from(rows.map((row) => row.padEnd(576, '0')).join(''), (dot) => (dot === '1' ? 0 : 255));
    expect(scanQrCode({ width: 576, height: rows.length, dots }), `roll ${roll}`).toBe(code);
  }
});

// The EAN-13 needs a valid check digit: the digits in odd places give 20 and those in even places
// 22 × 3 = 66, together 86, so the last digit is 4.
it.each([
  ['code128', 'INV-101/a'],
  ['ean13', '8964000123454'],
])('draws a barcode (%s) that a scanner reads on a label', async (symbology, value) => {
  expect(await page.evaluate(`drawAndScan('${value}', '${symbology}')`)).toBe(value);
});

/** How much of the word's ink is found together at the beginning of some line, and nothing else beside it. */
async function likeness(picture: string[], word: string): Promise<number> {
  const written = (await page.evaluate(`write(${JSON.stringify(word)})`)) as string[];
  const rows = written.filter((row) => row.includes('1'));
  // Cuts the word out of its canvas. With ink from column 22 to 79, left is 22 and right is 80,
  // one past the end. Blank dots inside this box are kept, so that foreign ink there counts as
  // wrong.
  const left = Math.min(...rows.map((row) => row.indexOf('1')).filter((at) => at >= 0));
  const right = Math.max(...rows.map((row) => row.lastIndexOf('1'))) + 1;
  const dots = rows.flatMap((row, y) => [...row.slice(left, right)].map((dot, x) => ({ x, y, dot })));
  const ink = dots.filter(({ dot }) => dot === '1').length;
  // Starting from the amount of ink keeps the result from falling below 0. With 120 dots of ink
  // and 24 wrong ones at the best place, the likeness is 0.8. A word that draws nothing gives NaN,
  // which fails either comparison.
  let fewest = ink;
  for (let top = 0; top + rows.length <= picture.length; top++) {
    for (let start = 0; start < 100; start++) {
      let wrong = 0;
      // Gives up on a place as soon as it cannot beat the best one so far, which keeps trying
      // every row and 100 columns affordable.
      for (const { x, y, dot } of dots) if (picture[top + y]?.[start + x] !== dot && ++wrong >= fewest) break;
      fewest = Math.min(fewest, wrong);
    }
  }
  return 1 - fewest / ink;
}
