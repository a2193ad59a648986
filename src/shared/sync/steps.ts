import type { SyncSteps } from './engine';
import { countDue, shareBooks } from './books/exchange';
import { sharePictures } from './books/pictures';
import { pullMasterData, runFeed, runPull } from './pull';
import { pullSharedUsers, CUSTOM_ROLES } from './pull/staff';
import { pullEntity } from './pull/pullEntity';
import { countPending, countWebPendingSync, runPlainPush, runPush, runTasks } from './push';
import { STAFF_TASKS } from './push/staff';
import { linkedCloudBooks } from './cloudBooks';

/** The cycle of a program with a host. */
export const SYNC_STEPS: SyncSteps = {
  feed: async (run) => (run.knowsExtensions ? undefined : runFeed(run)),
  push: async (run) => {
    if (!run.knowsExtensions) return runPush(run);
    await shareBooks(run);
    await sharePictures(run);
    await runTasks(STAFF_TASKS, run);
  },
  async pull(run) {
    if (!run.knowsExtensions) return runPull(run);
    await pullEntity(run, CUSTOM_ROLES);
    await pullSharedUsers(run);
  },
  countPending: async (exec) => ((await linkedCloudBooks(exec)) === null ? countPending(exec) : countDue(exec)),
};

/** The cycle of the browser build and the phone, which share master data only. */
export const MASTER_DATA_STEPS: SyncSteps = {
  feed: async () => undefined,
  push: runPlainPush,
  pull: pullMasterData,
  countPending: countWebPendingSync,
  countNeverSent: countPending,
};
