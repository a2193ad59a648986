/*
 * One table of column names decides what is read from the database for the books. The row type
 * `Stored` and the column list of `columnsOf` both derive from it, so a column added here reaches
 * the SELECT and the type together, and one left out is missing from both. The `satisfies` clause
 * makes a misspelt table or column fail to compile. `rowsFor` then runs a query for some keys or
 * for all, with the same SQL around it in both cases.
 */
import { words } from '#basics/words';
import type { ErpExecutor } from '../../db/executor';
import type { ColumnName, Row, TableName } from '../../db/rows';
import { STORED_PARTY_COLUMNS } from '../../records/parties';
import { among, type Keys } from './reading';

/** The stored columns that the books are made of. A change of any other column doesn't show in them. */
export const BOOK_COLUMNS = {
  sales: words(
    'id date reference_no customer_id customer note total total_discount total_tax order_tax_id grand_total paid',
    'sale_status paymentmethod tax_authority_status tax_authority_invoice_no tax_authority_error',
    'tax_authority_total tax_authority_tax phone_no_walk_in',
  ),
  sale_items: words(
    'sale_id product_id quantity product_unit_id base_quantity sold_quantity sold_unit mrp unit_price net_unit_price',
    'batch_no serial_no expiry_date mfg_date tax_rate_id tax item_tax discount_percentage item_discount',
  ),
  purchases: words(
    'id date reference_no supplier_id supplier note total total_discount total_tax order_tax_id grand_total paid',
    'status',
  ),
  purchase_items: words(
    'purchase_id product_id quantity product_unit_id base_quantity sold_quantity sold_unit mrp unit_cost',
    'net_unit_cost serial_no tax item_tax',
  ),
  deposits: words('id date company_id amount paid_by note type v_no'),
  quotes: words(
    'id date reference_no customer_id customer supplier_id supplier note staff_note total total_discount',
    'total_tax order_tax_id grand_total status',
  ),
  quote_items: words(
    'quote_id product_id quantity product_unit_id base_quantity sold_quantity sold_unit mrp unit_price net_unit_price',
  ),

  products: words(
    'id name type category_id unit sale_unit purchase_unit secondary_unit_id conversion_rate brand price cost',
    'quantity code pct_code model_number size box_barcode barcode_symbology pack_quantity pack_sale_price',
    'pack_cost mrp mrp_disc_percent is_wholesale_enabled wholesale_price min_wholesale_qty expiry_date mfg_date',
    'product_details cf1 cf2 cf3 image',
  ),
  warehouses_products: words('product_id quantity'),
  product_barcodes: words('product_id product_code'),
  product_bom_items: words(
    'id product_id line_type raw_material_id label qty in_second_unit price_per_unit cost sort_order',
  ),
  product_batches: words('id product_id batch_no qty sort_order'),
  product_serials: words('id product_id serial_no sort_order'),
  adjustment_items: words('id adjustment_id product_id quantity type warehouse_id'),
  adjustments: words('id date reference_no reason note'),

  companies: ['id', ...STORED_PARTY_COLUMNS, 'city', 'state', 'postal_code', 'country'],
  categories: words('id name'),
  units: words('id name code'),
  unit_conversions: words('id big_unit_id small_unit_id factor'),
  brands: words('id name'),
  expense_categories: words('id name'),

  expenses: words('id date reference note amount paid_by category_id'),
  accounts: words('a_id a_title a_name a_account a_balance a_type'),
  bank_go: words('id a_id timestamp price notes source type item_id'),
  payments: words(
    'id date sale_id purchase_id supplier_id customer_id cheque_no reference_no amount note type paid_by',
  ),
  fiscal_year_closes: words('id period_start period_end'),
} as const satisfies { [T in TableName]?: readonly ColumnName<T>[] };

/**
 * Derived from the keys above, so a table listed there can at once be used in `Touched`, `Stored`
 * and `columnsOf`, and any other table name is a type error.
 */
export type BookTable = keyof typeof BOOK_COLUMNS;

/** The keys of the records that were written, by their table. */
export type Touched = ReadonlyMap<BookTable, readonly number[]>;

/** A row of one of these tables with the columns that the books need. */
export type Stored<T extends BookTable> = Pick<Row<T>, (typeof BOOK_COLUMNS)[T][number] & keyof Row<T>>;

/** The columns as a SELECT lists them. */
export const columnsOf = (table: BookTable, leftOut?: string): string =>
  BOOK_COLUMNS[table].flatMap((column) => (column === leftOut ? [] : `${table}.${column}`)).join(', ');

/** Runs a SELECT for the given keys of one column only, or for all. */
export function rowsFor<R extends object>(
  exec: ErpExecutor,
  keys: Keys | undefined,
  query: { select: string; key: string; where?: string; order?: string },
): Promise<R[]> {
  // The caller's `select` holds everything up to the WHERE, its FROM and joins included, and
  // `order` brings its own ORDER BY. TRUE stands in for a missing `where`, so that the AND after
  // it stays valid. A `where` with an OR at its top level needs its own brackets: in `a OR b AND
  // keys`, AND binds tighter, and rows that match `a` would come back whatever their key. The
  // bound values are those of the key condition alone, so the other parts can't have placeholders
  // of their own.
  const { condition, values } = among(query.key, keys);
  return exec.query<R>(
    `SELECT ${query.select} WHERE ${query.where ?? 'TRUE'} AND ${condition} ${query.order ?? ''}`,
    values,
  );
}
