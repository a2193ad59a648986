import { notify } from '#kit/toasts/notify';
import type { MissingReceipt } from '#shared/printing/printers';

/** Ends the toast of each missing receipt that shows. */
const shown = new Map<string, () => void>();

/**
 * Tells of receipts that failed after their own page had gone, and offers to print them again. Answers how to stop
 * following them.
 */
export function followMissingReceipts(): (() => void) | undefined {
  const printing = globalThis.api?.printing;
  // If they can't be read now, the next window asks again.
  printing
    ?.listMissing()
    .then(show)
    .catch(() => undefined);
  return printing?.onMissing(show);
}

function show(missing: readonly MissingReceipt[]): void {
  for (const [id, end] of shown) if (!missing.some((receipt) => receipt.id === id)) end();
  for (const { id, label, reason } of missing) {
    if (shown.has(id)) continue;
    const until = new Promise<void>((done) => shown.set(id, done)).then(() => shown.delete(id));
    notify({
      title: `The receipt is missing: ${label}`,
      body: reason,
      intent: 'error',
      until,
      // Other windows show the same toast, and close it too.
      action: { label: 'Print again', run: () => tell('printMissing', id) },
      onDismiss: () => tell('forgetMissing', id),
    });
  }
}

/** If the host can't be reached, the receipt stays on its list, and the next window tells of it. */
const tell = (verb: 'printMissing' | 'forgetMissing', id: string): void =>
  void globalThis.api?.printing[verb](id).catch(() => undefined);
