/*
 * Prints full documents to real PDF files and examines them with Poppler's tools: `pdftotext` for
 * the words on each page, `pdftoppm` for a grey picture of it. `print` makes the PDF and checks
 * what holds for every layout, and the tests add what is special to rolls and pages. `pictureOf`
 * turns a page into dots, on which `isInked` measures margins and the scanner reads the tax code.
 * The block is skipped where either tool can't be found.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import qrcode from 'qrcode';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { systemClock } from '#main/clock/clock';
import { openPages, type Pages } from '#platform/pages';
import { findProgram } from '#platform/programs';
import { sampleDoc } from '#shared/printing/document';
import { build } from '#shared/printing/printModel';
import { printPage } from '#shared/printing/printPage';
import { TAX_QR_WIDTH } from '#shared/printing/taxQr';
import { TH_MM } from '#shared/printing/themes';
import type { ScreenSettings } from '#shared/settings/settings';
import { findBrowser } from '../browser';
import { scanQrCode, type GreyPicture } from '../scanner';
import { everythingOn, fullDoc } from './fullDocument';

const CODE = 'FBR|POSID:123456|INV:123456261226105620000123|DATE:04/07/2026';
const FONT = 'node_modules/@fontsource-variable/noto-sans-arabic/files/noto-sans-arabic-arabic-wght-normal.woff2';
/**
 * Makes 304.8 dots per inch. A whole number per millimetre keeps the sums on margins and widths
 * simple.
 */
const DOTS_PER_MM = 12;

describe.skipIf(!findProgram('pdftotext') || !findProgram('pdftoppm'))(
  'the PDF of a full document (needs Poppler)',
  () => {
    let folder: string;
    let pages: Pages;
    beforeAll(async () => {
      folder = mkdtempSync(join(tmpdir(), 'pdfs-'));
      pages = openPages({ ...(await findBrowser()), folder, after: systemClock.after });
    });
    afterAll(async () => {
      // The pages are closed before their folder is removed.
      await pages.close();
      rmSync(folder, { recursive: true, force: true });
    });

    /** The PDF and the text of each of its pages, which together must hold every row and the total. */
    async function print(settings: ScreenSettings): Promise<{ pdf: Uint8Array; texts: string[] }> {
      const taxQrDataUrl = await qrcode.toDataURL(CODE, { width: TAX_QR_WIDTH });
      const { html, pageSize } = printPage(
        settings,
        fullDoc,
        { taxQrDataUrl },
        { fontDataUrl: `data:font/woff2;base64,${readFileSync(FONT, 'base64')}` },
      );
      const pdf = await pages.toPdf(html, { pageSize });
      // The two dashes make the tool read the PDF from its input and write the text to its output.
      const text = execFileSync('pdftotext', ['-raw', '-', '-'], { input: pdf, encoding: 'utf8' });
      const { thItems, grandTotalFmt } = build(settings, fullDoc);
      // An amount such as 12.5 × 123,456.75 is 1,543,209.375, in lakhs 15,43,209.38, which is the
      // shape searched for. The price, 1,23,456.75, is a digit too short to match. The slice drops
      // totals that follow the rows, and a missing or misplaced row makes the lists differ.
      expect(text.match(/\d\d,\d\d,\d{3}\.\d\d/g)?.slice(0, thItems.length)).toEqual(
        thItems.map(({ amount }) => amount),
      );
      expect(text).toContain(grandTotalFmt);
      expect(Buffer.from(pdf).includes('NotoSansArabic'), 'the Urdu font goes along').toBe(true);
      // `pdftotext` ends each page with a form feed, so the split leaves an empty piece at the
      // end, which is cut off.
      return { pdf, texts: text.split('\f').slice(0, -1) };
    }

    it.each(Object.entries(TH_MM))('comes out as one page on a roll of size %s', async (pageSize, millimetres) => {
      for (const thermalTheme of [1, 9]) {
        const { pdf, texts } = await print(everythingOn({ pageSize, thermalTheme }, false));
        // A list of exactly one text also proves that there is one page, with the closing line at
        // its end.
        expect(texts).toEqual([expect.stringMatching(/Thank you, visit again \*\*\*\s*$/)]);
        const picture = pictureOf(pdf, 1);
        // Precision 0 allows a difference of less than half a millimetre.
        expect(picture.width / DOTS_PER_MM).toBeCloseTo(millimetres, 0);
        expect(isInked(picture, 2.5), 'the margins').toBe(false);
        // Only the end of the roll goes to the scanner, as the picture of 50 items is very long.
        expect(scanQrCode(endOf(picture))).toBe(CODE);
      }
    });

    it.each([
      ['A4', 210],
      ['A5', 148],
      ['Letter', 216],
    ])('goes over pages of %s, with the headings above all items', async (regPageSize, millimetres) => {
      for (const regTheme of ['professional', 'frenchElite']) {
        const { pdf, texts } = await print(everythingOn({ regPageSize, regTheme }, true));
        const withItems = texts.filter((text) => text.includes('Batch'));
        // With a single page of items, repeated headings would not be put to the test.
        expect(withItems.length).toBeGreaterThan(1);
        for (const text of withItems) expect(text).toContain('Item name');
        expect(texts.at(-1)).toContain('Seal & Sign');
        const first = pictureOf(pdf, 1);
        expect(first.width / DOTS_PER_MM).toBeCloseTo(millimetres, 0);
        // Nothing may be printed in the outer 11.5 mm, but something must be within 13 mm. So the
        // margin is pinned to about 12 mm on the side where the print begins.
        expect([isInked(first, 11.5), isInked(first, 13)], 'the margins').toEqual([false, true]);
        // `findIndex` counts from 0 and `pdftoppm` from 1.
        expect(scanQrCode(pictureOf(pdf, texts.findIndex((text) => text.includes('Verified by FBR')) + 1))).toBe(CODE);
      }
    });

    it('keeps the IMEI of a phone on one line of a page, and in two halves on a roll', async () => {
      const imei = '356789104523011';
      const [phone] = sampleDoc().items;
      const doc = { ...sampleDoc(), items: [{ ...phone!, name: 'Samsung A15', qty: 1, price: 142_500, serial: imei }] };
      const textOf = async (print: object, isPage: boolean): Promise<string> => {
        const { html, pageSize } = printPage(everythingOn(print, isPage), doc, {});
        const pdf = await pages.toPdf(html, { pageSize });
        return execFileSync('pdftotext', ['-raw', '-', '-'], { input: pdf, encoding: 'utf8' });
      };
      for (const regPageSize of ['A4', 'A5']) expect(await textOf({ regPageSize }, true)).toContain(imei);
      // The 15 digits break after the eighth. The line break in the expected text is the one
      // between the two halves.
      for (const pageSize of ['3', '4', 'custom'])
        expect(await textOf({ pageSize, thermalTheme: 9 }, false)).toContain('35678910\n4523011');
    });
  },
);

