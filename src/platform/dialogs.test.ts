/*
 * Runs the error dialog against a script named zenity, which records its arguments and exits as
 * told, so no window is needed. A second script stays open, to check that a dialog doesn't outlive
 * its program.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { dialogs } from './dialogs';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
  // The folder comes first so that its script wins over an installed zenity; the rest is for cat
  // and sleep.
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
  // A NUL ends each argument, so a line break within a text doesn't split it.
  writeFileSync(
    path,
    `#!/bin/sh\nprintf '%s\\0' "$@" > '${folder}/asked'\ncat '${folder}/output'\necho '${errors}' >&2\nexit ${code}\n`,
  );
  chmodSync(path, 0o755);
};
const asked = (): string[] => readFileSync(join(folder, 'asked'), 'utf8').split('\0').slice(0, -1);

describe.runIf(process.platform === 'linux')('dialogs', () => {
  test('shows an error as it is written, and nothing without a tool or a display', async () => {
    answer('');
    await dialogs.showError('Database error', 'C:\\new <b>&');
    // zenity reads backslash escapes in a text: unless doubled, the one in C:\new would become a
    // line break.
    expect(asked()).toEqual(['--error', '--no-markup', '--title=Database error', '--text=C:\\\\new <b>&']);
    // Neither a tool that fails nor a missing one may make showError reject, or the test fails at
    // the await.
    answer('', 1, 'cannot open display: :0');
    await dialogs.showError('Database error', '');
    vi.stubEnv('PATH', '/nowhere');
    await dialogs.showError('Database error', '');
  });

  test('closes with the program', async () => {
    // exec keeps the process number, so the one noted is that of sleep, which would last far
    // beyond the three seconds allowed below.
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho $$ > '${folder}/pid'\nexec sleep 60\n`, { mode: 0o755 });
    const script = `
      const { dialogs } = await import(${JSON.stringify(new URL('./dialogs.ts', import.meta.url).href)});
      const { existsSync } = await import('node:fs');
      void dialogs.showError('', '');
      setInterval(() => existsSync(process.argv[1]) && process.exit(), 50);`;
    execFileSync(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script, join(folder, 'pid')]);
    const pid = Number(readFileSync(join(folder, 'pid'), 'utf8'));
    // Signal 0 does nothing but ask whether the process exists; ESRCH means that it is gone.
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'), 3000);
  });
});
