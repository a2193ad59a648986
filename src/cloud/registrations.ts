import { randomInt } from 'node:crypto';
import { Refusal, type Account, type CloudCall } from './endpoint';
import { digest, randomToken } from './passwords';

const CODE_LIFE_MS = 10 * 60_000;
const WRONG_CODES_ALLOWED = 10;
/** So many that nobody can send enough to push out another one before its code is typed. */
const MOST_WAITING = 10_000;

/** An account that exists once its code is typed. The password is a hash. */
type Registration = Pick<Account, 'username' | 'email' | 'phone' | 'name' | 'company' | 'password' | 'google_id'>;

/**
 * Keeps a registration until it is confirmed, by a code that whoever sits at the computer can read and type. Others may
 * see that too, so the code counts only together with the key, which goes to nobody but the page that registered.
 *
 * Anybody can register with a shop's address, so registrations with the same one wait side by side.
 */
export function awaitCode(
  { store, now }: CloudCall,
  registration: Registration,
): { id: number; code: string; key: string } {
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const key = randomToken();
  store.prepare('DELETE FROM waiting_accounts WHERE expires_at <= ?').run(now);
  // The page learns the account's id now, and checks it when the code is typed.
  const { lastInsertRowid } = store
    .prepare(
      `INSERT INTO waiting_accounts (id, key_digest, code_digest, registration, expires_at)
        SELECT 1 + max((SELECT coalesce(max(id), 0) FROM accounts), (SELECT coalesce(max(id), 0) FROM waiting_accounts)),
          ?, ?, ?, ?`,
    )
    .run(digest(key), digest(key + code), JSON.stringify(registration), now + CODE_LIFE_MS);
  const id = Number(lastInsertRowid);
  store
    .prepare('DELETE FROM waiting_accounts WHERE id <= (SELECT max(id) FROM waiting_accounts) - ?')
    .run(MOST_WAITING);
  return { id, code, key };
}

/** Answers which registration the code confirms, or refuses it. Each code works once. */
export function useTypedCode(
  { store, now }: CloudCall,
  { code, key }: { code: string; key: string },
): Registration & { id: number } {
  const waiting = store
    .prepare<[string, number], { id: number; code_digest: string; registration: string; wrong_codes: number }>(
      'SELECT * FROM waiting_accounts WHERE key_digest = ? AND expires_at > ?',
    )
    .get(digest(key), now);
  if (waiting && waiting.wrong_codes >= WRONG_CODES_ALLOWED)
    throw new Refusal(429, 'Too many wrong codes. Go back and register again to get a new one.');
  if (waiting?.code_digest !== digest(key + code)) {
    store.prepare('UPDATE waiting_accounts SET wrong_codes = wrong_codes + 1 WHERE key_digest = ?').run(digest(key));
    throw new Refusal(422, 'Invalid or expired code.');
  }
  store.prepare('DELETE FROM waiting_accounts WHERE id = ?').run(waiting.id);
  return { id: waiting.id, ...(JSON.parse(waiting.registration) as Registration) };
}
