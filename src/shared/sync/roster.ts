import type { RosterUser } from '../settings/settings';
import type { SharedUserRosterEntry } from './status';

/** The staff as the host knows them. The owner stays as they are. A password that an older version kept is dropped. */
export function mergeRoster(
  current: readonly RosterUser[],
  pushed: readonly Partial<SharedUserRosterEntry>[],
): RosterUser[] {
  const owner = current.find((user) => user.isOwner);
  const staff = pushed.map(({ id = '', name = '', phone, role, username }): RosterUser => {
    const known = current.find((user) => user.id === id && !user.isOwner);
    const signsInAs = username || known?.username;
    return {
      id,
      name,
      phone: phone ?? '',
      role: role || known?.role || 'salesman',
      isOwner: false,
      ...(signsInAs && { username: signsInAs }),
    };
  });
  return owner ? [owner, ...staff] : staff;
}
