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

  const sendState = (id: string, state: WindowState): void => {
    for (const page of bridge.callers()) if (page.windowId === id) page.push('window:state', state);
  };
  const addressOf = ({ id, query }: Purpose, isAfterCrash = false): string =>
    invite(`/?${query}window=${id}${isAfterCrash ? `&${AFTER_CRASH}` : ''}`);
  const show = async (purpose: Purpose, why?: 'afterCrash' | 'nextPerson'): Promise<AppWindow> => {
    if (!desktop) throw new Error('There is no window to open here.');
    const { id, options } = purpose;
    const open = why === 'nextPerson' ? desktop.openAnew : desktop.open;
    const opening = open(addressOf(purpose, why === 'afterCrash'), options).then((window) => {
      windows.set(id, window);
      purposes.set(window, purpose);
      awaitPage(id);
      window.onPage(() => awaitPage(id));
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
      if (!purpose || isThere) return;
      awaitPage(id, PAGE_COMES_WITHIN_MS + limit);
      await window.load(addressOf(purpose)).catch((error: unknown) => log.warn({ err: error }, 'A page did not load'));
    };
    awaited.set(id, clock.after(limit, loadIfStopped));
  };
  bridge.onPage((page) => page.onGone(() => awaitPage(page.windowId ?? '')));
  /** Opens the windows again that a crash has taken, unless that happens too often. */
  const recover = async ({ kind, windows: lost }: Crash): Promise<void> => {
    for (const window of lost) {
      const purpose = purposes.get(window);
      if (!purpose) continue;
      if (kind === 'page') await window.load(addressOf(purpose, true));
      else await (purpose.options === MAIN ? asMain(show(purpose, 'afterCrash')) : show(purpose, 'afterCrash'));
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
     * Whoever comes next gets a new browser. In the one before, a script or a dialog could be left that takes what they type, and
     * pages that show what the last one saw.
     */
    followPerson({ isSomebodyIn }: PersonChange): void {
      if (isSomebodyIn || windows.size + openings.size === 0) return;
      asMain(show({ id: randomUUID(), query: '', options: MAIN }, 'nextPerson')).catch((error: unknown) => {
        log.error({ err: error }, 'The window did not open after a sign-out');
        giveUp(NOT_BACK);
      });
    },
  };
}
