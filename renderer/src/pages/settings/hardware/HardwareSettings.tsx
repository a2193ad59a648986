import { useState } from 'react';
import { CardStack } from '../parts/layout';
import { BluetoothState } from './BluetoothState';
import type { BusyMarker } from './parts';
import { RegisteredPrinters } from './RegisteredPrinters';
import { SystemPrinters } from './SystemPrinters';

/**
 * The printers and the Bluetooth adapter. Each section loads by itself, so that a slow one doesn't delay the others.
 */
export function HardwareSettings() {
  const [on, mark] = useState<string>();
  const busy: BusyMarker = {
    on,
    async during(printer, test) {
      mark(printer);
      await test;
      mark(undefined);
    },
  };
  return (
    <CardStack>
      <SystemPrinters busy={busy} />
      <BluetoothState />
      <RegisteredPrinters busy={busy} />
    </CardStack>
  );
}
