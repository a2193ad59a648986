import { randomUUID } from 'node:crypto';
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, readdir, readlink, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { launch, type Browser, type CDPSession, type Protocol, type Target } from 'puppeteer-core';
import { Listeners } from '#basics/listeners';
import { SerialQueue } from '#basics/serialQueue';
import { addTo } from '#basics/sum';
import { steerWindow, type AppWindow, type WindowOptions } from './appWindow';
import { STEERED, environmentIn, folderForBrowser, hasDisplay, quietArguments } from './browser';
import { readJsonFile, writeFileWhole, writeJsonFile } from './files';
import { forgetOldDesktop } from './programs';

export type { AppWindow, WindowOptions, WindowState } from './appWindow';

export type AppWindows = ReturnType<typeof openWindows>;

export interface Crash {
  kind: 'browser' | 'page';
  windows: AppWindow[];
  /** What the system says of it. */
  reason: string;
}

interface Options {
  /** Whose pages the windows show, such as "http://127.0.0.1:4000", or a name that only this browser knows. */
  origin: string;
  /** Where such a name leads, the pin of the certificate there, and whether pages show anything of other places. */
  server?: { place: string; pin: string; showsOthers: boolean };
  /** The path of an empty page there, which everybody may see. */
  emptyPage: string;
  /** The browser's profile folder. Two running programs can't share one. */
  profileFolder: string;
  executablePath: string;
  /** Groups the windows in the system's task bar. */
  appId?: string;
  /** Gets the address of a link that leads out of the program. No window of ours shows it. */
  onLink?: (url: string) => void;
  /** Lets people open the browser's developer tools. */
  mayInspect?: boolean;
}

// The browser permissions that the program's own pages get. Every other one is refused without a question.
const GRANTED = ['videoCapture', 'clipboardReadWrite', 'clipboardSanitizedWrite'] as const;

/** Where the browser notes where its windows were. */
interface Places {
  app_window_placement?: object;
}

// Turns off the browser's offers to save passwords and cards and to translate.
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  // A page that isn't this program's own is never shown, whatever somebody clicks.
  ssl: { error_override_allowed: false },
  // Addresses of other kinds start programs, with what a script has written behind them. Only the host opens those that it knows.
  policy: { url_blocklist: ['*'], url_allowlist: ['http://*', 'https://*', 'devtools://*'] },
  // Whoever takes one for TAVO takes it from the system's own program, for good.
  custom_handlers: { enabled: false },
  // No policy of a page holds in the browser's own viewer.
  plugins: { always_open_pdf_externally: true },
  // No screen films another one.
  hardware: { screen_capture_enabled: false },
  // The browser would ask whoever presses F7.
  settings: { a11y: { caretbrowsing: { show_dialog: false } } },
};

const LOOK_AGAIN_MS = 100;
const LOOKS_FOR_STRAYS = 20;
const HANGS_MS = 2000;
const OPENS_WITHIN_MS = 30_000;
const DESKTOP_GOES_MS = 3000;
const NOT_OPEN = "The window doesn't open. Try again.";

