// Each change goes to the host first, from where the sync sends it. Only what the host has taken is shown and announced.
import { getSettings, saveSettings } from '#data/settings/settingsStore';
import { notify } from '#kit/toasts/notify';
import { FALLBACK_ROLE_ID, type Role } from '#shared/permissions/roles';
import type { RosterUser, SyncSettings } from '#shared/settings/settings';
import type { RoleValues } from './roleForm';
import { heldRole, usersWithRole } from './team';
import type { UserValues } from './userForm';

const current = (): SyncSettings => getSettings().sync;

export async function saveUser({ password, ...values }: UserValues, editing?: RosterUser): Promise<void> {
  const user = { id: editing?.id ?? `u_${Date.now()}`, ...values, isOwner: false };
  await upsertSharedUserMirror(user, password);
  await finish({ users: withRecord(current().users, user) }, editing ? 'User updated' : 'User added');
}

export async function removeUser(id: string): Promise<void> {
  await globalThis.api?.sharedUsers.remove(id);
  await finish({ users: current().users.filter((user) => user.id !== id) }, 'User removed');
}

export async function saveRole(values: RoleValues): Promise<void> {
  const role = { ...values, id: values.id || `role_${Date.now()}`, builtIn: false };
  const { id: localId, name, description, permissions } = role;
  await globalThis.api?.customRoles.upsert({ localId, name, description, permissions: JSON.stringify(permissions) });
  await finish({ roles: withRecord(current().roles, role) }, values.id ? 'Role updated' : 'Role created');
}

export async function deleteRole({ id }: Role): Promise<void> {
  const moved = usersWithRole(current().users, id).map((user) => ({ ...user, role: FALLBACK_ROLE_ID }));
  for (const user of moved) await upsertSharedUserMirror(user, '');
  await globalThis.api?.customRoles.remove(id);
  const { users, roles } = current();
  await finish(
    { users: moved.reduce<RosterUser[]>(withRecord, users), roles: roles.filter((role) => role.id !== id) },
    'Role deleted',
  );
}

async function upsertSharedUserMirror(
  { id, name, phone, role, username = '' }: RosterUser,
  password: string,
): Promise<void> {
  const grid = heldRole(role, current().roles).permissions;
  const permissions = grid ? JSON.stringify(grid) : null;
  await globalThis.api?.sharedUsers.upsert({ localId: id, name, phone, role, username, password, permissions });
}

async function finish(sync: Partial<SyncSettings>, title: string): Promise<void> {
  await saveSettings({ sync });
  // In a build without a host, users and roles are never synced.
  const body = globalThis.api
    ? undefined
    : 'Only this device knows of it. Do the same in the desktop app, and it holds for every device and sign-in.';
  notify({ title, body, intent: 'success' });
}

/**
 * Replaces a record in the list, or adds it at the end. A new user may be there already, if a sync ended in between.
 */
const withRecord = <T extends { id: string }>(list: readonly T[], record: T): T[] =>
  list.some(({ id }) => id === record.id)
    ? list.map((one) => (one.id === record.id ? record : one))
    : [...list, record];
