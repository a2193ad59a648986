import type { ErpExecutor, SqlStatement } from '../db/executor';
import { note } from '../db/noted';

/** The key in `app_kv` of the number of the sale that was saved last at a till of this computer. */
const KEY = 'till.lastSale';

/** Part of the sale's own transaction. So the next page finds it, however soon this one ends. */
export const noteTillSale = (ref: string): SqlStatement => note(KEY, ref);

/** The sale's key in its table. There is none if it has been deleted since. */
export async function keysOfLastTillSale(exec: ErpExecutor): Promise<number[]> {
  const rows = await exec.query<{ id: number }>(
    'SELECT id FROM sales WHERE reference_no = (SELECT value FROM app_kv WHERE key = ?) ORDER BY id',
    [KEY],
  );
  return rows.map(({ id }) => id);
}
