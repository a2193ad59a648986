/**
 * A column as SQLite declares it. `DEFAULT now` stands for the current UTC time as ISO-8601 text with milliseconds.
 * SQLite refuses such a default on a column added to an existing table.
 */
export type ColumnType = `${'INTEGER' | 'REAL' | 'TEXT'}${'' | ` ${string}`}`;

export interface Parts {
  columns?: Readonly<Record<string, ColumnType>>;
  /** Index name to the columns it covers. */
  indexes?: Readonly<Record<string, string>>;
  unique?: Readonly<Record<string, string>>;
}

/**
 * One table. What stands under `since` and `later` is the text of migrations that shops have already run, so it never
 * changes: a new column or index goes under `later`, beneath the name of a new migration. A column that
 * is declared there once more changes its type; the migration moves its values.
 */
export interface Table extends Parts {
  since: string;
  columns: Readonly<Record<string, ColumnType>>;
  later?: Readonly<Record<string, Parts>>;
}

/** Checks the tables and keeps their exact column types, from which `Row` is derived. */
export function tables<const T extends Readonly<Record<string, Table>>>(definitions: T): T {
  return definitions;
}
