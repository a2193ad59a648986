import { setSync } from '#data/settings/settingsStore';
import { notifyFailure } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import { getSession } from '#services/account';
import { syncEngine, syncToTheEnd } from '#services/sync';
import { SIGN_IN_ENDED, type SyncStatus } from '#shared/sync/status';
import { counted } from '#shared/rules/counted';

/** Switches the section's controls on or off. The syncs at sign-in and sign-out run either way. */
export function toggleSync(enabled: boolean): void {
  setSync({ enabled, ...(enabled && { lastSyncedAt: new Date().toISOString() }) });
  notify({ title: enabled ? 'Sync enabled' : 'Sync disabled', intent: 'success' });
}

/** Syncs and tells how it went. It never fails. */
export async function runSyncNow(): Promise<void> {
  const session = getSession();
  if (!session?.token) {
    notify({
      title: 'Sync unavailable',
      body: 'Sign in again to enable cloud sync for this device.',
      intent: 'warning',
    });
    return;
  }
  try {
    const { lastError } = await syncToTheEnd(session.token, session.cloudBooks);
    if (lastError) {
      notify({ title: 'Sync finished with errors', body: withWayOut(lastError), intent: 'warning' });
      return;
    }
    // The host notes a time of success only for a cycle that sent something.
    setSync({ lastSyncedAt: new Date().toISOString() });
    notify({ title: 'Sync complete', intent: 'success' });
  } catch (error) {
    notifyFailure(error, { title: 'Sync failed' });
  }
}

/** Takes what differed between the tills off the page. */
export async function forgetDifferences(): Promise<void> {
  try {
    await (await syncEngine()).forgetDifferences();
  } catch (error) {
    notifyFailure(error, { title: 'The list could not be closed' });
  }
}

/** A sentence about a failure or about changes that wait to be sent; null when all is well. */
export function statusLine({ lastError, pendingCount }: SyncStatus): string | null {
  if (lastError) return `Last sync error: ${withWayOut(lastError)}`;
  return pendingCount > 0 ? `${counted(pendingCount, 'item')} waiting to sync` : null;
}

/** Whoever reads it on this page counts as signed in, and gets to the sign-in form only by signing out. */
const withWayOut = (error: string): string =>
  error.endsWith(SIGN_IN_ENDED) ? `${error} Sign out and sign in again.` : error;
