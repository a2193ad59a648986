/*
 * Turns declarations of tables into SQL text, grouped by the migration that has to run it. Tables
 * are taken in order of name, and each adds its statements to the text of the migration it dates
 * from, then to those of later ones that extend it. Nothing is run here.
 */
import type { ColumnType, Parts, Table } from '../tables/table';
import { UNUSED_TABLES } from '../tables/unused';

/**
 * UTC with milliseconds, such as 2026-01-02T03:04:05.678Z. It stands without brackets, which a
 * column default needs and `declare` adds.
 */
export const NOW = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now')";

/** For each migration, the SQL of everything that the tables list under its name. */
export function schemaByMigration(tables: Readonly<Record<string, Table>>): Map<string, string> {
  const texts = new Map<string, string>();
  const add = (migration: string, sql: string) => texts.set(migration, (texts.get(migration) ?? '') + sql);
  // Sorted, so that a text stays as it is when a table moves to another file.
  for (const [table, { since, later = {}, ...first }] of Object.entries(tables).sort(([a], [b]) => (a < b ? -1 : 1))) {
    assertCanBeCreated(table, first.columns);
    add(since, createTable(table, first.columns) + createIndexes(table, first));
    // Columns go before indexes, which may cover them.
    for (const [migration, added] of Object.entries(later))
      add(migration, addColumns(table, added) + createIndexes(table, added));
  }
  return texts;
}

/** `CREATE TABLE IF NOT EXISTS` leaves a table as it is that every database has already. */
function assertCanBeCreated(table: string, columns: Table['columns']): void {
  if (!UNUSED_TABLES.includes(table) || Object.keys(columns).join() === 'id') return;
  throw new Error(
    `Every database has the table "${table}" already, with only an id. ` +
      'Declare it with that column alone, and all others under `later`, beneath the same migration.',
  );
}

export function createTable(table: string, columns: Readonly<Record<string, ColumnType>>): string {
  // Each line begins with a comma, so `slice(1)` below drops the first one. At least one column is
  // needed for valid SQL.
  const lines = lineEach(columns, (name, type) => `,\n  ${declare(name, type)}`);
  return `CREATE TABLE IF NOT EXISTS "${table}" (${lines.slice(1)}\n);\n`;
}

/**
 * SQLite refuses a default in brackets, as `DEFAULT now` becomes, when the table already has rows.
 */
const addColumns = (table: string, { columns = {} }: Parts) =>
  lineEach(columns, (name, type) => `ALTER TABLE "${table}" ADD COLUMN ${declare(name, type)};\n`);

function createIndexes(table: string, { indexed = '', indexes = {}, unique = {} }: Parts): string {
  const create = (kind: string) => (name: string, covered: string) => {
    // "a, b WHERE c > 0" becomes an index on (a, b) of only the rows where c > 0.
    const [columns, rows] = covered.split(' WHERE ');
    return `CREATE ${kind} IF NOT EXISTS "idx_${table}_${name}" ON "${table}" (${columns})${rows ? ` WHERE ${rows}` : ''};\n`;
  };
  const own = (indexed.match(/\w+/g) ?? []).map((column) => create('INDEX')(column, column));
  return own.join('') + lineEach(indexes, create('INDEX')) + lineEach(unique, create('UNIQUE INDEX'));
}

const declare = (name: string, type: ColumnType) => `"${name}" ${type.replace('DEFAULT now', `DEFAULT (${NOW})`)}`;

function lineEach<T>(entries: Readonly<Record<string, T>>, line: (name: string, value: T) => string): string {
  let lines = '';
  for (const name in entries) lines += line(name, entries[name]!);
  return lines;
}
