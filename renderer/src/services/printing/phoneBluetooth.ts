import type { PhoneBluetooth } from '#device/phonePlugins';
import type { RegistryPrinter } from '#shared/printing/printers';

const DEFAULT_SERVICE_UUID = '000018f0-0000-1000-8000-00805f9b34fb';
const DEFAULT_CHARACTERISTIC_UUID = '00002af1-0000-1000-8000-00805f9b34fb';

/** What fits into one write. */
const WRITE_BYTES = 20;

export async function printReceiptOverBle(
  bluetooth: PhoneBluetooth,
  printer: RegistryPrinter,
  bytes: Uint8Array,
): Promise<void> {
  const { address, serviceUuid = DEFAULT_SERVICE_UUID, characteristicUuid = DEFAULT_CHARACTERISTIC_UUID } = printer;
  await bluetooth.initialize();
  await bluetooth.connect(address);
  try {
    for (let start = 0; start < bytes.length; start += WRITE_BYTES) {
      const slice = bytes.slice(start, start + WRITE_BYTES);
      await bluetooth.write(address, serviceUuid, characteristicUuid, new DataView(slice.buffer));
    }
  } catch (error) {
    // A printer that stays connected to this phone answers no other.
    await bluetooth.disconnect(address).catch(() => undefined);
    throw error;
  }
  await bluetooth.disconnect(address);
}
