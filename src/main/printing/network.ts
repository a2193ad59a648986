import { connect, type Socket } from 'node:net';
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises';
import { answersAt, isOwn, unconfirmedBytes, unforeseen } from '#platform/connectionTable';
import type { RegistryPrinter } from '#shared/printing/printers';
import { UnclearPrint } from './missingReceipts';
import { failWaiting, printInTurn } from './printerQueue';

const LAST_PORT = 65_535;
const TEST_TIMEOUT_MS = 3000;
/** How long a printer may not answer at all. */
const NETWORK_TIMEOUT_MS = 5000;
/** How long a printer may take no bytes. It may be printing another till's receipt, with pictures in it. */
const STUCK_MS = 20_000;
/** How long a receipt is offered again to a printer that is busy or off. */
const BUSY_MS = 8000;
const FIRST_PAUSE_MS = 250;
/** A printer that breaks off so often in the middle would only go on to waste paper. */
const MOST_TORN = 3;

interface Place {
  host: string;
  port: number;
}

type Addressed = Pick<RegistryPrinter, 'name' | 'address'>;

/** "host:port"; a registered address always has both. */
function splitHostPort(address: string): Place {
  const colon = address.indexOf(':');
  return { host: address.slice(0, colon), port: Number(address.slice(colon + 1)) };
}

/** Whether a printer accepts a connection at this address. */
export async function isOnline(address: string): Promise<boolean> {
  const place = splitHostPort(address);
  return answersAt({ ...place, ...(await unforeseen(place.host)) }, TEST_TIMEOUT_MS);
}

/** Resolves when the printer has taken every byte. */
export function printViaNetwork(printer: Addressed, bytes: Uint8Array): Promise<void> {
  const { address } = printer;
  const askedAt = performance.now();
  const print = async (): Promise<void> => {
    // Behind a receipt that failed, the time in the queue counts. Else a dead printer's queue would grow with each sale.
    const since = failing.has(address) ? askedAt : performance.now();
    failing.add(address);
    await deliver(printer, bytes, since + BUSY_MS);
    failing.delete(address);
  };
  return printInTurn(address, print);
}

/** The addresses at which the last receipt failed. */
const failing = new Set<string>();

async function deliver({ name, address }: Addressed, bytes: Uint8Array, giveUpAt: number): Promise<void> {
  const place = splitHostPort(address);
  const isPossible = place.port <= LAST_PORT;
  let torn = 0;
  /** Those that wait would meet the same. */
  const failAll = (sentence: string): Error => {
    const why = new Error(sentence);
    failWaiting(address, why);
    return why;
  };
  for (let pause = FIRST_PAUSE_MS; ; pause *= 2) {
    const result = isPossible ? await send(place, bytes) : 'refused';
    if (result === 'taken') return;
    if (result === 'silent') throw failAll(`Printer "${name}" is not reachable`);
    if (result === 'strange')
      throw failAll(
        `Another user's program answers at ${address} in place of the printer "${name}". Start the printer's program from your own user account, then print the receipt again.`,
      );
    if (result === 'stuck')
      throw failAll(
        `The printer "${name}" takes no more of the receipt, and may have printed a part of it. Another till may keep it busy; if not, check its paper and its cable. Then print the receipt again.`,
      );
    if (result === 'torn') torn++;
    if (result === 'unclear')
      throw new UnclearPrint(
        `The printer "${name}" broke off before it was done. Look at the paper: if the receipt isn't whole, print it again.`,
      );
    if (isPossible && torn < MOST_TORN && performance.now() + pause <= giveUpAt) {
      await sleep(pause);
      continue;
    }
    if (torn > 0)
      throw failAll(
        `The printer "${name}" broke off each time before it had the whole receipt, and may have printed torn ones. Check its paper and its power, then print the receipt again.`,
      );
    // Another till may keep it busy, so each receipt has its own time to get through.
    throw new Error(
      `The printer "${name}" doesn't take the receipt at ${address}. Check that it is on and connected, that no other till keeps it busy, and that this is its address.`,
    );
  }
}

/**
 * After "refused" or "strange" the printer has none of the bytes, and after "torn" it lacks some, so the receipt can be sent again.
 * "stuck" means that it takes no more of them. After "unclear" it may have printed, and only a look at the paper tells.
 */
