/*
 * Turns the signed-in user and the roster into one `Rights` object. Staff are judged by the grid
 * that came with their session, the owner by the `admin` role. The checks by module and by page
 * both end in `allows`, so they cannot disagree about a grant.
 */
import {
  can,
  emptyGrid,
  type PermissionAction,
  type PermissionGrid,
  type PermissionModuleKey,
} from '#shared/permissions/permissions';
import { resolveRole, type Role } from '#shared/permissions/roles';
import { isStaff } from '#shared/permissions/signedIn';
import type { RosterUser } from '#shared/settings/settings';
import { mayOpen, moduleForNavKey } from './navRights';

/** The fields of the signed-in user that decide about their rights. */
export interface SignedInUser {
  id?: number | string | null;
  first_name?: string | null;
  username?: string | null;
  tavo_owner_id?: number | string | null;
  /**
   * Serves as the id and name of the role only. What it grants is read from `tavo_permissions`.
   */
  tavo_role?: string | null;
  /**
   * Without a grid a staff member gets an empty one, so only pages without a module open.
   */
  tavo_permissions?: PermissionGrid | null;
}

export interface Rights {
  /**
   * Undefined when the roster lists no owner.
   */
  activeUser: Pick<RosterUser, 'id' | 'name' | 'role' | 'isOwner'> | undefined;
  activeRole: Role;
  can(module: PermissionModuleKey, action?: PermissionAction): boolean;
  canView(module: PermissionModuleKey): boolean;
  /** Pages that belong to no module are open to everybody. */
  canForNavKey(navKey: string, action?: PermissionAction): boolean;
}

/** The rights of the signed-in user. The owner may do everything, a staff member what their role grants. */
export function rightsOf(user: SignedInUser | null | undefined, roster: readonly RosterUser[]): Rights {
  // No user at all is treated as the owner too, so callers get full rights for null.
  const { activeUser, activeRole } = user && isStaff(user) ? staffMember(user) : owner(roster);
  const allows = (module: PermissionModuleKey, action: PermissionAction = 'view'): boolean =>
    can(activeRole.permissions, module, action);
  return {
    activeUser,
    activeRole,
    can: allows,
    // Takes the module alone, so it also fits where a check with an action is expected, and then
    // answers for `view` whatever the action.
    canView: (module) => allows(module),
    canForNavKey: (navKey, action = 'view') => {
      // Viewing goes through `mayOpen` for the checkout's sake, which needs `add` as well. Other
      // actions depend on the module alone.
      if (action === 'view') return mayOpen(navKey, allows);
      const module = moduleForNavKey(navKey);
      return !module || allows(module, action);
    },
  };
}

function staffMember(user: SignedInUser): Pick<Rights, 'activeUser' | 'activeRole'> {
  // `||` also replaces an empty role, which `??` would let through.
  const role = user.tavo_role || 'Staff';
  return {
    activeUser: { id: String(user.id ?? ''), name: user.first_name || user.username || 'Staff', role, isOwner: false },
    activeRole: {
      id: role,
      name: role,
      description: '',
      builtIn: false,
      permissions: user.tavo_permissions ?? emptyGrid(),
    },
  };
}

/**
 * Finds the owner by `isOwner`; the role in that roster entry has no effect on the rights.
 */
const owner = (roster: readonly RosterUser[]): Pick<Rights, 'activeUser' | 'activeRole'> => ({
  activeUser: roster.find((user) => user.isOwner),
  activeRole: resolveRole('admin'),
});
