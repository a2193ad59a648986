// The key of an item may be printed on its label. When the books were emptied and are filled again, items get their keys back.
// Sales are made before the old ones have come, so the last number of each prefix is noted too.
import type { SqlStatement } from '../../db/executor';
import { SALE_NUMBERS_ELSEWHERE } from '../../erp/read/saleNumbers';

/** Runs before the books are emptied. */
export const KEEP_PRINTED_NUMBERS: readonly SqlStatement[] = [
  { sql: "DELETE FROM records WHERE record_table NOT IN ('products', 'deposits') OR key IS NULL" },
  { sql: 'UPDATE records SET version = 0, told = 0, gone = 1, base = NULL' },
  {
    // A number that got a suffix is none that a next one follows.
    sql: `WITH numbered AS (
        SELECT rtrim(reference_no, '0123456789') AS head, reference_no FROM sales
        WHERE reference_no GLOB '*[0-9]' AND reference_no NOT GLOB '*-R[0-9]*'),
      counted AS (SELECT lower(head) AS head, substr(reference_no, length(head) + 1) AS digits FROM numbered),
      last AS (SELECT head, max(CAST(digits AS INTEGER)) AS number FROM counted WHERE length(digits) < 16 GROUP BY head)
      INSERT OR REPLACE INTO app_kv (key, value) SELECT ?, json_group_object(head, number) FROM last HAVING count(*) > 0`,
    params: [SALE_NUMBERS_ELSEWHERE],
  },
];