type Result = 'taken' | 'refused' | 'strange' | 'torn' | 'silent' | 'stuck' | 'unclear';

/** A busy printer accepts a connection and hangs up. It gets this much time for it before anything is sent. */
const HANG_UP_MS = 150;
/** Many printers leave the connection open. One that has all bytes and stays quiet for so long has printed them. */
const QUIET_MS = 2000;
/** The pace of a slow printer, for systems that don't tell when bytes have arrived. */
const BYTES_PER_MS = 20;
/** A busy printer may also take a while to hang up, and then leaves unread what the system has taken for it. */
const LATE_HANG_UP_MS = 500;
/** Some printers answer the end of a job by breaking the connection off instead of closing it. */
const ANSWER_MS = 100;
/** Small chunks show that a slow printer still takes bytes. */
const CHUNK_BYTES = 4096;

async function send(place: Place, bytes: Uint8Array): Promise<Result> {
  // Half open, because a printer that hangs up first would otherwise look like one that closes at the end.
  const socket = connect({ ...place, ...(await unforeseen(place.host)), allowHalfOpen: true });
  let hasHungUp = false;
  socket.on('end', () => (hasHungUp = true));
  socket.on('error', () => undefined);
  // Printers may report their state at any time. Unread, that would keep the connection open.
  socket.resume();
  const isOver = (): boolean => hasHungUp || socket.destroyed;
  try {
    if (!(await until(() => !socket.connecting, NETWORK_TIMEOUT_MS))) return 'silent';
    let whose: 'own' | 'strange' | undefined;
    void isOwn(socket).then((isSo) => (whose = isSo ? 'own' : 'strange'));
    if (!(await until(() => whose !== undefined, NETWORK_TIMEOUT_MS))) return 'silent';
    // One that has hung up is nobody's any more.
    if (await until(isOver, HANG_UP_MS)) return 'refused';
    if (whose === 'strange') return whose;
    const result = await sendAll(socket, bytes, isOver);
    if (result !== 'taken') return result;

    await until(isOver, LATE_HANG_UP_MS);
    if (socket.errored) return 'unclear';
    socket.end();
    const endedAt = performance.now();
    await until(isOver, QUIET_MS + bytes.length / BYTES_PER_MS);
    const isBroken = socket.errored !== null && performance.now() - endedAt > ANSWER_MS;
    return isBroken ? 'unclear' : 'taken';
  } finally {
    // Closing alone would leave what isn't sent yet to the system, which goes on sending it.
    if (!hasHungUp && (await unconfirmedBytes(socket)) > 0) socket.resetAndDestroy();
    socket.destroy();
  }
}

async function sendAll(socket: Socket, bytes: Uint8Array, isOver: () => boolean): Promise<Result> {
  let sent = 0;
  const sendNext = (error?: Error | null): void => {
    const chunk = bytes.subarray(sent, sent + CHUNK_BYTES);
    if (error || chunk.length === 0) return;
    socket.write(chunk, (failure) => {
      if (!failure) sent += chunk.length;
      sendNext(failure);
    });
  };
  sendNext();
  for (let [left, movedAt] = [bytes.length, performance.now()]; ;) {
    await until(() => socket.destroyed, ANSWER_MS);
    // An empty write fails if the printer has hung up and refused bytes since. Nothing else would tell.
    if (isOver()) await new Promise((done) => socket.write('', done));
    if (socket.destroyed) return sent > 0 ? 'torn' : 'refused';
    const now = bytes.length - sent + (await unconfirmedBytes(socket));
    if (now === 0) return 'taken';
    if (now < left) [left, movedAt] = [now, performance.now()];
    else if (performance.now() - movedAt > STUCK_MS) return 'stuck';
  }
}

/** Looks again and again whether it is so, for as long as that. */
async function until(isSo: () => boolean, ms: number): Promise<boolean> {
  const end = performance.now() + ms;
  while (!isSo()) {
    if (performance.now() > end) return false;
    await sleep(STEP_MS);
    // Timers run before the events of the network, which may have waited while the host was busy.
    await nextTurn();
  }
  return true;
}

const STEP_MS = 20;
