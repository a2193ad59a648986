import { base64ToBytes } from '#basics/base64';

export interface LargePicture {
  base64Data: string;
  /** The most pixels that either side may have. */
  longestSide: number;
}

/** A photo of the size that receipts and lists show takes less. */
const LIGHT_BYTES = 250_000;

/** How the formats begin that every till, printer page and service takes: PNG, JPEG, GIF and WebP. */
const TAKEN_EVERYWHERE = /^(iVBORw0KGgo|\/9j\/|R0lGOD|UklGR)/;

/** The picture in a smaller size; null when it is small already. Fails for a file that shows nothing. */
export async function smallerPicture({ base64Data, longestSide }: LargePicture): Promise<Blob | null> {
  const file = new Blob([base64ToBytes(base64Data)]);
  // A photo taken on its side is turned upright here, because the smaller file doesn't say how it was held.
  const picture = await createImageBitmap(file, { imageOrientation: 'from-image' });
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height));
  if (scale === 1 && file.size <= LIGHT_BYTES && TAKEN_EVERYWHERE.test(base64Data)) return null;

  const [width, height] = [picture.width, picture.height].map((side) => Math.max(1, Math.round(side * scale)));
  const canvas = new OffscreenCanvas(width ?? 1, height ?? 1);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This browser draws no pictures.');
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();

  const { data } = context.getImageData(0, 0, canvas.width, canvas.height);
  const isOpaque = data.every((value, place) => place % 4 !== 3 || value === 255);
  // PNG is the lightest for a drawn logo, and heavy for a photo. JPEG can't be transparent.
  const files = await Promise.all(
    ['image/png', isOpaque ? 'image/jpeg' : 'image/webp'].map((type) => canvas.convertToBlob({ type, quality: 0.85 })),
  );
  return files.reduce((best, next) => (next.size < best.size ? next : best));
}
