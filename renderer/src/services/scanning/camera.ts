import { isNativeMobile } from '#device/build';

/** One code that was read. */
export interface ScanResult {
  value: string;
  /** The symbology, as the reader names it. */
  format: string;
}

export interface ScannerControls {
  /** Ends the reading and lets go of the camera. */
  stop(): void;
}

/** What the phone's shell gives under the name "BarcodeScanner". */
export interface PhoneScanner {
  checkPermissions(): Promise<{ camera: string }>;
  requestPermissions(): Promise<{ camera: string }>;
  scan(): Promise<{ barcodes: { rawValue: string; format: string }[] }>;
}

declare global {
  interface PhonePlugins {
    BarcodeScanner?: PhoneScanner;
  }
  /** Set by the phone's shell before it loads the page. */
  var phonePlugins: PhonePlugins | undefined;
}

/** Scans once with the phone's own scanner. It fails with a sentence for the user. */
export async function scanBarcodeNative(): Promise<ScanResult[]> {
  const scanner = globalThis.phonePlugins?.BarcodeScanner;
  if (!isNativeMobile() || !scanner)
    throw new Error('scanBarcodeNative() is mobile-only; use scanBarcodeFromVideo() on desktop/web');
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
  const { BarcodeFormat, BrowserMultiFormatReader } = await import('@zxing/browser');
  return new BrowserMultiFormatReader().decodeFromVideoDevice(undefined, video, (result) => {
    if (result) onDetected({ value: result.getText(), format: BarcodeFormat[result.getBarcodeFormat()] });
  });
}
