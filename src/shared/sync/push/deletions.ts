/*
 * Tells the cloud what was deleted on this till. Each task takes rows with `sync = 0`, turns each
 * into a record, and has a write-back that sets `sync` to 1, after which the row is no longer due.
 * Deleted expense categories are a task apart, so that it can run later than the others.
 */
import { DELETED_TAVO_TYPE } from '../../erp/write/deletions';
import { pick } from './fields';
import { bulk, notBuilt, reports, type RowTask } from './task';

const PRODUCT_DELETES = reports({
  name: 'Product Deletes',
  logAs: 'syncProductDeletes',
  notBuilt: notBuilt('POST /api/sync/product-deletes-bulk', 'product deletes'),
  table: 'product_deletes',
  due: 'sync = 0 AND remote_product_id IS NOT NULL',
  route: bulk('product-deletes'),
  // The item goes by its cloud id, and a row without a type counts as a 'delete'.
  record: (row) => ({ type: row.type || 'delete', product_id: row.remote_product_id }),
  writeBack: (key) => [{ sql: 'UPDATE product_deletes SET sync = 1 WHERE id = ?', params: [key] }],
});

const deletedRecords = (name: string, due: string): RowTask =>
  reports({
    name,
    logAs: 'syncdelete',
    notBuilt: notBuilt('POST /api/sync/deleted-tavo-bulk', 'deleted_tavo'),
    table: 'deleted_tavo',
    due: `sync = 0 AND ${due}`,
    route: bulk('deleted-tavo', 'deletes'),
    record: (row) => pick(row, 'user_id del_id type'),
    writeBack: (key) => [{ sql: 'UPDATE deleted_tavo SET sync = 1 WHERE rowid = ?', params: [key] }],
  });

/**
 * `IS NOT` holds for a null type too, so such a row goes here, and no row is due in both tasks.
 */
export const DELETIONS = [
  PRODUCT_DELETES,
  deletedRecords('Deleted Records', `+type IS NOT ${DELETED_TAVO_TYPE.expenseCategory}`),
];

/** The cloud keeps a category that has expenses, so these go when all expenses have been deleted or moved there. */
export const DELETED_EXPENSE_CATEGORIES = deletedRecords(
  'Deleted Expense Categories',
  `+type IS ${DELETED_TAVO_TYPE.expenseCategory}`,
);
