// What documents have moved of the stock, and when.
import { addTo } from '#basics/sum';
import type { ErpExecutor } from '../../db/executor';
import { STOCK_SIGN } from '../codes';
import type { TableName } from '../../db/rows';

export interface Movement {
  lines: string;
  of: string;
  added: string;
  /** When the line was stored. */
  at: string;
}

/** What the lines of a document add to the stock of their items. */
export const MOVEMENTS: Readonly<Partial<Record<TableName, Movement>>> = {
  sales: {
    lines: 'sale_items',
    of: 'sale_id',
    added: `${STOCK_SIGN.sales} * coalesce(line.base_quantity, line.quantity)`,
    at: 'line.createdAt',
  },
  purchases: {
    lines: 'purchase_items',
    of: 'purchase_id',
    added: `${STOCK_SIGN.purchases} * coalesce(line.base_quantity, line.quantity)`,
    at: 'line.createdAt',
  },
  adjustments: {
    lines: 'adjustment_items',
    of: 'adjustment_id',
    added: "iif(line.type = 'subtraction', -abs(line.quantity), line.quantity)",
    at: 'line.created_at',
  },
};

/** SQL for what each of these lines has added to the stock. CROSS JOIN starts from the lines, which an index finds. */
const movements = (among: (table: string, line: Movement) => string): string =>
  `(${Object.entries(MOVEMENTS)
    .map(([table, line]) => {
      const { lines, of, added, at } = line;
      return `SELECT '${table}' AS made_by, ${table}.id AS made_in, line.product_id AS item, ${added} AS added, ${at} AS made_at
          FROM ${lines} AS line CROSS JOIN ${table} ON ${table}.id = line.${of} WHERE ${among(table, line)}`;
    })
    .join(' UNION ALL ')})`;

/** The same for all lines of one item. */
export const movementsOf = (item: string): string => movements(() => `line.product_id = ${item}`);

/** The same for all lines of these records. */
export const movementsIn = (records: string): string =>
  movements((table, { of }) => `line.${of} IN (SELECT key FROM ${records} WHERE record_table = '${table}')`);

/** SQL for when a date was, in microseconds. */
export const timeOf = (date: string): string => `CAST(unixepoch(${date}, 'subsec') * 1000 AS INTEGER) * 1000`;

/** SQL for when a bill was last corrected or deleted, as its record tells it. An index has it. */
export const CHANGED_AT = "coalesce(former ->> '$[#-1][3]', former ->> '$[#-1][2]')";

/** SQL for when the lines of `movements` moved the stock. Those of a corrected bill have done it since then. */
export const MOVED_AT = `coalesce(${CHANGED_AT}, ${timeOf('made_at')})`;

/** SQL for the same of a `move` that a record keeps in `former`. */
export const FORMER_MOVED_AT = 'coalesce(move.value ->> 3, move.value ->> 2)';

/** The stock of an item, as somebody typed it at that moment. */
export interface Count {
  id: number;
  stock: number;
  at: number;
  reason?: string;
}

/**
 * The stock of items that somebody has counted: what was typed, and what was moved since. What was moved before is in it, also if
 * another till has told of it only since. Of two people who count one item, the one who saves last is right.
 */
export async function stockAfterCounts(exec: ErpExecutor, counts: readonly Count[]): Promise<Map<number, number>> {
  const times = new Map(counts.map(({ id, at }) => [id, at]));
  const first = Math.min(...times.values());
  // Not all services write a time in the same way, but all begin with the day.
  const day = new Date(first).toISOString().slice(0, 10);
  const isSince = (table: string, { at }: Movement): string =>
    `${at} >= ?${table === 'adjustments' ? ' AND is_count IS NOT 1' : ''}`;
  const moves = await exec.query<{ item: number; added: number; at: number }>(
    `SELECT item, added, ${MOVED_AT} AS at FROM ${movements(isSince)} LEFT JOIN records ON record_table = made_by AND key = made_in
      UNION ALL SELECT items.key, move.value ->> 1, ${FORMER_MOVED_AT}
        FROM (SELECT former FROM records WHERE former IS NOT NULL AND ${CHANGED_AT} >= ?) AS changed CROSS JOIN json_each(changed.former) AS move
        CROSS JOIN records AS items ON items.uid = move.value ->> 0`,
    [day, day, day, first * 1000],
  );
  const since = new Map<number, number>();
  for (const { item, added, at } of moves) if (at > (times.get(item) ?? Infinity) * 1000) addTo(since, item, added);
  return new Map(counts.map(({ id, stock }) => [id, stock + (since.get(id) ?? 0)]));
}
