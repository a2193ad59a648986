/** Opens the cash drawer that is plugged into a receipt printer: a pulse of 50 ms on each of its two pins. */
export const OPEN_DRAWER = Uint8Array.of(0x1b, 0x70, 0, 25, 250, 0x1b, 0x70, 1, 25, 250);
