import { lastSegment } from '#basics/lastSegment';
import { assertListSize } from '#bridge/channels';
import { pickFile } from '#services/files';
import { base64In, dataUrlOf } from '#services/files/dataUrl';
import { parseWorkbookBase64, type ParsedWorkbook } from '#services/spreadsheets';

/** Reads a file that was dropped on the page. */
export async function parseSpreadsheetFile(file: File): Promise<ParsedWorkbook> {
  assertListSize(file.size);
  return parseWorkbookBase64(base64In(await dataUrlOf(file)), file.name);
}

/** Lets the user choose a file, and reads it; null when they don't. */
export async function importSpreadsheet(): Promise<ParsedWorkbook | null> {
  const extensions = ['xlsx', 'xls', 'csv'];
  const picked = await pickFile({ filters: [{ name: 'Spreadsheets', extensions }], accept: '.xlsx,.xls,.csv' });
  if (!picked) return null;
  assertListSize((picked.base64Data.length * 3) / 4);
  return parseWorkbookBase64(picked.base64Data, lastSegment(picked.path ?? ''));
}