/** The application's windows: a browser in app mode, steered over a pipe. It ends with this process. */
export function openWindows({
  origin,
  server,
  emptyPage,
  profileFolder,
  executablePath,
  appId,
  onLink = () => undefined,
  mayInspect = false,
}: Options) {
  const profile = folderForBrowser(executablePath, profileFolder);
  const environment = environmentIn(profile);
  const argumentsFor = (place: string, { width, height, show }: WindowOptions): string[] => [
    `--user-data-dir=${profile}`,
    // On a Mac it would be elsewhere.
    `--disk-cache-dir=${profile}`,
    ...quietArguments(),
    // Of the browser's own keys and menus, only those work that edit text, zoom or load the page anew, from the window's first moment
    // on and in each frame. By the others' dialogs, a file can go over the shop's books.
    '--force-app-mode',
    // The browser's own print dialog can't save a PDF then. That of Windows or a Mac can.
    '--disable-print-preview',
    ...(appId ? [`--class=${appId}`] : []),
    // Only its own user gets into the folder where such a desktop listens.
    ...(environment.WAYLAND_DISPLAY ? ['--ozone-platform=wayland'] : []),
    ...(server
      ? [
          // No policy holds in the browser's own pages, and a script there could call any program of this computer.
          `--host-resolver-rules=MAP ${new URL(origin).host}:443 ${server.place}${server.showsOthers ? '' : ', MAP * ~NOTFOUND'}`,
          `--ignore-certificate-errors-spki-list=${server.pin}`,
        ]
      : []),
    ...(width && height ? [`--window-size=${width},${height}`] : []),
    // Otherwise the window would open small and then jump.
    ...(show === 'maximized' ? ['--start-maximized'] : []),
    // A line that somebody types there would wait for the next one's password, and closing them takes a moment. Below a file,
    // nobody can put tools of their own, as they could by a save dialog elsewhere.
    ...(mayInspect ? [] : [`--custom-devtools-frontend=${pathToFileURL(join(executablePath, 'nowhere')).href}/`]),
    // Other users of the computer can read this command line, so the window gets its real address over the pipe.
    `--app=${place}`,
  ];

  const windows = new Set<AppWindow>();
  const met = new WeakSet<Target>();
  const allClosed = new Listeners();
  const crashed = new Listeners<Crash>();
  /** Browsers that this program ended. */
  const ended = new WeakSet<Browser>();
  const endBrowser = async (running: Browser): Promise<void> => {
    ended.add(running);
    await end(running);
    if (browser === running) browser = undefined;
  };
  let browser: Browser | undefined;
  let expected: { place: string; arrived: (target: Target) => void } | undefined;
  /** The window that is being opened: the address at which it begins, and its page as soon as that is there. */
  let opening: { place?: string; id?: string } | undefined;
  const queue = new SerialQueue();

  const meet = (target: Target): void => {
    const url = target.url();
    const isPage = target.type() === 'page' || isInspector(url);
    if (!isPage || met.has(target)) return;
    // The address of a new page may come a moment after the page, or never.
    if (isEmpty(url)) return void closeStrays(target.browser());
    met.add(target);
    if (url === expected?.place) return expected.arrived(target);
    void closeStrays(target.browser());
    if (!/^(chrome|edge|devtools)/.test(url)) onLink(url);
  };

  let looksLeft = 0;
  /** Closes every page that isn't a window of the program, for a while, as several may be on their way. */
  const closeStrays = async (running: Browser): Promise<void> => {
    const isLooking = looksLeft > 0;
    looksLeft = LOOKS_FOR_STRAYS;
    if (isLooking) return;
    /** When each was told to close. One that hangs has a second for it, which begins anew when it is told again. */
    const told = new Map<string, number>();
    /** How often each was there. */
    const looks = new Map<string, number>();
    try {
      const session = await running.target().createCDPSession();
      const close = async ({ targetId }: Protocol.Target.TargetInfo): Promise<void> => {
        if (performance.now() - (told.get(targetId) ?? -HANGS_MS) < HANGS_MS) return;
        told.set(targetId, performance.now());
        await session.send('Target.closeTarget', { targetId });
      };
      while (looksLeft-- > 0) {
        const { targetInfos } = await session.send('Target.getTargets');
        for (const { targetId } of targetInfos) addTo(looks, targetId, 1);
        const strays = targetInfos.filter((page) => isStray(page, looks.get(page.targetId)));
        if (strays.length > 0 || opening) looksLeft = LOOKS_FOR_STRAYS;
        // One that has closed by itself must not keep the others open.
        await Promise.allSettled(strays.map(close));
        await sleep(LOOK_AGAIN_MS);
      }
      await session.detach();
    } catch {
      // The browser ends, and they with it.
      looksLeft = 0;
    }
  };
  const isStray = ({ targetId, type, openerId, url }: Protocol.Target.TargetInfo, looks = 0): boolean => {
    if (isInspector(url)) return !mayInspect;
    if (type !== 'page' || [...windows].some(({ id }) => id === targetId)) return false;
    // The address of a new page may come a moment after the page. One that stays empty is closed in the end.
    if (isEmpty(url)) return looks >= LOOKS_FOR_STRAYS && (!opening || openerId !== undefined);
    return openerId !== undefined || (url !== opening?.place && targetId !== opening?.id);
  };

  const start = async (args: string[]): Promise<void> => {
    if (!hasDisplay(environment)) throw new Error('The desktop on which TAVO showed its windows is gone.');
    // Only the windows' places stay. What else one person chose may be a folder or printer that others read, too.
    const preferences = join(profile, 'Default', 'Preferences');
    const last = (await readJsonFile(preferences).catch(() => undefined)) as { browser?: Places } | undefined;
    const { app_window_placement } = last?.browser ?? {};
    await emptyProfile(profile);
    await writeJsonFile(preferences, { ...PREFERENCES, browser: { app_window_placement } });
    // By the browser's file dialogs, a file can go over the shop's books, or get another name.
    await writeJsonFile(join(profile, 'Local State'), { select_file_dialogs: { allowed: false } });
    // Anybody at a window could switch the offer to save passwords on again. With a folder in its file's place there is none.
    for (const name of ['Login Data', 'Login Data For Account'])
      await mkdir(join(profile, 'Default', name), { recursive: true });
    // On some systems the print dialog runs a command that somebody types, or saves a file over another one.
    await writeFileWhole(join(profile, 'gtk-3.0', 'settings.ini'), '[Settings]\ngtk-print-backends=cups\n');
    await removeForeignLock(profile);
    const started = await launchOnceFree(executablePath, args, environment);
    browser = started;
    started.on('targetcreated', meet);
    started.on('targetchanged', meet);
    // What somebody types into a window of the browser's own never loads there, however long this process takes to close it.
    const session = await started.target().createCDPSession();
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo: { url } }) => {
      const isOwn = url === opening?.place || (mayInspect && isInspector(url));
      if (isOwn) session.send('Target.detachFromTarget', { sessionId }).catch(() => undefined);
      else void closeStrays(started);
    });
    // They hold as long as this session. With that of a window they would end, and the browser would ask at the next one.
    await session.send('Browser.grantPermissions', { origin, permissions: [...GRANTED] });
    // What pages save goes through the host.
    await session.send('Browser.setDownloadBehavior', { behavior: 'deny' });
    await session.send('Target.setAutoAttach', {
      ...{ autoAttach: true, waitForDebuggerOnStart: true, flatten: true },
      filter: [{ type: 'page' }],
    });
    started.once('disconnected', () => {
      if (browser === started) browser = undefined;
      const lost = [...windows];
      void hasExited(started).then(async () => {
        const reason = ended.has(started) || lost.length === 0 ? undefined : crashReasonOf(started);
        if (!reason) {
          if (!opening) allClosed.tell();
          return;
        }
        // It may have ended with its desktop, whose display shows only a moment later as gone, and could be another user's then.
        await sleep(DESKTOP_GOES_MS);
        crashed.tell({ kind: 'browser', windows: lost, reason });
      });
    });
    started.targets().forEach(meet);
  };

  const showPage = async (options: WindowOptions): Promise<Target> => {
    // Nobody can open a window at the same address, which would pass for the program's own.
    const place = `${origin}${emptyPage}#${randomUUID()}`;
    opening = { place };
    const arrival = new Promise<Target>((arrived) => (expected = { place, arrived }));
    forgetOldDesktop(environment);
    const args = argumentsFor(place, options);
    // The running browser opens a window for the same command, and reports it over the pipe that it has.
    const command = browser && spawn(executablePath, args, { stdio: 'ignore', env: environment });
    try {
      if (!command) await start(args);
      return await Promise.race([arrival, failure(browser, command)]);
    } finally {
      expected = undefined;
    }
  };

  const openNext = async (url: string, options: WindowOptions): Promise<AppWindow> => {
    const wasRunning = browser !== undefined;
    const target = await showPage(options).catch((error: unknown) => {
      // Tries once more only if the browser ended at that moment, because its last window was closed.
      if (browser || !wasRunning) throw error;
      return showPage(options);
    });
    // Keys that are pressed before its page is there can open a dialog, and nothing loads under that.
    const late = sleep(OPENS_WITHIN_MS, undefined, { ref: false }).then(() => Promise.reject(new Error(NOT_OPEN)));
    return Promise.race([furnish(target, url, options), late]);
  };

  const furnish = async (target: Target, url: string, options: WindowOptions): Promise<AppWindow> => {
    const closed = new Promise<void>((done) => {
      target.browser().on('targetdestroyed', (gone) => gone === target && done());
      target.browser().once('disconnected', () => done());
    });
    const session = await target.createCDPSession();
    const { targetInfo } = await session.send('Target.getTargetInfo');
    opening = { ...opening, id: targetInfo.targetId };
    await keepInside(session, origin, onLink);
    await Promise.race([showInstead(session, url), closed]);
    const window = await steerWindow(session, closed, options);
    windows.add(window);
    // A script could show a page of its own making here, or one of the browser's, to which none of the host's rules came. Whoever
    // holds Esc stops the next page on its way.
    let [isStray, isReturning] = [false, false];
    session.on('Page.frameNavigated', async ({ frame: { url: shown, parentId } }) => {
      if (parentId) return;
      isStray = !shown.startsWith(`${origin}/`);
      // A second try at the same time would stop the first one.
      if (isReturning) return;
      isReturning = true;
      for (; isStray && windows.has(window); await sleep(LOOK_AGAIN_MS))
        await window.load(origin).catch(() => undefined);
      isReturning = false;
    });
    session.on('Inspector.targetCrashed', () =>
      crashed.tell({ kind: 'page', windows: [window], reason: 'The browser ended the page.' }),
    );
    void closed.then(() => {
      windows.delete(window);
      void queue.run(async () => {
        if (windows.size === 0 && browser) await endBrowser(browser);
      });
    });
    return window;
  };

  const openWindow = async (url: string, options: WindowOptions = {}, last?: Browser): Promise<AppWindow> => {
    opening = {};
    try {
      if (last) await endBrowser(last);
      return await openNext(url, options);
    } finally {
      opening = undefined;
      if (browser) void closeStrays(browser);
    }
  };

  return {
    /** Opens one more window, and resolves when it shows. It can't leave the program's origin. */
    open: (url: string, options?: WindowOptions) => queue.run(() => openWindow(url, options)),
    /** Opens it in a new browser. All other windows end, with whatever somebody has left open in them. */
    openAnew: (url: string, options?: WindowOptions) => queue.run(() => openWindow(url, options, browser)),
    /** Called when the last window has closed and nothing of the browser is left running. `open` works again then. */
    onAllClosed: (listener: () => void): void => void allClosed.add(listener),
    /** Called instead when the browser ended by itself with these windows open, or when the page of one has crashed. */
    onCrash: (listener: (crash: Crash) => void): void => void crashed.add(listener),
    close: () =>
      queue.run(async () => {
        if (browser) await endBrowser(browser);
      }),
  };
}

