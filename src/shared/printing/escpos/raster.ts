/** A picture in printer's dots, eight to a byte, the leftmost in the highest bit. The width is a multiple of 8. */
interface Raster {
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

export const DOTS_PER_CHARACTER = 12;

/** Rounds to the nearest multiple of 8, which is at least 8. */
const roundTo8 = (dots: number): number => Math.max(8, Math.round(dots / 8) * 8);

/** The width in dots of a line of text. */
const printableWidth = (columns: number): number => Math.floor((columns * DOTS_PER_CHARACTER) / 8) * 8;

/**
 * The picture in black and white, as wide as the given share of a line of text, in its own proportions. No picture is taller than
 * the line is wide.
 */
export function toRaster(picture: Picture, columns: number, share: number): Raster {
  const line = printableWidth(columns);
  const proportion = picture.height / (picture.width || 1);
  const width = Math.min(line * share, line / proportion);
  return inBlackAndWhite(picture, Math.min(line, roundTo8(width)), roundTo8(width * proportion));
}

function inBlackAndWhite(picture: Picture, width: number, height: number): Raster {
  const dots = picture.scaledTo(width, height);
  const bits = new Uint8Array((width / 8) * height);
  for (let dot = 0; dot < width * height; dot++) {
    if (isDark(dots, dot * 4)) bits[dot >> 3] = (bits[dot >> 3] ?? 0) | (0x80 >> (dot & 7));
  }
  return { width, height, bits };
}

/** Whether a dot is dark once it is laid over white paper, which shows through where the dot is transparent. */
export function isDark(dots: ArrayLike<number>, at: number): boolean {
  const [red = 0, green = 0, blue = 0, opacity = 0] = [dots[at], dots[at + 1], dots[at + 2], dots[at + 3]];
  const luminance = 0.299 * red + 0.587 * green + 0.114 * blue;
  return 255 + ((luminance - 255) * opacity) / 255 < 128;
}
