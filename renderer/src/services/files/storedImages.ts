import { useEffect, useState } from 'react';
import type { StoredImageRef } from '#shared/images/storedImageRef';
import { API_BASE_URL } from '../cloud/client';
import { pickImage, type PickedFile } from './pickFiles';

/**
 * The address under which the page can show a stored picture; null when there is none. Fails when the picture can't be
 * read.
 */
export async function resolveStoredImage(reference: StoredImageRef | null | undefined): Promise<string | null> {
  if (!reference) return null;
  if (reference.startsWith('data:') || /^https?:/i.test(reference)) return reference;
  if (reference.startsWith('/uploads/')) return API_BASE_URL + reference;
  return (await globalThis.api?.files.readStoredImageAsDataUrl(reference)) ?? null;
}

/** Stores a picture and returns the reference that records keep of it. The category says what the picture shows. */
export async function saveStoredImage(
  file: PickedFile | null | undefined,
  category: string,
): Promise<StoredImageRef | null> {
  if (!file) return null;
  if (!globalThis.api) return `data:image/png;base64,${file.base64Data}`;
  return (await globalThis.api.files.saveStoredImage(file.base64Data, file.path ?? '', category)).fileName;
}

/** Lets the user choose a picture and keeps it; null when they choose none. Fails for a file that shows nothing. */
export async function pickStoredImage(category: string): Promise<StoredImageRef | null> {
  const file = await pickImage();
  if (!file) return null;
  const image = new Image();
  // The browser recognises a picture by its bytes, whatever type is named here.
  image.src = `data:image/png;base64,${file.base64Data}`;
  await image.decode().catch((cause: unknown) => {
    throw new Error("That file isn't a picture that TAVO can show. Choose a PNG or JPEG picture.", { cause });
  });
  return saveStoredImage(file, category);
}

/** `resolveStoredImage` for a view, which is drawn again once the address is known. */
export function useStoredImage(reference: StoredImageRef | null | undefined): string | null {
  const [found, setFound] = useState<{ reference: StoredImageRef; address: string | null }>();
  useEffect(() => {
    if (!reference) return undefined;
    let isCurrent = true;
    const show = (address: string | null): void => {
      if (isCurrent) setFound({ reference, address });
    };
    resolveStoredImage(reference).then(show, () => show(null));
    return () => {
      isCurrent = false;
    };
  }, [reference]);
  return found && found.reference === reference ? found.address : null;
}
