import { inLatinDigits } from '#basics/inLatinDigits';

export const CONNECTION_TYPES = ['usb', 'network', 'serial', 'bluetooth'] as const;
export type ConnectionType = (typeof CONNECTION_TYPES)[number];

/** A receipt printer that the shop registered; bytes go to it directly, past the system's print queue. */
export interface RegistryPrinter {
  id: string;
  name: string;
  connectionType: ConnectionType;
  /** "host:port" for a network printer, else the name of its serial port, or on USB of the system's printer. */
  address: string;
  isDefault: boolean;
  status: 'unknown' | 'online' | 'offline';
  createdAt: string;
  lastCheckedAt?: string;
  serviceUuid?: string;
  characteristicUuid?: string;
}

/** Fails when the printer isn't registered any more. */
export function registeredAs(id: string, printers: readonly RegistryPrinter[]): RegistryPrinter {
  const found = printers.find((printer) => printer.id === id);
  if (!found) throw new Error("That printer isn't registered any more. Choose another one, or add it again.");
  return found;
}

/** Fails in the same way, so that no shop is left without a printer for its receipts. */
export function usedForReceipts(printers: readonly RegistryPrinter[], id: string): RegistryPrinter[] {
  const chosen = registeredAs(id, printers);
  return printers.map((printer) => ({ ...printer, isDefault: printer === chosen }));
}

/** If the removed printer got the receipts, the next one in the list takes over. */
export function withoutPrinter(printers: readonly RegistryPrinter[], id: string): RegistryPrinter[] {
  const place = printers.findIndex((printer) => printer.id === id);
  const kept = printers.filter((printer) => printer.id !== id);
  const next = printers[place]?.isDefault ? (kept[place] ?? kept[0]) : undefined;
  return next ? usedForReceipts(kept, next.id) : kept;
}

export type PrinterInput = Pick<RegistryPrinter, 'name' | 'connectionType' | 'address'> & { isDefault?: boolean };

/** Where network printers take receipts, unless somebody has changed it. */
const USUAL_PORT = 9100;

/** The address of a printer as somebody typed it. Its own test page names no port. */
export function typedAddress({ connectionType, address }: PrinterInput): string {
  if (connectionType !== 'network') return address.trim();
  const typed = inLatinDigits(address).trim();
  return /^[^\s:]+$/.test(typed) ? `${typed}:${USUAL_PORT}` : typed;
}

/** What is wrong with the address of a printer. */
export const addressProblem = ({ connectionType, address }: PrinterInput): string | undefined =>
  connectionType === 'network' && !/^[^\s:,\\/]+:\d{1,5}$/.test(address)
    ? `Network printer address must be "host:port", got "${address}"`
    : undefined;

/** A receipt printer that could be registered, with the address that it would get. */
export type PluggedInPrinter = Pick<RegistryPrinter, 'name' | 'address'>;

/** A printer of the operating system. */
export interface SystemPrinter {
  name: string;
  displayName: string;
  isDefault: boolean;
  /** 0 means ready. */
  status: number;
}

export interface PageOptions {
  pageSize?: string | { width: number; height: number };
  landscape?: boolean;
  deviceName?: string;
  /** Instead of printing, one of the program's own windows saves a PDF, and offers it this name. */
  saveAs?: string;
}

export interface Printed {
  printed: true;
  /** Where it was saved instead; null if somebody changed their mind. */
  savedAs?: string | null;
}
