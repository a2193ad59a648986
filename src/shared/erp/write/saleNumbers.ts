import type { SqlStatement } from '../../db/executor';
import type { LastSaleNumbers } from '../read/saleNumbers';

/** Raises the last numbers that are noted under a key in `app_kv`. One that is larger already stays. */
export const raiseSaleNumbers = (key: string, last: LastSaleNumbers): SqlStatement => ({
  sql: `INSERT OR REPLACE INTO app_kv (key, value)
    SELECT ?, json_group_object(head, number) FROM (
      SELECT head, max(number) AS number FROM (
        SELECT last.key AS head, last.value AS number FROM app_kv, json_each(app_kv.value) AS last WHERE app_kv.key = ?
        UNION ALL SELECT key, value FROM json_each(?)
      ) GROUP BY head)`,
  params: [key, key, JSON.stringify(last)],
});

/** The same with the number of one sale, if it ends in one. */
export function noteSaleNumber(key: string, reference: string): SqlStatement[] {
  const head = reference.replace(/\d+$/, '');
  const number = Number(reference.slice(head.length));
  if (head === reference || !Number.isSafeInteger(number + 1)) return [];
  return [raiseSaleNumbers(key, { [head.toLowerCase()]: number })];
}
