import { CLOUD_PATH } from '#bridge/services';
import { printLogoRef, printSignatureRef } from '#data/settings/settingsStore';
import { fetchWithKey } from '#device/pageKey';
import type { PrintDoc } from '#shared/printing/document';
import type { PrintImages } from '#shared/printing/printModel';
import { TAX_QR_WIDTH, taxQrValue } from '#shared/printing/taxQr';
import type { ScreenSettings } from '#shared/settings/settings';
import { API_BASE_URL } from '../cloud/client';
import { PRINTED_SIDE } from '../files/storedImages';
import { generateQrCode } from '../scanning/qrCode';
import { resolveShopPicture } from './shopPictures';

/** The shop's logo and signature, as data URLs. Fails when a stored one can't be read. */
export async function printImagesOf(settings: Pick<ScreenSettings, 'print' | 'vals'>): Promise<PrintImages> {
  const references = [printLogoRef(settings), printSignatureRef(settings)];
  const [logoDataUrl, signatureDataUrl] = await Promise.all(
    references.map(async (reference) => pictureAsDataUrl(await resolveShopPicture(reference ?? ''))),
  );
  return { logoDataUrl, signatureDataUrl };
}

/** The code that proves a sale to the tax authority. Null when the document gets none, or it can't be drawn. */
export async function taxQrImageOf(
  settings: Pick<ScreenSettings, 'taxIntegration'>,
  doc: PrintDoc,
): Promise<string | null> {
  const text = taxQrValue(settings, doc);
  return text === null ? null : drawTaxQr(text).catch(() => null);
}

export const drawTaxQr = (text: string): Promise<string> => generateQrCode(text, { width: TAX_QR_WIDTH });

/**
 * A picture as a data URL, for pages that can load nothing. Any page may show the cloud service's pictures, but only
 * the host may read their contents, so those are loaded through it.
 */
async function pictureAsDataUrl(address: string | null): Promise<string | null> {
  if (!globalThis.api || !API_BASE_URL || !address?.startsWith(`${API_BASE_URL}/`)) return copiedFromCanvas(address);
  const path = CLOUD_PATH + address.slice(API_BASE_URL.length);
  const picture = await fetchWithKey(path, { signal: AbortSignal.timeout(TIMEOUT_MS) })
    .then((answer) => answer.blob())
    .catch(() => undefined);
  if (!picture) return null;
  const local = URL.createObjectURL(picture);
  return copiedFromCanvas(local).finally(() => URL.revokeObjectURL(local));
}

const TIMEOUT_MS = 5000;

/**
 * Turns a picture of another site into a data URL, because a printed page can load nothing. Null when the picture can't
 * be loaded. The screens may show pictures of other sites but not fetch them, so it is copied from a canvas.
 */
async function copiedFromCanvas(address: string | null): Promise<string | null> {
  if (!address || address.startsWith('data:')) return address;
  const image = new Image();
  // Without the other site's permission, the canvas can't be read.
  image.crossOrigin = 'anonymous';
  image.src = address;
  try {
    await new Promise((done, fail) => {
      image.decode().then(done, fail);
      setTimeout(fail, TIMEOUT_MS);
    });
    const scale = Math.min(1, PRINTED_SIDE / Math.max(image.naturalWidth, image.naturalHeight));
    const canvas = document.createElement('canvas');
    canvas.width = Math.ceil(image.naturalWidth * scale);
    canvas.height = Math.ceil(image.naturalHeight * scale);
    canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL();
  } catch {
    return null;
  }
}
