// The part of each table that the cloud gets. A sign-out empties the books once nothing in them is unsent or held only
// here, so every table has a line in one of these two lists, and the compiler asks for that of a new one.
import type { TableName } from '../db/rows';
import { DELETED_TAVO_TYPE as DELETED, type DeletedTavoType } from '../erp/write/deletions';

interface Synced {
  key?: string;
  /** The time of the last change. Tables without one have rows that are never edited in place. */
  changedAt?: string;
  deletedAs?: readonly DeletedTavoType[];
  /** A removed row stays, with `deleted` 1, until the cloud has accepted the removal. */
  keepsRemoved?: true;
}

/** Tables whose rows are sent by themselves. `unsent.ts` has the columns that this takes, `push/tasks.ts` the tasks. */
const TABLES = {
  companies: { changedAt: 'last_updated', deletedAs: [DELETED.party] },
  categories: { changedAt: 'updated_at', deletedAs: [DELETED.category] },
  units: { changedAt: 'last_updated' },
  brands: { changedAt: 'last_updated', deletedAs: [DELETED.brand] },
  accounts: { key: 'a_id', changedAt: 'updated_at', deletedAs: [DELETED.bankAccount] },
  bank_go: { deletedAs: [DELETED.moneyTxn, DELETED.loanTxn] },
  expense_categories: { changedAt: 'last_updated', deletedAs: [DELETED.expenseCategory] },
  expenses: { changedAt: 'last_updated', deletedAs: [DELETED.expense] },
  products: { changedAt: 'updated_at', deletedAs: [DELETED.product] },
  adjustments: {},
  sales: { deletedAs: [DELETED.sale] },
  purchases: { deletedAs: [DELETED.purchase] },
  payments: { changedAt: 'last_updated', deletedAs: [DELETED.payment] },
  deposits: { changedAt: 'updated_at', deletedAs: [DELETED.deposit] },
  quotes: { changedAt: 'updated_at', deletedAs: [DELETED.quote] },
  shared_users: { changedAt: 'last_updated', keepsRemoved: true },
  custom_roles: { changedAt: 'last_updated', keepsRemoved: true },
} as const satisfies Partial<Record<TableName, Synced>>;

export type SyncedTable = keyof typeof TABLES;

export const SYNCED: Readonly<Record<SyncedTable, Synced>> = TABLES;

type NotSent =
  /** Only TAVO's own service gets them. With any other a sign-out keeps the books and calls these rows by this name. */
  | { kind: 'onlyHere'; called: string }
  /** They go up and come down as fields of another table's row. */
  | { kind: 'partOfOwner' }
  /** They come from the cloud, and nobody changes them here. */
  | { kind: 'onlyPulled' }
  /** They follow from the rows of other tables. */
  | { kind: 'computed' }
  /** The program's own notes, which the shop doesn't miss. */
  | { kind: 'notes' };

/** All other tables, and why a sign-out may delete their rows or not. */
export const NOT_SENT: Readonly<Record<Exclude<TableName, SyncedTable>, NotSent>> = {
  product_batches: { kind: 'onlyHere', called: 'batches' },
  product_serials: { kind: 'onlyHere', called: 'serial numbers' },
  product_bom_items: { kind: 'onlyHere', called: 'recipes' },
  fiscal_year_closes: { kind: 'onlyHere', called: 'closed years' },
  product_barcodes: { kind: 'onlyHere', called: 'extra barcodes' },

  sale_items: { kind: 'partOfOwner' },
  purchase_items: { kind: 'partOfOwner' },
  quote_items: { kind: 'partOfOwner' },
  adjustment_items: { kind: 'partOfOwner' },
  unit_conversions: { kind: 'partOfOwner' },

  billers: { kind: 'onlyPulled' },
  tax_rates: { kind: 'onlyPulled' },
  transfers: { kind: 'onlyPulled' },
  transfer_items: { kind: 'onlyPulled' },

  warehouses_products: { kind: 'computed' },

  deleted_tavo: { kind: 'notes' },
  product_deletes: { kind: 'notes' },
  unanswered_creates: { kind: 'notes' },
  app_kv: { kind: 'notes' },
  differences: { kind: 'notes' },
  sale_numbers: { kind: 'notes' },
  stored_writes: { kind: 'notes' },
  records: { kind: 'notes' },
  taking_in: { kind: 'notes' },
  analytics_events: { kind: 'notes' },
  update_check_marker: { kind: 'notes' },
};

export const isSyncedTable = (table: string): table is SyncedTable => Object.hasOwn(SYNCED, table);

/** How the deletion of a row is reported. Entries of loans, which `bank_go` also holds, have a type of their own. */
export const deletionTypeOf = (table: SyncedTable): DeletedTavoType | undefined => SYNCED[table].deletedAs?.[0];

export const keyOf = (table: TableName): string => (isSyncedTable(table) && SYNCED[table].key) || 'id';
