import { TABLES } from '../tables';
import type { ColumnType, Parts, Table } from '../tables/table';

export const NOW = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now')";

/** The SQL of everything that the tables list under the name of a migration. */
export function schemaOf(migration: string): string {
  // Sorted, so that a text stays as it is when a table moves to another file.
  const tables = Object.entries<Table>(TABLES).sort(([a], [b]) => (a < b ? -1 : 1));
  return tables
    .flatMap(([table, { since, later, ...first }]) => {
      if (since === migration) return [createTable(table, first.columns), ...createIndexes(table, first)];
      const added = later?.[migration];
      return added ? [...addColumns(table, added.columns), ...createIndexes(table, added)] : [];
    })
    .join('\n');
}

export function createTable(table: string, columns: Readonly<Record<string, ColumnType>>): string {
  const lines = Object.entries(columns).map(([name, type]) => `  ${declare(name, type)}`);
  return `CREATE TABLE IF NOT EXISTS "${table}" (\n${lines.join(',\n')}\n);`;
}

const addColumns = (table: string, columns: Parts['columns'] = {}) =>
  Object.entries(columns).map(([name, type]) => `ALTER TABLE "${table}" ADD COLUMN ${declare(name, type)};`);

const createIndexes = (table: string, { indexes = {}, unique = {} }: Parts) => [
  ...Object.entries(indexes).map(([name, columns]) => `CREATE INDEX IF NOT EXISTS "${name}" ON "${table}" (${columns});`),
  ...Object.entries(unique).map(([name, columns]) => `CREATE UNIQUE INDEX IF NOT EXISTS "${name}" ON "${table}" (${columns});`),
];

const declare = (name: string, type: ColumnType) => `"${name}" ${type.replace('DEFAULT now', `DEFAULT (${NOW})`)}`;
