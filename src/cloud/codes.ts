import { randomInt } from 'node:crypto';
import { Refusal, type CloudCall } from './endpoint';
import { digest, randomToken } from './passwords';

const CODE_LIFE_MS = 10 * 60_000;
const WRONG_CODES_ALLOWED = 10;

/**
 * Asks for a new account to be confirmed, by a code that whoever sits at the computer can read and type. Others may see
 * that too, so the code counts only together with the key, which goes to nobody but the page that registered.
 */
export function newTypedCode({ store, now }: CloudCall, accountId: number): { code: string; key: string } {
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const key = randomToken();
  store.prepare('DELETE FROM registrations WHERE expires_at <= ? OR account_id = ?').run(now, accountId);
  store
    .prepare('INSERT INTO registrations (key_digest, code_digest, account_id, expires_at) VALUES (?, ?, ?, ?)')
    .run(digest(key), digest(key + code), accountId, now + CODE_LIFE_MS);
  return { code, key };
}

/** Answers which account the code confirms, or refuses it. Each code works once. */
export function useTypedCode({ store, now }: CloudCall, { code, key }: { code: string; key: string }): number {
  const registration = store
    .prepare<[string, number], { code_digest: string; account_id: number; wrong_codes: number }>(
      'SELECT * FROM registrations WHERE key_digest = ? AND expires_at > ?',
    )
    .get(digest(key), now);
  if (registration && registration.wrong_codes >= WRONG_CODES_ALLOWED)
    throw new Refusal(429, 'Too many wrong codes. Go back and register again to get a new one.');
  if (registration?.code_digest !== digest(key + code)) {
    store.prepare('UPDATE registrations SET wrong_codes = wrong_codes + 1 WHERE key_digest = ?').run(digest(key));
    throw new Refusal(422, 'Invalid or expired code.');
  }
  store.prepare('DELETE FROM registrations WHERE key_digest = ?').run(digest(key));
  return registration.account_id;
}
