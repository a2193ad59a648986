import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerLine } from '../documents';
import { DEFAULT_WAREHOUSE_ID, num } from '../values';

type Conversion = Pick<Row<'unit_conversions'>, 'big_unit_id' | 'small_unit_id' | 'factor'>;
type UnitsOfItem = Pick<Row<'products'>, 'id' | 'unit' | 'secondary_unit_id' | 'conversion_rate'>;

/** A quantity of an item, counted in the line's unit. */
export type CountedLine = Pick<LedgerLine, 'itemId' | 'unitId' | 'qty'>;

/** Each line's quantity in its item's base unit, in which stock is held. */
export async function resolveBaseUnitQtys(exec: ErpExecutor, lines: readonly CountedLine[]): Promise<number[]> {
  const itemIds = [...new Set(lines.map((line) => line.itemId))];
  if (itemIds.length === 0) return [];
  const [items, conversions] = await Promise.all([
    exec.query<UnitsOfItem>(
      `SELECT id, unit, secondary_unit_id, conversion_rate FROM products WHERE id IN (${itemIds.map(() => '?').join(', ')})`,
      itemIds,
    ),
    exec.query<Conversion>('SELECT big_unit_id, small_unit_id, factor FROM unit_conversions'),
  ]);
  const byId = new Map(items.map((item) => [item.id, item]));
  return lines.map((line) => toBaseQty(byId.get(line.itemId), line, conversions));
}

/** The quantity in the item's base unit, unchanged where nothing links the line's unit to it. */
function toBaseQty(item: UnitsOfItem | undefined, { unitId, qty }: CountedLine, conversions: readonly Conversion[]): number {
  const base = num(item?.unit);
  if (!item || !base || !unitId || unitId === base) return qty;
  const secondaryPerBase = num(item.conversion_rate);
  if (unitId === item.secondary_unit_id && secondaryPerBase > 0) return qty / secondaryPerBase;
  const factor = (big: number, small: number) => {
    const conversion = conversions.find((one) => one.big_unit_id === big && one.small_unit_id === small);
    // A factor of 0 says nothing about how many small units make a big one.
    return conversion && (num(conversion.factor) || 1);
  };
  const smallPerLineUnit = factor(unitId, base);
  return smallPerLineUnit ? qty * smallPerLineUnit : qty / (factor(base, unitId) ?? 1);
}

/**
 * Books the lines of a document into stock (`sign` 1) or out of it (-1). A posting leaves no stock below zero, unless the
 * shop allows that.
 */
export function moveStock(itemId: number, baseQty: number, sign: 1 | -1, allowNegativeStock = false): SqlStatement[] {
  const sum = 'quantity + ?';
  return [
    {
      sql: `INSERT INTO warehouses_products (product_id, warehouse_id, quantity) SELECT ?, ?, 0 WHERE NOT EXISTS (SELECT 1 FROM warehouses_products WHERE ${OF_ITEM})`,
      params: [itemId, DEFAULT_WAREHOUSE_ID, itemId, DEFAULT_WAREHOUSE_ID],
    },
    {
      sql: `UPDATE warehouses_products SET quantity = ${allowNegativeStock ? sum : `max(0, ${sum})`} WHERE ${OF_ITEM}`,
      params: [sign * baseQty, itemId, DEFAULT_WAREHOUSE_ID],
    },
  ];
}

/** Undoes what `moveStock` booked, converted with the units as they are now. */
export async function undoStockMoves(exec: ErpExecutor, lines: readonly CountedLine[], sign: 1 | -1): Promise<SqlStatement[]> {
  const baseQtys = await resolveBaseUnitQtys(exec, lines);
  return lines.map((line, i) => ({
    sql: `UPDATE warehouses_products SET quantity = quantity - ? WHERE ${OF_ITEM}`,
    params: [sign * (baseQtys[i] ?? 0), line.itemId, DEFAULT_WAREHOUSE_ID],
  }));
}

// Every row is of the same warehouse, so the plus keeps SQLite from walking through all of them by that index.
const OF_ITEM = 'product_id = ? AND +warehouse_id = ?';
