/*
 * Shows a receipt as HTML, using the same layout as the printed one. layOutReceipt writes on a
 * Roll, which collects a piece of markup for each call, and rollOnScreen then wraps the pieces and
 * the style in one box. Widths are given in ch, so a column matches a character only while the
 * font is monospaced.
 */
import { html, type Html } from '../html';
import type { PrintModel } from '../printModel';
import type { Cell, PlacedPicture, TextStyle } from './encoder';
import { layOutReceipt, type ReceiptPaper } from './receipt';

/** A receipt as a receipt printer puts it on its roll: in letters of one size, so many in a line. */
export function rollOnScreen(model: PrintModel, columns: number): Html {
  const roll = new Roll(columns);
  layOutReceipt(model, roll);
  return html`${STYLE}<div class="roll" style="width:${columns}ch">${roll.lines}</div>`;
}

class Roll implements ReceiptPaper {
  readonly lines: Html[] = [];

  constructor(readonly columns: number) {}

  line(text = '', style: TextStyle = {}): void {
    this.row([{ text, width: this.columns, align: style.align ?? 'left' }], style);
  }

  row(cells: readonly Cell[], { bold, italic }: TextStyle): void {
    // An empty cell gets a space, since a line without any text would collapse and lose its
    // height.
    const line = cells.map(
      ({ text, width, align }) => html`<span style="width:${width}ch;text-align:${align}">${text || ' '}</span>`,
    );
    this.lines.push(html`<div class="${bold && 'bold'} ${italic && 'italic'}">${line}</div>`);
  }

  rule(): void {
    this.lines.push(html`<hr>`);
  }

  picture({ url, share, align }: PlacedPicture): void {
    this.lines.push(html`<p style="text-align:${align}"><img src="${url}" alt="" style="width:${share * 100}%"></p>`);
  }
}

/**
 * With content-box the padding lies outside the width, so all columns remain for text. The strong
 * contrast brings images close to the black and white of the paper.
 */
const STYLE = html`<style>.roll {
  box-sizing: content-box; padding: 12px; background: #fff; color: #000; direction: ltr;
  box-shadow: 0 2px 12px rgba(0,0,0,.16); font: 12px/1.4 ui-monospace, Consolas, Menlo, 'DejaVu Sans Mono', Urdu, monospace;
  div { display: flex; }
  span { white-space: pre-wrap; overflow-wrap: anywhere; unicode-bidi: plaintext; }
  .bold { font-weight: 700; }
  .italic { font-style: italic; }
  hr { margin: 0.6em 0; border: 0; border-top: 1px solid #000; }
  p { margin: 0; }
  img { filter: grayscale(1) contrast(4); }
}</style>`;
