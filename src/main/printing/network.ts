import { connect, type Socket } from 'node:net';
import type { RegistryPrinter } from '#shared/printing/printers';

const TEST_TIMEOUT_MS = 3000;
const NETWORK_TIMEOUT_MS = 5000;

/** "host:port"; a registered address always has both. */
function splitHostPort(address: string): { host: string; port: number } {
  const colon = address.indexOf(':');
  return { host: address.slice(0, colon), port: Number(address.slice(colon + 1)) };
}

/** Whether a printer accepts a connection at this address. Nothing is sent. */
export function answersAt(address: string): Promise<boolean> {
  return new Promise<boolean>((done, fail) => {
    const socket: Socket = connect(splitHostPort(address));
    const end = (answers: boolean): void => {
      socket.destroy();
      done(answers);
    };
    socket.setTimeout(TEST_TIMEOUT_MS, () => end(false));
    socket.once('connect', () => end(true));
    socket.once('error', fail);
  }).catch(() => false);
}

/** Resolves when the printer has taken every byte and closed the connection. */
export async function printViaNetwork({ name, address }: RegistryPrinter, bytes: Uint8Array): Promise<void> {
  try {
    await deliver(address, bytes);
  } catch (error) {
    if (error === SILENT) throw new Error(`Printer "${name}" is not reachable`);
    throw new Error(
      `The printer "${name}" doesn't take the receipt at ${address}. Check that it is on, that its cable or Wi-Fi is connected, and that this is its address.`,
      { cause: error },
    );
  }
}

const SILENT = new Error('No answer in time');

function deliver(address: string, bytes: Uint8Array): Promise<void> {
  return new Promise((done, fail) => {
    const socket = connect(splitHostPort(address));
    let isSent = false;
    socket.setTimeout(NETWORK_TIMEOUT_MS, () => socket.destroy(SILENT));
    // Printers may report their state at any time. Unread, that would keep the connection open.
    socket.resume();
    socket.once('connect', () =>
      socket.write(bytes, (error) => {
        isSent = !error;
        socket.end();
      }),
    );
    socket.once('error', fail);
    socket.once('close', () => (isSent ? done() : fail(new Error('The connection closed too early'))));
  });
}
