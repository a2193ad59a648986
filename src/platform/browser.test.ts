/*
 * Checks which browser is found, and when a display counts as one where windows may open. Browsers
 * are empty executable files in a temporary folder that is new for each test, and the environment
 * and the system are handed in. The display test also uses real sockets and a lock file in `/tmp`
 * and changes their content and owner step by step, so its later expectations build on the steps
 * before them.
 */
import { chmodSync, chownSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { findBrowser } from './browser';
import { forgetOldDesktop } from './programs';
import { canStartStranger, startStranger } from './testStranger';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'browser-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const program = (...path: string[]): string => {
  const file = join(folder, ...path);
  mkdirSync(join(file, '..'), { recursive: true });
  writeFileSync(file, '');
  chmodSync(file, 0o755);
  return file;
};

test('takes the named browser, and says when that is none', () => {
  const named = program('my-browser');
  const env = { CHROME_PATH: named, PATH: folder };
  program('chromium');
  expect(findBrowser('pages', env, 'linux')).toEqual({ executablePath: named });
  // A folder is no program. The answer is then a reason, and not the `chromium` that `PATH` would
  // have given.
  expect(findBrowser('pages', { ...env, CHROME_PATH: folder }, 'linux')).toEqual({
    reason: `CHROME_PATH names no program: ${folder}`,
  });
});

test('looks in the usual places of each system', () => {
  program('one', 'chromium-browser');
  const chromium = program('two', 'chromium');
  const edge = program('Microsoft', 'Edge', 'Application', 'msedge.exe');
  // The order of the commands counts before that of the folders, so `chromium` in the second
  // folder beats `chromium-browser` in the first.
  expect(findBrowser('pages', { PATH: [join(folder, 'one'), join(folder, 'two')].join(delimiter) }, 'linux')).toEqual({
    executablePath: chromium,
  });
  expect(findBrowser('windows', { PROGRAMFILES: join(folder, 'none'), 'PROGRAMFILES(X86)': folder }, 'win32')).toEqual({
    executablePath: edge,
  });
  expect(findBrowser('pages', { PATH: '' }, 'linux').reason).toMatch(/No Chrome/);
});

test('windows need a display, pages need none', () => {
  const chromium = program('chromium');
  expect(findBrowser('windows', { PATH: folder }, 'linux')).toEqual({ reason: 'There is no display here.' });
  expect(findBrowser('windows', { PATH: folder, WAYLAND_DISPLAY: 'wayland-0' }, 'linux')).toEqual({
    executablePath: chromium,
  });
  expect(findBrowser('pages', { PATH: folder }, 'linux')).toEqual({ executablePath: chromium });
});

test.skipIf(!canStartStranger)('no window opens on a display whose place another user has taken since', async () => {
  const chromium = program('chromium');
  const socket = '/tmp/.X11-unix/X9917';
  const lock = '/tmp/.X9917-lock';
  mkdirSync('/tmp/.X11-unix', { recursive: true });
  const find = (display = ':9917.0') =>
    findBrowser('windows', { PATH: folder, DISPLAY: display }, 'linux').executablePath;
  const own = createServer().listen(0, '127.0.0.1');
  await once(own, 'listening');
  // The search adds 6000 to the display's number to get the port, so this takes it off: port 45000
  // becomes `localhost:39000.0`.
  const displayAt = (port: number) => `localhost:${port - 6000}.0`;
  expect(find(displayAt((own.address() as AddressInfo).port))).toBe(chromium);
  own.close();
  expect(find(displayAt((await startStranger()).port))).toBeUndefined();
  expect(find()).toBeUndefined();
  try {
    const display = createServer().listen(socket);
    await once(display, 'listening');
    expect(find()).toBe(chromium);
    const env = { DBUS_SESSION_BUS_ADDRESS: `unix:path=${socket},guid=1` };
    forgetOldDesktop(env);
    expect(env.DBUS_SESSION_BUS_ADDRESS).toContain(socket);
    // The socket still listens as before. Its new owner alone makes the display count as somebody
    // else's.
    chownSync(socket, 65_534, 65_534);
    expect(find()).toBeUndefined();
    forgetOldDesktop(env);
    expect(env.DBUS_SESSION_BUS_ADDRESS).toBe('disabled:');
    const theirs = mkdtempSync(join(tmpdir(), 'runtime-'));
    onTestFinished(() => rmSync(theirs, { recursive: true }));
    const wayland = { XDG_RUNTIME_DIR: theirs, WAYLAND_DISPLAY: 'wayland-1' };
    const asked = () => {
      const known = { ...wayland };
      forgetOldDesktop(known);
      return known;
    };
    writeFileSync(join(theirs, 'wayland-1'), '');
    expect(asked()).toEqual(wayland);
    chownSync(theirs, 65_534, 65_534);
    expect(asked()).toEqual({});
    // Killed, it leaves its files.
    display.close();
    // Closing the server removed its socket file, so a plain file stands in for what a killed
    // display leaves. The search looks at the owner and the lock, not at whether anything listens.
    writeFileSync(socket, '');
    writeFileSync(lock, `${process.pid}`);
    expect(find()).toBe(chromium);
    // `spawnSync` returns once the process has ended, so the lock now names one that no longer
    // runs, and the display counts as killed.
    writeFileSync(lock, `${spawnSync('true').pid}`);
    expect(find()).toBeUndefined();
    // The system may have cleaned it away.
    chownSync(lock, 65_534, 65_534);
    // A lock that belongs to another user proves nothing and is passed over, so the socket's owner
    // decides again.
    expect(find()).toBe(chromium);
  } finally {
    // Both lie outside the folder that `afterEach` removes, and would otherwise be there at the
    // next run.
    rmSync(socket, { force: true });
    rmSync(lock, { force: true });
  }
});
