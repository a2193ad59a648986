// What one record consists of: a row with those that belong to it. New columns of these tables are shared as well.
import type { TableName } from '../../db/rows';
import { TABLES } from '../../db/tables';
import type { Table } from '../../db/tables/table';
import { LOAN_ENTRY_TYPE } from '../../erp/codes';
import { LEG_OF, LOAN_SETTLEMENT_PENDING as LEG_OF_LOAN } from '../unsent';

interface Form {
  /** The columns that hold the key of another record. */
  names?: Readonly<Record<string, RecordTable>>;
  /** The rows that belong to it, by their table. */
  parts?: Readonly<Partial<Record<TableName, Part>>>;
}

export interface Part extends Form {
  /** The column that holds the key of the row that it belongs to. */
  of: string;
  /** Where rows of several owners share a table. */
  only?: string;
  /** The column by which a row is called. Two tills' edits of the list then both hold where they changed other rows. */
  called?: string;
}

interface RecordForm extends Form {
  /** Where a table also holds parts of other records. */
  only?: string;
  /** Two tills' edits of a record that others name both hold where they changed other fields. These only make sense together. */
  together?: readonly (readonly string[])[];
}

const leg = (only: string): { bank_go: Part } => ({ bank_go: { of: 'item_id', only, names: { a_id: 'accounts' } } });
const line = (of: string): Part => ({ of, names: { product_id: 'products', product_unit_id: 'units' } });
const payments = (of: string): Part => ({
  of,
  names: { customer_id: 'companies', supplier_id: 'companies' },
  parts: leg(LEG_OF.payments),
});

/** In the order in which they are sent: what others name goes first. */
const FORMS = {
  // Before the bills that they are about, or the till that comes to know of one by the bill would tell it again.
  differences: {},
  units: {},
  unit_conversions: { names: { big_unit_id: 'units', small_unit_id: 'units' } },
  categories: { names: { parent_id: 'categories' } },
  brands: {},
  companies: { together: [['identity_type', 'id_no']] },
  accounts: {},
  expense_categories: { names: { parent_id: 'expense_categories', account_id: 'accounts' } },
  products: {
    names: {
      category_id: 'categories',
      brand: 'brands',
      unit: 'units',
      sale_unit: 'units',
      purchase_unit: 'units',
      secondary_unit_id: 'units',
    },
    parts: {
      product_barcodes: { of: 'product_id', called: 'product_code' },
      product_bom_items: { of: 'product_id', names: { raw_material_id: 'products' } },
      product_batches: { of: 'product_id', called: 'batch_no' },
      product_serials: { of: 'product_id', called: 'serial_no' },
    },
    together: [
      ['price', 'mrp', 'mrp_disc_percent'],
      ['wholesale_price', 'min_wholesale_qty', 'is_wholesale_enabled'],
      ['unit', 'sale_unit', 'purchase_unit', 'secondary_unit_id', 'conversion_rate'],
      ['cost', 'billed_cost'],
    ],
  },
  purchases: {
    names: { supplier_id: 'companies' },
    parts: { purchase_items: line('purchase_id'), payments: payments('purchase_id') },
  },
  sales: {
    names: { customer_id: 'companies' },
    parts: { sale_items: line('sale_id'), payments: payments('sale_id') },
  },
  quotes: {
    names: { customer_id: 'companies', supplier_id: 'companies' },
    parts: { quote_items: line('quote_id') },
  },
  adjustments: { parts: { adjustment_items: { of: 'adjustment_id', names: { product_id: 'products' } } } },
  expenses: { names: { category_id: 'expense_categories', brand_id: 'brands' }, parts: leg(LEG_OF.expenses) },
  deposits: { names: { company_id: 'companies' }, parts: leg(LEG_OF.deposits) },
  payments: {
    only: 'coalesce(payments.sale_id, payments.purchase_id) IS NULL',
    names: { customer_id: 'companies', supplier_id: 'companies' },
    parts: leg(LEG_OF.payments),
  },
  bank_go: {
    only: `coalesce(bank_go.type, ${LOAN_ENTRY_TYPE}) = ${LOAN_ENTRY_TYPE}`,
    names: { a_id: 'accounts' },
    parts: leg(LEG_OF_LOAN),
  },
  fiscal_year_closes: {},
} as const satisfies Partial<Record<TableName, unknown>>;

