import {
  PERMISSION_MODULES,
  can,
  type PermissionAction,
  type PermissionGrid,
  type PermissionModuleKey,
} from './permissions';

export type Right = `${PermissionModuleKey}.${PermissionAction}`;

/** Who may do a thing: all who are signed in, the shop's owner alone, or those whose role has one of these rights. */
export type Need = 'signedIn' | 'owner' | readonly Right[];

/** "anybody" also means people of other shops, and whoever sits at a computer on which nobody is signed in. */
export type CallNeed = Need | 'anybody';

/** What only the owner and Admins have. */
export const ALL_RIGHTS: readonly Need[] = PERMISSION_MODULES.flatMap(({ key, actions }) =>
  actions.map((action): Need => [`${key}.${action}`]),
);

/** Only one page shows the staff, with their phone numbers. */
export const SEE_STAFF: Need = ['sync.view'];

/** A grid grants what a role may do. The owner has none, because no right is refused to them. */
export function isMet(need: Need, rights: 'owner' | PermissionGrid): boolean {
  if (need === 'signedIn' || rights === 'owner') return true;
  return need !== 'owner' && need.some((right) => isGranted(rights, right));
}

function isGranted(grid: PermissionGrid, right: Right): boolean {
  const [module, action] = right.split('.') as [PermissionModuleKey, PermissionAction];
  return can(grid, module, action);
}
