// A cloud id means something only to the service that issued it. Books that were restored on a new machine, or taken to
// another service, carry ids under which that service keeps other records, or none.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import { REPORTED_SALE_NUMBERS } from '../erp/read/saleNumbers';
import { CLOUD_BOOKS_KEY } from '../erp/write/itemTouch';
import { FORGET_FORMER_KEYS } from './formerKeys';
import { FORGET_HEARD } from './heard';
import { KNOWN_ONLY_HERE, SYNCED, WAITING_FOR_PULL } from './sharing';

/**
 * Stores which books at the cloud service these books sync with; null for a service that doesn't name them. If they
 * were other ones until now, `forgetCursors` runs and every record becomes one that was never sent.
 */
export async function linkToCloudBooks(
  exec: ErpExecutor,
  cloudBooks: string | null,
  forgetCursors: () => Promise<void>,
): Promise<void> {
  const before = await linkedCloudBooks(exec);
  if (before === cloudBooks) return;
  await forgetCursors();
  await exec.writeTx([
    ...FORGET_CLOUD_IDS,
    FORGET_FORMER_KEYS,
    ...(before === null ? [] : [FORGET_REPORTED_NUMBERS]),
    FORGET_HEARD,
    { sql: 'DELETE FROM app_kv WHERE key = ?', params: [CLOUD_BOOKS_KEY] },
    ...(cloudBooks === null
      ? []
      : [{ sql: 'INSERT INTO app_kv (key, value) VALUES (?, ?)', params: [CLOUD_BOOKS_KEY, cloudBooks] }]),
  ]);
}

/** The books that a connection has open: the shop's own, or those that are attached to compare them with. */
export type AttachedBooks = 'main' | 'cloud';

export async function linkedCloudBooks(exec: ErpExecutor, books: AttachedBooks = 'main'): Promise<string | null> {
  const [linked] = await exec.query<{ value: string }>(`SELECT value FROM ${books}.app_kv WHERE key = ?`, [
    CLOUD_BOOKS_KEY,
  ]);
  return linked?.value ?? null;
}

/** Books that were emptied and now go on with others are another shop's, which counts its sales by itself. */
const FORGET_REPORTED_NUMBERS: SqlStatement = {
  sql: 'DELETE FROM app_kv WHERE key = ? AND NOT EXISTS (SELECT 1 FROM sales)',
  params: [REPORTED_SALE_NUMBERS],
};

/** The notes of deletions name ids of the other service. They mean nothing here. */
const FORGET_CLOUD_IDS: SqlStatement[] = [
  'UPDATE deleted_tavo SET del_id = 0, sync = 1',
  'UPDATE product_deletes SET sync = 1 WHERE sync = 0',
  'DELETE FROM unanswered_creates',
  `DELETE FROM app_kv WHERE key GLOB '${WAITING_FOR_PULL}*' OR key GLOB '${KNOWN_ONLY_HERE}*'`,
  ...Object.entries(SYNCED).flatMap(([table, { keepsRemoved }]) => [
    ...(keepsRemoved ? [`DELETE FROM ${table} WHERE deleted = 1`] : []),
    `UPDATE ${table} SET remote_id = NULL, sync = 0 WHERE sync = 1 OR remote_id IS NOT NULL`,
  ]),
].map((sql) => ({ sql }));
