import { randomInt } from 'node:crypto';
import { Refusal, type CloudCall } from './endpoint';
import { digest } from './passwords';
import type { CloudStore } from './store';

const TYPED_CODE_LIFE_MS = 10 * 60_000;
const WRONG_CODES_ALLOWED = 10;

/**
 * The code that the owner types to confirm a new account. The code alone identifies the account, so no two valid codes
 * are the same.
 */
export function newTypedCode(call: CloudCall, accountId: number): string {
  for (;;) {
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    if (keepCode(call, accountId, code)) return code;
  }
}

/** The times of wrong codes, for each store. They limit how many codes somebody can try. */
const wrongCodes = new WeakMap<CloudStore, number[]>();

/** Answers whose code was typed, or refuses it. */
export function useTypedCode(call: CloudCall, code: string): number {
  const wrong = (wrongCodes.get(call.store) ?? []).filter((time) => call.now - time < TYPED_CODE_LIFE_MS);
  if (wrong.length >= WRONG_CODES_ALLOWED)
    throw new Refusal(429, 'Too many wrong codes. Wait ten minutes, then ask for a new one.');
  const accountId = useCode(call, code);
  if (accountId !== undefined) return accountId;
  wrongCodes.set(call.store, [...wrong, call.now]);
  throw new Refusal(422, 'Invalid or expired code.');
}

/** Each code works once. */
function useCode({ store, now }: CloudCall, code: string): number | undefined {
  return store
    .prepare<[string, number], { account_id: number }>(
      "DELETE FROM codes WHERE digest = ? AND purpose = 'verify' AND expires_at > ? RETURNING account_id",
    )
    .get(digest(code), now)?.account_id;
}

/** The new code takes the place of the account's last one. Answers false when another account has the same code. */
function keepCode({ store, now }: CloudCall, accountId: number, code: string): boolean {
  store.prepare('DELETE FROM codes WHERE expires_at <= ? OR account_id = ?').run(now, accountId);
  const { changes } = store
    .prepare("INSERT OR IGNORE INTO codes (digest, purpose, account_id, expires_at) VALUES (?, 'verify', ?, ?)")
    .run(digest(code), accountId, now + TYPED_CODE_LIFE_MS);
  return changes === 1;
}
