/*
 * Defines the built-in roles with their grids of rights, and turns the reference stored for a user
 * into one of these or a custom role. A reference that fits none gets the fallback role, so
 * callers always receive a role. It is the listed object itself, not a copy, so changing it would
 * change it for everyone who resolves it later.
 */
import { fullGrid, makeGrid, type ModuleRights, type PermissionGrid } from './permissions';

export interface Role {
  id: string;
  name: string;
  description: string;
  /** Built-in roles are defined in this file, custom ones in the settings. */
  builtIn: boolean;
  permissions: PermissionGrid;
}

/**
 * Several roles name the same constants, but `makeGrid` copies the rights of each module, so no
 * two grids share an object.
 */
const V: ModuleRights = { view: true };
const VA: ModuleRights = { view: true, add: true };
const VE: ModuleRights = { view: true, edit: true };
const VAE: ModuleRights = { view: true, add: true, edit: true };
const VAED: ModuleRights = { view: true, add: true, edit: true, delete: true };

/**
 * The type demands at least one role, so that the first can be taken without a check for
 * undefined.
 */
export const BUILT_IN_ROLES: readonly [Role, ...Role[]] = [
  {
    id: 'admin',
    name: 'Admin',
    description: "Full access to every module. Always the account owner's effective role.",
    builtIn: true,
    permissions: fullGrid(),
  },
  {
    id: 'manager',
    name: 'Manager',
    description:
      'Runs day-to-day operations — parties, items, sale and purchase — without access to Settings, Sync, or billing.',
    builtIn: true,
    permissions: makeGrid({
      dashboard: V,
      parties: VAED,
      items: VAED,
      sale: VAED,
      purchase: VAED,
      cashbank: VAE,
      reports: V,
      grow: V,
      utilities: V,
    }),
  },
  {
    id: 'salesman',
    name: 'Salesman / Biller',
    description: 'Creates sale invoices and looks up items/parties. No purchase, cash & bank, or reports access.',
    builtIn: true,
    permissions: makeGrid({ dashboard: V, parties: VA, items: V, sale: VA }),
  },
  {
    id: 'cashier',
    name: 'Cashier',
    description: 'Runs POS billing and handles cash in/out. No purchase, item editing, or reports access.',
    builtIn: true,
    permissions: makeGrid({ dashboard: V, parties: VA, items: V, sale: VA, cashbank: VA }),
  },
  {
    id: 'stockkeeper',
    name: 'Stock Keeper',
    description: 'Manages items and receives purchase stock. No sale editing, cash & bank, or settings access.',
    builtIn: true,
    permissions: makeGrid({ dashboard: V, parties: V, items: VAED, sale: V, purchase: VAE, reports: V }),
  },
  {
    id: 'accountant',
    name: 'Accountant / CA',
    description: 'Reviews reports and manages cash & bank / purchase records. No sale editing or settings access.',
    builtIn: true,
    permissions: makeGrid({ dashboard: V, parties: V, items: V, sale: V, purchase: VE, cashbank: VAE, reports: V }),
  },
];

/** The role of a user whose own role no longer exists. It has few rights, to be safe. */
export const FALLBACK_ROLE_ID = 'salesman';

/** Finds a role by its id or, for older data, by its name. */
export function resolveRole(roleIdOrName: string | null | undefined, customRoles: readonly Role[] = []): Role {
  // Built-in roles come first because `find` stops at the first match: a custom role with the same
  // id or name can't replace one.
  const roles = [...BUILT_IN_ROLES, ...customRoles];
  const wanted = (roleIdOrName ?? '').trim();
  const withId = (id: string): Role | undefined => roles.find((role) => role.id === id);
  const withName = (name: string): Role | undefined =>
    roles.find((role) => role.name.toLowerCase() === name.toLowerCase());
  // An id goes before a name, whichever list it is in. "Admin" is no id, but equals a name when
  // case is ignored, and so gives `admin`. A blank reference skips both searches, so it can't
  // match a custom role with an empty name.
  const meant = wanted === '' ? undefined : (withId(wanted) ?? withName(wanted));
  // `FALLBACK_ROLE_ID` must remain the id of a listed role: without it the first entry, which has
  // full rights, would be the answer.
  return meant ?? withId(FALLBACK_ROLE_ID) ?? BUILT_IN_ROLES[0];
}
