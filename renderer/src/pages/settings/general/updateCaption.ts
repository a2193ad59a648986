/*
 * Puts the update status into words for the line under the version number in `UpdateCard`.
 */
import type { AutoUpdateStatus } from '#shared/updates/status';

/** The state of the update in one line. */
export function updateCaption(status: AutoUpdateStatus): string {
  switch (status.state) {
    case 'checking':
      return 'Checking for updates…';
    case 'downloading':
      // Before a percentage is known the text says 0%, although the card draws no bar then.
      return `Downloading update… ${status.progressPercent ?? 0}%`;
    case 'downloaded':
      return `Version ${status.latestVersion} is ready to install`;
    case 'available':
      return `Version ${status.latestVersion} is available`;
    case 'error':
      return status.error || 'Something went wrong checking for updates';
    default:
      // Any other state lands here, and the wording depends on whether a check time is recorded.
      return status.lastCheckedAt
        ? `You're on the latest version (checked ${new Date(status.lastCheckedAt).toLocaleString()})`
        : `Current version: ${status.currentVersion}`;
  }
}
