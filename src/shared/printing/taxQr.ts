import type { ScreenSettings } from '../settings/settings';
import type { PrintDoc } from './document';

/** Edge of the code's picture in pixels. */
export const TAX_QR_WIDTH = 160;

/** What the code that proves a sale to the tax authority says; null when the document gets none. */
export function taxQrValue({ taxIntegration }: Pick<ScreenSettings, 'taxIntegration'>, doc: PrintDoc): string | null {
  const { status, integrationType: type, posIds } = taxIntegration;
  if (status !== 'active' || type === '' || !doc.authorityInvoiceNumber) return null;
  return `${type}|POSID:${posIds[type] ?? ''}|INV:${doc.authorityInvoiceNumber}|DATE:${doc.date}`;
}
