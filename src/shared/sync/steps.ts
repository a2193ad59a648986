import type { SyncSteps } from './engine';
import { pullMasterData, runFeed, runPull } from './pull';
import { countPending, countWebPendingSync, runPlainPush, runPush } from './push';

/** What a cycle does where there is a host. */
export const SYNC_STEPS: SyncSteps = { feed: runFeed, push: runPush, pull: runPull, countPending };

/** What a cycle does in the browser build and on the phone, which share master data only. */
export const MASTER_DATA_STEPS: SyncSteps = {
  feed: async () => undefined,
  push: runPlainPush,
  pull: pullMasterData,
  countPending: countWebPendingSync,
  countNeverSent: countPending,
};
