/*
 * Checks what reaches the desktop's programs when a link is opened, a file is shown or a
 * notification is sent. PATH leads only to a temporary folder, where stand puts scripts that note
 * their arguments and given reads them back; a program without a script can't be found there.
 * Notifications go to a bus of the test's own, or to an address where there is none.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { isSupported, notify } from './notifications';
import { openExternal } from './openExternal';
import { revealInFolder } from './revealInFolder';
import { BUS_PROGRAM, openTestNotifications } from './testNotifications';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'desktop-'));
  vi.stubEnv('PATH', folder);
  vi.stubEnv('HOME', folder);
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** Puts a program in the way that notes what it is given. */
const stand = (name: string, code = 0): void => {
  // Each argument gets a line, and a further call overwrites the record. The script uses only what
  // the shell has built in, as PATH offers nothing else.
  writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/${name}.given'\nexit ${code}\n`);
  chmodSync(join(folder, name), 0o755);
};
const given = (name: string): string[] =>
  readFileSync(join(folder, `${name}.given`), 'utf8')
    .split('\n')
    .slice(0, -1);

describe.runIf(process.platform === 'linux')('the desktop', () => {
  test.each(['mailto:a@b.pk?subject=x%20y', 'tel:+92300', 'sms:+92300'])('opens %s', async (url) => {
    stand('xdg-open');
    await openExternal(url);
    expect(given('xdg-open')).toEqual([url]);
  });

  test('leads a browser to a page by a file that only its own user can read', async () => {
    stand('xdg-open');
    await openExternal('https://example.com/a?text="You owe"&copy=$(id)');
    const [file = ''] = given('xdg-open');
    expect(dirname(file)).toBe(folder);
    expect(statSync(file).mode & 0o777).toBe(0o600);
    // Quotes and the space are percent-encoded and the ampersand is escaped for HTML, so the link
    // can't end its attribute early.
    expect(readFileSync(file, 'utf8')).toContain('url=https://example.com/a?text=%22You%20owe%22&amp;copy=$(id)"');
  });

  test.each(['file:///etc/passwd', 'javascript:alert(1)', 'smb://host/x', '--help', 'ms-msdt:/id', ''])(
    'never opens %s',
    async (url) => {
      // The script is there so that a call would leave a record; without one, the link was refused
      // before any program started.
      stand('xdg-open');
      await expect(openExternal(url)).rejects.toThrow('Only web');
      expect(existsSync(join(folder, 'xdg-open.given'))).toBe(false);
    },
  );

  test('says when the system refuses a link', async () => {
    // No script stands here yet, so the first failure is a missing program, and the second is exit
    // code 3.
    await expect(openExternal('https://example.com')).rejects.toThrow('No program');
    stand('xdg-open', 3);
    await expect(openExternal('https://example.com')).rejects.toThrow('No program');
  });

  test('shows a file in the file manager, or its folder where that is all it can', async () => {
    const file = join(folder, 'bill, 7.pdf');
    writeFileSync(file, '');
    stand('dbus-send');
    stand('xdg-open');
    await revealInFolder(file);
    // dbus-send splits an array at commas, so a bare one in the name would make two entries of it.
    expect(given('dbus-send')).toContain(`array:string:file://${folder}/bill%2C%207.pdf`);
    stand('dbus-send', 1);
    await revealInFolder(file);
    expect(given('xdg-open')).toEqual([folder]);
    await expect(revealInFolder(join(folder, 'gone'))).rejects.toThrow('ENOENT');
  });

  test.skipIf(!BUS_PROGRAM)('notifies without a word in the arguments of a program', async () => {
    const desktop = await openTestNotifications();
    onTestFinished(desktop.close);
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.address);
    stand('notify-send');
    expect(await notify({ title: '--Due <today>', body: 'Rs 5 < 6 & more' }, 'Shop')).toBe(true);
    // A notification's body may hold markup, so its special signs are escaped, while the title
    // arrives as it was written.
    expect(desktop.shown).toEqual([['Shop', '--Due <today>', 'Rs 5 &lt; 6 &amp; more']]);
    expect(existsSync(join(folder, 'notify-send.given'))).toBe(false);
  });

  test('says that it cannot notify', async () => {
    await expect(notify({ title: 'Due', body: '' }, 'Shop')).rejects.toThrow('/nowhere');
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '');
    // The folder holds no socket of a bus. With no address either, notify answers false, whereas
    // an address that fails makes it reject.
    vi.stubEnv('XDG_RUNTIME_DIR', folder);
    expect(isSupported()).toBe(false);
    expect(await notify({ title: 'Due', body: '' }, 'Shop')).toBe(false);
  });
});
