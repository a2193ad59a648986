/*
 * Makes a receipt inside a browser page and checks the logo dot by dot. esbuild bundles the
 * receipt builder and the picture loader into one script, which sets printLogo on the page. The
 * print helper calls it there, and printed turns the returned bytes into lines of paper and rows
 * of dots.
 */
import { build } from 'esbuild';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { printed } from '../src/shared/printing/escpos/testPrinter';
import { launchBrowser } from './browser';

const ENTRY = `
  import { loadImage } from './renderer/src/printing/loadImage';
  import { buildReceiptEscPosBytes } from './src/shared/printing/escpos/receipt';
  import { sampleDoc } from './src/shared/printing/document';
  import { DEFAULTS } from './src/shared/settings/defaults';
  globalThis.printLogo = async (logoDataUrl) => [...(await buildReceiptEscPosBytes(sampleDoc(), {}, { settings: DEFAULTS, images: { logoDataUrl }, loadImage }))];`;

let browser: Browser;
let page: Page;
beforeAll(async () => {
  const bundle = build({ stdin: { contents: ENTRY, resolveDir: '.' }, bundle: true, write: false });
  browser = await launchBrowser();
  page = await browser.newPage();
  await page.addScriptTag({ content: (await bundle).outputFiles[0]?.text ?? '' });
});
afterAll(() => browser?.close());

/**
 * Bytes leave the page as a plain array of numbers, so they are packed into a Uint8Array again
 * here.
 */
const print = async (logo: string) => printed(Uint8Array.from((await page.evaluate(`printLogo(${JSON.stringify(logo)})`)) as number[]));

it('prints the logo, clear where it is see-through, and goes on without a broken one', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="200"><rect width="500" height="200" fill="navy"/></svg>';
  const { paper, pictures } = await print(`data:image/svg+xml,${encodeURIComponent(svg)}`);
  expect(paper[0]).toBe('[232 × 48 center]');
  // The bar fills 500 of 1000 units, so 116 of 232 dots are black. A set with one entry means that
  // no row differs.
  expect(new Set(pictures[0])).toEqual(new Set(['1'.repeat(116) + '0'.repeat(116)]));

  expect((await print('data:image/png;base64,AAAA')).paper).toEqual(paper.slice(1));
});
