/** A value as SQLite keeps it in this database. Flags are 1 or 0. */
export type SqlValue = number | string | null;

/** Values for the `?` placeholders of a statement, in order. An unset one is stored as NULL. */
export type SqlParams = readonly (SqlValue | undefined)[];

/** One statement of a write. */
export interface SqlStatement {
  sql: string;
  params?: SqlParams;
}

/** The only way in which the data layer reaches a database, whichever build it runs in. */
export interface ErpExecutor {
  /** Answers all rows of a reading statement, which the caller names: `query<Pick<Row<'sales'>, 'id' | 'date'>>`. */
  query<R extends object>(sql: string, params?: SqlParams): Promise<R[]>;
  /** Runs the statements in order in one transaction: all take effect, or none does and the failure is passed on. */
  writeTx(statements: readonly SqlStatement[]): Promise<void>;
}

/** Whether a table has any such row: `isAny(exec, 'products WHERE code = ?', [code])`. */
export const isAny = async (exec: ErpExecutor, rows: string, params?: SqlParams): Promise<boolean> =>
  (await exec.query(`SELECT 1 FROM ${rows} LIMIT 1`, params)).length > 0;
