import { hasRightToLeft } from './direction';
import { FONTS, html, typed, urduFont, type Html } from './html';
import { pixelsOf } from './pageSizes';
import type { PageOptions } from './printers';

/** The texts on a sticker, and its code. One that is left out isn't printed. */
export interface Label {
  name?: string;
  /** The address of the code's image, and its shape: bars stretch to the label's width. */
  image?: { source: string; shape: 'bars' | 'square' };
  code?: string;
  price?: string;
  note?: string;
}

interface LabelPaper {
  widthMm: number;
  heightMm: number;
  /** The space between the lines of the label, in millimetres. */
  gap: number;
}

const SHEET_SIZE = 'A4 sheet (24 up)';
const LABEL_DIMENSIONS_MM = {
  '38 × 25 mm': { widthMm: 38, heightMm: 25, gap: 0.3 },
  '50 × 25 mm': { widthMm: 50, heightMm: 25, gap: 0.3 },
  '65 × 38 mm': { widthMm: 65, heightMm: 38, gap: 1 },
  // Eight rows of three, 6 mm apart, within margins of 10 mm.
  [SHEET_SIZE]: { widthMm: 59.3, heightMm: 29.3, gap: 1 },
} satisfies Record<string, LabelPaper>;
export type LabelSize = keyof typeof LABEL_DIMENSIONS_MM;
export const LABEL_SIZES = Object.keys(LABEL_DIMENSIONS_MM) as LabelSize[];

/** The width of a printed barcode: that of the label, without its own margins and those of the image. */
export const barsWidthMm = (size: LabelSize): number => LABEL_DIMENSIONS_MM[size].widthMm - 4 - 8 / pixelsOf(1);

/** A label on the screen, as it will be printed. `alt` describes its code. */
export function labelOnScreen(label: Label, size: LabelSize, alt: string): Html {
  const content = markupOf(label, size, alt);
  const { widthMm } = LABEL_DIMENSIONS_MM[size];
  return html`<style>${styleOf(size, content)}</style><div class="sticker" style="width:${widthMm}mm">${content}</div>`;
}

/** The same label `count` times, each on a page of its own or all on one sheet. */
export function labelPage(
  label: Label,
  size: LabelSize,
  count: number,
  fontDataUrl?: string,
): { html: string; pageSize: PageOptions['pageSize'] } {
  const { widthMm, heightMm } = LABEL_DIMENSIONS_MM[size];
  const isSheet = size === SHEET_SIZE;
  const content = markupOf(label, size);
  const layout = isSheet
    ? html`@page { size: A4 portrait; margin: 10mm; }
body { display: grid; grid-template-columns: repeat(3, 1fr); gap: 6mm; }`
    : html`@page { size: ${widthMm}mm ${heightMm}mm; margin: 0; }
.label + .label { break-before: page; }`;
  const page = html`<!doctype html>
<html>
<head>
<meta charset="utf-8">
<title>Barcode Labels</title>
${fontDataUrl && hasRightToLeft(content.markup) && urduFont(fontDataUrl)}
<style>
${layout}
* { -webkit-print-color-adjust: exact; print-color-adjust: exact; }
body { margin: 0; }
${styleOf(size, content)}
</style>
</head>
<body class="sticker">${Array.from({ length: count }, () => content)}</body>
</html>`;
  return {
    html: page.markup,
    pageSize: isSheet ? 'A4' : { width: widthMm * 1000, height: heightMm * 1000 },
  };
}

/** The "…" hangs over the end of a centred line, and finds room in the label's margin. */
const WITH_ELLIPSIS = html`max-width: calc(100% + 1em); margin-inline: -0.5em; padding-inline: 0.5em;`;
const ONE_LINE = html`white-space: nowrap; text-overflow: ellipsis;`;

function styleOf(size: LabelSize, content: Html): Html {
  const { heightMm, gap } = LABEL_DIMENSIONS_MM[size];
  // Urdu letters reach further down, and would be cut off at the normal line height.
  const isUrdu = hasRightToLeft(content.markup);
  return html`.sticker {
  font-family: ${FONTS}; line-height: 1.2; color: #111;
  * { box-sizing: border-box; }
  .label { display: flex; flex-direction: column; align-items: center; justify-content: center; height: ${heightMm}mm; padding: 2mm; overflow: hidden; break-inside: avoid; text-align: center; }
  .label > * { flex-shrink: 0; max-width: 100%; overflow: hidden; }
  .name { display: -webkit-box; -webkit-box-orient: vertical; margin-bottom: ${gap}mm; ${WITH_ELLIPSIS} font-weight: 600; overflow-wrap: anywhere; }
  .label > .bars, .label > .square { flex-shrink: 1; min-height: 0; }
  .bars { width: 100%; height: calc(12mm + 4px); padding: 2px 4px; }
  .square { width: 84px; height: 84px; object-fit: contain; image-rendering: pixelated; }
  .code { margin-top: ${gap}mm; font: 9px/1.2 ui-monospace, Menlo, monospace; letter-spacing: 0.12em; white-space: nowrap; color: #333; }
  .price { margin-top: ${gap}mm; font-size: 10px; color: #555; }
  .note { margin-top: ${gap}mm; font-size: 9px; ${ONE_LINE} color: #555; }
  ${isUrdu && '.name, .code, .note { line-height: 1.5; }'}
}`;
}

/** The image shrinks when the texts need its room. A long text is cut at its end, on the left in Urdu. */
function markupOf({ name = '', image, code, price, note }: Label, size: LabelSize, alt = ''): Html {
  const { widthMm, heightMm } = LABEL_DIMENSIONS_MM[size];
  // A second line of the name would leave too little height for a QR code, or for bars over a note.
  const lines = heightMm < 30 && (image?.shape === 'square' || note) ? 1 : 2;
  // Letters take some two millimetres. A longer name gets smaller ones, as the size and the colour stand at its end.
  const isLong = name.length > (lines * widthMm) / 2;
  const fit = isLong
    ? `-webkit-line-clamp: ${lines + 1}; font-size: 8px`
    : `-webkit-line-clamp: ${lines}; font-size: 11px`;
  return html`<div class="label">${[
    name && html`<div class="name" style="${fit}" dir="auto">${name}</div>`,
    image && html`<img class="${image.shape}" src="${image.source}" alt="${alt}">`,
    code && html`<div class="code">${typed(code)}</div>`,
    price && html`<div class="price">${price}</div>`,
    note && html`<div class="note" dir="auto">${note}</div>`,
  ]}</div>`;
}
