import { addTo } from '#basics/sum';
import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';
import type { LedgerDraft, LedgerLine, LedgerSource } from '../../records/documents';
import type { UnitConversionRow } from '../../records/items';
import { num } from '../../records/values';
import { withoutDust } from '../../rules/amounts';
import { OUT_OF_STOCK, countedStock, isShort } from '../../rules/stock';
import { unitFactor, type Conversions, type UnitsOfItem } from '../../rules/units';
import { DEFAULT_WAREHOUSE_ID, STOCK_SIGN } from '../codes';

/** Of one item by one document, in base units. */
const LARGEST_MOVE = 1e9;

/** What is added to the stock of each item, by its id. */
export type StockChanges = ReadonlyMap<number, number>;

/** Books changes of stock, which stop at an item's `lowest`. A sale may wait, so it takes two statements for all. */
export function moveStock(changes: StockChanges, lowest?: (itemId: number) => number): SqlStatement[] {
  const changed = JSON.stringify([...changes].map(([itemId, change]) => [itemId, change, lowest?.(itemId)]));
  return [
    {
      // An item that never moved here has its stock on its own row. One that was deleted has none, and gets none.
      sql: `INSERT INTO warehouses_products (product_id, warehouse_id, quantity)
        SELECT id, ?, iif(EXISTS (SELECT 1 FROM warehouses_products WHERE product_id = products.id), 0, coalesce(quantity, 0))
        FROM products WHERE id IN (SELECT value ->> 0 FROM json_each(?))
          AND NOT EXISTS (SELECT 1 FROM warehouses_products WHERE product_id = products.id AND +warehouse_id = ?)`,
      params: [DEFAULT_WAREHOUSE_ID, changed, DEFAULT_WAREHOUSE_ID],
    },
    {
      sql: `UPDATE warehouses_products SET quantity = max(quantity + delta, coalesce(lowest, quantity + delta))
        FROM (SELECT value ->> 0 AS item_id, value ->> 1 AS delta, value ->> 2 AS lowest FROM json_each(?))
        WHERE product_id = item_id AND +warehouse_id = ?`,
      params: [changed, DEFAULT_WAREHOUSE_ID],
    },
  ];
}

/**
 * Moves the stock of a document's lines, by their quantities in base units. Unless the shop allows negative stock, no
 * item falls below zero. One that was below zero may stay there, as lifting it to zero would invent stock. So an item's
 * lines are one change: an edit takes the old document back first, which can lead below zero.
 */
export async function moveStockOfLines(
  exec: ErpExecutor,
  { items, allowNegativeStock, onlyInStock }: Pick<LedgerDraft, 'items' | 'allowNegativeStock' | 'onlyInStock'>,
  baseQtys: readonly number[],
  sign: 1 | -1,
): Promise<SqlStatement[]> {
  const moved = new Map<number, number>();
  items.forEach(({ itemId }, i) => addTo(moved, itemId, baseQtys[i] ?? 0));
  // Beyond it, stock loses its last digits for good, also once the document is deleted.
  if (Math.max(...moved.values()) > LARGEST_MOVE) throw new Error('The quantity is too large. Check it, then save.');
  if (onlyInStock) await assertInStock(exec, moved);
  // Stock that stopped at zero would depend on the order in which tills hear of each other's sales.
  const isExact = allowNegativeStock || (await isShared(exec));
  const before = isExact ? undefined : await storedStocks(exec, [...moved.keys()]);
  const changes = new Map([...moved].map(([itemId, baseQty]) => [itemId, sign * baseQty]));
  return moveStock(changes, before && ((itemId) => Math.min(0, before.get(itemId) ?? 0)));
}

/** The key in `app_kv` for the name of the books at TAVO's own service that these are a copy of. */
export const CLOUD_BOOKS_KEY = 'sync.cloudBooks';

const isShared = (exec: ErpExecutor): Promise<boolean> => isAny(exec, 'app_kv WHERE key = ?', [CLOUD_BOOKS_KEY]);

