import { messageOf } from '#basics/errors';
import type { ToastMessage } from '#kit/toasts/notify';
import type { WipeOutcome } from '#shared/sync/status';
import { HAS_OWN_ACCOUNTS } from '../cloud/client';
import { NOT_FINISHED, notSyncedYet, syncBeforeLogout, syncEngine } from './syncNow';

/**
 * Runs the last sync of a sign-in, and empties the books if the cloud can bring all of them back. Answers whether it
 * did; if not, also why, to be told on the sign-in screen. Where the shop's own computer takes the place of the cloud, the
 * books always stay.
 */
export async function syncAndWipe(): Promise<{ isWiped: boolean; whyKept?: ToastMessage }> {
  const { safeToWipe, reason } = await syncBeforeLogout();
  // The next start may name another service, which has none of these books. Another shop's sign-in puts them away.
  if (HAS_OWN_ACCOUNTS && globalThis.api) return { isWiped: false };
  const whyKept = safeToWipe ? await wipe() : notFullySynced(reason ?? NOT_FINISHED);
  return whyKept ? { isWiped: false, whyKept } : { isWiped: true };
}

/** Empties the books if the cloud has all of them. Answers whether it did. */
export const wipeSynced = async (): Promise<boolean> => (await (await syncEngine()).wipeIfSynced()).kind === 'wiped';

/**
 * Answers why the books were not emptied, or null when they were. The engine checks once more for unsent changes, since
 * a sale may have been stored since the last sync.
 */
async function wipe(): Promise<ToastMessage | null> {
  try {
    return whyKept(await (await syncEngine()).wipeIfSynced());
  } catch (error) {
    return staysHere(messageOf(error));
  }
}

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
