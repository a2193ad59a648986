// The key of an item may be printed on its label. When the books were emptied and are filled again, items get their keys back.
import type { SqlStatement } from '../../db/executor';

/** Runs before the books are emptied. */
export const KEEP_PRINTED_NUMBERS: readonly SqlStatement[] = [
  { sql: "DELETE FROM records WHERE record_table NOT IN ('products', 'deposits') OR key IS NULL" },
  { sql: 'UPDATE records SET version = 0, told = 0, gone = 1, base = NULL' },
];

/** Of the books attached as `replaced`: no other receipt gets a number that is on one of theirs, whatever is restored. */
export const KEEP_SALE_NUMBERS: SqlStatement = {
  sql: `INSERT INTO main.sale_numbers SELECT * FROM replaced.sale_numbers WHERE true
    ON CONFLICT (head) DO UPDATE SET number = max(number, excluded.number)`,
};
