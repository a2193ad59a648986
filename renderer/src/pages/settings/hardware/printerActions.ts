// The actions of the hardware page. Each shows its result or error as a toast and never rejects.
import { setHardware } from '#data/settings/settingsStore';
import { notify, reasonOf } from '#kit';
import { printingService } from '#services/printing';
import { addressProblem, type PrinterInput, type RegistryPrinter } from '#shared/printing/printers';

export function sayFailure(error: unknown, otherwise?: string): void {
  notify({ title: reasonOf(error, otherwise), intent: 'error' });
}

export async function setAsDefault(name: string): Promise<void> {
  try {
    await setHardware({ defaultPrinterName: name });
    notify(`"${name}" set as the default printer`);
  } catch (error) {
    sayFailure(error, 'Could not save the settings');
  }
}

export async function runTestPage(name: string): Promise<void> {
  try {
    await printingService.printTestPage(name);
    notify(`Test page sent to "${name}"`);
  } catch (error) {
    sayFailure(error, 'Test page failed');
  }
}

export interface PrinterFault {
  field: 'name' | 'address';
  message: string;
}

/** What keeps a printer from being added, and in which field. */
export function faultOf(printer: PrinterInput): PrinterFault | undefined {
  const missing = (['name', 'address'] as const).find((field) => !printer[field].trim());
  if (missing) return { field: missing, message: 'Name and address/port are required' };
  const message = addressProblem(printer);
  return message === undefined ? undefined : { field: 'address', message };
}

/**
 * Resolves with whether the printer was added. If no printer is the default yet, it becomes the default, because
 * receipts are printed only on that one.
 */
export async function addRegistryPrinter(printer: PrinterInput): Promise<boolean> {
  try {
    const hasDefault = (await printingService.listPrinters()).some(({ isDefault }) => isDefault);
    await printingService.addPrinter({ ...printer, isDefault: !hasDefault });
    notify('Printer added');
    return true;
  } catch (error) {
    sayFailure(error, 'Could not add printer');
    return false;
  }
}

export async function testRegistryPrinter(printer: RegistryPrinter): Promise<void> {
  try {
    const status = await printingService.testConnection(printer);
    if (status === 'unknown') {
      notify({ title: 'Only the desktop app can test a connection', body: 'Print a bill to try the printer.' });
      return;
    }
    notify({
      title: `"${printer.name}" is ${status}`,
      body: printer.address,
      intent: status === 'online' ? 'success' : 'error',
    });
  } catch (error) {
    sayFailure(error);
  }
}

export async function sendReceiptsTo({ id, name, address }: RegistryPrinter): Promise<void> {
  try {
    await printingService.sendReceiptsTo(id);
    notify({ title: `Receipts now print on "${name}"`, body: address });
  } catch (error) {
    sayFailure(error);
  }
}

/** If the printer got the receipts, it says which one gets them now. Two printers may have one name, so it adds where. */
export async function removeRegistryPrinter({ id, name, address, isDefault }: RegistryPrinter): Promise<void> {
  try {
    await printingService.removePrinter(id);
    const next = isDefault && (await printingService.listPrinters()).find((printer) => printer.isDefault);
    const removed = `"${name}" at ${address} was removed`;
    notify(
      next ? { title: `Receipts now print on "${next.name}"`, body: `It is at ${next.address}. ${removed}.` } : removed,
    );
  } catch (error) {
    sayFailure(error);
  }
}
