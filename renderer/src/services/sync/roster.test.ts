/*
 * Checks how `mergeRoster` joins the stored staff with the list pushed from the cloud: the pushed
 * list decides who stays, except for a stored owner.
 */
import { expect, it } from 'vitest';
import type { RosterUser } from '#shared/settings/settings';
import { mergeRoster } from '#shared/sync/roster';

const owner: RosterUser = { id: 'me', name: 'Amna', phone: '', role: 'admin', isOwner: true };
const bilal: RosterUser = {
  id: '1',
  name: 'Bilal',
  phone: '1',
  role: 'cashier',
  isOwner: false,
  username: 'bilal',
  password: 'kept',
};

it('takes over the staff from the cloud, and keeps the owner but no password', () => {
  const pushed = [
    { id: '2', name: 'Sana' },
    { id: '1', name: 'Bilal Ahmed', phone: '2' },
  ];
  // Bilal is matched by his id and keeps the role and username that the push leaves out, while
  // Sana gets defaults. `toEqual` takes an undefined password for a missing one.
  expect(mergeRoster([bilal, owner], pushed)).toEqual([
    owner,
    { id: '2', name: 'Sana', phone: '', role: 'salesman', isOwner: false },
    { ...bilal, name: 'Bilal Ahmed', phone: '2', password: undefined },
  ]);
  expect(mergeRoster([owner, bilal], [])).toEqual([owner]);
  expect(mergeRoster([bilal], [])).toEqual([]);
  // Nobody becomes the owner, or gets the owner's password, by having their id.
  expect(mergeRoster([{ ...owner, password: 'secret' }], [{ id: 'me', name: 'Eve' }])[1]).toEqual({
    id: 'me',
    name: 'Eve',
    phone: '',
    role: 'salesman',
    isOwner: false,
  });
});