/**
 * Leaves only what pages keep, and the lock. Whoever was at this computer account, or could once change the folder, may have left
 * pages or programs there, which the browser would run for the next person.
 */
async function emptyProfile(profile: string): Promise<void> {
  for (const folder of [profile, join(profile, 'Default')]) {
    const names = await readdir(folder).catch(() => []);
    const gone = names.filter((name) => !/^(Default|Local Storage|Singleton.*)$/.test(name));
    // One that another program holds for longer is no reason to show no window.
    const options = { recursive: true, force: true, maxRetries: 5, retryDelay: 100 };
    await Promise.all(gone.map((name) => rm(join(folder, name), options).catch(() => undefined)));
  }
}

/** After a power cut and with a new computer name, the browser takes its own lock for another computer's. */
async function removeForeignLock(profile: string): Promise<void> {
  const lock = join(profile, 'SingletonLock');
  // On Linux and macOS the lock is a link to "name-process". Other systems have none.
  const holder = await readlink(lock).catch(() => undefined);
  if (holder !== undefined && holder.slice(0, holder.lastIndexOf('-')) !== hostname()) await rm(lock, { force: true });
}

/** The browser of a program that ended just now may still hold the profile for a moment. */
async function launchOnceFree(executablePath: string, args: string[], env: typeof process.env): Promise<Browser> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await launch({ ...STEERED, executablePath, args, env, defaultViewport: null, waitForInitialPage: false });
    } catch (error) {
      if (attempt === 4) throw new Error("The browser that shows the windows doesn't start.", { cause: error });
      await sleep(attempt * 400);
    }
  }
}

