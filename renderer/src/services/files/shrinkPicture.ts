import { askWorker } from '#device/askWorker';
import { base64In, dataUrlOf } from './dataUrl';
import type { PickedFile } from './pickFiles';
import type { LargePicture } from './smallerPicture';

/** The picture with no side longer than this. Fails with a sentence for a file that shows nothing. */
export async function shrinkPicture(file: PickedFile, longestSide: number): Promise<PickedFile> {
  const begin = () => new Worker(new URL('./pictureWorker.ts', import.meta.url), { type: 'module' });
  const job: LargePicture = { base64Data: file.base64Data, longestSide };
  const smaller = await askWorker<Blob | null>(begin, job, CANT_START);
  if (!smaller) return file;
  const format = smaller.type.replace('image/', '');
  return { path: `picture.${format}`, format, base64Data: base64In(await dataUrlOf(smaller)) };
}

const CANT_START = "Pictures can't be prepared right now. Start TAVO again, then choose the picture once more.";
