/*
 * Carries an update through one shared status, from check to download to install. A check asks the
 * client which release the feed offers and keeps it; a download needs that release and the
 * 'available' state, and an install needs the finished download. Pages report their open sales by
 * id, and while one is noted an unforced install is turned down. Failures of the client become an
 * 'error' status instead of a rejected call. Changes of status go through publish, which also
 * tells the listeners, and the bridge code at the end passes them on to the pages.
 */
import { Listeners } from '#basics/listeners';
import type { BridgeServer } from '#bridge/server';
import type { Release, UpdateClient } from '#platform/updateClient';
import type { AutoUpdateStatus } from '#shared/updates/status';
import { every, type Clock } from '../clock/clock';
import { explain } from '../failures';
import type { Log } from '../log';

const CHECK_INTERVAL_MS = 30 * 60_000;
const INITIAL_CHECK_DELAY_MS = 30_000;
/**
 * Takes '2.1.0', 'v2.1.0' and '2.1.0-beta.1', but not '2.1' or a version with other text around
 * it.
 */
const TARGET_VERSION_RE = /^v?\d+\.\d+\.\d+([-+][A-Za-z0-9.-]+)?$/;
const FLUSH_DISABLED_REASON_NOT_WINDOWS = 'auto-update is Windows-only (NSIS channel)';
const FLUSH_DISABLED_REASON_STORE_BUILD = 'auto-update must never run inside a Store-packaged build';

/** How this copy of the program came onto the computer. */
export type BuildKind = 'development' | 'installed' | 'store';

interface Options {
  client: UpdateClient;
  currentVersion: string;
  /** The address of the update feed that was set when the program was packaged. */
  feed: string;
  buildKind: BuildKind;
  system?: NodeJS.Platform;
  clock: Clock;
  log: Log;
  createBackup(): Promise<unknown>;
  quit(): void;
}

/**
 * Both flags are false when nothing was ready to install or the attempt failed; the second is true
 * just when an open sale stopped it.
 */
interface InstallOutcome {
  installed: boolean;
  blockedByActiveSale: boolean;
}

export type Updates = ReturnType<typeof openUpdates>;

