import { setTimeout as sleep } from 'node:timers/promises';
import type { CDPSession, CommandOptions } from 'puppeteer-core';
import { Listeners } from '#basics/listeners';

export interface WindowOptions {
  /** A window without a size opens maximised, unless `show` says otherwise. */
  width?: number;
  height?: number;
  /** People can't make the window narrower than this. */
  minWidth?: number;
  show?: 'normal' | 'maximized' | 'fullscreen';
}

export interface WindowState {
  isMaximized: boolean;
  isFullScreen: boolean;
}

export type AppWindow = Awaited<ReturnType<typeof steerWindow>>;

type Shown = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

interface Bounds {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  windowState?: Shown;
}

type Area = Required<Omit<Bounds, 'windowState'>>;

/** Some systems count the title bar as part of the window, others put it above. */
const TITLE_BAR_HEIGHT = 32;

/** The browser otherwise has three minutes to answer. */
const NO_LIMIT: CommandOptions = { timeout: 0 };

const GONE: WindowState = { isMaximized: false, isFullScreen: false };

/** One window on the screen, which shows the page of `session`. `closed` resolves when the page is gone. */
export async function steerWindow(session: CDPSession, closed: Promise<void>, options: WindowOptions) {
  let isClosed = false;
  void closed.then(() => (isClosed = true));
  /** A window can close at any moment. Then `work` fails, and `gone` is the answer. */
  const orGone = async <T>(work: Promise<T>, gone: T): Promise<T> => {
    try {
      return await Promise.race([work, closed.then(() => gone)]);
    } catch (error) {
      // The browser answers a moment before it reports the window as closed.
      if (isClosed || (await Promise.race([closed.then(() => true), sleep(300, false)]))) return gone;
      throw error;
    }
  };

  const { targetInfo } = await session.send('Target.getTargetInfo');
  const read = async (): Promise<Bounds> => (await session.send('Browser.getWindowForTarget')).bounds;
  const change = async (bounds: Bounds): Promise<void> => {
    const { windowId } = await session.send('Browser.getWindowForTarget');
    await session.send('Browser.setWindowBounds', { windowId, bounds });
    followSoon();
  };
  const evaluate = async (expression: string, options?: CommandOptions): Promise<unknown> => {
    const { result, exceptionDetails } = await session.send(
      'Runtime.evaluate',
      { expression, returnByValue: true, awaitPromise: true, userGesture: true },
      options,
    );
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  };

  let before: Shown | undefined;
  const toggle = async (wanted: Shown): Promise<void> => {
    const { windowState } = await read();
    if (windowState === wanted) {
      await change({ windowState: 'normal' });
      // A window that filled the desk before it filled the screen does so again.
      if (wanted === 'fullscreen' && before === 'maximized') await change({ windowState: before });
      return;
    }
    before = windowState;
    // Only an ordinary window can become maximised or full screen.
    if (windowState !== 'normal') await change({ windowState: 'normal' });
    if ((await read()).windowState !== wanted) await change({ windowState: wanted });
  };

  const changed = new Listeners<WindowState>();
  let known = GONE;
  const follow = async (): Promise<void> => {
    const bounds = await read();
    const state = stateOf(bounds);
    if (state.isMaximized !== known.isMaximized || state.isFullScreen !== known.isFullScreen) {
      known = state;
      changed.tell(state);
    }
    const isTooNarrow = bounds.windowState === 'normal' && (bounds.width ?? Infinity) < (options.minWidth ?? 0);
    if (isTooNarrow) await change({ width: options.minWidth });
  };
  // The system takes a moment to change a window, so its state is read several times.
  let looks: NodeJS.Timeout[] = [];
  const followSoon = (): void => {
    looks.forEach(clearTimeout);
    looks = [100, 400, 1200].map((delay) =>
      setTimeout(() => void orGone(follow(), undefined).catch(() => undefined), delay),
    );
  };
  session.on('Page.frameResized', followSoon);

  const place = async (): Promise<void> => {
    await session.send('Page.enable');
    const { width, height, show = width && height ? 'normal' : 'maximized' } = options;
    const { windowState } = await read();
    // The browser may have opened the window in the state that it had last time.
    if (windowState !== 'normal' && (windowState !== show || width)) await change({ windowState: 'normal' });
    if (width && height) {
      const readDesk = () =>
        evaluate(
          '({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })',
        );
      // The first page may lead on to the next at once, and then doesn't answer any more.
      const desk = await readDesk().catch(readDesk);
      const { left = 0, top = 0 } = await read();
      await change(fitInto(desk as Area, { left, top, width, height }));
    }
    if ((await read()).windowState !== show) await change({ windowState: show });
    known = stateOf(await read());
  };
  await orGone(place(), undefined);

  return {
    id: targetInfo.targetId,
    minimize: () => orGone(change({ windowState: 'minimized' }), undefined),
    toggleMaximize: () => orGone(toggle('maximized'), undefined),
    toggleFullscreen: () => orGone(toggle('fullscreen'), undefined),
    state: () => orGone(read().then(stateOf), GONE),
    /** Brings the window to the front, also a minimised one. */
    focus: () => orGone(bringForward(), undefined),
    hasFocus: () => orGone(evaluate('document.hasFocus()').then(Boolean), false),
    close: () => orGone(session.send('Page.close'), undefined),
    /** Loads the page again, at this address, also after a crash. Neither a script that hangs nor a question can keep the old one. */
    async load(url: string): Promise<void> {
      const leave = () => void session.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => undefined);
      session.on('Page.javascriptDialogOpening', leave);
      void session.send('Runtime.terminateExecution').catch(() => undefined);
      const go = session.send('Page.navigate', { url });
      await orGone(go, undefined).finally(() => session.off('Page.javascriptDialogOpening', leave));
    },
    /** Called when another page has taken the place of the one before, as the browser tells it. */
    onPage: (listener: () => void) =>
      void session.on('Page.frameNavigated', ({ frame }) => frame.parentId === undefined && listener()),
    title: () => orGone(evaluate('document.title').then(String), ''),
    async printToPdf({ landscape = false, printBackground = true } = {}): Promise<Uint8Array> {
      const { data } = await session.send('Page.printToPDF', { landscape, printBackground, preferCSSPageSize: true });
      return Buffer.from(data, 'base64');
    },
    /** Opens the system's print dialog for this page, or for another one given as HTML, and resolves when it closes. */
    async showPrintDialog(html?: string): Promise<void> {
      const command =
        html === undefined ? `(${endAnimations})().then(() => print())` : `(${printInFrame})(${JSON.stringify(html)})`;
      // The dialog may stay open as long as it likes.
      await orGone(evaluate(command, NO_LIMIT), undefined);
    },
    /** Called when the window becomes, or is no longer, maximised or full screen, whoever caused it. */
    onState: (listener: (state: WindowState) => void) => void changed.add(listener),
    onClosed: (listener: () => void) => void closed.then(listener),
  };

  async function bringForward(): Promise<void> {
    if ((await read()).windowState === 'minimized') await change({ windowState: 'normal' });
    await session.send('Page.bringToFront');
  }
}

