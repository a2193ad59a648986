import type { ErpExecutor, SqlParams, SqlValue } from '../../db/executor';
import type { TableName } from '../../db/rows';

/** The keys of some records: a list, or all from one key to another, both included. */
export type Keys = readonly number[] | KeyRange;
export interface KeyRange {
  from: number;
  to: number;
}

export const PURCHASE_PRICES = 'purchase prices';
export const EXPENSE_NOTES = 'notes of expenses';
/** Whether whoever asks may read a table, what items cost the shop, or what it spent money on. */
export type MayRead = (part: TableName | typeof PURCHASE_PRICES | typeof EXPENSE_NOTES) => boolean;
export const READS_ALL: MayRead = () => true;

/** A SELECT of rows of one shape. `among` gives the condition that a column holds one of the keys asked for. */
export interface Select<Row> {
  (among: (column: string) => string, mayRead: MayRead): string;
  /** Never set. It only carries the type of the rows. */
  row?: Row;
}

/** What is selected of some records, and what is made of the rows, which the host can also hand on as they are. */
export interface Reading<Records> {
  selects: readonly Select<unknown>[];
  build(rows: readonly object[][]): Records;
}

export const reading = <Rows extends object[], Records>(
  selects: { [Place in keyof Rows]: Select<Rows[Place]> },
  build: (...rows: { [Place in keyof Rows]: Rows[Place][] }) => Records,
): Reading<Records> => ({
  selects,
  // SQLite's rows have no types. Each `Select` names that of its own.
  build: (rows) => build(...(rows as Parameters<typeof build>)),
});

/** The records of these keys, or all. */
export async function read<Records>(
  exec: ErpExecutor,
  how: Reading<Records>,
  keys?: Keys,
  mayRead?: MayRead,
): Promise<Records> {
  const rows: object[][] = [];
  for (const { sql, params } of statementsOf(how, keys, mayRead)) rows.push(await exec.query(sql, params));
  return how.build(rows);
}

export const statementsOf = (
  { selects }: Reading<unknown>,
  keys?: Keys,
  mayRead = READS_ALL,
): { sql: string; params: SqlParams }[] =>
  selects.map((select) => {
    const params: SqlValue[] = [];
    const sql = select((column) => {
      const { condition, values } = among(column, keys);
      params.push(...values);
      return condition;
    }, mayRead);
    return { sql, params };
  });

/** The condition that a column holds one of the keys, with the values for its placeholders. */
export function among(column: string, keys?: Keys): { condition: string; values: SqlValue[] } {
  if (!keys) return { condition: 'TRUE', values: [] };
  return 'from' in keys
    ? { condition: `${column} BETWEEN ? AND ?`, values: [keys.from, keys.to] }
    : { condition: `${column} IN (SELECT value FROM json_each(?))`, values: [JSON.stringify(keys)] };
}

/** The rows of a SELECT as they travel: plain lists, which are read and sent in half the time that objects take. */
export interface PackedRows {
  columns: string[];
  rows: SqlValue[][];
}

export function unpack({ columns, rows }: PackedRows): object[] {
  // Copies of one blank row share its layout, which keeps them quick to fill and to read.
  const blank: Record<string, SqlValue> = Object.fromEntries(columns.map((column) => [column, null]));
  return rows.map((values) => {
    const row = { ...blank };
    columns.forEach((column, place) => {
      const value = values[place] ?? null;
      if (value !== null) row[column] = value;
    });
    return row;
  });
}
