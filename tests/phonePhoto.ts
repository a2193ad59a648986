import type { Page } from 'playwright-core';

/** Where a JPEG file says that the phone was held upright, so that its rows run from top to bottom of the picture. */
const HELD_UPRIGHT = Buffer.from(
  'ffe10022' + '457869660000' + '49492a0008000000' + '0100' + '120103000100000006000000' + '00000000',
  'hex',
);

/** A photo of 12 megapixels as a phone takes it, red in its upper right corner when it is shown upright. */
export async function takePhoto(page: Page): Promise<Buffer> {
  const address = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(4000, 3000);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('This browser draws no pictures.');
    // Many small patches make the file as heavy as a photo of a real street.
    for (let patch = 0; patch < 60_000; patch++) {
      context.fillStyle = `hsl(${patch % 360} 70% ${30 + (patch % 50)}%)`;
      context.fillRect((patch * 7919) % 4000, (patch * 104_729) % 3000, 60, 60);
    }
    context.fillStyle = 'red';
    context.fillRect(0, 0, 1500, 1200);
    const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 });
    return new Promise<string>((resolve) => {
      const reader = new FileReader();
      reader.onload = () => resolve(String(reader.result));
      reader.readAsDataURL(photo);
    });
  });
  const jpeg = Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
  return Buffer.concat([jpeg.subarray(0, 2), HELD_UPRIGHT, jpeg.subarray(2)]);
}
