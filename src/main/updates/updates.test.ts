import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, readdir, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { createUpdateClient } from '../../platform/updateClient';
import { createTestClock, type TestClock } from '../clock/testClock';
import { createLog } from '../log';
import { openUpdates, type BuildKind, type Updates } from './updates';

const keys = generateKeyPairSync('ed25519');
const PACKAGE = Buffer.alloc(300_000, 'a new program');

let server: Server;
let files: Record<string, Buffer | string>;
let folder: string;
let clock: TestClock;
let backups: number;
let quits: number;
let installed: string[];
let duringBackup: () => void;

/** Publishes a release; `lie` changes it after it was signed. */
function publishRelease(version = '1.4.0', lie: object = {}): void {
  const sha256 = createHash('sha256').update(PACKAGE).digest('hex');
  const signature = sign(null, Buffer.from(`${version} ${sha256}`), keys.privateKey).toString('base64');
  files = { '/tavo-setup.exe': PACKAGE, '/latest.json': JSON.stringify({ version, file: 'tavo-setup.exe', size: PACKAGE.length, sha256, signature, ...lie }) };
}

function open({ buildKind = 'installed' as BuildKind, system = 'win32' as NodeJS.Platform } = {}): Updates {
  const publicKey = keys.publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
  return openUpdates({
    client: createUpdateClient({ currentVersion: '1.3.0', publicKey, folder, runInstaller: (path) => installed.push(path) }),
    currentVersion: '1.3.0',
    feed: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    buildKind,
    system,
    clock,
    log: createLog([]),
    createBackup: async () => {
      backups++;
      duringBackup();
    },
    quit: () => quits++,
  });
}

beforeEach(async () => {
  server = createServer((request, response) => {
    const file = files[request.url ?? ''];
    if (file === undefined) return void response.writeHead(404).end();
    response.end(file);
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  folder = await mkdtemp(`${tmpdir()}/updates-`);
  clock = createTestClock(Date.now());
  backups = quits = 0;
  installed = [];
  duringBackup = () => undefined;
  publishRelease();
});
afterEach(() => {
  process.removeAllListeners('exit');
  server.close();
});

test('an update goes from the feed to the installer', async () => {
  const updates = open();
  const states: string[] = [];
  updates.onAutoUpdateStatusChanged(({ state }) => state !== states.at(-1) && states.push(state));
  updates.startAutoUpdateScheduler();
  await clock.advance(30_000);
  expect(updates.getAutoUpdateStatus()).toMatchObject({ state: 'available', latestVersion: '1.4.0', forceUpdate: false });
  await updates.downloadUpdate();
  expect(await readFile(join(folder, 'tavo-setup.exe'))).toEqual(PACKAGE);
  expect(await updates.installNowAndRestart(false)).toEqual({ installed: true, blockedByActiveSale: false });
  expect([backups, quits, updates.isInstallingUpdate()]).toEqual([1, 1, true]);
  expect(states).toEqual(['checking', 'available', 'downloading', 'downloaded']);
  expect(installed).toEqual([]);
  // The step that waits for the end of the process.
  process.listeners('exit').at(-1)?.(0);
  expect(installed).toEqual([join(folder, 'tavo-setup.exe')]);
  expect(await updates.installNowAndRestart(true)).toMatchObject({ installed: false });
});

describe('nothing is installed that', () => {
  test.each([
    ['has no signature of the maker', () => publishRelease('1.4.0', { signature: 'AAAA' })],
    ['is an old package under a new number', () => publishRelease('1.4.0', { version: '1.5.0' })],
    ['was changed on the way', () => (files['/tavo-setup.exe'] = Buffer.alloc(PACKAGE.length, 'something else'))],
    ['came only by half', () => (files['/tavo-setup.exe'] = PACKAGE.subarray(0, 1000))],
    ['is longer than announced', () => (files['/tavo-setup.exe'] = Buffer.concat([PACKAGE, PACKAGE]))],
  ])('%s', async (_what, arrange) => {
    arrange();
    const updates = open();
    await updates.checkForUpdates();
    expect(await updates.downloadUpdate()).toMatchObject({ state: 'error', error: expect.stringMatching(/\.$/) });
    expect(await readdir(folder)).toEqual([]);
    expect(await updates.installNowAndRestart(true)).toMatchObject({ installed: false });
  });

  test('was changed after the download', async () => {
    const updates = open();
    await updates.checkForUpdates();
    await updates.downloadUpdate();
    await writeFile(join(folder, 'tavo-setup.exe'), 'something else');
    expect(await updates.installNowAndRestart(false)).toMatchObject({ installed: false });
    expect([quits, updates.isInstallingUpdate(), existsSync(join(folder, 'tavo-setup.exe'))]).toEqual([0, false, false]);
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
  duringBackup = () => updates.reportActiveSale('till', true);
  const waiting = process.listenerCount('exit');
  expect(await updates.installNowAndRestart(false)).toEqual({ installed: false, blockedByActiveSale: true });
  expect([backups, quits, updates.isInstallingUpdate()]).toEqual([1, 0, false]);
  expect(process.listenerCount('exit')).toBe(waiting);
});

test.each([
  [{ system: 'linux' }, 'auto-update is Windows-only (NSIS channel)'],
  [{ buildKind: 'store' }, 'auto-update must never run inside a Store-packaged build'],
  [{ buildKind: 'development' }, 'not applicable to an unpackaged dev build'],
] as const)('a build of %j does not update itself', async (build, unsupportedReason) => {
  expect(await open(build).checkForUpdates()).toMatchObject({ state: 'unsupported', unsupportedReason });
});

test('checks at the same time all answer with an outcome, each of its own feed', async () => {
  const updates = open();
  const outcomes = await Promise.all([updates.checkForUpdates(), updates.checkForTargetUpdate('https://127.0.0.1:1', '1.5.0'), updates.checkForUpdates()]);
  expect(outcomes.map(({ state }) => state)).toEqual(['available', 'error', 'available']);
  expect(outcomes[1]).toMatchObject({ targetVersion: '1.5.0', latestVersion: '1.4.0' });
});

test('a pinned version comes only over https, and is the only one accepted', async () => {
  const updates = open();
  for (const [feed, version] of [['http://feed', '1.4.0'], ['https://feed', '1.2']] as const) {
    expect(await updates.checkForTargetUpdate(feed, version)).toMatchObject({ state: 'error', error: 'Ignored an invalid update feed from the server.', targetVersion: null });
  }
  expect(await updates.checkForTargetUpdate('https://127.0.0.1:1', 'v1.5.0')).toMatchObject({ state: 'error', targetVersion: 'v1.5.0' });
});
