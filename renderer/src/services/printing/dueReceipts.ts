import type { DueReceipt } from '#shared/printing/dueReceipts';

/**
 * Tells the host that a receipt is about to print, so that somebody hears of it if this page goes first. Nothing waits
 * for it, because a receipt prints without the note too.
 */
export const noteDueReceipt = ({ label, docKey, ref, isFromTill }: DueReceipt): void =>
  void globalThis.api?.printing.noteDue({ label, docKey, ref, isFromTill }).catch(() => undefined);

/** Leaves receipts unprinted. Answers whether the host lists them all as missing. */
export const giveUpReceipts = async (receipts: readonly DueReceipt[], reason?: string): Promise<boolean> => {
  const labels = receipts.map(({ label }) => label);
  return (await globalThis.api?.printing.giveUp(labels, reason).catch(() => false)) ?? false;
};

/** A reason that is a whole sentence already says what to do. A printer's own words, such as "Print failed", don't. */
export const withWayOut = (reason: string): string =>
  /[.!?]$/.test(reason) ? reason : `${reason}. Check that the printer is on and connected, then print it again.`;
