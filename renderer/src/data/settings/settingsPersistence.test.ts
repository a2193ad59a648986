/*
 * Checks how `withSecrets` splits settings between a document store and a vault, and how
 * `openPersistence` repeats a change that got no answer. All tests but the last use in-memory
 * fakes from `open`, which captures the listeners so that a test can act as another window. The
 * last stubs the host's `api` instead.
 */
import { expect, it, vi } from 'vitest';
import { UnansweredError } from '#bridge/client';
import type { Secrets } from '#shared/settings/secrets';
import { openPersistence, withSecrets, type ScreenPatch } from './settingsPersistence';

const staff = (password: string): ScreenPatch => ({
  sync: { users: [{ id: 'u_1', name: 'Ali', phone: '', role: 'cashier', isOwner: false, password }] },
});
/**
 * The vault's name for the password in `staff`. It contains the user's id, so the two must agree
 * on `u_1`.
 */
const NAME = 'sync.users.u_1.password';

async function open(stored: ScreenPatch | null, secrets: Secrets, setSecret = vi.fn(async () => undefined)) {
  let change = (_document: ScreenPatch): void => undefined;
  let changeSecret = (_change: { name: string; value: string | null }): void => undefined;
  const documents = {
    get: async () => stored,
    set: vi.fn(async (patch: ScreenPatch) => patch),
    reset: async () => null,
    onChanged: (listener: typeof change) => ((change = listener), () => undefined),
  };
  const vault = {
    load: async () => secrets,
    set: setSecret,
    onChanged: (listener: typeof changeSecret) => ((changeSecret = listener), () => undefined),
  };
  const persistence = withSecrets(documents, vault);
  const seen = vi.fn();
  // Subscribing swaps the placeholder listeners for the real ones. The read after it loads the
  // vault's secrets, with which later changes are compared.
  persistence.onSettingsChanged(seen);
  const first = await persistence.getSettings();
  return {
    persistence,
    documents,
    setSecret,
    seen,
    first,
    push: (document: ScreenPatch) => change(document),
    pushSecret: (value: string) => changeSecret({ name: NAME, value }),
  };
}

it('shows a secret that another window changed, but no echo of its own on the way', async () => {
  let arrived = (): void => undefined;
  const slow = vi.fn(() => new Promise<undefined>((resolve) => (arrived = () => resolve(undefined))));
  const { persistence, seen, first, push, pushSecret } = await open(
    staff(''),
    { [NAME]: 'old', 'session.token': 'x' },
    slow,
  );
  expect(first).toEqual(staff('old'));
  pushSecret('theirs');
  await vi.waitFor(() => expect(seen).toHaveBeenLastCalledWith(staff('theirs')));
  // By the time this call returns its promise, the vault has been called and the name counts as on
  // the way. So the next 'theirs' is dropped, and the pushed document is filled with 'mine' from
  // memory.
  const saving = persistence.setSettings(staff('mine'));
  pushSecret('theirs');
  push(staff(''));
  expect(seen).toHaveBeenLastCalledWith(staff('mine'));
  arrived();
  await saving;
});

it('fails a save whose secret the vault refuses, and offers the same secret again with the next', async () => {
  const setSecret = vi.fn(async () => undefined).mockRejectedValueOnce(new Error('The keyring is locked'));
  const { persistence } = await open(null, {}, setSecret);
  await expect(persistence.setSettings(staff('hush'))).rejects.toThrow('The keyring is locked');
  await persistence.setSettings(staff('hush'));
  // The second save reached the vault although 'hush' was already in memory, because the name was
  // marked as refused. This one finds it equal and stored, so the count stays at two.
  await persistence.setSettings(staff('hush'));
  expect(setSecret).toHaveBeenCalledTimes(2);
});

it('leaves a secret in an old document until the vault has it', async () => {
  const refused = vi.fn(() => Promise.reject(new Error('The keyring is locked')));
  const locked = await open(staff('plain'), {}, refused);
  expect(locked.first).toEqual(staff('plain'));
  // `getSettings` doesn't wait for the move to the vault. The timer fires after that has failed,
  // which must happen before the document is written.
  await new Promise((resolve) => setTimeout(resolve));
  expect([refused.mock.calls.length, locked.documents.set.mock.calls.length]).toEqual([1, 0]);
});

// Only settings secrets are read into memory, so `session.token` isn't among the names set to
// null.
it("forgets its own secrets with a reset, and nobody else's", async () => {
  const { persistence, setSecret } = await open(null, { [NAME]: 'old', 'session.token': 'x' });
  await persistence.resetSettings();
  expect(setSecret.mock.calls).toEqual([[NAME, null]]);
});

it('sends a change again that the host died with, without undoing one that was made since', async () => {
  const set = vi.fn(async (patch: ScreenPatch) => patch).mockRejectedValueOnce(new UnansweredError());
  vi.stubGlobal('api', { settings: { set }, secrets: {} });
  const { setSettings } = openPersistence();
  await Promise.all([
    setSettings({ vals: { companyName: 'Co', qty: '3' } }),
    setSettings({ vals: { companyName: 'Corner' } }),
  ]);
  // The first change is repeated joined with the second. Sent alone, it would bring 'Co' back.
  expect(set.mock.calls.at(-1)).toEqual([{ vals: { companyName: 'Corner', qty: '3' } }]);
});
