/*
 * Builds the style sheet of reports from the paper's size and margins. Side padding and font sizes
 * in table cells go through `em`, so the one font size that reportPage.ts sets on a table shrinks
 * them all together. The exported pixel sizes also feed the column widths reckoned there, which
 * keeps both sides in step.
 */
import type { Margins } from './pageSizes';

/** The size of a table's text and the room left and right of it, in pixels. Both get smaller on narrow paper. */
export const TEXT_SIZE = 11;
/**
 * Each column has it twice, so `leastWidths` sets aside 16 pixels a column before it shares out
 * the rest.
 */
export const CELL_SIDE = 8;

/**
 * An em counts in the element's own font size, so `textSize` must be that of the rule it lands in.
 * 8 pixels are 0.727em in a body cell at 11 but 0.762em in a heading at 10.5, and both padding
 * widths come out equal.
 */
const em = (pixels: number, textSize = TEXT_SIZE): string => `${(pixels / textSize).toFixed(3)}em`;

/** How reports look. On a screen the margins are padding, so that a preview shows what the printer leaves free. */
export function reportStyleBlock(pageWidthMm: number, pageHeightMm: number, margins: Margins): string {
  const margin = `${margins.top}mm ${margins.right}mm ${margins.bottom}mm ${margins.left}mm`;
  // `overflow-wrap: anywhere` lets a column shrink to single characters, so the minimum widths on
  // the headings in reportPage.ts are what holds columns open.
  return `
@page { size: ${pageWidthMm}mm ${pageHeightMm}mm; margin: ${margin}; }
@media screen { .page { padding: ${margin}; } }
* { box-sizing: border-box; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
html, body { width: 100%; margin: 0; }
body { font-family: Urdu, -apple-system, 'Segoe UI', Arial, sans-serif; color: #1a1a1a; overflow-wrap: anywhere; }
img { max-width: 100%; }
.letterhead { display: flex; flex-wrap: wrap; justify-content: space-between; align-items: flex-end; gap: 8px 16px; padding-bottom: 8px; border-bottom: 2px solid #1a1a1a; margin-bottom: 14px; }
.letterhead > div { min-width: 0; }
.company { font-size: 13px; font-weight: bold; letter-spacing: 0.2px; }
h1 { margin: 4px 0 0; font-size: 17px; font-weight: bold; }
.meta { font-size: 10.5px; color: #666; text-align: right; line-height: 1.5; }
.figures { display: flex; flex-wrap: wrap; gap: 6px 28px; margin-bottom: 14px; font-size: 10.5px; color: #666; }
.figures b { display: block; font-size: 14px; color: #1a1a1a; unicode-bidi: plaintext; }
.section-title { margin: 22px 0 8px; font-size: 14px; font-weight: bold; break-after: avoid; }
.section-title:first-of-type { margin-top: 0; }
table { width: 100%; border-collapse: collapse; font-size: ${TEXT_SIZE}px; line-height: 1.25; }
thead { display: table-header-group; }
tfoot { display: table-footer-group; }
tr { break-inside: avoid; }
th, td { padding: 6px ${em(CELL_SIDE)}; border-bottom: 1px solid #ddd; text-align: left; }
th { padding-inline: ${em(CELL_SIDE, 10.5)}; background: #f4f4f5; font-size: ${em(10.5)}; font-weight: bold; text-transform: uppercase; letter-spacing: ${em(0.3)}; border-top: 1.5px solid #1a1a1a; border-bottom: 1.5px solid #1a1a1a; }
th, tbody td { unicode-bidi: plaintext; }
.right { text-align: right; }
.center { text-align: center; }
tbody tr:nth-child(even) { background: #fafafa; }
tfoot td { padding-bottom: 0; font-size: ${em(9.5)}; color: #888; border-top: 1px solid #ccc; border-bottom: none; }
`;
}
