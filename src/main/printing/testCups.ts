import { spawn } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { findProgram, runProgram } from '#platform/programs';

const PATHS = `${process.env.PATH}:/usr/sbin`;

export const hasCups = Boolean(findProgram('cupsd', PATHS) && findProgram('lp') && findProgram('lpstat'));

interface TestCups {
  server: string;
  /** Stops a queue, which goes on taking jobs. */
  pause(queue: string): Promise<unknown>;
  stop(): Promise<void>;
}

/** Starts a print system for the test alone. Its queues send their jobs to local ports. */
export async function startCups(queues: Record<string, number>): Promise<TestCups> {
  const folder = mkdtempSync(join(tmpdir(), 'cups-'));
  // The print system runs its helper programs as another user, who has to read the folder.
  chmodSync(folder, 0o755);
  const server = join(folder, 'cups.sock');
  for (const name of ['spool', 'spool/tmp', 'cache', 'run', 'root']) mkdirSync(join(folder, name));
  writeFileSync(
    join(folder, 'cupsd.conf'),
    `Listen ${server}\nBrowsing No\nWebInterface No\nErrorPolicy abort-job\n<Location />\nOrder deny,allow\n</Location>\n`,
  );
  writeFileSync(
    join(folder, 'cups-files.conf'),
    [
      `ServerRoot ${folder}/root`,
      `RequestRoot ${folder}/spool`,
      `TempDir ${folder}/spool/tmp`,
      `CacheDir ${folder}/cache`,
      `StateDir ${folder}/run`,
    ]
      .concat(['Access', 'Error', 'Page'].map((log) => `${log}Log ${folder}/log`))
      .join('\n'),
  );
  const printers = Object.entries(queues).map(
    ([name, port]) =>
      `<Printer ${name}>\nDeviceURI socket://127.0.0.1:${port}\nState Idle\nAccepting Yes\nShared No\n</Printer>\n`,
  );
  writeFileSync(join(folder, 'root', 'printers.conf'), printers.join(''));

  const daemon = spawn(
    findProgram('cupsd', PATHS) ?? 'cupsd',
    ['-f', '-c', join(folder, 'cupsd.conf'), '-s', join(folder, 'cups-files.conf')],
    { stdio: 'ignore' },
  );
  const ended = new Promise<void>((done) => daemon.once('close', () => done()));
  const stop = async (): Promise<void> => {
    daemon.kill();
    await ended;
    rmSync(folder, { recursive: true, force: true });
  };
  const pause = (queue: string) =>
    runProgram(findProgram('cupsdisable', PATHS) ?? 'cupsdisable', ['-h', server, queue]);
  for (let tries = 0; tries < 100; tries++) {
    // The exit code doesn't tell whether the print system is running yet; the text does.
    const { output } = await runProgram('lpstat', ['-h', server, '-r'], { env: { LC_ALL: 'C' } });
    if (output.includes('is running')) return { server, pause, stop };
    await sleep(100);
  }
  await stop();
  throw new Error('The print system does not start.');
}