/** Two tills may both have found the last packet on the shelf. Only here one comes after the other. */
async function assertInStock(exec: ErpExecutor, wanted: ReadonlyMap<number, number>): Promise<void> {
  const products = await exec.query<{ id: number; name: string; stock: number }>(
    `SELECT id, name, coalesce((SELECT sum(quantity) FROM warehouses_products WHERE product_id = products.id), quantity) AS stock
      FROM products WHERE id IN (SELECT value FROM json_each(?)) AND lower(coalesce(type, '')) <> 'service'`,
    [JSON.stringify([...wanted.keys()])],
  );
  const short = products.find(({ id, stock }) => isShort(wanted.get(id) ?? 0, countedStock(num(stock))));
  if (short) throw new Error(`${short.name} ${OUT_OF_STOCK}`);
}

/** The stock of items in the shop's warehouse, as the screens show it. */
export async function storedStocks(exec: ErpExecutor, ids: readonly number[]): Promise<Map<number, number>> {
  const items = await exec.query<{ id: number; stock: number }>(
    `SELECT id, coalesce((SELECT quantity FROM warehouses_products AS stock WHERE product_id = products.id AND +stock.warehouse_id = ?),
        quantity, 0) AS stock
      FROM products WHERE id IN (SELECT value FROM json_each(?))`,
    [DEFAULT_WAREHOUSE_ID, JSON.stringify(ids)],
  );
  return new Map(items.map(({ id, stock }) => [id, stock]));
}

/**
 * What a bill has added to an item's stock before it was corrected or deleted: the item's lasting name, the version since which it
 * did, and the time by the clock. Only that says what was before a count, as a version is later than all that its till had heard of.
 */
export type FormerMove = [item: string, added: number, since: number, at?: number];

/** Takes back what a document's lines moved. Its record keeps both moves, for tills that have counted the stock. */
export async function undoStockMoves(
  exec: ErpExecutor,
  { table, pk }: { table: 'sales' | 'purchases'; pk: number },
): Promise<SqlStatement[]> {
  const lines = await exec.query<CountedLine & { sign: number; name: string; createdAt: string }>(
    `SELECT product_id AS itemId, ${STORED_COUNT.qty} AS qty, ${STORED_COUNT.unitId} AS unitId, createdAt,
        (SELECT ${STOCK_SIGN[table]} FROM ${table} WHERE id = ?) AS sign,
        (SELECT uid FROM records WHERE record_table = 'products' AND key = product_id) AS name
      FROM ${table === 'sales' ? 'sale_items WHERE sale_id' : 'purchase_items WHERE purchase_id'} = ? AND sign <> 0`,
    [pk, pk],
  );
  if (lines.length === 0) return [];
  const baseQtys = await resolveBaseUnitQtys(exec, lines);
  const added = lines.map(({ sign }, i) => sign * (baseQtys[i] ?? 0));
  // Storing a long bill takes some milliseconds, and a count is before or after all of it.
  const at = Math.max(...lines.map(({ createdAt }) => Date.parse(createdAt) * 1000));
  const [moves, now] = [JSON.stringify(lines.map(({ name }, i) => [name, added[i], at])), Date.now() * 1000];
  return [
    ...lines.map(({ itemId }, i) => ({
      sql: `UPDATE warehouses_products SET quantity = quantity - ? WHERE ${OF_ITEM}`,
      params: [added[i] ?? 0, itemId, DEFAULT_WAREHOUSE_ID],
    })),
    {
      // The lines of a bill that was corrected before are there since then. What both corrections left as it was cancels out.
      sql: `UPDATE records SET former = (SELECT json_group_array(json_array(name, added, since, at)) FROM (
          SELECT name, total(part) AS added, since, max(at) AS at FROM (
            SELECT value ->> 0 AS name, value ->> 1 AS part, value ->> 2 AS since, coalesce(value ->> 3, value ->> 2) AS at FROM json_each(former)
            UNION ALL SELECT value ->> 0, value ->> 1, coalesce(former ->> '$[#-1][2]', value ->> 2),
              coalesce(former ->> '$[#-1][3]', former ->> '$[#-1][2]', value ->> 2) FROM json_each(?)
            UNION ALL SELECT value ->> 0, -(value ->> 1), max(version + 1, ?), ? FROM json_each(?))
          GROUP BY since, name HAVING added <> 0 ORDER BY since)) WHERE record_table = ? AND key = ?`,
      params: [moves, now, now, moves, table, pk],
    },
  ];
}

