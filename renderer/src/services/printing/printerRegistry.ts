import type { PrinterInput, RegistryPrinter } from '#shared/printing/printers';

/** The receipt printers that the shop registered. */
export interface PrinterRegistry {
  listPrinters(): Promise<RegistryPrinter[]>;
  addPrinter(printer: PrinterInput & Partial<RegistryPrinter>): Promise<RegistryPrinter>;
  removePrinter(id: string): Promise<{ removed: boolean }>;
  testConnection(printer: RegistryPrinter): Promise<RegistryPrinter['status']>;
}

const KEY = 'printers';

/** The registry of a page without a host, kept with the page. */
export const pageRegistry: PrinterRegistry = {
  listPrinters: async () => {
    const stored = localStorage.getItem(KEY);
    return stored ? (JSON.parse(stored) as RegistryPrinter[]) : [];
  },
  async addPrinter(input) {
    const printers = await pageRegistry.listPrinters();
    const printer = { id: crypto.randomUUID(), status: 'unknown', ...input } as RegistryPrinter;
    store([...printers, printer]);
    return printer;
  },
  async removePrinter(id) {
    store((await pageRegistry.listPrinters()).filter((printer) => printer.id !== id));
    return { removed: true };
  },
  testConnection: async () => 'unknown',
};

const store = (printers: readonly RegistryPrinter[]): void => localStorage.setItem(KEY, JSON.stringify(printers));
