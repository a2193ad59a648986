import { SERVICES } from '../../../src/bridge/services';
import type { PrintImages } from '../../../src/shared/printing/printModel';
import type { ScreenSettings } from '../../../src/shared/settings/settings';
import { API_BASE_URL } from '../account/client';
import { dataUrlOf } from '../files/dataUrl';
import { resolveStoredImage } from '../files/storedImages';
import { printLogoRef, printSignatureRef } from '../settings/settingsStore';

/** The shop's logo and signature. Fails when a stored one can't be read. */
export async function printImagesOf(settings: Pick<ScreenSettings, 'print' | 'vals'>): Promise<PrintImages> {
  const references = [printLogoRef(settings), printSignatureRef(settings)];
  const [logoDataUrl, signatureDataUrl] = (await Promise.all(references.map(resolveStoredImage))).map(readable);
  return { logoDataUrl, signatureDataUrl };
}

/** The cloud service shows its pictures to any page, but lets none read their dots. The host may. */
const readable = (address: string | null): string | null =>
  globalThis.api && API_BASE_URL && address?.startsWith(`${API_BASE_URL}/`) ? SERVICES.cloud + address.slice(API_BASE_URL.length) : address;

/** A picture of the web as one that a page carries in itself, since a page that prints reaches nothing else. Null when the web doesn't give it. */
export async function embedded(address: string | null | undefined): Promise<string | null> {
  if (!address || address.startsWith('data:')) return address ?? null;
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(5000) });
    return answer.ok ? await dataUrlOf(await answer.blob()) : null;
  } catch {
    return null;
  }
}
