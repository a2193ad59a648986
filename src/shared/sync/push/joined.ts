// Two tills may each have made the same item or unit before they first met. The cloud makes them one, and the first
// till's figures hold. What this till had otherwise is noted, until the user has read it.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { str } from '../../records/values';
import { isPlainObject } from '../../settings/merge';
import { nth, type Answer } from './task';

const NOTED = 'sync.joined';

const CALLED = {
  name: 'name',
  code: 'code',
  price: 'sale price',
  cost: 'purchase price',
  quantity: 'opening stock',
} as const;

/** Takes over the code or name that the cloud gave a new row, and notes all that differs. */
export const takeDifferences =
  (table: 'products' | 'units') =>
  (row: { id: number; name: string }, answer: Answer): SqlStatement[] => {
    const differences = nth(answer.differences, 0);
    if (!isPlainObject(differences)) return [];
    const found = Object.entries(CALLED).flatMap(([field, called]) => {
      const difference = differences[field];
      return isPlainObject(difference)
        ? [{ field, called, sent: str(difference.sent), held: str(difference.held) }]
        : [];
    });
    if (found.length === 0) return [];
    const told = found.map(({ called, sent, held }) => `${called} ${held || 0}, not ${sent} as on this till`);
    return [
      ...found
        .filter(({ field }) => field === 'name' || field === 'code')
        .map(({ field, sent, held }) => ({
          sql: `UPDATE OR IGNORE ${table} SET ${field} = ? WHERE id = ? AND ${field} = ?`,
          params: [held, row.id, sent],
        })),
      {
        sql: `INSERT INTO app_kv (key, value) VALUES (?, json_array(?))
          ON CONFLICT (key) DO UPDATE SET value = json_insert(value, '$[#]', ?)`,
        params: [NOTED, ...Array<string>(2).fill(`${row.name}: ${told.join('; ')}`)],
      },
    ];
  };

/** What the user hasn't marked as read yet, a line for each item or unit. */
export async function notedDifferences(exec: ErpExecutor): Promise<string[]> {
  const lines = await exec.query<{ line: string }>(
    'SELECT json_each.value AS line FROM app_kv, json_each(app_kv.value) WHERE app_kv.key = ?',
    [NOTED],
  );
  return lines.map(({ line }) => line);
}

export const FORGET_DIFFERENCES: SqlStatement = { sql: 'DELETE FROM app_kv WHERE key = ?', params: [NOTED] };
