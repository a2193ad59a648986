// Single values that are kept in the books, so that a backup brings them along.
import type { ErpExecutor, SqlStatement } from './executor';

export async function noted(exec: ErpExecutor, key: string): Promise<string | null> {
  const [note] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [key]);
  return note?.value ?? null;
}

/** Null takes the note away. */
export const note = (key: string, value: string | null): SqlStatement =>
  value === null
    ? { sql: 'DELETE FROM app_kv WHERE key = ?', params: [key] }
    : { sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)', params: [key, value] };

/** A value that is made when it is first asked for, and then stays. */
export async function notedOnce(exec: ErpExecutor, key: string, make: () => string): Promise<string> {
  const known = await noted(exec, key);
  if (known !== null) return known;
  const made = make();
  await exec.writeTx([note(key, made)]);
  return made;
}
