import type { TableName } from '../../db/rows';
import { DEFAULT_WAREHOUSE_ID } from '../../erp/codes';
import type { Values } from './cloudRows';
import type { CloudList } from './pager';
import { needs, type References } from './references';

/** A list of headers, whose documents are then fetched with their lines. */
export interface DocumentList extends CloudList {
  itemsTable: TableName;
  /** Ties lines and payments to the header. */
  itemsFk: string;
  references?: References;
  /** Stored whatever the cloud says. */
  fixed?: Values;
  fixedInLines?: Values;
  /** Stored with a new row where the cloud says nothing. */
  defaults?: Values;
  lineDefaults?: Values;
  /** Columns that the protocol doesn't carry. Its null leaves them as they are. */
  kept?: readonly string[];
  keptInLines?: readonly string[];
  /** What happens to a new document whose number is taken: it is refused, or gets a suffix. */
  onClash?: 'refuse' | 'suffix';
  /** Of the documents that have payments and returns. */
  paid?: { party: 'customer_id' | 'supplier_id'; status: string };
}

const IN_WAREHOUSE = { warehouse_id: DEFAULT_WAREHOUSE_ID };

export const DOCUMENT_LISTS: readonly DocumentList[] = [
  {
    table: 'sales',
    path: '/api/sales',
    cursorFields: ['updated_at'],
    itemsTable: 'sale_items',
    itemsFk: 'sale_id',
    references: { customer_id: needs('companies', 0) },
    lineDefaults: { morning: 0, evening: 0, afternoon: 0, discount_percentage: null },
    kept: ['note', 'order_tax_id', 'total_items'],
    keptInLines: ['serial_no', 'batch_no', 'expiry_date', 'mfg_date', 'tax', 'discount_percentage'],
    onClash: 'refuse',
    paid: { party: 'customer_id', status: 'sale_status' },
  },
  {
    table: 'purchases',
    path: '/api/purchases',
    cursorFields: ['updated_at'],
    itemsTable: 'purchase_items',
    itemsFk: 'purchase_id',
    references: { supplier_id: needs('companies', 0) },
    defaults: { note: '' },
    keptInLines: ['serial_no', 'tax'],
    onClash: 'refuse',
    paid: { party: 'supplier_id', status: 'status' },
  },
  {
    table: 'adjustments',
    path: '/api/adjustments',
    cursorFields: ['updated_at', 'date'],
    itemsTable: 'adjustment_items',
    itemsFk: 'adjustment_id',
    fixed: IN_WAREHOUSE,
    fixedInLines: { ...IN_WAREHOUSE, product_name: null },
    defaults: { department_id: 1 },
  },
  {
    table: 'quotes',
    path: '/api/quotes',
    cursorFields: ['updated_at'],
    itemsTable: 'quote_items',
    itemsFk: 'quote_id',
    references: {
      customer_id: needs('companies', 0),
      supplier_id: needs('companies'),
      biller_id: { table: 'billers', missing: 'asSent', none: 0 },
    },
    fixed: IN_WAREHOUSE,
    fixedInLines: IN_WAREHOUSE,
    defaults: { customer: '', biller: '' },
    onClash: 'suffix',
  },
  {
    table: 'transfers',
    path: '/api/transfers',
    itemsTable: 'transfer_items',
    itemsFk: 'transfer_id',
    fixed: { from_warehouse_id: DEFAULT_WAREHOUSE_ID, to_warehouse_id: DEFAULT_WAREHOUSE_ID },
    fixedInLines: IN_WAREHOUSE,
  },
];
