// Columns of a row as fields of a record.
import { words, type Words } from '#basics/words';
import type { ErpExecutor } from '../../db/executor';
import type { ColumnName, Row, TableName } from '../../db/rows';
import type { BOOK_COLUMNS, BookTable } from '../../erp/read/columns';
import type { NotAlwaysSent } from '../onlyHere';
import { toMysqlDateTime } from '../times';

export type Fields = Readonly<Record<string, unknown>>;

/** The named columns, as they are stored. Each text names several, with a blank between; a wrong one doesn't compile. */
export function pick<R extends Fields, const Names extends string[]>(
  row: R,
  ...names: Names & (Words<Names[number]> extends keyof R ? unknown : never)
): { readonly [Name in Words<Names[number]>]: unknown };
export function pick(row: Fields, ...names: string[]): Fields {
  return Object.fromEntries(words(...names).map((name) => [name, row[name]]));
}

/**
 * What the record of a row has to hold: the columns that the books read, but for its key. A record that names its
 * columns `satisfies` this, so that the compiler asks for a new one. A column that the protocol doesn't have gets a
 * line in `onlyHere.ts`. Besides its key a record can leave out columns that say what the request tells anyway.
 */
export type BookFields<T extends BookTable, Key extends ColumnName<T> | 'id' = 'id'> = Fields &
  Readonly<Record<Exclude<(typeof BOOK_COLUMNS)[T][number], Key | LeftOut<T>>, unknown>>;

type LeftOut<T> = T extends keyof NotAlwaysSent ? NotAlwaysSent[T] : never;

const LOCAL_COLUMNS: readonly string[] = ['id', 'sync', 'remote_id', 'synced_last_updated', 'only_added'];

/** Every column but those that mean something on this till only, and the named ones. */
export function stripLocalCols<R extends Fields>(row: R, ...extra: (keyof R)[]): Fields {
  return Object.fromEntries(
    Object.entries(row).filter(([name]) => !LOCAL_COLUMNS.includes(name) && !extra.includes(name)),
  );
}

/** A time in the cloud's form. A text that is no time goes as it is. */
export const cloudTime = (time: string | null): string | null => toMysqlDateTime(time) ?? time;

/** The amounts of a return, which is stored positive, go below zero. */
export function signed<Amounts extends Fields>(amounts: Amounts, isReturn: boolean): Amounts;
export function signed(amounts: Fields, isReturn: boolean): Fields {
  if (!isReturn) return amounts;
  return Object.fromEntries(
    Object.entries(amounts).map(([name, value]) => [name, typeof value === 'number' ? 0 - Math.abs(value) : value]),
  );
}

/** The lines or payments of a document, oldest first. */
export const partsOf = <T extends TableName>(
  exec: ErpExecutor,
  table: T,
  column: ColumnName<T>,
  documentId: number,
): Promise<Row<T>[]> => exec.query(`SELECT * FROM ${table} WHERE ${column} = ? ORDER BY id`, [documentId]);
