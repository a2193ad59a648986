import type { SyncSteps } from './engine';
import { askFirst } from './firstQuestion';
import { noteHeard } from './heard';
import { pullMasterData, runFeed, runPull } from './pull';
import { countPending, countWebPendingSync, runPlainPush, runPush } from './push';

/** The cycle of a program with a host. */
export const SYNC_STEPS: SyncSteps = {
  numberSales: askFirst,
  feed: runFeed,
  push: runPush,
  async pull(run) {
    await runPull(run);
    await noteHeard(run);
  },
  countPending,
};

/** The cycle of the browser build and the phone, which share master data only. */
export const MASTER_DATA_STEPS: SyncSteps = {
  feed: async () => undefined,
  push: runPlainPush,
  pull: pullMasterData,
  countPending: countWebPendingSync,
  countNeverSent: countPending,
};
