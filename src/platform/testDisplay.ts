import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { findProgram } from './programs';

/**
 * A display of its own for a test that opens real windows, or undefined where none can be had.
 * It is set as `DISPLAY` of this process until `close`.
 */
export async function openTestDisplay(): Promise<{ close(): void } | undefined> {
  const server = findProgram('Xvfb');
  const manager = findProgram('openbox');
  if (!server || !manager) return undefined;
  const before = process.env.DISPLAY;
  const started: ChildProcess[] = [];
  const screen = spawn(server, ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-noreset'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  started.push(screen);
  const number = screen.stdio[3];
  if (!number) throw new Error('The display has no pipe.');
  const [data] = (await once(number, 'data')) as [Buffer];
  process.env.DISPLAY = `:${data.toString().trim()}`;
  // Only a window manager can maximise.
  const managing = spawn(manager, ['--startup', 'echo ready'], { stdio: ['ignore', 'pipe', 'ignore'] });
  started.push(managing);
  await once(managing.stdout, 'data');
  return {
    close() {
      process.env.DISPLAY = before;
      if (before === undefined) delete process.env.DISPLAY;
      for (const child of started.reverse()) child.kill();
    },
  };
}
