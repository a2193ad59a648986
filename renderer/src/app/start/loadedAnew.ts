import { AFTER_CRASH } from '#bridge/channels';
import { wasLoadedAnew } from '#device/connection';
import { notify } from '#kit';

/** Tells the user why this window was gone for a moment, if it was. */
export function tellWhyLoadedAnew(): void {
  const address = new URL(location.href);
  if (address.searchParams.has(AFTER_CRASH)) {
    address.searchParams.delete(AFTER_CRASH);
    history.replaceState(null, '', address);
    tell('TAVO opened this window again', 'Its browser had crashed. Nothing that was saved is lost.');
  }
  if (wasLoadedAnew())
    tell(
      'This window shows other books now',
      'The earlier ones were replaced in another window. What was typed here for them, and not saved, is not in these.',
    );
}

/** The message stays until the user closes it. */
const tell = (title: string, body: string): void =>
  notify({ title, body, intent: 'warning', until: new Promise(() => undefined) });
