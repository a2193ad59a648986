import { isDesktopBuild, isNativeMobile } from '#device/build';
import { reasonOf } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import type { RegistryPrinter } from '#shared/printing/printers';
import type { TxnDocInput } from '#shared/printing/toPrintDoc';

/**
 * Prints a bill that was just saved, and says how it went. Never fails: the bill is saved, whatever becomes of its
 * print.
 */
export async function autoPrint(bill: TxnDocInput): Promise<void> {
  try {
    // Nothing of this is needed before the first sale.
    const [service, { isThermalTemplate, renderTxnPrintHtml, txnToDoc }] = await Promise.all([
      import('./printingService'),
      import('./printDocHtml'),
    ]);
    const printer = await service.getReceiptDefaultPrinter();
    if (!printer) {
      notify({
        title: 'Auto-print skipped',
        body:
          isDesktopBuild() || isNativeMobile()
            ? 'No default printer is set — pick one in Hardware settings to enable auto-print'
            : 'A browser prints nothing by itself. Print the bill from its list, or switch off “Auto Print After Save”.',
        intent: 'warning',
      });
      return;
    }
    const doc = txnToDoc(bill);
    const receiptPrinter = isThermalTemplate() ? await receiptPrinterOnly(service, printer) : undefined;
    if (receiptPrinter) await service.printReceipt(receiptPrinter, doc, { withTaxProof: true });
    else {
      const { html, pageSize } = await renderTxnPrintHtml(doc, { title: bill.docLabel });
      await service.printHtml(html, { pageSize, landscape: false, deviceName: printer });
    }
    notify({ title: 'Sent to printer', body: `${bill.docLabel} ${bill.number} · ${printer}` });
  } catch (error) {
    notify({ title: 'Auto-print failed', body: withWayOut(reasonOf(error)), intent: 'error' });
  }
}

/** Whole sentences say what to do. A printer's own words, such as "Print failed", don't. */
const withWayOut = (reason: string): string =>
  /[.!?]$/.test(reason)
    ? reason
    : `${reason}. Check that the printer is on and connected, then print the bill again from its list.`;

/** The registered printer of that name, if the system has none that takes pages under it. */
async function receiptPrinterOnly(
  service: typeof import('./printingService'),
  name: string,
): Promise<RegistryPrinter | undefined> {
  const [registered, system] = await Promise.all([service.listPrinters(), service.listSystemPrinters()]);
  return system.some((printer) => printer.name === name)
    ? undefined
    : registered.find((printer) => printer.isDefault && printer.name === name);
}
