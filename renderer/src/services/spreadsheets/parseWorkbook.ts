import { inWorker } from './inWorker';
import type { ParsedWorkbook } from './sheets';

/** Reads an XLSX or CSV file as `pickFile` gives it. Fails with a sentence when it is neither. */
export const parseWorkbookBase64 = (base64Data: string, fileName: string): Promise<ParsedWorkbook> =>
  inWorker('readWorkbook', base64Data, fileName);
