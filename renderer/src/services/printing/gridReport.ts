import { getSettings } from '#data/settings/settingsStore';
import type { GridContent } from '#kit/lists/TxnListToolbar';
import { notifyFailure } from '#kit/dialogs/runAction';
import { rowsOf, type GridColumn, type RowSource } from '#kit/grid/gridModel';
import { labelText } from '#kit/grid/labelText';
import { pageSizeToPrintOption, paperOf, type Orientation } from '#shared/printing/pageSizes';
import {
  gridReportFirstPage,
  gridReportPage,
  multiSectionReportPage,
  orientationFor,
  type ReportGrid,
  type Stationery,
} from '#shared/printing/reportPage';
import { timeStr, todayStr } from '#shared/rules/dates';
import { printHtml } from './printingService';
import { urduFontDataUrl } from './urduFont';

interface GridPrintOptions {
  orientation: Orientation;
  /** A key of `PAGE_SIZES`. */
  pageSize: string;
  /** Without one it is saved as PDF. */
  deviceName: string | null;
}

/** Prints a list as a report. Never fails: a toast tells what went wrong. */
export async function printGridReport(
  title: string,
  columns: readonly GridColumn[],
  rows: RowSource,
  { orientation, pageSize, deviceName }: GridPrintOptions,
  figures?: ReportGrid['figures'],
): Promise<void> {
  try {
    await printHtml(await buildGridReportHtml({ title, columns, rows, figures }, orientation, pageSize), {
      pageSize: pageSizeToPrintOption(pageSize, orientation),
      landscape: orientation === 'landscape',
      deviceName,
    });
  } catch (error) {
    notifyFailure(error, 'Print failed');
  }
}

/** One list under the shop's letterhead, as a page for `printHtml`. */
const buildGridReportHtml = async (list: GridContent, orientation: Orientation, pageSize: string): Promise<string> =>
  gridReportPage(gridOf(list), await stationery(orientation, pageSize));

/** The same for several lists. */
export const buildMultiSectionReportHtml = async (
  title: string,
  sections: readonly GridContent[],
  orientation: Orientation = 'portrait',
  pageSize = 'A4',
): Promise<string> => multiSectionReportPage(title, sections.map(gridOf), await stationery(orientation, pageSize));

/** As much of `buildGridReportHtml` as a preview shows. */
export const buildFirstPageHtml = async (
  list: GridContent,
  orientation: Orientation,
  pageSize: string,
): Promise<string> => gridReportFirstPage(gridOf(list), await stationery(orientation, pageSize));

/** Upright, unless its columns need the page turned. */
export const orientationOf = (list: GridContent, pageSize: string): Orientation =>
  orientationFor(gridOf(list), pageSize);

const gridOf = ({ title, columns, rows, figures }: GridContent): ReportGrid => ({
  title,
  figures,
  columns: columns.map((column) => ({ key: column.key, label: labelText(column), align: column.align })),
  rows: rowsOf(rows),
});

const stationery = async (orientation: Orientation, pageSize: string): Promise<Stationery> => ({
  paper: paperOf(pageSize, orientation),
  company: getSettings().vals.companyName || 'My Business',
  generatedOn: `${todayStr()} ${timeStr()}`,
  fontDataUrl: await urduFontDataUrl(),
});
