import { listUsbPrinters } from '#platform/printers';
import type { PluggedInPrinter, RegistryPrinter } from '#shared/printing/printers';
import { printInTurn } from './printerQueue';
import { printRawBytesToOsPrinter } from './rawJobs';
import { hasSerialPort, listUsbPorts, printViaSerialPort } from './serial';

/**
 * The printers that are plugged in by USB. The system shows some of them as a serial port, and the others as one of its
 * own printers, which passes a receipt on as it is.
 */
export async function listPluggedIn(): Promise<PluggedInPrinter[]> {
  const [ports, printers] = await Promise.all([listUsbPorts().catch(() => []), listUsbPrinters()]);
  return [...printers.map((name) => ({ address: name, name })), ...ports];
}

const isPort = (address: string): boolean => /^(\/|COM\d+$)/i.test(address);

export const isPluggedIn = async (address: string): Promise<boolean> =>
  isPort(address) ? hasSerialPort(address) : (await listUsbPrinters()).includes(address);

export const printViaUsb = (printer: RegistryPrinter, bytes: Uint8Array): Promise<void> =>
  isPort(printer.address)
    ? printViaSerialPort(printer, bytes)
    : printInTurn(printer.address, () => printRawBytesToOsPrinter(printer.address, bytes));
