import { sum } from '#basics/sum';
import { counted } from '../rules/counted';
import { hasRightToLeft } from './direction';
import { Html, html, typed, urduFont } from './html';
import { PAGE_MARGIN_MM, paperOf, pixelsOf, type Orientation, type Paper } from './pageSizes';
import { CELL_SIDE, TEXT_SIZE, reportStyleBlock } from './reportStyle';

interface ReportColumn {
  key: string;
  label: string;
  align?: 'left' | 'right' | 'center';
}

interface ReportRow {
  cells: Record<string, string | number | null | undefined>;
}

/** A list that prints as a report. */
export interface ReportGrid {
  title: string;
  columns: readonly ReportColumn[];
  rows: readonly ReportRow[];
  /** What the rows come to. */
  figures?: readonly { label: string; value: string }[];
}

/** The paper and the letterhead of a report. */
export interface Stationery {
  paper: Paper;
  company: string;
  generatedOn: string;
  /** The address of a font with Urdu letters. The page has no way to fetch it, so it is a data URL. */
  fontDataUrl?: string;
}

/** A list as a whole page, whose headings and footer repeat on every sheet. */
export function gridReportPage(grid: ReportGrid, stationery: Stationery, drawn = grid.rows): string {
  const { title, columns, rows, figures = [] } = grid;
  const sums = figures.map(({ label, value }) => html`<div>${label}<b>${value}</b></div>`);
  const foot = html`<tfoot><tr><td colspan="${columns.length}">${typed(stationery.company)} · ${typed(title)}</td></tr></tfoot>`;
  const list = table(grid, stationery.paper, html`${body(columns, drawn)}${foot}`);
  const content = sums.length > 0 ? html`<div class="figures">${sums}</div>${list}` : list;
  return page(title, counted(rows.length, 'record'), content, stationery);
}

/** The page with one sheet of rows. Past its end stand each column's longest texts, for columns as wide as in print. */
export function gridReportFirstPage(grid: ReportGrid, stationery: Stationery): string {
  const most = Math.ceil(pixelsOf(stationery.paper.heightMm) / LOWEST_ROW);
  const rows = grid.rows.length > most ? [...grid.rows.slice(0, most), longestTexts(grid)] : grid.rows;
  return gridReportPage(grid, stationery, rows);
}

/** Several lists in one document, each under its title. */
export function multiSectionReportPage(title: string, sections: readonly ReportGrid[], stationery: Stationery): string {
  const records = sum(sections.map(({ rows }) => rows.length));
  const tables = sections.map(
    (section) =>
      html`<h2 class="section-title">${typed(section.title)}</h2>
${table(section, stationery.paper, body(section.columns, section.rows))}`,
  );
  const count = `${counted(records, 'record')} across ${counted(sections.length, 'section')}`;
  return page(title, count, html`${tables}`, stationery);
}

function page(title: string, count: string, tables: Html, stationery: Stationery): string {
  const { paper, company, generatedOn, fontDataUrl } = stationery;
  const content = html`<div class="letterhead">
<div><div class="company">${typed(company)}</div><h1>${typed(title)}</h1></div>
<div class="meta"><div>Generated on ${typed(generatedOn)}</div><div>${count}</div></div>
</div>
${tables}`;
  return html`<!doctype html>
<html>
<head>
<meta charset="utf-8">
<title>${title}</title>
<style>${new Html(reportStyleBlock(paper.widthMm, paper.heightMm, PAGE_MARGIN_MM))}</style>
${fontDataUrl && hasRightToLeft(content.markup) && urduFont(fontDataUrl)}
</head>
<body><div class="page">${content}</div></body>
</html>`.markup;
}

function table(grid: ReportGrid, paper: Paper, content: Html): Html {
  const wishes = wishesOf(grid);
  const scale = Math.max(SMALLEST, scaleFor(wishes, paper));
  const widths = leastWidths(wishes, roomOn(paper) / scale);
  const cells = grid.columns.map(
    ({ label, align = 'left' }, place) =>
      html`<th class="${align}" style="min-width:${Math.floor((widths[place] ?? 0) * scale)}px">${label}</th>`,
  );
  return html`<table style="font-size:${(TEXT_SIZE * scale).toFixed(2)}px"><thead><tr>${cells}</tr></thead>${content}</table>`;
}

