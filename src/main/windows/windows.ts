import { randomUUID } from 'node:crypto';
import { AFTER_CRASH, type WindowState } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import type { AppWindow, AppWindows, Crash, WindowOptions } from '#platform/windows';
import type { Clock } from '../clock/clock';
import type { Log } from '../log';
import type { PersonChange } from '../staff/signedIn';

const MIN_WIDTH = 1024;
const MAIN: WindowOptions = { minWidth: MIN_WIDTH, show: 'maximized' };
const POINT_OF_SALE: WindowOptions = { width: 1280, height: 800, minWidth: MIN_WIDTH, show: 'fullscreen' };

/** After more crashes than these within the time, opening the windows again would only bring on the next one. */
const MOST_CRASHES = 3;
const CRASHES_WITHIN_MS = 5 * 60_000;

/** A page that isn't there after this time was stopped while it loaded, as by Esc. */
const PAGE_COMES_WITHIN_MS = 10_000;
/** One that hasn't loaded itself anew by then after a sign-out is kept by a script. */
const PAGE_LEAVES_WITHIN_MS = 1000;

const GIVING_UP =
  'The browser that shows the windows keeps crashing, so TAVO ends. Your sales are safe. Restart the computer and start TAVO again; if it goes on, update or reinstall the browser.';

const NOT_BACK =
  "The browser that shows the windows has crashed and doesn't start again, so TAVO ends. Your sales are safe. Start TAVO again.";

/** What a window shows, from which it can be opened again. */
interface Purpose {
  /** No page can guess that of another window, and steer it. */
  id: string;
  query: string;
  options: WindowOptions;
}

interface Options {
  bridge: BridgeServer;
  /** Undefined without a browser or a display. Pages are then opened by hand. */
  desktop: AppWindows | undefined;
  invite(path: string): string;
  log: Log;
  clock: Clock;
  /** Ends the program, and tells the user this sentence. */
  giveUp(reason: string): void;
}

export type ShopWindows = ReturnType<typeof registerWindowIpc>;

