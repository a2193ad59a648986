import { notifyFailure } from '#kit/dialogs/runAction';
import { rowsOf, type GridColumn, type GridRow, type RowSource } from '#kit/grid/gridModel';
import { labelText } from '#kit/grid/labelText';
import { notify } from '#kit/toasts/notify';
import { counted } from '#shared/rules/counted';
import { exportToCsv, exportToXlsx, type Saved } from './exportFiles';
import type { ExportRecord } from './sheets';

interface GridExport {
  title: string;
  columns: readonly GridColumn[];
  rows?: RowSource;
  format?: 'xlsx' | 'csv';
}

/** Saves a list as it is shown, in a file named after its title. Never fails: a toast tells how it went. */
export async function exportGrid({ title, columns, rows = [], format = 'xlsx' }: GridExport): Saved {
  try {
    const records = gridRowsToRecords(columns, rowsOf(rows));
    if (records.length === 0) {
      notify({ title: 'Nothing to export', body: 'There are no rows in this list.', intent: 'warning' });
      return null;
    }
    const fileName = `${slugify(title)}.${format}`;
    const saved = await (format === 'csv'
      ? exportToCsv(records, { fileName })
      : exportToXlsx(records, { fileName, sheetName: title || 'Sheet1' }));
    const body = `${title || 'Report'} saved as ${format.toUpperCase()}`;
    if (saved) notify({ title: `Exported ${counted(records.length, 'row')}`, body, intent: 'success' });
    return saved;
  } catch (error) {
    notifyFailure(error, 'Export failed');
    return null;
  }
}

/** A record for each row, whose fields are named by the columns' labels. */
export function gridRowsToRecords(columns: readonly GridColumn[], rows: readonly GridRow[]): ExportRecord[] {
  const fields = columns.map((column) => ({ key: column.key, name: labelText(column) }));
  return rows.map(({ cells }) => {
    const record: ExportRecord = {};
    for (const { key, name } of fields) record[name] = cells[key] ?? '';
    return record;
  });
}

/** A title as the name of a file: "Bank Accounts" gives "bank-accounts". */
export const slugify = (title?: string | null): string =>
  (title ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'export';
