import { useSyncExternalStore } from 'react';
import { connectBridge, type BridgeConnection, type ConnectionState } from '#bridge/client';
import { PAGE_KEY } from '#bridge/pageKey';
import { inStorage } from './inStorage';
import { holdCalls, isHostThere, namePage, readArrival, readLoadedFor, takePageKey, tidyAddress } from './pageKey';

let connection: BridgeConnection | undefined;

const windowId = (): string | null => new URLSearchParams(globalThis.location?.search).get('window');

/** Whether the page is in a window of the program, and not in a tab of an ordinary browser. */
export const isOwnWindow = (): boolean => windowId() !== null;

/** Connects to the host and sets `globalThis.api`. Calls made before the connection stands are sent once it does. */
export function connectToHost(): BridgeConnection {
  if (connection) return connection;
  tidyAddress();
  const url = new URL('/bridge', location.href.replace(/^http/, 'ws'));
  const own = windowId();
  if (own) url.searchParams.set('window', own);
  const key = takePageKey();
  // Without one it would try for ever.
  if (!key) location.replace(PAGE_KEY.outsidePath);
  url.searchParams.set(PAGE_KEY.parameter, key);
  url.searchParams.set(PAGE_KEY.arrival, readArrival());
  connection = connectBridge({ url: url.href, loadedFor: readLoadedFor(), isHostThere });
  const { id } = connection;
  connection.onState((state) => {
    holdCalls(state === 'lost');
    clearTimeout(leaving);
    if (state === 'lost') leaveInTime();
    else namePage(id);
  });
  globalThis.api = connection.api;
  // The program closes its own windows.
  if (!own) connection.api.window.onEnded(leaveAddress);
  connection.onOver(() => {
    holdCalls(true);
    loadAnew();
  });
  // A persisted page is only in the browser's back/forward cache and may come back, so it keeps its connection.
  addEventListener('pagehide', (event) => !event.persisted && connection?.close());
  return connection;
}

/** Whether this page has one, whatever a script has made of `globalThis.api` since. */
export const hasHost = (): boolean => connection !== undefined;

const LOADED_ANEW = 'tavo.loadedAnew';
let isRestartAwaited = false;

/**
 * For the page whose user has just replaced the books. The program's own windows close with the host. A browser tab stays
 * open, and shows the new books as soon as the host has started again.
 */
export function loadAnewAfterRestart(): void {
  isRestartAwaited = true;
  onHostRestarted(() => location.reload());
}

let isSignedIn = (): boolean => true;

/** Has the page ask whether somebody works here. At the sign-in screen nobody types anything for the books. */
export function askWhetherSignedIn(ask: () => boolean): void {
  isSignedIn = ask;
}

/** Shows the books that the host has now, to whoever is signed in. What was typed for the earlier ones has no place there. */
function loadAnew(): void {
  // A browser that hides this from the page would load it for ever.
  if (readLoadedFor() === undefined) return location.replace(PAGE_KEY.hidingPath);
  if (!isRestartAwaited && isSignedIn()) inStorage(() => sessionStorage.setItem(LOADED_ANEW, '1'));
  reload(isSignedIn());
}

/**
 * Whoever signs in next gets a page that holds nothing of what the last one saw. `inUse` is false if the sign-out was made on
 * another page. Without a host the page stays, as it has the books itself then.
 */
export function loadForNextPerson(inUse: boolean): boolean {
  if (!connection) return false;
  // Before anything that can fail. Whoever holds Esc keeps the page from loading anew for a while, too.
  document.body.replaceChildren();
  reload(inUse);
  return true;
}

/**
 * Leaves a blank in the place of what was copied last. It also takes the place of what was marked, which Linux keeps for the
 * middle button. While another program is in front, nothing happens: it may be theirs.
 */
export const forgetCopied = (): void => void globalThis.navigator?.clipboard?.writeText(' ').catch(() => undefined);

let leaving: ReturnType<typeof setTimeout> | undefined;
const GONE_FOR_GOOD_MS = 5 * 60_000;
const ENDED = 'TAVO has ended. Close this tab, start TAVO again, and open the address that its terminal then shows.';

const leaveInTime = (): void => void (leaving = setTimeout(leaveAddress, GONE_FOR_GOOD_MS));

/**
 * The next start has another port, and by now another user's program may have this one. Whoever loaded the page once more would
 * give it their password.
 */
function leaveAddress(): void {
  isLoadingAnew = true;
  location.replace(URL.createObjectURL(new Blob([`<title>TAVO</title>${ENDED}`], { type: 'text/html' })));
}

let isLoadingAnew = false;
/** Somebody has stopped the loading by then. */
const STOPPED_MS = 10_000;
// The window asks its listeners in the order in which they came, so this one comes before any form is open.
globalThis.addEventListener?.('beforeunload', (event) => isLoadingAnew && event.stopImmediatePropagation());
// A browser keeps pages for "Back", which would show them after a sign-out. It keeps none that listens for its own end.
globalThis.addEventListener?.('unload', () => undefined);

/**
 * Nobody is asked whether to stay: nothing of this page can be saved any more. Only one tab counts at the sign-in screen, so
 * one that isn't `inUse` waits for a click.
 */
function reload(inUse: boolean): void {
  if (isLoadingAnew) return;
  isLoadingAnew = true;
  leaveInTime();
  const waiting = new URL(location.href);
  waiting.searchParams.set(PAGE_KEY.loading, PAGE_KEY.byClick);
  const tryNow = async (): Promise<void> => {
    const isThere = await isHostThere();
    setTimeout(() => void tryNow(), isThere ? STOPPED_MS : 1000);
    if (!isThere) return;
    if (inUse || isOwnWindow()) location.reload();
    else location.replace(waiting);
  };
  void tryNow();
}

let isLoadedAnew: boolean | undefined;

/** Whether this page was loaded anew because another one has replaced the books. */
export function wasLoadedAnew(): boolean {
  isLoadedAnew ??= sessionStorage.getItem(LOADED_ANEW) !== null;
  sessionStorage.removeItem(LOADED_ANEW);
  return isLoadedAnew;
}

/** Calls back when the host was restarted while this page was open: whatever came from it must be read again. */
export const onHostRestarted = (listener: () => void): (() => void) =>
  connection?.onHostRestarted(listener) ?? (() => undefined);

/**
 * Loads code that only some pages need. While the connection is lost it waits: another program may have the host's port
 * then, and would answer with scripts of its own.
 */
export const loadCode = async <Code>(load: () => Promise<Code>): Promise<Code> => {
  await untilHostIsThere();
  return load();
};

const untilHostIsThere = (): Promise<void> =>
  new Promise((done) => {
    if (connectionState() !== 'lost') return done();
    const stop = connection?.onState((state) => {
      if (state !== 'connected') return;
      stop?.();
      done();
    });
  });

const nothing = (): void => undefined;

/** A name that only the open pages of this sign-in know. Empty without a host. */
export const useNameOfSignIn = (): string =>
  useSyncExternalStore((listener) => connection?.onState(listener) ?? nothing, nameOfSignIn);

export const nameOfSignIn = (): string => connection?.loadedFor() ?? '';

export const connectionState = (): ConnectionState => connection?.state() ?? 'connected';

export const useConnectionState = (): ConnectionState =>
  useSyncExternalStore((listener) => connection?.onState(listener) ?? nothing, connectionState);
