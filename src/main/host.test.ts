/*
 * Starts the whole host on a temporary folder and checks what a user would notice: which channels
 * answer, which service a till keeps, who may read the files, and what happens with damaged or
 * unwritable data. Only the served pages and the life cycle are replaced throughout; single tests
 * also spy on dialogs and on the bridge. The quit steps that the host hands over are collected in
 * `steps` and run after each test, before the folder is removed.
 */
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AreaHandlers } from '#bridge/channels';
import { BridgeServer, type Caller } from '#bridge/server';
import { dialogs } from '#platform/dialogs';
import { closeDatabase, databasePath, initDatabase } from './db/database';
import { isOwnEntry } from './dataFolder';
import type { ErpService } from './erp/erpService';
import { startHost } from './host';

// Vitest moves this above the imports, so the host already gets the replacement when it loads.
vi.mock('./webServer/pages', () => ({ servePages: async () => ({ pages: () => undefined }) }));

let folder: string;
/**
 * Steps are put in front, so the last one registered runs first: syncing stops while the database
 * is still open.
 */
let steps: ((isForGood: boolean) => unknown)[];
const start = (): Promise<string> =>
  startHost(
    folder,
    { onQuit: (step) => steps.unshift(step), quit: async () => undefined, relaunch: async () => undefined },
    () => undefined,
  );

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'host-'));
  steps = [];
  // These two replace whatever the environment of the test run holds, so that the result doesn't
  // depend on it.
  vi.stubEnv('API_BASE_URL', '');
  vi.stubEnv('CHROME_PATH', 'no browser');
  // Keeps the output quiet, and lets a test read what the host printed.
  vi.spyOn(console, 'log').mockReturnValue();
});
afterEach(async () => {
  // One after another, as later steps close what earlier ones still use.
  for (const step of steps) await step(true);
  await rm(folder, { recursive: true });
});

test('every channel that pages call has its handler', async () => {
  // Set on the prototype before the start, because the host makes its bridge itself. The spy still
  // calls the real method, and its contexts lead to that bridge.
  const register = vi.spyOn(BridgeServer.prototype, 'register');
  await start();
  const bridge = register.mock.contexts.find((one) => one instanceof BridgeServer);
  expect(bridge?.unserved()).toEqual([]);
});

test('a till stays with its service until a start names another one, or its own', async () => {
  const register = vi.spyOn(BridgeServer.prototype, 'register');
  const shared = 'http://127.0.0.1:9';
  const isShared: boolean[] = [];
  // All five starts share one folder, so each finds what earlier ones noted. The third still gives
  // true after the second named the shared address; the fifth stays false after 'own'.
  for (const named of ['', shared, '', 'own', '']) {
    vi.stubEnv('API_BASE_URL', named);
    // Without this, `find` would return the handlers of the first start each time.
    register.mockClear();
    await start();
    const device = register.mock.calls.find(([area]) => area === 'device')?.[1] as AreaHandlers<'device', Caller>;
    const { deployment } = await device.describe({} as Caller);
    expect(deployment.hasOwnAccounts).toBe(deployment.apiBaseUrl !== shared);
    isShared.push(deployment.apiBaseUrl === shared);
    // Ends this run before the next one claims the folder. `splice(0)` also empties the list, so
    // `afterEach` doesn't run the steps twice.
    for (const step of steps.splice(0)) await step(true);
  }
  expect(isShared).toEqual([false, true, true, false, false]);
});

test('the shop opens also when the accounts of this computer are damaged, and says what to do', async () => {
  await mkdir(join(folder, 'cloud'));
  await writeFile(join(folder, 'cloud', 'cloud.db'), 'damaged'.repeat(100));
  expect(await start()).toBe('running');
  expect(vi.mocked(console.log).mock.calls.join()).toContain(`put ${join(folder, 'cloud', 'cloud.db')} back`);
});

