import { escapeHtml } from './escapeHtml';

/** Markup that is safe to print. Only `html` makes it. */
export class Html {
  constructor(readonly markup: string) {}
}

type Part = Html | string | number | false | null | undefined | readonly Part[];

/** Markup with values put in: `Html` as it is, everything else as text. `false`, null and undefined leave nothing. */
export const html = (texts: TemplateStringsArray, ...parts: Part[]): Html =>
  new Html(String.raw({ raw: texts }, ...parts.map(markupOf)));

/** Text that people typed: it runs in its own direction and keeps its line breaks. */
export const typed = (text: string): Html => html`<bdi>${text}</bdi>`;

/** The fonts of printed documents. `urduFont` adds the one for Urdu letters. */
export const FONTS = html`Urdu, 'Segoe UI', Arial, 'DejaVu Sans', sans-serif`;

/** Many computers have no font with all letters of Urdu. `source` is the address of one. */
export const urduFont = (source: string): Html =>
  html`<style>@font-face { font-family: Urdu; src: url("${source}"); font-weight: 100 900; unicode-range: U+0600-06FF, U+0750-077F, U+FB50-FDFF, U+FE70-FEFC; }</style>`;

function markupOf(part: Part): string {
  if (part instanceof Html) return part.markup;
  if (typeof part === 'string' || typeof part === 'number') return escapeHtml(part);
  return part ? part.map(markupOf).join('') : '';
}
