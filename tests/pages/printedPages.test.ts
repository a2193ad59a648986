/*
 * Lays receipts and invoices out in a browser with print styles and measures what comes out:
 * whether texts fit, where pages break, whether typed markup stays text and whether the tax code
 * can be scanned. `show` replaces the content of one shared page, and the checks then read that
 * page. So each check belongs to the latest `show`, and the tests must not overlap.
 */
import { build as bundle } from 'esbuild';
import type { Browser, Page } from 'playwright-core';
import qrcode from 'qrcode';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { sampleDoc, type PrintDoc } from '#shared/printing/document';
import type { PrintImages } from '#shared/printing/printModel';
import { printPage } from '#shared/printing/printPage';
import { REG_PAGES, REG_THEMES, TH_MM, TH_THEMES } from '#shared/printing/themes';
import { DEFAULTS } from '#shared/settings/defaults';
import type { ScreenSettings } from '#shared/settings/settings';
import { launchBrowser } from '../browser';
import { everythingOn, fullDoc } from './fullDocument';

/**
 * Holds a tag, an event handler, an ampersand and both kinds of quotes, so it would break out of
 * element text as well as out of an attribute if it were not escaped.
 */
const TYPED = `<img src=x onerror="document.title='run'"> & "Sons" 'Ltd'`;

let browser: Browser;
let page: Page;
let images: PrintImages;
beforeAll(async () => {
  browser = await launchBrowser();
  // Three device pixels per CSS pixel make the screenshot of the code sharp enough to be read
  // back.
  page = await browser.newPage({ deviceScaleFactor: 3 });
  await page.emulateMedia({ media: 'print' });
  images = { taxQrDataUrl: await qrcode.toDataURL('FBR|POSID:77|INV:9|DATE:04/07/2026', { width: 160 }) };
});
afterAll(() => browser?.close());

async function show(settings: ScreenSettings, doc: PrintDoc, width: number): Promise<void> {
  // A viewport takes whole pixels. Rounding down makes the test slightly stricter than the paper.
  await page.setViewportSize({ width: Math.floor(width), height: 800 });
  await page.setContent(printPage(settings, doc, images, { copyLabel: 'Original for Recipient' }).html);
}

/** Texts that stand beyond the paper, or over another one. */
const misplaced = (): Promise<string[]> =>
  page.evaluate(() => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT, (node) =>
      node.textContent?.trim() && node.parentElement?.tagName !== 'STYLE'
        ? NodeFilter.FILTER_ACCEPT
        : NodeFilter.FILTER_REJECT,
    );
    const boxes: { text: string; box: DOMRect }[] = [];
    while (texts.nextNode()) {
      const range = document.createRange();
      range.selectNodeContents(texts.currentNode);
      // A text that wraps gives one box per line, so its lines are compared one by one.
      for (const box of range.getClientRects()) boxes.push({ text: texts.currentNode.textContent ?? '', box });
    }
    // Sorted by top, a box needs comparing only with those after it, and `other.top` is where a
    // vertical overlap begins.
    boxes.sort((a, b) => a.box.top - b.box.top);
    return boxes.flatMap(({ text, box }, place) => {
      // Half a pixel is left for rounding.
      if (box.left < -0.5 || box.right > innerWidth + 0.5) return [`beyond the paper: ${text}`];
      // Lines may overlap a little, because letters don't fill the height of their boxes.
      const below = boxes.slice(place + 1, place + 40).find(({ box: other }) => {
        const across = Math.min(box.right, other.right) - Math.max(box.left, other.left);
        // With one box from 0 to 20 and another from 12 to 32, the overlap is 8, less than half
        // the height, and passes. If the other begins at 8, the overlap is 12 and is reported.
        // Boxes side by side don't count.
        return across > 1 && Math.min(box.bottom, other.bottom) - other.top > box.height / 2;
      });
      return below ? [`over each other: ${text} / ${below.text}`] : [];
    });
  });

/**
 * Left and right margins together, taken off the paper's width to get the width for the content.
 */
const MARGIN_MM = { roll: 6, page: 24 };
/**
 * CSS counts 96 pixels to an inch of 25.4 mm, so the 24 mm of a page are about 90.7 pixels.
 */
const pixels = (millimetres: number): number => (millimetres / 25.4) * 96;