/** A quantity of an item, counted in the line's unit, or in the item's base unit if it has none. */
export type CountedLine = Pick<LedgerLine, 'itemId' | 'qty'> & { unitId: number | null };

/** Reads a stored line as a `CountedLine`: what it moved, or in earlier versions its quantity and unit. */
export const STORED_COUNT = {
  qty: 'coalesce(base_quantity, quantity)',
  unitId: 'iif(base_quantity IS NULL, product_unit_id, NULL)',
} as const;

/**
 * What each line of a document moves, in base units. Lines of the stored document `before` keep the size that their
 * unit had then, however that was corrected since: two cartons of 12 that were offered are sold as 24 pieces.
 */
export async function baseQtysOf(
  exec: ErpExecutor,
  lines: readonly LedgerLine[],
  before?: LedgerSource,
): Promise<number[]> {
  const counted = await resolveBaseUnitQtys(exec, lines);
  const sql = before && MOVED_BY[before.table];
  const stored = sql ? await exec.query<LineBefore>(sql, [before.pk]) : [];
  return lines.map((line, i) => {
    const was = stored[line.storedLine ?? -1];
    const isKept = was?.itemId === line.itemId && sizeOf(was) === sizeOf(line);
    return (isKept ? movedLike(was, line.soldQty ?? line.qty) : undefined) ?? counted[i] ?? 0;
  });
}

/** What one of a line is, by its own unit. A line that says another size than before moves what that holds today. */
export const sizeOf = ({ qty, soldQty, unitId }: Pick<LedgerLine, 'qty' | 'soldQty' | 'unitId'>): string =>
  `${withoutDust(qty / (soldQty ?? qty))} ${unitId || ''}`;

interface LineBefore extends Pick<LedgerLine, 'itemId' | 'qty' | 'soldQty' | 'unitId'> {
  /** In base units. Lines of earlier versions and of other services don't say it. */
  moved: number | null;
}

function movedLike({ moved, qty: all, soldQty }: LineBefore, qty: number): number | undefined {
  const before = soldQty ?? all;
  if (moved === null || before === 0) return undefined;
  // An untouched line moves exactly what it did, without the rounding of a division.
  return qty === before ? moved : qty * (moved / before);
}

const MOVED_BY: Partial<Record<LedgerSource['table'], string>> = {
  sales: movedBy('sale_items', 'sale_id'),
  purchases: movedBy('purchase_items', 'purchase_id'),
  // An item that was only offered or ordered may get another base unit, and the quantity in the old one then says nothing.
  quotes: movedBy(
    'quote_items',
    'quote_id',
    'iif(product_unit_id IS (SELECT unit FROM products WHERE id = product_id), NULL, nullif(base_quantity, quantity))',
  ),
};

function movedBy(table: string, key: string, moved = 'base_quantity'): string {
  return `SELECT product_id AS itemId, quantity AS qty, sold_quantity AS soldQty, product_unit_id AS unitId, ${moved} AS moved
    FROM ${table} WHERE ${key} = ? ORDER BY id`;
}

/** Each line's quantity in its item's base unit, in which stock is held. */
export async function resolveBaseUnitQtys(exec: ErpExecutor, lines: readonly CountedLine[]): Promise<number[]> {
  if (lines.every((line) => !line.unitId)) return lines.map((line) => num(line.qty));
  const itemIds = [...new Set(lines.map((line) => line.itemId))];
  const [items, conversions] = await Promise.all([
    exec.query<UnitsOfItem & { id: number }>(
      `SELECT id, unit AS unitId, secondary_unit_id AS secondaryUnitId, conversion_rate AS conversionRate
        FROM products WHERE unit IS NOT NULL AND id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(itemIds)],
    ),
    conversionsOfShop(exec),
  ]);
  const byId = new Map(items.map((item) => [item.id, item]));
  return lines.map((line) => num(line.qty) * unitFactor(byId.get(line.itemId), line.unitId, conversions));
}

export const conversionsOfShop = (exec: ErpExecutor): Promise<Conversions> =>
  exec.query<UnitConversionRow>(
    'SELECT id, big_unit_id AS bigUnitId, small_unit_id AS smallUnitId, factor FROM unit_conversions',
  );

// All rows have the same warehouse. The plus keeps SQLite from using the index on it, which would go through them all.
const OF_ITEM = 'product_id = ? AND +warehouse_id = ?';
