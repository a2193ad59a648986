/*
 * Counts stored records that name an item or a party, in SQL and without loading them. The kind
 * picks a list of queries, which run one after another, and their row counts are added up.
 */
import type { ErpExecutor } from '../../db/executor';
import { IS_CHEQUE, IS_PROFORMA } from '../codes';

/** What can be deleted though documents name it. */
export type Deletable = 'item' | 'party';

/**
 * Each query has exactly one placeholder, because countNaming binds the id alone; `? IN
 * (customer_id, supplier_id)` tests two columns with it. DISTINCT counts a bill once though three
 * of its lines hold the item.
 */
const NAMING: Record<Deletable, readonly string[]> = {
  item: [
    `SELECT DISTINCT sales.id FROM sale_items JOIN sales ON sales.id = sale_items.sale_id
      WHERE product_id = ? AND NOT ${IS_PROFORMA}`,
    'SELECT DISTINCT purchases.id FROM purchase_items JOIN purchases ON purchases.id = purchase_items.purchase_id WHERE product_id = ?',
  ],
  party: [
    'SELECT id FROM sales WHERE customer_id = ?',
    'SELECT id FROM purchases WHERE supplier_id = ?',
    'SELECT id FROM deposits WHERE company_id = ?',
    'SELECT id FROM quotes WHERE ? IN (customer_id, supplier_id)',
    `SELECT id FROM payments WHERE ${IS_CHEQUE} AND ? IN (customer_id, supplier_id)`,
  ],
};

/** How many documents name an item, or documents and cheques a party. */
export async function countNaming(exec: ErpExecutor, named: Deletable, id: number): Promise<number> {
  let count = 0;
  for (const rows of NAMING[named])
    count += (await exec.query<{ count: number }>(`SELECT count(*) AS count FROM (${rows})`, [id]))[0]?.count ?? 0;
  return count;
}
