import type { SyncSteps } from './engine';
import { pullMasterData, runFeed, runPull } from './pull';
import { countPending, countWebPendingSync, runPlainPush, runPush } from './push';

/** What a cycle does where there is a host. */
export const SYNC_STEPS: SyncSteps = { feed: runFeed, push: runPush, pull: runPull, countPending };

/** What it does in the browser and on the phone. All that only a host would send counts as never sent. */
export const MASTER_DATA_STEPS: SyncSteps = {
  feed: async () => undefined,
  push: runPlainPush,
  pull: pullMasterData,
  countPending: countWebPendingSync,
  countNeverSent: countPending,
};
