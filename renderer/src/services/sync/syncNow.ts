import { messageOf } from '#basics/errors';
import type { HostApi } from '#bridge/channels';
import { notify } from '#kit/toasts/notify';
import type { SyncStatus } from '#shared/sync/status';
import { API_BASE_URL, API_KEY } from '../cloud/client';
import { getSession, type Session } from '../cloud/session';

interface SyncNowResult {
  /** True when the cycle has ended and nothing in it failed. */
  ok: boolean;
  /** Changes that haven't reached the cloud; -1 when nobody can tell. */
  pending: number;
  /** Null without `ok` when a long cycle is still running: `api.sync.onChanged` tells how it ends. */
  error: string | null;
}

export const FIRST_SYNC_RETRY_MS = 60_000;
/** The title above what `SyncStatus` lists as `differences`. */
export const DIFFERENCES = 'Your tills didn’t agree on these. Please check them.';
export const NOT_FINISHED = 'Sync did not finish';

/** Sends and fetches what has changed. It never throws. */
export async function syncNow(): Promise<SyncNowResult> {
  const refused = (error: string): SyncNowResult => ({ ok: false, pending: -1, error });
  const session = getSession();
  if (!isOnline()) return refused('No internet connection');
  if (!session?.token) return refused('Not signed in');
  try {
    const { running, lastError, pendingCount, differences } = await startSync(session.token, session.cloudBooks);
    // While a cycle runs, its status still holds the errors and counts of the cycle before.
    if (running) return { ok: false, pending: -1, error: null };
    tellDifferences(differences);
    return { ok: lastError === null, pending: pendingCount, error: lastError };
  } catch (error) {
    return refused(messageOf(error));
  }
}

/** The list of which a toast has told. At a sign-in, several callers wait for one cycle. */
let told = '';

function tellDifferences(differences: readonly string[]): void {
  const [first, ...others] = differences;
  const isNews = differences.join() !== told;
  told = differences.join();
  if (first === undefined || !isNews) return;
  const more = others.length > 0 ? ` ${others.length} more: see Sync & Share.` : ' See Sync & Share.';
  notify({ title: DIFFERENCES, body: `${first}.${more}`, intent: 'warning' });
}

/** Runs a cycle and answers how it ended, however long it takes. */
export async function syncToTheEnd(token: string, cloudBooks: Session['cloudBooks']): Promise<SyncStatus> {
  let end: (status: SyncStatus) => void = () => undefined;
  const stop = (await syncEngine()).onChanged((status) => status.running || end(status));
  try {
    const status = await startSync(token, cloudBooks);
    return status.running ? await new Promise((resolve) => (end = resolve)) : status;
  } finally {
    stop();
  }
}

const startSync = async (token: string, cloudBooks: Session['cloudBooks']): Promise<SyncStatus> =>
  (await syncEngine()).start({ token, apiKey: API_KEY, baseUrl: API_BASE_URL, cloudBooks });

/** The sync engine of the host, or the page's own where there is no host. */
export const syncEngine = async (): Promise<HostApi['sync']> =>
  globalThis.api?.sync ?? (await import('./webSyncService')).webSyncService;

/** Syncs once as soon as there is a network, and tries until it succeeds. Answers a function that ends it. */
export function startFirstSyncWhenOnline(): () => void {
  let isTrying = false;
  const attempt = async (): Promise<void> => {
    if (isTrying || !isOnline()) return;
    isTrying = true;
    const { ok } = await syncNow();
    isTrying = false;
    if (ok) stop();
  };
  const tryNow = (): void => void attempt();
  const timer = setInterval(tryNow, FIRST_SYNC_RETRY_MS);
  const stop = (): void => {
    clearInterval(timer);
    removeEventListener('online', tryNow);
  };
  addEventListener('online', tryNow);
  tryNow();
  return stop;
}

/** The last sync before a sign-out. It is `safeToWipe` only when every change on this device has reached the cloud. */
export async function syncBeforeLogout() {
  const { ok, pending, error } = await syncNow();
  if (ok && pending === 0) return { safeToWipe: true, reason: null };
  // The next person reads it. What the service said of a record can name people and prices.
  const reason = pending > 0 ? notSyncedYet(pending) : (pending < 0 && error) || NOT_FINISHED;
  return { safeToWipe: false, reason };
}

export const notSyncedYet = (count: number): string => `${count} change(s) could not be synced yet`;

/** Asks for a sync of an account that has just signed in, if it is ready for one. Nobody waits for it. */
export function triggerSyncIfEligible({ token, deployCompleted }: Session): void {
  if (token && deployCompleted !== false) void syncNow();
}

/** A service on this computer, or that `ssh` brings over from the next one, needs no internet. */
const isOnline = (): boolean => API_BASE_URL.startsWith('http:') || globalThis.navigator?.onLine !== false;
