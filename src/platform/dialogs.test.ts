import { execFileSync } from 'node:child_process';
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { dialogs } from './dialogs';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
  vi.stubEnv('PATH', `${folder}:/usr/bin:/bin`);
  vi.stubEnv('DISPLAY', 'far:0');
  vi.stubEnv('WAYLAND_DISPLAY', '');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** A dialog that is answered at once, and remembers what it was asked. */
const answer = (output: string, code = 0, errors = ''): void => {
  const path = join(folder, 'zenity');
  writeFileSync(join(folder, 'output'), output);
  writeFileSync(
    path,
    `#!/bin/sh\nprintf '%s\\0' "$@" > '${folder}/asked'\ncat '${folder}/output'\necho '${errors}' >&2\nexit ${code}\n`,
  );
  chmodSync(path, 0o755);
};
const asked = (): string[] => readFileSync(join(folder, 'asked'), 'utf8').split('\0').slice(0, -1);

describe.runIf(process.platform === 'linux')('dialogs', () => {
  test('several files come back in order, whatever their names hold', async () => {
    answer('/home/a b.png///home/two\nlines.png\n');
    expect(
      await dialogs.openFiles({ multiple: true, filters: [{ name: 'Pictures|$(id)', extensions: ['png'] }] }),
    ).toEqual(['/home/a b.png', '/home/two\nlines.png']);
    expect(asked()).toContain('--file-filter=Pictures $(id) | *.png *.PNG');
  });

  test('a name alone is suggested in the home folder, a path where it is, and nothing leads home', async () => {
    answer('/tmp/x.pdf\n');
    expect(await dialogs.saveFile({ defaultPath: 'Bill "7"; rm.pdf' })).toBe('/tmp/x.pdf');
    expect(asked()).toContain(`--filename=${join(homedir(), 'Bill "7"; rm.pdf')}`);
    await dialogs.saveFile({ defaultPath: '/srv/x.pdf' });
    expect(asked()).toContain('--filename=/srv/x.pdf');
    await dialogs.chooseFolder();
    expect(asked()).toContain(`--filename=${homedir()}/`);
  });

  test('closes for whoever goes back to the window behind it', async () => {
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho $$ > '${folder}/pid'\nexec sleep 60\n`, { mode: 0o755 });
    const isOpen = vi.waitFor(() => expect(readFileSync(join(folder, 'pid'), 'utf8')).toMatch(/\n/), 3000);
    expect(await dialogs.saveFile({ until: isOpen })).toBeNull();
    const pid = Number(readFileSync(join(folder, 'pid'), 'utf8'));
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'), 3000);
  });

  test('closes with the program', async () => {
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho $$ > '${folder}/pid'\nexec sleep 60\n`, { mode: 0o755 });
    const script = `
      const { dialogs } = await import(${JSON.stringify(new URL('./dialogs.ts', import.meta.url).href)});
      const { existsSync } = await import('node:fs');
      void dialogs.openFiles();
      setInterval(() => existsSync(process.argv[1]) && process.exit(), 50);`;
    execFileSync(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script, join(folder, 'pid')]);
    const pid = Number(readFileSync(join(folder, 'pid'), 'utf8'));
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'), 3000);
  });

  test('tells a cancel from a tool that is missing or has no display', async () => {
    answer('', 1);
    expect(await dialogs.openFiles()).toEqual([]);
    expect(await dialogs.chooseFolder()).toBeNull();
    expect(await dialogs.showMessage({ kind: 'question', title: 'Sure?', text: '<b>&' })).toBe(false);
    answer('', 1, 'cannot open display: :0');
    expect(await dialogs.openFiles()).toBeUndefined();
    vi.stubEnv('DISPLAY', '');
    expect(await dialogs.saveFile()).toBeUndefined();
    vi.stubEnv('DISPLAY', 'far:0');
    vi.stubEnv('PATH', '/nowhere');
    expect(await dialogs.chooseFolder()).toBeUndefined();
  });
});
