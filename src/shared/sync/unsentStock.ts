import type { ErpExecutor } from '../db/executor';
import { PURCHASE_STATUS, SALE_STATUS } from '../erp/codes';
import { STORED_COUNT, resolveBaseUnitQtys, type CountedLine } from '../erp/write/stock';
import { isNew } from './unsent';

/** Each kind of document with its lines, and what a line adds to the stock. */
const MOVEMENTS = [
  {
    documents: 'sales',
    lines: 'sale_items',
    of: 'sale_id',
    unit: STORED_COUNT.unitId,
    qty: `${STORED_COUNT.qty} * CASE lower(sale_status) WHEN '${SALE_STATUS.return}' THEN 1 WHEN '${SALE_STATUS.proforma}' THEN 0 ELSE -1 END`,
  },
  {
    documents: 'purchases',
    lines: 'purchase_items',
    of: 'purchase_id',
    unit: STORED_COUNT.unitId,
    qty: `${STORED_COUNT.qty} * iif(lower(purchases.status) = '${PURCHASE_STATUS.return}', -1, 1)`,
  },
  {
    documents: 'adjustments',
    lines: 'adjustment_items',
    of: 'adjustment_id',
    unit: 'NULL',
    qty: "iif(type = 'subtraction', -abs(quantity), quantity)",
  },
] as const;

/** Which of the two tables is walked through: all lines of the item, or all new documents. */
type Walk = 'lines' | 'documents';

function movementsBy(walk: Walk): string {
  const selects = MOVEMENTS.map(({ documents, lines, of, unit, qty }) => {
    const [from, to] = walk === 'lines' ? [lines, documents] : [documents, lines];
    const ofItem = `${walk === 'lines' ? '' : '+'}product_id = ?`;
    return `SELECT product_id, ${unit} AS unitId, ${qty} AS qty FROM ${from} CROSS JOIN ${to} ON ${documents}.id = ${lines}.${of}
      WHERE ${ofItem} AND ${isNew(documents)}`;
  });
  return `SELECT product_id AS itemId, unitId, total(qty) AS qty FROM (${selects.join(' UNION ALL ')}) GROUP BY unitId`;
}

const QUERIES = { lines: movementsBy('lines'), documents: movementsBy('documents') };

/** What new documents and adjustments have moved of an item's stock, in parts. The cloud hasn't heard of it. */
export const unsentMovements = async (exec: ErpExecutor, itemId: number, walk: Walk): Promise<number[]> =>
  resolveBaseUnitQtys(exec, await exec.query<CountedLine>(QUERIES[walk], [itemId, itemId, itemId]));