/**
 * The picture goes through the output and needs `maxBuffer` raised: an A4 page at this resolution
 * is about 2520 by 3564 dots of one byte, some 9 MB, far above Node's default limit.
 */
function pictureOf(pdf: Uint8Array, page: number): GreyPicture {
  const file = execFileSync(
    'pdftoppm',
    ['-gray', '-r', `${DOTS_PER_MM * 25.4}`, '-f', `${page}`, '-l', `${page}`, '-'],
    { input: pdf, maxBuffer: Infinity },
  );
  // The header gives the format, width, height and the value of white. Latin-1 makes one character
  // of each byte, so the length of the match is also the place where the dots begin.
  const [head = '', width, height] = /^P5\s(\d+) (\d+)\s255\s/.exec(file.toString('latin1', 0, 40)) ?? [];
  return { width: Number(width), height: Number(height), dots: file.subarray(head.length) };
}

/** The last 20 cm. */
const endOf = ({ width, dots }: GreyPicture, height = 200 * DOTS_PER_MM): GreyPicture => ({
  width,
  height,
  dots: dots.subarray(-width * height),
});

/** Whether anything is printed this near to the left or the right edge. */
function isInked({ width, height, dots }: GreyPicture, millimetres: number): boolean {
  // In dots: 2.5 mm are 30, and 11.5 mm are 138.
  const edge = millimetres * DOTS_PER_MM;
  // Goes down the picture row by row and compares a strip at both ends of each.
  for (let start = 0; start < width * height; start += width) {
    const sides = [dots.subarray(start, start + edge), dots.subarray(start + width - edge, start + width)];
    // 0 is black and 255 white, so pale smoothing at the edge of a letter doesn't count as ink.
    if (sides.some((side) => side.some((dot) => dot < 128))) return true;
  }
  return false;
}
