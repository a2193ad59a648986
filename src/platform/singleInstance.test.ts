/*
 * Checks that one process at a time holds a folder, partly with real child processes and partly
 * with several calls in this one. A call that finds the folder taken reads the holder's address
 * and token from instance.json and tells it over a socket. The tests watch that through the `told`
 * callbacks, the printed lines and the returned instance, which is undefined for the one that came
 * second.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readJsonFile } from './files';
import { becomeOnlyInstance } from './singleInstance';

// The real functions still run, but their calls are recorded, so that a test can wait until a
// start has read instance.json.
vi.mock('./files', { spy: true });

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'instance-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * With `-e` no script path stands in `process.argv`, so the folder is at index 1. The interval
 * keeps the first program alive, because its server is unreferenced.
 */
const SCRIPT = `
  const { becomeOnlyInstance } = await import(${JSON.stringify(new URL('./singleInstance.ts', import.meta.url).href)});
  const mine = await becomeOnlyInstance(process.argv[1], () => console.log('again'));
  console.log(mine ? 'first' : 'second');
  if (mine) setInterval(() => undefined, 1000);
`;
const startProgram = () => {
  const program = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', SCRIPT, folder], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  program.stdout.on('data', (data: Buffer) => (output += data));
  return { program, output: () => output.trim().split('\n').filter(Boolean) };
};

test('of several started at once one stays, hears of the others, and leaves no lock when killed', async () => {
  const programs = [startProgram(), startProgram(), startProgram()];
  await vi.waitFor(
    () =>
      expect(programs.flatMap((one) => one.output()).sort()).toEqual(['again', 'again', 'first', 'second', 'second']),
    20_000,
  );
  const first = programs.find((one) => one.output().includes('first'));
  // SIGKILL lets no `release` run, so only the system can free the lock. The dead program's
  // instance.json stays behind, but does no harm, as the lock is tried first.
  first?.program.kill('SIGKILL');
  if (first) await once(first.program, 'exit');

  const next = await becomeOnlyInstance(folder, () => undefined);
  expect(next).toBeDefined();
  await next?.release();
});

test('released, the folder is free again; other folders are never held', async () => {
  const told = vi.fn();
  const first = await becomeOnlyInstance(folder, told);
  const other = await becomeOnlyInstance(join(folder, 'other'), told);
  expect(await becomeOnlyInstance(folder, () => undefined)).toBeUndefined();
  expect(told).toHaveBeenCalledOnce();
  await first?.release();
  const second = await becomeOnlyInstance(folder, told);
  expect(second && other).toBeDefined();
  await Promise.all([second?.release(), other?.release()]);
});

test('the token of the first start can not be guessed letter by letter', async () => {
  const told = vi.fn();
  const first = await becomeOnlyInstance(folder, told);
  const stored = await readJsonFile(join(folder, 'instance.json'));
  const { address, port, token } = stored as { address: string; port: number; token: string };
  const [letter = ''] = token;
  // One guess is the token's true first letter, the other a wrong one, and both must meet the same
  // silence. The 300 ms stay below the 2000 ms after which the server drops an idle socket anyway.
  const closed = await Promise.all(
    [letter, letter === 'a' ? 'b' : 'a'].map(async (guess) => {
      const socket = connect(port, address, () => socket.write(guess));
      const isClosed = await Promise.race([once(socket, 'close').then(() => true), sleep(300).then(() => false)]);
      socket.destroy();
      return isClosed;
    }),
  );
  expect(closed).toEqual([false, false]);
  expect(told).not.toHaveBeenCalled();
  await first?.release();
});

test('a start while the first one is ending takes the folder over', async () => {
  const told = vi.fn();
  const first = await becomeOnlyInstance(folder, told);
  first?.stopAnswering();
  // Not awaited, since the first instance still has the lock but no longer answers: this start
  // tries again every 150 ms until the release below.
  const starting = becomeOnlyInstance(folder, () => undefined);
  // It asks for the address only after it found the folder taken.
  await vi.waitFor(() => expect(readJsonFile).toHaveBeenCalledWith(join(folder, 'instance.json')), 20_000);
  await first?.release();
  const second = await starting;
  expect(second).toBeDefined();
  expect(told).not.toHaveBeenCalled();
  await second?.release();
});

test('a damaged lock is named, since nothing starts until it is gone', async () => {
  const path = join(folder, 'instance.lock');
  // SQLite doesn't take this text for a database. That isn't the error of a busy lock, so the
  // start fails at once instead of trying again.
  writeFileSync(path, 'damaged'.repeat(100));
  await expect(becomeOnlyInstance(folder, () => undefined)).rejects.toThrow(`The file ${path} is damaged.`);
});
