import { existsSync } from 'node:fs';
import { mkdtemp, readFile, readdir, writeFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createUpdateClient } from '#platform/updateClient';
import { createTestClock, type TestClock } from '../clock/testClock';
import { createLog } from '../log';
import { PACKAGE, startTestFeed, type TestFeed } from './testFeed';
import { openUpdates, type BuildKind, type Updates } from './updates';

let feed: TestFeed;
let folder: string;
let clock: TestClock;
let backups: number;
let quits: number;
let installed: string[];
let duringBackup: () => void;

/**
 * The defaults are worked out at each call, so they take the address and key of the feed that the
 * current test started.
 */
function open({
  buildKind = 'installed' as BuildKind,
  system = 'win32' as NodeJS.Platform,
  address = feed.address,
  publicKey = feed.publicKey,
} = {}): Updates {
  return openUpdates({
    client: createUpdateClient({
      currentVersion: '1.3.0',
      publicKey,
      folder,
      runInstaller: (path) => installed.push(path),
    }),
    currentVersion: '1.3.0',
    feed: address,
    buildKind,
    system,
    clock,
    log: createLog([]),
    createBackup: async () => {
      backups++;
      // Looked up when the backup runs, so a test can set it after opening the updater. The count
      // goes up first and includes a backup that fails.
      duringBackup();
    },
    quit: () => quits++,
  });
}

beforeEach(async () => {
  feed = await startTestFeed();
  folder = await mkdtemp(`${tmpdir()}/updates-`);
  clock = createTestClock(Date.now());
  backups = quits = 0;
  installed = [];
  duringBackup = () => undefined;
  feed.publish('1.4.0');
});
afterEach(() => {
  // An accepted install leaves a handler on the process that would start the installer at exit. It
  // mustn't outlast its test.
  process.removeAllListeners('exit');
  vi.unstubAllGlobals();
  feed.close();
});

test('an update goes from the feed to the installer', async () => {
  const updates = open();
  const states: string[] = [];
  // Keeps a state only when it differs from the last one, so repeated reports of the same state
  // count once.
  updates.onAutoUpdateStatusChanged(({ state }) => state !== states.at(-1) && states.push(state));
  updates.startAutoUpdateScheduler();
  await clock.advance(30_000);
  expect(updates.getAutoUpdateStatus()).toMatchObject({
    state: 'available',
    latestVersion: '1.4.0',
    forceUpdate: false,
  });
  await updates.downloadUpdate();
  expect(await readFile(join(folder, 'tavo-setup.exe'))).toEqual(PACKAGE);
  expect(await updates.installNowAndRestart(false)).toEqual({ installed: true, blockedByActiveSale: false });
  expect([backups, quits, updates.isInstallingUpdate()]).toEqual([1, 1, true]);
  expect(states).toEqual(['checking', 'available', 'downloading', 'downloaded']);
  // The installer must not start while the program still runs; accepting the install only prepares
  // it.
  expect(installed).toEqual([]);
  // Runs the handler that would start the installer when the process exits.
  process.listeners('exit').at(-1)?.(0);
  expect(installed).toEqual([join(folder, 'tavo-setup.exe')]);
  expect(await updates.installNowAndRestart(true)).toMatchObject({ installed: false });
});

describe('nothing is installed that', () => {
  // Returns a function because the table below is built before `beforeEach` has run, when there is
  // no feed yet.
  const serve = (file: TestFeed['files'][string]) => () => (feed.files['/tavo-setup.exe'] = file);
  // Announces all 300,000 bytes, sends 1,000 and closes the connection. The case "came only by
  // half" instead gets a complete answer that is shorter than the size in the release.
  const cutOff = (response: ServerResponse): unknown =>
    response
      .writeHead(200, { 'content-length': PACKAGE.length })
      .write(PACKAGE.subarray(0, 1000), () => response.socket?.end());

  // An undefined signature drops out of the JSON altogether. The changed package has the announced
  // length, so its size can't give it away and only its content can.
  test.each([
    ['has no signature at all', () => feed.publish('1.4.0', { signature: undefined }), "isn't signed"],
    ['has no signature of the maker', () => feed.publish('1.4.0', { signature: 'AAAA' }), "isn't signed"],
    ['is an old package under a new number', () => feed.publish('1.4.0', { version: '1.5.0' }), "isn't signed"],
    ['was changed on the way', serve(Buffer.alloc(PACKAGE.length, 'something else')), "isn't signed"],
    ['came only by half', serve(PACKAGE.subarray(0, 1000)), 'The download broke off.'],
    ['lost its connection on the way', serve(cutOff), 'The download broke off.'],
    ['is longer than announced', serve(Buffer.concat([PACKAGE, PACKAGE])), 'larger than announced'],
  ])('%s', async (_what, arrange, sentence) => {
    arrange();
    const updates = open();
    await updates.checkForUpdates();
    expect(await updates.downloadUpdate()).toMatchObject({ state: 'error', error: expect.stringContaining(sentence) });
    // What did arrive must be gone again, so that no later install can pick it up.
    expect(await readdir(folder)).toEqual([]);
    expect(await updates.installNowAndRestart(true)).toMatchObject({ installed: false });
  });

  test('cannot be proved for want of a key', async () => {
    const updates = open({ publicKey: '' });
    await updates.checkForUpdates();
    expect(await updates.downloadUpdate()).toMatchObject({
      state: 'error',
      error: expect.stringContaining("isn't signed"),
    });
  });

  test('was changed after the download', async () => {
    const updates = open();
    await updates.checkForUpdates();
    await updates.downloadUpdate();
    // The download passed its check, so only another check at install time can notice this. The
    // file is then deleted and the program keeps running.
    await writeFile(join(folder, 'tavo-setup.exe'), 'something else');
    expect(await updates.installNowAndRestart(false)).toMatchObject({ installed: false });
    expect([quits, updates.isInstallingUpdate(), existsSync(join(folder, 'tavo-setup.exe'))]).toEqual([
      0,
      false,
      false,
    ]);
    expect(updates.getAutoUpdateStatus().state).toBe('error');
  });
});

