// What somebody has counted on the shelf holds over all that was done before, also if another till tells of it only later.
import type { ErpExecutor } from '../../db/executor';
import { quietly } from '../../erp/write/deletions';
import { CHANGED_AT, FORMER_MOVED_AT, MOVED_AT, movementsIn, movementsOf, timeOf } from '../../erp/write/movements';
import { moveStock, type FormerMove } from '../../erp/write/stock';
import { BEGINNING } from './figures';
import { num, str } from '../../records/values';
import { presentName } from './formerNames';
import { IS_DUE, type Body, type SharedRecord } from './pack';

/** The stock that somebody typed with a new item is a count, too. It has no `line`, and its item begins with it. */
const COUNTS = `(SELECT made_by, line, made_in, item, records.uid, records.told, ${timeOf('date')} AS at
  FROM (SELECT 'adjustments' AS made_by, line.id AS line, adjustments.id AS made_in, product_id AS item, line.created_at AS date
      FROM adjustment_items AS line JOIN adjustments ON adjustments.id = adjustment_id WHERE is_count = 1
    UNION ALL SELECT 'products', NULL, id, id, created_at FROM products WHERE quantity <> 0)
  JOIN records ON records.record_table = made_by AND records.key = made_in)`;

/** SQL for whether one of these is a count: an item that was counted later begins with nothing. */
const IS_COUNT = `(line OR (SELECT ${BEGINNING.products} FROM products WHERE id = item) <> 0)`;

const MINUTE = 60_000_000;

/** How far the clock here is ahead of that of the till that sent a record. In whole minutes, as some seconds may be the line. */
export const aheadOf = ({ came = 0, sent }: SharedRecord): number =>
  sent ? Math.round((came - sent) / MINUTE) * MINUTE : 0;

/** When the lines of a document were stored. */
const TIMES = { sale_items: 'createdAt', purchase_items: 'createdAt', adjustment_items: 'created_at' };

/** A row with one of its times made later. Other services may tell it in their own way, and old rows have none. */
function withLater(row: Body, column: string, by: number): Body {
  const time = str(row[column]);
  const later = new Date(time.endsWith('Z') ? Date.parse(time) + by / 1000 : NaN);
  return Number.isNaN(later.getTime()) ? row : { ...row, [column]: later.toISOString() };
}

/** A record that tells by the clock here when it moved stock. All that lies in these books does, whoever sends it on. */
export function byClockHere(record: SharedRecord): SharedRecord {
  const { table, body, former } = record;
  const ahead = aheadOf(record);
  if (ahead === 0) return record;
  const told = table === 'products' ? withLater({ ...body }, 'created_at', ahead) : { ...body };
  for (const [lines, time] of Object.entries(TIMES)) {
    const own = told[lines];
    if (Array.isArray(own)) told[lines] = (own as Body[]).map((line) => withLater(line, time, ahead));
  }
  return { ...record, body: body && told, former: former && withLaterMoves(former, ahead) };
}

function withLaterMoves(former: string, by: number, since = 0, until = Infinity): string {
  const moves = JSON.parse(former) as FormerMove[];
  return JSON.stringify(
    moves.map(([item, added, version, at = version]) => [
      item,
      added,
      version,
      at < since || at > until ? at : at + by,
    ]),
  );
}

/** What was done since then by the old clock tells by the new one. The others hear of it by that, and compare it with theirs. */
export async function followClock(exec: ErpExecutor, since: Date, minutesLater: number): Promise<void> {
  // What was done earlier by the right clock is later than that, if this one began years behind.
  const until = new Date(Date.now() - (minutesLater * MINUTE) / 1000);
  const changed = await exec.query<{ uid: string; former: string }>(
    `SELECT uid, former FROM records WHERE former IS NOT NULL AND ${CHANGED_AT} >= ?`,
    [since.getTime() * 1000],
  );
  await exec.writeTx([
    ...quietly(
      Object.entries({ ...TIMES, products: 'created_at' }).map(([table, time]) => ({
        sql: `UPDATE ${table} SET ${time} = strftime('%Y-%m-%dT%H:%M:%fZ', ${time}, ?) WHERE ${time} BETWEEN ? AND ? AND ${time} GLOB '*Z'`,
        params: [`${minutesLater} minutes`, since.toISOString(), until.toISOString()],
      })),
    ),
    ...changed.map(({ uid, former }) => ({
      sql: 'UPDATE records SET former = ? WHERE uid = ?',
      params: [withLaterMoves(former, minutesLater * MINUTE, since.getTime() * 1000, until.getTime() * 1000), uid],
    })),
  ]);
}

