// Each change goes to the host first, and from there to the service at once. Only what the host has taken is shown.
import { getSettings, saveSettings } from '#data/settings/settingsStore';
import { notify } from '#kit/toasts/notify';
import { getSession } from '#services/cloud/session';
import { NOT_FINISHED, syncNow } from '#services/sync';
import { editedRole, gridIn } from '#shared/permissions/roleEdits';
import { FALLBACK_ROLE_ID, type Role } from '#shared/permissions/roles';
import { changesOf, withEntry } from '#shared/records/changes';
import type { RosterUser, SyncSettings } from '#shared/settings/settings';
import type { CustomRoleMirror } from '#shared/sync/status';
import type { RoleValues } from './roleForm';
import { allRoles, heldRole, usersWithRole } from './team';
import { startUserDraft, userValuesOf, type UserValues } from './userForm';

const current = (): SyncSettings => getSettings().sync;

/** Of a user who was `opened` to be edited, only what the form changed is stored. */
export async function saveUser(values: UserValues, opened?: RosterUser): Promise<void> {
  // Another service than TAVO's own takes a user whole, also the rights that another till has taken from them meanwhile.
  if (opened && globalThis.api && !getSession()?.cloudBooks) await syncNow();
  const { password, ...entered } = opened ? withChanges(values, opened) : values;
  const user = { id: opened?.id ?? `u_${Date.now()}`, ...entered, isOwner: false };
  await upsertSharedUserMirror(user, password);
  const losesAccess = opened !== undefined && (password !== '' || user.role !== opened.role);
  // A new user may be there already, if a sync ended in between.
  await finish({ users: withEntry(current().users, user) }, opened ? 'User updated' : 'User added', losesAccess);
}

function withChanges(values: UserValues, opened: RosterUser): UserValues {
  const { users, roles } = current();
  const stored = users.find(({ id }) => id === opened.id);
  if (!stored)
    throw new Error(`${opened.name} was removed meanwhile. To give them access again, add them as a new user.`);
  const valuesOf = (user: RosterUser): UserValues => userValuesOf(startUserDraft(user, allRoles(roles)), []);
  return { ...valuesOf(stored), ...changesOf(valuesOf(opened), values) };
}

export async function removeUser(id: string): Promise<void> {
  await globalThis.api?.sharedUsers.remove(id);
  await finish({ users: current().users.filter((user) => user.id !== id) }, 'User removed', true);
}

/** Of a role that was `opened` to be edited, only what the form changed is stored. */
export async function saveRole(values: RoleValues, opened?: Role): Promise<void> {
  const id = values.id || `role_${Date.now()}`;
  const was = opened?.id ? storedRole(opened) : undefined;
  const role = { ...(was && opened ? editedRole(was, opened, values) : values), id, builtIn: false };
  const kept = await globalThis.api?.customRoles.upsert(mirrorOf(role), was && mirrorOf(was));
  const { name, description, permissions } = kept ? { ...kept, permissions: gridIn(kept.permissions) } : role;
  await finish(
    { roles: withEntry(current().roles, { ...role, name, description, permissions }) },
    opened?.id ? 'Role updated' : 'Role created',
    was !== undefined,
  );
}

function storedRole({ id, name }: Role): Role {
  const role = current().roles.find((one) => one.id === id);
  if (!role) throw new Error(`"${name}" was deleted meanwhile. Add it as a new role if you still need it.`);
  return role;
}

const mirrorOf = ({ id, name, description, permissions }: Role): CustomRoleMirror => ({
  ...{ localId: id, name, description },
  permissions: JSON.stringify(permissions),
});

export async function deleteRole({ id }: Role): Promise<void> {
  const moved = usersWithRole(current().users, id).map((user) => ({ ...user, role: FALLBACK_ROLE_ID }));
  for (const user of moved) await upsertSharedUserMirror(user, '');
  await globalThis.api?.customRoles.remove(id);
  const { users, roles } = current();
  await finish(
    {
      users: moved.reduce((list, user) => withEntry(list, user), users),
      roles: roles.filter((role) => role.id !== id),
    },
    'Role deleted',
    moved.length > 0,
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

/** A till at TAVO's own service asks every minute what the owner has changed, and one at another service when it syncs. */
const FOLLOWS = 'Where they are signed in on another till, it holds within a minute. If it doesn’t, sign out there.';
/** In a build without a host, users and roles are never synced. */
const ONLY_HERE =
  'Only the list here has changed, not who can sign in. Do the same in the desktop app, and it holds everywhere.';

/**
 * `losesAccess` says that somebody may do less from now on. Then it fails if the service can't be told, and the dialog
 * says what that means. The same again only tells the service.
 */
async function finish(sync: Partial<SyncSettings>, title: string, losesAccess: boolean): Promise<void> {
  await saveSettings({ sync });
  const failure = globalThis.api && (await sendNow());
  if (failure && losesAccess)
    throw new Error(
      `It is saved here, but the service couldn't be told. Until it is, the old login still works on your other devices. ${failure.replace(/\.?$/, '.')} Try again, or it is told with the next sync.`,
    );
  const follows = losesAccess ? FOLLOWS : undefined;
  notify({ title, body: globalThis.api ? follows : ONLY_HERE, intent: 'success' });
}

/** Answers why it failed; null when the service has all changes. */
async function sendNow(): Promise<string | null> {
  const { ok, pending, error } = await syncNow();
  // A sync that was running already may have sent the staff before this change.
  const last = ok && pending > 0 ? await syncNow() : { ok, error };
  return last.ok ? null : (last.error ?? NOT_FINISHED);
}
