import type { BridgeServer, Caller } from '#bridge/server';
import type { Pages } from '#platform/pages';
import { listSystemPrinters } from '#platform/printers';
import type { AppWindow } from '#platform/windows';
import type { RegistryPrinter } from '#shared/printing/printers';
import type { HostSettings } from '#shared/settings/settings';
import { defaultPaper } from './defaultPaper';
import { openDocumentPrinting } from './documents';
import { openMissingReceipts, type MissingReceipts } from './missingReceipts';
import { openPrinterRegistry, printReceipt, testConnection } from './printerRegistry';
import { printRawBytesToOsPrinter } from './rawJobs';
import { TEST_PAGE_HTML } from './printerTestPage';

interface Options {
  dataFolder: string;
  pages: Pages;
  windowOf(caller: Caller): AppWindow | undefined;
  getSettings(): HostSettings;
}

export function registerPrintingIpc(
  bridge: BridgeServer,
  { dataFolder, pages, windowOf, getSettings }: Options,
): MissingReceipts {
  const registry = openPrinterRegistry(dataFolder);
  const documents = openDocumentPrinting({ pages, windowOf });
  const missing = openMissingReceipts({ dataFolder, bridge });

  bridge.register('printing', {
    listPrinters: () => registry.listPrinters(),
    addPrinter: (_caller, input) => registry.addPrinter(input),
    removePrinter: (_caller, id) => registry.removePrinter(id),
    sendReceiptsTo: (_caller, id) => registry.sendReceiptsTo(id),
    getDefaultPrinter: () => registry.getDefaultPrinter(),
    testConnection: async (_caller, printer) => {
      const status = await testConnection(printer);
      await registry.updatePrinterStatus(printer.id, status);
      return status;
    },
    printReceipt: (_caller, { id }, bytes, label) => {
      // Prints to the registered address, not to the one that the page names. Otherwise a page could send bytes to any
      // machine and port.
      const printing = registry
        .listPrinters()
        .then((printers) => printOn(printers.find((registered) => registered.id === id) ?? null, bytes));
      return label === undefined ? printing : missing.watch(label, printing);
    },
    printRawToOsPrinter: (_caller, deviceName, bytes) => printRawBytesToOsPrinter(deviceName, bytes),
    listSystemPrinters,
    printDocument: (caller, options) => documents.printDocument(caller, options),
    printToPdfBuffer: (caller, options) => documents.printToPdfBuffer(caller, options),
    printReportHtml: (caller, html, options = {}, label) => {
      const printing = documents.printReportHtml(caller, html, options);
      return label === undefined ? printing : missing.watch(label, printing);
    },
    noteDue: missing.noteDue,
    giveUp: missing.giveUp,
    listMissing: missing.list,
    takeMissing: missing.take,
    forgetMissing: (_caller, labels) => missing.forget(labels),
    printTestPage: async (caller, deviceName) => {
      const name = getSettings().vals.companyName || 'My Business';
      const [monogram = 'T'] = name.trim().toUpperCase();
      const pageSize = deviceName ? await defaultPaper(deviceName) : undefined;
      return documents.printReportHtml(caller, TEST_PAGE_HTML(deviceName ?? '', name, monogram), {
        deviceName,
        pageSize,
      });
    },
  });
  return missing;
}

async function printOn(printer: RegistryPrinter | null, bytes: Uint8Array): Promise<{ printed: true }> {
  if (!printer) throw new Error("That printer isn't registered any more. Choose another one, or add it again.");
  return printReceipt(printer, bytes);
}
