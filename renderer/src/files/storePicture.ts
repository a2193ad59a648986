import type { StoredImageRef } from '../../../src/shared/images/storedImageRef';

/** Keeps a picture that was chosen in the page, and answers the reference to store with the record. */
export async function storePicture(file: File, category: string): Promise<StoredImageRef> {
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