/** Moves and shrinks a window that would reach beyond the screen, where nobody could press its lowest buttons. */
export function fitInto(desk: Area, { left, top, width, height }: Area): Area {
  const [right, bottom] = [desk.left + desk.width, desk.top + desk.height];
  const x = Math.max(desk.left, Math.min(left, right - width));
  const y = Math.min(top, Math.max(desk.top + TITLE_BAR_HEIGHT, bottom - height));
  return { left: x, top: y, width: Math.min(width, right - x), height: Math.min(height, bottom - y) };
}

const stateOf = ({ windowState }: Bounds): WindowState => ({
  isMaximized: windowState === 'maximized',
  isFullScreen: windowState === 'fullscreen',
});

/** Runs in the page, as text. An animation that ends during a print dialog never tells, and pages wait for it. */
const endAnimations = `() => {
  for (const animation of document.getAnimations()) {
    const isEndless = animation.effect?.getComputedTiming().endTime === Infinity;
    if (!isEndless && !(animation instanceof CSSAnimation)) animation.finish();
  }
  return new Promise((done) => (requestAnimationFrame(done), setTimeout(done, 1000)));
}`;

/** Runs in the page, as text. No script of the printed page runs: its frame isn't allowed any. */
const printInFrame = `async (html) => {
  const frame = document.createElement('iframe');
  frame.sandbox = 'allow-same-origin allow-modals';
  frame.style.cssText = 'position: fixed; left: -10000px; width: 1000px; height: 1000px; border: 0';
  // A frame that still finishes loading puts printing off until it is gone.
  const loaded = new Promise((done) => (frame.onload = () => setTimeout(done, 50)));
  frame.srcdoc = html;
  document.body.append(frame);
  await loaded;
  await (${endAnimations})();
  // A saved PDF is named after the window.
  const { title } = document;
  document.title = frame.contentDocument.title || title;
  try {
    frame.contentWindow.print();
  } finally {
    document.title = title;
    frame.remove();
  }
}`;
