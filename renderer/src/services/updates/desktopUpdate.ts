import { useSyncExternalStore } from 'react';
import { Listeners } from '#basics/listeners';
import { onHostRestarted } from '#device/connection';
import { notify } from '#kit/toasts/notify';
import type { AutoUpdateStatus } from '#shared/updates/status';
import { autoUpdateService } from './autoUpdateService';

interface DesktopUpdateState {
  updater: AutoUpdateStatus | undefined;
  updateAvailable: boolean;
  forceUpdate: boolean;
  /** True once the program is about to restart into the new version. */
  installing: boolean;
  targetVersion: string | null;
  currentVersion: string;
}

const OVERLAY_DELAY_MS = 2500;
const RETRY_MS = 5000;

const EMPTY: DesktopUpdateState = {
  updater: undefined,
  updateAvailable: false,
  forceUpdate: false,
  installing: false,
  targetVersion: null,
  currentVersion: '',
};

let state = EMPTY;
const listeners = new Listeners();
const setState = (patch: Partial<DesktopUpdateState>): void => {
  state = { ...state, ...patch };
  listeners.tell();
};

let userStarted = false;
// Each version is fetched and installed once, however many statuses arrive.
let downloadingFor: string | null = null;
let installingFor: string | null = null;
let following: (() => void) | undefined;

/** The state of updates in this window. One is installed if its release is forced or the user has asked for it. */
export const getDesktopUpdate = (): DesktopUpdateState => state;

export const useDesktopUpdate = (): DesktopUpdateState => useSyncExternalStore(listeners.add, getDesktopUpdate);

/** Covers this window when an install starts, whichever window asked for it. Returns a function that stops this. */
export function followInstalls(): () => void {
  const ends = [
    autoUpdateService.onInstalling(({ version }) => setState({ installing: true, targetVersion: version })),
    onHostRestarted(() => {
      // A browser tab outlives the install, and its screens are those of the old version.
      if (state.installing) return location.reload();
      // This run of the host has offered and fetched nothing yet.
      forgetProgress();
      clearDesktopUpdate();
    }),
  ];
  return () => ends.forEach((end) => end());
}

/** Starts the offered update at the user's wish. */
export function startDesktopUpdate(): void {
  userStarted = true;
  if (state.updater) void advanceUpdate(state.updater);
}

export function applyUpdater(status: AutoUpdateStatus): void {
  const failed = status.state === 'error';
  // A failed check needs no message, but a user who waits for an update has to hear that it failed.
  const isAwaited = userStarted || installingFor !== null;
  if (failed && isAwaited) notify({ title: 'TAVO was not updated', body: status.error ?? undefined, intent: 'error' });
  if (failed) forgetProgress();
  const offered = ['available', 'downloading', 'downloaded'].includes(status.state);
  setState({
    updater: status,
    updateAvailable: offered,
    forceUpdate: offered && status.forceUpdate,
    installing: state.installing && !failed,
    targetVersion: offered ? status.latestVersion : null,
    currentVersion: status.currentVersion || state.currentVersion,
  });
  void advanceUpdate(status);
}

/** Forgets the offered update, for when the user has signed out. */
export function clearDesktopUpdate(): void {
  userStarted = false;
  setState({ ...EMPTY, currentVersion: state.currentVersion });
}

/** Reports this installation's version to the cloud and looks for a newer one. `report` sends it, and may fail. */
export async function syncDesktopVersion(
  report: (version: { system_id: string; app_version: string; db_migration: string | null }) => Promise<unknown>,
): Promise<void> {
  const { api } = globalThis;
  if (!api) return;
  try {
    const [{ appVersion, dbMigration }, { systemId }] = await Promise.all([
      api.autoUpdate.versionInfo(),
      api.device.describe(),
    ]);
    setState({ currentVersion: appVersion });
    following ??= autoUpdateService.onChanged(applyUpdater);
    if (systemId)
      await report({ system_id: systemId, app_version: appVersion, db_migration: dbMigration }).catch(() => undefined);
    applyUpdater(await autoUpdateService.check());
  } catch {
    // It is looked for again later.
  }
}

async function advanceUpdate(status: AutoUpdateStatus): Promise<void> {
  const { updateAvailable, targetVersion, forceUpdate } = state;
  if (!updateAvailable || targetVersion === null || !(forceUpdate || userStarted)) return;
  if (status.state === 'available' && downloadingFor !== targetVersion) {
    downloadingFor = targetVersion;
    try {
      applyUpdater(await autoUpdateService.download());
    } catch {
      // The host ended during the download. Once it is back, it can be asked again.
      downloadingFor = null;
    }
  } else if (status.state === 'downloaded' && installingFor !== targetVersion) {
    installingFor = targetVersion;
    notify({ title: 'Updating TAVO', body: `Installing version ${targetVersion} and restarting…`, intent: 'info' });
    setTimeout(() => void installWhenIdle(), OVERLAY_DELAY_MS);
  }
}

/**
 * Installs the downloaded update, or tries again later while a sale is open. The screens aren't covered before the
 * install really starts, so that the sale can be finished.
 */
async function installWhenIdle(): Promise<void> {
  const { blockedByActiveSale } = await autoUpdateService.installNow().catch(() => ({ blockedByActiveSale: true }));
  if (blockedByActiveSale) setTimeout(() => void installWhenIdle(), RETRY_MS);
}

function forgetProgress(): void {
  userStarted = false;
  downloadingFor = null;
  installingFor = null;
}
