import { sleep } from '#basics/sleep';
import { getSettings } from '#data/settings/settingsStore';
import { isDesktopBuild, isNativeMobile } from '#device/build';
import { loadCode } from '#device/connection';
import { reasonOf } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import type { PrintDoc } from '#shared/printing/document';
import type { DueReceipt } from '#shared/printing/dueReceipts';
import type { GenericDoc, TxnDocInput } from '#shared/printing/toPrintDoc';
import { giveUpReceipts, noteDueReceipt, withWayOut } from './dueReceipts';

const LOST_RECEIPT_SHOWS_MS = 10_000;

/** Whether this window has said that a browser prints nothing by itself. */
let isBrowserKnown = false;

/** Prints a bill that was just saved. Never fails: if it isn't printed, the user was told, and the answer is false. */
export const autoPrint = (receipt: DueReceipt, readBill: () => Promise<TxnDocInput>): Promise<boolean> =>
  print(receipt, false, async () => {
    const bill = await readBill();
    return (await loaded(() => import('#shared/printing/toPrintDoc'))).txnToDoc(bill);
  });

/** Prints the receipt of an earlier sale in the same way. Somebody asked for it, so without a printer it is saved as PDF. */
export const autoPrintStored = (receipt: DueReceipt, readSale: () => Promise<GenericDoc>): Promise<boolean> =>
  print(receipt, true, async () => {
    const sale = await readSale();
    return (await loaded(() => import('#shared/printing/toPrintDoc'))).genericDocToDoc(sale);
  });

async function print(receipt: DueReceipt, isAskedFor: boolean, readDoc: () => Promise<PrintDoc>): Promise<boolean> {
  const { label } = receipt;
  noteDueReceipt(receipt);
  try {
    // This code isn't needed before the first sale, so it loads only now.
    const { getEffectiveDefaultPrinter, receiptPrinterFor } = await loaded(() => import('./printingService'));
    const { copiesOf, printEachCopy } = await loaded(() => import('./copies'));
    const registryPrinter = await receiptPrinterFor(receipt);
    const name = registryPrinter?.name ?? (await getEffectiveDefaultPrinter());
    if (!name && !isAskedFor) {
      void giveUpReceipts([receipt]);
      const hasPrinters = isDesktopBuild() || isNativeMobile();
      // Nobody can give a browser a printer, so it is said only after the first sale.
      if (!hasPrinters && isBrowserKnown) return false;
      isBrowserKnown = !hasPrinters;
      notify({
        title: 'Auto-print skipped',
        body: hasPrinters
          ? 'No default printer is set — pick one in Hardware settings to enable auto-print'
          : 'A browser prints nothing by itself. Print the bill from its list, or switch off “Auto Print After Save”.',
        intent: 'warning',
      });
      return false;
    }
    const doc = await readDoc();
    if (name) {
      const { vals, checks } = getSettings();
      // The money of a sale goes into the drawer once, however often its receipt prints.
      const opensDrawer = checks.pr_cashDrawer && receipt.isFromTill && !isAskedFor;
      await printEachCopy(doc, { name, registryPrinter }, copiesOf(vals.copies), { label, opensDrawer });
      notify({ title: 'Sent to printer', body: `${label} · ${name}` });
    } else await printEachCopy(doc, undefined, 1, { label });
    return true;
  } catch (error) {
    const reason = withWayOut(reasonOf(error));
    // All windows tell of a missing receipt until it is printed or dismissed.
    if (await giveUpReceipts([receipt], reason)) return false;
    notify({
      title: `Auto-print failed: ${label}`,
      body: reason,
      intent: 'error',
      // By now the next customer may have all the attention.
      until: sleep(LOST_RECEIPT_SHOWS_MS),
    });
    return false;
  }
}

/** The files of a window that stayed open over an update are gone, and the printer can't help that. */
const loaded = <Code>(load: () => Promise<Code>): Promise<Code> =>
  loadCode(load).catch((cause: unknown) => {
    throw new Error('TAVO may have been updated. Load this window anew, then print the receipt again.', { cause });
  });
