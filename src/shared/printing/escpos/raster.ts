/** A picture in printer's dots, eight to a byte, the leftmost in the highest bit. The width is a multiple of 8. */
export interface Raster {
  width: number;
  height: number;
  bits: Uint8Array;
}

/** A picture that has been loaded, at its natural size. */
export interface Picture {
  width: number;
  height: number;
  /** Red, green, blue and opacity of each dot, row by row. */
  scaledTo(width: number, height: number): ArrayLike<number>;
}

const DOTS_PER_CHARACTER = 12;
const BAND_HEIGHT = 48;

/** Rounds to the nearest multiple of 8, which is at least 8. */
const roundTo8 = (dots: number): number => Math.max(8, Math.round(dots / 8) * 8);

/** The width in dots of a line of text. */
export const printableWidth = (columns: number): number => Math.floor((columns * DOTS_PER_CHARACTER) / 8) * 8;

/** The picture in black and white, as wide as the given share of a line of text, in its own proportions. */
export function toRaster(picture: Picture, columns: number, share: number): Raster {
  const width = Math.min(printableWidth(columns), roundTo8(Math.round(printableWidth(columns) * share)));
  return inBlackAndWhite(picture, width, roundTo8(Math.round((width * picture.height) / (picture.width || 1))));
}

export function inBlackAndWhite(picture: Picture, width: number, height: number): Raster {
  const dots = picture.scaledTo(width, height);
  const bits = new Uint8Array((width / 8) * height);
  for (let dot = 0; dot < width * height; dot++) {
    if (isDark(dots, dot * 4)) bits[dot >> 3] = (bits[dot >> 3] ?? 0) | (0x80 >> (dot & 7));
  }
  return { width, height, bits };
}

/**
 * Cuts a picture into pieces that print one below the other, because small printers have too little memory for a whole
 * one. Blank rows get pieces of their own, and each piece is only as wide as what is drawn on it: sending white space
 * over a slow cable takes time.
 */
export function bandsOf({ width, height, bits }: Raster): Raster[] {
  const rows = Array.from({ length: height }, (_, row) => bits.subarray((row * width) / 8, ((row + 1) * width) / 8));
  const drawn = rows.map((row) => row.findLastIndex((byte) => byte !== 0) + 1);
  const bands: Raster[] = [];
  for (let top = 0, end = 0; top < height; top = end) {
    while (end < height && end - top < BAND_HEIGHT && (drawn[end] === 0) === (drawn[top] === 0)) end++;
    const bytes = Math.max(1, ...drawn.slice(top, end));
    bands.push({
      width: bytes * 8,
      height: end - top,
      bits: Uint8Array.from(rows.slice(top, end).flatMap((row) => [...row.subarray(0, bytes)])),
    });
  }
  return bands;
}

/** Whether a dot is dark once it is laid over white paper, which shows through where the dot is transparent. */
function isDark(dots: ArrayLike<number>, at: number): boolean {
  const [red = 0, green = 0, blue = 0, opacity = 0] = [dots[at], dots[at + 1], dots[at + 2], dots[at + 3]];
  const luminance = 0.299 * red + 0.587 * green + 0.114 * blue;
  return 255 + ((luminance - 255) * opacity) / 255 < 128;
}