/** Checks for new versions, downloads one on request, and installs it unless a sale is open. */
export function openUpdates({
  client,
  currentVersion,
  feed,
  buildKind,
  system = process.platform,
  clock,
  log,
  createBackup,
  quit,
}: Options) {
  let status: AutoUpdateStatus = {
    state: 'idle',
    currentVersion,
    latestVersion: null,
    progressPercent: null,
    lastCheckedAt: null,
    error: null,
    unsupportedReason: null,
    forceUpdate: false,
    targetVersion: null,
  };
  const listeners = new Listeners<AutoUpdateStatus>();
  // Builds a new object on each change, so a status that was handed out earlier stays as it was.
  // Fields that the patch leaves out keep their values, which is why an old error has to be
  // cleared with null.
  const publish = (patch: Partial<AutoUpdateStatus>): AutoUpdateStatus => {
    status = { ...status, ...patch };
    listeners.tell(status);
    return status;
  };
  const fail = (what: string, error: unknown): AutoUpdateStatus => {
    log.warn({ err: error }, `autoUpdate: ${what} failed`);
    return publish({ state: 'error', error: explain(error) });
  };

  const reasonForNoScheduler = reasonAgainstUpdates(system, buildKind);
  // A development build gets a reason here but none above, so its scheduler runs and its checks
  // end as 'unsupported'.
  const unsupportedReason =
    reasonForNoScheduler ?? (buildKind === 'development' ? 'not applicable to an unpackaged dev build' : undefined);

  const activeSaleWindowIds = new Set<string>();
  const installListeners = new Listeners<string>();
  let feedInUse = feed;
  let offered: Release | undefined;
  let downloaded: string | undefined;
  let installing = false;
  let started = false;

  const look = async (what: string): Promise<AutoUpdateStatus> => {
    // A new check would replace the release that belongs to the file being downloaded, and install
    // hands both to the client together.
    if (status.state === 'downloading' || status.state === 'downloaded') return status;
    if (unsupportedReason) return publish({ state: 'unsupported', unsupportedReason });
    publish({ state: 'checking', error: null });
    try {
      offered = await client.check(feedInUse);
    } catch (error) {
      return fail(what, error);
    }
    if (!offered)
      return publish({ state: 'up-to-date', lastCheckedAt: new Date(clock.now()).toISOString(), error: null });
    const { version: latestVersion, forceUpdate } = offered;
    const { targetVersion } = status;
    // Just the leading v of the target is dropped: 'v2.1.0' accepts an offered '2.1.0', while
    // '2.2.0' ends in 'error', and downloadUpdate then does nothing since it needs 'available'.
    if (targetVersion !== null && targetVersion.replace(/^v/, '') !== latestVersion) {
      const error = `The update feed offered ${latestVersion}, but this account is set to ${targetVersion}. Not installing.`;
      return publish({ state: 'error', latestVersion, error });
    }
    return publish({
      state: 'available',
      latestVersion,
      forceUpdate: String(forceUpdate).toLowerCase() === 'true',
      error: null,
    });
  };
  // A check that is requested while another one runs gets the result of that one.
  let underWay: Promise<AutoUpdateStatus> | undefined;
  const check = (what: string): Promise<AutoUpdateStatus> =>
    (underWay ??= look(what).finally(() => (underWay = undefined)));

  const install = async (force: boolean): Promise<InstallOutcome> => {
    const isBlocked = (): boolean => !force && activeSaleWindowIds.size > 0;
    if (isBlocked()) return { installed: false, blockedByActiveSale: true };
    // Once installing is set it stays set, so a further call during the quit starts nothing.
    if (status.state !== 'downloaded' || !downloaded || !offered || installing)
      return { installed: false, blockedByActiveSale: false };
    const [path, release] = [downloaded, offered];
    try {
      // A failed backup is logged and doesn't stop the install; a failure of installAtExit does,
      // through the catch below.
      await createBackup().catch((error: unknown) =>
        log.warn({ err: error }, 'autoUpdate: pre-update backup failed — proceeding with install anyway'),
      );
      const callOff = await client.installAtExit(path, release);
      // A sale may have been started in the meantime.
      if (isBlocked()) {
        // The state is still 'downloaded' here, so a later attempt can use the same file without
        // another download.
        callOff();
        return { installed: false, blockedByActiveSale: true };
      }
    } catch (error) {
      fail('installNowAndRestart', error);
      return { installed: false, blockedByActiveSale: false };
    }
    // Set before the listeners and quit run, so that whatever they set off already gets true from
    // isInstallingUpdate.
    installing = true;
    installListeners.tell(release.version);
    quit();
    return { installed: true, blockedByActiveSale: false };
  };
  // All windows share one attempt. Each needs its result, to try again when an open sale was in the way.
  let attempt: Promise<InstallOutcome> | undefined;

  return {
    checkForUpdates: () => check('checkForUpdates'),

    async checkForTargetUpdate(feedUrl: string, version: string): Promise<AutoUpdateStatus> {
      if (!/^https:\/\//i.test(feedUrl) || !TARGET_VERSION_RE.test(version)) {
        return publish({ state: 'error', error: 'Ignored an invalid update feed from the server.' });
      }
      // A running check uses the previous feed, so its result can't be shared.
      while (underWay) await underWay;
      // A copy that can't update keeps its feed and target, and the check below just reports why.
      if (!unsupportedReason) {
        feedInUse = feedUrl;
        publish({ targetVersion: version });
      }
      return check('checkForTargetUpdate');
    },

    async downloadUpdate(): Promise<AutoUpdateStatus> {
      // While another window is checking again, the state isn't "available", though it was for this one.
      while (underWay) await underWay;
      if (status.state !== 'available' || !offered) return status;
      publish({ state: 'downloading', progressPercent: 0 });
      try {
        // Progress is published by whole percents: 12.2 and 12.4 both round to 12, so the second
        // tells the listeners nothing.
        downloaded = await client.download(feedInUse, offered, (percent) => {
          if (Math.round(percent) !== status.progressPercent)
            publish({ state: 'downloading', progressPercent: Math.round(percent) });
        });
      } catch (error) {
        return fail('downloadUpdate', error);
      }
      return publish({ state: 'downloaded', latestVersion: offered.version, progressPercent: 100, error: null });
    },

    installNowAndRestart: (force: boolean) => (attempt ??= install(force).finally(() => (attempt = undefined))),
    getAutoUpdateStatus: () => status,
    onAutoUpdateStatusChanged: listeners.add,
    /** Calls back when an installation starts, just before the program quits. */
    onInstalling: installListeners.add,
    reportActiveSale: (pageId: string, active: boolean) =>
      void (active ? activeSaleWindowIds.add(pageId) : activeSaleWindowIds.delete(pageId)),
    clearActiveSaleForWindow: (pageId: string) => void activeSaleWindowIds.delete(pageId),
    hasActiveSale: (pageId: string) => activeSaleWindowIds.has(pageId),
    hasActiveSaleAnywhere: () => activeSaleWindowIds.size > 0,
    isInstallingUpdate: () => installing,

    startAutoUpdateScheduler(): void {
      if (started) return;
      started = true;
      if (reasonForNoScheduler) return void publish({ state: 'unsupported', unsupportedReason: reasonForNoScheduler });
      // The first check comes 30 seconds after the start, the repeated ones at intervals of 30
      // minutes.
      clock.after(INITIAL_CHECK_DELAY_MS, () => check('checkForUpdates'));
      every(clock, CHECK_INTERVAL_MS, () => check('checkForUpdates'));
    },
  };
}

function reasonAgainstUpdates(system: NodeJS.Platform, buildKind: BuildKind): string | undefined {
  // The system is looked at first, so a store build on another system gets the Windows reason.
  if (system !== 'win32') return FLUSH_DISABLED_REASON_NOT_WINDOWS;
  return buildKind === 'store' ? FLUSH_DISABLED_REASON_STORE_BUILD : undefined;
}

export function registerAutoUpdateIpc(
  bridge: BridgeServer,
  updates: Updates,
  latestMigration: () => Promise<string | null> | string | null,
): void {
  bridge.register('autoUpdate', {
    check: () => updates.checkForUpdates(),
    download: () => updates.downloadUpdate(),
    checkTarget: (_caller, feedUrl, version) => updates.checkForTargetUpdate(feedUrl, version),
    // Calling latestMigration inside then turns a direct throw into null as well as a rejected
    // promise, so the app version is answered either way.
    versionInfo: async () => ({
      appVersion: updates.getAutoUpdateStatus().currentVersion,
      dbMigration: await Promise.resolve()
        .then(latestMigration)
        .catch(() => null),
    }),
    status: () => updates.getAutoUpdateStatus(),
    install: (_caller, force) => updates.installNowAndRestart(force ?? false),
    // Its last words may be heard only after it has gone.
    reportActiveSale: (caller, active) =>
      updates.reportActiveSale(caller.id, active && bridge.callers().includes(caller)),
  });
  updates.onAutoUpdateStatusChanged((status) => bridge.push('autoUpdate:changed', status));
  updates.onInstalling((version) => bridge.push('autoUpdate:installing', { version }));
  // A page that vanishes can't report the end of its sale, and its id would go on blocking
  // unforced installs.
  bridge.onPage((page) => page.onGone(() => updates.clearActiveSaleForWindow(page.id)));
}
