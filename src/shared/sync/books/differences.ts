// What the user has to know once the books of two tills have become one: a line for each item, until somebody has read it.
import type { ErpExecutor, SqlStatement } from '../../db/executor';

const NOTED = 'sync.joined';

export const noteDifference = (line: string): SqlStatement => ({
  sql: `INSERT INTO app_kv (key, value) VALUES (?, json_array(?))
    ON CONFLICT (key) DO UPDATE SET value = json_insert(value, '$[#]', ?)`,
  params: [NOTED, line, line],
});

export async function notedDifferences(exec: ErpExecutor): Promise<string[]> {
  const lines = await exec.query<{ line: string }>(
    'SELECT json_each.value AS line FROM app_kv, json_each(app_kv.value) WHERE app_kv.key = ?',
    [NOTED],
  );
  return lines.map(({ line }) => line);
}

export const FORGET_DIFFERENCES: SqlStatement = { sql: 'DELETE FROM app_kv WHERE key = ?', params: [NOTED] };
