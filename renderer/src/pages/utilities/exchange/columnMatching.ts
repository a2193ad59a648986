import type { ParsedWorkbook } from '#services/spreadsheets';
import { isFigure, isFilled, numberIn } from './cellTexts';
import type { FileTable, ImportColumn, ImportExportDomain, Mapping, RowValues } from './domain';
import { isCalled, matchNames, mayFeed } from './headings';

/** The choice for a field that no column of the file feeds. */
export const NOT_MAPPED = '— Not mapped —';

type DataRow = FileTable['rows'][number];

/** Without a header row the columns are named by their letters, and the first line is data. */
export function tableOf(
  { rows, sheets, sheetNames: [first = ''] }: ParsedWorkbook,
  hasHeader: boolean,
  { prepared = (table) => table }: Pick<ImportExportDomain, 'prepared'> = {},
): FileTable {
  if (hasHeader) return prepared({ rows, headers: Object.keys(rows[0] ?? {}) });
  const grid = sheets[first]?.grid ?? [];
  const width = grid.reduce((widest, line) => Math.max(widest, line.length), 0);
  const headers = Array.from({ length: width }, (_, place) => `Column ${String.fromCharCode(65 + place)}`);
  const recordOf = (line: (typeof grid)[number]): DataRow =>
    Object.fromEntries(headers.map((header, place) => [header, line[place] ?? null]));
  return { headers, rows: grid.map(recordOf) };
}

/** How the columns of a file feed the fields of a domain by themselves. */
interface Matched {
  mapping: Mapping;
  /** Headers that name a field but only number the rows, so that none took them. */
  counters: readonly string[];
  /**
   * Headers of figures that no field took, as they may be other ones than it needs: "Sale", "Opening Stock", "Rate". So
   * may a few words that come again and again, such as those for who owes a balance. The user is told, so that no price,
   * stock or balance stays behind unseen.
   */
  unclear: readonly string[];
}

/**
 * Finds the header for each import column by their names. Each header feeds one field at most: a single price must not
 * overwrite the purchase price too.
 */
export function matchColumns(columns: readonly ImportColumn[], { headers, rows }: FileTable): Matched {
  const counting = new Set(headers.filter((header) => countsRows(rows, header)));
  const known = knownByCells(columns, { headers, rows });
  const isFree = (header: string): boolean => !counting.has(header) && !Object.values(known).includes(header);
  const byName = matchNames(
    columns.filter(({ key, isKnownBy }) => !(key in known) && !isKnownBy),
    headers.filter(isFree),
  );
  const figures = new Set(headers.filter((header) => holdsFigures(rows, header)));
  const mapping = {
    ...byName,
    // The "Credit" of a list may be an amount, and not the side of one.
    ...matchNames(
      columns.filter(({ key, isKnownBy }) => !(key in known) && isKnownBy),
      headers.filter((header) => isFree(header) && !figures.has(header) && !Object.values(byName).includes(header)),
    ),
    ...known,
  };
  const open = columns.filter(({ key }) => !(key in mapping));
  const taken = new Set(Object.values(mapping));
  return {
    mapping,
    counters: Object.values(matchNames(open, [...counting])),
    unclear: headers.filter(
      (header) =>
        !taken.has(header) &&
        ((figures.has(header) && !counting.has(header)) ||
          open.some((column) => mayFeed(header, column) || mayBeKnown(column, rows, header))),
    ),
  };
}

/** Whether most cells of a column are figures. Without any but 0 it says nothing. */
function holdsFigures(rows: readonly DataRow[], header: string): boolean {
  const cells = rows
    .map((row) => String(row[header] ?? ''))
    .filter((cell) => isFilled(cell) && numberIn(cell, NaN) !== 0);
  return cells.filter(isFigure).length * 2 > cells.length;
}

/** Whether some cells of a column are like those of another one, or all may be in words that nobody foresaw. */
const mayBeKnown = ({ isKnownBy, isOneOfTwo }: ImportColumn, rows: readonly DataRow[], header: string): boolean =>
  (!!isKnownBy && rows.some((row) => isKnownBy([String(row[header] ?? '')]))) ||
  (!!isOneOfTwo && hasFewWords(rows, header));

/** Whether a column says one of two things in each row, or that there is nothing to say, such as "Clear". */
function hasFewWords(rows: readonly DataRow[], header: string): boolean {
  const words = new Set(
    rows
      .map((row) =>
        String(row[header] ?? '')
          .trim()
          .toLowerCase(),
      )
      .filter(isFilled),
  );
  return words.size > 0 && words.size <= 3 && ![...words].some((word) => /\p{Number}/u.test(word));
}

/** Of two columns with such cells, only the user knows which one counts. */
function knownByCells(columns: readonly ImportColumn[], { headers, rows }: FileTable): Mapping {
  const known: Record<string, string> = {};
  for (const column of columns) {
    const { key, isKnownBy, isOneOfTwo } = column;
    if (!isKnownBy || headers.some((header) => isCalled(header, column))) continue;
    const [header, other] = headers.filter((one) => {
      // Dr and Cr say who owes it in a column "Type", too. But a product may be called "Jar", and a category "Box".
      if (!isOneOfTwo && columns.some((field) => isCalled(one, field))) return false;
      const cells = rows.map((row) => String(row[one] ?? '').trim()).filter(Boolean);
      return cells.length > 0 && isKnownBy(cells);
    });
    if (header !== undefined && other === undefined) known[key] = header;
  }
  return known;
}

/** The header for each import column: the one that the user chose, or else the one that matches by itself. */
export function mappingOf(columns: readonly ImportColumn[], matched: Mapping, chosen: Mapping): Mapping {
  const isChosen = (key = ''): boolean => (chosen[key] ?? NOT_MAPPED) !== NOT_MAPPED;
  return Object.fromEntries(
    columns.map(({ key, orElse }) => [key, chosen[key] ?? (isChosen(orElse) ? undefined : matched[key]) ?? NOT_MAPPED]),
  );
}

/** The rows of a file as their domain imports them. */
export function rowsOf(
  { withContext = (rows) => rows }: Pick<ImportExportDomain, 'withContext'>,
  { rows }: Pick<FileTable, 'rows'>,
  mapping: Mapping,
): readonly RowValues[] {
  return withContext(
    rows.map((row) => mapRow(row, mapping)),
    mapping,
  );
}

const mapRow = (row: DataRow, mapping: Mapping): RowValues =>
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
