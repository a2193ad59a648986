import { read, utils, type CellObject, type WorkBook, type WorkSheet } from '@e965/xlsx';
import { base64ToBytes } from '#basics/base64';
import { withoutDust } from '#shared/rules/amounts';
import { unguardFormula } from './formulas';
import { distinctNames, type CellValue, type ParsedSheet, type ParsedWorkbook } from './sheets';

/** Reads a workbook or a CSV file. Its content tells which it is, not its name. */
export function readWorkbook(base64Data: string, fileName: string): ParsedWorkbook {
  const { SheetNames: sheetNames, Sheets } = open(base64Data, fileName);
  const sheets = sheetNames.map((name) => [name, parsedSheetOf(Sheets[name])] as const);
  return { fileName, sheetNames, sheets: Object.fromEntries(sheets), rows: sheets[0]?.[1].rows ?? [] };
}

/** How an archive begins, and how the container of older and of locked workbooks does. */
const WORKBOOK_SIGNATURES = [
  [0x50, 0x4b, 0x03, 0x04],
  [0xd0, 0xcf, 0x11, 0xe0],
];

function open(base64Data: string, fileName: string): WorkBook {
  try {
    const bytes = base64ToBytes(base64Data);
    const isWorkbook = WORKBOOK_SIGNATURES.some((start) => start.every((byte, place) => bytes[place] === byte));
    return isWorkbook ? openWorkbook(bytes) : openCsv(textOf(bytes));
  } catch (cause) {
    const reason = cause instanceof Error ? cause.message : String(cause);
    throw new Error(`"${fileName}" can't be read (${reason}). Save it as an XLSX or CSV file, then choose it again.`, {
      cause,
    });
  }
}

/** A day stays a day: its number would pass for 46,000 kilos where somebody has typed 1/2. */
const openWorkbook = (bytes: Uint8Array): WorkBook =>
  read(bytes, { dense: true, cellHTML: false, cellText: false, cellNF: true, cellDates: true, UTC: true });

/** The library would read UTF-8 without a byte-order mark as Latin letters, and any bytes at all as a list. */
function textOf(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes.includes(0)) throw new Error('it is no spreadsheet');
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    // Spreadsheet programs on Windows save plain "CSV" files in the code page for Urdu, which has the accents of French, too.
    return new TextDecoder('windows-1256').decode(bytes);
  }
}

/** Fields stay texts: the code 00123 keeps its zeros, and 5/3/2025 doesn't turn into the third of May. */
function openCsv(text: string): WorkBook {
  // Many programs call a web page with a table an ".xls" file.
  if (/^\s*<(!doctype|html|table|\?xml)\b/i.test(text)) return read(text, { type: 'string', raw: true, dense: true });
  // The leading line also keeps the library from taking a first heading such as "ID" or "TABLE" for another format.
  const declared = /^sep=.\r?\n/.test(text) ? text : `sep=${separatorOf(text)}\n${text}`;
  const workbook = read(declared, { type: 'string', raw: true, dense: true, cellText: false });
  for (const sheet of Object.values(workbook.Sheets))
    for (const cell of sheet['!data']?.flat() ?? [])
      if (typeof cell.v === 'string') cell.v = AS_TEXT.exec(cell.v)?.[1] ?? unguardFormula(cell.v);
  return workbook;
}

/** How many programs keep a spreadsheet program from taking a code for a number: ="00123". */
const AS_TEXT = /^="([^"]*)"$/;

const SEPARATORS = [',', ';', '\t', '|'];

/**
 * The first line decides: a semicolon or a tab in somebody's address is no separator. Below a title without any, it is the
 * first one that has as many fields as the next.
 */
function separatorOf(text: string): string {
  const lines = text
    .trimStart()
    .replace(/"[^"]*"/g, '')
    .split('\n', 20);
  const fields = (separator: string, line = ''): number => line.split(separator).length;
  const headings = lines.find((line, place) =>
    SEPARATORS.some(
      (one) => fields(one, line) > 1 && (place === 0 || fields(one, line) === fields(one, lines[place + 1])),
    ),
  );
  return SEPARATORS.reduce((best, next) => (fields(next, headings) > fields(best, headings) ? next : best));
}

/** A cell that is merged over several lines belongs to each that holds more, as the customer of a bill does. */
function fillMerged(sheet: WorkSheet | undefined): void {
  const lines = sheet?.['!data'] ?? [];
  for (const { s: first, e: last } of sheet?.['!merges'] ?? []) {
    const cell = lines[first.r]?.[first.c];
    if (!cell) continue;
    for (const line of lines.slice(first.r + 1, last.r + 1))
      if (line?.some((own) => valueOf(own) !== null)) line[first.c] = cell;
  }
}

/** The rows and columns that hold a value. A sheet may claim a million that only have a format. */
function gridOf(sheet: WorkSheet | undefined): Pick<ParsedSheet, 'grid' | 'lineNumbers'> {
  fillMerged(sheet);
  const lines = new Map<number, CellObject[]>();
  const used = new Set<number>();
  sheet?.['!data']?.forEach((line, place) =>
    line.forEach((cell, column) => {
      if (valueOf(cell) === null) return;
      used.add(column);
      lines.set(place + 1, line);
    }),
  );
  const columns = [...used].sort((a, b) => a - b);
  return {
    grid: [...lines.values()].map((line) => columns.map((column) => valueOf(line[column]))),
    lineNumbers: [...lines.keys()],
  };
}

/** Formats without which a number means something else: the "Cr" of a balance, the "Dzn" of a stock, and the zeros of 0012. */
const SAYS_MORE = /"[^"]*\p{Letter}[^"]*"|^0[0-]+$/u;

function valueOf(cell: CellObject | undefined): CellValue {
  // A failed formula reads as its "#DIV/0!". Its stored value is a code, which would pass for a price.
  if (cell?.t === 'e') return utils.format_cell(cell) || '#VALUE!';
  const value = cell?.v;
  if (typeof value === 'number' && cell) {
    const format = String(cell.z);
    // 35 % is stored as 0.35, which would pass for an amount.
    if (format.includes('%')) return `${withoutDust(value * 100)}%`;
    if (SAYS_MORE.test(format)) {
      const shown = utils.format_cell(cell);
      // It may show fewer decimals than there are.
      return Number.isInteger(value) ? shown : shown.replace(/\d[\d,.]*/, `${Math.abs(value)}`);
    }
  }
  return value instanceof Date ? value.toISOString() : value === '' ? null : (value ?? null);
}

function parsedSheetOf(sheet: WorkSheet | undefined): ParsedSheet {
  const { grid, lineNumbers } = gridOf(sheet);
  // A title above the headings fills one cell of its line.
  const isTable = (line: CellValue[]): boolean => line.filter((value) => value !== null).length > 1;
  const [first = [], ...rest] = grid.slice(Math.max(0, grid.findIndex(isTable)));
  const names = distinctNames(first.map((heading, place) => String(heading ?? `Column ${utils.encode_col(place)}`)));
  const rows = rest
    .filter((line) => line.some((value) => value !== null))
    .map((line) => Object.fromEntries(names.map((name, place) => [name, line[place] ?? null])));
  return { rows, grid, lineNumbers };
}