/** Rejects when the expected window can't come any more. */
async function failure(browser: Browser | undefined, command: ChildProcess | undefined): Promise<never> {
  const problem = await new Promise<string>((tell) => {
    browser?.once('disconnected', () => tell('The browser that shows the windows has ended. Try again.'));
    command?.once('error', (error) => tell(`The browser that shows the windows doesn't start: ${error.message}`));
    setTimeout(() => tell(NOT_OPEN), OPENS_WITHIN_MS).unref();
  });
  // If the running browser has ended, this command would become a browser of its own, which nothing steers.
  command?.kill('SIGKILL');
  throw new Error(problem);
}

/** Keeps the window's page on the program's origin. Its frames may show what the page's content policy allows. */
async function keepInside(session: CDPSession, origin: string, onLink: (url: string) => void): Promise<void> {
  const { targetInfo } = await session.send('Target.getTargetInfo');
  session.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
    const leaves = frameId === targetInfo.targetId && originOf(request.url) !== origin;
    const answer = leaves
      ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : session.send('Fetch.continueRequest', { requestId });
    answer.catch(() => undefined);
    if (leaves) onLink(request.url);
  });
  await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
}

/** A page that somebody stops with Esc while it loads never comes. The window opens without it then. */
const PAGE_LIMIT_MS = 5000;

