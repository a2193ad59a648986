/** Some of what the printer has beyond ASCII. */
const UPPER: Record<number, string> = { 0x82: 'é', 0x9c: '£', 0xab: '½', 0xc4: '─', 0xf8: '°' };

const CHARACTER = { width: 12, height: 24 };

/**
 * What a receipt printer would put on its paper: a line of text, "[192 × 48 center]" for a picture, "✂" for a cut, and
 * "⏏" for each pulse to the cash drawer.
 * Bold text stands in asterisks and italic text in slashes, and "▒" for the dots of a drawn letter. An unknown command
 * fails.
 *
 * `drawn` holds the rows of dots on all lines that have some, one below the other, as wide as the line goes.
 */
export function printed(bytes: Uint8Array): { paper: string[]; pictures: string[][]; drawn: string[] } {
  const paper: string[] = [];
  const pictures: string[][] = [];
  const drawn: string[] = [];
  /** The rows of dots on the line that is being printed. */
  let rows: string[] = [];
  let isClose = false;
  const styles = { bold: false, italic: false };
  let align = 'left';
  let line = '';
  let at = 0;
  const is = (...command: number[]): boolean => {
    if (!command.every((byte, index) => bytes[at + index] === byte)) return false;
    at += command.length;
    return true;
  };
  const next = (): number => bytes[at++] ?? NaN;
  const word = (): number => next() + next() * 256;

  while (at < bytes.length) {
    if (is(0x0a, 0x0d)) {
      const [mark, slant] = [styles.bold ? '*' : '', styles.italic ? '/' : ''];
      paper.push(mark + slant + line + slant + mark);
      if (rows.length > 0 && !isClose) throw new Error('A gap parts the halves of drawn letters');
      drawn.push(...rows);
      rows = [];
      line = '';
    } else if (is(0x1b, 0x40) || is(0x1c, 0x2e) || is(0x1b, 0x4d, 0) || is(0x1b, 0x74, 0)) {
      if (line) throw new Error('Set up in the middle of a line');
    } else if (is(0x1b, 0x33, CHARACTER.height)) isClose = true;
    else if (is(0x1b, 0x32)) isClose = false;
    else if (is(0x1b, 0x2a, 33)) {
      const columns = Array.from({ length: word() }, () =>
        [next(), next(), next()].map((byte) => byte.toString(2).padStart(8, '0')).join(''),
      );
      rows = Array.from(
        { length: CHARACTER.height },
        (_, y) => (rows[y] ?? '').padEnd(line.length * CHARACTER.width, '0') + columns.map((dots) => dots[y]).join(''),
      );
      line += '▒'.repeat(columns.length / CHARACTER.width);
    } else if (is(0x1b, 0x64)) paper.push(...Array<string>(next()).fill(''));
    else if (is(0x1b, 0x45)) styles.bold = next() === 1;
    else if (is(0x1b, 0x34)) styles.italic = next() === 1;
    else if (is(0x1b, 0x61)) align = ['left', 'center', 'right'][next()] ?? 'nowhere';
    else if (is(0x1d, 0x76, 0x30, 0)) {
      const [width, height] = [word(), word()];
      paper.push(`[${width * 8} × ${height} ${align}]`);
      pictures.push(
        Array.from({ length: height }, () =>
          Array.from({ length: width }, () => next().toString(2).padStart(8, '0')).join(''),
        ),
      );
    } else if (is(0x1d, 0x56, 0)) paper.push('✂');
    else if (is(0x1b, 0x70)) {
      paper.push('⏏');
      at += 3;
    } else {
      const byte = next();
      if (byte < 0x20) throw new Error(`Unknown command ${byte.toString(16)} at ${at - 1}`);
      line += UPPER[byte] ?? String.fromCharCode(byte);
    }
  }
  if (line) throw new Error('The last line has no end');
  return { paper, pictures, drawn };
}
