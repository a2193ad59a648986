import { wasLoadedAnew } from '#device/connection';
import { notify } from '#kit';

/** Tells the user why this window was loaded anew, if it was. */
export function tellOfOtherBooks(): void {
  if (!wasLoadedAnew()) return;
  notify({
    title: 'This window shows other books now',
    body: 'The earlier ones were replaced in another window. What was typed here for them, and not saved, is not in these.',
    intent: 'warning',
    until: new Promise(() => undefined),
  });
}
