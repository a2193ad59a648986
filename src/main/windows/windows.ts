import type { WindowState } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import type { AppWindow, AppWindows, WindowOptions } from '#platform/windows';
import type { Log } from '../log';

const MIN_WIDTH = 1024;
const MAIN: WindowOptions = { minWidth: MIN_WIDTH, show: 'maximized' };
const POINT_OF_SALE: WindowOptions = { width: 1280, height: 800, minWidth: MIN_WIDTH, show: 'fullscreen' };

interface Options {
  bridge: BridgeServer;
  /**
   * Opens windows. Undefined if the computer has no browser or no display; pages are then opened by hand in some
   * browser.
   */
  desktop: AppWindows | undefined;
  invite(path: string): string;
  log: Log;
}

/** The program's windows: one main window and any number of checkout windows. */
export interface ShopWindows {
  /** Brings the main window to the front, or opens it if it is closed. */
  comeForward(): Promise<void>;
  /** Brings the window of a page to the front. */
  focus(caller: Caller): Promise<void>;
  windowOf(caller: Caller): AppWindow | undefined;
}

export function registerWindowIpc({ bridge, desktop, invite, log }: Options): ShopWindows {
  const windows = new Map<string, AppWindow>();
  const openings = new Map<string, Promise<unknown>>();
  let opened = 0;

  const sendState = (id: string, state: WindowState): void => {
    for (const page of bridge.callers()) if (page.windowId === id) page.push('window:state', state);
  };
  const createAppWindow = async (query: string, options: WindowOptions): Promise<AppWindow> => {
    if (!desktop) throw new Error('There is no window to open here.');
    const id = String(++opened);
    const opening = desktop.open(invite(`/?${query}window=${id}`), options).then((window) => {
      windows.set(id, window);
      window.onClosed(() => windows.delete(id));
      window.onState((state) => sendState(id, state));
      return window;
    });
    openings.set(
      id,
      opening.catch(() => undefined),
    );
    return opening.finally(() => openings.delete(id));
  };
  /** The main window, from the moment when it begins to open until it is closed. */
  let main: Promise<AppWindow> | undefined;
  const createWindow = (): Promise<AppWindow> => {
    const opening = createAppWindow('', MAIN);
    const forget = (): void => void (main = undefined);
    opening.then((window) => window.onClosed(forget), forget);
    return (main = opening);
  };
  const windowOf = (caller: Caller): AppWindow | undefined => windows.get(caller.windowId ?? '');
  /**
   * Runs a command on the window of a page. A page may call before its window has finished opening, so this waits for
   * that.
   */
  const steer = async <T>(caller: Caller, work: (window: AppWindow) => Promise<T>): Promise<T | undefined> => {
    await openings.get(caller.windowId ?? '');
    const window = windowOf(caller);
    return window && work(window);
  };

  // The commands apply to the caller's own window, not to the one in focus, so that no page closes another's window by
  // accident.
  bridge.register('window', {
    minimize: (caller) => steer(caller, (window) => window.minimize()),
    toggleMaximize: (caller) => steer(caller, (window) => window.toggleMaximize()),
    close: (caller) => steer(caller, (window) => window.close()),
    toggleFullscreen: (caller) => steer(caller, (window) => window.toggleFullscreen()),
    getState: async (caller) =>
      (await steer(caller, (window) => window.state())) ?? { isMaximized: false, isFullScreen: false },
    openPosWindow: (caller) => {
      if (!desktop) return caller.push('window:openPage', '/?view=tavo');
      void createAppWindow('view=tavo&', POINT_OF_SALE).catch((error: unknown) =>
        log.error({ err: error }, 'The window did not open'),
      );
    },
  });

  return {
    comeForward: async () => (await (main ?? createWindow())).focus(),
    focus: async (caller) => windowOf(caller)?.focus(),
    windowOf,
  };
}
