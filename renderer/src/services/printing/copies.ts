import { getSettings } from '#data/settings/settingsStore';
import { reasonOf } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import type { PrintDoc } from '#shared/printing/document';
import type { RegistryPrinter, SystemPrinter } from '#shared/printing/printers';
import { num } from '#shared/records/values';
import { counted } from '#shared/rules/counted';
import { copyLabelFor, isThermalTemplate, renderTxnPrintHtml } from './printDocHtml';
import { printImagesOf } from './printImages';
import { pagePrinterOf, printHtml, printReceipt, type ReceiptOptions } from './printingService';

/** The last choice in every list of printers. */
export const SAVE_AS_PDF = 'Save as PDF';
export const MOST_COPIES = 20;

interface PrinterChoice {
  name: string;
  isDefault: boolean;
  /** Set for a registered receipt printer. */
  registryPrinter?: RegistryPrinter;
}

/**
 * The printers that a document can go to. Receipt printers can't print pages, so they are offered only where documents
 * print on a roll, and then they hide a system printer of the same name. Of several registered under one name, the one
 * for receipts counts: it may have replaced the others.
 */
export function printerChoices(
  registered: readonly RegistryPrinter[],
  system: readonly SystemPrinter[],
): PrinterChoice[] {
  const forPages = pagePrinterOf(system);
  const choices = new Map<string, PrinterChoice>();
  if (isThermalTemplate()) {
    for (const printer of [...registered].sort((one, other) => Number(other.isDefault) - Number(one.isDefault))) {
      const { name, isDefault } = printer;
      if (!choices.has(name)) choices.set(name, { name, isDefault, registryPrinter: printer });
    }
  }
  const hasReceiptPrinter = [...choices.values()].some(({ isDefault }) => isDefault);
  for (const { name } of system) {
    if (!choices.has(name)) choices.set(name, { name, isDefault: !hasReceiptPrinter && name === forPages });
  }
  return [...choices.values()];
}

/** A whole number of copies out of whatever was typed or stored. */
export const copiesOf = (typed: unknown): number => Math.min(MOST_COPIES, Math.max(1, Math.trunc(num(typed, 1))));

/**
 * Prints the copies one after the other, each with its label. Without a printer they are saved as PDF. `label` names the
 * receipt that is missing if this fails, a receipt printer `opensDrawer` behind the last copy, and `begin` hears of each
 * copy before it prints. False if there is nothing more to tell: they were saved, or somebody changed their mind.
 */
export async function printEachCopy(
  doc: PrintDoc,
  printer: Omit<PrinterChoice, 'isDefault'> | undefined,
  copies: number,
  { label, opensDrawer = false }: Pick<ReceiptOptions, 'label' | 'opensDrawer'>,
  begin?: (copy: number) => void,
): Promise<boolean> {
  let isSaved = false;
  const images = await printImagesOf(getSettings());
  for (let copy = 0; copy < copies; copy++) {
    begin?.(copy + 1);
    const copyLabel = copyLabelFor(copy, copies);
    const isLast = copy === copies - 1;
    // The receipt stays on the list of missing ones until its last copy has printed.
    const lastLabel = isLast ? label : undefined;
    if (printer?.registryPrinter) {
      await printReceipt(printer.registryPrinter, doc, {
        copyLabel,
        images,
        label: lastLabel,
        opensDrawer: opensDrawer && isLast,
      });
    } else {
      const { html, pageSize } = await renderTxnPrintHtml(doc, { title: doc.title ?? undefined, copyLabel, images });
      const { savedAs } = await printHtml(html, {
        pageSize,
        landscape: false,
        deviceName: printer?.name ?? null,
        label: lastLabel,
      });
      if (savedAs === null) return false;
      isSaved = savedAs !== undefined;
    }
  }
  return !isSaved;
}

/** The same for the print dialog, which tells how it went. */
export async function printCopies(doc: PrintDoc, printer: PrinterChoice | undefined, copies: number): Promise<void> {
  const name = `${doc.title || 'Document'} ${doc.invNo === '—' ? '' : doc.invNo}`;
  let copy = 1;
  try {
    // A PDF isn't the paper that the customer waits for.
    if (!(await printEachCopy(doc, printer, copies, { label: printer && name }, (begun) => (copy = begun)))) return;
  } catch (error) {
    const missing = copies > 1 ? `${name} · copy ${copy} of ${copies}` : name;
    notify({ title: reasonOf(error, 'Print failed'), body: missing, intent: 'error' });
    return;
  }
  notify({
    title: printer ? 'Sent to printer' : 'Receipt ready to save as PDF',
    body: `${name} · ${counted(copies, 'copy')}`,
  });
}
