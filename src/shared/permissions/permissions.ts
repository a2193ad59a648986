/**
 * An action that a role can allow in a module. Each action is granted by itself: adding, editing and deleting don't
 * need "view".
 */
export type PermissionAction = 'view' | 'add' | 'edit' | 'delete';

export type PermissionModuleKey =
  | 'dashboard'
  | 'parties'
  | 'items'
  | 'sale'
  | 'purchase'
  | 'cashbank'
  | 'reports'
  | 'grow'
  | 'sync'
  | 'utilities'
  | 'settings';

interface PermissionModule {
  key: PermissionModuleKey;
  label: string;
  actions: readonly PermissionAction[];
}

export type ModuleRights = Partial<Record<PermissionAction, boolean>>;

/**
 * The rights of a role by module. An action is allowed only if its value is `true`. Grids from a session or a file may
 * lack modules.
 */
export type PermissionGrid = Partial<Record<PermissionModuleKey, ModuleRights>>;

const ALL_ACTIONS: readonly PermissionAction[] = ['view', 'add', 'edit', 'delete'];

/** The modules in the order of the role editor's rows. */
export const PERMISSION_MODULES: readonly PermissionModule[] = [
  { key: 'dashboard', label: 'Dashboard', actions: ['view'] },
  { key: 'parties', label: 'Parties', actions: ALL_ACTIONS },
  { key: 'items', label: 'Items', actions: ALL_ACTIONS },
  { key: 'sale', label: 'Sale (Invoices, POS, Estimates…)', actions: ALL_ACTIONS },
  { key: 'purchase', label: 'Purchase & Expenses', actions: ALL_ACTIONS },
  { key: 'cashbank', label: 'Cash & Bank', actions: ALL_ACTIONS },
  { key: 'reports', label: 'Reports', actions: ['view'] },
  { key: 'grow', label: 'Grow Your Business', actions: ['view', 'edit'] },
  { key: 'sync', label: 'Sync, Share & Backup', actions: ['view', 'edit'] },
  { key: 'utilities', label: 'Utilities', actions: ['view', 'edit'] },
  { key: 'settings', label: 'Settings', actions: ['view', 'edit'] },
];

/** A grid with every module and no rights. */
export function emptyGrid(): PermissionGrid {
  return gridOf(() => ({}));
}

/** A grid with all rights. */
export function fullGrid(): PermissionGrid {
  return gridOf((module) => Object.fromEntries(module.actions.map((action) => [action, true])));
}

/** A grid with every module and only the given rights. */
export function makeGrid(rights: PermissionGrid): PermissionGrid {
  const grid = emptyGrid();
  return {
    ...grid,
    ...Object.fromEntries(Object.entries(rights).map(([key, granted]) => [key, { ...granted }])),
  };
}

export function can(
  grid: PermissionGrid | null | undefined,
  moduleKey: PermissionModuleKey,
  action: PermissionAction,
): boolean {
  return grid?.[moduleKey]?.[action] === true;
}

function gridOf(rights: (module: PermissionModule) => ModuleRights): PermissionGrid {
  return Object.fromEntries(PERMISSION_MODULES.map((module) => [module.key, rights(module)]));
}
