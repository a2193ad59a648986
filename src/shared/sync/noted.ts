// Single values that the sync keeps in the books, so that a backup brings them along.
import type { ErpExecutor, SqlStatement } from '../db/executor';

export async function noted(exec: ErpExecutor, key: string): Promise<string | null> {
  const [note] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [key]);
  return note?.value ?? null;
}

/** Null takes the note away. */
export const note = (key: string, value: string | null): SqlStatement =>
  value === null
    ? { sql: 'DELETE FROM app_kv WHERE key = ?', params: [key] }
    : { sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)', params: [key, value] };
