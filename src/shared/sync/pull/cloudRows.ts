// What the cloud sends is outside input. Its fields only ever become parameters: the names in SQL come from the tables.
import type { SqlValue } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { isPlainObject } from '../../settings/merge';
import { OWN_COLUMNS, columnsOf } from '../books/forms';
import { TAX_COLUMNS } from '../onlyHere';

export type CloudRow = Readonly<Record<string, unknown>>;

/** Values by column. */
export type Values = Record<string, SqlValue>;

/** Follows the keys into nested objects. Undefined when one of them is missing. */
export const readPath = (value: unknown, keys: readonly string[]): unknown =>
  keys.reduce((reached, key) => (isPlainObject(reached) ? reached[key] : undefined), value);

/** The records of a list; none of anything else. */
export const rowsOf = (list: unknown): CloudRow[] => (Array.isArray(list) ? list.filter(isPlainObject) : []);

/** Columns that a pull never writes: the till's own, and its decisions. */
const NEVER_PULLED = new Set<string>([...OWN_COLUMNS, ...TAX_COLUMNS]);

/** The fields of a row that are columns of the table, without the key, and nulls only where the column takes them. */
export function valuesOf(table: TableName, row: CloudRow): Values {
  const values: Values = {};
  for (const [column, type] of pulledColumns(table)) {
    const value = TAKEN_BY[type.split(' ')[0] ?? '']?.(row[column]);
    if (value !== undefined && (value !== null || !type.includes('NOT NULL'))) values[column] = value;
  }
  return values;
}

const textUpTo =
  (longest: number) =>
  (field: unknown): SqlValue | undefined => {
    if (typeof field === 'string') return field.length <= longest ? field : undefined;
    if (typeof field === 'boolean') return Number(field);
    return typeof field === 'number' || field === null ? field : undefined;
  };

/** What a column of each type takes of a field. Undefined for an object, a word as a price, or an endless text. */
const TAKEN_BY: Partial<Record<string, (field: unknown) => SqlValue | undefined>> = {
  TEXT: (field) => {
    const value = textUpTo(50_000)(field);
    return typeof value === 'number' ? String(value) : value;
  },
  // Some keys are words, such as the "gst" of a tax.
  INTEGER: textUpTo(100),
  // Many services send their numbers as texts.
  REAL: (field) => {
    const value = textUpTo(100)(field);
    return value === null || Number.isFinite(Number(value)) ? value : undefined;
  },
};

const columnCache = new Map<TableName, [string, string][]>();

function pulledColumns(table: TableName): [name: string, type: string][] {
  const pulled = columnCache.get(table) ?? columnsOf(table).filter(([name]) => !NEVER_PULLED.has(name));
  columnCache.set(table, pulled);
  return pulled;
}
