import { notifyFailure } from '#kit';

/** The longest time between the two clicks of a double click. */
const DOUBLE_CLICK_MS = 500;
let askedAt = -Infinity;

/**
 * Opens one more window for the checkout. Returns false in builds without a host, which show the checkout as a page.
 */
export function openPosWindow(): boolean {
  const host = globalThis.api?.window;
  if (!host) return false;
  // A double click opens one window, not two.
  const isRepeated = performance.now() - askedAt < DOUBLE_CLICK_MS;
  askedAt = performance.now();
  if (isRepeated) return true;
  host.openPosWindow().catch((error: unknown) => notifyFailure(error, { title: 'The checkout did not open' }));
  return true;
}
