import { useEffect, useEffectEvent } from 'react';
import { sleep } from '#basics/sleep';
import { findLabel, isNavKey, type NavKey } from '#data/navigation/nav';
import { nameOfSignIn, useNameOfSignIn } from '#device/connection';
import { isDialogOpen, notify } from '#kit';
import { isPageUnsaved } from '#services/updates/unsavedPage';

const CHANNEL = 'tavo.mainWindow';
/** A tab that somebody else has left open in this browser must not turn over the pages of whoever is in now. */
const openChannel = (signIn: string): BroadcastChannel => new BroadcastChannel(`${CHANNEL} ${signIn}`);
/**
 * Each main window holds this Web Lock in shared mode. Whoever gets it exclusively knows that no main window is open.
 */
const OPEN_LOCK = 'tavo.mainWindow.open';

type Message = { open: string; request: string } | { opened: string } | { refused: string };
/** How long other main windows leave a request to the one that took it. */
const TAKEN_MS = 2000;

/** Opens a page in the main window on behalf of a checkout window, and tells the user there whether that worked. */
export function openInMainWindow(key: NavKey): void {
  const channel = openChannel(nameOfSignIn());
  const asking = new AbortController();
  const finish = (title: string, body?: string): void => {
    asking.abort();
    channel.close();
    // What to do must be read whole.
    notify({ title, body, intent: body ? 'warning' : 'info' });
  };
  navigator.locks
    .request(OPEN_LOCK, { signal: asking.signal }, () =>
      finish('The main window is closed', 'Start TAVO once more to open it.'),
    )
    .catch(() => undefined);
  channel.onmessage = ({ data }: MessageEvent<Message>) => {
    if ('opened' in data && data.opened === key) finish(`${findLabel(key)} is open in the main window`);
    if ('refused' in data && data.refused === key)
      finish('The main window is busy', 'Save or close what is open there to see this page.');
  };
  channel.postMessage({ open: key, request: crypto.randomUUID() } satisfies Message);
}

/** Opens the pages that checkout windows ask for, unless what was typed into a dialog or a page would be lost. */
export function useMainWindowRequests(navigate: (key: NavKey, label: string) => void): void {
  const open = useEffectEvent(navigate);
  const signIn = useNameOfSignIn();
  useEffect(() => {
    const channel = openChannel(signIn);
    const answer = (key: NavKey): void => {
      if (isDialogOpen() || isPageUnsaved()) return channel.postMessage({ refused: key } satisfies Message);
      open(key, findLabel(key));
      channel.postMessage({ opened: key } satisfies Message);
    };
    channel.onmessage = ({ data }: MessageEvent<Message>) => {
      if (!('open' in data) || !isNavKey(data.open)) return;
      const key = data.open;
      // Of several main windows only the first to take the request changes its page.
      void navigator.locks.request(`${CHANNEL}.${data.request}`, { ifAvailable: true }, async (taken) => {
        if (!taken) return;
        answer(key);
        await sleep(TAKEN_MS);
      });
    };
    let release = (): void => undefined;
    const closed = new Promise<void>((resolve) => (release = resolve));
    void navigator.locks.request(OPEN_LOCK, { mode: 'shared' }, () => closed);
    return () => {
      channel.close();
      release();
    };
  }, [signIn]);
}
