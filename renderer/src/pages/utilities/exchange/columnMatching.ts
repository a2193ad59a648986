import type { ParsedWorkbook } from '#services/spreadsheets';
import type { ImportColumn, RowValues } from './domain';

/** The choice for a field that no column of the file feeds. */
export const NOT_MAPPED = '— Not mapped —';

type DataRow = ParsedWorkbook['rows'][number];

/** The first sheet of a file: its headings and rows. */
export interface FileTable {
  headers: readonly string[];
  rows: readonly DataRow[];
}

/** Without a header row the columns are named by their letters, and the first line is data. */
export function tableOf({ rows, sheets, sheetNames: [first = ''] }: ParsedWorkbook, hasHeader: boolean): FileTable {
  if (hasHeader) return { rows, headers: Object.keys(rows[0] ?? {}) };
  const grid = sheets[first]?.grid ?? [];
  const width = grid.reduce((widest, line) => Math.max(widest, line.length), 0);
  const headers = Array.from({ length: width }, (_, place) => `Column ${String.fromCharCode(65 + place)}`);
  const recordOf = (line: (typeof grid)[number]): DataRow =>
    Object.fromEntries(headers.map((header, place) => [header, line[place] ?? null]));
  return { headers, rows: grid.map(recordOf) };
}

/** The header that feeds each import column, by its key. */
export type Mapping = Readonly<Record<string, string>>;

/** How the columns of a file feed the fields of a domain by themselves. */
interface Matched {
  mapping: Mapping;
  /** Headers that name a field but only number the rows, so that none took them. */
  counters: readonly string[];
}

/**
 * Finds the header for each import column by their names. Each header feeds one field at most: a single price must not
 * overwrite the purchase price too.
 */
export function matchColumns(columns: readonly ImportColumn[], { headers, rows }: FileTable): Matched {
  const counting = new Set(headers.filter((header) => countsRows(rows, header)));
  const readable = (taken: readonly string[]) => taken.map((header) => ({ header, names: namesIn(header) }));
  const mapping = matchNames(columns, readable(headers.filter((header) => !counting.has(header))));
  const open = columns.filter(({ key }) => !(key in mapping));
  return { mapping, counters: Object.values(matchNames(open, readable([...counting]))) };
}

/** The header for each import column: the one that the user chose, or else the one that matches by itself. */
export const mappingOf = (columns: readonly ImportColumn[], matched: Mapping, chosen: Mapping): Mapping =>
  Object.fromEntries(columns.map(({ key }) => [key, chosen[key] ?? matched[key] ?? NOT_MAPPED]));

export const mapRow = (row: DataRow, mapping: Mapping): RowValues =>
  Object.fromEntries(
    Object.entries(mapping).map(([key, header]) => [key, header === NOT_MAPPED ? '' : String(row[header] ?? '')]),
  );

/** Whether a column holds 1, 2, 3 and so on. That numbers the rows, whatever it is called. */
function countsRows(rows: readonly DataRow[], header: string): boolean {
  let count = 0;
  for (const row of rows) {
    const value = row[header] ?? '';
    if (value !== '' && Number(value) !== ++count) return false;
  }
  return count >= FEWEST_COUNTED;
}

/** A stock of 1 and of 2 may well follow each other. */
const FEWEST_COUNTED = 3;

type Words = readonly string[];

/** A header as its words: first the whole, then its parts, as in "Price / قیمت" or "Naam (Item Name)". */
interface ReadHeader {
  header: string;
  names: readonly Words[];
}

/** Only Latin letters and digits are compared. "Item #" is an item's number, not the item. */
const wordsOf = (text: string): Words =>
  text
    .toLowerCase()
    .replaceAll('#', ' no ')
    .match(/[a-z0-9]+/g) ?? [];

const namesIn = (header: string): Words[] =>
  [header, ...header.split(/[/|()[\]\r\n,;:،؛]| [-–—] /)].map(wordsOf).filter(({ length }) => length > 0);

function matchNames(columns: readonly ImportColumn[], headers: readonly ReadHeader[]): Mapping {
  const mapping: Record<string, string> = {};
  const taken = new Set<string>();
  // The best likeness of all columns goes first, so that "Item Name" isn't gone when its own field is looked at.
  for (const isLike of [isSame, holds, isPartOf])
    for (const column of columns) {
      if (column.key in mapping) continue;
      const fields = fieldNames(column);
      const free = headers.filter(({ header }) => !taken.has(header));
      const alike = free.filter(({ names }) => fields.some((field) => isLike(names, field)));
      // Of "Opening Stock" and "Closing Stock", only the user knows which one counts.
      const isClear = isLike === isSame || alike.length === 1;
      const match = free.find(({ header }) => header === column.label) ?? (isClear ? alike[0] : undefined);
      if (!match) continue;
      mapping[column.key] = match.header;
      taken.add(match.header);
    }
  return mapping;
}

/** What a label has in brackets explains its field, as in "Type (Customer/Supplier)", and doesn't name it. */
const fieldNames = ({ key, label, alsoCalled = [] }: ImportColumn): Words[] =>
  [key, label.replace(/\(.*/, ''), ...alsoCalled].map(wordsOf);

const joined = (words: Words): string => words.join('');

const setOf = (words: string): ReadonlySet<string> => new Set(words.split(' '));

/** Words that may stand beside a field's own name. With any other one, a heading may mean something else. */
const HARMLESS = setOf('name no opening closing current available new qty quantity rs pkr in hand');

/**
 * Words that name something else, wherever they stand: "Stock (Value)" holds no stock, and "Sale Price / Carton" isn't
 * the price of a piece.
 */
const OTHER_MATTERS = setOf(
  'value total min minimum max maximum low reorder alert level limit old discount disc tax date type category brand ' +
    'company supplier customer vendor sold out location shelf rack price cost rate stock code barcode wholesale ' +
    'carton ctn box pack packet case dozen doz',
);

const namesOtherMatter = ([whole = []]: readonly Words[], field: Words): boolean =>
  whole.some((word) => OTHER_MATTERS.has(word) && !field.includes(word));

/** "SALE-PRICE" for Sale Price, and "Sale Price (Rs)" too. */
const isSame = (names: readonly Words[], field: Words): boolean =>
  names.some((name, place) => joined(name) === joined(field) && (place === 0 || !namesOtherMatter(names, field)));

/** "Opening Stock" for Stock. */
const holds = (names: readonly Words[], field: Words): boolean =>
  !namesOtherMatter(names, field) &&
  names.some(
    (name) =>
      field.every((word) => name.includes(word)) && name.every((word) => field.includes(word) || HARMLESS.has(word)),
  );

/** "Price" for Sale Price. One or two letters are too few to tell: "S#" and "No." number the rows. */
const isPartOf = (names: readonly Words[], field: Words): boolean =>
  !namesOtherMatter(names, field) &&
  names.some((name) => joined(name).length > 2 && name.every((word) => field.includes(word)));
