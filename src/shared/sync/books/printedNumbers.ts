// The key of an item may be printed on its label. When the books were emptied and are filled again, items get their keys back.
// Sales are made before the old ones have come, so the last number of each prefix is noted too.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { SPENT_SALE_NUMBERS, SALE_NUMBERS_ELSEWHERE } from '../../erp/read/saleNumbers';
import { raiseSaleNumbers } from '../../erp/write/saleNumbers';

/** SQL for the last number of each prefix in some books. A number that got a suffix is none that a next one follows. */
const lastNumbersIn = (books: 'main' | 'replaced'): string => `WITH numbered AS (
    SELECT rtrim(reference_no, '0123456789') AS head, reference_no FROM ${books}.sales
    WHERE reference_no GLOB '*[0-9]' AND reference_no NOT GLOB '*-R[0-9]*'),
  counted AS (SELECT lower(head) AS head, substr(reference_no, length(head) + 1) AS digits FROM numbered),
  last AS (SELECT head, max(CAST(digits AS INTEGER)) AS number FROM counted WHERE length(digits) < 16 GROUP BY head)
  SELECT '${SALE_NUMBERS_ELSEWHERE}' AS key, json_group_object(head, number) AS value FROM last HAVING count(*) > 0`;

/** Runs before the books are emptied. */
export const KEEP_PRINTED_NUMBERS: readonly SqlStatement[] = [
  { sql: "DELETE FROM records WHERE record_table NOT IN ('products', 'deposits') OR key IS NULL" },
  { sql: 'UPDATE records SET version = 0, told = 0, gone = 1, base = NULL' },
  { sql: `INSERT OR REPLACE INTO app_kv (key, value) ${lastNumbersIn('main')}` },
];

/** Of the books attached as `replaced`: no other receipt gets a number that is on one of theirs, whatever is restored. */
export async function keepNumbers(exec: ErpExecutor): Promise<void> {
  const noted = `SELECT key, value FROM replaced.app_kv WHERE key IN ('${SALE_NUMBERS_ELSEWHERE}', '${SPENT_SALE_NUMBERS}')`;
  for (const sql of [lastNumbersIn('replaced'), noted])
    for (const { key, value } of await exec.query<{ key: string; value: string }>(sql))
      await exec.writeTx([raiseSaleNumbers(key, JSON.parse(value))]);
}
