// From the sheet of a file to the headings and rows of its list, and to the field that each heading feeds.
import { comparable } from '#basics/comparable';
import type { ParsedWorkbook } from '#services/spreadsheets';
import { distinctNames } from '#services/spreadsheets/sheets';
import { withoutMarks } from '#shared/rules/sameName';
import { areSpellings, isSameUnit } from '#shared/rules/unitNames';
import { figureIn, isFilled } from './cells';
import { OF_GROUP, type Cells, type ImportColumn, type ImportExportDomain, type ListRow } from './domain';

type Line = ParsedWorkbook['sheets'][string]['grid'][number];

/** A list as a file has it. */
export interface FileTable {
  headers: readonly string[];
  rows: readonly Line[];
  /** Which line of the file each row is. */
  lineNumbers: readonly number[];
}

/** The header that feeds each import column, by its key; '' where several could, and the user has to choose. */
export type Mapping = Readonly<Record<string, string>>;

/** The choice for a field that no column of the file feeds. */
export const NOT_MAPPED = '— Not mapped —';

/** The sheet with a list: the one that an export of several lists named after it, or the first. */
export const sheetWith = (label: string, { sheetNames }: Pick<ParsedWorkbook, 'sheetNames'>): string =>
  sheetNames.find((name) => name === label) ?? sheetNames[0] ?? '';

/** The lines of a list. In a CSV file with several, each stands below its name. */
function linesOf(label: string, labels: readonly string[], grid: readonly Line[]): readonly Line[] {
  const titles = grid.flatMap((line, place) => {
    const [title, another] = line.filter((cell) => cell !== null);
    return another === undefined && labels.includes(String(title)) ? [{ title, place }] : [];
  });
  const own = titles.findIndex(({ title }) => title === label);
  return own < 0 ? grid : grid.slice((titles[own]?.place ?? 0) + 1, titles[own + 1]?.place);
}

/**
 * The list of a file that is imported as records of a domain. Without a header row the columns are named by their letters,
 * and the first line is data. `labels` are those of all domains.
 */
export function tableOf(
  parsed: Pick<ParsedWorkbook, 'sheets' | 'sheetNames'>,
  hasHeader: boolean,
  { label, dbColumns: columns }: Pick<ImportExportDomain, 'label' | 'dbColumns'>,
  labels: readonly string[] = [],
): FileTable {
  const { grid: all = [], lineNumbers = [] } = parsed.sheets[sheetWith(label, parsed)] ?? {};
  const grid = linesOf(label, labels, all);
  const width = Math.max(0, ...grid.slice(0, LAST_HEADING).map(({ length }) => length));
  const letters = Array.from({ length: width }, (_, place) => `Column ${String.fromCharCode(65 + place)}`);
  const { headings, end } = hasHeader ? headingsIn(grid, columns) : { headings: [], end: 0 };
  const first = all.findIndex((line) => line === grid[end]);
  // A printed list has them on each page.
  const isHeadings = (line: Line): boolean =>
    headings.length > 0 && line.every((cell, place) => String(cell ?? '') === headings[place]);
  const kept = grid.slice(end).flatMap((line, place) => (isHeadings(line) ? [] : [{ line, place: first + place }]));
  return {
    headers: distinctNames(letters.map((letter, place) => headings[place]?.trim() || letter)),
    rows: kept.map(({ line }) => line),
    lineNumbers: kept.map(({ place }) => lineNumbers[place] ?? 0),
  };
}

/** Whether a column has no heading, and is called by its letter. */
const isLetter = (header: string): boolean => /^Column .$/.test(header);

const LAST_HEADING = 20;

/**
 * The headings are the line that names the most fields. It goes on in the next one if that fills a gap above figures:
 * "Price" above "Purchase" and "Sale". Titles, addresses and dates may stand above them.
 */
