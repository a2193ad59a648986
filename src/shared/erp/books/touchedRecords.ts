import { groupBy } from '#basics/parts';
import { DEPOSIT_LEG_TYPE, EXPENSE_LEG_TYPE, IS_CHEQUE, MONEY_LEG_TYPE } from '../codes';
import { purchasesNamedIn } from '../notes';
import { BOOK_COLUMNS, type BookTable, type Touched } from '../read/columns';
import type { BooksExecutor } from './executor';

/** The tables whose rows each make one record of the books. Rows of the other tables are parts of such a record. */
type RecordTable = Exclude<
  BookTable,
  | 'sale_items'
  | 'purchase_items'
  | 'quote_items'
  | 'warehouses_products'
  | 'product_barcodes'
  | 'product_bom_items'
  | 'product_batches'
  | 'product_serials'
  | 'adjustments'
>;

/** Queries for the keys of the records that show a row of a table. A record shows its own row. */
type ShownIn<Table> = Partial<Record<RecordTable, string>> &
  (Table extends RecordTable ? Record<Table, string> : unknown);

/** Which records show a row, for each table. `ROW` stands for the row before or after a change. */
const SHOWN_IN: { [Table in BookTable]: ShownIn<Table> } = {
  // A cheque goes the other way when its document is a return. An item shows which of its serial numbers are sold.
  sales: {
    sales: 'SELECT ROW.id',
    payments: chequesOf('sale_id'),
    products: "SELECT product_id FROM sale_items WHERE sale_id = ROW.id AND serial_no <> ''",
  },
  sale_items: { sales: 'SELECT ROW.sale_id', products: "SELECT ROW.product_id WHERE ROW.serial_no <> ''" },
  purchases: {
    purchases: 'SELECT ROW.id',
    payments: chequesOf('purchase_id'),
    products: "SELECT product_id FROM purchase_items WHERE purchase_id = ROW.id AND serial_no <> ''",
  },
  purchase_items: { purchases: 'SELECT ROW.purchase_id', products: "SELECT ROW.product_id WHERE ROW.serial_no <> ''" },
  deposits: {
    deposits: 'SELECT ROW.id',
    // A purchase shows what payments to the supplier have paid of it, which their notes tell.
    purchases: purchasesNamedIn('ROW.note'),
    // The money entry of a payment shows its number.
    bank_go: `SELECT id FROM bank_go WHERE item_id = ROW.id AND type = ${DEPOSIT_LEG_TYPE}`,
    // A cheque has cleared as long as its payment is there.
    payments: "SELECT key FROM records WHERE uid = ROW.made_from AND record_table = 'payments'",
  },
  quotes: { quotes: 'SELECT ROW.id' },
  quote_items: { quotes: 'SELECT ROW.quote_id' },

  // A bill of materials shows the base unit of each material.
  products: {
    products: 'SELECT ROW.id UNION ALL SELECT product_id FROM product_bom_items WHERE raw_material_id = ROW.id',
  },
  warehouses_products: { products: 'SELECT ROW.product_id' },
  product_barcodes: { products: 'SELECT ROW.product_id' },
  product_bom_items: { products: 'SELECT ROW.product_id' },
  product_batches: { products: 'SELECT ROW.product_id' },
  product_serials: { products: 'SELECT ROW.product_id' },
  adjustment_items: { adjustment_items: 'SELECT ROW.id' },
  adjustments: { adjustment_items: 'SELECT id FROM adjustment_items WHERE adjustment_id = ROW.id' },

  companies: { companies: 'SELECT ROW.id' },
  // The items of a category or brand show it only while it is there.
  categories: { categories: 'SELECT ROW.id', products: 'SELECT id FROM products WHERE category_id = ROW.id' },
  units: { units: 'SELECT ROW.id' },
  unit_conversions: { unit_conversions: 'SELECT ROW.id' },
  brands: { brands: 'SELECT ROW.id', products: 'SELECT id FROM products WHERE brand = ROW.id' },
  expense_categories: { expense_categories: 'SELECT ROW.id' },

  expenses: { expenses: 'SELECT ROW.id' },
  accounts: { accounts: 'SELECT ROW.a_id' },
  bank_go: {
    bank_go: 'SELECT ROW.id',
    // An account's opening balance follows from its entries.
    accounts: 'SELECT ROW.a_id',
    sales: documentPaidBy('sale_id'),
    purchases: documentPaidBy('purchase_id'),
    expenses: `SELECT ROW.item_id WHERE ROW.type = ${EXPENSE_LEG_TYPE}`,
    deposits: `SELECT ROW.item_id WHERE ROW.type = ${DEPOSIT_LEG_TYPE}`,
  },
  payments: { payments: 'SELECT ROW.id', sales: 'SELECT ROW.sale_id', purchases: 'SELECT ROW.purchase_id' },
  fiscal_year_closes: { fiscal_year_closes: 'SELECT ROW.id' },
};

