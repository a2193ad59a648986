/** How long a dialog may take to fade out. */
const FADING_MS = 1000;

/**
 * Focuses the box as soon as no dialog is in front of it. It gives up if a dialog stays open, or once the box has had
 * the focus: the user may have gone on from there already.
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
  // The first try is made at once, because the cashier may have gone on to another field a moment later.
  tryToFocus();
}

/** The editor is a dialog too, but doesn't cover its own boxes. */
const isCovered = (box: Element): boolean =>
  [...document.querySelectorAll('[aria-modal=true]')].some((dialog) => !dialog.contains(box));
