import { isAny, type ErpExecutor } from '../db/executor';
import type { TableName } from '../db/rows';
import { linkedCloudBooks } from './cloudBooks';
import { NOT_SENT } from './sharing';
import { LEG_OF } from './unsent';

/** Where a sale stands with the tax authority. */
export const TAX_COLUMNS = [
  'tax_authority_status',
  'tax_authority_invoice_no',
  'tax_authority_error',
  'tax_authority_total',
  'tax_authority_tax',
] as const;

/** What only TAVO's own service gets: its name in the shop's words, and the rows that hold it. */
const ONLY_HERE = {
  ...Object.fromEntries(
    Object.entries(NOT_SENT).flatMap(([table, sharing]) =>
      sharing.kind === 'onlyHere' ? [[sharing.called, table]] : [],
    ),
  ),
  'fiscal numbers': "sales WHERE tax_authority_status <> 'not_applicable'",
  'notes on sales': "sales WHERE note <> ''",
  'phone numbers on sales': "sales WHERE phone_no_walk_in <> ''",
  'tax rates on sales':
    'sales WHERE CAST(order_tax_id AS REAL) <> 0 OR id IN (SELECT sale_id FROM sale_items WHERE item_tax <> 0)',
  'tax rates on purchase returns': "purchase_items WHERE tax <> ''",
  'serial numbers on purchases': "purchase_items WHERE serial_no <> ''",
  'details of sold items':
    "sale_items WHERE serial_no <> '' OR batch_no <> '' OR expiry_date <> '' OR mfg_date <> '' OR discount_percentage <> 0 OR sold_quantity <> 0",
  'cash and bank entries for purchases and expenses': `bank_go WHERE ${LEG_OF.expenses}
    OR (${LEG_OF.payments} AND item_id IN (SELECT id FROM payments WHERE purchase_id IS NOT NULL))`,
};

type LineColumns = 'base_quantity' | 'sold_quantity' | 'sold_unit' | 'mrp';

/** The columns that these lists name, and what a line moves. The compiler asks for all others in what is sent. */
export interface NotAlwaysSent {
  sales: 'note' | 'phone_no_walk_in' | 'order_tax_id' | (typeof TAX_COLUMNS)[number];
  sale_items: 'serial_no' | 'batch_no' | 'expiry_date' | 'mfg_date' | 'discount_percentage' | 'tax' | LineColumns;
  purchase_items: 'serial_no' | 'tax' | LineColumns;
  quote_items: LineColumns;
}

/** Names the data in these books that no sync would bring back after they were emptied. */
export async function heldOnlyHere(exec: ErpExecutor): Promise<string[]> {
  if ((await linkedCloudBooks(exec)) !== null) return [];
  const held: string[] = [];
  for (const [name, rows] of Object.entries(ONLY_HERE)) if (await isAny(exec, rows)) held.push(name);
  return held;
}

/** Whether any of these tables has a row that the cloud has taken. */
export async function hasSentAny(exec: ErpExecutor, tables: Iterable<TableName>): Promise<boolean> {
  for (const table of tables) if (await isAny(exec, `${table} WHERE remote_id IS NOT NULL`)) return true;
  return false;
}
