import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, rmSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium, type Browser, type BrowserContext, type Locator, type Page } from 'playwright-core';
import { openDoor, type Door } from '#main/webServer/starterDoor';
import { findBrowser, launchBrowser, newWindow } from './browser';

/** What `npm run build` made. */
export const BUILT = fileURLToPath(new URL('../dist', import.meta.url));
const PATIENCE_MS = 60_000;
/** The address that the terminal shows where there is no display. */
export const ADDRESS = /http:\/\/127[.\d]+:\d+\/enter\?ticket=\S+/;
/** The exit code with which the program asks to be started again. */
const START_AGAIN_CODE = 75;
const WINDOW_ADDRESS = /[?&]window=[\w-]+/;

/** The code for a new account, as the terminal shows it. */
export const TYPED_CODE = /\b\d{6}\b(?= is your code)/;
/** The key in the browser's local storage that says not to show the welcome again. */
export const WELCOME_DISMISSED = 'tavo.betaNotice.dismissed';

export const OWNER = {
  name: 'Amna Khan',
  company: 'Corner Shop',
  phone: '3001234567',
  email: 'amna@shop.pk',
  password: 'long enough',
};

/** The built program on a data folder of its own. */
export interface Program {
  dataFolder: string;
  /**
   * Starts the program (again) on the same folder. Without a display it resolves when the printed address can be used.
   */
  start(display?: string): Promise<void>;
  /** Starts it a second time beside the running one, and answers how that ended. */
  startSecond(): Promise<{ exitCode: number | null; output: string }>;
  /** Ends it as the system does, and answers its exit code. */
  stop(): Promise<number | null>;
  /** The same, and gives up the port of the browser's pages, as when its terminal is closed. */
  closeAll(signal?: NodeJS.Signals): Promise<number | null>;
  /** Kills it, as a crash would. */
  kill(): Promise<void>;
  /** Resolves when the process has ended by itself. */
  ended(): Promise<number | null>;
  /** All that it wrote to the terminal since its last start. */
  output(): string;
  /** Waits until the terminal shows this, and answers the first match that comes after `from` characters. */
  said(pattern: RegExp, from?: number): Promise<RegExpExecArray>;
  /** One more page of the program, all in one browser. */
  openPage(path?: string): Promise<Page>;
  /** The pages in the program's own windows, once `count` of them show it. Only with a display. */
  windows(count: number): Promise<Page[]>;
  /** To be called after a crash, of which `windows` would go on showing the old pages. */
  lookAnew(): void;
  /** Where a driver can reach the browser of the program's own windows, once that runs. */
  browserUrl(): Promise<string | undefined>;
  /** Ends everything and removes the folder. */
  remove(): Promise<void>;
}

