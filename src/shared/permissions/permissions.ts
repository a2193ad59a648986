/** What a role can allow in a module, in the role editor's order. Adding or editing doesn't need "view". */
export const PERMISSION_ACTIONS = ['view', 'add', 'edit', 'delete'] as const;

export type PermissionAction = (typeof PERMISSION_ACTIONS)[number];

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

/** The rights of a role by module. Modules may be missing. An action is allowed only if its value is `true`. */
export type PermissionGrid = Partial<Record<PermissionModuleKey, ModuleRights>>;

/** The modules in the order of the role editor's rows. */
export const PERMISSION_MODULES: readonly PermissionModule[] = [
  { key: 'dashboard', label: 'Dashboard', actions: ['view'] },
  { key: 'parties', label: 'Parties', actions: PERMISSION_ACTIONS },
  { key: 'items', label: 'Items', actions: PERMISSION_ACTIONS },
  { key: 'sale', label: 'Sale (Invoices, POS, Estimates…)', actions: PERMISSION_ACTIONS },
  { key: 'purchase', label: 'Purchase & Expenses', actions: PERMISSION_ACTIONS },
  { key: 'cashbank', label: 'Cash & Bank', actions: PERMISSION_ACTIONS },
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
