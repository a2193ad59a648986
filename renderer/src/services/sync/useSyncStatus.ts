import { useEffect, useState } from 'react';
import type { SyncStatus } from '#shared/sync/status';
import { syncEngine } from './syncNow';

/** The status of the sync, once it is known. */
export function useSyncStatus(): SyncStatus | undefined {
  const [status, setStatus] = useState<SyncStatus>();
  useEffect(() => {
    // If the host can't say now, its next change does.
    globalThis.api?.sync.status().then(setStatus, () => undefined);
    const following = syncEngine().then((engine) => engine.onChanged(setStatus));
    return () => void following.then((end) => end());
  }, []);
  return status;
}
