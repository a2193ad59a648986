import type { SyncSteps } from './engine';
import { runFeed, runPull } from './pull';
import { countPending, runPush } from './push';

/** What a cycle does, in every build. */
export const SYNC_STEPS: SyncSteps = { feed: runFeed, push: runPush, pull: runPull, countPending };
