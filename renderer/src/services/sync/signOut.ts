import { messageOf } from '#basics/errors';
import { notify, type ToastMessage } from '#kit/toasts/notify';
import type { WipeOutcome } from '#shared/sync/status';
import { isSyncingForLast } from '../cloud/session';
import { NOT_FINISHED, notSyncedYet, syncBeforeLogout } from './syncNow';

/** Has toasts say that the last sync of a sign-in runs, and why the books stay on this device, if they do. */
export async function tellLastSync(whyKept: Promise<ToastMessage | null>): Promise<ToastMessage | null> {
  notify({ title: 'Syncing your data before signing out…', intent: 'info', until: whyKept });
  const message = await whyKept.catch((error: unknown) => staysHere(messageOf(error)));
  if (message) notify(message);
  return message;
}

/** The host syncs after a sign-out, while this page already shows the sign-in screen. To be called once toasts can be seen. */
export function tellFarewell(): void {
  if (isSyncingForLast() && globalThis.api)
    void tellLastSync(globalThis.api.sync.lastSync().then((outcome) => outcome && whyKept(outcome)));
}

/** Without a host: runs the last sync, and empties the books if the cloud can bring all of them back. Else answers why not. */
export async function syncAndWipe(): Promise<ToastMessage | null> {
  const { safeToWipe, reason } = await syncBeforeLogout();
  // The engine checks once more for unsent changes, since a sale may have been stored since the last sync.
  return safeToWipe ? whyKept(await wipeSynced()) : notFullySynced(reason ?? NOT_FINISHED);
}

/** Empties the books of a page without a host if the cloud has all of them. */
export const wipeSynced = async (): Promise<WipeOutcome> => (await import('./webSyncService')).wipeIfSynced();

function whyKept(outcome: WipeOutcome): ToastMessage | null {
  switch (outcome.kind) {
    case 'wiped':
    case 'kept':
      return null;
    case 'running':
      return notFullySynced(NOT_FINISHED);
    case 'pending':
      return notFullySynced(notSyncedYet(outcome.count));
    case 'neverSent':
      return staysHere(
        `Your new items and parties are synced. ${count(outcome.count)} kept only here, because sales and other changes are sent from the desktop app alone.`,
      );
    case 'onlyHere':
      return staysHere(`Everything else is synced, but the cloud doesn't keep your ${listed(outcome.what)}.`);
    case 'unlisted':
      return staysHere("Everything is synced, but the cloud can't send all of it back yet.");
    case 'saleOpen':
      return staysHere('Everything is synced, but a sale is still open.');
  }
}

const count = (records: number): string => (records === 1 ? '1 other record is' : `${records} other records are`);

const listed = (names: string[]): string => new Intl.ListFormat('en-GB').format(names);

const notFullySynced = (reason: string): ToastMessage => ({
  title: 'Signed out, but your data was not fully synced',
  body: `${reason.replace(/\.$/, '')}. Your data was kept on this device and will sync the next time you sign in with internet.`,
  intent: 'warning',
});

const staysHere = (body: string): ToastMessage => ({
  title: 'Signed out. Your data stays on this device',
  body,
  intent: 'info',
});