function body(columns: readonly ReportColumn[], rows: readonly ReportRow[]): Html {
  const line = ({ cells }: ReportRow): Html =>
    html`<tr>${columns.map(({ key, align = 'left' }) => html`<td class="${align}">${cells[key]}</td>`)}</tr>\n`;
  return html`<tbody>${rows.map(line)}</tbody>`;
}

/** The height in pixels of a row without any text. */
const LOWEST_ROW = 13;
/** About how wide a character is, in pixels. Headings are in bold capitals. */
const CHARACTER = { digit: 7, letter: 7.2, heading: 8.4 };
/** That of an account number. A longer word may break. */
const LONGEST_WHOLE_WORD = 34;

/** How small the text may get, as a share of its usual size. */
const SMALLEST = 0.65;

/** The orientation that keeps all words whole: upright, unless the text would have to be too small to read. */
export const orientationFor = (grid: ReportGrid, pageSize: string): Orientation =>
  scaleFor(wishesOf(grid), paperOf(pageSize, 'portrait')) < SMALLEST ? 'landscape' : 'portrait';

const roomOn = ({ widthMm }: Paper): number => pixelsOf(widthMm - PAGE_MARGIN_MM.left - PAGE_MARGIN_MM.right);

/** How large the text can be with all words and amounts whole, as a share of its usual size. */
const scaleFor = (wishes: readonly Wishes[], paper: Paper): number =>
  Math.min(1, roomOn(paper) / sum(wishes.map((turns) => Math.max(...turns) + 2 * CELL_SIDE)));

/** The widths that a column's text asks for, in the turns in which `leastWidths` gives them. */
type Wishes = readonly [numbers: number, amounts: number, words: number];

function wishesOf({ columns, rows }: ReportGrid): Wishes[] {
  return columns.map(({ key, label, align }) => {
    const texts = rows.map(({ cells }) => String(cells[key] ?? ''));
    const longest = (lengthOf: (text: string) => number, character = CHARACTER.digit): number =>
      texts.reduce((most, text) => (text.length > most ? Math.max(most, lengthOf(text)) : most), 0) * character;
    const letters = longest((text) => longestWord(text.replace(WITH_DIGITS, ' ')), CHARACTER.letter);
    const numbers = longest((text) => longestWord(text.replace(WITHOUT_DIGITS, ' ')));
    const words = Math.max(longestWord(label) * CHARACTER.heading, letters);
    return [Math.max(words / 2, numbers), align === 'right' ? longest(({ length }) => length) : 0, words];
  });
}

/**
 * The least width of each column. Words may break anywhere, so a column of long notes could squeeze the others until
 * amounts break. So room is given out in turns: to numbers, to amounts with their currency, and to words.
 */
function leastWidths(wishes: readonly Wishes[], width: number): number[] {
  const room = width - wishes.length * 2 * CELL_SIDE;
  let widths = wishes.map(() => 0);
  for (const turn of [0, 1, 2] as const) {
    const missing = widths.map((given, place) => Math.max(0, (wishes[place]?.[turn] ?? 0) - given));
    const given = share(room - sum(widths), sum(missing));
    widths = widths.map((before, place) => before + given * (missing[place] ?? 0));
  }
  return widths.map((text) => text + 2 * CELL_SIDE);
}

const WITHOUT_DIGITS = /(^|\s)[^\d\s]+(?=\s|$)/g;
const WITH_DIGITS = /\S*\d\S*/g;

/** How much of `wanted` fits into `room`, from 0 to 1. */
const share = (room: number, wanted: number): number => Math.min(1, Math.max(0, room) / (wanted || 1));

const longestWord = (text: string): number =>
  text.split(/\s/).reduce((most, { length }) => Math.max(most, Math.min(length, LONGEST_WHOLE_WORD)), 0);

function longestTexts({ columns, rows }: ReportGrid): ReportRow {
  const longestOf = (key: string): string =>
    rows.reduce((longest, { cells }) => {
      const text = String(cells[key] ?? '');
      return text.length > longest.length ? text : longest;
    }, '');
  return { cells: Object.fromEntries(columns.map(({ key }) => [key, longestOf(key)])) };
}
