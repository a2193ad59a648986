import { formatNum, formatRs, type DaySpan, type LedgerTxnRow } from '#data/books';
import { DATE_COLUMN, balanceColor, moneyColumn } from '#forms/lists/columns';
import type { ListColumn, RowId } from '#kit';
import { balanceOrNothing } from '#shared/rules/balances';
import { sumBy } from '#shared/rules/exactSum';

export interface ReportFilters {
  span: DaySpan;
  /** Text that the item's name must hold, in a report that `asksForItem`. */
  itemQuery: string;
}

export interface ReportSummaryTile {
  label: string;
  value: string;
}

/** One report. Its rows are records of the books wherever they can be, so that a year of sales is listed uncopied. */
export interface ReportDef<Row> {
  columns: readonly ListColumn<Row>[];
  id: (row: Row) => RowId;
  rows: (filters: ReportFilters) => readonly Row[];
  /** The figures over the rows. */
  tiles: (rows: readonly Row[]) => ReportSummaryTile[];
  /** The stored document that a row stands for, which can be opened and printed. */
  documentOf?: (row: Row) => LedgerTxnRow | undefined;
  /** The item that a row is about. It may be gone, and its name is then looked up. */
  itemOf?: (row: Row) => number;
  /** The party that the report is about, for its title. */
  subject?: () => string;
  asksForItem?: true;
  /** The report shows the present state, whatever the period. */
  isAllTime?: true;
}

/** A report without the type of its rows, so that all fit into one table. `use` is given the definition. */
export type Report = <Result>(use: <Row>(def: ReportDef<Row>) => Result) => Result;

export const report =
  <Row>(def: ReportDef<Row>): Report =>
  (use) =>
    use(def);

export const moneyTile = (label: string, amount: number): ReportSummaryTile => ({
  label,
  value: formatRs(balanceOrNothing(amount)),
});

export const countTile = (label: string, count: number): ReportSummaryTile => ({ label, value: formatNum(count) });

type Sum = <Row>(label: string, rows: readonly Row[], amountOf: (row: Row) => number) => ReportSummaryTile;
export const moneySum: Sum = (label, rows, amountOf) => moneyTile(label, sumBy(rows, amountOf));
export const countSum: Sum = (label, rows, countOf) => countTile(label, sumBy(rows, countOf));

/** The day of a record, which old data may lack. */
export const dayColumn = <T>(dateOf: (row: T) => string | undefined): ListColumn<T> => ({
  ...DATE_COLUMN,
  value: (row) => dateOf(row) || '—',
});

/** A name, which takes what the other columns leave. */
export const wideColumn = <T>(key: string, label: string, value: (row: T) => string): ListColumn<T> => ({
  key,
  label,
  value,
});

export const amountColumn = <T>(width: number, amountOf: (row: T) => number): ListColumn<T> => ({
  ...moneyColumn('amount', 'Amount', width, amountOf),
  bold: true,
});

export const balanceColumn = <T>(balanceOf: (row: T) => number): ListColumn<T> => ({
  ...moneyColumn('balance', 'Balance', 120, balanceOf),
  color: (row) => balanceColor(balanceOf(row)),
});
