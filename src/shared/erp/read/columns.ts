import type { ErpExecutor } from '../../db/executor';
import type { ColumnName, Row, TableName } from '../../db/rows';
import { STORED_PARTY_COLUMNS } from '../../records/parties';
import { among, type Keys } from './reading';

/** The stored columns that the books are made of. A change of any other column doesn't show in them. */
export const BOOK_COLUMNS = {
  sales: [
    'id',
    'date',
    'reference_no',
    'customer_id',
    'customer',
    'note',
    'total',
    'total_discount',
    'total_tax',
    'order_tax_id',
    'grand_total',
    'paid',
    'sale_status',
    'paymentmethod',
    'tax_authority_status',
    'tax_authority_invoice_no',
    'tax_authority_error',
    'tax_authority_total',
    'tax_authority_tax',
  ],
  sale_items: [
    'sale_id',
    'product_id',
    'quantity',
    'product_unit_id',
    'base_quantity',
    'unit_price',
    'net_unit_price',
    'batch_no',
    'serial_no',
    'expiry_date',
    'mfg_date',
    'tax_rate_id',
    'tax',
    'item_tax',
    'discount_percentage',
    'item_discount',
  ],
  purchases: [
    'id',
    'date',
    'reference_no',
    'supplier_id',
    'supplier',
    'note',
    'total',
    'total_discount',
    'total_tax',
    'order_tax_id',
    'grand_total',
    'paid',
    'status',
  ],
  purchase_items: [
    'purchase_id',
    'product_id',
    'quantity',
    'product_unit_id',
    'base_quantity',
    'unit_cost',
    'net_unit_cost',
  ],
  deposits: ['id', 'date', 'company_id', 'amount', 'paid_by', 'note', 'type', 'v_no'],
  quotes: [
    'id',
    'date',
    'reference_no',
    'customer_id',
    'customer',
    'supplier_id',
    'supplier',
    'note',
    'staff_note',
    'total',
    'total_discount',
    'total_tax',
    'order_tax_id',
    'grand_total',
    'status',
  ],
  quote_items: [
    'quote_id',
    'product_id',
    'quantity',
    'product_unit_id',
    'base_quantity',
    'unit_price',
    'net_unit_price',
  ],

  products: [
    'id',
    'name',
    'type',
    'category_id',
    'unit',
    'sale_unit',
    'purchase_unit',
    'secondary_unit_id',
    'conversion_rate',
    'brand',
    'price',
    'cost',
    'quantity',
    'code',
    'pct_code',
    'model_number',
    'size',
    'box_barcode',
    'barcode_symbology',
    'pack_quantity',
    'pack_sale_price',
    'pack_cost',
    'mrp',
    'mrp_disc_percent',
    'is_wholesale_enabled',
    'wholesale_price',
    'min_wholesale_qty',
    'expiry_date',
    'mfg_date',
    'product_details',
    'cf1',
    'cf2',
    'cf3',
    'image',
  ],
  warehouses_products: ['product_id', 'quantity'],
  product_barcodes: ['product_id', 'product_code'],
  product_bom_items: [
    'id',
    'product_id',
    'line_type',
    'raw_material_id',
    'label',
    'qty',
    'price_per_unit',
    'cost',
    'sort_order',
  ],
  product_batches: ['id', 'product_id', 'batch_no', 'qty', 'sort_order'],
  product_serials: ['id', 'product_id', 'serial_no', 'sort_order'],
  adjustment_items: ['id', 'adjustment_id', 'product_id', 'quantity', 'type', 'warehouse_id'],
  adjustments: ['id', 'date', 'reference_no', 'reason', 'note'],

  companies: ['id', ...STORED_PARTY_COLUMNS, 'city', 'state', 'postal_code', 'country'],
  categories: ['id', 'name'],
  units: ['id', 'name', 'code'],
  unit_conversions: ['id', 'big_unit_id', 'small_unit_id', 'factor'],
  brands: ['id', 'name'],
  expense_categories: ['id', 'name'],

  expenses: ['id', 'date', 'reference', 'note', 'amount', 'paid_by', 'category_id'],
  accounts: ['a_id', 'a_title', 'a_name', 'a_account', 'a_balance', 'a_type'],
  bank_go: ['id', 'a_id', 'timestamp', 'price', 'notes', 'source', 'type', 'item_id'],
  payments: [
    'id',
    'date',
    'sale_id',
    'purchase_id',
    'supplier_id',
    'customer_id',
    'cheque_no',
    'reference_no',
    'amount',
    'note',
    'type',
    'paid_by',
  ],
  fiscal_year_closes: ['id', 'period_start', 'period_end'],
} as const satisfies { [T in TableName]?: readonly ColumnName<T>[] };

export type BookTable = keyof typeof BOOK_COLUMNS;

/** The keys of the records that were written, by their table. */
export type Touched = ReadonlyMap<BookTable, readonly number[]>;

/** A row of one of these tables with the columns that the books need. */
export type Stored<T extends BookTable> = Pick<Row<T>, (typeof BOOK_COLUMNS)[T][number] & keyof Row<T>>;

/** The columns as a SELECT lists them. */
export const columnsOf = (table: BookTable): string =>
  BOOK_COLUMNS[table].map((column) => `${table}.${column}`).join(', ');

/** Runs a SELECT for the given keys of one column only, or for all. */
export function rowsFor<R extends object>(
  exec: ErpExecutor,
  keys: Keys | undefined,
  query: { select: string; key: string; where?: string; order?: string },
): Promise<R[]> {
  const { condition, values } = among(query.key, keys);
  return exec.query<R>(
    `SELECT ${query.select} WHERE ${query.where ?? 'TRUE'} AND ${condition} ${query.order ?? ''}`,
    values,
  );
}
