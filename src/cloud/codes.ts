import { randomBytes, randomInt } from 'node:crypto';
import { Refusal, type CloudCall } from './endpoint';
import { digest } from './passwords';
import type { CloudStore } from './store';

type Purpose = 'verify' | 'reset';

const TYPED_CODE_LIFE_MS = 10 * 60_000;
const LINK_CODE_LIFE_MS = 60 * 60_000;
const WRONG_CODES_ALLOWED = 10;

/**
 * The code that the owner types to confirm a new account. It alone tells whose it is, so no two open ones are alike.
 */
export function newTypedCode(call: CloudCall, accountId: number): string {
  for (;;) {
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    if (keepCode(call, 'verify', accountId, code, TYPED_CODE_LIFE_MS)) return code;
  }
}

/** A code for the link that leads to a new password. */
export function newLinkCode(call: CloudCall, accountId: number): string {
  const code = randomBytes(24).toString('base64url');
  keepCode(call, 'reset', accountId, code, LINK_CODE_LIFE_MS);
  return code;
}

/** When wrong codes were typed, for each store: it keeps anybody from trying them all. */
const wrongCodes = new WeakMap<CloudStore, number[]>();

/** Answers whose code was typed, or refuses it. */
export function useTypedCode(call: CloudCall, code: string): number {
  const wrong = (wrongCodes.get(call.store) ?? []).filter((time) => call.now - time < TYPED_CODE_LIFE_MS);
  if (wrong.length >= WRONG_CODES_ALLOWED)
    throw new Refusal(429, 'Too many wrong codes. Wait ten minutes, then ask for a new one.');
  const accountId = useCode(call, 'verify', code);
  if (accountId !== undefined) return accountId;
  wrongCodes.set(call.store, [...wrong, call.now]);
  throw new Refusal(422, 'Invalid or expired code.');
}

/** Answers whose link was followed; undefined for one that was used or is too old. */
export const useLinkCode = (call: CloudCall, code: string): number | undefined => useCode(call, 'reset', code);

/** Each code works once. */
function useCode({ store, now }: CloudCall, purpose: Purpose, code: string): number | undefined {
  return store
    .prepare<[string, string, number], { account_id: number }>(
      'DELETE FROM codes WHERE digest = ? AND purpose = ? AND expires_at > ? RETURNING account_id',
    )
    .get(digest(code), purpose, now)?.account_id;
}

/** The new code takes the place of the account's last one. Answers false when another account has the same code. */
function keepCode(
  { store, now }: CloudCall,
  purpose: Purpose,
  accountId: number,
  code: string,
  lifeMs: number,
): boolean {
  store
    .prepare('DELETE FROM codes WHERE expires_at <= ? OR (account_id = ? AND purpose = ?)')
    .run(now, accountId, purpose);
  const { changes } = store
    .prepare('INSERT OR IGNORE INTO codes (digest, purpose, account_id, expires_at) VALUES (?, ?, ?, ?)')
    .run(digest(code), purpose, accountId, now + lifeMs);
  return changes === 1;
}
