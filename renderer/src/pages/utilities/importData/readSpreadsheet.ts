import { lastSegment } from '#basics/lastSegment';
import { assertListSize } from '#bridge/channels';
import { pickFile, pickFileWeb, type PickedFile } from '#services/files';
import { base64In, dataUrlOf } from '#services/files/dataUrl';
import { parseWorkbookBase64, type ParsedWorkbook } from '#services/spreadsheets';

const ACCEPT = '.xlsx,.xls,.csv';

/** Reads a file that was dropped on the page. */
export async function parseSpreadsheetFile(file: File): Promise<ParsedWorkbook> {
  assertListSize(file.size);
  return parseWorkbookBase64(base64In(await dataUrlOf(file)), file.name);
}

/** Lets the user choose a file, and reads it; null when they don't. */
export const importSpreadsheet = async (): Promise<ParsedWorkbook | null> =>
  read(await pickFile({ filters: [{ name: 'Spreadsheets', extensions: ['xlsx', 'xls', 'csv'] }], accept: ACCEPT }));

/** The same with the browser's own chooser. */
export const importSpreadsheetWeb = async (): Promise<ParsedWorkbook | null> => read(await pickFileWeb(ACCEPT));

async function read(picked: PickedFile | null): Promise<ParsedWorkbook | null> {
  if (!picked) return null;
  assertListSize((picked.base64Data.length * 3) / 4);
  return parseWorkbookBase64(picked.base64Data, lastSegment(picked.path ?? ''));
}