export type RecordTable = keyof typeof FORMS;

export const FORM: Readonly<Record<RecordTable, RecordForm>> = FORMS;
export const RECORD_TABLES = Object.keys(FORMS) as readonly RecordTable[];

const isClosing = ({ table }: { table: RecordTable }): number => Number(table === 'fiscal_year_closes');

/** What is named goes before what names it, and is deleted after it. A year is closed after all that was done before. */
export const IN_TURN = [
  ...RECORD_TABLES.map((table) => ({ table, gone: 0 })),
  ...RECORD_TABLES.toReversed().map((table) => ({ table, gone: 1 })),
].toSorted((one, other) => isClosing(one) - isClosing(other));

export const isRecordTable = (table: unknown): table is RecordTable => Object.hasOwn(FORMS, String(table));

/** A column that names other records, in the rows of a table or in parts of them. */
interface Place {
  by: RecordTable;
  place: TableName;
  column: string;
  /** SQL for those rows, joined with the parts down to the column. */
  from: string;
  /** The column's name in that. */
  named: string;
}

export function placesNaming(table: RecordTable): Place[] {
  const search = (
    by: RecordTable,
    { names = {}, parts = {} }: Form,
    place: TableName,
    from: string,
    row: string,
  ): Place[] => [
    ...Object.entries(names).flatMap(([column, other]) =>
      other === table ? { by, place, column, from, named: `${row}.${column}` } : [],
    ),
    ...(Object.entries(parts) as [TableName, Part][]).flatMap(([part, form]) => {
      const own = `${row}_${part}`;
      const only = form.only ? ` AND ${form.only.replaceAll(`${part}.`, `${own}.`)}` : '';
      return search(
        by,
        form,
        part,
        `${from} CROSS JOIN ${part} AS ${own} ON ${own}.${form.of} = ${row}.id${only}`,
        own,
      );
    }),
  ];
  return RECORD_TABLES.flatMap((by) => search(by, FORM[by], by, by, by));
}

const NAMED = new Set(RECORD_TABLES.filter((table) => placesNaming(table).length > 0));

/** Whether other records name those of a table. */
export const isNamed = (table: RecordTable): boolean => NAMED.has(table);

/** Whether two tills' changes both hold: of what others name, and of a count, which each corrects by what it had moved before. */
export const isJoined = (table: RecordTable): boolean => isNamed(table) || table === 'adjustments';

/** Columns that mean something on one till only, and a card's check digits, which must not be stored. */
export const OWN_COLUMNS =
  'sync remote_id synced_last_updated synced_image edited_at lines_edited only_shares_moved cvv'.split(' ');

/** Also those that follow from other records. Stock, balances and what is paid of a bill are worked out in `figures.ts`. */
const NOT_SHARED = new Set([
  ...[...OWN_COLUMNS, 'first_id', 'unsent', 'updated_at', 'last_updated'],
  ...['products.quantity', 'accounts.a_balance', 'purchases.paid', 'purchases.payment_status'],
]);

/** The shared columns of a table, each with the value that a row has unless it says another. */
export function sharedColumns(table: TableName): ReadonlyMap<string, string | number | null> {
  const known = columnsKnown.get(table);
  if (known) return known;
  const shared = new Map<string, string | number | null>();
  for (const [name, type] of columnsOf(table))
    if (!NOT_SHARED.has(name) && !NOT_SHARED.has(`${table}.${name}`)) shared.set(name, usualValue(type));
  columnsKnown.set(table, shared);
  return shared;
}

/** All columns of a table but its key, each with its type. */
export function columnsOf(table: TableName): [name: string, type: string][] {
  const { columns, later = {} }: Table = TABLES[table];
  return [columns, ...Object.values(later).map((added) => added.columns ?? {})]
    .flatMap((declared) => Object.entries(declared))
    .filter(([, type]) => !type.includes('PRIMARY KEY'));
}

const columnsKnown = new Map<TableName, ReadonlyMap<string, string | number | null>>();

function usualValue(type: string): string | number | null {
  const [, text, number] = / DEFAULT (?:'([^']*)'|(-?[\d.]+))/.exec(type) ?? [];
  if (text !== undefined) return text;
  if (number !== undefined) return Number(number);
  if (!type.includes('NOT NULL')) return null;
  return type.startsWith('TEXT') ? '' : 0;
}
