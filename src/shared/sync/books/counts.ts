// What somebody has counted on the shelf holds over all that was sold before, also if another till tells of it only later.
import type { ErpExecutor } from '../../db/executor';
import { moveStock } from '../../erp/write/stock';
import { addedToItem } from './figures';
import { IS_DUE, type SharedRecord } from './pack';

/** SQL for when a date was, as versions say it. */
const timeOf = (date: string): string => `CAST(unixepoch(${date}, 'subsec') * 1000 AS INTEGER) * 1000`;

const COUNTS = `(SELECT line.id, adjustment_id, product_id AS item, uid, told, ${timeOf('adjustments.date')} AS at
  FROM adjustment_items AS line JOIN adjustments ON adjustments.id = adjustment_id
  JOIN records ON record_table = 'adjustments' AND key = adjustments.id WHERE is_count = 1)`;

/** SQL for when a record was made. An adjustment that was settled here has a later version. */
const MADE_AT = `iif(record_table = 'adjustments', (SELECT ${timeOf('date')} FROM adjustments WHERE id = key), version)`;

/** The names of records that this till hasn't had before, unless it has nothing of which the others don't know. */
export async function newAmong(exec: ErpExecutor, records: readonly SharedRecord[]): Promise<string[]> {
  const found = await exec.query<{ uid: string }>(
    `SELECT value AS uid FROM json_each(?) WHERE EXISTS (SELECT 1 FROM records WHERE ${IS_DUE} AND told = 0)
      AND NOT EXISTS (SELECT 1 FROM records WHERE uid = value AND version > 0)`,
    [JSON.stringify(records.map(({ uid }) => uid))],
  );
  return found.map(({ uid }) => uid);
}

/**
 * Runs when new records have been taken in. Whoever comes second has both the count and the sale that the count didn't know
 * of, and takes that sale out of what the count has found missing.
 */
export async function keepCounts(exec: ErpExecutor, news: readonly string[]): Promise<void> {
  const withNews = 'WITH news AS (SELECT value FROM json_each(?))';
  const uids = JSON.stringify(news);
  const counts = await exec.query<{ id: number; isNew: 0 | 1 }>(
    `${withNews} SELECT id, uid IN news AS isNew FROM ${COUNTS} WHERE uid IN news
      OR uid IN (SELECT uid FROM records WHERE ${IS_DUE} AND record_table = 'adjustments' AND told = 0) ORDER BY at`,
    [uids],
  );
  // One after the other, as each is an adjustment that later ones may not have known of.
  for (const { id, isNew } of counts) {
    const [unknown, settled] = isNew ? ['told = 0', 'told <> 0'] : ['uid IN news', 'uid NOT IN news'];
    // What an earlier count didn't know of either is settled there.
    const since = `(SELECT coalesce(max(at), 0) FROM ${COUNTS} AS earlier WHERE item = counted.item AND at < counted.at AND ${settled})`;
    const missed = addedToItem('counted.item', `${unknown} AND ${MADE_AT} > ${since} AND ${MADE_AT} < counted.at`);
    const [found] = await exec.query<{ adjustment_id: number; item: number; missed: number }>(
      `${withNews} SELECT adjustment_id, item, ${missed} AS missed FROM ${COUNTS} AS counted WHERE id = ?`,
      [uids, id],
    );
    if (!found?.missed) continue;
    await exec.writeTx([
      ...moveStock(new Map([[found.item, -found.missed]])),
      {
        sql: `UPDATE adjustment_items SET quantity = abs(found), type = iif(found < 0, 'subtraction', 'addition')
          FROM (SELECT iif(type = 'subtraction', -quantity, quantity) - ? AS found FROM adjustment_items WHERE id = ?) WHERE id = ?`,
        params: [found.missed, id, id],
      },
      {
        sql: 'UPDATE adjustments SET updated_at = ? WHERE id = ?',
        params: [new Date().toISOString(), found.adjustment_id],
      },
    ]);
  }
}
