import type { Database } from 'better-sqlite3';
import { runMigrations } from '#shared/db/migrations/migrate';
import { openConnection } from './connection';
import { forMigrations, checksummedMigrations } from './migrate';

/** For tests: the database of a shop whose last update came with this migration. */
export function openEarlierDatabase(path: string, latest: string): Database {
  const db = openConnection(path);
  const migrations = checksummedMigrations();
  runMigrations(forMigrations(db), migrations.slice(0, migrations.findIndex(({ name }) => name === latest) + 1));
  return db;
}

/**
 * Puts a row with a value in every column into each table that holds records, and answers the tables with their rows.
 */
export function fillTables(db: Database): Map<string, object[]> {
  const values: Record<string, number | string> = { INTEGER: 3, REAL: 2.5, TEXT: 'kept' };
  const filled = new Map<string, object[]>();
  const tables = db
    .prepare<[], string>(
      "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND name <> '_migrations'",
    )
    .pluck();
  for (const table of tables.all()) {
    const types = db.prepare<[string], string>('SELECT type FROM pragma_table_info(?)').pluck().all(table);
    db.prepare(`INSERT INTO "${table}" VALUES (${types.map(() => '?').join(', ')})`).run(
      types.map((type) => values[type]),
    );
    filled.set(table, db.prepare<[], object>(`SELECT * FROM "${table}"`).all());
  }
  return filled;
}

/**
 * The rows of `fillTables` once all migrations have run: the same, but for a party's tax number as text, and a pack that says
 * no more than the item's second unit.
 */
export const afterUpdate = (table: string, rows: readonly object[]): object[] =>
  rows.map((row) => {
    if (table === 'companies') return { ...row, gst_no: '3' };
    const saysPack = table === 'products' && 'conversion_rate' in row;
    return saysPack ? { ...row, pack_quantity: null, pack_sale_price: null, pack_cost: null } : row;
  });
