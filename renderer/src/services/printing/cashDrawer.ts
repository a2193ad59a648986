import { notify, notifyFailure } from '#kit';
import { OPEN_DRAWER } from '#shared/printing/escpos/jobs';
import { listPrinters, sendToPrinter } from './printingService';

/** Opens the cash drawer through its receipt printer. If that fails, the user is told why. */
export async function openCashDrawer(): Promise<void> {
  try {
    const printers = await listPrinters();
    const printer = printers.find(({ isDefault }) => isDefault) ?? printers[0];
    if (printer) await sendToPrinter(printer, OPEN_DRAWER);
    else
      notify({
        title: 'No receipt printer is set up',
        body: 'The cash drawer opens through the receipt printer. Add yours in Hardware settings.',
        intent: 'warning',
      });
  } catch (error) {
    notifyFailure(error, { title: 'The cash drawer did not open' });
  }
}
