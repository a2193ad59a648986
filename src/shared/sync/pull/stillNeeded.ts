// Another till may delete a customer to whom this one has just sold on credit, or an account into which it has just been
// paid. Sent without that name, nobody would know who owes the money. So this till keeps the record, as a new one.
import type { ErpExecutor } from '../../db/executor';
import { LINES, NAMED } from '../naming';
import { SYNCED, isSyncedTable, keyOf, type SyncedTable } from '../sharing';
import { isNew } from '../unsent';

const KEPT: readonly SyncedTable[] = [
  'companies',
  'categories',
  'brands',
  'accounts',
  'products',
  'expense_categories',
];

/** Keeps a record that another till has deleted, if unsent work names it. */
export async function keepIfNeeded(exec: ErpExecutor, table: SyncedTable, key: number): Promise<boolean> {
  if (!KEPT.includes(table)) return false;
  const uses = usesOf(table).map((use) => `EXISTS (SELECT 1 FROM ${use})`);
  const used = await exec.query(`SELECT 1 FROM (SELECT ? AS key) AS named WHERE ${uses.join(' OR ')}`, [key]);
  if (used.length === 0) return false;
  await exec.writeTx([
    { sql: `UPDATE ${table} SET remote_id = NULL, sync = 0 WHERE ${keyOf(table)} = ?`, params: [key] },
  ]);
  return true;
}

/** The rows yet to be sent that name a record of this table. */
function usesOf(named: SyncedTable): string[] {
  if (named === 'products')
    return Object.entries({ ...LINES, adjustments: ['adjustment_items', 'adjustment_id'] } as const).map(
      ([table, [lines, document]]) =>
        `${lines} JOIN ${table} ON ${table}.id = ${lines}.${document} WHERE product_id = named.key AND ${isSyncedTable(table) ? isNew(table) : 0}`,
    );
  return Object.keys(SYNCED)
    .filter(isSyncedTable)
    .flatMap((table) =>
      Object.entries(NAMED[table] ?? {})
        .filter(([, of]) => of === named)
        .map(([column]) => `${table} WHERE ${column} = named.key AND ${unsentIn(table, named)}`),
    );
}

function unsentIn(table: SyncedTable, named: SyncedTable): string {
  // No page shows the expenses of a category that is gone, though they have cost money.
  if (named === 'expense_categories' && table === 'expenses') return '1';
  // The leg of a payment is sent with it, and isn't new by itself.
  return table === 'bank_go' ? 'bank_go.sync = 0' : isNew(table);
}
