// Other tills' sales come down last, and this till sells meanwhile. So a cycle first asks which numbers are taken.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import {
  REPORTED_SALE_NUMBERS,
  SALE_NUMBERS_ELSEWHERE,
  largestStoredNumber,
  type LastSaleNumbers,
} from '../erp/read/saleNumbers';
import { noteSaleNumber, raiseSaleNumbers } from '../erp/write/saleNumbers';

/**
 * A sale here has given its number up to another till's, which is yet to be pulled. The next sale mustn't take it again.
 */
export const noteNumberTaken = (reference: string): SqlStatement[] => noteSaleNumber(SALE_NUMBERS_ELSEWHERE, reference);

/** Has the next sale follow the last one that the cloud knows. */
export async function noteNumbersAhead(exec: ErpExecutor, answer: Record<string, unknown>): Promise<void> {
  const last: LastSaleNumbers = {};
  const ahead: LastSaleNumbers = {};
  for (const [head, number] of Object.entries(answer)) {
    if (typeof number !== 'number' || !Number.isSafeInteger(number + 1)) continue;
    last[head] = number;
    if (number > (await largestStoredNumber(exec, head))) ahead[head] = number;
  }
  await keepFromReporting(exec, last);
  const value = JSON.stringify(ahead);
  if (((await notedAs(exec, SALE_NUMBERS_ELSEWHERE)) ?? '{}') === value) return;
  const sql = 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)';
  await exec.writeTx([{ sql, params: [SALE_NUMBERS_ELSEWHERE, value] }]);
}

/** Another till may have reported a sale before it was deleted. Fiscal numbers aren't shared, so all of its sales count. */
async function keepFromReporting(exec: ErpExecutor, last: LastSaleNumbers): Promise<void> {
  const noted = await notedAs(exec, REPORTED_SALE_NUMBERS);
  if (noted === undefined) return;
  const known = JSON.parse(noted) as LastSaleNumbers;
  const isBehind = Object.entries(last).some(([head, number]) => number > (known[head] ?? 0));
  if (isBehind) await exec.writeTx([raiseSaleNumbers(REPORTED_SALE_NUMBERS, last)]);
}

async function notedAs(exec: ErpExecutor, key: string): Promise<string | undefined> {
  const [note] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [key]);
  return note?.value;
}
