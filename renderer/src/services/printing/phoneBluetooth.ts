import { SerialQueue } from '#basics/serialQueue';
import type { PhoneBluetooth } from '#device/phonePlugins';
import type { RegistryPrinter } from '#shared/printing/printers';

const DEFAULT_SERVICE_UUID = '000018f0-0000-1000-8000-00805f9b34fb';
const DEFAULT_CHARACTERISTIC_UUID = '00002af1-0000-1000-8000-00805f9b34fb';

/** The most bytes that a Bluetooth Low Energy device takes in one write. */
const WRITE_BYTES = 20;

const queue = new SerialQueue();

/** Receipts for one printer go one after the other. Sent at once, their pieces would mix. */
export const printReceiptOverBle = (
  bluetooth: PhoneBluetooth,
  printer: RegistryPrinter,
  bytes: Uint8Array,
): Promise<void> => queue.run(() => deliver(bluetooth, printer, bytes), printer.address);

async function deliver(bluetooth: PhoneBluetooth, printer: RegistryPrinter, bytes: Uint8Array): Promise<void> {
  const { address } = printer;
  await bluetooth.initialize();
  await bluetooth.connect(address);
  try {
    await writeEscPosCommands(bluetooth, printer, bytes);
  } catch (error) {
    // While a printer is connected to this phone, no other device can reach it.
    await bluetooth.disconnect(address).catch(() => undefined);
    throw error;
  }
  await bluetooth.disconnect(address);
}

async function writeEscPosCommands(
  bluetooth: PhoneBluetooth,
  { address, serviceUuid = DEFAULT_SERVICE_UUID, characteristicUuid = DEFAULT_CHARACTERISTIC_UUID }: RegistryPrinter,
  bytes: Uint8Array,
): Promise<void> {
  for (let start = 0; start < bytes.length; start += WRITE_BYTES) {
    const slice = bytes.slice(start, start + WRITE_BYTES);
    await bluetooth.write(address, serviceUuid, characteristicUuid, new DataView(slice.buffer));
  }
}
