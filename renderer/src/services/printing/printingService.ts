import { SerialQueue } from '#basics/serialQueue';
import { UnansweredError } from '#bridge/client';
import { getSettings } from '#data/settings/settingsStore';
import { isOwnWindow } from '#device/connection';
import { notify } from '#kit/toasts/notify';
import type { PrintDoc } from '#shared/printing/document';
import { PRINT_INTERRUPTED } from '#shared/printing/dueReceipts';
import { buildReceiptEscPosBytes } from '#shared/printing/escpos/receipt';
import type { PageOptions, PluggedInPrinter, Printed, RegistryPrinter, SystemPrinter } from '#shared/printing/printers';
import type { PrintImages } from '#shared/printing/printModel';
import { printHtmlInIframe } from './browserPrint';
import { drawTexts } from './drawTexts';
import { loadImage } from './loadImage';
import { printReceiptOverBle } from './phoneBluetooth';
import { printImagesOf, taxQrImageOf } from './printImages';
import { bluetoothFor, pageRegistry, type PrinterRegistry } from './printerRegistry';

const registry = (): PrinterRegistry => globalThis.api?.printing ?? pageRegistry;

export const listPrinters: PrinterRegistry['listPrinters'] = () => registry().listPrinters();
export const addPrinter: PrinterRegistry['addPrinter'] = (printer) => registry().addPrinter(printer);
const removePrinter: PrinterRegistry['removePrinter'] = (id) => registry().removePrinter(id);
const sendReceiptsTo: PrinterRegistry['sendReceiptsTo'] = (id) => registry().sendReceiptsTo(id);
const testConnection: PrinterRegistry['testConnection'] = (printer) => registry().testConnection(printer);

export interface ReceiptOptions {
  copyLabel?: string;
  /** The shop's logo and signature, where the caller has read them already. */
  images?: PrintImages;
  /** Names the document, so that another window can tell that it is missing if this page has gone by then. */
  label?: string;
  opensDrawer?: boolean;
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

async function bytesOf(doc: PrintDoc, { copyLabel, opensDrawer, images }: ReceiptOptions): Promise<Uint8Array> {
  const settings = getSettings();
  const [shopImages, taxQrDataUrl] = await Promise.all([
    images ?? printImagesOf(settings),
    taxQrImageOf(settings, doc),
  ]);
  return buildReceiptEscPosBytes(
    doc,
    { copyLabel, opensDrawer },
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

/** The receipt printers on USB, with the addresses to register them by. */
const listPluggedIn = async (): Promise<PluggedInPrinter[]> => (await globalThis.api?.printing.listPluggedIn()) ?? [];

/** The printer for lists, reports and labels. */
export async function getEffectiveDefaultPrinter(): Promise<string | null> {
  if (!globalThis.api) return null;
  return pagePrinterOf() ?? pagePrinterOf(await listSystemPrinters());
}

/** The chosen printer for pages, or else the one that the system prefers. */
export const pagePrinterOf = (system: readonly SystemPrinter[] = []): string | null =>
  getSettings().hardware.defaultPrinterName || (system.find(({ isDefault }) => isDefault)?.name ?? null);

/**
 * The receipt printer for a document; without one it prints as a page. The till's receipts go to the receipt printer
 * if there is one. What the office prints goes there too, unless the shop prints its invoices on pages.
 */
export async function receiptPrinterFor({
  isFromTill,
}: {
  isFromTill?: boolean;
}): Promise<RegistryPrinter | undefined> {
  const isOnRoll = isFromTill || !getSettings().checks.pr_regDefault;
  // Doesn't look at the system's printers, so that a print service that hangs can't hold up a receipt.
  return isOnRoll ? (await listPrinters()).find(({ isDefault }) => isDefault) : undefined;
}

interface PrintHtmlOptions extends Omit<PageOptions, 'deviceName'> {
  /** Absent means the default printer. Without one, or for null, a PDF is saved. */
  deviceName?: string | null;
  label?: ReceiptOptions['label'];
}

/** Prints a whole page. Tells where a PDF is. */
export async function printHtml(
  html: string,
  { pageSize, landscape = false, deviceName, label }: PrintHtmlOptions = {},
): Promise<Printed> {
  if (!globalThis.api) return printHtmlInIframe(html);
  const device = deviceName === undefined ? await getEffectiveDefaultPrinter() : deviceName;
  const saveAs = device === null ? nameOf(html) : undefined;
  const options = { pageSize, landscape, deviceName: device ?? undefined, saveAs };
  const printing = untilPrinted(globalThis.api.printing.printReportHtml(html, options, label));
  // One of many pages takes longer than choosing its place.
  if (saveAs && isOwnWindow())
    notify({ title: 'Making the PDF…', intent: 'info', until: printing.catch(() => undefined) });
  const answer = await printing;
  if (answer.savedAs) notify({ title: 'PDF saved', body: answer.savedAs, intent: 'success' });
  return answer;
}

/** The page's title, without what no file's name can have. */
const nameOf = (html: string): string => {
  const [, title = 'TAVO'] = /<title>(.+?)<\/title>/.exec(html) ?? [];
  const name = title
    .replaceAll(/&(lt|gt|quot);|[\\/:*?|]/g, '-')
    .replaceAll('&#39;', "'")
    .replaceAll('&amp;', '&');
  return `${name}.pdf`;
};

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
  receiptPrinterFor,
  listSystemPrinters,
  listPluggedIn,
  getEffectiveDefaultPrinter,
  printHtml,
  printTestPage,
} as const;
