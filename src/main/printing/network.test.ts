/*
 * Runs the network printing against small TCP servers that act like good, slow, busy, dying or
 * dead printers. Each test starts its own server, mostly on a free port, and sends receipts at
 * once through `printViaNetwork`, which queues them by address. The server keeps one paper for
 * each connection, so a test can compare what arrived with what the sender reported. As each
 * printer has its own address, the concurrent tests don't wait in one another's queues.
 */
import { once } from 'node:events';
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { networkInterfaces } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { canStartStranger, startStranger } from '#platform/testStranger';
import type { RegistryPrinter } from '#shared/printing/printers';
import { isOnline, printViaNetwork } from './network';

/** What a printer does with its connections; `take` puts bytes on its paper. */
type Serve = (socket: Socket, take: (bytes: Buffer) => void, connection: number) => unknown;

/** Three receipts that are sent at once. The second one is full of pictures. */
const RECEIPTS = [2000, 200_000, 3000].map((length, number) => Buffer.alloc(length, `receipt ${number + 1}, `));

/**
 * The server's sockets are half open, so the printer has to close its own side once the sender has
 * closed.
 */
const well: Serve = (socket, take) => read(socket, take).on('end', () => socket.end());
/**
 * Listening for data doesn't wake a socket that was paused on connecting, so `resume` is needed.
 */
const read = (socket: Socket, take: (bytes: Buffer) => void): Socket => socket.on('data', take).resume();
/** Behaves like that on the first connections, and well from then on. */
const atFirst =
  (serve: Serve, connections = 2): Serve =>
  (socket, take, connection) =>
    (connection < connections ? serve : well)(socket, take, connection);

const PRINTERS: Record<string, Serve> = {
  'is quick': well,
  'is slow': async (socket, take) => {
    // The iterator must not destroy the socket, so that it can still be closed in the ordinary way
    // after the loop.
    for await (const bytes of socket.iterator({ destroyOnReturn: false })) {
      take(bytes as Buffer);
      // This makes 20 bytes a millisecond: the receipt of 200,000 bytes takes about 10 seconds.
      await sleep((bytes as Buffer).length / 20);
    }
    socket.end();
  },
  'is busy and hangs up': atFirst((socket) => socket.destroy()),
  'is busy and breaks off': atFirst((socket) => socket.resetAndDestroy()),
  'is busy and hangs up after a moment': atFirst((socket) => setTimeout(() => socket.destroy(), 200)),
  'leaves the connection open': (socket, take) => read(socket, take),
  'closes by itself when it has a whole receipt': (socket, take) => {
    // Counts anew for each connection, as every receipt comes on its own.
    let length = 0;
    read(socket, (bytes) => {
      take(bytes);
      length += bytes.length;
      if (RECEIPTS.some((receipt) => receipt.length === length)) socket.end();
    });
  },
  'breaks off instead of closing': (socket, take) => read(socket, take).on('end', () => socket.resetAndDestroy()),
  'talks back without end': (socket, take) => {
    // It never closes its side, so the talk lasts until the sender drops the connection.
    const talk = setInterval(() => socket.write('ready '), 10);
    read(socket, take).on('close', () => clearInterval(talk));
  },
  'dies in the middle and comes back': (socket, take, connection) => {
    // Connections count from 0, so this is the second one, which brings the long receipt. The torn
    // piece equals no receipt, and `whole` leaves it out.
    if (connection !== 1) well(socket, take, connection);
    else read(socket, (bytes) => (take(bytes), socket.destroy()));
  },
};

const servers: Server[] = [];
afterAll(() => servers.forEach((server) => server.close()));

/** Starts a printer. Each connection has its own piece of paper. */
async function start(serve: Serve, port = 0) {
  const papers: Buffer[][] = [];
  // Paused, a socket hands out nothing until its printer reads. That is how a printer that takes
  // no bytes is played.
  const server = createServer({ allowHalfOpen: true, pauseOnConnect: true }, (socket) => {
    // Connections are broken off on purpose, and an error without a listener would end the test
    // run.
    socket.on('error', () => undefined);
    const paper: Buffer[] = [];
    serve(socket, (bytes) => paper.push(bytes), papers.push(paper) - 1);
  }).listen(port, '127.0.0.1');
  await once(server, 'listening');
  servers.push(server);
  return {
    port: (server.address() as AddressInfo).port,
    /** The receipts that printed whole, by their number in the order of printing. */
    whole: () =>
      papers
        .map((paper) => RECEIPTS.findIndex((receipt) => receipt.equals(Buffer.concat(paper))))
        .filter((number) => number >= 0),
    // From then on the port refuses connections, like a printer that is off.
    close: () => server.close(),
  };
}

