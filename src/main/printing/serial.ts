import type { SerialPort } from 'serialport';
import type { PluggedInPrinter, RegistryPrinter } from '#shared/printing/printers';
import { failWaiting, printInTurn } from './printerQueue';

const BAUD_RATE = 9600;
/** Each byte is sent with a start bit and a stop bit. */
const BITS_PER_BYTE = 10;
/** How much longer than its cable needs a printer may take. */
const TIMEOUT_MS = 30_000;

/** Whether the system lists a port of exactly this name. It isn't opened. */
export async function hasSerialPort(address: string): Promise<boolean> {
  const { SerialPort } = await loadSerialPort();
  return (await SerialPort.list()).some(({ path }) => path === address);
}

/** The ports of devices that are plugged in by USB. */
export async function listUsbPorts(): Promise<PluggedInPrinter[]> {
  const { SerialPort } = await loadSerialPort();
  return (await SerialPort.list())
    .filter(({ vendorId }) => vendorId)
    .map(({ path, manufacturer }) => ({ address: path, name: manufacturer ? `${manufacturer} (${path})` : path }));
}

/** Reaches USB and paired Bluetooth printers, too. Only one job at a time can open a port, so each waits. */
export function printViaSerialPort(printer: RegistryPrinter, bytes: Uint8Array): Promise<void> {
  return printInTurn(printer.address, () => deliver(printer, bytes));
}

async function deliver({ name, address }: RegistryPrinter, bytes: Uint8Array): Promise<void> {
  const { SerialPort } = await loadSerialPort();
  const port = new SerialPort({ path: address, baudRate: BAUD_RATE, autoOpen: false });
  // When a cable is pulled out, the step that waits for the port fails, so this event needs no answer of its own.
  port.on('error', () => undefined);
  try {
    // Any other path may be a terminal, where the receipt would be read as a message of the program.
    if (!(await hasSerialPort(address))) throw new Error('The system lists no such port');
    await step((done) => port.open(done));
    await send(port, bytes);
  } catch (cause) {
    const why = new Error(
      `The printer "${name}" doesn't take the receipt at ${address}. Check that it is on and connected, that it has paper, that no other program is using it, and that this is its port.`,
      { cause },
    );
    if (port.isOpen) {
      failWaiting(address, why);
      // A port that still holds unsent bytes doesn't close.
      await step((done) => port.flush(done)).catch(() => undefined);
    }
    throw why;
  } finally {
    await close(port);
  }
}

/** A printer without paper takes no more bytes, which is the only sign of it. */
function send(port: SerialPort, bytes: Uint8Array): Promise<void> {
  return new Promise((done, fail) => {
    const limit = setTimeout(
      () => fail(new Error('Not taken in time')),
      TIMEOUT_MS + (bytes.length * BITS_PER_BYTE * 1000) / BAUD_RATE,
    );
    step((written) => port.write(Buffer.from(bytes), undefined, written))
      .then(() => step((drained) => port.drain(drained)))
      .then(done, fail)
      .finally(() => clearTimeout(limit));
  });
}

const step = (start: (done: (error?: Error | null) => void) => void): Promise<void> =>
  new Promise((done, fail) => start((error) => (error ? fail(error) : done())));

const close = (port: SerialPort): Promise<void> => new Promise((done) => port.close(() => done()));

const loadSerialPort = (): Promise<typeof import('serialport')> =>
  import('serialport').catch((cause: unknown) => {
    throw new Error(
      "This computer's serial ports can't be used. Reinstall the program, or connect the printer by network.",
      { cause },
    );
  });
