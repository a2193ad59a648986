import { isBeyondCodePage437, printable, toCodePage437 } from './codePage437';
import { DRAWN_LINE_HEIGHT, placesOf, type Align, type DrawTexts, type DrawnText, type Place } from './drawnText';
import { OPEN_DRAWER } from './jobs';
import { DOTS_PER_CHARACTER, toRaster, type Picture } from './raster';

export interface TextStyle {
  align?: Align;
  bold?: boolean;
  italic?: boolean;
}

/** A picture by its address, as wide as this share of a line. */
export interface PlacedPicture {
  url: string;
  share: number;
  align: Align;
}

/** Columns of text on one line. Their widths add up to the line's. */
export interface Cell {
  text: string;
  width: number;
  align: Align;
}

const ESC = 0x1b;
const GS = 0x1d;
const LINE_END = [0x0a, 0x0d];
/** Lines as high as a character, so that no gap parts the two halves of a drawn line. */
const CLOSE_LINES = [ESC, 0x33, DRAWN_LINE_HEIGHT / 2];
const USUAL_LINES = [ESC, 0x32];
/** A picture on a line of text, 24 dots high. Its width in dots follows. */
const DOTS = [ESC, 0x2a, 33];
/** The blade sits up to 2 cm above the print head, and a line is 4 mm high. */
const LINES_TO_BLADE = 5;
const RULE = '─';
const JUSTIFY: Record<Align, number> = { left: 0, center: 1, right: 2 };

type LoadImage = (source: string) => Promise<Picture>;

/** What turns pictures, and texts that the printer has no letters for, into dots. */
export interface Pictures {
  loadImage: LoadImage;
  drawTexts: DrawTexts;
}

/** A line with text that has to be drawn before it can be sent. */
interface UndrawnLine {
  cells: readonly Cell[];
  bold: boolean;
  italic: boolean;
}

/** Writes ESC/POS in lines of `columns` characters. Only text without letters in the printer is sent as pictures. */
export class EscPosEncoder {
  private readonly parts: (readonly number[] | UndrawnLine | PlacedPicture)[] = [];
  private bold = false;
  private italic = false;
  private hasText = false;

  constructor(readonly columns: number) {}

  /** Resets the printer, as an earlier job may have changed its settings. */
  initialize(): void {
    this.parts.push([ESC, 0x40, 0x1c, 0x2e, ESC, 0x4d, 0]);
  }

  /** Text that is too long goes on in the next line. */
  line(text = '', { align = 'left', ...style }: TextStyle = {}): void {
    if (isBeyondCodePage437(text)) this.row([{ text, width: this.columns, align }], style);
    else
      for (const line of wrap(text, this.columns))
        this.write(align === 'left' ? line : pad(line, this.columns, align).trimEnd(), style);
  }

  rule(): void {
    this.write(RULE.repeat(this.columns), {});
  }

  /** Each cell's text stays in its own columns. */
  row(cells: readonly Cell[], style: TextStyle): void {
    if (cells.some(({ text }) => isBeyondCodePage437(text))) {
      this.setStyle(style);
      this.parts.push({ cells, bold: this.bold, italic: this.italic });
      return;
    }
    const lines = linesOf(cells);
    for (let index = 0; index < lines.length; index++) this.write(lines[index] ?? '', style);
  }

  picture(picture: PlacedPicture): void {
    this.parts.push(picture);
  }

  /** Cuts below the last line. */
  cut(): void {
    this.parts.push([ESC, 0x64, LINES_TO_BLADE, GS, 0x56, 0]);
  }

  openDrawer(): void {
    this.parts.push([...OPEN_DRAWER]);
  }

  async encode({ loadImage, drawTexts }: Pictures): Promise<Uint8Array> {
    const texts = this.parts.flatMap((part) => ('cells' in part ? drawnTextsOf(part) : []));
    const drawn = texts.length > 0 ? await drawTexts(texts) : [];
    const parts: (readonly number[] | Uint8Array)[] = [];
    for (const part of this.parts) {
      if ('cells' in part) parts.push(drawnLine(part, drawn.splice(0, drawnTextsOf(part).length)));
      else if ('url' in part) parts.push(...(await this.image(part, loadImage)));
      else parts.push(part);
    }
    const bytes = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
    let end = 0;
    for (const part of parts) {
      bytes.set(part, end);
      end += part.length;
    }
    return bytes;
  }

