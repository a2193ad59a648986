// Other tills' sales come down last, and this till sells meanwhile. So a cycle first asks which numbers are taken.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import { SALE_NUMBERS_ELSEWHERE, largestStoredNumber, type LastSaleNumbers } from '../erp/read/saleNumbers';

/**
 * A sale here has given its number up to another till's, which is yet to be pulled. The next sale mustn't take it again.
 */
export function noteNumberTaken(reference: string): SqlStatement[] {
  const head = reference.replace(/\d+$/, '');
  const number = Number(reference.slice(head.length));
  if (head === reference || !Number.isSafeInteger(number + 1)) return [];
  const sql = `INSERT OR REPLACE INTO app_kv (key, value)
    SELECT ?, json_group_object(head, number) FROM (
      SELECT head, max(number) AS number FROM (
        SELECT last.key AS head, last.value AS number FROM app_kv, json_each(app_kv.value) AS last WHERE app_kv.key = ?
        UNION ALL SELECT ?, ?
      ) GROUP BY head)`;
  return [{ sql, params: [SALE_NUMBERS_ELSEWHERE, SALE_NUMBERS_ELSEWHERE, head.toLowerCase(), number] }];
}

/** Has the next sale follow the last one that the cloud knows. */
export async function noteNumbersAhead(exec: ErpExecutor, last: Record<string, unknown>): Promise<void> {
  const ahead: LastSaleNumbers = {};
  for (const [head, number] of Object.entries(last)) {
    if (typeof number !== 'number' || !Number.isSafeInteger(number + 1)) continue;
    if (number > (await largestStoredNumber(exec, head))) ahead[head] = number;
  }
  const value = JSON.stringify(ahead);
  const [noted] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [
    SALE_NUMBERS_ELSEWHERE,
  ]);
  if ((noted?.value ?? '{}') === value) return;
  const sql = 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)';
  await exec.writeTx([{ sql, params: [SALE_NUMBERS_ELSEWHERE, value] }]);
}
