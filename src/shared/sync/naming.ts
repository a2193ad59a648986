// Which rows name which others. A record that the cloud has deleted gets a new cloud id when it comes back, and every row
// that names it has to tell the cloud so.
import { purchasesNamedIn } from '../erp/notes';
import { keyOf, type SyncedTable } from './sharing';
import { LEG_OF } from './unsent';

/** The columns that hold the key of another row, and the table of that row. */
export const NAMED: Readonly<Partial<Record<SyncedTable, Readonly<Record<string, SyncedTable>>>>> = {
  categories: { parent_id: 'categories' },
  bank_go: { a_id: 'accounts' },
  expense_categories: { parent_id: 'expense_categories', account_id: 'accounts' },
  products: {
    category_id: 'categories',
    brand: 'brands',
    unit: 'units',
    sale_unit: 'units',
    purchase_unit: 'units',
    secondary_unit_id: 'units',
  },
  expenses: { category_id: 'expense_categories', brand_id: 'brands', purchase_id: 'purchases' },
  sales: { customer_id: 'companies' },
  purchases: { supplier_id: 'companies' },
  payments: { sale_id: 'sales', purchase_id: 'purchases', customer_id: 'companies', supplier_id: 'companies' },
  deposits: { company_id: 'companies' },
  quotes: { customer_id: 'companies', supplier_id: 'companies' },
};

/** The lines of the documents whose lines name items that can be deleted. */
export const LINES = {
  sales: ['sale_items', 'sale_id'],
  purchases: ['purchase_items', 'purchase_id'],
  quotes: ['quote_items', 'quote_id'],
} as const;

/** The cloud gives such a row an id of its own, once it is sent. */
const isUnknown = (table: SyncedTable): string => `${table}.sync = 0 AND ${table}.remote_id IS NULL`;

const unknownIn = (table: SyncedTable): string => `SELECT ${keyOf(table)} FROM ${table} WHERE ${isUnknown(table)}`;

const legInUnknownAccount = (owner: keyof typeof LEG_OF): string =>
  `SELECT item_id FROM bank_go WHERE ${LEG_OF[owner]} AND a_id IN (${unknownIn('accounts')})`;

/** The condition for rows that name one which the cloud doesn't know, by themselves, in a line or in a money leg. */
export function namesUnknown(table: SyncedTable): string {
  const ways = Object.entries(NAMED[table] ?? {}).map(([column, of]) => `${table}.${column} IN (${unknownIn(of)})`);
  if (table === 'sales' || table === 'purchases' || table === 'quotes') {
    const [lines, document] = LINES[table];
    ways.push(`${table}.id IN (SELECT ${document} FROM ${lines} WHERE product_id IN (${unknownIn('products')}))`);
  }
  if (table === 'sales' || table === 'purchases') {
    const [, document] = LINES[table];
    ways.push(`${table}.id IN (SELECT ${document} FROM payments WHERE id IN (${legInUnknownAccount('payments')}))`);
  }
  if (table === 'payments' || table === 'deposits' || table === 'expenses')
    ways.push(`${table}.id IN (${legInUnknownAccount(table)})`);
  if (table === 'deposits')
    ways.push(`EXISTS (${purchasesNamedIn('deposits.note')} AND atom IN (${unknownIn('purchases')}))`);
  return ways.length > 0 ? `(${ways.join(' OR ')})` : '0';
}
