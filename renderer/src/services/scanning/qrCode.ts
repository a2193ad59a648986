import { loadCode } from '#device/connection';

/** A QR code as a PNG data URL, `width` pixels wide, with a light edge of `margin` modules. */
export async function generateQrCode(
  value: string,
  { width = 300, margin = 4 }: { width?: number; margin?: number } = {},
): Promise<string> {
  const { default: qrcode } = await loadCode(() => import('qrcode'));
  return qrcode.toDataURL(value, { width, margin, errorCorrectionLevel: 'M' });
}
