/*
 * Tests the lookups in Linux's tables of connections, some with real sockets and some with
 * invented lines. Calls of readFile and createSocket reach the real functions until a test
 * replaces them, so a test that feeds in its own table has to reset readFile, or later ones with
 * real sockets would read that table. In the invented lines, user 1000 is this program's own, 0 is
 * the system and 1001 is somebody else.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { networkInterfaces } from 'node:os';
import { expect, onTestFinished, test, vi } from 'vitest';
import { isHere, isOwn, isSameUser, unconfirmedBytes, unforeseen } from './connectionTable';

vi.mock('node:fs/promises', { spy: true });
vi.mock('node:dgram', { spy: true });

test.skipIf(process.platform !== 'linux')(
  'knows its own computer by each name, and also when somebody has left it no port to try',
  async () => {
    for (const host of ['localhost', '127.0.0.1'])
      expect(await unforeseen(host)).toEqual({ host: '127.0.0.1', localAddress: expect.stringMatching(/^127\./) });
    // This address is reserved for documentation, so binding to it fails with EADDRNOTAVAIL and no
    // local address is chosen.
    expect(await unforeseen('192.0.2.99')).toEqual({ host: '192.0.2.99' });
    // EADDRINUSE isn't in ELSEWHERE, so isHere takes the address for its own, and isOwn would go
    // on to ask the table.
    const noPort = Object.assign(new Error('none left'), { code: 'EADDRINUSE' });
    const socket = createSocket('udp4');
    vi.spyOn(socket, 'bind').mockImplementationOnce(() => {
      socket.emit('error', noPort);
      return socket;
    });
    vi.mocked(createSocket).mockReturnValueOnce(socket);
    expect(await isHere('192.0.2.99')).toBe(true);
  },
);

test.skipIf(process.platform !== 'linux')(
  'however many come at once, the table is read only for the first and for all others, and one that can not be read knows nobody',
  async () => {
    const visitors: Socket[] = [];
    const server = createServer((visitor) => void visitors.push(visitor)).listen(0, '127.0.0.1');
    await once(server, 'listening');
    const callers = Array.from({ length: 40 }, () => connect((server.address() as AddressInfo).port, '127.0.0.1'));
    await vi.waitFor(() => expect(visitors).toHaveLength(40));
    const first = isSameUser(visitors[0]!);
    // Lets the first reading start before the others ask. They come too late for it and share one
    // more, which makes the two counted below.
    await new Promise(setImmediate);
    expect(await Promise.all([first, ...visitors.map(isSameUser)])).not.toContain(false);
    const readings = vi.mocked(readFile).mock.calls.filter(([path]) => path === '/proc/net/tcp');
    expect(readings).toHaveLength(2);
    // Only ENOENT for both files counts as a system without the table, where everybody passes.
    // After EMFILE no line is found, so the visitor's user is unknown and the answer is no.
    vi.mocked(readFile).mockRejectedValue(Object.assign(new Error('too many open files'), { code: 'EMFILE' }));
    expect(await isSameUser(visitors[0]!)).toBe(false);
    vi.mocked(readFile).mockReset();
    callers.forEach((caller) => caller.destroy());
    server.close();
  },
);

/**
 * The 12345 may be any number but 0, which readTable takes for an end that no program has accepted
 * yet; isUsers would then wait and ask again.
 */
const LINE = (ends: string, state: string, user: number): string =>
  `   0: ${ends} ${state} 00000000:00000000 00:00000000 00000000 ${user} 0 12345 1`;

test.skipIf(process.platform !== 'linux').each([
  ['the system listens', '0A', 0, true],
  ['another user listens', '0A', 1001, false],
  ['another user has listened', '06', 1001, false],
])('what the system has accepted is its own program only where %s', async (_, state, listener, isSystems) => {
  const us = vi.spyOn(process, 'getuid').mockReturnValue(1000);
  onTestFinished(() => [us, vi.mocked(readFile)].forEach((mock) => mock.mockReset()));
  for (const [place, table] of [
    ['0100007F:205A 00000000:0000', '/proc/net/tcp'],
    [`${'0'.repeat(32)}:205A ${'0'.repeat(32)}:0000`, '/proc/net/tcp6'],
  ] as const) {
    vi.mocked(readFile).mockImplementation(async (path) =>
      [
        path === '/proc/net/tcp' ? LINE('0100007F:205A 0505057F:9C40', '01', 0) : '',
        path === table ? LINE(place, state, listener) : '',
      ].join('\n'),
    );
    const ends = { remoteAddress: '127.0.0.1', remotePort: 0x205a, localAddress: '127.5.5.5', localPort: 0x9c40 };
    expect([await isOwn(ends as Socket), await isSameUser(ends as Socket)]).toEqual([isSystems, false]);
  }
});

