import type { SqlParams, SqlStatement, SqlValue } from '../../db/executor';
import type { ColumnName, Row, TableName } from '../../db/rows';

/** A value that the database works out while it writes the row. It is a class, so that no data can pass for one. */
export class Computed {
  constructor(
    readonly sql: string,
    readonly params: SqlParams = [],
  ) {}
}

/** Values by column. An unset one is stored as NULL. */
export type RowValues<T extends TableName> = { readonly [C in ColumnName<T>]?: Row<T>[C] | Computed };

/** For each field of a record, the columns that store it. */
export type ColumnsByField<Form, T extends TableName> = {
  readonly [Field in keyof Form]-?: (value: Form[Field]) => RowValues<T>;
};

/** The columns of a new record. What its form leaves out is stored empty. */
export function newColumns<Form, T extends TableName>(fields: ColumnsByField<Form, T>, form: Form): RowValues<T> {
  const columns: RowValues<T> = {};
  for (const field in fields) Object.assign(columns, fields[field](form[field]));
  return columns;
}

/** The columns that an edit changes. What it leaves out stays as it is stored. */
export function changedColumns<Form, T extends TableName>(
  fields: ColumnsByField<Form, T>,
  changes: Partial<Form>,
): RowValues<T> {
  const columns: RowValues<T> = {};
  for (const field in fields) {
    const value = changes[field];
    if (value !== undefined) Object.assign(columns, fields[field](value));
  }
  return columns;
}

/** The id that the latest insert of this transaction gave. Updates in between don't change it. */
export const LAST_ROW_ID = new Computed('last_insert_rowid()');

export function insertRow<T extends TableName>(table: T, values: RowValues<T>): SqlStatement {
  const { columns, places, params } = assignments(values);
  return { sql: `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${places.join(', ')})`, params };
}

/** Sets the given columns of one row. SQLite knows each table's key as `rowid`, whatever it is called. */
export function updateRow<T extends TableName>(table: T, id: number, values: RowValues<T>): SqlStatement {
  const { columns, places, params } = assignments(values);
  return {
    sql: `UPDATE ${table} SET ${columns.map((column, i) => `${column} = ${places[i]}`).join(', ')} WHERE rowid = ?`,
    params: [...params, id],
  };
}

function assignments(values: object) {
  const entries: [string, SqlValue | undefined | Computed][] = Object.entries(values);
  return {
    columns: entries.map(([column]) => column),
    places: entries.map(([, value]) => (value instanceof Computed ? `(${value.sql})` : '?')),
    params: entries.flatMap(([, value]) => (value instanceof Computed ? value.params : [value])),
  };
}
