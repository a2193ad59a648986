import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { codeOf } from '#basics/errors';
import { isMissing } from '#platform/files';
import type { StoredImageRef } from '#shared/images/storedImageRef';
import { isPlainObject } from '#shared/settings/merge';
import type { Log } from '../log';
import { assertRoomFor } from './receivedFiles';

const IMAGE_MIME_BY_EXT: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
};

/** In bytes. The screens make each picture smaller before they send it, and none is heavier then. */
const LARGEST_PICTURE = 6_000_000;

/** Item pictures, logos and signatures: one flat folder that backups take along. */
export const imagesDir = (dataFolder: string): string => join(dataFolder, 'images');

/** Stores a picture under a name of its own and answers the reference that records keep of it. */
export async function saveUploadedImage(
  folder: string,
  base64: string,
  sourcePath: string,
  category: string,
  now: number,
  log: Log,
): Promise<{ fileName: StoredImageRef }> {
  if (!/^[A-Za-z0-9]+$/.test(category))
    throw new Error("The picture can't be stored: its kind may hold only letters and digits.");
  await mkdir(folder, { recursive: true });
  const bytes = Buffer.from(base64, 'base64');
  if (bytes.length > LARGEST_PICTURE) throw new Error('That picture is too large. Choose a smaller one.');
  await assertRoomFor(bytes.length, folder, folder);
  const name = await writeUnderFreeName(folder, category, now, extensionOf(sourcePath), bytes);
  const fileName = category === 'product' ? `/products/${name}` : name;
  log.info({ fileName }, `upload: saved ${category} image`);
  return { fileName };
}

/** The picture behind a reference as a data URL, or null when there is none. */
export async function readUploadedImageAsDataUrl(
  folder: string,
  reference: StoredImageRef | null | undefined,
  log: Log,
): Promise<string | null> {
  const name = lastPart(reference ?? '');
  if (!name || name === '.' || name === '..') return null;
  try {
    const bytes = await readFile(join(folder, name));
    return `data:${IMAGE_MIME_BY_EXT[extname(name).toLowerCase()] ?? 'image/png'};base64,${bytes.toString('base64')}`;
  } catch (error) {
    if (!isMissing(error)) log.warn({ err: error }, `Failed to read uploaded image "${name}"`);
    return null;
  }
}

/** The files that tills share under the names that their records give them. */
export const sharedImages = (folder: string, log: Log) => ({
  readImage: (reference: StoredImageRef) => readUploadedImageAsDataUrl(folder, reference, log),
  hasImage: async (reference: StoredImageRef) => existsSync(join(folder, lastPart(reference))),
  async keepImage(reference: StoredImageRef, dataUrl: string): Promise<void> {
    const name = lastPart(reference);
    if (!Object.hasOwn(IMAGE_MIME_BY_EXT, extname(name).toLowerCase())) return;
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, name), Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64'));
  },
});

/** Two pictures of the same millisecond get two names: a name that is taken moves on to the next one. */
async function writeUnderFreeName(
  folder: string,
  category: string,
  now: number,
  extension: string,
  bytes: Uint8Array,
): Promise<string> {
  for (let time = now; ; time++) {
    const name = `${category}-${time}${extension}`;
    const path = join(folder, name);
    try {
      await writeFile(path, bytes, { flag: 'wx' });
      return name;
    } catch (error) {
      if (codeOf(error) === 'EEXIST') continue;
      await rm(path, { force: true });
      throw error;
    }
  }
}

function extensionOf(sourcePath: string): string {
  const name = lastPart(sourcePath);
  const dot = name.lastIndexOf('.');
  const extension =
    dot < 0
      ? ''
      : name
          .slice(dot)
          .toLowerCase()
          .replace(/[^a-z0-9.]/g, '');
  return extension === '' || extension === '.' ? '.png' : extension;
}

/** The files of the pictures that the shop's settings show. The texts of other groups may be anybody's, of any length. */
export function picturesIn(settings: unknown): string[] {
  const { vals, print } = isPlainObject(settings) ? settings : {};
  const values = [vals, print].flatMap((group) => (isPlainObject(group) ? Object.values(group) : []));
  return values.map((reference) => lastPart(String(reference)));
}

/** The reference may come from another operating system, so both kinds of slash count. */
export const lastPart = (path: string): string => basename(path.replaceAll('\\', '/'));
