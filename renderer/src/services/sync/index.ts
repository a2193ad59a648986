// What screens use of the cloud sync. The engine itself runs in the host.
export {
  startFirstSyncWhenOnline,
  syncBeforeLogout,
  syncNow,
  syncToTheEnd,
  triggerSyncIfEligible,
  type LogoutSyncGate,
  type SyncNowResult,
} from './syncNow';
export { syncAndWipe } from './signOut';
