import { notify, reasonOf } from '#kit';

/** Opens one more window for the checkout. False where a page has no windows to open; there the checkout is a page. */
export function openPosWindow(): boolean {
  const host = globalThis.api?.window;
  if (!host) return false;
  host
    .openPosWindow()
    .catch((error: unknown) => notify({ title: 'The checkout did not open', body: reasonOf(error), intent: 'error' }));
  return true;
}
