import type { ScreenSettings } from '../settings/settings';
import type { PrintDoc } from './document';

/** Edge of the code's picture in pixels. */
export const TAX_QR_WIDTH = 160;

/** The text of the QR code that shows that the tax authority has a sale. Null when the document gets none. */
export function taxQrValue({ taxIntegration }: Pick<ScreenSettings, 'taxIntegration'>, doc: PrintDoc): string | null {
  const { status, integrationType: type, posIds } = taxIntegration;
  if (status !== 'active' || type === '' || !doc.authorityInvoiceNumber) return null;
  return `${type}|POSID:${posIds[type] ?? ''}|INV:${doc.authorityInvoiceNumber}|DATE:${doc.date}`;
}
