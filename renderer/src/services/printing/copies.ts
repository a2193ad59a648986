import { getSettings } from '#data/settings/settingsStore';
import { reasonOf } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import type { PrintDoc } from '#shared/printing/document';
import type { RegistryPrinter, SystemPrinter } from '#shared/printing/printers';
import { num } from '#shared/records/values';
import { counted } from '#shared/rules/counted';
import { copyLabelFor, isThermalTemplate, renderTxnPrintHtml } from './printDocHtml';
import { printImagesOf } from './printImages';
import { printHtml, printReceipt } from './printingService';

/** The last choice in every list of printers. It opens the system's print dialog, which can save a file. */
export const SAVE_AS_PDF = 'Save as PDF';
export const MOST_COPIES = 20;

interface PrinterChoice {
  name: string;
  isDefault: boolean;
  /** Set for a registered receipt printer. */
  registryPrinter?: RegistryPrinter;
}

/**
 * Joins both lists. A registered printer hides a system printer of the same name. Only system printers can print pages,
 * so when documents print as pages, a registered printer is offered only if the system has one of its name. Of several
 * registered under one name, the one for receipts counts: it may have replaced the others.
 */
export function printerChoices(
  registered: readonly RegistryPrinter[],
  system: readonly SystemPrinter[],
): PrinterChoice[] {
  const isThermal = isThermalTemplate();
  const choices = new Map<string, PrinterChoice>();
  for (const printer of [...registered].sort((one, other) => Number(other.isDefault) - Number(one.isDefault))) {
    const takesIt = isThermal || system.some(({ name }) => name === printer.name);
    if (takesIt && !choices.has(printer.name))
      choices.set(printer.name, { name: printer.name, isDefault: printer.isDefault, registryPrinter: printer });
  }
  for (const { name, isDefault } of system) {
    if (!choices.has(name)) choices.set(name, { name, isDefault });
  }
  return [...choices.values()];
}

/** A whole number of copies out of whatever was typed or stored. */
export const copiesOf = (typed: unknown): number => Math.min(MOST_COPIES, Math.max(1, Math.trunc(num(typed, 1))));

/**
 * Prints the copies one after the other, each with its label, and tells how it went. `printer` is missing for a PDF.
 */
export async function printCopies(doc: PrintDoc, printer: PrinterChoice | undefined, copies: number): Promise<void> {
  const name = `${doc.title || 'Document'} ${doc.invNo === '—' ? '' : doc.invNo}`;
  let copy = 0;
  try {
    const images = await printImagesOf(getSettings());
    for (; copy < copies; copy++) {
      const copyLabel = copyLabelFor(copy, copies);
      if (printer?.registryPrinter && isThermalTemplate())
        await printReceipt(printer.registryPrinter, doc, { copyLabel, images, label: name });
      else {
        const { html, pageSize } = await renderTxnPrintHtml(doc, { title: doc.title ?? undefined, copyLabel, images });
        // A PDF isn't the paper that the customer waits for.
        await printHtml(html, {
          pageSize,
          landscape: false,
          deviceName: printer?.name ?? null,
          label: printer && name,
        });
      }
    }
  } catch (error) {
    const missing = copies > 1 ? `${name} · copy ${copy + 1} of ${copies}` : name;
    notify({ title: reasonOf(error, 'Print failed'), body: missing, intent: 'error' });
    return;
  }
  notify({
    title: printer ? 'Sent to printer' : 'Receipt ready to save as PDF',
    body: `${name} · ${counted(copies, 'copy')}`,
  });
}
