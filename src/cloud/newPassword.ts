import { forgetTries } from './guessing';
import { SHORTEST_PASSWORD, hashPassword } from './passwords';
import type { CloudStore } from './store';
import { endTillKeys } from './tillKeys';

/** Gives an account a new password, and ends its sign-ins and the keys of its tills: one may have been stolen. */
export async function setNewPassword(store: CloudStore, accountId: number, password: string): Promise<void> {
  if (password.length < SHORTEST_PASSWORD)
    throw new Error(`Choose a password of at least ${SHORTEST_PASSWORD} characters.`);
  const hash = await hashPassword(password);
  store.transaction(() => {
    store.prepare('UPDATE accounts SET password = ? WHERE id = ?').run(hash, accountId);
    store.prepare('INSERT INTO ended_tokens SELECT digest FROM tokens WHERE account_id = ?').run(accountId);
    store.prepare('DELETE FROM tokens WHERE account_id = ?').run(accountId);
    endTillKeys(store, accountId);
    forgetTries(store, { whose: 'owner', id: accountId });
  })();
}
