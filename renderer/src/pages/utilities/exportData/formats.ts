/** The formats of an export. "PDF" is a report for the print dialog, which can save it. */
export const FORMATS = ['Excel (.xlsx)', 'CSV (.csv)', 'PDF (.pdf)'] as const;
export type Format = (typeof FORMATS)[number];
