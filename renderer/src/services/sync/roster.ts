import { useEffect } from 'react';
import { ensureInit, getSettings, setSync } from '#data/settings/settingsStore';
import type { RosterUser } from '#shared/settings/settings';
import type { SharedUserRosterEntry } from '#shared/sync/status';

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

/** Takes over every change of the staff that comes from the cloud, also one that came before this window listened. */
export function useSharedRoster(): void {
  useEffect(() => {
    const host = globalThis.api?.sharedUsers;
    // If the host can't say now, the next sync does.
    host?.list().then(takeOver, () => undefined);
    return host?.onRemoteUsersChanged((pushed) => void takeOver(pushed));
  }, []);
}

async function takeOver(pushed: SharedUserRosterEntry[]): Promise<void> {
  await ensureInit();
  const current = getSettings().sync.users;
  const users = mergeRoster(current, pushed);
  if (JSON.stringify(users) !== JSON.stringify(current)) setSync({ users });
}
