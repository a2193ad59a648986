import type { ErpExecutor } from '../db/executor';

/** What a reset keeps: the program's own notes, which migrations have run, and what printed numbers come from. */
const RESET_EXCLUDED_TABLES = ['app_kv', 'records', 'sale_numbers', '_migrations'];

/** Empties every table of the shop or none: half a shop is of no use to its owner, nor may the next get it. */
export async function resetAll(exec: ErpExecutor): Promise<void> {
  const tables = await exec.query<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
  );
  const deletes = tables
    .filter(({ name }) => !RESET_EXCLUDED_TABLES.includes(name))
    .map(({ name }) => ({ sql: `DELETE FROM "${name.replaceAll('"', '""')}"` }));
  // A table with a trigger on its deletions is emptied row by row, which takes many times as long.
  const triggers = await exec.query<{ name: string; sql: string }>(
    "SELECT name, sql FROM sqlite_master WHERE type = 'trigger'",
  );
  await exec.writeTx([
    // Rows point at each other, so that is checked only once all are gone.
    { sql: 'PRAGMA defer_foreign_keys = ON' },
    ...triggers.map(({ name }) => ({ sql: `DROP TRIGGER "${name}"` })),
    ...deletes,
    ...triggers.map(({ sql }) => ({ sql })),
  ]);
}