  /** If the picture can't be loaded or drawn, the receipt prints without it. */
  private async image({ url, share, align }: PlacedPicture, loadImage: LoadImage): Promise<(number[] | Uint8Array)[]> {
    try {
      const { width, height, bits } = toRaster(await loadImage(url), this.columns, share);
      return [
        [ESC, 0x61, JUSTIFY[align], GS, 0x76, 0x30, 0, ...lowByteFirst(width / 8), ...lowByteFirst(height)],
        bits,
        [ESC, 0x61, JUSTIFY.left],
      ];
    } catch {
      return [];
    }
  }

  private write(line: string, style: TextStyle): void {
    this.setStyle(style);
    // Some printers have another sign in the place of the space that doesn't break.
    this.parts.push(toCodePage437(line.replaceAll('\u00A0', ' ')), LINE_END);
  }

  private setStyle({ bold = false, italic = false }: TextStyle): void {
    if (!this.hasText) this.parts.push([ESC, 0x74, 0]);
    this.hasText = true;
    if (bold !== this.bold) this.parts.push([ESC, 0x45, Number(bold)]);
    if (italic !== this.italic) this.parts.push([ESC, 0x34, Number(italic)]);
    this.bold = bold;
    this.italic = italic;
  }
}

const drawnTextsOf = ({ cells, bold, italic }: UndrawnLine): DrawnText[] =>
  cells
    .filter(({ text }) => isBeyondCodePage437(text))
    .map((cell) => ({ ...cell, text: paragraphsOf(cell.text).join('\n'), bold, italic }));

/** Two lines of the printer for each line of the pictures. The other cells' text stands in the lower one. */
function drawnLine({ cells }: UndrawnLine, pictures: Picture[]): number[] {
  const columns = cells.map((cell): { width: number; lines: readonly Place[][] } => {
    const picture = isBeyondCodePage437(cell.text) && pictures.shift();
    return {
      width: cell.width,
      lines: picture ? placesOf(picture) : linesOf([cell]).flatMap((line) => [[], [...line]]),
    };
  });
  const bytes = [...CLOSE_LINES];
  for (let line = 0; line < Math.max(...columns.map(({ lines }) => lines.length)); line++) {
    const places = columns.flatMap(({ width, lines }) =>
      Array.from({ length: width }, (_, place) => lines[line]?.[place] ?? ' '),
    );
    bytes.push(...toBytes(places), ...LINE_END);
  }
  return [...bytes, ...USUAL_LINES];
}

/** Neighbouring dots go out as one picture. Blank places at the end of the line aren't sent. */
function toBytes(places: readonly Place[]): number[] {
  const used = places.slice(0, places.findLastIndex((place) => place !== ' ') + 1);
  const bytes: number[] = [];
  for (let start = 0, end = 0; start < used.length; start = end) {
    const isText = typeof used[start] === 'string';
    while (end < used.length && (typeof used[end] === 'string') === isText) end++;
    const run = used.slice(start, end);
    if (isText) bytes.push(...toCodePage437(run.join('')));
    else
      bytes.push(...DOTS, ...lowByteFirst(run.length * DOTS_PER_CHARACTER), ...run.flatMap((dots) => dots as number[]));
  }
  return bytes;
}

/** The cells side by side, in as many lines as the longest needs. */
function linesOf(cells: readonly Cell[]): string[] {
  const wrapped = cells.map(({ text, width }) => wrap(text, width));
  return Array.from({ length: Math.max(...wrapped.map((lines) => lines.length)) }, (_, line) =>
    cells.map(({ width, align }, cell) => pad(wrapped[cell]?.[line] ?? '', width, align)).join(''),
  );
}

/** Of blank lines in a row only the first, or a name that looks right on every screen could empty the paper roll. */
const paragraphsOf = (text: string): string[] =>
  text
    .split(/\r\n|\r|\n/)
    .filter((line, at, all) => at === 0 || [line, all[at - 1] ?? ''].some((one) => printable(one).trim() !== ''));

/** Breaks between words, and inside a word only when it is longer than a whole line. */
function wrap(text: string, width: number): string[] {
  return paragraphsOf(text).flatMap((paragraph) => {
    const lines: string[] = [];
    let rest = printable(paragraph).trimEnd();
    while (rest.length > width) {
      const wordEnd = rest.lastIndexOf(' ', width);
      const end = rest.slice(0, wordEnd + 1).trim() ? wordEnd : width;
      lines.push(rest.slice(0, end).trimEnd());
      rest = rest.slice(end).trimStart();
    }
    return [...lines, rest];
  });
}

function pad(text: string, width: number, align: Align): string {
  const before = { left: 0, center: Math.floor((width - text.length) / 2), right: width - text.length }[align];
  return text.padStart(text.length + before).padEnd(width);
}

const lowByteFirst = (value: number): number[] => [value & 0xff, value >> 8];
