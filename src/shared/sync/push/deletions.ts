import { DELETED_TAVO_TYPE } from '../../erp/write/deletions';
import { pick } from './fields';
import { bulk, notBuilt, reports, type RowTask } from './task';

export const PRODUCT_DELETES = reports({
  name: 'Product Deletes',
  logAs: 'syncProductDeletes',
  notBuilt: notBuilt('POST /api/sync/product-deletes-bulk', 'product deletes'),
  table: 'product_deletes',
  due: 'sync = 0 AND remote_product_id IS NOT NULL',
  route: bulk('product-deletes'),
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

const DELETIONS = deletedRecords('Deleted Records', `+type IS NOT ${DELETED_TAVO_TYPE.expenseCategory}`);

const IS_REPLACED = `(type = ${DELETED_TAVO_TYPE.sale} AND replaced_by IN (SELECT id FROM sales)
  OR type = ${DELETED_TAVO_TYPE.purchase} AND replaced_by IN (SELECT id FROM purchases))`;

/** A service with the protocol extensions deletes the old form of an edited document when it gets the new one. */
export const DELETED_RECORDS: RowTask = {
  ...DELETIONS,
  async pack(key, exec, run) {
    const sql = `SELECT 1 FROM deleted_tavo WHERE rowid = ? AND ${IS_REPLACED}`;
    const isReplaced = run.knowsExtensions && (await exec.query(sql, [key])).length > 0;
    return isReplaced ? null : DELETIONS.pack(key, exec, run);
  },
};

/** The cloud keeps a category that has expenses, so these go when all expenses have been deleted or moved there. */
export const DELETED_EXPENSE_CATEGORIES = deletedRecords(
  'Deleted Expense Categories',
  `+type IS ${DELETED_TAVO_TYPE.expenseCategory}`,
);
