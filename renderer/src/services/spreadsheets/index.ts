// Lists into workbooks and CSV files, and back. The library loads with the first workbook, in a worker.
export { exportGrid, gridRowsToRecords, slugify } from './exportGrid';
export { exportMultiSectionCsv, exportMultiSheetXlsx, exportToCsv, exportToXlsx } from './exportFiles';
export { parseWorkbookBase64 } from './parseWorkbook';
export { stringToBase64 } from '#basics/base64';
export type { ParsedWorkbook } from './sheets';
