import { useEffect, useState } from 'react';
import { API_BASE_URL } from '../account';

/** Where the browser finds a stored picture. Nothing for a reference that leads nowhere. */
async function addressOf(reference: string): Promise<string | undefined> {
  if (reference.startsWith('/uploads/')) return API_BASE_URL + reference;
  if (/^(data:|https?:)/i.test(reference)) return reference;
  return (await globalThis.api?.files.readStoredImageAsDataUrl(reference)) ?? undefined;
}

/** The address of a stored picture, once it is known. */
export function useStoredImage(reference: string | null | undefined): string | undefined {
  const [found, setFound] = useState<{ reference: string; address: string | undefined }>();
  useEffect(() => {
    if (!reference) return undefined;
    let current = true;
    const show = (address?: string): void => {
      if (current) setFound({ reference, address });
    };
    addressOf(reference).then(show, () => show());
    return () => {
      current = false;
    };
  }, [reference]);
  return found?.reference === reference ? found?.address : undefined;
}

/** Keeps a picture that was chosen in the page, and answers the reference to store with the record. */
export async function storePicture(file: File, category: string): Promise<string> {
  const dataUrl = await new Promise<string>((done, fail) => {
    const reader = new FileReader();
    reader.onload = () => done(String(reader.result));
    reader.onerror = () => fail(reader.error ?? new Error(`"${file.name}" can't be read.`));
    reader.readAsDataURL(file);
  });
  const { api } = globalThis;
  if (!api) return dataUrl;
  return (await api.files.saveStoredImage(dataUrl.slice(dataUrl.indexOf(',') + 1), file.name, category)).fileName;
}
