/*
 * Passes update requests from this window to the host and the host's events back. Where there is
 * no host, requests resolve to fixed answers and subscriptions return an unsubscriber that does
 * nothing, so callers needn't check for one.
 */
import type { AutoUpdateStatus } from '#shared/updates/status';

const UNSUPPORTED: AutoUpdateStatus = {
  state: 'unsupported',
  currentVersion: '',
  latestVersion: null,
  progressPercent: null,
  lastCheckedAt: null,
  error: null,
  unsupportedReason: 'not available on this platform',
  forceUpdate: false,
  targetVersion: null,
};

/**
 * Looked up at each call, so a host that appears after this module has loaded is still found.
 */
const host = () => globalThis.api?.autoUpdate;

/** The host's updates. Without a host, it answers that updates aren't supported. */
export const autoUpdateService = {
  // The fallback stands in for a missing host. A rejected call still reaches the caller.
  check: async (): Promise<AutoUpdateStatus> => host()?.check() ?? UNSUPPORTED,
  download: async (): Promise<AutoUpdateStatus> => host()?.download() ?? UNSUPPORTED,
  status: async (): Promise<AutoUpdateStatus> => host()?.status() ?? UNSUPPORTED,
  installNow: async (force = false): Promise<{ installed: boolean; blockedByActiveSale: boolean }> =>
    host()?.install(force) ?? { installed: false, blockedByActiveSale: false },
  onChanged: (callback: (status: AutoUpdateStatus) => void): (() => void) =>
    host()?.onChanged(callback) ?? (() => undefined),
  onInstalling: (callback: (release: { version: string }) => void): (() => void) =>
    host()?.onInstalling(callback) ?? (() => undefined),
};
