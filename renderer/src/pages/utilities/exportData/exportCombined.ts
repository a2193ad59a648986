/*
 * Turns the chosen domains into one printed report or one spreadsheet file. The format picks the
 * way: print builds a section per domain, save builds a sheet per domain.
 */
import { notify, notifyFailure } from '#kit';
import { buildMultiSectionReportHtml, orientationOf, printingService } from '#services/printing';
import { exportMultiSectionCsv, exportMultiSheetXlsx, gridRowsToRecords } from '#services/spreadsheets';
import type { ImportExportDomain } from '../exchange/domain';
import type { Format } from './formats';

/** Writes all columns and rows of the domains to one file. Never fails: a toast tells how it went. */
export async function exportCombined(domains: readonly ImportExportDomain[], format: Format): Promise<void> {
  try {
    // Awaited here, so that a rejection reaches the catch below. Only a truthy result of save
    // brings the success toast; a finished print shows none.
    if (format === 'PDF (.pdf)') await print(domains);
    else if (await save(domains, format)) notify({ title: 'Combined export saved', intent: 'success' });
  } catch (error) {
    notifyFailure(error, format === 'PDF (.pdf)' ? 'Print failed' : 'Export failed');
  }
}

async function print(domains: readonly ImportExportDomain[]): Promise<void> {
  const sections = domains.map(({ label, exportColumns, exportRows }) => ({
    title: label,
    columns: exportColumns,
    rows: exportRows,
  }));
  // All sections share one orientation: a single landscape section among five turns the whole
  // report. The HTML and the printer must be given the same one.
  const landscape = sections.some((section) => orientationOf(section, 'A4') === 'landscape');
  const html = await buildMultiSectionReportHtml('Combined Export', sections, landscape ? 'landscape' : 'portrait');
  await printingService.printHtml(html, { pageSize: 'A4', landscape, deviceName: null });
}

function save(domains: readonly ImportExportDomain[], format: Format) {
  // The rows are read only now, within the caller's try, so an error while reading them also ends
  // in a toast.
  const sheets = domains.map(({ label, exportColumns, exportRows }) => ({
    name: label,
    rows: gridRowsToRecords(exportColumns, exportRows()),
  }));
  return format === 'CSV (.csv)'
    ? exportMultiSectionCsv(sheets, { fileName: 'combined-export.csv' })
    : exportMultiSheetXlsx(sheets, { fileName: 'combined-export.xlsx' });
}
