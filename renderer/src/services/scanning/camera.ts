import { loadCode } from '#device/connection';
import { getPhonePlugins } from '#device/phonePlugins';

/** One code that was read. */
interface ScanResult {
  value: string;
  /** The symbology, as the reader names it. */
  format: string;
}

interface ScannerControls {
  /** Ends the reading and lets go of the camera. */
  stop(): void;
}

/** Scans once with the phone's own scanner. It fails with a sentence for the user. */
export async function scanBarcodeNative(): Promise<ScanResult[]> {
  const scanner = getPhonePlugins().BarcodeScanner;
  if (!scanner) throw new Error('scanBarcodeNative() is mobile-only; use scanBarcodeFromVideo() on desktop/web');
  const isAllowed = ({ camera }: { camera: string }): boolean => camera === 'granted';
  if (!isAllowed(await scanner.checkPermissions()) && !isAllowed(await scanner.requestPermissions()))
    throw new Error('Camera permission denied');
  const { barcodes } = await scanner.scan();
  return barcodes.map(({ rawValue, format }) => ({ value: rawValue, format }));
}

/** Shows the camera's picture in `video` and tells of every code in it, as often as it is seen, until stopped. */
export async function scanBarcodeFromVideo(
  video: HTMLVideoElement,
  onDetected: (result: ScanResult) => void,
): Promise<ScannerControls> {
  const { BarcodeFormat, BrowserMultiFormatReader } = await loadCode(() => import('@zxing/browser'));
  return new BrowserMultiFormatReader().decodeFromVideoDevice(undefined, video, (result) => {
    if (result) onDetected({ value: result.getText(), format: BarcodeFormat[result.getBarcodeFormat()] });
  });
}
