import { isBeyondCodePage437, printable, toCodePage437 } from './codePage437';
import type { Raster } from './raster';

export type Align = 'left' | 'center' | 'right';

interface TextStyle {
  align?: Align;
  bold?: boolean;
  italic?: boolean;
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
/** The blade sits up to 2 cm above the print head, and a line is 4 mm high. */
const LINES_TO_BLADE = 5;
const RULE = '─';
const JUSTIFY: Record<Align, number> = { left: 0, center: 1, right: 2 };

/** Writes ESC/POS, the language of receipt printers, in lines of `columns` characters. */
export class EscPosEncoder {
  private readonly parts: (readonly number[] | Uint8Array)[] = [];
  private bold = false;
  private italic = false;
  private hasText = false;
  private lacksLetters = false;

  constructor(readonly columns: number) {}

  /**
   * Resets the printer, as an earlier job may have changed its settings, and selects single-byte characters in the
   * normal font.
   */
  initialize(): void {
    this.parts.push([ESC, 0x40, 0x1c, 0x2e, ESC, 0x4d, 0]);
  }

  /** Text that is too long goes on in the next line. */
  line(text = '', { align = 'left', ...style }: TextStyle = {}): void {
    this.lacksLetters ||= isBeyondCodePage437(text);
    for (const line of wrap(text, this.columns))
      this.write(align === 'left' ? line : pad(line, this.columns, align).trimEnd(), style);
  }

  rule(): void {
    this.write(RULE.repeat(this.columns), {});
  }

  /** Each cell's text stays in its own columns. */
  row(cells: readonly Cell[], style: TextStyle = {}): void {
    this.lacksLetters ||= cells.some(({ text }) => isBeyondCodePage437(text));
    const wrapped = cells.map(({ text, width }) => wrap(text, width));
    for (let index = 0; index < Math.max(...wrapped.map((lines) => lines.length)); index++) {
      this.write(
        cells.map(({ width, align }, cell) => pad(wrapped[cell]?.[index] ?? '', width, align)).join(''),
        style,
      );
    }
  }

  image({ width, height, bits }: Raster, align: Align): void {
    this.parts.push(
      [ESC, 0x61, JUSTIFY[align], GS, 0x76, 0x30, 0, ...lowByteFirst(width / 8), ...lowByteFirst(height)],
      bits,
      [ESC, 0x61, JUSTIFY.left],
    );
  }

  /** Cuts below the last line. */
  cut(): void {
    this.parts.push([ESC, 0x64, LINES_TO_BLADE, GS, 0x56, 0]);
  }

  /** Whether the printer has all the characters of the text so far. */
  isLegible(): boolean {
    return !this.lacksLetters;
  }

  encode(): Uint8Array {
    const bytes = new Uint8Array(this.parts.reduce((length, part) => length + part.length, 0));
    let end = 0;
    for (const part of this.parts) {
      bytes.set(part, end);
      end += part.length;
    }
    return bytes;
  }

  private write(line: string, { bold = false, italic = false }: TextStyle): void {
    if (!this.hasText) this.parts.push([ESC, 0x74, 0]);
    this.hasText = true;
    if (bold !== this.bold) this.parts.push([ESC, 0x45, Number(bold)]);
    if (italic !== this.italic) this.parts.push([ESC, 0x34, Number(italic)]);
    this.bold = bold;
    this.italic = italic;
    this.parts.push(toCodePage437(line), LINE_END);
  }
}

/** Breaks between words, and inside a word only when it is longer than a whole line. */
function wrap(text: string, width: number): string[] {
  return text.split(/\r\n|\r|\n/).flatMap((paragraph) => {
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
