/*
 * Checks how a stored reference finds its role, and what the grids grant. The lookups run over the
 * built-in roles and one custom role, `packer`, and the grid checks compare `can` with the actions
 * that each module lists.
 */
import { describe, expect, it } from 'vitest';
import { can, emptyGrid, fullGrid, makeGrid, PERMISSION_ACTIONS, PERMISSION_MODULES } from './permissions';
import { BUILT_IN_ROLES, resolveRole, type Role } from './roles';

const packer: Role = {
  id: 'role_1',
  name: 'Packer',
  description: '',
  builtIn: false,
  permissions: makeGrid({ items: { view: true } }),
};

// "Salesman" fits no id, as ids are compared with regard to case, nor the full name "Salesman /
// Biller", so it gets there by the fallback, just as "gone" does.
describe('the role that a stored reference means', () => {
  it.each([
    ['', 'salesman'],
    [undefined, 'salesman'],
    ['Salesman', 'salesman'],
    ['Admin', 'admin'],
    ['  admin ', 'admin'],
    ['stock keeper', 'stockkeeper'],
    ['role_1', 'role_1'],
    ['packer', 'role_1'],
    ['gone', 'salesman'],
  ])('of "%s" is %s', (reference, id) => expect(resolveRole(reference, [packer]).id).toBe(id));

  it('is the built-in one when a custom role has its name', () => {
    expect(resolveRole('admin', [{ ...packer, id: 'admin', name: 'Admin' }]).builtIn).toBe(true);
  });
});

describe('a grid of rights', () => {
  it('grants each module no more than it knows', () => {
    for (const { key, actions } of PERMISSION_MODULES) {
      for (const action of PERMISSION_ACTIONS) {
        expect(can(fullGrid(), key, action)).toBe(actions.includes(action));
        expect(can(emptyGrid(), key, action)).toBe(false);
      }
    }
    // `makeGrid` copies rights without comparing them with the module's actions, so this catches a
    // built-in role that is given more than "view" in the reports.
    expect(BUILT_IN_ROLES.filter((role) => can(role.permissions, 'reports', 'add'))).toEqual([]);
  });

  it('takes only what is exactly true for granted', () => {
    const stored = JSON.parse('{"items": {"view": "yes", "edit": false}, "sale": null}');
    expect([
      can(stored, 'items', 'view'),
      can(stored, 'items', 'edit'),
      can(stored, 'sale', 'view'),
      can(null, 'sale', 'view'),
    ]).toEqual(Array(4).fill(false));
  });
});