/** Starts the program on a new folder; with a display its own windows open there. `built` holds another build of it. */
export async function startProgram({
  display,
  env = {},
  built = BUILT,
}: { display?: string; env?: Record<string, string>; built?: string } = {}): Promise<Program> {
  const hostFile = join(built, 'host', 'main.js');
  if (!existsSync(hostFile)) throw new Error('The program is not built. Run `npm run build`.');
  const dataFolder = await mkdtemp(join(tmpdir(), 'tavo-program-'));
  let door: Door | undefined;
  let host: ChildProcess | undefined;
  let output = '';
  let context: BrowserContext | undefined;
  let watcher: Browser | undefined;
  let origin = '';

  const ended = async (): Promise<number | null> => {
    if (host && host.exitCode === null && host.signalCode === null) await once(host, 'exit');
    return host?.exitCode ?? null;
  };
  const end = (signal: NodeJS.Signals): Promise<number | null> => {
    host?.kill(signal);
    return ended();
  };
  const said = async (pattern: RegExp, from = 0): Promise<RegExpExecArray> => {
    for (const deadline = Date.now() + PATIENCE_MS; ;) {
      const match = pattern.exec(output.slice(from));
      if (match) return match;
      const isOver = host?.exitCode !== null || host.signalCode !== null;
      if (isOver || Date.now() > deadline)
        throw new Error(`The program ${isOver ? 'ended' : 'waited'} and never said ${pattern}. It said:\n${output}`);
      await new Promise((done) => setTimeout(done, 30));
    }
  };
  const steerable = `${dataFolder}-browser`;
  const portFile = join(dataFolder, 'browser', 'DevToolsActivePort');
  const run = (shownOn: string | undefined, hear: (text: string) => void): ChildProcess => {
    const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, ...rest } = process.env;
    const started = spawn(process.execPath, ['--enable-source-maps', hostFile], {
      env: {
        ...rest,
        ...(shownOn && { DISPLAY: shownOn, CHROME_PATH: steerable }),
        TAVO_DATA_DIR: dataFolder,
        START_AGAIN_CODE: `${START_AGAIN_CODE}`,
        ...env,
      },
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    });
    door?.leadTo(started);
    for (const stream of [started.stdout, started.stderr]) stream?.setEncoding('utf8').on('data', hear);
    return started;
  };
  const runHost = (shownOn: string | undefined): void => {
    output = '';
    watcher = undefined;
    // Another test's browser may have the port of the last run by now.
    rmSync(portFile, { force: true });
    const running = run(shownOn, (text) => (output += text));
    host = running;
    running.on('exit', (code) => code === START_AGAIN_CODE && host === running && runHost(shownOn));
  };
  const start = async (shownOn?: string): Promise<void> => {
    // As with `npm start`, open tabs go on when the program runs again.
    door ??= await openDoor();
    runHost(shownOn);
    if (!shownOn) await said(ADDRESS);
  };
  const closeAll = (signal: NodeJS.Signals = 'SIGTERM'): Promise<number | null> => {
    door?.close();
    door = undefined;
    return end(signal);
  };
  const startSecond = async (): Promise<{ exitCode: number | null; output: string }> => {
    let heard = '';
    const second = run(undefined, (text) => (heard += text));
    await once(second, 'close');
    return { exitCode: second.exitCode, output: heard };
  };
  const openPage = async (path = '/'): Promise<Page> => {
    const [address] = await said(ADDRESS);
    // Without animations, because each click would wait for a menu or dialog to stop moving.
    const look = { viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' } as const;
    context ??= await (await launchBrowser()).newContext(look);
    context.setDefaultTimeout(PATIENCE_MS);
    const page = await newWindow(context);
    // The address works only once. After that the browser uses the key that it was given.
    if (new URL(address).origin !== origin) {
      origin = new URL(address).origin;
      await page.goto(address, { waitUntil: 'commit' });
      await page.waitForURL(`${origin}/`);
    }
    if (page.url() !== origin + path) await page.goto(origin + path);
    return page;
  };

  const browserUrl = async (): Promise<string | undefined> => {
    const [port] = (await readFile(portFile, 'utf8').catch(() => '')).split('\n');
    return port ? `http://127.0.0.1:${port}` : undefined;
  };
  const windows = async (count: number): Promise<Page[]> => {
    for (const deadline = Date.now() + PATIENCE_MS; ;) {
      // Each sign-out ends the browser, and the next one has another port.
      if (!watcher?.isConnected()) watcher = undefined;
      const url = await browserUrl();
      if (url && !watcher) watcher = await chromium.connectOverCDP(url).catch(() => undefined);
      const pages = watcher?.contexts()[0]?.pages() ?? [];
      // A window starts with an empty page, which the program then replaces. A test must not begin on that one.
      if (pages.length === count && pages.every((page) => WINDOW_ADDRESS.test(page.url()))) {
        hasCrashed = false;
        return pages;
      }
      // A page that comes back a moment later is never shown to who looked before.
      if (hasCrashed) watcher = undefined;
      if (Date.now() > deadline)
        throw new Error(
          `The windows show [${pages.map((page) => page.url())}], not ${count} pages of the program. It said:\n${output}`,
        );
      await new Promise((done) => setTimeout(done, 100));
    }
  };

  let hasCrashed = false;
  const lookAnew = (): void => {
    watcher = undefined;
    hasCrashed = true;
  };

  const program: Program = {
    dataFolder,
    lookAnew,
    start,
    startSecond,
    stop: () => end('SIGTERM'),
    closeAll,
    kill: async () => void (await end('SIGKILL')),
    ended,
    output: () => output,
    said,
    openPage,
    windows,
    browserUrl,
    remove: async () => {
      await context?.browser()?.close();
      // The browser of a killed program may still write into the folder for a moment, so it is ended first.
      await closeAll();
      await rm(steerable, { force: true });
      await rm(dataFolder, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
    },
  };
  // The program controls its browser over a pipe. This script starts it with a port as well, through which the test can
  // connect.
  const { executablePath } = await findBrowser();
  await writeFile(steerable, `#!/bin/sh\nexec '${executablePath}' --remote-debugging-port=0 "$@"\n`, { mode: 0o755 });
  await start(display).catch(async (error: unknown) => {
    await program.remove();
    throw error;
  });
  return program;
}

/** The program whose terminal shows the codes for new accounts. */
type Service = Pick<Program, 'output' | 'said'>;

/** Registers a shop from the first screen on, and resolves when the main screens show. */
export async function registerShop(program: Service, page: Page, owner = OWNER): Promise<void> {
  await verifyShop(program, page, owner);
  await passWelcome(page);
}

/** Registers a shop from the first screen on, and answers its code once that is typed. */
export async function verifyShop(
  program: Service,
  page: Page,
  { name, company, phone, email, password }: typeof OWNER,
): Promise<string> {
  const box = (label: string) => page.getByRole('textbox', { name: label });
  const before = program.output().length;
  await page.getByRole('button', { name: 'Create one' }).click();
  await box('Owner name').fill(name);
  await box('Company').fill(company);
  await box('Phone number').fill(phone);
  await box('Email').fill(email);
  await box('Password').first().fill(password);
  await box('Confirm password').fill(password);
  await page.getByRole('button', { name: 'Create account' }).click();
  const [code] = await program.said(TYPED_CODE, before);
  await page.getByText('The code is ').waitFor();
  // As fast as whatever types a code from the clipboard, which is as fast as a scanner.
  await box('Verification code').pressSequentially(code);
  await page.keyboard.press('Enter');
  return code;
}

/** A tab that has loaded itself while somebody is signed in shows nothing before a click, unless the last one was just now. */
export async function goOn(page: Page, shown: Locator): Promise<void> {
  const link = page.getByText('Go on here');
  await link.or(shown).first().waitFor();
  if (await link.isVisible()) await page.keyboard.press('Enter');
  await shown.waitFor();
}

/**
 * Waits for the main screens of a signed-in user who has found their way about: this browser never shows the welcome
 * again, the home page has no checklist, and no tour begins by itself.
 */
export async function passWelcome(page: Page): Promise<void> {
  const wasWelcomed = await page.evaluate((key) => {
    localStorage.setItem('onboardingDashboard', '1');
    return localStorage.getItem(key);
  }, WELCOME_DISMISSED);
  if (wasWelcomed) {
    await goOn(page, page.getByRole('navigation').first());
    await stopTours(page);
    return page.getByText('Starting up…').waitFor({ state: 'detached' });
  }
  const welcome = page.getByRole('dialog', { name: 'Welcome to TAVO beta' });
  await goOn(page, welcome);
  await stopTours(page);
  await welcome.getByRole('checkbox', { name: "Don't show this again" }).check();
  await welcome.getByRole('button', { name: "Let's get started" }).click();
  await welcome.waitFor({ state: 'detached' });
}

/**
 * Switches off the tours. It has to wait until the shop is there, because a new shop begins with new settings. On a
 * slow computer a tour may already show by then.
 */
async function stopTours(page: Page): Promise<void> {
  await page.evaluate(async () => {
    // Without a host the page keeps its settings to itself, and has these from its start.
    await globalThis.api?.settings.set({ tour: { auto: false } });
    await new Promise((drawn) => setTimeout(drawn, 100));
  });
  const close = page.getByRole('button', { name: 'Close tour (Esc)' });
  if (await close.isVisible()) await close.click();
}
