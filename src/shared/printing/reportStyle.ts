import type { Margins } from './pageSizes';

/** The room left and right of a cell's text, in pixels. */
export const CELL_SIDE = 8;

/** How reports look. On a screen the margins are padding, so that a preview shows what the printer leaves free. */
export function reportStyleBlock(pageWidthMm: number, pageHeightMm: number, margins: Margins): string {
  const margin = `${margins.top}mm ${margins.right}mm ${margins.bottom}mm ${margins.left}mm`;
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
.section-title { margin: 22px 0 8px; font-size: 14px; font-weight: bold; break-after: avoid; }
.section-title:first-of-type { margin-top: 0; }
table { width: 100%; border-collapse: collapse; font-size: 11px; line-height: 1.25; }
thead { display: table-header-group; }
tfoot { display: table-footer-group; }
tr { break-inside: avoid; }
th, td { padding: 6px ${CELL_SIDE}px; border-bottom: 1px solid #ddd; text-align: left; }
th { background: #f4f4f5; font-size: 10.5px; font-weight: bold; text-transform: uppercase; letter-spacing: 0.3px; border-top: 1.5px solid #1a1a1a; border-bottom: 1.5px solid #1a1a1a; }
th, tbody td { unicode-bidi: plaintext; }
.right { text-align: right; }
.center { text-align: center; }
tbody tr:nth-child(even) { background: #fafafa; }
tfoot td { padding-bottom: 0; font-size: 9.5px; color: #888; border-top: 1px solid #ccc; border-bottom: none; }
`;
}
