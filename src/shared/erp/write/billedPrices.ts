// A purchase price that nobody has typed is that of the item's latest purchase bill by its date.
import type { ErpExecutor, SqlParams, SqlStatement } from '../../db/executor';
import type { LedgerDraft, LedgerLine, LedgerSource } from '../../records/documents';
import { PURCHASE_STATUS } from '../codes';
import { quietly } from './deletions';

const SAME_BILL = 'product_id = line.product_id AND date = line.date AND purchase_id = line.purchase_id';
/**
 * What one of an item cost in all of a bill, free goods and discounts counted in: 10 at 120 and 2 at 0 cost 100 apiece. What came to
 * less than a paisa says nothing.
 */
const PAID_FOR_ONE = `(SELECT sum(unit_cost * quantity) / sum(base_quantity) FROM purchase_items WHERE ${SAME_BILL}
    HAVING sum(round(unit_cost * quantity, 2)) > 0)
  * (1 - coalesce(bill.total_discount / nullif(bill.total, 0), 0))`;

/**
 * The bills of one day follow each other by their numbers, which are the same on all tills. One that became "PUR-1-R2" when the tills
 * met still comes before PUR-2.
 */
const LATEST_PAID = `SELECT CAST(printf('%.12g', ${PAID_FOR_ONE}) AS REAL)
  FROM purchase_items AS line CROSS JOIN purchases AS bill ON bill.id = line.purchase_id
  WHERE line.product_id = products.id AND bill.id <> ? AND lower(bill.status) IS NOT '${PURCHASE_STATUS.return}'
    AND NOT EXISTS (SELECT 1 FROM purchase_items WHERE ${SAME_BILL} AND id < line.id) AND ${PAID_FOR_ONE} > 0
  ORDER BY line.date DESC, iif(bill.reference_no GLOB '*[0-9]-R[0-9]*', instr(bill.reference_no, '-R') - 1, length(bill.reference_no)) DESC,
    bill.reference_no DESC LIMIT 1`;

/** Works the prices of items out anew. `items` is a query for their ids, `going` a bill that is about to go. */
export const priceByBills = (items: string, params: SqlParams, going = 0): SqlStatement => ({
  sql: `WITH billed AS MATERIALIZED (
      SELECT id, iif(lower(type) = 'service', 0, coalesce((${LATEST_PAID}), 0)) AS price FROM products
      WHERE id IN (${items}) AND (coalesce(cost, 0) = 0 OR cost = billed_cost)
    )
    UPDATE products SET cost = billed.price, billed_cost = billed.price, updated_at = ?
    FROM billed WHERE products.id = billed.id AND coalesce(cost, 0) <> billed.price`,
  params: [going, ...params, new Date().toISOString()],
});

/**
 * The same for the items of a bill that is stored, corrected or deleted. It runs after that. Other tills read it from the bill:
 * nobody has edited the items.
 */
export async function priceItemsOf(
  exec: ErpExecutor,
  { before, after }: { before?: LedgerSource; after?: LedgerDraft },
): Promise<SqlStatement[]> {
  const lines: Pick<LedgerLine, 'itemId'>[] = after?.docKey === 'purchase-bills' ? [...after.items] : [];
  if (before?.table === 'purchases')
    lines.push(
      ...(await exec.query<Pick<LedgerLine, 'itemId'>>(
        'SELECT product_id AS itemId FROM purchase_items WHERE purchase_id = ?',
        [before.pk],
      )),
    );
  return lines.length > 0 ? quietly([priceByBills(...amongIds(lines.map(({ itemId }) => itemId)))]) : [];
}

export const amongIds = (ids: readonly number[]): [items: string, params: SqlParams] => [
  'SELECT value FROM json_each(?)',
  [JSON.stringify(ids)],
];
