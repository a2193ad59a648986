/*
 * Tests how taking over for another shop ends when a call begun earlier never finishes. A newcomer
 * who may come in makes the program start again after the wait, and one who may not is refused
 * before anything is ended. Both cases stop before any files are exchanged.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { BridgeServer } from '#bridge/server';
import { openTestDatabase } from '../db/testDatabase';
import { registerAccountIpc, type AccountOptions } from './account';

test.each([
  {
    who: 'who may come in is kept out for ever by nothing',
    isOwnerKnown: true,
    says: 'so TAVO starts again',
    starts: 1,
  },
  {
    who: 'who may not is told so at once, and ends nothing',
    isOwnerKnown: false,
    says: 'sign in here first',
    starts: 0,
  },
])('of another shop, $who that somebody of the one before has begun', async ({ isOwnerKnown, says, starts }) => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'tavo-account-'));
  const { db, close } = openTestDatabase();
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    close();
    rmSync(dataFolder, { recursive: true });
  });
  const register = vi.fn();
  const relaunch = vi.fn();
  const clearSession = vi.fn();
  // Holds only what takeOver touches up to the point where these cases fail, hence the cast.
  const options = {
    dataFolder,
    database: { get: () => db },
    signedIn: {
      waitingShop: async () => ({ username: 'bilal', account: '2', isOwnerKnown }),
      owner: async () => null,
    },
    isSaleOpen: () => false,
    engine: { clearSession, finished: async () => undefined, onPullCompleted: () => undefined },
    backups: { replaceShop: (replace: () => unknown) => replace() },
    relaunch,
  } as unknown as AccountOptions;
  // The other calls are never done, so only the time limit can end the wait.
  const holdCalls = () => ({ othersAreDone: new Promise(() => undefined), release: () => undefined });
  const bridge = { register, holdCalls } as unknown as BridgeServer;
  registerAccountIpc(bridge, options);
  const [, { takeOver }] = register.mock.calls[0] as [string, { takeOver(page: object): Promise<void> }];
  // Attached before the clock moves, as the promise would otherwise be rejected with nobody
  // handling it.
  const refused = expect(takeOver({})).rejects.toThrow(says);
  // The files are read in real time.
  if (starts > 0) await vi.waitUntil(() => clearSession.mock.calls.length > 0);
  // 60,000 ms outlast the 30,000 that takeOver waits. The refused newcomer needs no time at all.
  await vi.advanceTimersByTimeAsync(starts * 60_000);
  await refused;
  // The session is cleared once, before the wait. The second clearing comes only after a wait that
  // succeeds.
  expect([relaunch.mock.calls.length, clearSession.mock.calls.length]).toEqual([starts, starts]);
});
