import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { onTestFinished } from 'vitest';

/** Only the system's own user may start a program as another one, and only Linux tells whose a program is. */
export const canStartStranger = process.platform === 'linux' && process.getuid?.() === 0;

const LISTEN = `const server = require('node:net').createServer((socket) => socket.on('data', () => console.log('got it')));
server.listen(0, '0.0.0.0', () => console.log(server.address().port));`;

/** Another user's program, which takes whatever is sent to its port. */
export async function startStranger() {
  const stranger = spawn(process.execPath, ['-e', LISTEN], { uid: 65_534, gid: 65_534, cwd: '/' });
  onTestFinished(() => void stranger.kill('SIGKILL'));
  const said: string[] = [];
  stranger.stdout.on('data', (text) => void said.push(String(text)));
  await once(stranger.stdout, 'data');
  return {
    port: Number(said[0]),
    hasGotAny: (): boolean => said.length > 1,
    /** From then on it takes no call, but the system goes on connecting them to its port. */
    stopAnswering: () => void stranger.kill('SIGSTOP'),
  };
}
