import { openTestDatabase } from '#main/db/testDatabase';
import type { SqlValue } from '../../db/executor';
import type { TableName } from '../../db/rows';

/** A new shop, and a way to store rows in it as an earlier version or the cloud may have left them. */
export function openTestRows() {
  const { db, exec } = openTestDatabase();
  db.pragma('foreign_keys = OFF');
  const columns = (table: TableName) =>
    db.pragma(`table_info(${table})`) as {
      name: string;
      type: string;
      notnull: number;
      dflt_value: string | null;
      pk: number;
    }[];
  const store = (table: TableName, ...rows: Record<string, SqlValue>[]) => {
    // Required columns that the test doesn't name.
    const required = columns(table).filter((column) => column.notnull && column.dflt_value === null && !column.pk);
    for (const row of rows) {
      const filled = {
        ...Object.fromEntries(
          required.map(({ name, type }) => [name, type === 'TEXT' ? `${name} ${row.id ?? ''}` : 0]),
        ),
        ...row,
      };
      const names = Object.keys(filled);
      db.prepare(`INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`).run(
        ...Object.values(filled),
      );
    }
  };
  return { db, exec, store };
}
