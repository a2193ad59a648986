import type { PermissionGrid } from '../permissions/permissions';
import { BUILT_IN_ROLES } from '../permissions/roles';
import { isPlainObject } from '../settings/merge';
import { readPath, rowsOf } from './pull/cloudRows';
import { isUnimplementedBackendRoute, type SyncRun } from './run';

/** The fields of a signed-in user that tell their role. */
export interface OwnRole {
  /** Missing when the service gives the role no name. */
  tavo_role?: string;
  tavo_permissions: PermissionGrid;
  /** When the `login` (its password), the `role` and the role's `rights` were changed. Only TAVO's own service tells. */
  tavo_changed?: ChangeTimes;
}
export type ChangeTimes = Readonly<Record<string, unknown>>;

/** The role that somebody of the staff has by now. Undefined where the service doesn't tell. */
export async function readOwnRole(
  run: Pick<SyncRun, 'request' | 'failed'>,
  userId: number,
): Promise<OwnRole | undefined> {
  try {
    const staff = rowsOf(readPath(await run.request('/api/sync/users-changes'), ['users']));
    const own = staff.find(({ id }) => Number(id) === userId);
    const grid = own?.tavo_permissions ?? own?.permissions;
    if (!own || !isPlainObject(grid)) return undefined;
    const name = own.tavo_role ?? BUILT_IN_ROLES.find(({ id }) => id === own.role)?.name;
    return {
      ...(typeof name === 'string' && { tavo_role: name }),
      tavo_permissions: grid,
      ...(isPlainObject(own.tavo_changed) && { tavo_changed: own.tavo_changed }),
    };
  } catch (error) {
    if (!isUnimplementedBackendRoute(error)) run.failed('readOwnRole', error);
    return undefined;
  }
}
