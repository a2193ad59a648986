import type { Picture } from '#shared/printing/escpos/raster';
import type { DrawReceipt } from '#shared/printing/escpos/receipt';
import { html, urduFont } from '#shared/printing/html';
import { thermalReceipt } from '#shared/printing/thermalReceipt';
import { openHiddenFrame } from './hiddenFrame';
import { urduFontDataUrl } from './urduFont';

/** Receipt printers have 8 dots to the millimetre. */
const DOTS_PER_PIXEL = 203 / 96;

/** A canvas of this height works in every browser. */
const PICTURE_HEIGHT = 4096;

/** Draws a receipt as it would print from a page. */
export const drawReceipt: DrawReceipt = async (model, width) => {
  const font = await urduFontDataUrl();
  const receipt = thermalReceipt({ ...model, showLogo: model.showLogo && model.logoUrl !== null }, true);
  const page = html`<!doctype html>${font && urduFont(font)}
    <body style="margin:0;zoom:${DOTS_PER_PIXEL}">
      ${receipt}
    </body>`;
  const { image, height } = await asImage(page.markup, width);
  const pictures: Picture[] = [];
  for (let top = 0; top < height; top += PICTURE_HEIGHT)
    pictures.push(cutOut(image, width, top, Math.min(PICTURE_HEIGHT, height - top)));
  return pictures;
};

/** A page can be drawn on a canvas only as an SVG picture, whose height has to be known first. */
async function asImage(page: string, width: number): Promise<{ image: HTMLImageElement; height: number }> {
  const frame = await openHiddenFrame(page, { width: `${width}px`, height: '1px', visibility: 'hidden' });
  try {
    const content = frame.contentDocument;
    if (!content) throw cannotDraw();
    await content.fonts.ready;
    const height = Math.ceil(content.documentElement.getBoundingClientRect().height);
    const markup = new XMLSerializer().serializeToString(content.documentElement).replace(NOT_IN_XML, '');
    const image = new Image();
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${markup}</foreignObject></svg>`;
    image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
    await image.decode().catch((cause: unknown) => {
      throw cannotDraw(cause);
    });
    return { image, height };
  } finally {
    frame.remove();
  }
}

const cannotDraw = (cause?: unknown): Error =>
  new Error("This browser can't draw the receipt. Open TAVO in Chrome, Edge or Chromium, and print it again.", {
    cause,
  });

/** Control characters and halves of characters, which would make the picture unreadable. */
const NOT_IN_XML = /(?![\t\n\r])[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu;

const cutOut = (image: HTMLImageElement, width: number, top: number, height: number): Picture => ({
  width,
  height,
  scaledTo() {
    const canvas = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    if (!canvas) throw cannotDraw();
    canvas.drawImage(image, 0, -top);
    return canvas.getImageData(0, 0, width, height).data;
  },
});
