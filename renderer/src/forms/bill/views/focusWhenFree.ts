import { focusOn } from '#kit';

/**
 * Focuses the box as soon as no dialog is in front of it, however long that takes. It gives up once the box has had the
 * focus: the user may have gone on from there already.
 */
export function focusWhenFree({ current: box }: { current: HTMLInputElement | null }): void {
  if (!box || document.activeElement === box) return;
  const waiting = new AbortController();
  const dialogs = new MutationObserver(() => tryToFocus());
  waiting.signal.addEventListener('abort', () => dialogs.disconnect());
  box.addEventListener('focus', () => waiting.abort(), { signal: waiting.signal });
  const tryToFocus = (): void => {
    if (isCovered(box) && box.isConnected) return;
    waiting.abort();
    focusOn(box, { preventScroll: true });
  };
  // A dialog fades out before it leaves the page.
  dialogs.observe(document.body, { childList: true, subtree: true });
  // The first try is made at once, because the cashier may have gone on to another field a moment later.
  tryToFocus();
}

/** The editor is a dialog too, but doesn't cover its own boxes. */
const isCovered = (box: Element): boolean =>
  [...document.querySelectorAll('[aria-modal=true]')].some((dialog) => !dialog.contains(box));
