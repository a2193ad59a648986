/**
 * Describes where an app update stands as one state name with details beside it, most of which may
 * be null. A second shape pairs the app's version with a database migration.
 */
export type AutoUpdateState =
  'idle' | 'checking' | 'available' | 'up-to-date' | 'downloading' | 'downloaded' | 'error' | 'unsupported';

export interface AutoUpdateStatus {
  state: AutoUpdateState;
  currentVersion: string;
  latestVersion: string | null;
  progressPercent: number | null;
  lastCheckedAt: string | null;
  error: string | null;
  unsupportedReason: string | null;
  forceUpdate: boolean;
  /** The version that the server pinned for this account. */
  targetVersion: string | null;
}

export interface VersionInfo {
  appVersion: string;
  dbMigration: string | null;
}
