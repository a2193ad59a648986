/** Opens the cash drawer that is plugged into a receipt printer: a pulse of 50 ms on each of its two pins. */
export const OPEN_DRAWER = Uint8Array.of(0x1b, 0x70, 0, 25, 250, 0x1b, 0x70, 1, 25, 250);

/**
 * One letter or command as receipts have them, to the last number: with another, a printer may take what follows for commands.
 * The groups are the drawer's pulse, and the sizes of pictures, on a line of text and by themselves.
 */
const PIECE =
  /[2-9a-f].|0[ad]|1b(?:32|33..|340[01]|40|450[01]|4d00|610[012]|6405|7400)|1c2e|1d5600|(1b700[01]19fa)|1b2a21(..)(0[0-3])|1d763000(..)00(..)(0[0-8])/y;

const number = (lowByte = '00', highByte = ''): number => Number.parseInt(highByte + lowByte, 16);

/**
 * Whether a job for a receipt printer prints a receipt, or also opens the drawer. "other" is what has anything else in it, or a
 * piece of a command at its end: a printer keeps some settings for good, even a picture above each receipt.
 */
export function kindOfJob(job: Uint8Array): 'receipt' | 'drawer' | 'other' {
  const digits = Array.from(job, (byte) => byte.toString(16).padStart(2, '0')).join('');
  let kind: 'receipt' | 'drawer' = 'receipt';
  for (PIECE.lastIndex = 0; PIECE.lastIndex < digits.length;) {
    const [piece, pulse, dots, moreDots, width, height, moreHeight] = PIECE.exec(digits) ?? [];
    if (piece === undefined) return 'other';
    if (pulse) kind = 'drawer';
    PIECE.lastIndex += 2 * (3 * number(dots, moreDots) + number(width) * number(height, moreHeight));
  }
  return PIECE.lastIndex === digits.length ? kind : 'other';
}
