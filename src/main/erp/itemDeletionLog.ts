/*
 * Wraps the storing of writes so that the deletion of an item leaves a trace in the log. Other
 * operations go straight through to `applyWrite`. For a deletion, the product is read and logged
 * first, then the write is stored, and then the rows that record the deletion are read back and
 * logged. These steps run one after another on the same executor, since each look shows the tables
 * as they are at that moment.
 */
import type { ErpExecutor } from '#shared/db/executor';
import { applyWrite } from '#shared/erp/write/applyWrite';
import { DELETED_TAVO_TYPE } from '#shared/erp/write/deletions';
import type { Log } from '../log';

type Lines = Pick<Log, 'info' | 'warn'>;

/** Stores a write, and logs the deletion of items: only that explains why one came back from the cloud. */
export const storeWithLog =
  (log: Lines): typeof applyWrite =>
  async (exec, op, createdBy, writeId) => {
    // The result of `applyWrite` is handed on as it is here, its failures too.
    if (op.kind !== 'deleteItem') return applyWrite(exec, op, createdBy, writeId);
    // This has to come before the write, which removes the product row. If the read fails, nothing
    // has been stored yet and the caller gets the error.
    await logItemToDelete(exec, log, op.id);
    await applyWrite(exec, op, createdBy, writeId);
    // By now the deletion is stored, so a failed look must not reject: the caller would take the
    // write for failed. It becomes a warning instead.
    await logItemDeletion(exec, log, op.id).catch((error: unknown) =>
      log.warn({ err: error }, `erp: deleteItem product id=${op.id} is stored, but could not be looked at after it`),
    );
  };

async function logItemToDelete(exec: ErpExecutor, log: Lines, id: number): Promise<void> {
  const [row] = await exec.query('SELECT id, name, remote_id, sync FROM products WHERE id = ?', [id]);
  log.info({ row }, `erp: deleteItem requested for product id=${id}`);
}

async function logItemDeletion(exec: ErpExecutor, log: Lines, id: number): Promise<void> {
  const [noted] = await exec.query(
    'SELECT id, product_id, remote_product_id, sync FROM product_deletes WHERE product_id = ? ORDER BY id DESC LIMIT 1',
    [id],
  );
  const [reported] = await exec.query(
    'SELECT rowid AS id, del_id, type, sync FROM deleted_tavo WHERE type = ? ORDER BY rowid DESC LIMIT 1',
    [DELETED_TAVO_TYPE.product],
  );
  log.info({ row: noted }, `erp: deleteItem product id=${id} — resulting product_deletes row`);
  log.info({ row: reported }, `erp: deleteItem product id=${id} — resulting deleted_tavo row`);
  if (!noted && !reported) {
    log.warn(
      `erp: deleteItem product id=${id} — NEITHER product_deletes NOR deleted_tavo gained a row; the product row itself was still removed. ` +
        "Check buildItemDelete's writeTx for a silently-skipped statement.",
    );
  }
}
