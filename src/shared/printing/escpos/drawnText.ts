import { DOTS_PER_CHARACTER, isDark, type Picture } from './raster';

export type Align = 'left' | 'center' | 'right';

/** A text with letters that the printer lacks. It is drawn in a column of this many characters. */
export interface DrawnText {
  text: string;
  width: number;
  align: Align;
  bold: boolean;
  italic: boolean;
}

/** Draws each text as wide as its column, in lines of `DRAWN_LINE_HEIGHT` if it is too long for one. */
export type DrawTexts = (texts: readonly DrawnText[]) => Promise<Picture[]>;

/** The height of a character, and of the pictures that can stand beside characters on one line. */
const STRIP_HEIGHT = 24;
/** Urdu needs more height than a line of the printer's own letters has, so it takes two of them. */
export const DRAWN_LINE_HEIGHT = 2 * STRIP_HEIGHT;

/** What stands in the place of one character: a character, or dots, column by column and three bytes each. */
export type Place = string | number[];

/** The picture as lines of characters' places. A blank place is a space, which is the shortest thing to send. */
export function placesOf(picture: Picture): Place[][] {
  const { width, height } = picture;
  const dots = picture.scaledTo(width, height);
  const byteAt = (x: number, top: number): number => {
    let byte = 0;
    for (let y = top; y < top + 8; y++) byte = byte * 2 + Number(isDark(dots, (y * width + x) * 4));
    return byte;
  };
  const placeAt = (left: number, top: number): Place => {
    const bytes = Array.from({ length: DOTS_PER_CHARACTER * 3 }, (_, index) =>
      byteAt(left + Math.floor(index / 3), top + (index % 3) * 8),
    );
    return bytes.some((byte) => byte !== 0) ? bytes : ' ';
  };
  return Array.from({ length: height / STRIP_HEIGHT }, (_line, strip) =>
    Array.from({ length: width / DOTS_PER_CHARACTER }, (_place, column) =>
      placeAt(column * DOTS_PER_CHARACTER, strip * STRIP_HEIGHT),
    ),
  );
}