function headingsIn(grid: readonly Line[], columns: readonly ImportColumn[]): { headings: string[]; end: number } {
  const lines = grid.slice(0, LAST_HEADING).map((line, place) => {
    const [below = [], ...records] = grid.slice(place + 1, place + LAST_HEADING);
    const isFigure = (cell: Line[number] = null): boolean => figureIn(String(cell ?? '')) !== undefined;
    const isGap = (column: number): boolean => line[column] === null && (below[column] ?? null) !== null;
    // A title fills one cell.
    const isTable = line.filter((cell) => cell !== null).length > 1;
    const goesOn =
      isTable &&
      !below.some(isFigure) &&
      line.some((_, column) => isGap(column) && records.some((one) => isFigure(one[column])));
    const headings = goesOn ? withLineBelow(line, below) : line.map((cell) => String(cell ?? ''));
    return {
      headings,
      end: place + (goesOn ? 2 : 1),
      // A record may say "In Stock", too. Beside that it has figures.
      fields:
        Object.keys(matchColumns(columns, { headers: distinctNames(headings) })).length - line.filter(isFigure).length,
      isTable,
    };
  });
  const most = Math.max(0, ...lines.map(({ fields }) => fields));
  // A phone's contact may have a "Mobile" as well, below headings that nobody else uses.
  const enough = lines.some(({ isTable }) => isTable) ? 2 : 1;
  return (
    (most >= enough ? lines.find(({ fields }) => fields === most) : lines.find(({ isTable }) => isTable)) ??
    lines[0] ?? { headings: [], end: 0 }
  );
}

function withLineBelow(line: Line, below: Line): string[] {
  let above = '';
  return line.map((cell, place) => {
    if (cell !== null) above = String(cell);
    const name = below[place] ?? '';
    return name === '' ? String(cell ?? '') : name === cell ? above : `${above} ${String(name)}`.trim();
  });
}

/** Finds the heading that feeds each field. Where two are equally clear, only the user knows which one counts. */
export function matchColumns(
  columns: readonly ImportColumn[],
  { headers, rows = [] }: Pick<FileTable, 'headers'> & Partial<FileTable>,
): Mapping {
  const mapping: Record<string, string> = {};
  const textsBelow = (header: string): string[] => {
    const place = headers.indexOf(header);
    return rows.map((line) => String(line[place] ?? '')).filter(isFilled);
  };
  const canHold = (header: string, { holds }: ImportColumn): boolean => {
    const texts = holds ? textsBelow(header) : [];
    return texts.length === 0 || texts.some((text) => figureIn(text) !== undefined) === (holds === 'figures');
  };
  for (const column of columns) {
    const { key, words } = column;
    // Cells tell more than another field's heading: a column "Type" may say whose debt a balance is.
    const told =
      words &&
      !headers.some((header) => clearness(header, column) >= 0) &&
      headers.find((header) => {
        const texts = textsBelow(header).filter((text) => /\p{Letter}/u.test(text));
        return texts.length > 0 && texts.filter((text) => words.test(text)).length >= texts.length / 2;
      });
    if (told) mapping[key] = told;
  }
  for (const column of columns.filter(({ key }) => !(key in mapping))) {
    const isTaken = (header: string): boolean => Object.values(mapping).includes(header);
    const named = headers
      .filter((header) => (column.namesUnit || !isTaken(header)) && canHold(header, column))
      .map((header) => ({ header, place: clearness(header.replace(/ \(\d\)$/, ''), column) }))
      .filter(({ place }) => place >= 0)
      .sort((one, other) => one.place - other.place);
    const [clearest, second] = named;
    if (!clearest || isTaken(clearest.header)) continue;
    // A price or a stock comes from another column than that of its own name only if no other one could hold it.
    const isOpen = column.namesUnit ? clearest.place >= (second ? 1 : VAGUE) : clearest.place === second?.place;
    if (!isOpen) mapping[column.key] = clearest.header;
    else if (column.namesUnit) mapping[column.key] = '';
  }
  return mapping;
}

/** The place of a heading that could be for a field, and says too little by itself. */
const VAGUE = Infinity;

