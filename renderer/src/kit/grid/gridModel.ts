import type { ReactNode } from 'react';

/** One column of a grid, report or printed list. */
export interface GridColumn {
  /** Names the column's entry in `cells`, `sortVals`, `colors` and `boldKeys` of each row. */
  key: string;
  label: ReactNode;
  align?: 'left' | 'right' | 'center';
  /**
   * How the column compares: as numbers, as DD/MM/YYYY dates, or as text when absent. Say 'text' of phones, references,
   * account numbers and rates, or a chart adds them up.
   */
  sortType?: 'num' | 'date' | 'text';
  /** `false` takes the column out of sorting. */
  sortable?: boolean;
  /** The column's share of spare width (not pixels). Absent counts as 130. */
  width?: number;
  /** Shows its cells pale, as they don't count here. */
  muted?: boolean;
}

/** An entry of a row's actions menu. */
export interface RowMenuItem {
  label: string;
  onClick?: () => void;
  color?: string;
}

export type RowId = string | number;

/** One finished row: what each cell shows, and how. */
export interface GridRow {
  id: RowId;
  cells: Record<string, string | number | null | undefined>;
  /** The value that a column sorts by, where it isn't the shown one: the number behind a formatted amount. */
  sortVals?: Record<string, string | number | null | undefined>;
  colors?: Record<string, string | undefined>;
  /** What is wrong with a cell's record, if anything. A sign before the value has it as its tip. */
  warnings?: Record<string, string | undefined>;
  boldKeys?: string[];
  strike?: boolean;
  opacity?: number;
  menuItems?: RowMenuItem[];
}

/** Rows, or a way to make them. Printing, export and charts ask when they open, so that a long list costs nothing before. */
export type RowSource = readonly GridRow[] | (() => readonly GridRow[]);

export const rowsOf = (source: RowSource): readonly GridRow[] => (typeof source === 'function' ? source() : source);

/**
 * A list whose items are made when they are first read, so that only those in view have to exist. An array is one too.
 */
export interface Windowed<Item> {
  readonly length: number;
  at(index: number): Item | undefined;
}

/** Rows as a grid reads them. */
export interface RowList extends Windowed<GridRow> {
  /** The text that they were searched for, where that is known. */
  readonly search?: string;
  /** The ids of all of them, whatever they are sorted by. */
  ids(): readonly RowId[];
  /** The rows that the columns are fitted to. The same array while they are the same. */
  sample(): readonly GridRow[];
  /** Whether those are only some of the rows. */
  readonly isSampled: boolean;
  sortedBy(sort: GridSort): RowList;
}

/** Finished rows, as a report has them, or those of `useListRows`. */
export type GridRows = readonly GridRow[] | RowList;

export const idsOf = (rows: GridRows): readonly RowId[] => ('ids' in rows ? rows.ids() : rows.map(({ id }) => id));

export function rowListOf(rows: GridRows, columns: readonly GridColumn[]): RowList {
  if ('ids' in rows) return rows;
  return {
    length: rows.length,
    at: (index) => rows[index],
    ids: () => idsOf(rows),
    sample: () => rows,
    isSampled: false,
    sortedBy: (sort) => rowListOf(sortRows(rows, columns, sort), columns),
  };
}

/** The value by which `row` sorts in the column `key`: its sort value, else its cell, else an empty text. */
function sortValue(row: GridRow, key: string): string | number {
  return row.sortVals?.[key] ?? row.cells[key] ?? '';
}

export type SortKey = string | number;

const asNumber = (value: SortKey): number => {
  const number = Number(value);
  return Number.isNaN(number) ? 0 : number;
};

/** A shop has far fewer days than documents, so each is read once. */
const days = new Map<SortKey, number>();
const MOST_DAYS = 20_000;
function asDay(value: SortKey): number {
  const known = days.get(value);
  if (known !== undefined) return known;
  const [day = 0, month = 0, year = 0] = String(value).split('/').map(asNumber);
  const key = year * 10_000 + month * 100 + day;
  if (days.size >= MOST_DAYS) days.clear();
  days.set(value, key);
  return key;
}

const { compare: compareTexts } = new Intl.Collator();

/** The key that things are sorted by, and how two such keys compare. */
export interface Ordering<Item> {
  keyOf: (item: Item) => SortKey;
  compare: (a: SortKey, b: SortKey) => number;
}
const byNumber = (a: SortKey, b: SortKey): number => (a < b ? -1 : a > b ? 1 : 0);
const ORDERINGS: Record<'num' | 'date' | 'text', Ordering<SortKey>> = {
  num: { keyOf: asNumber, compare: byNumber },
  date: { keyOf: asDay, compare: byNumber },
  text: { keyOf: String, compare: (a, b) => compareTexts(String(a), String(b)) },
};

/** The order of things by a column, where `valueOf` gives their value in it. None if it can't be sorted. */
export function orderingOf<Item>(
  { sortType = 'text', sortable }: GridColumn,
  direction: GridSort['direction'],
  valueOf: (item: Item) => SortKey,
): Ordering<Item> | undefined {
  if (sortable === false) return undefined;
  const { keyOf, compare } = ORDERINGS[sortType];
  return {
    keyOf: (item) => keyOf(valueOf(item)),
    compare: direction === 'ascending' ? compare : (a, b) => compare(b, a),
  };
}

export interface GridSort {
  key: string;
  direction: 'ascending' | 'descending';
}

/** The order after a press on the heading of the column `key`: ascending, and reversed by the next press. */
export const toggleSort = (sort: GridSort | undefined, key: string): GridSort => ({
  key,
  direction: sort?.key === key && sort.direction === 'ascending' ? 'descending' : 'ascending',
});

/** The rows in the order of `sort`. Each key is read once, not once for each comparison. */
export function sortRows(
  rows: readonly GridRow[],
  columns: readonly GridColumn[],
  sort: GridSort | undefined,
): readonly GridRow[] {
  const column = columns.find(({ key }) => key === sort?.key);
  const ordering = sort && column && orderingOf<GridRow>(column, sort.direction, (row) => sortValue(row, column.key));
  if (!ordering) return rows;
  return rows
    .map((row) => ({ row, key: ordering.keyOf(row) }))
    .sort((a, b) => ordering.compare(a.key, b.key))
    .map(({ row }) => row);
}
