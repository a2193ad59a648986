import { pick } from './fields';
import { bulk, notBuilt, reports } from './task';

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

export const DELETED_RECORDS = reports({
  name: 'Deleted Records',
  logAs: 'syncdelete',
  notBuilt: notBuilt('POST /api/sync/deleted-tavo-bulk', 'deleted_tavo'),
  table: 'deleted_tavo',
  due: 'sync = 0',
  route: bulk('deleted-tavo', 'deletes'),
  record: (row) => pick(row, 'user_id del_id type'),
  writeBack: (key) => [{ sql: 'UPDATE deleted_tavo SET sync = 1 WHERE rowid = ?', params: [key] }],
});
