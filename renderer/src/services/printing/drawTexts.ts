import { DRAWN_LINE_HEIGHT, type DrawTexts, type DrawnText } from '#shared/printing/escpos/drawnText';
import { DOTS_PER_CHARACTER, type Picture } from '#shared/printing/escpos/raster';
import { FONTS, html, urduFont, type Html } from '#shared/printing/html';
import { openHiddenFrame } from './hiddenFrame';
import { urduFontDataUrl } from './urduFont';

/** In dots. Letters of this size are about as high as the printer's own, with room for the marks above and below. */
const FONT_SIZE = 27;
/** How far a line moves down, so that it stands more level with the printer's own text beside it. */
const LOWER = 5;

/** Draws texts for a receipt, one below the other on one page, in the direction that each is read. */
export const drawTexts: DrawTexts = async (texts) => {
  const font = await urduFontDataUrl();
  const page = html`<!doctype html>${font && urduFont(font)}
    <style>
      body { margin: 0 }
      p { margin: 0; font: ${FONT_SIZE}px/${DRAWN_LINE_HEIGHT}px ${FONTS}; white-space: pre-wrap; overflow-wrap: anywhere; unicode-bidi: plaintext; transform: translateY(${LOWER}px) }
    </style>
    <body>${texts.map(paragraph)}</body>`;
  const width = Math.max(...texts.map(widthOf));
  const { image, places } = await asImage(page.markup, width);
  return texts.map((text, index) => cutOut(image, widthOf(text), places[index] ?? { top: 0, height: 0 }));
};

const widthOf = ({ width }: DrawnText): number => width * DOTS_PER_CHARACTER;

const paragraph = (text: DrawnText): Html =>
  html`<p style="width: ${widthOf(text)}px; text-align: ${text.align}; font-weight: ${text.bold ? 700 : 400}; font-style: ${text.italic ? 'italic' : 'normal'}">${text.text}</p>`;

interface Place {
  top: number;
  height: number;
}

/** A page can be drawn on a canvas only as an SVG picture, whose height has to be known first. */
async function asImage(page: string, width: number): Promise<{ image: HTMLImageElement; places: Place[] }> {
  const frame = await openHiddenFrame(page, { width: `${width}px`, height: '1px', visibility: 'hidden' });
  try {
    const content = frame.contentDocument;
    if (!content) throw cannotDraw();
    await content.fonts.ready;
    const height = content.body.offsetHeight;
    const places = Array.from(content.querySelectorAll('p'), ({ offsetTop, offsetHeight }) => ({
      top: offsetTop,
      height: offsetHeight,
    }));
    const markup = new XMLSerializer().serializeToString(content.documentElement).replace(NOT_IN_XML, '');
    const image = new Image();
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${markup}</foreignObject></svg>`;
    image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
    await image.decode().catch((cause: unknown) => {
      throw cannotDraw(cause);
    });
    return { image, places };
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

const cutOut = (image: HTMLImageElement, width: number, { top, height }: Place): Picture => ({
  width,
  height,
  scaledTo() {
    const canvas = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    if (!canvas) throw cannotDraw();
    canvas.drawImage(image, 0, -top);
    return canvas.getImageData(0, 0, width, height).data;
  },
});