test.skipIf(process.platform !== 'linux')(
  'whoever listens at a port of IPv6 has no part in the calls to the same port of IPv4',
  async () => {
    const us = vi.spyOn(process, 'getuid').mockReturnValue(1000);
    onTestFinished(() => [us, vi.mocked(readFile)].forEach((mock) => mock.mockReset()));
    const all = '0'.repeat(32);
    // Port 214C has listeners in both tables, and the search stops at user 0 of IPv4. Port 214D
    // has only user 1001 of IPv6, so user 0 at the far end isn't enough there.
    const tables = {
      '/proc/net/tcp': [
        LINE('00000000:214C 00000000:0000', '0A', 0),
        LINE('0100007F:214C 0505057F:9C40', '01', 0),
        LINE('0100007F:214D 0505057F:9C40', '01', 0),
      ],
      '/proc/net/tcp6': [LINE(`${all}:214C ${all}:0000`, '0A', 1001), LINE(`${all}:214D ${all}:0000`, '0A', 1001)],
    };
    vi.mocked(readFile).mockImplementation(async (path) => tables[path as keyof typeof tables].join('\n'));
    const callTo = (remotePort: number) =>
      isOwn({ remoteAddress: '127.0.0.1', remotePort, localAddress: '127.5.5.5', localPort: 0x9c40 } as Socket);
    expect([await callTo(0x214c), await callTo(0x214d)]).toEqual([true, false]);
  },
);

const addresses = Object.values(networkInterfaces()).flatMap((ones = []) => ones);
/**
 * An address with another scope id belongs to one network interface and can't be used without
 * naming it.
 */
const ipv6 = addresses.filter(({ family, scopeid }) => family === 'IPv6' && scopeid === 0);

test.each(ipv6)('a program that comes by IPv6 is known, too: $address', async ({ address }) => {
  const server = createServer().listen(0, address);
  await once(server, 'listening');
  const caller = connect((server.address() as AddressInfo).port, address);
  const [visitor] = (await once(server, 'connection')) as [Socket];
  expect(await isSameUser(visitor)).toBe(true);
  caller.destroy();
  server.close();
});

test.skipIf(process.platform !== 'linux')(
  "takes no other connection's bytes for those of a printer, whatever ports that has",
  async () => {
    const ends: Socket[] = [];
    const open = async (address: string, port: number, localPort: number): Promise<Socket> => {
      // Nobody reads at the paused end, so what the buffers there can't hold stays in the sender's
      // queue.
      const server = createServer({ pauseOnConnect: true }, (end) => void ends.push(end)).listen(port, address);
      onTestFinished(() => void server.close());
      await once(server, 'listening');
      const socket = connect({
        host: address,
        port: (server.address() as AddressInfo).port,
        localAddress: address,
        localPort,
      });
      ends.push(socket);
      await once(socket, 'connect');
      return socket;
    };
    onTestFinished(() => ends.forEach((end) => end.destroy()));
    const printer = await open('127.0.0.1', 0, 0);
    const { localPort = 0, remotePort = 0 } = printer;
    const many = Buffer.alloc(20_000_000);
    for (let last = 2; last < 12; last++) {
      // It has the same two ports as the printer's connection and differs only in the address. A
      // search by ports alone could stop at one of these ten lines and report its bytes as the
      // printer's.
      const stranger = await open(`127.0.0.${last}`, remotePort, localPort);
      stranger.write(many);
      await vi.waitUntil(() => unconfirmedBytes(stranger));
    }
    expect(await unconfirmedBytes(printer)).toBe(0);
  },
);
