/** A column as SQLite declares it. `DEFAULT now` is the current UTC time, which no column added later can have. */
export type ColumnType = `${'INTEGER' | 'REAL' | 'TEXT'}${'' | ` ${string}`}`;

/** An index is called after its table: `idx_sales_date`. */
export interface Parts {
  columns?: Readonly<Record<string, ColumnType>>;
  /** Columns that each have an index by their own name, with a blank between. */
  indexed?: string;
  /** Other indexes: the last part of the name, and the columns that it covers, with a WHERE if only of some rows. */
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

/** Columns of the cloud's schema that are only kept and passed on. To work with one, declare it by itself. */
export function kept(columns: string): Readonly<Record<never, ColumnType>> {
  return Object.fromEntries(columns.split(',').map((column) => column.trim().split(/ (.*)/, 2)));
}

/** Whether the cloud has a row, and under which id. */
export const SYNCED = {
  columns: { sync: 'INTEGER NOT NULL DEFAULT 0', remote_id: 'INTEGER' },
  indexed: 'remote_id sync',
} as const;

/** 1 while only somebody has entered a record who may add such records, but not edit them. */
export const ONLY_ADDED = { columns: { only_added: 'INTEGER' } } as const;

/** The time of change that a row had when it was last sent or pulled. The index finds those that were edited since. */
export const sentAsOf = (changedAt: 'last_updated' | 'updated_at') =>
  ({
    columns: { synced_last_updated: 'TEXT' },
    indexes: { edited: `sync, ${changedAt} IS NOT synced_last_updated` },
  }) as const;

/** The lasting name of the document that was converted into one, or of the cheque that a payment was made with. */
export const MADE_FROM = { columns: { made_from: 'TEXT' }, indexed: 'made_from' } as const;
