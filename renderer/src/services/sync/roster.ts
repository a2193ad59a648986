import { useEffect } from 'react';
import { ensureInit, getSettings, setSync } from '#data/settings/settingsStore';
import { mergeRoster } from '#shared/sync/roster';
import type { SharedUserRosterEntry } from '#shared/sync/status';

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