it.each(Object.entries(TH_MM))(
  'fits a full receipt on a roll of size %s in every theme',
  async (pageSize, millimetres) => {
    for (const thermalTheme of Object.keys(TH_THEMES).map(Number)) {
      await show(everythingOn({ pageSize, thermalTheme }, false), fullDoc, pixels(millimetres - MARGIN_MM.roll));
      expect(await misplaced(), `theme ${thermalTheme}`).toEqual([]);
    }
  },
);

it.each(Object.entries(REG_PAGES))('fits a full invoice on %s in every theme', async (regPageSize, { w }) => {
  for (const regTheme of Object.keys(REG_THEMES('#0F6CBD'))) {
    // `w` is in pixels already, unlike the roll sizes, so only the margin is converted.
    await show(everythingOn({ regPageSize, regTheme }, true), fullDoc, w - pixels(MARGIN_MM.page));
    expect(await misplaced(), regTheme).toEqual([]);
  }
});

it('takes the last item along when the total of an invoice goes on the next page', async () => {
  const lastPages = new Set<number>();
  // Forty lengths in a row shift the break row by row, so that it also falls right before the
  // total.
  for (let count = 30; count < 70; count++) {
    const items = Array.from({ length: count }, () => sampleDoc().items[1]!);
    await show({ ...DEFAULTS, checks: { ...DEFAULTS.checks, pr_regDefault: true } }, { ...sampleDoc(), items }, 700);
    // Columns break at the same places as pages, and can be measured.
    await page.addStyleTag({ content: 'body { height: 1000px; columns: 700px; column-fill: auto }' });
    // Takes the last three rows: the last item, a row between, and the total. Rows in the same
    // column have the same left edge, so equal numbers mean the same page.
    const [item, , total] = await page.evaluate(() =>
      [...document.querySelectorAll('tbody tr')].slice(-3).map((row) => row.getBoundingClientRect().left),
    );
    expect(total, `${count} items`).toBe(item);
    lastPages.add(total!);
  }
  // The total must have landed in at least three different columns. Otherwise the loop might have
  // passed without a break ever coming near it.
  expect(lastPages.size).toBeGreaterThan(2);
});

it.each([
  ['receipt', false],
  ['invoice', true],
])('prints what people typed into a %s as text', async (_template, isRegular) => {
  const items = sampleDoc().items.map((item) => ({
    ...item,
    name: TYPED,
    unit: TYPED,
    descr: TYPED,
    batch: TYPED,
    serial: TYPED,
  }));
  const settings = everythingOn({}, isRegular);
  settings.vals = {
    ...settings.vals,
    companyName: TYPED,
    terms: TYPED,
    signatureText: TYPED,
    companyPhone: TYPED,
    companyEmail: TYPED,
    bankName: TYPED,
  };
  await show(
    settings,
    {
      ...sampleDoc(),
      items,
      title: TYPED,
      invNo: TYPED,
      partyName: TYPED,
      notes: TYPED,
      billAddr: TYPED,
      authorityInvoiceNumber: TYPED,
    },
    700,
  );
  // The template's own code picture carries an `alt`, the typed tag has none. One match would mean
  // that the typed text became an element.
  expect(await page.locator('img:not([alt])').count()).toBe(0);
  // A saved PDF is named after the page's title, so the document's number stands in it too.
  expect(await page.title()).toContain(TYPED);
  // Splitting gives one part more than there are occurrences, so more than 15 parts means that the
  // text shows at least 15 times.
  expect((await page.innerText('body')).split(TYPED).length).toBeGreaterThan(15);
});

it('prints a code for the tax authority that a scanner reads', async () => {
  const reader = { contents: "export { BrowserQRCodeReader as Reader } from '@zxing/browser'", resolveDir: '.' };
  // Bundles the reader in memory into a script that sets a global named `scanner`, which the page
  // can then use.
  const { outputFiles } = await bundle({ stdin: reader, bundle: true, write: false, globalName: 'scanner' });
  for (const isRegular of [false, true]) {
    await show(everythingOn({}, isRegular), sampleDoc(), 300);
    // A screenshot takes the code as it is drawn, with any scaling by the layout, and not the
    // image that was put in.
    const picture = (await page.getByAltText('FBR verification QR').screenshot()).toString('base64');
    await page.addScriptTag({ content: outputFiles[0]?.text ?? '' });
    const read = await page.evaluate(
      `new scanner.Reader().decodeFromImageUrl('data:image/png;base64,${picture}').then((result) => result.getText())`,
    );
    expect(read).toBe('FBR|POSID:77|INV:9|DATE:04/07/2026');
  }
});
