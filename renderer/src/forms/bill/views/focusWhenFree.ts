/** How long a dialog may take to fade out. */
const FADING_MS = 1000;

/**
 * Focuses the box as soon as no dialog is in front of it, unless one stays. Once the box has had the focus nothing more
 * is done, because work may have gone on from there already.
 */
export function focusWhenFree({ current: box }: { current: HTMLInputElement | null }): void {
  if (!box || document.activeElement === box) return;
  const until = performance.now() + FADING_MS;
  const waiting = new AbortController();
  box.addEventListener('focus', () => waiting.abort(), { signal: waiting.signal });
  const tryToFocus = (): void => {
    if (waiting.signal.aborted) return;
    if (!isCovered(box)) box.focus({ preventScroll: true });
    else if (performance.now() < until) return void requestAnimationFrame(tryToFocus);
    waiting.abort();
  };
  // At once where it can be: a moment later the cashier may have gone on to another field.
  tryToFocus();
}

/** The editor is a dialog itself, which doesn't cover what is in it. */
const isCovered = (box: Element): boolean =>
  [...document.querySelectorAll('[aria-modal=true]')].some((dialog) => !dialog.contains(box));
