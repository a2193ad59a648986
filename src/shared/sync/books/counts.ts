// What somebody has counted on the shelf holds over all that was done before, also if another till tells of it only later.
import type { ErpExecutor } from '../../db/executor';
import { moveStock, type FormerMove } from '../../erp/write/stock';
import { str } from '../../records/values';
import { movementsOf } from './figures';
import { IS_DUE, type Body, type SharedRecord } from './pack';

/** SQL for when a date was, as versions say it. */
const timeOf = (date: string): string => `CAST(unixepoch(${date}, 'subsec') * 1000 AS INTEGER) * 1000`;

const COUNTS = `(SELECT line.id, adjustment_id, product_id AS item, records.uid, records.told, ${timeOf('line.created_at')} AS at
  FROM adjustment_items AS line JOIN adjustments ON adjustments.id = adjustment_id
  JOIN records ON records.record_table = 'adjustments' AND records.key = adjustments.id WHERE is_count = 1)`;

interface Heard {
  uid: string;
  /** The version of a record that this till had heard of, or 0. */
  heard: number;
}

const MINUTE = 60_000_000;

/** How far the clock here is ahead of that of the till that sent a record. In whole minutes, as some seconds may be the line. */
const aheadOf = ({ came = 0, sent }: SharedRecord): number => (sent ? Math.round((came - sent) / MINUTE) * MINUTE : 0);

/** When the lines of a document were stored. */
const TIMES = { sale_items: 'createdAt', purchase_items: 'createdAt', adjustment_items: 'created_at' };

/** A record that tells by the clock here when it moved stock. All that lies in these books does, whoever sends it on. */
export function byClockHere(record: SharedRecord): SharedRecord {
  const { body, former } = record;
  const ahead = aheadOf(record);
  if (ahead === 0) return record;
  const told = { ...body };
  for (const [lines, time] of Object.entries(TIMES)) {
    const own = told[lines];
    if (Array.isArray(own))
      told[lines] = (own as Body[]).map((line) => ({
        ...line,
        [time]: new Date(Date.parse(str(line[time])) + ahead / 1000).toISOString(),
      }));
  }
  const moves = former ? (JSON.parse(former) as FormerMove[]) : undefined;
  return {
    ...record,
    body: body && told,
    former: moves && JSON.stringify(moves.map(([item, added, since, at = since]) => [item, added, since, at + ahead])),
  };
}

/**
 * What this till had heard of records before it takes them in. Nothing unless a count meets what it didn't know of: one that the
 * others don't know yet, or one of theirs that comes to a till with news for them.
 */
export const heardOf = (exec: ErpExecutor, records: readonly SharedRecord[]): Promise<Heard[]> =>
  exec.query<Heard>(
    `SELECT value AS uid, coalesce(version, 0) AS heard FROM json_each(?) LEFT JOIN records ON uid = value
      WHERE EXISTS (SELECT 1 FROM records WHERE ${IS_DUE} AND (? OR record_table = 'adjustments'))`,
    [JSON.stringify(records.map(({ uid }) => uid)), Number(records.some(({ table }) => table === 'adjustments'))],
  );

/** What is news to this till, and what it has for the others. */
const NEWS = `WITH theirs AS MATERIALIZED
    (SELECT records.*, value ->> 'heard' AS heard FROM json_each(?) CROSS JOIN records ON uid = value ->> 'uid'),
  own AS (SELECT *, abs(told) AS heard FROM records WHERE ${IS_DUE})`;

/** SQL for all that these records have moved of the item that was `counted`, and when: their lines, and what they had before. */
const movesIn = (news: 'theirs' | 'own'): string => `(
  SELECT heard, former, added, coalesce(former ->> '$[#-1][2]', ${timeOf('made_at')}) AS since,
      coalesce(former ->> '$[#-1][3]', former ->> '$[#-1][2]', ${timeOf('made_at')}) AS at FROM ${movementsOf('counted.item')}
    CROSS JOIN ${news} ON record_table = made_by AND key = made_in
  UNION ALL SELECT heard, former, move.value ->> 1, move.value ->> 2, coalesce(move.value ->> 3, move.value ->> 2)
    FROM ${news} CROSS JOIN json_each(former) AS move
    WHERE move.value ->> 0 = (SELECT uid FROM records WHERE record_table = 'products' AND key = counted.item))`;

/** Whoever has heard of a record knows what it moved first. One that was never corrected has no later moves. */
const KNOWN_UNTIL = "iif(heard, former ->> '$[0][2]', 0)";

/** Corrects what a count has found missing by what it didn't know of. Whichever till comes second has both. */
export async function keepCounts(exec: ErpExecutor, heard: readonly Heard[]): Promise<void> {
  const theirs = JSON.stringify(heard);
  const IS_NEW = 'uid IN (SELECT uid FROM theirs WHERE heard = 0)';
  const counts = await exec.query<{ id: number; isNew: 0 | 1 }>(
    `${NEWS} SELECT id, ${IS_NEW} AS isNew FROM ${COUNTS} WHERE ${IS_NEW} OR uid IN (SELECT uid FROM own WHERE heard = 0) ORDER BY at`,
    [theirs],
  );
  // One after the other, as each is an adjustment that later ones may not have known of.
  for (const { id, isNew } of counts) {
    const [news, settled] = isNew ? (['own', 'told <> 0'] as const) : (['theirs', `NOT ${IS_NEW}`] as const);
    // What an earlier count didn't know of either is settled there.
    const since = `(SELECT coalesce(max(at), 0) FROM ${COUNTS} AS earlier WHERE item = counted.item AND at < counted.at AND ${settled})`;
    const [found] = await exec.query<{ adjustment_id: number; item: number; missed: number }>(
      `${NEWS} SELECT adjustment_id, item, (SELECT total(added) FROM ${movesIn(news)}
          WHERE at < counted.at AND at > ${since} AND since > max(heard, ${KNOWN_UNTIL})) AS missed
        FROM ${COUNTS} AS counted WHERE id = ?`,
      [theirs, id],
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
