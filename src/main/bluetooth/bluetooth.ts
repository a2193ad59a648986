/*
 * Offers the pages a scan for Bluetooth Low Energy devices, a list of serial ports and the
 * adapter's state over the bridge. Both hardware libraries are loaded at first use, so a missing
 * one affects only the calls that need it. A scan gathers what the client reports during a fixed
 * time and answers it in one list.
 */
import { sleep } from '#basics/sleep';
import type { BleDevice, SerialDevice } from '#bridge/channels';
import type { BridgeServer } from '#bridge/server';
import type { Log } from '../log';
import { getAdapterState } from './adapterState';

/** The Bluetooth Low Energy client, as far as a scan needs it. */
interface BleClient {
  on(event: 'discover', listener: (device: Peripheral) => void): unknown;
  removeListener(event: 'discover', listener: (device: Peripheral) => void): unknown;
  startScanningAsync(services: string[], allowDuplicates: boolean): Promise<unknown>;
  stopScanningAsync(): Promise<unknown>;
}

interface Peripheral {
  id: string;
  advertisement: { localName?: string | undefined };
  rssi: number;
}

/** The Bluetooth library is optional. The first use finds out whether it is installed. */
let loading: Promise<BleClient | undefined> | undefined;
/**
 * Keeps the promise, not the result, so calls at the same time share one import. A failed import
 * is kept as undefined and not tried again while the program runs.
 */
const loadBleClient = (): Promise<BleClient | undefined> =>
  (loading ??= import('@stoprocent/noble').then(
    (library): BleClient => library.default,
    () => undefined,
  ));

export async function scanBleDevices(client: BleClient | undefined, timeoutMs = 5000): Promise<BleDevice[]> {
  if (!client) {
    throw new Error(
      "This computer can't look for Bluetooth Low Energy devices. A printer that is paired with the computer appears among the serial ports.",
    );
  }
  const found = new Map<string, BleDevice>();
  // A later report replaces the earlier one but keeps its place in the list. If the last report
  // has no name, the name becomes null.
  const note = ({ id, advertisement, rssi }: Peripheral): void =>
    void found.set(id, { id, name: advertisement.localName ?? null, rssi });
  // Listens before the scan starts, or devices reported during the start would be lost.
  client.on('discover', note);
  try {
    await client.startScanningAsync([], false).catch((cause: unknown) => {
      throw new Error("Bluetooth is switched off, or this computer hasn't got it. Switch it on and try again.", {
        cause,
      });
    });
    await sleep(timeoutMs);
    // A failure to stop fails the whole scan, and what was found is dropped.
    await client.stopScanningAsync();
  } finally {
    client.removeListener('discover', note);
  }
  return [...found.values()];
}

async function listPairedSerialDevices(): Promise<SerialDevice[]> {
  const { SerialPort } = await import('serialport').catch(() => {
    throw new Error(
      "This computer's serial ports can't be read. Reinstall the program, or connect the printer by network.",
    );
  });
  return (await SerialPort.list()).map(({ path, manufacturer, serialNumber, vendorId, productId }) => ({
    path,
    manufacturer: manufacturer ?? null,
    serialNumber: serialNumber ?? null,
    vendorId: vendorId ?? null,
    productId: productId ?? null,
  }));
}

export function registerBluetoothIpc(bridge: BridgeServer, log: Log): void {
  bridge.register('bluetooth', {
    listPairedSerialDevices,
    // Tells only whether the library could be loaded; the radio may still be off.
    isBleAvailable: async () => (await loadBleClient()) !== undefined,
    scan: async (_caller, options) => scanBleDevices(await loadBleClient(), options?.timeoutMs),
    getAdapterState: () => getAdapterState(log),
  });
}
