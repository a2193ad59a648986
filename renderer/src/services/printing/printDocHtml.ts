import { getSettings } from '#data/settings/settingsStore';
import type { PrintDoc } from '#shared/printing/document';
import type { PrintImages } from '#shared/printing/printModel';
import { printPage, printsOnRoll, type PrintHtmlPage } from '#shared/printing/printPage';
import { printImagesOf, taxQrImageOf } from './printImages';
import { urduFontDataUrl } from './urduFont';

export { copyLabelFor } from '#shared/printing/toPrintDoc';
export type { GenericDoc } from '#shared/printing/toPrintDoc';
/** Whether documents print on a roll by default. */
export const isThermalTemplate = (settings = getSettings()): boolean => printsOnRoll(settings);

interface RenderOptions {
  title?: string;
  copyLabel?: string;
  /** The shop's logo and signature, where the caller has read them already. */
  images?: PrintImages;
}

/** A document as a whole page in the shop's template. Fails when the shop's logo or signature can't be read. */
export async function renderTxnPrintHtml(doc: PrintDoc, { images, ...options }: RenderOptions): Promise<PrintHtmlPage> {
  const settings = getSettings();
  const [shopImages, taxQrDataUrl, fontDataUrl] = await Promise.all([
    images ?? printImagesOf(settings),
    taxQrImageOf(settings, doc),
    urduFontDataUrl(),
  ]);
  return printPage(settings, doc, { ...shopImages, taxQrDataUrl }, { ...options, fontDataUrl });
}
