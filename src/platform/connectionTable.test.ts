import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { expect, test, vi } from 'vitest';
import { isSameUser } from './connectionTable';

vi.mock('node:fs/promises', { spy: true });

test.skipIf(process.platform !== 'linux')(
  'however many come at once, the table is read only for the first and for all others, and one that can not be read knows nobody',
  async () => {
    const visitors: Socket[] = [];
    const server = createServer((visitor) => void visitors.push(visitor)).listen(0, '127.0.0.1');
    await once(server, 'listening');
    const callers = Array.from({ length: 40 }, () => connect((server.address() as AddressInfo).port, '127.0.0.1'));
    await vi.waitFor(() => expect(visitors).toHaveLength(40));
    const first = isSameUser(visitors[0]!);
    await new Promise(setImmediate);
    expect(await Promise.all([first, ...visitors.map(isSameUser)])).not.toContain(false);
    const readings = vi.mocked(readFile).mock.calls.filter(([path]) => path === '/proc/net/tcp');
    expect(readings).toHaveLength(2);
    vi.mocked(readFile).mockRejectedValue(Object.assign(new Error('too many open files'), { code: 'EMFILE' }));
    expect(await isSameUser(visitors[0]!)).toBe(false);
    vi.mocked(readFile).mockReset();
    callers.forEach((caller) => caller.destroy());
    server.close();
  },
);

test('a program that comes by IPv6 is known, too', async ({ skip }) => {
  const server = createServer().listen(0, '::1');
  const isThere = await once(server, 'listening').catch(() => undefined);
  if (!isThere) return skip();
  const caller = connect((server.address() as AddressInfo).port, '::1');
  const [visitor] = (await once(server, 'connection')) as [Socket];
  expect(await isSameUser(visitor)).toBe(true);
  caller.destroy();
  server.close();
});