const printerAt = (port: number, host = '127.0.0.1'): RegistryPrinter => ({
  id: '1',
  name: 'Till',
  connectionType: 'network',
  address: `${host}:${port}`,
  isDefault: false,
  status: 'unknown',
  createdAt: '',
});
/** For each receipt, why it is missing; undefined when it has printed. */
const print = async (port: number, receipts = RECEIPTS) =>
  (await Promise.allSettled(receipts.map((receipt) => printViaNetwork(printerAt(port), receipt)))).map((result) =>
    result.status === 'rejected' ? String(result.reason) : undefined,
  );

test.concurrent.each(Object.entries(PRINTERS))(
  'a printer that %s gets every receipt once, in order',
  async (_kind, serve) => {
    const printer = await start(serve);
    expect(await print(printer.port)).toEqual([undefined, undefined, undefined]);
    expect(printer.whole()).toEqual([0, 1, 2]);
  },
  60_000,
);

// The pauses of 250, 500 and 1000 ms put the fourth try at about 1.75 seconds, just after the
// printer comes on and well within the 8 seconds.
test.concurrent('a printer that is switched on in time gets its receipts', async () => {
  const { port, close } = await start(well);
  close();
  const printing = print(port);
  await sleep(1500);
  const printer = await start(well, port);
  expect(await printing).toEqual([undefined, undefined, undefined]);
  expect(printer.whole()).toEqual([0, 1, 2]);
});

// The 2,000,000 bytes are more than the connection's buffers are expected to hold, so a part stays
// with the sender. The 2000 bytes are gone at once, and then the moment of the break counts: 400
// ms falls into the wait for a late hang-up, 1000 ms comes after the sender has closed its side.
test.concurrent.each<[string, number, Serve, RegExp]>([
  ['is always busy', 2000, (socket) => socket.destroy(), /"Till" doesn't take .* no other till keeps it busy/],
  ['takes no more bytes', 2_000_000, () => undefined, /"Till" takes no more .* Another till may keep it busy/],
  [
    'dies each time in the middle',
    2_000_000,
    (socket, take) => read(socket, (bytes) => (take(bytes), socket.destroy())),
    /"Till" broke off each time .* torn ones/,
  ],
  ['is busy and hangs up late', 2000, (socket) => setTimeout(() => socket.destroy(), 400), /Look at the paper/],
  [
    'breaks off while it prints',
    2000,
    (socket) => setTimeout(() => socket.resetAndDestroy(), 1000),
    /"Till" broke off .* Look at the paper/,
  ],
])(
  'a receipt for a printer that %s is said to be missing',
  async (_kind, length, serve, reason) => {
    const { port } = await start(serve);
    expect(await print(port, [Buffer.alloc(length)])).toEqual([expect.stringMatching(reason)]);
  },
  60_000,
);

test.concurrent('a dead printer holds up no other', async () => {
  const [dead, healthy] = [await start(well), await start(well)];
  dead.close();
  const waiting = print(dead.port, RECEIPTS.slice(0, 1));
  await print(healthy.port);
  // The plain string wins the race only if `waiting` hasn't settled yet.
  expect(await Promise.race([waiting, 'still waiting'])).toBe('still waiting');
  await waiting;
});

test.concurrent(
  'behind a stuck printer no receipt waits for itself, and none begins to print',
  async () => {
    let connections = 0;
    const { port } = await start(() => connections++);
    const begin = performance.now();
    const reasons = await print(
      port,
      RECEIPTS.map(() => Buffer.alloc(2_000_000)),
    );
    expect(reasons).toEqual(RECEIPTS.map(() => expect.stringContaining('takes no more')));
    // One stuck receipt takes a little over 20 seconds. Three in a row would take more than 60.
    expect(performance.now() - begin).toBeLessThan(25_000);
    // The other two fail while they wait in the queue, without ever connecting.
    expect(connections).toBe(1);
  },
  60_000,
);

test.concurrent("a dead printer's receipts don't add up their waiting times", async () => {
  const { port, close } = await start(well);
  close();
  const begin = performance.now();
  expect(await print(port)).toEqual(RECEIPTS.map(() => expect.stringContaining("doesn't take the receipt")));
  // Only the first receipt gets the full 8 seconds. For the others the time in the queue counts,
  // so they fail after a single try; otherwise it would be about 24.
  expect(performance.now() - begin).toBeLessThan(12_000);
});

const ipv4 = Object.values(networkInterfaces()).flatMap((ones = []) => ones.filter(({ family }) => family === 'IPv4'));

test.skipIf(!canStartStranger)("another user's program at a printer's port on this computer gets nothing", async () => {
  const stranger = await startStranger();
  // These are several ways to reach the same computer: by name, by a second loopback address and
  // by each IPv4 address of its own.
  for (const host of ['localhost', '127.0.0.2', ...ipv4.map(({ address }) => address)]) {
    await expect(printViaNetwork(printerAt(stranger.port, host), Buffer.from('receipt'))).rejects.toThrow(
      `Another user's program answers at ${host}:${stranger.port}`,
    );
    expect(await isOnline(`${host}:${stranger.port}`)).toBe(false);
  }
  // An error alone wouldn't prove that the receipt was held back.
  expect(stranger.hasGotAny()).toBe(false);
});
