import { utils, write } from '@e965/xlsx';
import { bytesToBase64, stringToBase64 } from '#basics/base64';
import { guardFormula } from './formulas';
import { distinctNames, linesOf, type ExportRecord, type ExportSheet } from './sheets';

/** A workbook as base64. Texts are stored as texts, so none of them is ever run. */
export function writeXlsx(sheets: readonly ExportSheet[]): string {
  const workbook = utils.book_new();
  const names = distinctNames(sheets.map(sheetNameOf), LONGEST_SHEET_NAME);
  sheets.forEach(({ rows }, place) =>
    utils.book_append_sheet(workbook, utils.aoa_to_sheet(linesOf(rows), { dense: true }), names[place]),
  );
  return bytesToBase64(new Uint8Array(write(workbook, { type: 'array', bookType: 'xlsx', compression: true })));
}

/** A CSV file as base64. */
export const writeCsv = (records: readonly ExportRecord[]): string => stringToBase64(csvOf(records));

/** One CSV file as base64, with each section under its name and an empty line between two of them. */
export const writeCsvSections = (sections: readonly ExportSheet[]): string =>
  stringToBase64(sections.map(({ name, rows }) => `${fieldOf(name)}\n${csvOf(rows)}`).join('\n\n'));

const LONGEST_SHEET_NAME = 31;

/** The format forbids some characters, an apostrophe at either end, and the name "History". */
function sheetNameOf({ name }: ExportSheet): string {
  const allowed = name
    .slice(0, LONGEST_SHEET_NAME)
    .replace(/[:\\/?*[\]\p{Control}\p{Surrogate}]|^'|'$/gu, ' ')
    .replace(/^history$/i, '$& ');
  return allowed.trim() ? allowed : 'Sheet';
}

const csvOf = (records: readonly ExportRecord[]): string =>
  linesOf(records)
    .map((line) => line.map(fieldOf).join(','))
    .join('\n');

function fieldOf(value: string | number | undefined): string {
  // Fifteen digits hold any barcode, and leave out the noise of sums such as 0.1 + 0.2.
  if (typeof value === 'number') return String(Number.isInteger(value) ? value : Number(value.toPrecision(15)));
  const text = guardFormula(value ?? '');
  return /[",;\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
