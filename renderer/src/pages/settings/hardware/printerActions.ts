// The actions of the hardware page. Each shows its result as a toast.
import { sleep } from '#basics/sleep';
import { setHardware } from '#data/settings/settingsStore';
import { notify, notifyWhenDone, notifyWhenFailed } from '#kit';
import { printingService } from '#services/printing';
import { addressProblem, type PrinterInput, type RegistryPrinter } from '#shared/printing/printers';

export const setAsDefault = (name: string): Promise<boolean> =>
  notifyWhenDone(
    notifyWhenFailed(setHardware({ defaultPrinterName: name }), 'Could not save the settings'),
    `"${name}" set as the default printer`,
  );

export const runTestPage = (name: string): Promise<boolean> =>
  notifyWhenDone(
    notifyWhenFailed(printingService.printTestPage(name), 'Test page failed'),
    `Test page sent to "${name}"`,
  );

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

const QUESTION_SHOWS_MS = 15_000;

/** Answers whether the printer was added. The first one gets the receipts; about a later one the user is asked. */
export function addRegistryPrinter(printer: PrinterInput, onChange: () => void): Promise<boolean> {
  const add = async (): Promise<void> => {
    const former = (await printingService.listPrinters()).find(({ isDefault }) => isDefault);
    const added = await printingService.addPrinter({ ...printer, isDefault: !former });
    onChange();
    notify({
      title: 'Printer added',
      ...(former && {
        body: `Receipts still print on "${former.name}" at ${former.address}.`,
        action: { label: 'Print them on the new one', run: () => void sendReceiptsTo(added).then(onChange) },
        until: sleep(QUESTION_SHOWS_MS),
      }),
    });
  };
  return notifyWhenFailed(add(), 'Could not add printer');
}

export async function testRegistryPrinter(printer: RegistryPrinter): Promise<void> {
  const status = await printingService.testConnection(printer);
  if (status === 'unknown')
    return notify({ title: 'Only the desktop app can test a connection', body: 'Print a bill to try the printer.' });
  notify({
    title: `"${printer.name}" is ${status}`,
    body: printer.address,
    intent: status === 'online' ? 'success' : 'error',
  });
}

export const sendReceiptsTo = ({ id, name, address }: RegistryPrinter): Promise<boolean> =>
  notifyWhenDone(notifyWhenFailed(printingService.sendReceiptsTo(id)), {
    title: `Receipts now print on "${name}"`,
    body: address,
  });

/** If the printer got the receipts, it says which one gets them now. Two printers may have one name, so it adds where. */
export async function removeRegistryPrinter({ id, name, address, isDefault }: RegistryPrinter): Promise<void> {
  await printingService.removePrinter(id);
  const next = isDefault && (await printingService.listPrinters()).find((printer) => printer.isDefault);
  const removed = `"${name}" at ${address} was removed`;
  notify(
    next ? { title: `Receipts now print on "${next.name}"`, body: `It is at ${next.address}. ${removed}.` } : removed,
  );
}
