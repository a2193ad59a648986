// Each till has a key of its own, by which it sends and fetches the books of its shop, whoever is signed in there.
import { TILL_KEY_PATH } from '#shared/sync/tillKey';
import type { Endpoint } from './endpoint';
import { digest, randomToken } from './passwords';
import type { CloudStore } from './store';

export const TILL_KEYS_SCHEMA = `
  CREATE TABLE IF NOT EXISTS till_keys (
    digest TEXT PRIMARY KEY,
    shop INTEGER NOT NULL REFERENCES accounts(id) ON DELETE CASCADE,
    created_at INTEGER NOT NULL
  );
`;

export const TILL_KEY_ENDPOINTS: Endpoint[] = [
  {
    method: 'POST',
    path: TILL_KEY_PATH,
    needs: 'owner',
    run: ({ store, shop, now }) => ({ success: true, key: newTillKey(store, shop, now) }),
  },
];

export function newTillKey(store: CloudStore, shop: number, now: number): string {
  const key = randomToken();
  store.prepare('INSERT INTO till_keys VALUES (?, ?, ?)').run(digest(key), shop, now);
  return key;
}

export const shopOfTill = (store: CloudStore, keyDigest: string): number | undefined =>
  store.prepare<[string], number>('SELECT shop FROM till_keys WHERE digest = ?').pluck().get(keyDigest);

const ENDED = 'ended ';

/** They open nothing any more. But they still tell at which till somebody is. */
export const endTillKeys = (store: CloudStore, shop: number): void =>
  void store
    .prepare(`UPDATE till_keys SET digest = ? || digest WHERE shop = ? AND digest NOT GLOB ? || '*'`)
    .run(ENDED, shop, ENDED);

/** Also by a key that has ended. */
export const shopAround = (store: CloudStore, keyDigest: string): number | undefined =>
  shopOfTill(store, keyDigest) ?? shopOfTill(store, ENDED + keyDigest);
