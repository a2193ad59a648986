import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getSettings, saveSettings } from '#data/settings/settingsStore';
import { overhearToasts } from '#kit/toasts/notify';
import { resolveRole } from '#shared/permissions/roles';
import { removeUser, saveRole, saveUser } from './teamActions';

/** How a sync ends that a change runs. */
const synced = vi.hoisted(() => ({ ok: true, pending: 0, error: null as string | null }));
/**
 * Vitest moves vi.mock above the imports, so its factory can use just what vi.hoisted has made by
 * then. Each call resolves to the same object, which lets a test change the outcome by assigning
 * to it.
 */
const syncNow = vi.hoisted(() => vi.fn(async () => synced));
vi.mock('#services/sync', () => ({ syncNow, NOT_FINISHED: 'Sync did not finish' }));

/**
 * "role_17" is neither built in nor stored, so it stands for a role that another device made.
 */
const bilal = { name: 'Bilal', phone: '+923001112223', role: 'role_17', username: 'bilal' };
const stored = { ...bilal, id: 'u_remote_5', isOwner: false };
const upsert = vi.fn();

beforeEach(async () => {
  const kept = new Map<string, string>();
  // Map's set needs its map as `this`, hence the bind.
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) });
  await saveSettings({ sync: { users: [stored], roles: [] } });
  vi.stubGlobal('api', { sharedUsers: { upsert: upsert.mockReset() } });
});
// `synced` isn't reset here, so a test that changes it has to put it back.
afterEach(() => void vi.unstubAllGlobals());

it('neither lists nor announces a user whom the host has refused', async () => {
  const told = vi.fn();
  const stop = overhearToasts(told);
  upsert.mockRejectedValue(new Error('The disk is full.'));
  // Without a second argument this adds a user. The host's refusal has to come before the list or
  // a toast is touched.
  await expect(saveUser({ ...bilal, username: 'sana', password: '1234' })).rejects.toThrow('The disk is full.');
  stop();
  expect([getSettings().sync.users, told.mock.calls]).toEqual([[stored], []]);
});

// The rights of an unknown role go out as null rather than as a guess.
it.each([
  ['role_17', null],
  ['cashier', JSON.stringify(resolveRole('cashier').permissions)],
])(
  'hands the host the rights of %s only if they are known here, and the settings no password',
  async (role, permissions) => {
    await saveUser({ ...bilal, role, password: '1234' }, stored);
    expect(upsert.mock.calls).toEqual([[{ ...bilal, localId: stored.id, role, password: '1234', permissions }]]);
    expect(getSettings().sync.users).toEqual([{ ...stored, role }]);
  },
);

it('gives nobody the rights back that another till has taken from them', async () => {
  const demoted = { ...stored, role: 'salesman' };
  // The demotion arrives during the sync that saveUser runs, after the form was opened with the
  // old role.
  syncNow.mockImplementationOnce(async () => (await saveSettings({ sync: { users: [demoted] } }), synced));
  await saveUser({ ...bilal, phone: '+923009998887', password: '' }, stored);
  // The form changed just the phone, so the role is the one the sync brought in. This holds only
  // if the host is told after the sync.
  expect(upsert.mock.calls).toMatchObject([[{ phone: '+923009998887', role: 'salesman' }]]);
});

it('says that a login still works elsewhere if the service cannot be told, and only then', async () => {
  vi.stubGlobal('api', { sharedUsers: { upsert, remove: async () => undefined } });
  Object.assign(synced, { ok: false, error: "The TAVO service can't be reached." });
  const stillWorks = "the old login still works on your other devices. The TAVO service can't be reached.";
  // A new password and, in the next call, a new role both touch the login, so a failed sync is
  // reported.
  await expect(saveUser({ ...bilal, password: '1234' }, stored)).rejects.toThrow(stillWorks);
  await expect(saveUser({ ...bilal, role: 'cashier', password: '' }, stored)).rejects.toThrow(stillWorks);
  // The user is read afresh and already has the role cashier, as the change was kept here despite
  // the rejection. What differs now is the name, which doesn't affect the login, so nothing is
  // reported.
  await saveUser({ ...bilal, role: 'cashier', name: 'Bilal Ahmed', password: '' }, getSettings().sync.users[0]);
  // This rejects as well, yet the user is gone from the list afterwards.
  await expect(removeUser(stored.id)).rejects.toThrow(stillWorks);
  expect(getSettings().sync.users).toEqual([]);
  Object.assign(synced, { ok: true, error: null });
  const told = vi.fn();
  const stop = overhearToasts(told);
  await removeUser(stored.id);
  stop();
  // As one JSON text, the title and the body can be matched together.
  expect(JSON.stringify(told.mock.calls)).toMatch(/User removed.*holds within a minute/);
});

it('stores only what a form changed, and nothing of a user or role that is gone', async () => {
  const grid = { sale: { view: true }, items: { view: true } };
  const role = { id: 'role_9', name: 'Rider', description: '', builtIn: false, permissions: grid };
  // What is stored now, after the forms below were opened with `stored` and `role`: the user has
  // another role and username, and the role has lost its right to sales.
  const [demoted, narrowed] = [
    { ...stored, role: 'salesman', username: 'b.ahmed' },
    { ...role, permissions: { ...grid, sale: {} } },
  ];
  // With no host present, saving has to work through the settings alone.
  vi.stubGlobal('api', undefined);
  await saveSettings({ sync: { users: [demoted], roles: [narrowed] } });
  // allSettled waits for both saves, so the outcome of each is seen even if the other rejects.
  const saveBoth = () =>
    Promise.allSettled([
      saveUser({ ...bilal, name: 'Bilal Ahmed', password: '' }, stored),
      saveRole({ ...role, description: 'By bike' }, role),
    ]).then((ends) => ends.map(({ status }) => status));

  expect(await saveBoth()).toEqual(['fulfilled', 'fulfilled']);
  const { users, roles } = getSettings().sync;
  // The new name and description are merged into the newer entries. The right to sales stays away,
  // although the form still sent it.
  expect([users, roles]).toEqual([[{ ...demoted, name: 'Bilal Ahmed' }], [{ ...narrowed, description: 'By bike' }]]);

  // Both entries are gone now, so the saves have to fail instead of bringing them back.
  await saveSettings({ sync: { users: [], roles: [] } });
  expect(await saveBoth()).toEqual(['rejected', 'rejected']);
  expect(getSettings().sync).toMatchObject({ users: [], roles: [] });
  // An empty id marks a role as not stored yet. It is therefore added under a new id, and not
  // refused as missing.
  const copy = { ...role, id: '' };
  await saveRole(copy, copy);
  expect(getSettings().sync.roles).toEqual([{ ...role, id: expect.stringMatching(/^role_\d+$/) }]);
});
