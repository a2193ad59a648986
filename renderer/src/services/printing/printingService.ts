import { SerialQueue } from '#basics/serialQueue';
import { UnansweredError } from '#bridge/client';
import { getSettings } from '#data/settings/settingsStore';
import type { PrintDoc } from '#shared/printing/document';
import { PRINT_INTERRUPTED } from '#shared/printing/dueReceipts';
import { buildReceiptEscPosBytes } from '#shared/printing/escpos/receipt';
import type { PageOptions, RegistryPrinter, SystemPrinter } from '#shared/printing/printers';
import type { PrintImages } from '#shared/printing/printModel';
import { printHtmlInIframe } from './browserPrint';
import { drawTexts } from './drawTexts';
import { loadImage } from './loadImage';
import { printReceiptOverBle } from './phoneBluetooth';
import { printImagesOf, taxQrImageOf } from './printImages';
import { bluetoothFor, pageRegistry, type PrinterRegistry } from './printerRegistry';

type Printed = { printed: true };

const registry = (): PrinterRegistry => globalThis.api?.printing ?? pageRegistry;

export const listPrinters: PrinterRegistry['listPrinters'] = () => registry().listPrinters();
export const addPrinter: PrinterRegistry['addPrinter'] = (printer) => registry().addPrinter(printer);
const removePrinter: PrinterRegistry['removePrinter'] = (id) => registry().removePrinter(id);
const sendReceiptsTo: PrinterRegistry['sendReceiptsTo'] = (id) => registry().sendReceiptsTo(id);
const testConnection: PrinterRegistry['testConnection'] = (printer) => registry().testConnection(printer);

interface ReceiptOptions {
  copyLabel?: string;
  /** The shop's logo and signature, where the caller has read them already. */
  images?: PrintImages;
  /** Adds the tax authority's code and number, if the document has them. */
  withTaxProof?: boolean;
  /** Names the document, so that another window can tell that it is missing if this page has gone by then. */
  label?: string;
}

/** A receipt with pictures takes longer to build than the next one without, which must not overtake it. */
const building = new SerialQueue();

/** Prints on a registered receipt printer. */
export async function printReceipt(
  printer: RegistryPrinter,
  doc: PrintDoc,
  options: ReceiptOptions = {},
): Promise<Printed> {
  return sendToPrinter(printer, await building.run(() => bytesOf(doc, options)), options.label);
}

async function bytesOf(doc: PrintDoc, { copyLabel, images, withTaxProof }: ReceiptOptions): Promise<Uint8Array> {
  const settings = getSettings();
  const [shopImages, taxQrDataUrl] = await Promise.all([
    images ?? printImagesOf(settings),
    withTaxProof ? taxQrImageOf(settings, doc) : null,
  ]);
  return buildReceiptEscPosBytes(
    doc,
    { copyLabel },
    { settings, images: { ...shopImages, taxQrDataUrl }, loadImage, drawTexts },
  );
}

/** Sends ESC/POS commands to a receipt printer. */
export async function sendToPrinter(printer: RegistryPrinter, bytes: Uint8Array, label?: string): Promise<Printed> {
  if (globalThis.api) return untilPrinted(globalThis.api.printing.printReceipt(printer, bytes, label));
  await printReceiptOverBle(bluetoothFor(printer.connectionType), printer, bytes);
  return { printed: true };
}

/** The printers of the operating system, which only the host knows. */
export const listSystemPrinters = async (): Promise<SystemPrinter[]> =>
  (await globalThis.api?.printing.listSystemPrinters()) ?? [];

/** The printer for lists, reports and labels. */
export async function getEffectiveDefaultPrinter(): Promise<string | null> {
  if (!globalThis.api) return null;
  return getSettings().hardware.defaultPrinterName || defaultOf(await listSystemPrinters());
}

/** The printer for the receipts that print by themselves. */
export async function getReceiptDefaultPrinter(): Promise<string | null> {
  const chosen = defaultOf(await listPrinters()) || getSettings().hardware.defaultPrinterName;
  return chosen || defaultOf(await listSystemPrinters());
}

const defaultOf = (printers: readonly { name: string; isDefault: boolean }[]): string | null =>
  printers.find(({ isDefault }) => isDefault)?.name ?? null;

interface PrintHtmlOptions extends Omit<PageOptions, 'deviceName'> {
  /** Absent means the default printer; null opens the print dialog. */
  deviceName?: string | null;
  label?: ReceiptOptions['label'];
}

/** Prints a whole page. */
export async function printHtml(
  html: string,
  { pageSize, landscape = false, deviceName, label }: PrintHtmlOptions = {},
): Promise<Printed> {
  if (!globalThis.api) return printHtmlInIframe(html);
  const device = deviceName === undefined ? await getEffectiveDefaultPrinter() : deviceName;
  const options = { pageSize, landscape, deviceName: device ?? undefined };
  return untilPrinted(globalThis.api.printing.printReportHtml(html, options, label));
}

/** When the host ended in the middle, only the paper is in doubt, and nothing that was saved. */
const untilPrinted = (printing: Promise<Printed>): Promise<Printed> =>
  printing.catch((error: unknown) => {
    throw error instanceof UnansweredError ? new Error(PRINT_INTERRUPTED) : error;
  });

async function printTestPage(deviceName?: string): Promise<Printed> {
  if (!globalThis.api) throw new Error('Test page printing requires the desktop app');
  return globalThis.api.printing.printTestPage(deviceName);
}

export const printingService = {
  listPrinters,
  addPrinter,
  removePrinter,
  sendReceiptsTo,
  testConnection,
  printReceipt,
  listSystemPrinters,
  getEffectiveDefaultPrinter,
  getReceiptDefaultPrinter,
  printHtml,
  printTestPage,
} as const;
