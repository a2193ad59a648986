// Some local keys are printed: a payment's key is its number on the receipt, and an item's may be on its label. When
// the books were emptied and are filled again from the cloud, those records get their old keys back. No new row takes
// such a key meanwhile, since these tables use AUTOINCREMENT. Sales are made before the old ones are back, so the last
// number of each prefix is noted too.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import type { TableName } from '../db/rows';
import { SALE_NUMBERS_ELSEWHERE } from '../erp/read/saleNumbers';

const ON_PAPER: readonly TableName[] = ['products', 'deposits'];

/** In `app_kv`, which outlasts the books. The table and the cloud id follow. */
export const FORMER_KEY = 'sync.formerKey.';

/** A number that got a suffix is none that a next one follows. */
const NOTE_SALE_NUMBERS: SqlStatement = {
  sql: `WITH numbered AS (
      SELECT rtrim(reference_no, '0123456789') AS head, reference_no FROM sales
      WHERE remote_id IS NOT NULL AND reference_no GLOB '*[0-9]' AND reference_no NOT GLOB '*-R[0-9]*'),
    counted AS (SELECT lower(head) AS head, substr(reference_no, length(head) + 1) AS digits FROM numbered),
    last AS (SELECT head, max(CAST(digits AS INTEGER)) AS number FROM counted WHERE length(digits) < 16 GROUP BY head)
    INSERT OR REPLACE INTO app_kv (key, value) SELECT ?, json_group_object(head, number) FROM last HAVING count(*) > 0`,
  params: [SALE_NUMBERS_ELSEWHERE],
};

/** Runs before the books are emptied. */
export const NOTE_FORMER_KEYS: readonly SqlStatement[] = [
  ...ON_PAPER.map((table) => ({
    sql: `INSERT OR REPLACE INTO app_kv (key, value) SELECT ? || remote_id, id FROM ${table} WHERE remote_id IS NOT NULL`,
    params: [`${FORMER_KEY}${table}.`],
  })),
  NOTE_SALE_NUMBERS,
];

/** Another shop's books count afresh. */
export const FORGET_FORMER_KEYS: SqlStatement = {
  sql: 'DELETE FROM app_kv WHERE key GLOB ? OR key = ?',
  params: [`${FORMER_KEY}*`, SALE_NUMBERS_ELSEWHERE],
};

/** The key to insert a pulled row under; none for a row that was never here. */
export async function formerKeyOf(
  exec: ErpExecutor,
  table: TableName,
  remoteId: number,
): Promise<{ id: number } | undefined> {
  if (!ON_PAPER.includes(table)) return undefined;
  const [former] = await exec.query<{ id: number }>(
    `SELECT CAST(value AS INTEGER) AS id FROM app_kv
      WHERE key = ? AND NOT EXISTS (SELECT 1 FROM ${table} WHERE ${table}.id = CAST(app_kv.value AS INTEGER))`,
    [`${FORMER_KEY}${table}.${remoteId}`],
  );
  return former;
}
