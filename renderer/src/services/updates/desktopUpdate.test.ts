/*
 * Drives the update flow and the open-sale count against a fake host, with fake timers in place of
 * real delays. Statuses go in through `applyUpdater`; the calls that reach `download`, `install`
 * and `reportActiveSale` show what came of them. The modules under test keep their state between
 * tests, so each test starts with a reset.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { overhearToasts } from '#kit/toasts/notify';
import type { AutoUpdateStatus } from '#shared/updates/status';
import { setActiveSaleInProgress } from './activeSale';
import {
  applyUpdater,
  clearDesktopUpdate,
  followInstalls,
  getDesktopUpdate,
  startDesktopUpdate,
} from './desktopUpdate';

/**
 * Hoisted because `vi.mock` runs before the imports. `restart` holds the listener registered last:
 * that of `followInstalls`, until the first `setActiveSaleInProgress` replaces it.
 */
const host = vi.hoisted(() => ({ restart: (): unknown => undefined }));
vi.mock('#device/connection', () => ({ onHostRestarted: (listener: () => void) => (host.restart = listener) }));

const status = (patch: Partial<AutoUpdateStatus>): AutoUpdateStatus => ({
  state: 'available',
  currentVersion: '1.3.0',
  latestVersion: '1.4.0',
  progressPercent: null,
  lastCheckedAt: null,
  error: null,
  unsupportedReason: null,
  forceUpdate: false,
  targetVersion: null,
  ...patch,
});

const download = vi.fn(async () => status({ state: 'downloaded' }));
let announce: (release: { version: string }) => void;
const onInstalling = (listener: typeof announce) => {
  announce = listener;
  return () => undefined;
};
/**
 * Announces before it resolves, since `installing` is set by the announcement and not by the
 * answer.
 */
const install = vi.fn(async () => {
  announce({ version: '1.4.0' });
  return { installed: true, blockedByActiveSale: false };
});
const reportActiveSale = vi.fn();

// The stub must precede `followInstalls`, which otherwise finds no host and leaves `announce`
// unset. The error status then clears the versions already fetched or installed, which
// `clearDesktopUpdate` alone would keep.
beforeEach(() => {
  vi.useFakeTimers();
  const autoUpdate: Partial<HostApi['autoUpdate']> = { download, install, reportActiveSale, onInstalling };
  vi.stubGlobal('api', { autoUpdate });
  followInstalls();
  applyUpdater(status({ state: 'error' }));
  clearDesktopUpdate();
  vi.clearAllMocks();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

// The install is due 2500 ms after the download. At 2499 ms a second `downloaded` status arrives
// for the same version and must not set another timer.
test('an offered update waits for the user, then is fetched and installed once', async () => {
  applyUpdater(status({}));
  await vi.runAllTimersAsync();
  expect(download).not.toHaveBeenCalled();
  startDesktopUpdate();
  await vi.advanceTimersByTimeAsync(2499);
  applyUpdater(status({ state: 'downloaded' }));
  expect([download.mock.calls.length, install.mock.calls.length]).toEqual([1, 0]);
  await vi.runAllTimersAsync();
  expect(install).toHaveBeenCalledOnce();
  expect(getDesktopUpdate().installing).toBe(true);
});

// The first install comes at 2500 ms and is blocked without an announcement; the retry follows
// 5000 ms later and announces itself.
test('an open sale holds a forced update back without covering the screen', async () => {
  install.mockResolvedValueOnce({ installed: false, blockedByActiveSale: true });
  applyUpdater(status({ state: 'downloaded', forceUpdate: true }));
  await vi.advanceTimersByTimeAsync(2600);
  expect(install).toHaveBeenCalledOnce();
  expect(getDesktopUpdate().installing).toBe(false);
  await vi.runAllTimersAsync();
  expect(install).toHaveBeenCalledTimes(2);
  expect(getDesktopUpdate().installing).toBe(true);
  applyUpdater(status({ state: 'error' }));
  expect(getDesktopUpdate().installing).toBe(false);
});

// The rejection clears `downloadingFor`; otherwise the second start would be taken for a repeat.
test('a download that the host could not answer for can be asked for again', async () => {
  applyUpdater(status({}));
  download.mockRejectedValueOnce(new Error('TAVO was started again'));
  startDesktopUpdate();
  await vi.runAllTimersAsync();
  startDesktopUpdate();
  expect(download).toHaveBeenCalledTimes(2);
});

// The first awaited failure also ends the waiting, so the same status stays silent afterwards.
test('a failure is told only to whoever waits for the update, and once', () => {
  const toasts = vi.fn();
  onTestFinished(overhearToasts(toasts));
  const failure = status({ state: 'error', error: 'The download broke off.' });
  applyUpdater(failure);
  expect(toasts).not.toHaveBeenCalled();
  startDesktopUpdate();
  applyUpdater(failure);
  applyUpdater(failure);
  expect(toasts.mock.calls).toEqual([[expect.objectContaining({ body: 'The download broke off.', intent: 'error' })]]);
});

// The download stays at `downloading`, so only the restart can free version 1.4.0 for a second
// request.
test('a new run of the host is asked for the same version again', async () => {
  download.mockResolvedValueOnce(status({ state: 'downloading', forceUpdate: true }));
  applyUpdater(status({ forceUpdate: true }));
  await vi.runAllTimersAsync();
  host.restart();
  expect(getDesktopUpdate().updateAvailable).toBe(false);
  applyUpdater(status({ forceUpdate: true }));
  expect(download).toHaveBeenCalledTimes(2);
});

// The count goes 1, 2, 1, then 0 and 0. Only 0 to 1 and 1 to 0 are reported, plus the restart at
// 1.
test('two open carts of a window count as one open sale, of which a new run of the host hears too', () => {
  for (const active of [true, true, false]) setActiveSaleInProgress(active);
  host.restart();
  for (const active of [false, false]) setActiveSaleInProgress(active);
  host.restart();
  expect(reportActiveSale.mock.calls).toEqual([[true], [true], [false]]);
});
