// The cloud sync, as screens use it. The engine itself runs in the host, or in the page where there is none.
export {
  DIFFERENCES,
  NOT_FINISHED,
  startFirstSyncWhenOnline,
  syncEngine,
  syncNow,
  syncToTheEnd,
  triggerSyncIfEligible,
} from './syncNow';
export { useSyncStatus } from './useSyncStatus';
export { untilItemsCame } from './itemsToCome';
export { syncAndWipe, tellFarewell, tellLastSync, wipeSynced } from './signOut';
