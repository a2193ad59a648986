import { useLoaded } from '#kit/page/useLoaded';
import type { StoredImageRef } from '#shared/images/storedImageRef';
import { API_BASE_URL } from '../cloud/client';
import { pickImage, type PickedFile } from './pickFiles';
import { shrinkPicture } from './shrinkPicture';

/** The address under which the page can show a stored picture, if there is one. Fails if it can't be read. */
export async function resolveStoredImage(reference: StoredImageRef | null | undefined): Promise<string | null> {
  if (!reference) return null;
  // Only without a host does a record hold the picture itself. Any other is a drawing that somebody has made by hand.
  if (reference.startsWith('data:')) return globalThis.api ? null : reference;
  if (/^https?:/i.test(reference)) return reference;
  if (reference.startsWith('/uploads/')) return API_BASE_URL + reference;
  const address = await globalThis.api?.files.readStoredImageAsDataUrl(reference);
  return address && (await isDrawnInTime(address)) ? address : null;
}

/** Twice what the cameras of most phones take. */
const MOST_DOTS = 100_000_000;

/** A small file can hold a picture so large that the till stands still. The browser tells its size without drawing it. */
async function isDrawnInTime(address: string): Promise<boolean> {
  if (!globalThis.Image) return true;
  const picture = new Image();
  const isRead = new Promise((done) => (picture.onload = picture.onerror = done));
  picture.src = address;
  await isRead;
  return picture.naturalWidth * picture.naturalHeight <= MOST_DOTS;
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
export async function pickStoredImage(kind: PictureKind): Promise<StoredImageRef | null> {
  const file = await pickImage();
  return file && keepPicture(file, kind);
}

/** Stores a chosen picture, no larger than it is ever shown. Fails for a file that shows nothing. */
export const keepPicture = async (file: PickedFile, kind: PictureKind): Promise<StoredImageRef | null> =>
  saveStoredImage(await shrinkPicture(file, LONGEST_SIDE[kind]), kind);

/** No printer prints a logo or a signature with more dots than this. */
export const PRINTED_SIDE = 800;

/** An item's picture is also shown as large as the window allows. */
const LONGEST_SIDE = { product: 1200, logo: PRINTED_SIDE, companyLogo: PRINTED_SIDE, signature: PRINTED_SIDE };

type PictureKind = keyof typeof LONGEST_SIDE;

/** `resolveStoredImage` for a view, which is drawn again once the address is known. */
export const useStoredImage = (reference: StoredImageRef | null | undefined): string | null =>
  useLoaded(reference, resolveStoredImage) ?? null;
