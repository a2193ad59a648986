import type { SyncSteps } from './engine';
import { countDue, shareBooks } from './books/exchange';
import { sharePictures } from './books/pictures';
import { askForSeries } from './books/series';
import { pullMasterData, pullStaff, runFeed, runPull } from './pull';
import { PLAIN_CREATES, STAFF_TASKS, countPending, runPush } from './push';
import { linkedCloudBooks } from './cloudBooks';

/** The cycle of a program with a host. */
export const SYNC_STEPS: SyncSteps = {
  numberSales: async (run) => (run.isOwnService ? askForSeries(run) : undefined),
  feed: async (run) => (run.isOwnService ? undefined : runFeed(run)),
  push: async (run) => {
    if (!run.isOwnService) return runPush(run);
    // First, as whoever was dismissed must not get in again. Another till may have brought the staff already.
    await pullStaff(run);
    await runPush(run, STAFF_TASKS);
    await shareBooks(run);
    // Until then a till waits for an item that it lacks.
    await run.setCursor('products', 'came');
    await sharePictures(run);
  },
  pull: async (run) => (run.isOwnService ? undefined : runPull(run)),
  countPending: async (exec) =>
    (await linkedCloudBooks(exec)) === null
      ? countPending(exec)
      : (await countDue(exec)) + (await countPending(exec, STAFF_TASKS)),
};

/** The cycle of the browser build and the phone, which share master data only. */
export const MASTER_DATA_STEPS: SyncSteps = {
  feed: async () => undefined,
  push: (run) => runPush(run, PLAIN_CREATES),
  pull: pullMasterData,
  countPending: (exec) => countPending(exec, PLAIN_CREATES),
  countNeverSent: countPending,
};
