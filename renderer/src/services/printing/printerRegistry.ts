import { getPhonePlugins, type PhoneBluetooth } from '#device/phonePlugins';
import {
  usedForReceipts,
  withoutPrinter,
  type ConnectionType,
  type PrinterInput,
  type RegistryPrinter,
} from '#shared/printing/printers';

/** The receipt printers that the shop registered. */
export interface PrinterRegistry {
  listPrinters(): Promise<RegistryPrinter[]>;
  addPrinter(printer: PrinterInput & Partial<RegistryPrinter>): Promise<RegistryPrinter>;
  /** If it got the receipts, the next printer takes over. */
  removePrinter(id: string): Promise<{ removed: boolean }>;
  sendReceiptsTo(id: string): Promise<void>;
  testConnection(printer: RegistryPrinter): Promise<RegistryPrinter['status']>;
}

const KEY = 'printers';

/** The registry of builds without a host, in the browser's local storage. */
export const pageRegistry: PrinterRegistry = {
  listPrinters: async () => {
    const stored = localStorage.getItem(KEY);
    return stored ? (JSON.parse(stored) as RegistryPrinter[]) : [];
  },
  async addPrinter(input) {
    bluetoothFor(input.connectionType);
    const printers = await pageRegistry.listPrinters();
    const printer = { id: crypto.randomUUID(), status: 'unknown', ...input } as RegistryPrinter;
    store([...printers, printer]);
    return printer;
  },
  async removePrinter(id) {
    store(withoutPrinter(await pageRegistry.listPrinters(), id));
    return { removed: true };
  },
  sendReceiptsTo: async (id) => store(usedForReceipts(await pageRegistry.listPrinters(), id)),
  testConnection: async () => 'unknown',
};

/** The phone's Bluetooth, by which builds without a host print receipts. Throws where it can't reach the printer. */
export function bluetoothFor(connection: ConnectionType): PhoneBluetooth {
  const { BluetoothLe } = getPhonePlugins();
  if (!BluetoothLe)
    throw new Error(
      "Receipt printers need the desktop app. In a browser, print with “Save as PDF”: it opens the browser's own print dialog.",
    );
  if (connection !== 'bluetooth')
    throw new Error('A phone prints receipts only on Bluetooth printers. Use the desktop app for any other.');
  return BluetoothLe;
}

const store = (printers: readonly RegistryPrinter[]): void => localStorage.setItem(KEY, JSON.stringify(printers));
