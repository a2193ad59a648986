const [ESC, GS] = [0x1b, 0x1d];

/** Opens the cash drawer that is plugged into a receipt printer: a pulse of 50 ms on each of its two pins. */
export const OPEN_DRAWER = Uint8Array.of(ESC, 0x70, 0, 25, 250, ESC, 0x70, 1, 25, 250);

/** Whether a job for a receipt printer has the command anywhere but among the dots of a picture. */
export function opensDrawer(job: Uint8Array): boolean {
  for (let at = 0; at < job.length; at += lengthAt(job, at)) {
    if (job[at] === ESC && job[at + 1] === 0x70) return true;
    // The same at once, without waiting for what the printer still has to do.
    if (job[at] === 0x10 && job[at + 1] === 0x14) return true;
  }
  return false;
}

/** Of the picture that begins there, or of a single byte. Only the two kinds that TAVO prints count: others may be none. */
function lengthAt(job: Uint8Array, at: number): number {
  const byte = (offset: number): number => job[at + offset] ?? 0;
  const word = (offset: number): number => byte(offset) + byte(offset + 1) * 256;
  if (byte(0) === GS && byte(1) === 0x76 && byte(2) === 0x30 && byte(3) === 0) return 8 + word(4) * word(6);
  if (byte(0) === ESC && byte(1) === 0x2a && byte(2) === 33) return 5 + word(3) * 3;
  return 1;
}
