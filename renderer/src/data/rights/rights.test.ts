/*
 * Checks the path from a signed-in user to the pages they see: `rightsOf` turns the user and the
 * roster into rights, and `filterNavTree` cuts the real navigation down with them. The cases cover
 * the owner, staff with a role's grants and staff with none.
 */
import { describe, expect, it } from 'vitest';
import { resolveRole } from '#shared/permissions/roles';
import type { RosterUser } from '#shared/settings/settings';
import { MAIN_NAV } from '../navigation/nav';
import { filterNavTree } from './navRights';
import { rightsOf } from './rights';

/**
 * The owner is listed as a cashier on purpose, to show that this role does not limit them.
 */
const roster: RosterUser[] = [{ id: 'u1', name: 'Sana', phone: '', role: 'cashier', isOwner: true }];
/**
 * The owner id is 0, which still has to count as staff; only null or no user gives the owner
 * below.
 */
const staff = (role: string) =>
  rightsOf(
    { id: 7, username: 'ali', tavo_owner_id: 0, tavo_role: role, tavo_permissions: resolveRole(role).permissions },
    roster,
  );
/**
 * `canView` ignores the action it is handed, so this list tells which sections can be viewed, not
 * whether the checkout may add sales.
 */
const seen = (rights: ReturnType<typeof rightsOf>): string[] =>
  filterNavTree(MAIN_NAV, rights.canView).map((entry) => entry.key);

describe('what the signed-in user may do', () => {
  it('is everything for the owner, whatever the roster says', () => {
    for (const user of [null, { id: 1, tavo_owner_id: null }]) {
      const rights = rightsOf(user, roster);
      expect([rights.activeRole.id, rights.activeUser?.name, rights.can('settings', 'edit')]).toEqual([
        'admin',
        'Sana',
        true,
      ]);
      expect(filterNavTree(MAIN_NAV, rights.canView)).toEqual(MAIN_NAV);
    }
    // The owner's name comes from the roster alone. With an empty one there is no active user,
    // though the rights remain.
    expect(rightsOf(null, []).activeUser).toBeUndefined();
  });

  it.each([
    ['cashier', ['home', 'parties', 'items', 'sale', 'cashbank', 'tickets']],
    ['stockkeeper', ['home', 'parties', 'items', 'sale', 'purchase', 'reports', 'tickets']],
  ])('shows a %s only the pages of the role', (role, entries) => expect(seen(staff(role))).toEqual(entries));

  // The checkout needs `add` on top of `view`. Both roles can view sales, so `sale-invoices` opens
  // for both, but only the cashier gets `tavo`.
  it.each([
    ['stockkeeper', false],
    ['cashier', true],
  ])('opens the checkout for a %s: %s', (role, opens) => {
    const rights = staff(role);
    // Passes `can` rather than `canView`, because the filter must be able to ask for `add`.
    const pages = filterNavTree(MAIN_NAV, rights.can).flatMap(({ submenu = [] }) => submenu.map(({ key }) => key));
    expect([rights.canForNavKey('tavo'), pages.includes('tavo'), rights.canForNavKey('sale-invoices')]).toEqual([
      opens,
      opens,
      true,
    ]);
  });

  it('is nothing for staff without rights, but for the pages that everybody has', () => {
    const rights = rightsOf({ id: 7, first_name: 'Ali', tavo_owner_id: 3, tavo_role: '' }, roster);
    expect(rights).toMatchObject({
      activeUser: { id: '7', name: 'Ali', role: 'Staff', isOwner: false },
      activeRole: { id: 'Staff', builtIn: false },
    });
    expect(seen(rights)).toEqual(['tickets']);
    // Pages without a module allow each action, even `delete`; the checkout belongs to a module
    // and stays shut.
    expect([
      rights.canForNavKey('profile'),
      rights.canForNavKey('tickets', 'delete'),
      rights.canForNavKey('tavo'),
    ]).toEqual([true, true, false]);
  });

  // A page's module is looked up by its key, not by the section that holds it here: `payment-out`
  // counts as `purchase` although it is listed under `sale`.
  it('keeps only the open pages of a section', () => {
    const mixed = [
      {
        key: 'sale',
        label: 'Sale',
        submenu: [
          { key: 'payment-in', label: 'In' },
          { key: 'payment-out', label: 'Out' },
        ],
      },
    ] as const;
    expect(filterNavTree(mixed, (module) => module === 'purchase')).toMatchObject([
      { submenu: [{ key: 'payment-out' }] },
    ]);
  });
});
