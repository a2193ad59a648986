import {
  PERMISSION_MODULES,
  can,
  type PermissionAction,
  type PermissionGrid,
  type PermissionModuleKey,
} from '#shared/permissions/permissions';
import type { Role } from '#shared/permissions/roles';
import { folded } from './team';

/** `id` is empty for a role that isn't stored yet. */
export type RoleValues = Omit<Role, 'builtIn'>;

export const ACTION_LABELS: Readonly<Record<PermissionAction, string>> = {
  view: 'View',
  add: 'Add',
  edit: 'Edit',
  delete: 'Delete',
};

export function roleNameFault(name: string, taken: readonly string[]): string | undefined {
  if (folded(name) === '') return 'Role name is required';
  return taken.includes(folded(name)) ? 'A role with this name already exists' : undefined;
}

export const toggleCell = (grid: PermissionGrid, module: PermissionModuleKey, action: PermissionAction) =>
  withRight(grid, module, action, !can(grid, module, action));

/** Grants the action wherever it exists, or takes it away if it is granted everywhere. */
export function toggleColumn(grid: PermissionGrid, action: PermissionAction): PermissionGrid {
  const modules = PERMISSION_MODULES.filter(({ actions }) => actions.includes(action));
  const isGranted = !modules.every(({ key }) => can(grid, key, action));
  return modules.reduce((changed, { key }) => withRight(changed, key, action, isGranted), grid);
}

/** Nobody can add to, edit or delete from what they can't open. */
function withRight(
  grid: PermissionGrid,
  module: PermissionModuleKey,
  action: PermissionAction,
  isGranted: boolean,
): PermissionGrid {
  const others = action === 'view' && !isGranted ? {} : grid[module];
  return { ...grid, [module]: { ...others, ...(isGranted && { view: true }), [action]: isGranted } };
}
