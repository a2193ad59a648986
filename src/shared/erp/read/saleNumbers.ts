import type { ErpExecutor } from '../../db/executor';
import { largestNumber } from '../../rules/numbering';

/** A number may be padded with zeros, but not to more digits than these. */
const MOST_DIGITS = 40;

/** The largest number after each beginning of a sale's reference, such as "inv-" for INV-51, in lower case. */
export type LastSaleNumbers = Record<string, number>;

/** The key in `app_kv` of the `LastSaleNumbers` of sales that are in the cloud and haven't come here yet. */
export const SALE_NUMBERS_ELSEWHERE = 'sync.saleNumbers';

/**
 * The key in `app_kv` of the `LastSaleNumbers` that none may get again, though the first is gone or is missing in a restored
 * backup: customers have it on their receipts, and a gap tells that a sale was deleted.
 */
export const SPENT_SALE_NUMBERS = 'tax.saleNumbers';

/** The number that the next sale with this prefix follows. */
export async function largestSaleNumber(exec: ErpExecutor, prefix: string): Promise<number> {
  const [noted] = await exec.query<{ number: number | null }>(
    `SELECT max(last.value) AS number FROM app_kv, json_each(app_kv.value) AS last
      WHERE app_kv.key IN (?, ?) AND last.key IN (?, ?)`,
    [SALE_NUMBERS_ELSEWHERE, SPENT_SALE_NUMBERS, ...headsOf(prefix.toLowerCase())],
  );
  return Math.max(await largestStoredNumber(exec, prefix), noted?.number ?? 0);
}

/** The largest number in the references of a prefix, by a few steps in an index: the last one of each length. */
async function largestStoredNumber(exec: ErpExecutor, prefix: string): Promise<number> {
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
    headsOf(prefix),
  );
  return largestNumber(prefix, candidates);
}

/** What stands before the digits. */
const headsOf = (prefix: string): string[] => [prefix, `${prefix}-`];
