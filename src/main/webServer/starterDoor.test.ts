import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, it } from 'vitest';
import { openDoor } from './starterDoor';

/** Takes its visitors in, says its address, and needs a moment to end, like the host. */
const HOST = `
  process.on('message', (message, visitor) => {
    if (!visitor) return console.log(message.host);
    visitor.on('error', () => {}).on('data', () => visitor.write('welcome')).resume();
  });
  process.on('SIGTERM', () => setTimeout(() => process.exit(), 30));
  process.send('ready for visitors');`;

// A browser opens one socket after the other to an address. A single one that hangs leaves all its windows blank.
it('leaves nobody waiting who comes while the program ends', async () => {
  const door = await openDoor();
  const start = async (): Promise<{ host: ChildProcess; address: string }> => {
    const host = spawn(process.execPath, ['-e', HOST], { stdio: ['ignore', 'pipe', 'inherit', 'ipc'] });
    door.leadTo(host);
    return { host, address: String(await once(host.stdout!, 'data')).trim() };
  };
  const visit = (address: string): Promise<string> =>
    new Promise((done) => {
      const [name, port] = address.split(':');
      const visitor = connect(Number(port), name);
      visitor.on('error', () => undefined).write('hello');
      visitor.once('data', () => done('welcome')).once('close', () => done('turned away'));
      setTimeout(() => done('left waiting'), 5000).unref();
    });

  for (const signal of ['SIGTERM', 'SIGKILL'] as const) {
    const { host, address } = await start();
    expect(await visit(address)).toBe('welcome');
    host.kill(signal);
    const visits: Promise<string>[] = [];
    for (let count = 0; count < 30; count++) {
      visits.push(visit(address));
      await new Promise((done) => setTimeout(done, 3));
    }
    expect(await Promise.all(visits)).not.toContain('left waiting');
  }
  door.close();
});
