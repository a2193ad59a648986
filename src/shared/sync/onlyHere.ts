import type { ErpExecutor } from '../db/executor';
import type { TableName } from '../db/rows';
import { linkedCloudBooks } from './cloudBooks';
import { LEG_OF } from './unsent';

/** Data that is never sent to any cloud service: its name in the shop's words, and the rows that hold it. */
const ONLY_HERE = {
  batches: 'product_batches',
  'serial numbers': 'product_serials',
  recipes: 'product_bom_items',
  'closed years': 'fiscal_year_closes',
  'fiscal numbers': "sales WHERE tax_authority_status <> 'not_applicable'",
};

/** Data that is sent only to a service with the protocol extensions. */
const ONLY_WITH_EXTENSIONS = {
  'extra barcodes': 'product_barcodes',
  'notes on sales': "sales WHERE note <> ''",
  'tax rates on sales':
    'sales WHERE CAST(order_tax_id AS REAL) <> 0 OR id IN (SELECT sale_id FROM sale_items WHERE item_tax <> 0)',
  'details of sold items':
    "sale_items WHERE serial_no <> '' OR batch_no <> '' OR expiry_date <> '' OR mfg_date <> '' OR discount_percentage <> 0",
  'cash and bank entries for purchases and expenses': `bank_go WHERE ${LEG_OF.expenses}
    OR (${LEG_OF.payments} AND item_id IN (SELECT id FROM payments WHERE purchase_id IS NOT NULL))`,
};

/** Names the data in these books that no sync would bring back after they were emptied. */
export async function heldOnlyHere(exec: ErpExecutor): Promise<string[]> {
  const uncarried = { ...ONLY_HERE, ...((await linkedCloudBooks(exec)) === null && ONLY_WITH_EXTENSIONS) };
  const held: string[] = [];
  for (const [name, rows] of Object.entries(uncarried)) if (await hasAny(exec, rows)) held.push(name);
  return held;
}

/** Whether any of these tables has a row that the cloud has taken. */
export async function hasSentAny(exec: ErpExecutor, tables: Iterable<TableName>): Promise<boolean> {
  for (const table of tables) if (await hasAny(exec, `${table} WHERE remote_id IS NOT NULL`)) return true;
  return false;
}

const hasAny = async (exec: ErpExecutor, rows: string): Promise<boolean> =>
  (await exec.query(`SELECT 1 FROM ${rows} LIMIT 1`)).length > 0;
