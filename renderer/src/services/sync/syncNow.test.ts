/*
 * Runs the sync functions against a stubbed host, whose `start` mock decides how each cycle goes.
 * The clock, the network, the page's events, the deployment and the session are set up anew before
 * each test, so a test changes only what it is about.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { overhearToasts } from '#kit/toasts/notify';
import { setDeployment } from '../cloud/client';
import { writeSession } from '../cloud/session';
import { FIRST_SYNC_RETRY_MS, startFirstSyncWhenOnline, syncBeforeLogout, syncNow, syncToTheEnd } from './syncNow';

const start = vi.fn();
const network = { onLine: true };
let page: EventTarget;
/**
 * Holds for each later `start` until it is set again, so a test can turn failure into success
 * midway.
 */
const ends = (lastError: string | null) =>
  start.mockResolvedValue({ running: false, lastError, pendingCount: 0, differences: [] });

beforeEach(() => {
  vi.useFakeTimers();
  start.mockReset();
  // A new target for each test keeps listeners that an earlier one left behind from hearing this
  // one's events.
  page = new EventTarget();
  network.onLine = true;
  vi.stubGlobal('navigator', network);
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
  vi.stubGlobal('api', { sync: { start } });
  // With an `http:` address the code would count as online whatever `navigator` says, so the
  // network tests need `https:` here.
  setDeployment({ apiBaseUrl: 'https://cloud.example', apiKey: 'key' });
  writeSession({ user: { id: 1 }, token: 'token', clientId: 1, cloudBooks: 'books' });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('hands the session to the host, and answers what became of the cycle', async () => {
  ends('Pull failed: No.');
  expect(await syncNow()).toEqual({ ok: false, pending: 0, error: 'Pull failed: No.' });
  expect(start.mock.calls).toEqual([
    [{ token: 'token', apiKey: 'key', baseUrl: 'https://cloud.example', cloudBooks: 'books' }],
  ]);
  start.mockRejectedValue(new Error('The host is gone.'));
  expect(await syncNow()).toEqual({ ok: false, pending: -1, error: 'The host is gone.' });
  writeSession(null);
  expect(await syncNow()).toEqual({ ok: false, pending: -1, error: 'Not signed in' });
});

it('tells once what two tills had otherwise, though several wait for the same cycle', async () => {
  const toasts: string[] = [];
  const stop = overhearToasts(({ body }) => toasts.push(body ?? ''));
  start.mockResolvedValue({ running: false, lastError: null, pendingCount: 0, differences: ['Tea', 'Honey'] });
  // Both calls get the same two differences. The first to finish notes them as told, so the second
  // raises no toast.
  await Promise.all([syncNow(), syncNow()]);
  stop();
  expect(toasts).toEqual(['Tea. 1 more: see Sync & Share.']);
});

it('needs a network, unless the service is on this computer', async () => {
  ends(null);
  network.onLine = false;
  expect(await syncBeforeLogout()).toEqual({ safeToWipe: false, reason: 'No internet connection' });
  setDeployment({ apiBaseUrl: 'http://127.0.0.1:8640' });
  expect(await syncBeforeLogout()).toEqual({ safeToWipe: true, reason: null });
});

it('repeats the first sync every minute and when the network is back, until one succeeds', async () => {
  ends('No.');
  startFirstSyncWhenOnline();
  // The first attempt is still waiting for its answer, so this event starts no second one.
  page.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(FIRST_SYNC_RETRY_MS - 1);
  expect(start).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  // The attempt at the full minute has failed by now, as the second call. The next event makes the
  // third, which succeeds and removes both timer and listener, so the later minutes and event add
  // none.
  ends(null);
  page.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(3 * FIRST_SYNC_RETRY_MS);
  page.dispatchEvent(new Event('online'));
  expect(start).toHaveBeenCalledTimes(3);
});

it('tries no more once it is stopped', async () => {
  ends('No.');
  // Stopping doesn't take back the attempt that began at once, hence the one call expected below.
  startFirstSyncWhenOnline()();
  await vi.advanceTimersByTimeAsync(3 * FIRST_SYNC_RETRY_MS);
  page.dispatchEvent(new Event('online'));
  expect(start).toHaveBeenCalledTimes(1);
});

it('waits for the end of a cycle that outlasts the answer of the host', async () => {
  const listeners = new Set<(status: object) => void>();
  const onChanged = (listener: (status: object) => void) => (listeners.add(listener), () => listeners.delete(listener));
  vi.stubGlobal('api', { sync: { start, onChanged } });
  start.mockResolvedValue({ running: true, lastError: null });
  const ended = syncToTheEnd('token', null);
  for (const status of [
    { running: true, lastError: null },
    { running: false, lastError: 'No room.' },
  ]) {
    // Lets `syncToTheEnd` get the answer of `start` and begin to wait. A final status told before
    // that would be lost.
    await vi.advanceTimersByTimeAsync(1000);
    for (const listener of listeners) listener(status);
  }
  // The status that still runs was passed over, and no listener is left once the cycle has ended.
  expect([await ended, listeners.size]).toEqual([{ running: false, lastError: 'No room.' }, 0]);
});
