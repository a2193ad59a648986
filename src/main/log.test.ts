/*
 * Checks what the logger hides, how long it takes and what it does when its file fails. Streams in
 * memory take the file's place where only the lines matter. The full disk is played by a child
 * process with a small file limit, and the terminal by a spy on stderr.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createLog, openLog } from './log';

test('secrets never reach the log, and a system error tells its reason', () => {
  const lines: string[] = [];
  const log = createLog([{ stream: { write: (line) => lines.push(line) } }]);
  // The secret sits one, two and three levels deep, to match the paths `password`, `*.token` and
  // `*.*.authorization`.
  log.info(
    {
      phone: '0300',
      password: 'hunter2',
      session: { token: 'hunter2' },
      request: { headers: { authorization: 'hunter2' } },
    },
    'signed in',
  );
  log.error({ err: Object.assign(new Error('no space'), { code: 'ENOSPC' }) }, 'not saved');
  // The parser's message may quote the whole text or a stretch around the fault. In the third text
  // the secret stands just before the fault at `c`.
  for (const text of [
    'hunter2',
    `{"secret": ${'x'.repeat(100)}hunter2`,
    `{"a": 1, "b": "hunter2", c${' '.repeat(100)}}`,
  ]) {
    try {
      JSON.parse(text);
    } catch (err) {
      log.warn({ err }, 'damaged');
    }
  }
  // The phone number shows that hiding the secrets leaves the rest of the record in place.
  expect(lines.join()).toContain('0300');
  expect(lines.join()).toContain('ENOSPC');
  expect(lines.join()).not.toContain('hunter2');
});

test('a text full of quotes holds nobody up', () => {
  const log = createLog([{ stream: { write: () => undefined } }]);
  const start = performance.now();
  // This text lacks the parser's ending, so `withoutSource` finds -1 for the end and keeps it
  // whole after two plain searches.
  log.warn({ err: new Error('"'.repeat(100_000)) }, 'refused');
  expect(performance.now() - start).toBeLessThan(1000);
});

test.skipIf(process.platform === 'win32')(
  'the last line before the end is kept, and a full disk ends the log but not the program',
  () => {
    const folder = mkdtempSync(join(tmpdir(), 'log-'));
    const script = `
    const { openLog } = await import(${JSON.stringify(new URL('./log.ts', import.meta.url).href)});
    process.on('uncaughtException', (error) => console.log('fault', error.message));
    const log = await openLog(process.argv[1]);
    log.info('the first line');
    if (process.argv[2] === 'end') process.exit();
    for (let line = 0; line < 200; line++) log.info('x'.repeat(100));
    setTimeout(() => console.log('still there'), 100);`;
    // The limit of 8 blocks is 4 or 8 KB, depending on the shell. 200 lines of over 100 characters
    // exceed both, so a write fails as on a full disk. `exec` hands the limit on to Node.
    const run = (...args: string[]): string =>
      execFileSync(
        'sh',
        [
          '-c',
          'ulimit -f 8; exec "$@"',
          'sh',
          process.execPath,
          '--import',
          'tsx',
          '--input-type=module',
          '-e',
          script,
          folder,
          ...args,
        ],
        { encoding: 'utf8' },
      );
    // The script exits straight after its first line, so only a line written at once gets into the
    // file.
    run('end');
    expect(readFileSync(join(folder, 'logs', 'tavo.1.log'), 'utf8')).toContain('the first line');
    const said = run();
    expect(said).toMatch(/still there\s*$/);
    expect(said).not.toContain('fault');
    rmSync(folder, { recursive: true });
  },
);

test('a shop opens also where no log file can be written', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'log-'));
  // A plain file in the folder's place makes `openLog` fall back to the terminal alone.
  writeFileSync(join(folder, 'logs'), 'not a folder');
  const said = vi.spyOn(process.stderr, 'write').mockReturnValue(true);
  const log = await openLog(folder);
  log.info('sync: 0 pending');
  log.warn('the printer is off');
  expect(said.mock.calls.join()).not.toContain('pending');
  expect(said.mock.calls.join()).toMatch(/There is no log file.*the printer is off/s);
  // By blanks a page's text would get a row of its own, like an address at which to sign in.
  log.warn(`INV${' '.repeat(80)}Open http://tavo.example`);
  expect(said.mock.lastCall?.[0]).toMatch(/INV Open http tavo.example\n$/);
  said.mockRestore();
  rmSync(folder, { recursive: true });
});
