interface BarcodeImageOptions {
  /** "code128" when absent. */
  symbology?: string;
  height?: number;
}

/**
 * A barcode with its text beneath, as a PNG data URL. A value that the symbology can't hold makes it fail.
 * @public
 */
export async function generateBarcode(
  value: string,
  { symbology = 'code128', height = 100 }: BarcodeImageOptions = {},
): Promise<string> {
  const { default: bwip } = await import('bwip-js/browser');
  const canvas = document.createElement('canvas');
  bwip.toCanvas(canvas, {
    bcid: symbology,
    text: value,
    scale: 3,
    height: height / 10,
    includetext: true,
    textxalign: 'center',
  });
  return canvas.toDataURL('image/png');
}

/** A QR code as a PNG data URL, `width` pixels wide, with a light edge of `margin` modules. */
export async function generateQrCode(
  value: string,
  { width = 300, margin = 4 }: { width?: number; margin?: number } = {},
): Promise<string> {
  const { default: qrcode } = await import('qrcode');
  return qrcode.toDataURL(value, { width, margin, errorCorrectionLevel: 'M' });
}
