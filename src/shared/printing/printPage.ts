import { lookUp } from '#basics/lookUp';
import type { TemplateMode } from '../settings/settings';
import { hasRightToLeft } from './direction';
import type { PrintDoc } from './document';
import { html, urduFont, type Html } from './html';
import { build, type PrintImages, type PrintingSettings } from './printModel';
import { isGiven } from './printout';
import { regularInvoice } from './regularInvoice';
import { TH_MM } from './themes';
import { thermalReceipt } from './thermalReceipt';

/** A whole page, ready for a printer or a PDF. */
export interface PrintHtmlPage {
  mode: TemplateMode;
  /** The name of the paper. A roll has none: its page is as long as what stands on it. */
  pageSize?: string;
  html: string;
}

interface PrintPageOptions {
  /** The name in the printer's queue, and that of a saved file. */
  title?: string;
  copyLabel?: string;
  /** The address of a font with Urdu letters. The page has no way to fetch it, so it is a data URL. */
  fontDataUrl?: string;
}

/** Whether documents print on a roll. They do, unless the shop made the regular invoice its default. */
export const printsOnRoll = ({ checks }: Pick<PrintingSettings, 'checks'>): boolean => !checks.pr_regDefault;

export function printPage(
  settings: PrintingSettings,
  doc: PrintDoc,
  images: PrintImages,
  { title, copyLabel, fontDataUrl }: PrintPageOptions = {},
): PrintHtmlPage {
  const model = build(settings, doc, images, { copyLabel });
  const body = printsOnRoll(settings) ? thermalReceipt(model, true) : regularInvoice(model, true);
  const content = fontDataUrl && hasRightToLeft(body.markup) ? html`${urduFont(fontDataUrl)}${body}` : body;
  const { pageSize, regPageSize } = settings.print;
  // A saved PDF gets this name.
  const name = [title || 'Receipt', isGiven(doc.invNo) && doc.invNo, copyLabel].filter(Boolean).join(' ');
  if (printsOnRoll(settings)) {
    const width = lookUp(TH_MM, pageSize) ?? 80;
    return {
      mode: 'thermal',
      html: page(name, `${width}mm auto; margin: ${ROLL_MARGIN}mm`, onRoll(content, width, model.printerScale)),
    };
  }
  return { mode: 'regular', pageSize: regPageSize, html: page(name, `${regPageSize || 'A4'}; margin: 12mm`, content) };
}

const page = (name: string, paper: string, body: Html): string =>
  html`<!doctype html>
<html>
<head>
<meta charset="utf-8">
<title>${name}</title>
<style>
* { box-sizing: border-box; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
html, body { width: 100%; margin: 0; padding: 0; background: #fff; overflow-x: hidden; }
body { overflow-wrap: anywhere; }
img { max-width: 100%; height: auto; }
@page { size: ${paper}; }
</style>
</head>
<body>${body}</body>
</html>`.markup;

const ROLL_MARGIN = 3;

/** Keeps a receipt as wide as its roll when it prints on a sheet of paper or is saved as a PDF. */
const onRoll = (receipt: Html, width: number, scale: number): Html =>
  html`<div style="max-width:${width - 2 * ROLL_MARGIN}mm;margin:0 auto">${scale === 1 ? receipt : scaled(receipt, scale)}</div>`;

/** Uses `zoom`, which also changes the length of the page. Enlarged content still has to fit the width of the paper. */
const scaled = (body: Html, scale: number): Html =>
  html`<div style="zoom:${scale};width:${Math.min(1, scale) * 100}%">${body}</div>`;
