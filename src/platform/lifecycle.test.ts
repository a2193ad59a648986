/*
 * Each test starts real Node processes that call beginLife, ends them by signal, quit or relaunch,
 * and compares the exit code and the printed lines with what an orderly end gives. live wraps a
 * snippet into a whole program and collects its output. STEPS and ORDERLY belong together: the
 * first adds the steps, the second lists their lines in the order they must run. The last test
 * puts a starter process in between and signals only that one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';

/**
 * As a JSON string, the URL can stand in a program's text as a literal, whatever folder the child
 * runs in.
 */
const MODULE = JSON.stringify(new URL('./lifecycle.ts', import.meta.url).href);

/** Runs a program, sends it the signals once it is ready, some time apart, and answers how it ended. */
async function live(
  script: string,
  signals: NodeJS.Signals[] = [],
  apart = 400,
  env: Record<string, string> = {},
): Promise<{ code: number | null; said: string[] }> {
  // The interval keeps the program alive until something ends it. "ready" comes after the snippet,
  // so the steps are in place when the first signal arrives.
  const text = `
    const { beginLife } = await import(${MODULE});
    const say = (text) => console.log(text);
    const life = beginLife({ timeLimit: 700, onFault: (error) => say('fault: ' + error.message) });
    setInterval(() => undefined, 1000);
    ${script}
    say('ready');`;
  const program = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', text], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, ...env },
  });
  let output = '';
  program.stdout.on('data', (data: Buffer) => {
    // Later output still contains "ready", so without this check each further chunk would send the
    // signals again.
    const wasReady = output.includes('ready');
    output += data;
    if (!wasReady && output.includes('ready'))
      signals.forEach((signal, index) => setTimeout(() => program.kill(signal), index * apart));
  });
  // "close" waits until nobody holds the pipe any more. A relaunched program inherits it, so its
  // lines are collected too, while the code is that of the first process.
  const [code] = (await once(program, 'close')) as [number | null];
  return { code, said: output.trim().split('\n') };
}

/**
 * Added first, the slow step must run last, and be waited for although the one before it throws.
 */
const STEPS = `
  life.onQuit(async () => { await new Promise((done) => setTimeout(done, 100)); say('database closed'); });
  life.onQuit(() => { throw new Error('no network'); });
  life.onQuit(() => say('windows closed'));`;
const ORDERLY = ['windows closed', 'fault: no network', 'database closed'];

test.skipIf(process.platform === 'win32')('quits in order, whoever asks, and goes on after a fault', async () => {
  const [terminated, hungUp, interrupted, asked, stuck, impatient, busy, silent] = await Promise.all([
    live(STEPS, ['SIGTERM']),
    live(STEPS, ['SIGHUP', 'SIGTERM'], 20),
    live(STEPS, ['SIGINT', 'SIGINT'], 20),
    live(
      `${STEPS} setTimeout(() => { throw new Error('slip'); }); Promise.reject(new Error('late')); setTimeout(() => { life.quit(3); life.quit(); }, 100);`,
    ),
    live('life.onQuit(() => new Promise(() => undefined));', ['SIGTERM']),
    live('life.onQuit(() => new Promise(() => undefined));', ['SIGINT', 'SIGINT']),
    live(`life.onQuit(() => void import('node:fs/promises').then(({ readFile }) => readFile(process.execPath)));`, [
      'SIGTERM',
    ]),
    // A pipe into which nobody writes is as silent as a drive that has gone.
    live(
      `const [{ execSync }, { readFile }] = await Promise.all([import('node:child_process'), import('node:fs/promises')]);
      const pipe = execSync('p=$(mktemp -u); mkfifo $p; echo $p').toString().trim();
      void readFile(pipe);`,
      ['SIGTERM'],
    ),
  ]);
  expect(terminated).toEqual({ code: 0, said: ['ready', ...ORDERLY] });
  expect(hungUp).toEqual(terminated);
  // 20 ms apart, two interrupts count as one key press. The impatient program gets them 400 ms
  // apart, more than the 300 allowed, and leaves with 130.
  expect(interrupted).toEqual(terminated);
  expect(asked.code).toBe(3);
  expect(asked.said.slice(0, 3).sort()).toEqual(['fault: late', 'fault: slip', 'ready']);
  expect(asked.said.slice(3)).toEqual(ORDERLY);
  expect(stuck).toEqual({ code: 1, said: ['ready', 'fault: Quitting took longer than 700 ms.'] });
  expect(impatient).toEqual({ code: 130, said: ['ready'] });
  expect(busy).toEqual({ code: 0, said: ['ready'] });
  // The blocked read never finishes, so after 2000 ms the process ends itself by a signal, which
  // gives no exit code.
  expect(silent.code).toBeNull();
});

test('starts again after an orderly end, or has that done by whoever started it', async () => {
  const relaunch = `${STEPS} if (!process.env.SECOND) { process.env.SECOND = 'yes'; life.relaunch(); } else life.quit();`;
  const [alone, asked] = await Promise.all([live(relaunch), live(relaunch, [], 0, { START_AGAIN_CODE: '75' })]);
  // "windows closed" precedes "ready" because the first step runs within the call of relaunch,
  // before its first await.
  expect(asked).toEqual({ code: 75, said: ['windows closed', 'ready', ...ORDERLY.slice(1)] });
  expect(alone).toEqual({ code: 0, said: [...asked.said, ...asked.said] });
});

test.skipIf(process.platform === 'win32')(
  'quits in order under a starter that has no signals, as on Windows',
  async () => {
    const program = `
    const { beginLife } = await import(${MODULE});
    const say = (text) => console.log(text);
    const life = beginLife({ onFault: (error) => say('fault: ' + error.message) });
    ${STEPS}
    say('ready');`;
    // Only the starter pretends to be on Windows. The program runs in a process of its own and
    // sees the real platform.
    const starter = `
    Object.defineProperty(process, 'platform', { value: 'win32' });
    const { becomeNode } = await import(${JSON.stringify(new URL('../../scripts/install.mjs', import.meta.url).href)});
    becomeNode(['--import', 'tsx', '--input-type=module', '-e', ${JSON.stringify(program)}], { door: { leadTo() {} } });`;
    const endBy = async (signal: NodeJS.Signals): Promise<{ code: number | null; said: string[] }> => {
      const running = spawn(process.execPath, ['--input-type=module', '-e', starter], {
        stdio: ['ignore', 'pipe', 'inherit'],
      });
      let output = '';
      running.stdout.on('data', (data: Buffer) => {
        output += data;
        if (output === 'ready\n') running.kill(signal);
      });
      const [code] = (await once(running, 'close')) as [number | null];
      return { code, said: output.trim().split('\n') };
    };
    // SIGKILL leaves the starter no time to send a message, so there the program learns of the end
    // only by the closed channel.
    const [interrupted, orphaned] = await Promise.all([endBy('SIGINT'), endBy('SIGKILL')]);
    expect(interrupted).toEqual({ code: 0, said: ['ready', ...ORDERLY] });
    expect(orphaned.said).toEqual(interrupted.said);
  },
);
