import type { ReactNode } from 'react';

/** One column of a grid, report or printed list. */
export interface GridColumn {
  /** Names the column's entry in `cells`, `sortVals`, `colors` and `boldKeys` of each row. */
  key: string;
  label: ReactNode;
  align?: 'left' | 'right' | 'center';
  /** How the column compares: as numbers, as DD/MM/YYYY dates, or as text when absent. */
  sortType?: 'num' | 'date' | 'text';
  /** `false` takes the column out of sorting. */
  sortable?: boolean;
  /** The column's share of spare width (not pixels). Absent counts as 130. */
  width?: number;
}

/** An entry of a row's actions menu. */
export interface RowMenuItem {
  label: string;
  onClick?: () => void;
  color?: string;
}

/** One finished row: what each cell shows, and how. */
export interface GridRow {
  id: string | number;
  cells: Record<string, string | number | null | undefined>;
  /** What a column sorts by when that isn't what it shows: the number behind a formatted amount. */
  sortVals?: Record<string, string | number | null | undefined>;
  colors?: Record<string, string | undefined>;
  boldKeys?: string[];
  strike?: boolean;
  opacity?: number;
  menuItems?: RowMenuItem[];
}

/** Rows, or a way to make them. Printing, export and charts ask when they open, so that a long list costs nothing before. */
export type RowSource = readonly GridRow[] | (() => readonly GridRow[]);

export const rowsOf = (source: RowSource): readonly GridRow[] => (typeof source === 'function' ? source() : source);

/** A column that also knows how to read itself from a record, so that one table describes a list screen. */
export interface ListColumn<T> extends GridColumn {
  value: (record: T) => string | number | null | undefined;
  sortBy?: (record: T) => string | number | null | undefined;
  color?: (record: T) => string | undefined;
  bold?: boolean | ((record: T) => boolean);
}

/** What a list screen says about a whole row besides its columns. */
export interface RowLook<T> {
  id: (record: T) => string | number;
  menu?: (record: T) => RowMenuItem[];
  strike?: (record: T) => boolean;
  opacity?: (record: T) => number;
}

type Cells = GridRow['cells'];

/**
 * The rows of a grid from plain records and a table of columns. Keep the result in `useMemo`: widths are measured when
 * it changes.
 */
export function toGridRows<T>(
  records: readonly T[],
  columns: readonly ListColumn<T>[],
  { id, menu, strike, opacity }: RowLook<T>,
): GridRow[] {
  const sorting = columns.filter(({ sortBy }) => sortBy);
  const coloured = columns.filter(({ color }) => color);
  const alwaysBold = columns.filter(({ bold }) => bold === true).map(({ key }) => key);
  const atTimesBold = columns.filter(({ bold }) => typeof bold === 'function');

  return records.map((record) => {
    const cells: Cells = {};
    for (const { key, value } of columns) cells[key] = value(record);
    const row: GridRow = { id: id(record), cells, boldKeys: alwaysBold, menuItems: menu?.(record) };
    if (sorting.length > 0) {
      const sortVals: Cells = (row.sortVals = {});
      for (const { key, sortBy } of sorting) sortVals[key] = sortBy?.(record);
    }
    if (coloured.length > 0) {
      const colors: Record<string, string | undefined> = (row.colors = {});
      for (const { key, color } of coloured) colors[key] = color?.(record);
    }
    if (atTimesBold.length > 0) {
      row.boldKeys = [
        ...alwaysBold,
        ...atTimesBold.filter(({ bold }) => typeof bold === 'function' && bold(record)).map(({ key }) => key),
      ];
    }
    if (strike) row.strike = strike(record);
    if (opacity) row.opacity = opacity(record);
    return row;
  });
}

/** What `row` sorts by in the column `key`: its sort value, else its cell, else an empty text. */
export function sortValue(row: GridRow, key: string): string | number {
  return row.sortVals?.[key] ?? row.cells?.[key] ?? '';
}

const asNumber = (value: string | number): number => {
  const number = Number(value);
  return Number.isNaN(number) ? 0 : number;
};

const asDay = (value: string | number): number => {
  const [day = 0, month = 0, year = 0] = String(value).split('/').map(asNumber);
  return year * 10_000 + month * 100 + day;
};

const { compare: compareTexts } = new Intl.Collator();

interface Ordering {
  keyOf: (value: string | number) => string | number;
  compare: (a: string | number, b: string | number) => number;
}
const byNumber = (a: string | number, b: string | number): number => (a < b ? -1 : a > b ? 1 : 0);
const ORDERINGS: Record<'num' | 'date' | 'text', Ordering> = {
  num: { keyOf: asNumber, compare: byNumber },
  date: { keyOf: asDay, compare: byNumber },
  text: { keyOf: String, compare: (a, b) => compareTexts(String(a), String(b)) },
};

/** How two rows compare in `column`; nothing for a column that can't be sorted. */
export function makeCompare({
  key,
  sortType = 'text',
  sortable,
}: GridColumn): ((a: GridRow, b: GridRow) => number) | undefined {
  if (sortable === false) return undefined;
  const { keyOf, compare } = ORDERINGS[sortType];
  return (a, b) => compare(keyOf(sortValue(a, key)), keyOf(sortValue(b, key)));
}

export interface GridSort {
  key: string;
  direction: 'ascending' | 'descending';
}

/** The rows in the order of `sort`. Each key is read once, not once for each comparison. */
export function sortRows(
  rows: readonly GridRow[],
  columns: readonly GridColumn[],
  sort: GridSort | undefined,
): readonly GridRow[] {
  const column = columns.find(({ key }) => key === sort?.key);
  if (!sort || !column || column.sortable === false) return rows;
  const { keyOf, compare } = ORDERINGS[column.sortType ?? 'text'];
  const sign = sort.direction === 'ascending' ? 1 : -1;
  return rows
    .map((row) => ({ row, value: keyOf(sortValue(row, column.key)) }))
    .sort((a, b) => sign * compare(a.value, b.value))
    .map(({ row }) => row);
}