/** A count that the others don't know yet, with all that the records that come have moved before it. */
interface OwnCount {
  made_in: number;
  item: number;
  moved: number;
}

/** What these books hold of records before they are taken in. */
interface Heard {
  records: { uid: string; heard: number; came: number }[];
  counts: OwnCount[];
}

/**
 * Undefined unless a count meets what it didn't know of: one that the others don't know yet, or one of theirs that comes to a till with
 * news for them.
 */
export async function heardOf(exec: ErpExecutor, records: readonly SharedRecord[]): Promise<Heard | undefined> {
  const heard = await exec.query<Heard['records'][0]>(
    `SELECT value ->> 0 AS uid, coalesce(version, 0) AS heard, value ->> 1 AS came FROM json_each(?) LEFT JOIN records ON uid = value ->> 0
      WHERE EXISTS (SELECT 1 FROM records WHERE ${IS_DUE} AND (? OR record_table = 'adjustments' OR record_table = 'products' AND told <= 0))`,
    [
      JSON.stringify(records.map(({ uid, version }) => [uid, version])),
      Number(records.some(({ table }) => table === 'adjustments')),
    ],
  );
  if (heard.length === 0) return undefined;
  const sql = `${NEWS} SELECT made_in, item, ${MOVED_BEFORE} AS moved FROM ${COUNTS} AS counted WHERE ${IS_OWN} AND item IN ${ITEMS_IN('theirs')}`;
  return { records: heard, counts: await exec.query<OwnCount>(sql, [JSON.stringify(heard)]) };
}

/** What comes, and what this till has for the others. Another service may know an older version, which it has just told. */
const NEWS = `WITH theirs AS MATERIALIZED
    (SELECT records.*, value ->> 'heard' AS heard, value ->> 'came' AS came FROM json_each(?) CROSS JOIN records ON uid = value ->> 'uid'),
  own AS (SELECT *, iif(told > 0, told, coalesce((SELECT came FROM theirs WHERE theirs.uid = records.uid), 0)) AS heard
    FROM records WHERE ${IS_DUE})`;

const IS_NEW = 'uid IN (SELECT uid FROM theirs WHERE heard = 0)';
const IS_OWN = 'line AND uid IN (SELECT uid FROM own WHERE told <= 0)';

/** SQL for the items of which these records say something. All counts of others hold. */
const ITEMS_IN = (news: 'theirs' | 'own'): string => `(SELECT item FROM ${movementsIn(news)}
  UNION ALL SELECT key FROM ${news} WHERE record_table = 'products'
  UNION ALL SELECT items.key FROM ${news} CROSS JOIN json_each(${news}.former) AS move
    CROSS JOIN records AS items ON items.uid = ${presentName('move.value ->> 0')})`;

/** SQL for all that these records have moved of the item that was `counted`, and when: their lines, and what they had before. */
const movesIn = (news: 'theirs' | 'own'): string => `(
  SELECT heard, former, added, coalesce(former ->> '$[#-1][2]', ${timeOf('made_at')}) AS since,
      ${MOVED_AT} AS at FROM ${news === 'own' ? movementsOf('counted.item') : `(SELECT * FROM ${movementsIn(news)} WHERE +item = counted.item)`}
    CROSS JOIN ${news} ON record_table = made_by AND key = made_in
  UNION ALL SELECT heard, former, move.value ->> 1, move.value ->> 2, ${FORMER_MOVED_AT}
    FROM ${news} CROSS JOIN json_each(former) AS move
    WHERE ${presentName('move.value ->> 0')} = (SELECT uid FROM records WHERE record_table = 'products' AND key = counted.item))`;

