/*
 * Checks the rules behind the user and role forms by calling their functions directly, without
 * rendering a page or storing anything. The cases cover which names are suggested, taken or
 * refused, how a stored role is recognised, and how one right in the grid pulls others along.
 * Lists of taken names are passed in by hand or built with the helpers of team.
 */
import { expect, it } from 'vitest';
import { PERMISSION_MODULES, can, emptyGrid, type PermissionGrid } from '#shared/permissions/permissions';
import { BUILT_IN_ROLES, resolveRole } from '#shared/permissions/roles';
import { roleNameFault, toggleCell, toggleColumn } from './roleForm';
import { allRoles, duplicateRole, heldRole, takenRoleNames, takenUsernames } from './team';
import { checkUser, suggestUsername, type UserMessages, type UserValues } from './userForm';

// Taken names count in any case: "counter.staff" and "counter.staff2" are gone, so the number goes
// up to 3. A name without Latin letters falls back on "user", and a blank one gets no suggestion.
it.each([
  ['Counter Staff', [], 'counter.staff'],
  ['Counter Staff', ['Counter.Staff', 'counter.staff2'], 'counter.staff3'],
  ['  Store-Keeper 2 ', [], 'store.keeper.2'],
  ['(Ali)', [], 'ali'],
  ['بلال', ['user'], 'user2'],
  ['  ', [], ''],
])('suggests for %j beside %j the user name %j', (name, taken, suggested) => {
  expect(suggestUsername(name, taken)).toBe(suggested);
});

it("offers nobody the owner's or a colleague's name, and leaves a user their own", () => {
  const sana = { id: 'u_1', name: 'Sana', phone: '', role: 'cashier', isOwner: false, username: 'Sana' };
  const owner = { username: 'Amna', email: 'amna@shop.pk' };
  // The owner can sign in with the e-mail address too, so it counts as taken. The result is in
  // lower case, though both names are stored with a capital.
  expect(takenUsernames([sana], undefined, owner)).toEqual(['amna', 'amna@shop.pk', 'sana']);
  expect(takenUsernames([sana], sana, owner)).not.toContain('sana');
});

// Each case alters a valid user. An odd phone number passes, and with several fields blank just
// the name is reported. "123" is one character short, while the unchanged "1234" passes.
it.each<[Partial<UserValues>, boolean, UserMessages | undefined]>([
  [{ phone: '+923' }, true, undefined],
  [{ name: '', phone: '', password: '' }, true, { name: 'Full name is required' }],
  [{ username: '' }, false, { username: 'Username is required' }],
  [{ username: 'SANA', password: '' }, true, { username: 'This username is already taken' }],
  [{ password: '' }, true, { password: 'Password is required' }],
  [{ password: '' }, false, undefined],
  [{ password: '123' }, false, { password: 'Minimum 4 characters' }],
])('checks a user with %j (new: %s)', (changes, isNew, fault) => {
  const user = { name: 'Bilal', phone: '+923001112223', role: 'cashier', username: 'bilal', password: '1234' };
  expect(checkUser({ ...user, ...changes }, isNew, ['sana'])).toEqual(fault);
});

// "Cashier" matches its role despite the capital, and an empty role counts as salesman. "role_17"
// matches nothing, so it keeps its id and comes back without permissions.
it.each([
  ['Cashier', 'cashier', true],
  ['', 'salesman', true],
  ['role_17', 'role_17', false],
])('takes the stored role %j for %j (known here: %s)', (stored, id, isKnown) => {
  const role = heldRole(stored, BUILT_IN_ROLES);
  expect([role.id, role.permissions !== undefined]).toEqual([id, isKnown]);
});

it("refuses another role's name in any case, also for a second copy", () => {
  // The copy's id is empty, so takenRoleNames leaves out no stored role for it and its name
  // clashes with the first copy. The stored one is left out by its id and may keep its name.
  const copy = duplicateRole(resolveRole('manager'));
  const stored = { ...copy, id: 'role_1' };
  const roles = allRoles([stored]);
  const TAKEN = 'A role with this name already exists';
  expect(roleNameFault(copy.name, takenRoleNames(roles, copy))).toBe(TAKEN);
  expect(roleNameFault(' admin', takenRoleNames(roles, stored))).toBe(TAKEN);
  expect(roleNameFault(copy.name, takenRoleNames(roles, stored))).toBeUndefined();
});

it('fills a column unless it is full, and lets nobody change what they cannot open', () => {
  // Gives two numbers: how many modules can be viewed and how many can be edited.
  const counts = (grid: PermissionGrid) =>
    (['view', 'edit'] as const).map((action) => PERMISSION_MODULES.filter(({ key }) => can(grid, key, action)).length);
  // Granting edit opens the module as well, hence 1 and 1. Taking view away clears its other
  // rights, hence 0 and 0.
  const one = toggleCell(emptyGrid(), 'sale', 'edit');
  expect([counts(one), counts(toggleCell(one, 'sale', 'view'))]).toEqual([
    [1, 1],
    [0, 0],
  ]);
  // Edit was granted for one module, so the column isn't full and gets filled, with view
  // alongside. Toggled again it loses edit alone: 9 and 0.
  const filled = toggleColumn(one, 'edit');
  expect(counts(filled)).toEqual([9, 9]);
  expect(counts(toggleColumn(filled, 'edit'))).toEqual([9, 0]);
  // Some modules can be viewed but not edited and are still closed in `filled`. The first toggle
  // opens those; the second finds the column full and takes view from it, and edit goes too.
  expect(counts(toggleColumn(toggleColumn(filled, 'view'), 'view'))).toEqual([0, 0]);
});
