import { Computed } from './rowStatements';

/** The key in `app_kv` for the name of this shop's books at a cloud service with the protocol extensions. */
export const CLOUD_BOOKS_KEY = 'sync.cloudBooks';

/**
 * An item's time of change after an adjustment of its stock, or the deletion of its category or brand. A service with
 * the protocol extensions makes these changes to its own copy of the item. There the time stays, as an item that looked
 * edited would be sent whole and undo another till's edit.
 */
export const touchOfItem = (): Computed =>
  new Computed('iif(EXISTS (SELECT 1 FROM app_kv WHERE key = ?), updated_at, ?)', [
    CLOUD_BOOKS_KEY,
    new Date().toISOString(),
  ]);
