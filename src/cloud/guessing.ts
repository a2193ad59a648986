import { Refusal, type CloudCall } from './endpoint';
import type { CloudStore } from './store';

/** Wrong passwords that cost no wait, since people mistype. */
const FREE_TRIES = 5;
const FIRST_WAIT_MS = 30_000;
/** While somebody guesses passwords, the owner has to wait too. So no wait is longer than a shop can bear. */
const LONGEST_WAIT_MS = 15 * 60_000;

/** Owners and staff have ids of their own. */
const TRIES = { owner: 'password_tries', staff: 'staff_password_tries' };
type Whose = keyof typeof TRIES;

/**
 * Counts a try of an account's password, or refuses it: after a few wrong ones, each makes the next wait twice as long.
 * It counts before the password is checked, so that tries sent all at once gain nothing.
 */
export function countTry({ store, now }: CloudCall, accountId: number, whose: Whose = 'owner'): void {
  const { tries, last_at } = store
    .prepare<[number], { tries: number; last_at: number }>(`SELECT * FROM ${TRIES[whose]} WHERE account_id = ?`)
    .get(accountId) ?? { tries: 0, last_at: now };
  const wait = tries < FREE_TRIES ? 0 : Math.min(FIRST_WAIT_MS * 2 ** (tries - FREE_TRIES), LONGEST_WAIT_MS);
  const passed = now - last_at;
  // A clock that was put back must not keep the owner out until it has caught up.
  if (Math.abs(passed) < wait)
    throw new Refusal(429, `Too many wrong passwords. Wait ${inWords(wait - passed)}, then try again.`);
  store
    .prepare(`INSERT OR REPLACE INTO ${TRIES[whose]} (account_id, tries, last_at) VALUES (?, ?, ?)`)
    .run(accountId, tries + 1, now);
}

export function forgetTries(store: CloudStore, accountId: number, whose: Whose = 'owner'): void {
  store.prepare(`DELETE FROM ${TRIES[whose]} WHERE account_id = ?`).run(accountId);
}

const inWords = (ms: number): string => (ms <= 60_000 ? 'a minute' : `${Math.ceil(ms / 60_000)} minutes`);
