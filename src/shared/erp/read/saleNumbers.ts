import type { ErpExecutor } from '../../db/executor';
import { largestNumber } from '../../rules/numbering';

/** A number may be padded with zeros, but not to more digits than these. */
const MOST_DIGITS = 40;

/**
 * The key in `app_kv`, before a prefix, of the last number that books had which were emptied since. Their sales are in the
 * cloud, and the till sells before they are back.
 */
export const FORMER_SALE_NUMBER = 'sync.formerSaleNumber.';

/**
 * The largest number among the references of a prefix in the table of sales, as `largestNumber` counts them. It is a
 * few steps in an index: for each count of digits, with and without a hyphen, the last reference of that length.
 */
export async function largestSaleNumber(exec: ErpExecutor, prefix: string): Promise<number> {
  const candidates = await exec.query<{ ref?: string }>(
    `WITH RECURSIVE heads (head) AS (VALUES (?), (?)),
      widths (lowest, highest) AS (
        SELECT '0', '9' UNION ALL SELECT lowest || '0', highest || '9' FROM widths WHERE length(lowest) < ${MOST_DIGITS})
    SELECT (
      SELECT reference_no FROM sales INDEXED BY idx_sales_number
      WHERE length(reference_no) = length(head || lowest)
        AND reference_no COLLATE NOCASE BETWEEN head || lowest AND head || highest
        AND substr(reference_no, length(head) + 1) NOT GLOB '*[^0-9]*'
        AND CAST(substr(reference_no, length(head) + 1) AS REAL) < ${Number.MAX_SAFE_INTEGER}
      ORDER BY reference_no COLLATE NOCASE DESC LIMIT 1
    ) AS ref FROM heads, widths`,
    [prefix, `${prefix}-`],
  );
  const [former] = await exec.query<{ number: number }>(
    'SELECT CAST(value AS INTEGER) AS number FROM app_kv WHERE key = ?',
    [FORMER_SALE_NUMBER + prefix.toLowerCase()],
  );
  return Math.max(largestNumber(prefix, candidates), former?.number ?? 0);
}
