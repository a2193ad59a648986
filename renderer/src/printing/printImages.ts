import type { PrintImages } from '../../../src/shared/printing/printModel';
import type { ScreenSettings } from '../../../src/shared/settings/settings';
import { resolveStoredImage } from '../files/storedImages';
import { printLogoRef, printSignatureRef } from '../settings/settingsStore';

/** The shop's logo and signature. Fails when a stored one can't be read. */
export async function printImagesOf(settings: Pick<ScreenSettings, 'print' | 'vals'>): Promise<PrintImages> {
  const [logoDataUrl, signatureDataUrl] = await Promise.all([resolveStoredImage(printLogoRef(settings)), resolveStoredImage(printSignatureRef(settings))]);
  return { logoDataUrl, signatureDataUrl };
}

/** A picture of the web as one that a page carries in itself, since a page that prints reaches nothing else. Null when the web doesn't give it. */
export async function embedded(address: string | null | undefined): Promise<string | null> {
  if (!address || address.startsWith('data:')) return address ?? null;
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(5000) });
    return answer.ok ? await toDataUrl(await answer.blob()) : null;
  } catch {
    return null;
  }
}

const toDataUrl = (blob: Blob): Promise<string> =>
  new Promise((done, fail) => {
    const reader = new FileReader();
    reader.onload = () => done(String(reader.result));
    reader.onerror = () => fail(reader.error ?? new Error("The picture can't be read."));
    reader.readAsDataURL(blob);
  });
