// Each of these answers where the file went, or null when the user changed their mind. Failures go to the caller.
import { saveFile } from '../files/saveFile';
import { inWorker } from './inWorker';
import type { ExportRecord, ExportSheet } from './sheets';

/**
 * The promise itself, so the async functions below can name it as their return type.
 */
export type Saved = ReturnType<typeof saveFile>;

const XLSX = [{ name: 'Excel Workbook', extensions: ['xlsx'] }];
const CSV = [{ name: 'CSV', extensions: ['csv'] }];

/**
 * A missing `fileName` is passed on as undefined, which lets the default `export.xlsx` of the next
 * function apply.
 */
export const exportToXlsx = (
  rows: readonly ExportRecord[],
  { fileName, sheetName = 'Sheet1' }: { fileName?: string; sheetName?: string } = {},
): Saved => exportMultiSheetXlsx([{ name: sheetName, rows }], { fileName });

/**
 * The worker finishes the contents before `saveFile` is called, so a failure in writing them
 * rejects before anything is saved.
 */
export async function exportMultiSheetXlsx(sheets: readonly ExportSheet[], { fileName = 'export.xlsx' } = {}): Saved {
  return saveFile({ base64Data: await inWorker('writeXlsx', sheets), defaultPath: fileName, filters: XLSX });
}

export async function exportToCsv(rows: readonly ExportRecord[], { fileName = 'export.csv' } = {}): Saved {
  return saveFile({ base64Data: await inWorker('writeCsv', rows), defaultPath: fileName, filters: CSV });
}

/**
 * Puts several tables into one file, as CSV has no sheets.
 */
export async function exportMultiSectionCsv(sections: readonly ExportSheet[], { fileName = 'export.csv' } = {}): Saved {
  return saveFile({ base64Data: await inWorker('writeCsvSections', sections), defaultPath: fileName, filters: CSV });
}