test.skipIf(process.platform === 'win32')(
  "in a folder that others may read, all that is the program's is its owner's alone",
  async () => {
    // With this mask a plain new file gets 0o644, readable by others, unless the program narrows
    // it.
    process.umask(0o022);
    await chmod(folder, 0o755);
    await writeFile(join(folder, 'settings.json'), '{}');
    await writeFile(join(folder, 'notes.txt'), '');
    await start();
    const names = await readdir(folder, { recursive: true });
    const modes = await Promise.all(names.map(async (name) => (await stat(join(folder, name))).mode));
    // Shows that the files were really made; otherwise the check of their modes could pass with
    // nothing to check.
    expect(names).toEqual(expect.arrayContaining(['tavo.db', 'tavo.db-wal', 'logs', join('cloud', 'cloud.db')]));
    // 0o077 covers the rights of group and others: 0o644 leaves 0o044 and is listed, 0o600 leaves
    // 0 and is not.
    expect(names.filter((_name, index) => (modes[index] ?? 0) & 0o077)).toEqual(['notes.txt']);
    expect((await readdir(folder)).filter((name) => !isOwnEntry(name))).toEqual(['notes.txt']);
  },
);

/**
 * Reading stays possible, which the comparison of the file needs. The rights are taken before the
 * user changes, since another user couldn't change them.
 */
async function makeReadOnly(): Promise<void> {
  for (const name of await readdir(folder)) await chmod(join(folder, name), 0o444);
  await chmod(folder, 0o555);
  // Root may write anywhere, so the test goes on as a user without rights.
  const isRoot = process.getuid?.() === 0;
  if (isRoot) process.seteuid?.(65534);
  // Added at the end, so it runs after the host's own steps. The former user has to be back before
  // the folder can be made writable and removed.
  steps.push(async () => {
    if (isRoot) process.seteuid?.(0);
    await chmod(folder, 0o700);
  });
}

const UNWRITABLE = "The shop's database can't be opened for writing. Check the permissions of the folder";

test.each([
  {
    what: 'a file that is no database',
    spoil: () => writeFile(databasePath(folder), 'A recipe. '.repeat(500)),
  },
  {
    what: 'a database with a damaged list of migrations',
    // The file remains a proper database; only the noted checksum of the first migration no longer
    // matches.
    spoil: async () => {
      initDatabase(folder, console).exec("UPDATE _migrations SET checksum = 'other' WHERE id = 1");
      closeDatabase();
    },
  },
])('$what opens the screens all the same, and nothing in them takes it for an empty shop', async ({ spoil }) => {
  const box = vi.spyOn(dialogs, 'showError').mockReset().mockResolvedValue();
  const register = vi.spyOn(BridgeServer.prototype, 'register');
  await spoil();
  const before = await readFile(databasePath(folder));
  expect(await start()).toBe('running');
  expect(box).not.toHaveBeenCalled();
  const erp = register.mock.calls.find(([area]) => area === 'erp')?.[1] as ErpService['handlers'];
  // An error, not a "no": a page that was told the record is missing could take the shop for
  // empty.
  await expect(erp.isStored({} as never, 'a')).rejects.toThrow("is damaged and can't be opened. Restore the newest");
  expect((await readFile(databasePath(folder))).equals(before)).toBe(true);
});

test.skipIf(process.platform === 'win32').each([
  { what: 'a read-only copy of a shop', sentence: UNWRITABLE, spoil: makeReadOnly },
  {
    what: 'a shop whose folder became read-only',
    sentence: UNWRITABLE,
    // Here the lock file already exists and is read-only, while in the case above it is missing
    // and can't be created.
    spoil: () => writeFile(join(folder, 'instance.lock'), '').then(makeReadOnly),
  },
])('$what stops the start with a sentence in the box, and the file stays as it is', async ({ sentence, spoil }) => {
  const box = vi.spyOn(dialogs, 'showError').mockReset().mockResolvedValue();
  initDatabase(folder, console);
  closeDatabase();
  steps.push(closeDatabase);
  await spoil();
  const before = await readFile(databasePath(folder));
  expect(await start()).toBe('refused');
  expect(box).toHaveBeenCalledExactlyOnceWith('Database error', expect.stringContaining(sentence));
  expect(box.mock.calls[0]?.[1]).toMatch(
    /^TAVO could not open or migrate its local database and cannot continue\.\n\n/,
  );
  // Closed before comparing, so that a write on closing would show up as well.
  closeDatabase();
  expect((await readFile(databasePath(folder))).equals(before)).toBe(true);
});
