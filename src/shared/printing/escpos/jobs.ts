const ESC = 0x1b;
const DRAWER = 0x70;

/** Opens the cash drawer that is plugged into a receipt printer: a pulse of 50 ms on each of its two pins. */
export const OPEN_DRAWER = Uint8Array.of(ESC, DRAWER, 0, 25, 250, ESC, DRAWER, 1, 25, 250);

const word = (job: Uint8Array, at: number): number => (job[at] ?? 0) + (job[at + 1] ?? 0) * 256;

/** Each command of which receipts consist, by its two bytes, with how many come after these. */
const COMMANDS: Record<number, (job: Uint8Array, at: number) => number> = {
  [0x1b32]: () => 0,
  [0x1b40]: () => 0,
  [0x1c2e]: () => 0,
  [0x1b33]: () => 1,
  [0x1b34]: () => 1,
  [0x1b45]: () => 1,
  [0x1b4d]: () => 1,
  [0x1b61]: () => 1,
  [0x1b64]: () => 1,
  [0x1b74]: () => 1,
  [0x1d56]: () => 1,
  [(ESC << 8) + DRAWER]: () => 3,
  // Pictures, on a line of text and by themselves.
  [0x1b2a]: (job, at) => (job[at] === 33 ? 3 + 3 * word(job, at + 1) : NaN),
  [0x1d76]: (job, at) => 6 + word(job, at + 2) * word(job, at + 4),
};

const isText = (byte: number): boolean => byte >= 0x20 || byte === 0x0a || byte === 0x0d;

/**
 * Whether a job for a receipt printer prints a receipt, or also opens the drawer. "other" is what has anything else in it, or a
 * piece of a command at its end: a printer keeps some settings for good, even a picture above each receipt.
 */
export function kindOfJob(job: Uint8Array): 'receipt' | 'drawer' | 'other' {
  let kind: 'receipt' | 'drawer' = 'receipt';
  let at = 0;
  while (at < job.length) {
    const byte = job[at] ?? 0;
    if (isText(byte)) {
      at++;
      continue;
    }
    const rest = COMMANDS[(byte << 8) + (job[at + 1] ?? 0)];
    if (!rest) return 'other';
    if (job[at + 1] === DRAWER) kind = 'drawer';
    at += 2 + rest(job, at + 2);
  }
  return at === job.length ? kind : 'other';
}
