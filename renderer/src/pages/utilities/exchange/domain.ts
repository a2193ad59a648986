import { useFromBooks, type Followed } from '#data/books';
import { useListRows, type GridRow, type GridRows, type ListColumn } from '#kit';
import type { ErpDomain } from '#shared/erp/snapshot';
import type { ErpWriteOp } from '#shared/erp/writeOp';

/** A kind of record that comes in from a spreadsheet and goes out as one. */
export interface ImportExportDomain extends ExportedList {
  key: string;
  label: string;
  dbColumns: readonly ImportColumn[];
  /** What importing a row would do, as the books are now. It writes nothing. */
  resolveRow: (values: RowValues) => ResolvedRow;
  /** What the user has to know before importing these rows; nothing when all is well. */
  warningFor?: (rows: readonly RowValues[]) => string | undefined;
  /** What an import does with records of the same name. */
  matching: 'updates' | 'always creates';
}

export interface ImportColumn {
  key: string;
  label: string;
  required?: true;
  /** A number that is stored with the record. */
  isFigure?: true;
  /** How a cell reads before it is imported, where that isn't its text. */
  shown?: (text: string) => string;
}

/** The texts of a row by the keys of the import columns; empty where there is none. */
export type RowValues = Readonly<Record<string, string>>;

/** The one write that imports a row, or why it can't be imported. */
export type ResolvedRow = { action: 'create' | 'update'; op: ErpWriteOp } | { error: string };

/** Of a domain, what leaves the shop. */
interface ExportedList {
  exportColumns: readonly ListColumn<never>[];
  exportRows: () => GridRow[];
  /** The same for a view, which follows the books and makes only the rows that it shows. */
  useExportRows: () => { rows: GridRows; all: () => readonly GridRow[] };
}

interface Exported<T> {
  columns: readonly ListColumn<T>[];
  id: (record: T) => number;
  records: () => readonly T[];
  /** The domain of the records. */
  domain: ErpDomain;
  /** What the columns read beside the record. */
  beside?: readonly Followed[];
}

export function exported<T>({ columns, id, records, domain, beside = [] }: Exported<T>): ExportedList {
  return {
    exportColumns: columns,
    exportRows: () =>
      records().map((record) => ({
        id: id(record),
        cells: Object.fromEntries(columns.map(({ key, value }) => [key, value(record)])),
      })),
    useExportRows: () => {
      const table = useFromBooks(() => ({ columns, id }), [], 'roundOff', ...beside);
      const rows = useListRows(
        useFromBooks(() => [...records()], [], domain),
        table,
      );
      return { rows, all: rows.all };
    },
  };
}

/**
 * The record that a row is about, of those that have its name. It is the first one, but where several share the name,
 * as two customers may, it is the one that the row agrees with in most cells.
 */
export function matchOf<T>(named: readonly T[], columns: readonly ListColumn<T>[], values: RowValues): T | undefined {
  if (named.length < 2) return named[0];
  const agreement = (record: T): number =>
    columns.filter(({ key, value }) => String(value(record) ?? '') === values[key]).length;
  return named.reduce((best, next) => (agreement(next) > agreement(best) ? next : best));
}
