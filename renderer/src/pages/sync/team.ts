// The shop's users and roles, as the page shows them.
import type { SessionUser } from '#services/account';
import { BUILT_IN_ROLES, resolveRole, type Role } from '#shared/permissions/roles';
import { DEFAULTS } from '#shared/settings/defaults';
import type { RosterUser } from '#shared/settings/settings';
import { counted } from '#shared/rules/counted';

export const allRoles = (customRoles: readonly Role[]): Role[] => [...BUILT_IN_ROLES, ...customRoles];

/** A role as a user holds it. One that this device doesn't know has no `permissions` here. */
type HeldRole = Pick<Role, 'id' | 'name' | 'description'> & Partial<Pick<Role, 'permissions'>>;

/** A custom role may be known only to another device. Whoever has it keeps its rights. */
export function heldRole(stored: string, roles: readonly Role[]): HeldRole {
  const role = resolveRole(stored, roles);
  if (['', folded(role.id), folded(role.name)].includes(folded(stored))) return role;
  return {
    id: stored,
    name: stored.startsWith('role_') ? 'Custom role' : stored,
    description: 'This role was made on another device. The user keeps its rights unless you choose another.',
  };
}

export const folded = (name: string | undefined): string => (name ?? '').trim().toLowerCase();

export const searchUsers = (users: readonly RosterUser[], search: string): RosterUser[] =>
  users.filter(({ name, phone, role }) => [name, phone, role].some((text) => folded(text).includes(folded(search))));

export const usersWithRole = (users: readonly RosterUser[], roleId: string): RosterUser[] =>
  users.filter(({ isOwner, role }) => !isOwner && role === roleId);

/** The owner's row has no username. The owner signs in with that of the account, or with its e-mail address. */
export function takenUsernames(
  users: readonly RosterUser[],
  editing: RosterUser | undefined,
  owner: Pick<SessionUser, 'username' | 'email'> | null,
): string[] {
  const others = users.filter(({ id }) => id !== editing?.id).map(({ username }) => username);
  return [owner?.username, owner?.email, ...others].map((name) => folded(name ?? '')).filter(Boolean);
}

export const takenRoleNames = (roles: readonly Role[], editing: Role | undefined): string[] =>
  roles.filter(({ id }) => id !== editing?.id).map(({ name }) => folded(name));

/** Not stored yet, which its empty id tells. */
export const duplicateRole = (role: Role): Role => ({ ...role, id: '', name: `${role.name} (Copy)`, builtIn: false });

export function deleteRoleMessage({ name }: Pick<Role, 'name'>, holders: number): string {
  if (holders === 0) return `"${name || 'This role'}" will be permanently deleted.`;
  return `${counted(holders, 'user')} currently have "${name}" — they'll be moved to Salesman.`;
}

const NOT_NAMED_YET = DEFAULTS.sync.users.find(({ isOwner }) => isOwner)?.name;

/**
 * The staff list as it is shown to staff. On a device where the owner has never signed in, the owner's row still has
 * the name "You (Owner)", which would mean the reader.
 */
export const asStaffSeeIt = (users: readonly RosterUser[]): RosterUser[] =>
  users.map((user) => (user.isOwner && user.name === NOT_NAMED_YET ? { ...user, name: 'Account owner' } : user));

/** The roster with the owner's name and phone as the account has them; null when it has them already. */
export function withOwnerDetails(
  users: readonly RosterUser[],
  account: Pick<SessionUser, 'first_name' | 'last_name' | 'phone'>,
): RosterUser[] | null {
  const owner = users.find(({ isOwner }) => isOwner);
  if (!owner) return null;
  const names = [account.first_name, account.last_name].map((part) => part?.trim());
  const name = names.filter(Boolean).join(' ') || owner.name;
  const phone = account.phone?.trim() || owner.phone;
  if (name === owner.name && phone === owner.phone) return null;
  return users.map((user) => (user === owner ? { ...owner, name, phone } : user));
}
