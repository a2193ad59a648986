import type { WindowState } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import type { AppWindow, AppWindows, WindowOptions } from '#platform/windows';
import type { Log } from '../log';

const MIN_WIDTH = 1024;
const MAIN: WindowOptions = { minWidth: MIN_WIDTH, show: 'maximized' };
const POINT_OF_SALE: WindowOptions = { width: 1280, height: 800, minWidth: MIN_WIDTH, show: 'fullscreen' };

interface Options {
  bridge: BridgeServer;
  /** None where the computer has no browser or no display: then pages live in whatever browser opens them. */
  desktop: AppWindows | undefined;
  invite(path: string): string;
  log: Log;
}

/** The program's windows: the main one, and any number of tills. */
export interface ShopWindows {
  /** Brings the main window to the front, or opens it: also beside tills that are open. */
  comeForward(): Promise<void>;
  /** Brings the window to the front that a page lives in. */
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
  /** Also while it is still opening. */
  let main: Promise<AppWindow> | undefined;
  const createWindow = (): Promise<AppWindow> => {
    const opening = createAppWindow('', MAIN);
    const forget = (): void => void (main = undefined);
    opening.then((window) => window.onClosed(forget), forget);
    return (main = opening);
  };
  const windowOf = (caller: Caller): AppWindow | undefined => windows.get(caller.windowId ?? '');
  /** A page runs already while its window is still being put in its place. */
  const steer = async <T>(caller: Caller, work: (window: AppWindow) => Promise<T>): Promise<T | undefined> => {
    await openings.get(caller.windowId ?? '');
    const window = windowOf(caller);
    return window && work(window);
  };

  // Each page steers its own window, so that none can close another one that has the focus by chance.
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