test('an open sale in any window puts the install off, also one that begins during the backup', async () => {
  const updates = open();
  await updates.checkForUpdates();
  await updates.downloadUpdate();
  updates.reportActiveSale('till', true);
  expect(await updates.installNowAndRestart(false)).toEqual({ installed: false, blockedByActiveSale: true });
  updates.clearActiveSaleForWindow('till');
  // The sale begins after the first look at open sales, so the updater has to look again once the
  // backup is done.
  duringBackup = () => updates.reportActiveSale('till', true);
  const waiting = process.listenerCount('exit');
  // Two windows ask at once, and both must know to ask again.
  const outcomes = await Promise.all([updates.installNowAndRestart(false), updates.installNowAndRestart(false)]);
  expect(outcomes).toEqual(Array(2).fill({ installed: false, blockedByActiveSale: true }));
  // One backup in all: the install blocked at the start made none, and the two simultaneous ones
  // shared theirs.
  expect([backups, quits, updates.isInstallingUpdate()]).toEqual([1, 0, false]);
  expect(process.listenerCount('exit')).toBe(waiting);
});

test('a forced install waits neither for a sale nor for a backup that fails', async () => {
  const updates = open();
  await updates.checkForUpdates();
  await updates.downloadUpdate();
  updates.reportActiveSale('till', true);
  // Thrown inside the async `createBackup`, so the updater sees a rejected promise.
  duringBackup = () => {
    throw new Error('The disk is full.');
  };
  expect(await updates.installNowAndRestart(true)).toEqual({ installed: true, blockedByActiveSale: false });
  expect(quits).toBe(1);
});

test("a download that meets another window's check follows it", async () => {
  const updates = open();
  await updates.checkForUpdates();
  // The check is called first, so the download is asked for while it is still under way and must
  // neither fail nor be dropped.
  const [, status] = await Promise.all([updates.checkForUpdates(), updates.downloadUpdate()]);
  expect(status.state).toBe('downloaded');
});

test.each([
  ['http://127.0.0.1:1', "The update service can't be reached."],
  ['', 'No update service is set up'],
])('a check of the feed "%s" ends in a sentence', async (address, sentence) => {
  expect(await open({ address }).checkForUpdates()).toMatchObject({
    state: 'error',
    error: expect.stringContaining(sentence),
  });
});

// Each row changes one value and leaves the other at its default, an installed build on Windows,
// which can update itself.
test.each([
  [{ system: 'linux' }, 'auto-update is Windows-only (NSIS channel)'],
  [{ buildKind: 'store' }, 'auto-update must never run inside a Store-packaged build'],
  [{ buildKind: 'development' }, 'not applicable to an unpackaged dev build'],
] as const)('a build of %j does not update itself', async (build, unsupportedReason) => {
  expect(await open(build).checkForUpdates()).toMatchObject({ state: 'unsupported', unsupportedReason });
});

test('checks at the same time all answer with an outcome, each of its own feed', async () => {
  const updates = open();
  const outcomes = await Promise.all([
    updates.checkForUpdates(),
    updates.checkForTargetUpdate('https://127.0.0.1:1', '1.5.0'),
    updates.checkForUpdates(),
  ]);
  expect(outcomes.map(({ state }) => state)).toEqual(['available', 'error', 'available']);
  // Nothing answers at the address of the middle check, so its 1.4.0 is what the check before it
  // found.
  expect(outcomes[1]).toMatchObject({ targetVersion: '1.5.0', latestVersion: '1.4.0' });
});

test('a pinned version comes only over https, and is the only one accepted', async () => {
  const updates = open();
  // The first pair fails for its http address, the second for a version without three parts.
  // Neither is kept as the target. `feed` here is the address from the pair and hides the test's
  // feed.
  for (const [feed, version] of [
    ['http://feed', '1.4.0'],
    ['https://feed', '1.2'],
  ] as const) {
    expect(await updates.checkForTargetUpdate(feed, version)).toMatchObject({
      state: 'error',
      error: 'Ignored an invalid update feed from the server.',
      targetVersion: null,
    });
  }
  expect(await updates.checkForTargetUpdate('https://127.0.0.1:1', 'v1.5.0')).toMatchObject({
    state: 'error',
    targetVersion: 'v1.5.0',
  });
  // The test's feed has no certificate, so requests to https addresses are sent to it over http.
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (address: URL) => fetch(feed.address + address.pathname));
  const error = 'The update feed offered 1.4.0, but this account is set to v1.5.0. Not installing.';
  // A plain check still keeps to the v1.5.0 set above, although the address failed then. The
  // offered 1.4.0 is refused but reported.
  expect(await updates.checkForUpdates()).toMatchObject({ state: 'error', error, latestVersion: '1.4.0' });
  // The leading v doesn't count in the comparison: v1.4.0 accepts the offered 1.4.0.
  expect(await updates.checkForTargetUpdate('https://feed', 'v1.4.0')).toMatchObject({ state: 'available' });
});