/** The place of a heading among the names of a field, the clearest first; below 0 when it names another thing. */
function clearness(heading: string, column: ImportColumn): number {
  const names = namesOf(column);
  // In "Item Name / چیز", either language may be the one that is known.
  const texts = [/(?!\p{Script=Latin})[\p{Letter}\p{Mark}]/gu, /\p{Script=Latin}/gu].map((other) =>
    heading.replace(other, ' '),
  );
  for (const text of texts) {
    const words = wordsOf(text);
    if (!words) continue;
    if (names.includes(words)) return names.indexOf(words);
    // Each word of "Book Title" names it. Beside "Title", that is another one.
    const each = words.split(' ').map((word) => names.indexOf(word));
    if (!each.includes(-1)) return names.length + Math.max(...each);
    // "Qeemat (Sale Price)" says the same twice. "Stock (Value)" doesn't.
    const parts = text.split(/[/|()[\]\r\n,;:،؛]| [-–—] /).map(wordsOf);
    const places = parts.filter(Boolean).map((part) => names.indexOf(part));
    if (places.length > 0 && !places.includes(-1)) return Math.min(...places);
  }
  // "Strips/Box" says how many one holds.
  const units = heading.split(HELD);
  if (column.key === 'secondSize')
    return units[1] && units.every((unit) => areSpellings(unit, unit)) ? names.length : -1;
  if (!column.namesUnit) return -1;
  // "Sale" may count what was sold.
  if (wordsOf(heading) === wordsOf(column.label.split(' ')[0] ?? '')) return VAGUE;
  if (!unitNamedBy(heading) || (column.namesUnit === 'quantity' && PER.test(heading))) return -1;
  const place = clearness(withoutUnit(heading), column);
  // "Ctn Qty" may be how many a carton holds. Beside "Price", "Price / Dzn" is another one.
  return place >= 1 && column.namesUnit === 'quantity' ? VAGUE : place < 0 ? place : place + 1;
}

/** A lone letter is a unit in "100g" and "Rate/m", and none in "M.R.P." and "Price L". */
const WORDS = /\p{Letter}{2,}|(?<=(\d|\/|(?<!\p{Letter})per )\s*)\p{Letter}/giu;

/**
 * The unit that a heading names for its figures, as "Rate per Dozen" and "Strips per Box" do. "Price / Piece" is any price.
 */
export const unitNamedBy = (heading: string): string | undefined =>
  heading.match(WORDS)?.findLast((word) => areSpellings(word, word) && !isSameUnit(word, 'piece'));

/** How many of its unit the prices below a heading are for: "Rate per 100g", "Rate (1/2 Kg)", "Price/12 Pcs", "Price per 100". */
export function countNamedBy(heading: string): number {
  const unit = unitNamedBy(heading);
  const isOfUnit = (word: string): boolean => (unit ? word === unit : isSameUnit(word, 'piece'));
  const counts = [...heading.matchAll(COUNT)].map(({ groups = {} }) => groups);
  const { figure = '1' } = counts.find(({ per, word }) => (word ? isOfUnit(word) : per && !unit)) ?? {};
  const [count = 1, parts = 1] = figure.replaceAll(',', '').split('/').map(Number);
  return count / parts;
}

/** The slashes of a date are none. */
const COUNT = /((?<!\d\s*)(?<per>\/|per)\s*)?(?<figure>\d[\d,.]*(\/\d+)?)\s*(?<word>\p{Letter}*)/giu;

/** Whether a heading says that its figures are for single ones, as "Stock (Tablets)" does. */
export const isOfPieces = (heading: string): boolean => /(?<!\p{L})(pcs?|pieces?|tab(let)?s?)(?!\p{L})/iu.test(heading);

/** What a heading says beside the unit of its figures. */
const withoutUnit = (heading: string): string =>
  heading.replace(WORDS, (word) => (word === unitNamedBy(heading) || isSameUnit(word, 'piece') ? ' ' : word));

/** A figure is for one of the unit behind it: "Pcs/Ctn" and "Qty per Carton" say how many a carton holds. */
const PER = /\/|(?<!\p{Letter})per(?!\p{Letter})/iu;

