import { loadCode } from '#device/connection';
import { notify, type ToastMessage } from '#kit/toasts/notify';
import { withWayOut } from '#services/printing/dueReceipts';
import type { MissingReceipt } from '#shared/printing/dueReceipts';

/** As many references fit in two lines of a toast. */
const MOST_NAMED = 3;

/** Tells of all missing receipts in one toast that stays, and offers to print them. Answers how to stop that. */
export function followMissingReceipts(): (() => void) | undefined {
  const printing = globalThis.api?.printing;
  let shown = '';
  let end = (): void => undefined;
  const show = (missing: readonly MissingReceipt[]): void => {
    const now = JSON.stringify(missing);
    if (now === shown) return;
    shown = now;
    end();
    if (missing.length === 0) return;
    notify({
      ...messageOf(missing),
      intent: 'error',
      until: new Promise<void>((done) => (end = done)),
      action: { label: 'Print again', run: () => void printMissing() },
      // Other windows show the same toast, and close it too.
      onDismiss: () => void printing?.forgetMissing(missing.map(({ label }) => label)).catch(() => undefined),
    });
  };
  // If they can't be read now, the next window asks again.
  printing
    ?.listMissing()
    .then(show)
    .catch(() => undefined);
  const stop = printing?.onMissing(show);
  return () => {
    stop?.();
    end();
  };
}

function messageOf(missing: readonly MissingReceipt[]): Pick<ToastMessage, 'title' | 'body'> {
  const [first, ...others] = missing;
  const isSure = missing.every(({ mayHavePrinted }) => !mayHavePrinted);
  const body = withWayOut(missing.at(-1)?.reason ?? '');
  if (others.length === 0) return { title: `The receipt ${isSure ? 'is' : 'may be'} missing: ${first?.label}`, body };
  const named = missing.slice(0, MOST_NAMED).map(({ ref }) => ref);
  const more = missing.length > MOST_NAMED ? ' …' : '';
  return { title: `${missing.length} receipts ${isSure ? 'are' : 'may be'} missing: ${named.join(', ')}${more}`, body };
}

const printMissing = async (): Promise<void> => (await loadCode(() => import('./printMissing'))).printMissing();
