import { Refusal, type CloudCall } from './endpoint';
import type { CloudStore } from './store';
import { shopAround } from './tillKeys';

/** Wrong passwords that cost no wait, since people mistype. */
export const FREE_TRIES = 5;
const FIRST_WAIT_MS = 30_000;
/** While somebody guesses passwords at a till, the owner has to wait there too. So no wait is longer than a shop can bear. */
const LONGEST_WAIT_MS = 15 * 60_000;
/** After this the count begins anew. Whoever guesses can try no more often by waiting for it. */
const FORGOTTEN_AFTER_MS = 3 * 3_600_000;

/** A password that somebody tries. Owners and staff have ids of their own. */
interface Login {
  whose: 'owner' | 'staff';
  id: number;
  /** The till of that shop at which it is tried; empty for any other place. */
  till: string;
}

/** Each till of the shop has a count of its own, so nobody keeps the owner out there by guessing elsewhere. */
export const tillOf = ({ store, caller }: CloudCall, shop: number): string =>
  shopAround(store, caller) === shop ? caller : '';

/** Counts a try before its password is checked, or refuses it: after a few, each doubles the next wait. */
export function countTry({ store, uptime }: CloudCall, login: Login): void {
  const last = store
    .prepare<[Login], { tries: number; last_at: number }>(
      'SELECT tries, last_at FROM sign_in_tries WHERE whose = :whose AND id = :id AND till = :till',
    )
    .get(login) ?? { tries: 0, last_at: uptime };
  // The time of day won't do, as somebody may set the clock. After a restart of the computer, the wait begins anew.
  const passed = uptime < last.last_at ? uptime : uptime - last.last_at;
  const tries = passed < FORGOTTEN_AFTER_MS ? last.tries : 0;
  const wait = tries < FREE_TRIES ? 0 : Math.min(FIRST_WAIT_MS * 2 ** (tries - FREE_TRIES), LONGEST_WAIT_MS);
  if (passed < wait)
    throw new Refusal(429, `Too many wrong passwords. Wait ${inWords(wait - passed)}, then try again.`);
  store
    .prepare('INSERT OR REPLACE INTO sign_in_tries VALUES (:whose, :id, :till, :tries, :uptime)')
    .run({ ...login, tries: tries + 1, uptime });
}

/** Those at one till, or at all places. */
export function forgetTries(store: CloudStore, { whose, id, till }: Omit<Login, 'till'> & Partial<Login>): void {
  store
    .prepare('DELETE FROM sign_in_tries WHERE whose = ? AND id = ? AND till = coalesce(?, till)')
    .run(whose, id, till ?? null);
}

const inWords = (ms: number): string => (ms <= 60_000 ? 'a minute' : `${Math.ceil(ms / 60_000)} minutes`);
