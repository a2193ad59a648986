import type { StoredImageRef } from '#shared/images/storedImageRef';
import { base64In, dataUrlOf } from './dataUrl';

/** Keeps a picture that was chosen in the page, and answers the reference to store with the record. */
export async function storePicture(file: File, category: string): Promise<StoredImageRef> {
  const dataUrl = await dataUrlOf(file);
  const { api } = globalThis;
  if (!api) return dataUrl;
  return (await api.files.saveStoredImage(base64In(dataUrl), file.name, category)).fileName;
}
