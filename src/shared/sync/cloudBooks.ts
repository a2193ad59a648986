// Which books at which service these sync with. Only TAVO's own service names them.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import { quietly } from '../erp/write/deletions';
import { CLOUD_BOOKS_KEY } from '../erp/write/stock';
import { isPlainObject } from '../settings/merge';
import { note, noted } from '../db/noted';
import { SYNCED, type SyncedTable } from './sharing';

/** How the keys in `app_kv` begin that say who may come back as one of the staff. No backup brings older ones. */
export const STAFF_NOTES = 'staff.';

/** The name of the shop's books in the answer to a sign-in, the same for owner and staff. */
export function cloudBooksIn(answer: object): string | undefined {
  const additions = 'sync_additions' in answer ? answer.sync_additions : undefined;
  const books_id = isPlainObject(additions) ? additions.books_id : undefined;
  return typeof books_id === 'string' && books_id !== '' ? books_id : undefined;
}

/** Notes which books at TAVO's own service these sync with; null for another service, which gets all rows as new. */
export async function linkToCloudBooks(
  exec: ErpExecutor,
  cloudBooks: string | null,
  forgetCursors: () => Promise<void>,
): Promise<void> {
  const before = await linkedCloudBooks(exec);
  if (before === cloudBooks) return;
  if (cloudBooks === null) await forgetCursors();
  await exec.writeTx([...(cloudBooks === null ? FORGET_CLOUD_IDS : STAFF_AS_NEW), note(CLOUD_BOOKS_KEY, cloudBooks)]);
}

export const linkedCloudBooks = (exec: ErpExecutor): Promise<string | null> => noted(exec, CLOUD_BOOKS_KEY);

/** Whether two copies of the books sync with the same ones. */
export const haveSameCloudBooks = async (one: ErpExecutor, other: ErpExecutor): Promise<boolean> =>
  (await linkedCloudBooks(one)) === (await linkedCloudBooks(other));

const forgetIdsOf = (table: SyncedTable): string =>
  `UPDATE ${table} SET remote_id = NULL, sync = 0 WHERE sync = 1 OR remote_id IS NOT NULL`;

/** For a service that doesn't know the staff and their roles yet. */
export const STAFF_AS_NEW: readonly SqlStatement[] = (['shared_users', 'custom_roles'] as const)
  .map(forgetIdsOf)
  .map((sql) => ({ sql }));

const FORGET_CLOUD_IDS: SqlStatement[] = quietly(
  [
    'UPDATE deleted_tavo SET del_id = 0, sync = 1',
    'UPDATE product_deletes SET sync = 1 WHERE sync = 0',
    ...(Object.keys(SYNCED) as SyncedTable[]).map(forgetIdsOf),
  ].map((sql) => ({ sql })),
);
