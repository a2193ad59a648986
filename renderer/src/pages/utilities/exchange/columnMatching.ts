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

const normHeader = (text: string): string => text.toLowerCase().replace(/[^a-z0-9]/g, '');

/** The file's column that most likely feeds an import column: one of its name, else one whose name is close to its key. */
function autoMatch(headers: readonly string[], { key, label }: ImportColumn): string | undefined {
  const [wantedKey, wantedLabel] = [normHeader(key), normHeader(label)];
  const named = headers.map((header) => ({ header, name: normHeader(header) }));
  // Only Latin letters and digits are compared. A heading without any, such as "#", would match every column.
  const comparable = named.filter(({ name }) => name !== '');
  const match =
    comparable.find(({ name }) => name === wantedKey || name === wantedLabel) ??
    comparable.find(({ name }) => name.includes(wantedKey) || wantedKey.includes(name));
  return match?.header;
}

/** The header that feeds each import column, by its key. */
export type Mapping = Readonly<Record<string, string>>;

/** The header for each import column: the one that the user chose, or else the one with the most similar name. */
export const mappingOf = (columns: readonly ImportColumn[], headers: readonly string[], chosen: Mapping): Mapping =>
  Object.fromEntries(
    columns.map((column) => [column.key, chosen[column.key] ?? autoMatch(headers, column) ?? NOT_MAPPED]),
  );

export const mapRow = (row: DataRow, mapping: Mapping): RowValues =>
  Object.fromEntries(
    Object.entries(mapping).map(([key, header]) => [key, header === NOT_MAPPED ? '' : String(row[header] ?? '')]),
  );
