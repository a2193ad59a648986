/*
 * Gathers what a printed document needs besides its own data and has printPage build the page from
 * it. The settings are read once, so pictures, tax code and template all follow the same state.
 * Pictures and font go in as data, because the page can load nothing when it prints.
 */
import type { PrintDoc } from '../../../src/shared/printing/document';
import { printPage, printsOnRoll, type PrintHtmlPage } from '../../../src/shared/printing/printPage';
import { TAX_QR_WIDTH, taxQrValue } from '../../../src/shared/printing/taxQr';
import { generateQrCode } from '../barcodeService/codeImages';
import { getSettings } from '../settings/settingsStore';
import { embedded, printImagesOf } from './printImages';
import { urduFontDataUrl } from './urduFont';

export { copyLabelFor, genericDocToDoc, txnToDoc } from '../../../src/shared/printing/toPrintDoc';
export type { GenericDoc, GenericDocItem, TxnDocInput, TxnRow } from '../../../src/shared/printing/toPrintDoc';
export type { PrintHtmlPage };

/** Whether documents print on a roll by default. */
export const isThermalTemplate = (settings = getSettings()): boolean => printsOnRoll(settings);

/** A document as a whole page in the shop's template. Fails when the shop's logo or signature can't be read. */
export async function renderTxnPrintHtml(doc: PrintDoc, options: { title?: string; copyLabel?: string } = {}): Promise<PrintHtmlPage> {
  const settings = getSettings();
  // Must come first, as the step below embeds the addresses found here. An error here stops the
  // document.
  const images = await printImagesOf(settings);
  const qrText = taxQrValue(settings, doc);
  // These run side by side. A picture that can't be fetched, a tax code that can't be drawn or a
  // missing font leaves an empty value instead of stopping the print.
  const [logoDataUrl, signatureDataUrl, taxQrDataUrl, fontDataUrl] = await Promise.all([
    embedded(images.logoDataUrl),
    embedded(images.signatureDataUrl),
    qrText === null ? null : generateQrCode(qrText, { width: TAX_QR_WIDTH }).catch(() => null),
    urduFontDataUrl(),
  ]);
  return printPage(settings, doc, { logoDataUrl, signatureDataUrl, taxQrDataUrl }, { ...options, fontDataUrl });
}
