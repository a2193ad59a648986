import { useFromBooks, type Followed } from '#data/books';
import { useListRows, type GridRow, type GridRows, type ListColumn } from '#kit';
import type { ParsedWorkbook } from '#services/spreadsheets';
import type { ErpDomain } from '#shared/erp/snapshot';
import type { ErpWriteOp } from '#shared/erp/writeOp';

/** A kind of record that can be imported from a spreadsheet and exported to one. */
export interface ImportExportDomain extends ExportedList {
  key: string;
  label: string;
  dbColumns: readonly ImportColumn[];
  /** Reads what only the headings of a file, or two of its columns together, say about a cell. */
  prepared?: (table: FileTable) => FileTable;
  /** Adds to the rows what the headings that feed them, by the keys of the columns, and the other rows say about them. */
  withContext?: (rows: readonly RowValues[], mapping: Mapping) => readonly RowValues[];
  /** Finds out what importing a row would do to the present books, and writes nothing. */
  resolveRow: (values: RowValues) => ResolvedRow;
  /** The rows of a file that don't fit its other rows, each with the reason why it can't be imported. */
  misfitsAmong?: (rows: readonly RowValues[]) => ReadonlyMap<RowValues, string>;
  /** A warning to show before these rows are imported; undefined when there is none. */
  warningFor?: (rows: readonly RowValues[], mapping: Mapping) => string | undefined;
  /** What the button beside that warning does: the file as it is then, and which of its columns feed which fields. */
  remedy?: {
    label: string;
    apply: (table: FileTable, mapping: Mapping) => Promise<{ table: FileTable; chosen: Mapping }>;
  };
  /** How an import treats a row whose record is already there. */
  matching: 'updates' | 'always creates';
}

export interface ImportColumn {
  key: string;
  label: string;
  required?: true;
  /** Other headings that mean this field, the clearest first. */
  alsoCalled?: readonly string[];
  /** What a number that is stored with the record counts. */
  figure?: 'money' | 'count';
  /** Another field that says the same in other words, so that a list needs only one of the two. */
  orElse?: string;
  /**
   * Whether cells are those of this column, which then is found by them, whatever it is called. A column with exactly the
   * right name goes first.
   */
  isKnownBy?: (cells: readonly string[]) => boolean;
  /** Whether each cell says one of two things, such as Dr or Cr. */
  isOneOfTwo?: true;
  /** How the preview shows a cell, where it doesn't show the cell's own text. */
  shown?: (text: string, row: RowValues) => string;
}

/** The first sheet of a file: its headings and rows. */
export interface FileTable {
  headers: readonly string[];
  rows: readonly ParsedWorkbook['rows'][number][];
}

/** The header that feeds each import column, by its key. */
export type Mapping = Readonly<Record<string, string>>;

/** The texts of a row by the keys of the import columns; empty where there is none. */
export type RowValues = Readonly<Record<string, string>>;

/** The one write that imports a row, or why it can't be imported. */
export type ResolvedRow = { action: 'create' | 'update'; op: ErpWriteOp } | { error: string };

/** The part of a domain that exports its records. */
interface ExportedList {
  exportColumns: readonly ListColumn<never>[];
  exportRows: () => GridRow[];
  /** The same rows for a page. They follow the books, and only those in view are made. */
  useExportRows: () => { rows: GridRows; all: () => readonly GridRow[] };
}

interface Exported<T> {
  columns: readonly ListColumn<T>[];
  id: (record: T) => number;
  records: () => readonly T[];
  /** The domain of the records. */
  domain: ErpDomain;
  /** Other lists of the books that the columns read. */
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
