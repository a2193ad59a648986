// Another till may delete a customer to whom this one has just sold on credit, or an account into which it has just been
// paid. Sent without that name, nobody would know who owes the money. So this till keeps the record, as a new one.
import type { ErpExecutor } from '../../db/executor';
import { keyOf, type SyncedTable } from '../sharing';
import { isNew } from '../unsent';

/** For each kind of record, the tables that can name one, and by which columns. */
const USES: Partial<Record<SyncedTable, readonly [SyncedTable, string][]>> = {
  companies: [
    ['sales', 'customer_id'],
    ['purchases', 'supplier_id'],
    ['deposits', 'company_id'],
    ['payments', 'customer_id, supplier_id'],
    ['quotes', 'customer_id, supplier_id'],
  ],
  categories: [
    ['products', 'category_id'],
    ['categories', 'parent_id'],
  ],
  brands: [
    ['products', 'brand'],
    ['expenses', 'brand_id'],
  ],
  accounts: [['bank_go', 'a_id']],
  expense_categories: [['expenses', 'category_id']],
  products: [
    ['sales', 'SELECT product_id FROM sale_items WHERE sale_id = sales.id'],
    ['purchases', 'SELECT product_id FROM purchase_items WHERE purchase_id = purchases.id'],
    ['quotes', 'SELECT product_id FROM quote_items WHERE quote_id = quotes.id'],
    ['adjustments', 'SELECT product_id FROM adjustment_items WHERE adjustment_id = adjustments.id'],
  ],
};

function unsentIn(table: SyncedTable, named: SyncedTable): string {
  // No page shows the expenses of a category that is gone, though they have cost money. So all of them count.
  if (named === 'expense_categories') return '1';
  // The leg of a payment is sent with it, and isn't new by itself.
  return table === 'bank_go' ? 'bank_go.sync = 0' : isNew(table);
}

/** Keeps a record that another till has deleted, if unsent work names it. */
export async function keepIfNeeded(exec: ErpExecutor, table: SyncedTable, key: number): Promise<boolean> {
  const uses = (USES[table] ?? []).map(
    ([user, columns]) => `SELECT 1 FROM ${user} WHERE ${unsentIn(user, table)} AND ? IN (${columns})`,
  );
  const isUsed =
    uses.length > 0 &&
    (
      await exec.query(
        `${uses.join(' UNION ALL ')} LIMIT 1`,
        uses.map(() => key),
      )
    ).length > 0;
  if (isUsed)
    await exec.writeTx([
      { sql: `UPDATE ${table} SET remote_id = NULL, sync = 0 WHERE ${keyOf(table)} = ?`, params: [key] },
    ]);
  return isUsed;
}
