/*
 * Runs `tellFarewell` with a faked host for several outcomes of the last sync. The mocked `notify`
 * gathers the toasts in one array: first that the sync runs, then, if the books stay for a reason
 * worth telling, that reason.
 */
import { expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import type { ToastMessage } from '#kit/toasts/notify';
import type { WipeOutcome } from '#shared/sync/status';
import { tellFarewell } from './signOut';

const toasts: ToastMessage[] = [];
vi.mock('#kit/toasts/notify', () => ({ notify: (message: ToastMessage) => toasts.push(message) }));
// Unless this answers true, `tellFarewell` returns without a toast.
vi.mock('../cloud/session', () => ({ getSession: () => null, isSyncingForLast: () => true }));

const NOT_SYNCED = 'Signed out, but your data was not fully synced';
const STAYS = 'Signed out. Your data stays on this device';

it.each<[WipeOutcome, string?, string?]>([
  [{ kind: 'wiped' }],
  [{ kind: 'kept' }],
  [{ kind: 'pending', count: 2 }, NOT_SYNCED, '2 change(s) could not be synced yet. Your data was kept on this device'],
  [{ kind: 'running' }, NOT_SYNCED, 'Sync did not finish. Your data was kept on this device'],
  [{ kind: 'onlyHere', what: ['batches', 'recipes'] }, STAYS, "the cloud doesn't keep your batches and recipes."],
])('after a sign-out, the next page tells of the last sync: %j', async (outcome, title, body) => {
  // Emptied in place, since the mocked `notify` pushes to this very array in each case.
  toasts.length = 0;
  globalThis.api = { sync: { lastSync: async () => outcome } } as unknown as HostApi;
  tellFarewell();
  const [syncing] = toasts;
  expect(syncing?.title).toBe('Syncing your data before signing out…');
  await syncing?.until;
  // The second toast comes only after `until` has settled, so its arrival is polled for.
  await vi.waitFor(() => expect(toasts).toHaveLength(title ? 2 : 1));
  expect(toasts[1]?.title).toBe(title);
  expect(toasts[1]?.body ?? '').toContain(body ?? '');
});