/** "Pcs in Pkt" says that, too. "Price in Rs" has another "in". */
const HELD = /\/|(?<!\p{Letter})(?:per|in)(?!\p{Letter})/iu;

/** Whether another heading names the same stock in another unit: "Stock Ctn" beside "Stock (Pcs)". */
export const isSameStock = (heading: string, other: string): boolean =>
  heading !== '' &&
  !PER.test(other) &&
  ![undefined, unitNamedBy(heading)].includes(unitNamedBy(other)) &&
  wordsOf(withoutUnit(heading)) === wordsOf(withoutUnit(other));

const known = new Map<ImportColumn, readonly string[]>();

function namesOf(column: ImportColumn): readonly string[] {
  const { label, alsoCalled = '' } = column;
  const others = alsoCalled.split(', ');
  // What a label has in brackets explains its field, as in "Type (Customer/Supplier)".
  const own = [label, label.replace(/\(.*/, '')];
  const names = known.get(column) ?? (others.includes(label) ? others : [...own, ...others]).map(wordsOf);
  known.set(column, names);
  return names;
}

/** The words of a heading in one order, so that "Price (Sale)" is the Sale Price, without those that say nothing. */
const wordsOf = (text: string): string =>
  // Programs write "ItemName".
  (
    comparable(text.replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' '))
      .replaceAll('#', ' no ')
      .replaceAll('%', ' percent ')
      .replace(IN, '')
      .replace(LONE_LETTER, '$1')
      .match(/[\p{Letter}\p{Mark}\d]+/gu) ?? []
  )
    .map((word) => SHORT_FOR[word] ?? word)
    .filter((word) => !IDLE_WORDS.has(word))
    .sort()
    .join(' ');

/** It matters in "Stock In", and says nothing in "In Stock" and "Price in Rs". */
const IN = /\b[io]n (?=stock|hand|rs|pkr)/g;

/** "T.P." for TP. */
const LONE_LETTER = /(?<![a-z])([a-z])\./g;

const SHORT_FOR: Readonly<Record<string, string>> = {
  number: 'no',
  bal: 'balance',
  quantity: 'qty',
  amt: 'amount',
  pur: 'purchase',
  dr: 'debit',
  cr: 'credit',
  sales: 'sale',
  selling: 'sale',
  rate: 'price',
  invoice: 'bill',
  inv: 'bill',
};
const IDLE_WORDS = new Set(
  'rs pkr rupees pcs pc piece tablets tabs per the of new current available موجودہ'.split(' '),
);

/** The rows of a file with the texts of the fields that its columns feed. */
export function rowsOf({ headers, rows, lineNumbers }: FileTable, mapping: Mapping): ListRow[] {
  const used = Object.values(mapping);
  const fields = Object.entries(mapping).map(([key, header]) => [key, headers.indexOf(header)] as const);
  const others = headers.flatMap((header, place) => (used.includes(header) ? [] : [[header, place] as const]));
  const textsOf = (line: Line, columns: typeof fields): Cells =>
    Object.fromEntries(columns.map(([key, place]) => [key, withoutMarks(String(line[place] ?? '')).trim()]));
  // Without headings, the first row shows how many columns there are.
  const areNamed = !headers.every(isLetter);
  const isColumn = (header: string, place: number): boolean =>
    used.includes(header) || (areNamed ? !isLetter(header) : (rows[0]?.[place] ?? null) !== null);
  const last = headers.findLastIndex(isColumn);
  let group = '';
  return rows.map((line, index) => {
    const [text, another] = line.filter((cell) => cell !== null);
    if (another === undefined) group = String(text ?? group);
    return {
      number: lineNumbers[index] ?? 0,
      beyond: String(line.slice(last + 1).find((cell) => cell !== null) ?? ''),
      cells: textsOf(line, fields),
      others: { ...textsOf(line, others), [OF_GROUP]: group },
    };
  });
}
