import { Computed } from './rowStatements';

/** The key in `app_kv` of the books that a service with the additions keeps for this shop. */
export const CLOUD_BOOKS_KEY = 'sync.cloudBooks';

/**
 * An item's time of change after an adjustment, or the deletion of its category or brand. A service with the additions
 * works those out by itself. Sent there as edited, the item would undo another till's edit.
 */
export const touchOfItem = (): Computed =>
  new Computed('iif(EXISTS (SELECT 1 FROM app_kv WHERE key = ?), updated_at, ?)', [
    CLOUD_BOOKS_KEY,
    new Date().toISOString(),
  ]);
