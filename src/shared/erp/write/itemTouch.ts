import { Computed } from './rowStatements';

/** The key in `app_kv` of the books that a service with the additions keeps for this shop. */
export const CLOUD_BOOKS_KEY = 'sync.cloudBooks';

/**
 * Marks an item as changed by something else than its form: an adjustment, or the deletion of its category or brand. A
 * service with the additions works that out by itself. Sent there for it, the item would undo another till's edit.
 */
export function touchOfItem(): { updated_at: string; synced_last_updated: Computed } {
  const now = new Date().toISOString();
  const isInStep = 'updated_at IS synced_last_updated AND EXISTS (SELECT 1 FROM app_kv WHERE key = ?)';
  return {
    updated_at: now,
    synced_last_updated: new Computed(`iif(${isInStep}, ?, synced_last_updated)`, [CLOUD_BOOKS_KEY, now]),
  };
}
