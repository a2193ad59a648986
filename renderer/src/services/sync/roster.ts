import { useEffect } from 'react';
import { getSettings, setSync } from '#data/settings/settingsStore';
import type { RosterUser } from '#shared/settings/settings';
import type { SharedUserRosterEntry } from '#shared/sync/status';

/** The staff as the cloud knows them, with the passwords that only this device has. The owner stays as they are. */
export function mergeRoster(
  current: readonly RosterUser[],
  pushed: readonly Partial<SharedUserRosterEntry>[],
): RosterUser[] {
  const owner = current.find((user) => user.isOwner);
  const staff = pushed.map(({ id = '', name = '', phone, role, username }): RosterUser => {
    const known = current.find((user) => user.id === id && !user.isOwner);
    return {
      id,
      name,
      phone: phone ?? '',
      role: role || known?.role || 'salesman',
      isOwner: false,
      ...definedOnly({ username: username || known?.username, password: known?.password }),
    };
  });
  return owner ? [owner, ...staff] : staff;
}

/** Takes over every change of the staff that comes from the cloud. */
export function useSharedRoster(): void {
  useEffect(
    () =>
      globalThis.api?.sharedUsers.onRemoteUsersChanged((pushed) =>
        setSync({ users: mergeRoster(getSettings().sync.users, pushed) }),
      ),
    [],
  );
}

const definedOnly = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<T>;
