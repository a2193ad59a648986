import { AFTER_CRASH } from '#bridge/channels';
import { notify } from '#kit';

/** Tells the user why this window was gone for a moment, if it was. */
export function tellOfCrash(): void {
  const address = new URL(location.href);
  if (!address.searchParams.has(AFTER_CRASH)) return;
  address.searchParams.delete(AFTER_CRASH);
  history.replaceState(null, '', address);
  notify({
    title: 'TAVO opened this window again',
    body: 'Its browser had crashed. Nothing that was saved is lost.',
    intent: 'warning',
    until: new Promise(() => undefined),
  });
}
