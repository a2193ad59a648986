import { useEffect } from 'react';
import { isAlike } from '#basics/isAlike';
import { usePermissions } from '#data/rights/usePermissions';
import { ensureInit, getSettings, setSync } from '#data/settings/settingsStore';
import { mergeRoster } from '#shared/sync/roster';
import type { SharedUserRosterEntry } from '#shared/sync/status';

/**
 * Takes over every change of the staff that comes from the cloud, also one that came before this window listened. The host
 * shows the staff only to those who may open their page.
 */
export function useSharedRoster(): void {
  const mayView = usePermissions().canView('sync');
  useEffect(() => {
    const host = mayView ? globalThis.api?.sharedUsers : undefined;
    // If the host can't say now, the next sync does.
    host?.list().then(takeOver, () => undefined);
    return host?.onRemoteUsersChanged((pushed) => void takeOver(pushed));
  }, [mayView]);
}

async function takeOver(pushed: SharedUserRosterEntry[]): Promise<void> {
  await ensureInit();
  const current = getSettings().sync.users;
  const users = mergeRoster(current, pushed);
  if (!isAlike(users, current)) setSync({ users });
}
