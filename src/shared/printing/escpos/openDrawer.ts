const ESC = 0x1b;

/** Opens the cash drawer that is plugged into a receipt printer: a pulse of 50 ms on each of its two pins. */
export const OPEN_DRAWER = Uint8Array.of(ESC, 0x70, 0, 25, 250, ESC, 0x70, 1, 25, 250);

/** How the command begins, and the one that opens the drawer without waiting for what the printer still has to do. */
const BEGINNINGS = new Map([
  [ESC, 0x70],
  [0x10, 0x14],
]);
/** The next job could go on where this one ends. */
const beginsCommand = (byte: number, at: number, job: ArrayLike<number>): boolean =>
  BEGINNINGS.has(byte) && (at === job.length - 1 || job[at + 1] === BEGINNINGS.get(byte));

/** Whether a job for a receipt printer has the command in it, or a part of it at its end. */
export const opensDrawer = (job: Uint8Array): boolean => job.some(beginsCommand);

/** The dots of a picture, without any that read like the command. Nobody sees that one of them is another. */
export const unlikeCommand = (dots: ArrayLike<number>): Uint8Array =>
  Uint8Array.from(dots, (byte, at) => (beginsCommand(byte, at, dots) ? byte ^ 1 : byte));
