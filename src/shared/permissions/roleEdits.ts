import { z } from 'zod';
import { parseJson } from '#basics/parseJson';
import { changesOf } from '../records/changes';
import { PERMISSION_MODULES, can, type PermissionGrid } from './permissions';
import type { Role } from './roles';

type RoleFields = Pick<Role, 'name' | 'description' | 'permissions'>;

/** A role as it is `now`, with what a form changed since `opened`, which gives back no right taken away since. */
export function editedRole(now: RoleFields, opened: RoleFields, entered: RoleFields): RoleFields {
  const [{ permissions: before, ...texts }, { permissions, ...enteredTexts }] = [opened, entered];
  return { ...now, ...changesOf(texts, enteredTexts), permissions: editedGrid(now.permissions, before, permissions) };
}

function editedGrid(now: PermissionGrid, opened: PermissionGrid, entered: PermissionGrid): PermissionGrid {
  const grid = { ...now };
  for (const { key, actions } of PERMISSION_MODULES) {
    const changed = actions.filter((action) => can(opened, key, action) !== can(entered, key, action));
    if (changed.length === 0) continue;
    const rights = { ...now[key], ...Object.fromEntries(changed.map((action) => [action, can(entered, key, action)])) };
    // Nobody can add to, edit or delete from what they can't open any more.
    grid[key] = rights.view ? rights : {};
  }
  return grid;
}

const GRID = z.custom<PermissionGrid>((grid) => typeof grid === 'object' && grid !== null);

/** The grid in a stored JSON text. One that can't be read grants nothing. */
export const gridIn = (json: string): PermissionGrid => GRID.safeParse(parseJson(json)).data ?? {};