/** A document shows the account that its money went to or came from. */
function documentPaidBy(document: 'sale_id' | 'purchase_id'): string {
  return `SELECT ${document} FROM payments WHERE id = ROW.item_id AND ROW.type = ${MONEY_LEG_TYPE}`;
}

/** The plus keeps SQLite from reading all cheques of the shop instead of the payments of the document. */
function chequesOf(document: 'sale_id' | 'purchase_id'): string {
  return `SELECT id FROM payments WHERE ${document} = ROW.id AND +${IS_CHEQUE}`;
}

/** By name, the triggers that note which records a change touches. */
const WATCHERS: Record<string, string> = {};
for (const [table, records] of Object.entries(SHOWN_IN)) {
  const note = (row: 'OLD' | 'NEW') =>
    Object.entries(records)
      .map(
        ([record, keys]) => `INSERT INTO touched_records SELECT '${record}', * FROM (${keys.replaceAll('ROW', row)});`,
      )
      .join(' ');
  const columns = BOOK_COLUMNS[table as BookTable].join(', ');
  WATCHERS[`${table}_inserted`] = `AFTER INSERT ON main.${table} BEGIN ${note('NEW')} END`;
  WATCHERS[`${table}_updated`] = `AFTER UPDATE OF ${columns} ON main.${table} BEGIN ${note('OLD')} ${note('NEW')} END`;
  WATCHERS[`${table}_deleted`] = `AFTER DELETE ON main.${table} BEGIN ${note('OLD')} END`;
}
// An entry is listed as one of a bank, of cash or of a loan by its account, which can arrive from the cloud after it.
for (const [name, event, row] of [
  ['opened', 'INSERT', 'NEW'],
  ['retyped', 'UPDATE OF a_type', 'NEW'],
  ['closed', 'DELETE', 'OLD'],
]) {
  const entries = `SELECT 'bank_go', id FROM bank_go WHERE a_id = ${row}.a_id`;
  WATCHERS[`account_${name}`] = `AFTER ${event} ON main.accounts BEGIN INSERT INTO touched_records ${entries}; END`;
}

/** Makes the connection note which records change, in a temporary table. A failed write takes its notes back. */
export const watchRecords = (exec: BooksExecutor): Promise<void> =>
  exec.execTemporary(
    [
      'CREATE TEMP TABLE IF NOT EXISTS touched_records (record_table TEXT NOT NULL, key INTEGER);',
      ...Object.entries(WATCHERS).map(([name, watcher]) => `CREATE TEMP TRIGGER IF NOT EXISTS ${name} ${watcher};`),
    ].join('\n'),
  );

/** Removes the triggers. Emptying the books takes many times as long when each deleted record is noted. */
export const stopWatching = (exec: BooksExecutor): Promise<void> =>
  exec.execTemporary(
    Object.keys(WATCHERS)
      .map((name) => `DROP TRIGGER IF EXISTS temp.${name};`)
      .join('\n'),
  );

/** With more changed records than this, a window is quicker to load everything anew. */
const MANY_RECORDS = 10_000;

/** The keys of the records that changed since this was last asked, or null when they are too many to tell. */
export async function takeTouched(exec: BooksExecutor): Promise<Touched | null> {
  const rows = await exec.query<{ record_table: RecordTable; key: number }>(
    'SELECT DISTINCT record_table, key FROM touched_records WHERE key IS NOT NULL LIMIT ?',
    [MANY_RECORDS + 1],
  );
  if (rows.length > 0) await exec.execTemporary('DELETE FROM touched_records');
  if (rows.length > MANY_RECORDS) return null;
  const touched = groupBy(rows, ({ record_table }) => record_table);
  return new Map([...touched].map(([table, some]) => [table, some.map(({ key }) => key)]));
}
