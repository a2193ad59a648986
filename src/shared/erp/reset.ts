import type { ErpExecutor } from '../db/executor';

/** What a reset keeps: the program's own notes, and which migrations have run. */
export const RESET_EXCLUDED_TABLES = ['app_kv', '_migrations'];

/**
 * Empties every table of the shop. A table that others still point at waits until those are empty. Answers the tables
 * that could not be emptied in any order, which keep their rows. Any other failure, such as a full disk, fails the reset.
 */
export async function resetAll(exec: ErpExecutor): Promise<string[]> {
  const tables = await exec.query<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'");
  let pending = tables.map(({ name }) => name).filter((name) => !RESET_EXCLUDED_TABLES.includes(name));
  for (let before = Infinity; pending.length < before; ) {
    before = pending.length;
    const refused: string[] = [];
    for (const name of pending) {
      await exec.writeTx([{ sql: `DELETE FROM "${name.replaceAll('"', '""')}"` }]).catch((error: unknown) => {
        if (!/constraint failed/i.test(String(error))) throw error;
        refused.push(name);
      });
    }
    pending = refused;
  }
  return pending;
}
