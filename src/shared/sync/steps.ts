import type { SyncSteps } from './engine';
import { pullMasterData, runFeed, runPull } from './pull';
import { countPending, countWebPendingSync, runPlainPush, runPush } from './push';
import { takeSaleNumbers } from './saleNumbers';

/** The cycle of a program with a host. */
export const SYNC_STEPS: SyncSteps = {
  numberSales: takeSaleNumbers,
  feed: runFeed,
  push: runPush,
  pull: runPull,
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
