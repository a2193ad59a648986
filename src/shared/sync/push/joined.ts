// Differences that an earlier version noted when this till's items and units became one with another's.
import type { ErpExecutor, SqlStatement } from '../../db/executor';

const NOTED = 'sync.joined';

/** What the user hasn't marked as read yet, a line for each item or unit. */
export async function notedDifferences(exec: ErpExecutor): Promise<string[]> {
  const lines = await exec.query<{ line: string }>(
    'SELECT json_each.value AS line FROM app_kv, json_each(app_kv.value) WHERE app_kv.key = ?',
    [NOTED],
  );
  return lines.map(({ line }) => line);
}

export const FORGET_DIFFERENCES: SqlStatement = { sql: 'DELETE FROM app_kv WHERE key = ?', params: [NOTED] };