/** SQL for what has come that was before a count, with the stock that an item began with. */
const MOVED_BEFORE = `((SELECT total(added) FROM ${movesIn('theirs')} WHERE at < counted.at)
  + coalesce((SELECT ${BEGINNING.products} FROM products JOIN theirs ON record_table = 'products' AND key = id WHERE id = counted.item), 0))`;

/** Whoever has heard of a record knows what it moved first. One that was never corrected has no later moves. */
const KNOWN_UNTIL = "iif(heard, former ->> '$[0][2]', 0)";

/** SQL for what this till has moved before a count of the others, who don't know of it. What an earlier count lacked is settled there. */
const MISSED_THERE = `(SELECT total(added)
  FROM (SELECT max(at) AS settled FROM ${COUNTS} WHERE item = counted.item AND at < counted.at AND told > 0 AND ${IS_COUNT})
  CROSS JOIN ${movesIn('own')}
  WHERE at < counted.at AND at > coalesce(settled, 0) AND since > max(heard, ${KNOWN_UNTIL}))`;

/** Less than that comes from adding parts of a unit. */
const SMALLEST_STOCK = 1e-6;

interface Count {
  line: number | null;
  made_in: number;
  item: number;
}

/** Corrects what a count has found missing by what it didn't know of. Whichever till comes second has both. */
export async function keepCounts(exec: ErpExecutor, { records, counts: before }: Heard): Promise<void> {
  const theirs = JSON.stringify(records);
  // Of an item that others have made, this till can have moved something before only if it had it too. Then it is due again.
  const counts = await exec.query<Count & { isNew: 0 | 1 }>(
    `${NEWS} SELECT line, made_in, item, ${IS_NEW} AS isNew FROM ${COUNTS}
      WHERE (item IN ${ITEMS_IN('theirs')} AND ${IS_OWN} OR item IN ${ITEMS_IN('own')} AND ${IS_NEW})
        AND (line OR uid IN (SELECT uid FROM own) AND ${IS_COUNT}) ORDER BY at`,
    [theirs],
  );
  const known = new Map(before.map(({ made_in, item, moved }) => [`${made_in} ${item}`, moved]));
  /** By how much the own counts of an item are corrected already, which later ones then know. */
  const corrected = new Map<number, number>();
  // One after the other, as each is an adjustment that later ones may not have known of.
  for (const count of counts) {
    const { line, made_in, item, isNew } = count;
    const [found] = await exec.query<{ moved: number }>(
      `${NEWS} SELECT ${isNew ? MISSED_THERE : MOVED_BEFORE} AS moved FROM ${COUNTS} AS counted WHERE line IS ? AND item = ?`,
      [theirs, line, item],
    );
    const moved = num(found?.moved) - (known.get(`${made_in} ${item}`) ?? 0);
    const missed = isNew ? moved : moved - (corrected.get(item) ?? 0);
    if (!isNew) corrected.set(item, moved);
    if (Math.abs(missed) < SMALLEST_STOCK) continue;
    await correct(exec, count, missed);
    // What came earlier was told then of all that was before it, and now this count has a part of that in it.
    const [next] = await exec.query<Count>(
      `${NEWS} SELECT line, made_in, item FROM ${COUNTS} WHERE line AND item = ? AND told > 0 AND NOT ${IS_NEW}
        AND at > (SELECT at FROM ${COUNTS} WHERE line IS ? AND item = ?) ORDER BY at LIMIT 1`,
      [theirs, item, line, item],
    );
    if (next) await correct(exec, next, -missed);
  }
}

async function correct(exec: ErpExecutor, { line, made_in, item }: Count, missed: number): Promise<void> {
  await exec.writeTx([
    ...moveStock(new Map([[item, -missed]])),
    {
      sql: `UPDATE adjustment_items SET quantity = abs(found), type = iif(found < 0, 'subtraction', 'addition')
        FROM (SELECT iif(type = 'subtraction', -quantity, quantity) - ? AS found FROM adjustment_items WHERE id = ?) WHERE id = ?`,
      params: [missed, line, line],
    },
    {
      sql: `UPDATE ${line ? 'adjustments' : 'products'} SET updated_at = ? WHERE id = ?`,
      params: [new Date().toISOString(), made_in],
    },
  ]);
}
