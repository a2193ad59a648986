import type { SerialPort } from 'serialport';
import type { RegistryPrinter } from '../../shared/printing/printers';

const BAUD_RATE = 9600;

/** Whether the system lists a port of exactly this name. It isn't opened. */
export async function hasSerialPort(address: string): Promise<boolean> {
  const { SerialPort } = await loadSerialPort();
  return (await SerialPort.list()).some(({ path }) => path === address);
}

/** Also reaches USB and paired Bluetooth printers, which the system shows as serial ports. */
export async function printViaSerialPort({ name, address }: RegistryPrinter, bytes: Uint8Array): Promise<void> {
  const { SerialPort } = await loadSerialPort();
  const port = new SerialPort({ path: address, baudRate: BAUD_RATE, autoOpen: false });
  // A cable that is pulled out shows in the step that waits for it.
  port.on('error', () => undefined);
  try {
    await step((done) => port.open(done));
    await step((done) => port.write(Buffer.from(bytes), undefined, done));
    await step((done) => port.drain(done));
  } catch (error) {
    throw new Error(`The printer "${name}" doesn't take the receipt at ${address}. Check that it is on and connected, that no other program is using it, and that this is its port.`, { cause: error });
  } finally {
    await close(port);
  }
}

const step = (start: (done: (error?: Error | null) => void) => void): Promise<void> =>
  new Promise((done, fail) => start((error) => (error ? fail(error) : done())));

const close = (port: SerialPort): Promise<void> => new Promise((done) => port.close(() => done()));

const loadSerialPort = (): Promise<typeof import('serialport')> =>
  import('serialport').catch((cause: unknown) => {
    throw new Error("This computer's serial ports can't be used. Reinstall the program, or connect the printer by network.", { cause });
  });