/** Replaces the empty page in the window's history, so that "back" never leads to it. */
async function showInstead(session: CDPSession, url: string): Promise<void> {
  // While one page takes the place of another, neither answers.
  const read = async (expression: string): Promise<unknown> =>
    (await session.send('Runtime.evaluate', { expression, returnByValue: true }).catch(() => undefined))?.result.value;
  // A page that is still on its way would come after the other one.
  const isEmptyShown = (): Promise<unknown> =>
    read("document.readyState === 'complete' && location.href !== 'about:blank'");
  const limit = performance.now() + PAGE_LIMIT_MS;
  let isShown = await isEmptyShown();
  for (; !isShown && performance.now() < limit; isShown = await isEmptyShown()) await sleep(10);
  await session.send('Page.enable');
  const arrival = new Promise<void>((arrived) =>
    session.on('Page.frameNavigated', ({ frame }) => frame.parentId === undefined && arrived()),
  );
  if (isShown) await read(`location.replace(${JSON.stringify(url)})`);
  else void session.send('Page.navigate', { url }).catch(() => undefined);
  await Promise.race([arrival, sleep(PAGE_LIMIT_MS, undefined, { ref: false })]);
}

const isEmpty = (url: string): boolean => url === '' || url === 'about:blank';
const isInspector = (url: string): boolean => url.startsWith('devtools:');

async function end(browser: Browser): Promise<void> {
  const ended = Promise.all([browser.close().catch(() => undefined), hasExited(browser)]);
  await Promise.race([ended, sleep(5000, undefined, { ref: false })]);
  const process = browser.process();
  if (process && isRunning(process)) process.kill('SIGKILL');
}

async function hasExited(browser: Browser): Promise<void> {
  const process = browser.process();
  if (process && isRunning(process)) await once(process, 'exit');
}

/** A browser that was closed in an orderly way ends with the code 0. */
function crashReasonOf(browser: Browser): string | undefined {
  const { exitCode, signalCode } = browser.process() ?? {};
  if (signalCode) return `The browser was ended by ${signalCode}.`;
  return exitCode ? `The browser ended with the code ${exitCode}.` : undefined;
}

const isRunning = ({ exitCode, signalCode }: ChildProcess): boolean => exitCode === null && signalCode === null;

function originOf(url: string): string {
  return URL.canParse(url) ? new URL(url).origin : '';
}
