/*
 * Connects the pages' printing calls to the register of printers, the printing of documents and
 * the list of missing receipts. Changes of the register and the lookups for receipts share one
 * queue, so a receipt sees the changes asked for before it. Printing itself runs outside that
 * queue, so a slow printer doesn't hold up later changes. Jobs that come with a label are also
 * watched by the list of missing receipts, which is returned to the caller.
 */
import { SerialQueue } from '#basics/serialQueue';
import type { BridgeServer } from '#bridge/server';
import { listSystemPrinters } from '#platform/printers';
import { registeredAs } from '#shared/printing/printers';
import type { DocKey } from '#shared/records/documents';
import type { HostSettings } from '#shared/settings/settings';
import { defaultPaper } from './defaultPaper';
import { openDocumentPrinting } from './documents';
import { openMissingReceipts, type MissingReceipts } from './missingReceipts';
import { failAllWaiting, failWaiting } from './printerQueue';
import { openPrinterRegistry, printReceipt, testConnection } from './printerRegistry';
import { printRawBytesToOsPrinter } from './rawJobs';
import { listPluggedIn } from './usb';
import { TEST_PAGE_HTML } from './printerTestPage';

/**
 * Takes over what openDocumentPrinting needs except isInUse, which is answered here from the
 * bridge.
 */
interface Options extends Omit<Parameters<typeof openDocumentPrinting>[0], 'isInUse'> {
  dataFolder: string;
  getSettings(): HostSettings;
  isStored(writeId: string): Promise<boolean>;
  isInBooks: Parameters<typeof openMissingReceipts>[0]['isInBooks'];
  mayPrint(docKey: DocKey): Promise<boolean>;
}

export function registerPrintingIpc(
  bridge: BridgeServer,
  { dataFolder, getSettings, isStored, isInBooks, mayPrint, ...outlets }: Options,
): MissingReceipts {
  const registry = openPrinterRegistry(dataFolder);
  const documents = openDocumentPrinting({ ...outlets, isInUse: ({ id }) => bridge.isLoadedFor(id) });
  /** Changes of the register and the receipts that look up their printer there, in the order of the calls. */
  const turns = new SerialQueue();
  /** Receipts that still wait for the former printer would come out where nobody looks for them any more. */
  const choosing = <Result>(change: () => Promise<Result>): Promise<Result> =>
    turns.run(async () => {
      // A list that can't be read gives null here, so that the change itself runs and reports the
      // error.
      const former = await registry.getDefaultPrinter().catch(() => null);
      const result = await change();
      const chosen = await registry.getDefaultPrinter();
      // Compares addresses, not ids, because receipts wait by address. If the next printer has the
      // same address, they still come out in the right place. If the change failed, this isn't
      // reached and they go on waiting.
      if (former && former.address !== chosen?.address)
        failWaiting(former.address, new Error(`"${former.name}" no longer gets the receipts. Print it again.`));
      return result;
    });
  // Asks the system last, and only if neither the settings nor the register name a default
  // printer.
  const hasPrinter = async (): Promise<boolean> =>
    !!getSettings().hardware.defaultPrinterName ||
    (await registry.listPrinters()).some(({ isDefault }) => isDefault) ||
    (await listSystemPrinters()).some(({ isDefault }) => isDefault);
  const missing = openMissingReceipts({
    dataFolder,
    bridge,
    isStored,
    isInBooks,
    mayPrint,
    // A list that can't be read doesn't mean that nothing prints.
    hasPrinter: () => hasPrinter().catch(() => true),
  });

  // Anybody could leave so many that the next person's wouldn't come out for hours. Those of sales are listed as missing.
  bridge.onShift(() => {
    const why = new Error('It still waited for the printer when somebody else signed in.');
    failAllWaiting(why);
    void outlets.pages.giveUp(why);
  });

  bridge.register('printing', {
    listPrinters: registry.listPrinters,
    addPrinter: (_caller, input) => choosing(() => registry.addPrinter(input)),
    removePrinter: (_caller, id) => choosing(() => registry.removePrinter(id)),
    sendReceiptsTo: (_caller, id) => choosing(() => registry.sendReceiptsTo(id)),
    getDefaultPrinter: registry.getDefaultPrinter,
    // Tests the printer as the caller describes it, but notes the result under its id.
    testConnection: async (_caller, printer) => {
      const status = await testConnection(printer);
      await registry.updatePrinterStatus(printer.id, status);
      return status;
    },
    // Only the id of the caller's printer is used. The lookup waits for its turn, so a printer
    // whose adding was asked for just before is found; an unknown id rejects.
    printReceipt: (_caller, { id }, bytes, label) => {
      // Prints to the registered address: with one of its own, a page could send bytes to any machine and port.
      const printing = turns
        .run(() => registry.listPrinters())
        .then((printers) => printReceipt(registeredAs(id, printers), bytes));
      return label === undefined ? printing : missing.watch(label, printing);
    },
    printRawToOsPrinter: (_caller, deviceName, bytes) => printRawBytesToOsPrinter(deviceName, bytes),
    listSystemPrinters,
    listPluggedIn,
    printDocument: documents.printDocument,
    printToPdfBuffer: documents.printToPdfBuffer,
    printReportHtml: (caller, html, options = {}, label) => {
      const printing = documents.printReportHtml(caller, html, options);
      return label === undefined ? printing : missing.watch(label, printing);
    },
    noteDue: missing.noteDue,
    giveUp: missing.giveUp,
    listMissing: missing.list,
    takeMissing: missing.take,
    forgetMissing: (_caller, labels) => missing.forget(labels),
    // Goes to documents directly and without a label, so a failed test page never counts as a
    // missing receipt.
    printTestPage: async (caller, deviceName) => {
      const name = getSettings().vals.companyName || 'My Business';
      // Taking the string apart gives its first whole character: "  ali" becomes "A". With only
      // spaces nothing is left, and "T" is used.
      const [monogram = 'T'] = name.trim().toUpperCase();
      // Without a printer's name there is none to ask for its paper.
      const pageSize = deviceName ? await defaultPaper(deviceName) : undefined;
      return documents.printReportHtml(caller, TEST_PAGE_HTML(deviceName ?? '', name, monogram), {
        deviceName,
        pageSize,
      });
    },
  });
  return missing;
}
