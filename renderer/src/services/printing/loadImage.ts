/*
 * Decodes a picture in the page and returns its natural size with a function that redraws it at
 * any other size.
 */
import type { Picture } from '#shared/printing/escpos/raster';

/** Loads a picture for a receipt printer from a data URL. */
export async function loadImage(source: string): Promise<Picture> {
  const image = new Image();
  image.src = source;
  await image.decode().catch((cause: unknown) => {
    throw new Error('Failed to load company logo for printing', { cause });
  });
  return {
    width: image.naturalWidth,
    height: image.naturalHeight,
    scaledTo(width, height) {
      const canvas = new OffscreenCanvas(width, height).getContext('2d');
      if (!canvas) throw new Error('This browser draws no pictures');
      canvas.imageSmoothingQuality = 'high';
      canvas.drawImage(image, 0, 0, width, height);
      // The pixels come row by row, four bytes each (red, green, blue, alpha), so 2 by 3 pixels
      // give 24 bytes.
      return canvas.getImageData(0, 0, width, height).data;
    },
  };
}
