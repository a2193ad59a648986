/** One line to write, by the names of its fields. */
export type ExportRecord = Record<string, string | number>;

/** A sheet of a workbook, or a section of a CSV file. */
export interface ExportSheet {
  name: string;
  rows: readonly ExportRecord[];
}

/**
 * The stored value of a cell; null when it is empty. A date is its day number, and all fields of a CSV file are texts.
 */
export type CellValue = string | number | boolean | null;

export interface ParsedSheet {
  /** The rows after the first, whose texts name the fields. Rows without any value are left out. */
  rows: Record<string, CellValue>[];
  /** Every row that holds a value, the first one too. */
  grid: CellValue[][];
  /** Which line of the file each of them is, as a spreadsheet program counts them. */
  lineNumbers: number[];
}

export interface ParsedWorkbook {
  fileName: string;
  sheetNames: string[];
  sheets: Record<string, ParsedSheet>;
  /** Those of the first sheet. */
  rows: ParsedSheet['rows'];
}

/** Records as lines: first the names of the fields in the order in which they occur, then a line for each record. */
export function linesOf(records: readonly ExportRecord[]): (string | number | undefined)[][] {
  const names = new Set<string>();
  for (const record of records) for (const name of Object.keys(record)) names.add(name);
  const header = [...names];
  return [header, ...records.map((record) => header.map((name) => record[name]))];
}

/** Names that differ from each other: one that is taken gets a number, "Name (2)". */
export function distinctNames(names: readonly string[], longest = Infinity): string[] {
  const taken = new Set<string>();
  return names.map((wanted) => {
    let name = wanted;
    for (let number = 2; taken.has(name.toLowerCase()); number++) {
      const suffix = ` (${number})`;
      name = wanted.slice(0, longest - suffix.length) + suffix;
    }
    taken.add(name.toLowerCase());
    return name;
  });
}
