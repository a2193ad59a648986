/*
 * Tells by the form of an address whether a USB printer is a serial port or a queue of the system,
 * and checks it or prints on it in the way that fits.
 */
import { listUsbPrinters } from '#platform/printers';
import type { PluggedInPrinter, RegistryPrinter } from '#shared/printing/printers';
import { printInTurn } from './printerQueue';
import { printRawBytesToOsPrinter } from './rawJobs';
import { hasSerialPort, listUsbPorts, printViaSerialPort } from './serial';

/** The printers that are plugged in by USB: some are serial ports to the system, others printers of its own. */
export async function listPluggedIn(): Promise<PluggedInPrinter[]> {
  // If the ports can't be listed, the queues still are.
  const [ports, printers] = await Promise.all([listUsbPorts().catch(() => []), listUsbPrinters()]);
  return [...printers.map((name) => ({ address: name, name })), ...ports];
}

/**
 * `/dev/ttyUSB7` and `com3` are ports; `POS-80` is a queue.
 */
const isPort = (address: string): boolean => /^(\/|COM\d+$)/i.test(address);

export const isPluggedIn = async (address: string): Promise<boolean> =>
  isPort(address) ? hasSerialPort(address) : (await listUsbPrinters()).includes(address);

export const printViaUsb = (printer: RegistryPrinter, bytes: Uint8Array): Promise<void> =>
  isPort(printer.address)
    ? printViaSerialPort(printer, bytes)
    : printInTurn(printer.address, () => printRawBytesToOsPrinter(printer.address, bytes));
