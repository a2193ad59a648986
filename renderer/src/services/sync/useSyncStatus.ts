import { useEffect, useState } from 'react';
import type { SyncStatus } from '#shared/sync/status';
import { followSyncStatus } from './syncNow';

/** The status of the sync, once it is known. */
export function useSyncStatus(): SyncStatus | undefined {
  const [status, setStatus] = useState<SyncStatus>();
  useEffect(() => followSyncStatus(setStatus), []);
  return status;
}
