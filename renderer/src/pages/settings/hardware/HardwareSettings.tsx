/*
 * Loads the registered and the system printers and hands the results to the cards that need them.
 * `QuickSetup` and `RegisteredPrinters` share one reading, so a refresh asked for by either
 * updates both. The ref `newName` links them as well: adding a printer from the quick setup moves
 * the focus to the name box of the form further down.
 */
import { useRef } from 'react';
import { focusOn, reasonOf, notifyFailure } from '#kit';
import { printingService } from '#services/printing';
import { CardStack } from '../parts/layout';
import { BluetoothState } from './BluetoothState';
import { QuickSetup } from './QuickSetup';
import { RegisteredPrinters } from './RegisteredPrinters';
import { SystemPrinters, type SystemPrinterList } from './SystemPrinters';
import { useReading } from './useReading';

const readRegistered = () =>
  printingService.listPrinters().catch((error: unknown) => notifyFailure(error, 'Could not list registered printers'));

/**
 * The failure is returned as a value besides being notified, so the list can be told apart from
 * one still loading. `QuickSetup` gets undefined in both cases.
 */
const readSystem = (): Promise<SystemPrinterList> =>
  printingService.listSystemPrinters().catch((error: unknown) => {
    const failure = reasonOf(error, 'Could not list printers');
    notifyFailure(error, failure);
    return { failure };
  });

/**
 * The printers and the Bluetooth adapter. Each list loads by itself, so that a slow one doesn't delay the others.
 */
export function HardwareSettings() {
  const registered = useReading(readRegistered);
  const system = useReading(readSystem);
  const newName = useRef<HTMLInputElement>(null);
  return (
    <CardStack>
      <QuickSetup
        receiptPrinters={registered.value ?? []}
        systemPrinters={system.value && 'failure' in system.value ? undefined : system.value}
        onChange={registered.refresh}
        // The list takes the focus back when it closes.
        onAdd={() => requestAnimationFrame(() => focusOn(newName.current))}
        onLookAgain={system.refresh}
      />
      <SystemPrinters list={system} />
      <BluetoothState />
      <RegisteredPrinters list={registered} newName={newName} />
    </CardStack>
  );
}
