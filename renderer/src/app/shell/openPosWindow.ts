import { notify, reasonOf } from '#kit';

/** As long as the second click of a double click may take. */
const DOUBLE_CLICK_MS = 500;
let askedAt = -Infinity;

/** Opens one more window for the checkout. False where a page has no windows to open; there the checkout is a page. */
export function openPosWindow(): boolean {
  const host = globalThis.api?.window;
  if (!host) return false;
  // Whoever double-clicks wants one window, not two.
  const isRepeated = performance.now() - askedAt < DOUBLE_CLICK_MS;
  askedAt = performance.now();
  if (isRepeated) return true;
  host
    .openPosWindow()
    .catch((error: unknown) => notify({ title: 'The checkout did not open', body: reasonOf(error), intent: 'error' }));
  return true;
}
