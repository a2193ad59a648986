/*
 * Keeps the list of receipt printers in a file and sends bytes to a printer in the way its
 * connection type asks for. Every change goes through one edit function that gets the stored list
 * and returns the new one, and damage to the file is reported in words the user can act on.
 * Testing and printing don't touch the file: they take a printer, look up its transport and pass
 * the address or the bytes on.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { lookUp } from '#basics/lookUp';
import { JsonFile } from '#platform/files';
import {
  CONNECTION_TYPES,
  type ConnectionType,
  type PrinterInput,
  type RegistryPrinter,
  addressProblem,
  usedForReceipts,
  withoutPrinter,
} from '#shared/printing/printers';
import { isPlainObject } from '#shared/settings/merge';
import { isOnline, printViaNetwork } from './network';
import { hasSerialPort, printViaSerialPort } from './serial';
import { isPluggedIn, printViaUsb } from './usb';

/** The file may come from a backup that somebody changed. */
const isPrinter = (value: unknown): value is RegistryPrinter =>
  isPlainObject(value) && ['id', 'name', 'connectionType', 'address'].every((key) => typeof value[key] === 'string');

/** The shop's receipt printers, kept in `printers.json`. */
export function openPrinterRegistry(dataFolder: string) {
  // No file yet means no printers. Entries without the four texts are dropped one by one, while
  // anything but a list counts as damage, with the error type that `explainDamage` looks for.
  const file = new JsonFile<RegistryPrinter[]>(join(dataFolder, 'printers.json'), (stored) => {
    if (stored === undefined) return [];
    if (Array.isArray(stored)) return stored.filter(isPrinter);
    throw new SyntaxError('The file holds no list.');
  });
  const read = (): Promise<RegistryPrinter[]> => file.read().catch(explainDamage);
  const change = (edit: (printers: RegistryPrinter[]) => RegistryPrinter[]): Promise<RegistryPrinter[]> =>
    file.change(edit).catch(explainDamage);

  return {
    listPrinters: read,
    async addPrinter(input: PrinterInput): Promise<RegistryPrinter> {
      assertValidPrinterInput(input);
      const { name, connectionType, address, isDefault = false } = input;
      const printer: RegistryPrinter = {
        id: randomUUID(),
        name,
        connectionType,
        address,
        isDefault,
        status: 'unknown',
        createdAt: new Date().toISOString(),
      };
      // The printer joins the list before it is made the default, because `usedForReceipts` is
      // given its id.
      await change((others) => {
        const printers = [...others, printer];
        return isDefault ? usedForReceipts(printers, printer.id) : printers;
      });
      return printer;
    },
    async removePrinter(id: string): Promise<{ removed: boolean }> {
      let removed = false;
      await change((printers) => {
        const kept = withoutPrinter(printers, id);
        // Decided inside the edit, where the current list is known. If as many are left as before,
        // the answer is false.
        removed = kept.length < printers.length;
        return kept;
      });
      return { removed };
    },
    /** Makes this printer the default. */
    async sendReceiptsTo(id: string): Promise<void> {
      await change((printers) => usedForReceipts(printers, id));
    },
    /** Null when the printer isn't registered any more. */
    async updatePrinterStatus(id: string, status: 'online' | 'offline'): Promise<RegistryPrinter | null> {
      // Spares a change of the file for an unknown id.
      if (!(await read()).some((printer) => printer.id === id)) return null;
      const tested = (printer: RegistryPrinter): RegistryPrinter => ({
        ...printer,
        status,
        lastCheckedAt: new Date().toISOString(),
      });
      // Edits the list as it is now, not the one read above, which may be out of date.
      const printers = await change((all) => all.map((printer) => (printer.id === id ? tested(printer) : printer)));
      // The printer may have been removed since the check, and then this gives null too.
      return printers.find((printer) => printer.id === id) ?? null;
    },
    /** The first printer if none is marked as the default. */
    async getDefaultPrinter(): Promise<RegistryPrinter | null> {
      const printers = await read();
      // Null means that the list is empty.
      return printers.find(({ isDefault }) => isDefault) ?? printers[0] ?? null;
    },
  };
}

/**
 * Other errors, such as a file that can't be opened, pass through unchanged, as removing the file
 * would be the wrong advice for them.
 */
function explainDamage(error: unknown): never {
  if (!(error instanceof SyntaxError)) throw error;
  throw new Error(
    'The list of printers is damaged. Remove printers.json from the data folder, then add the printers again.',
    { cause: error },
  );
}

interface Transport {
  isOnline(address: string): Promise<boolean>;
  print(printer: RegistryPrinter, bytes: Uint8Array): Promise<void>;
}

const SERIAL: Transport = { isOnline: hasSerialPort, print: printViaSerialPort };
/**
 * The type demands an entry for each connection type, so a new one can't be forgotten here.
 */
const TRANSPORTS: Record<ConnectionType, Transport> = {
  usb: { isOnline: isPluggedIn, print: printViaUsb },
  network: { isOnline, print: printViaNetwork },
  serial: SERIAL,
  bluetooth: SERIAL,
};

/**
 * Stores nothing; `updatePrinterStatus` does that. An unsupported connection type rejects instead
 * of counting as offline.
 */
export const testConnection = async (
  printer: Pick<RegistryPrinter, 'connectionType' | 'address'>,
): Promise<'online' | 'offline'> => ((await transportOf(printer).isOnline(printer.address)) ? 'online' : 'offline');

/** Sends the bytes to the printer itself, past the system's print queue. */
export async function printReceipt(printer: RegistryPrinter, bytes: Uint8Array): Promise<{ printed: true }> {
  // A failed print rejects, so there is no answer that says false.
  await transportOf(printer).print(printer, bytes);
  return { printed: true };
}

/** The stored file may hold any text as a connection type. */
function transportOf({ connectionType }: Pick<RegistryPrinter, 'connectionType'>): Transport {
  const transport = lookUp(TRANSPORTS, connectionType);
  if (!transport) throw new Error(`Unsupported printer connectionType "${connectionType}"`);
  return transport;
}

/**
 * Runs before anything is written. The address is looked at last, when the connection type is
 * known to be valid. Trimming serves the check alone: name and address are stored as they were
 * given.
 */
function assertValidPrinterInput(printer: PrinterInput): void {
  const { name, connectionType, address } = printer;
  if (!name.trim()) throw new Error('Printer name is required');
  if (!CONNECTION_TYPES.includes(connectionType))
    throw new Error(
      `Invalid connectionType "${String(connectionType)}" — expected one of: ${CONNECTION_TYPES.join(', ')}`,
    );
  if (!address.trim()) throw new Error('Printer address is required');
  const problem = addressProblem(printer);
  if (problem) throw new Error(problem);
}