/** The program's windows: one main window and any number of checkout windows. */
export function registerWindowIpc({ bridge, desktop, invite, log, clock, giveUp }: Options) {
  const windows = new Map<string, AppWindow>();
  const purposes = new WeakMap<AppWindow, Purpose>();
  const openings = new Map<string, Promise<unknown>>();
  /** What ends the wait for a window's page, by the window's id. */
  const awaited = new Map<string, () => void>();
  /** The windows that still show the page of whoever signed out last. No page is asked, as it could name another window. */
  const leftOpen = new Set<string>();

  const sendState = (id: string, state: WindowState): void => {
    for (const page of bridge.callers()) if (page.windowId === id) page.push('window:state', state);
  };
  const addressOf = ({ id, query }: Purpose, isAfterCrash = false): string =>
    invite(`/?${query}window=${id}${isAfterCrash ? `&${AFTER_CRASH}` : ''}`);
  const show = async (purpose: Purpose, isAfterCrash = false): Promise<AppWindow> => {
    if (!desktop) throw new Error('There is no window to open here.');
    const { id, options } = purpose;
    const opening = desktop.open(addressOf(purpose, isAfterCrash), options).then((window) => {
      windows.set(id, window);
      purposes.set(window, purpose);
      awaitPage(id);
      window.onPage(() => {
        leftOpen.delete(id);
        awaitPage(id);
      });
      window.onClosed(() => windows.get(id) === window && windows.delete(id));
      window.onState((state) => sendState(id, state));
      return window;
    });
    openings.set(
      id,
      opening.catch(() => undefined),
    );
    return opening.finally(() => openings.delete(id));
  };
  const createAppWindow = (query: string, options: WindowOptions): Promise<AppWindow> =>
    show({ id: randomUUID(), query, options });
  /** The main window, from the moment when it begins to open until it is closed. */
  let main: Promise<AppWindow> | undefined;
  const asMain = (opening: Promise<AppWindow>): Promise<AppWindow> => {
    const forget = (): void => void (main === opening && (main = undefined));
    opening.then((window) => window.onClosed(forget), forget);
    return (main = opening);
  };
  const createWindow = (): Promise<AppWindow> => asMain(createAppWindow('', MAIN));
  const closeOthers = async (here: AppWindow | undefined): Promise<void> => {
    const others = [...windows.values()].filter((window) => window !== here);
    if (!here && others.length > 0) await createWindow();
    await Promise.all(others.map((window) => window.takeAway()));
  };

  /**
   * The address of a page works once, so one that was stopped or refused can't be loaded again from its window. The next has
   * longer, as the computer may only be slow.
   */
  const awaitPage = (id: string, limit = PAGE_COMES_WITHIN_MS): void => {
    awaited.get(id)?.();
    const loadIfStopped = async (): Promise<void> => {
      const window = windows.get(id);
      const purpose = window && purposes.get(window);
      const isThere = bridge.callers().some((page) => page.windowId === id && bridge.isLoadedFor(page.id));
      if (!purpose || (isThere && !leftOpen.has(id))) return;
      awaitPage(id, PAGE_COMES_WITHIN_MS + limit);
      await window
        .load(addressOf(purpose), leftOpen.has(id))
        .catch((error: unknown) => log.warn({ err: error }, 'A page did not load'));
    };
    awaited.set(id, clock.after(limit, loadIfStopped));
  };
  // What a page says of its window puts off no wait after a sign-out.
  bridge.onPage((page) => {
    const { windowId = '' } = page;
    page.onGone(() => {
      if (!leftOpen.has(windowId)) awaitPage(windowId);
    });
  });
  /** Opens the windows again that a crash has taken, unless that happens too often. */
  const recover = async ({ kind, windows: lost }: Crash): Promise<void> => {
    for (const window of lost) {
      const purpose = purposes.get(window);
      if (!purpose) continue;
      if (kind === 'page') await window.load(addressOf(purpose, true));
      else await (purpose.options === MAIN ? asMain(show(purpose, true)) : show(purpose, true));
    }
  };
  let crashes: number[] = [];
  desktop?.onCrash((crash) => {
    log.error({ reason: crash.reason, windows: crash.windows.length }, `A ${crash.kind} has crashed`);
    const now = performance.now();
    crashes = [...crashes.filter((at) => now - at < CRASHES_WITHIN_MS), now];
    if (crashes.length > MOST_CRASHES) return giveUp(GIVING_UP);
    recover(crash).catch((error: unknown) => {
      log.error({ err: error }, 'The windows did not open again after a crash');
      giveUp(NOT_BACK);
    });
  });

  const windowOf = (caller: Caller): AppWindow | undefined => windows.get(caller.windowId ?? '');
  /** Runs a command on the window of a page, once that has finished opening. */
  const steer = async <T>(caller: Caller, work: (window: AppWindow) => Promise<T>): Promise<T | undefined> => {
    await openings.get(caller.windowId ?? '');
    const window = windowOf(caller);
    return window && work(window);
  };

  /** One at a time, or those that a page has asked for would go on opening before the next person. */
  let openingTill: Promise<unknown> | undefined;
  // On the caller's own window and not the one in focus, so that no page closes another's by accident.
  bridge.register('window', {
    minimize: (caller) => steer(caller, (window) => window.minimize()),
    toggleMaximize: (caller) => steer(caller, (window) => window.toggleMaximize()),
    close: (caller) => steer(caller, (window) => window.close()),
    toggleFullscreen: (caller) => steer(caller, (window) => window.toggleFullscreen()),
    getState: async (caller) =>
      (await steer(caller, (window) => window.state())) ?? { isMaximized: false, isFullScreen: false },
    openPosWindow: (caller) => {
      if (!desktop) return caller.push('window:openPage', '/?view=tavo');
      openingTill ??= createAppWindow('view=tavo&', POINT_OF_SALE)
        .catch((error: unknown) => log.error({ err: error }, 'The window did not open'))
        .finally(() => (openingTill = undefined));
    },
  });

  return {
    /** Brings the main window to the front, or opens it if it is closed. */
    async comeForward(): Promise<void> {
      await (await (main ?? createWindow())).focus();
    },
    /** Brings the window of a page to the front. */
    focus: async (caller: Caller): Promise<void> => windowOf(caller)?.focus(),
    windowOf,
    /**
     * Somebody has come in or left, and no window may go on showing what the last person saw. Where they leave, only the window in
     * which they do stays: over another one, a dialog can be open that takes what the next person types.
     */
    followPerson({ isSomebodyIn, page }: PersonChange): void {
      const caller = bridge.callers().find(({ id }) => id === page);
      const here = caller && windowOf(caller);
      for (const id of windows.keys()) {
        // Nobody puts that off by coming in and leaving again.
        if (leftOpen.has(id)) continue;
        if (!isSomebodyIn) leftOpen.add(id);
        awaitPage(id, PAGE_LEAVES_WITHIN_MS);
      }
      if (!isSomebodyIn) closeOthers(here).catch((error: unknown) => log.error({ err: error }, 'A window stayed open'));
    },
  };
}
