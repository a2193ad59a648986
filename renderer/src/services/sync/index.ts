import type { Session } from '../cloud/session';

export interface SyncNowResult {
  ok: boolean;
  /** Changes that haven't reached the cloud; -1 when nobody can tell. */
  pending: number;
  error: string | null;
}

export interface LogoutSyncGate {
  /** True only when everything on this device is in the cloud too. */
  safeToWipe: boolean;
  reason: string | null;
}

const NOTHING_SENT = 'Nothing has been sent to the cloud yet';

// No data goes to the cloud yet. Until it does, whatever a shop has stored is on its own device alone.

/** Sends and fetches what has changed. It never throws. */
export async function syncNow(): Promise<SyncNowResult> {
  return { ok: false, pending: await countUnsent(), error: NOTHING_SENT };
}

/** Counts afresh what hasn't reached the cloud; -1 when nobody can tell. */
export async function countUnsent(): Promise<number> {
  return -1;
}

/** Syncs once as soon as there is a network, and tries until it succeeds. Answers a function that ends it. */
export function startFirstSyncWhenOnline(): () => void {
  return () => undefined;
}

/** The last sync before a sign-out. */
export async function syncBeforeLogout(): Promise<LogoutSyncGate> {
  const { ok, pending, error } = await syncNow();
  if (!ok) return { safeToWipe: false, reason: error ?? 'Sync did not finish' };
  if (pending !== 0) return { safeToWipe: false, reason: `${pending} change(s) could not be synced yet` };
  return { safeToWipe: true, reason: null };
}

/** Asks for a sync of an account that has just signed in, if it is ready for one. Nobody waits for it. */
export function triggerSyncIfEligible(_session: Session): void {}
