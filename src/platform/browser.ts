import { lstatSync, readFileSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { codeOf } from '#basics/errors';
import { isAnothers } from './files';
import { findProgram, forgetOldDesktop, isProgram } from './programs';

type FoundBrowser = { executablePath: string; reason?: undefined } | { executablePath?: undefined; reason: string };

type Environment = Record<string, string | undefined>;

// The first command that is installed is used. Full browsers come before scripts that only start one.
const COMMANDS = [
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium',
  'chromium-browser',
];
const WINDOWS_PLACES = [
  ['Google', 'Chrome', 'Application', 'chrome.exe'],
  ['Microsoft', 'Edge', 'Application', 'msedge.exe'],
  ['Chromium', 'Application', 'chrome.exe'],
];
const MAC_PLACES = ['Google Chrome', 'Microsoft Edge', 'Chromium'].map((name) =>
  join('Applications', `${name}.app`, 'Contents', 'MacOS', name),
);

/** This computer's Chrome, Edge or Chromium, or that in `CHROME_PATH`. Only one for windows needs a display. */
export function findBrowser(
  purpose: 'windows' | 'pages',
  env: Environment = process.env,
  system: NodeJS.Platform = process.platform,
): FoundBrowser {
  if (purpose === 'windows' && !hasDisplay(env, system)) return { reason: 'There is no display here.' };
  if (env.CHROME_PATH) {
    return isProgram(env.CHROME_PATH)
      ? { executablePath: env.CHROME_PATH }
      : { reason: `CHROME_PATH names no program: ${env.CHROME_PATH}` };
  }
  const executablePath = installed(env, system);
  return executablePath ? { executablePath } : { reason: 'No Chrome, Edge or Chromium is installed here.' };
}

/** Whether windows and dialogs can show at all. */
export function hasDisplay(env: Environment = process.env, system: NodeJS.Platform = process.platform): boolean {
  if (system === 'win32' || system === 'darwin') return true;
  return Boolean(env.WAYLAND_DISPLAY) || (env.DISPLAY !== undefined && isOwnDisplay(env.DISPLAY));
}

/** A terminal can outlive its display. Another user may answer in its place since then, and would see every window. */
function isOwnDisplay(name: string): boolean {
  const [, host = '', number = ''] = /^(.*?):(\d+)/.exec(name) ?? [];
  const read = (table: string): string => {
    try {
      return readFileSync(`/proc/net/${table}`, 'latin1');
    } catch {
      return '';
    }
  };
  if (host !== '' && host !== 'unix') {
    // Here, too, if `ssh` leads it to another computer.
    const port = (6000 + Number(number)).toString(16).toUpperCase();
    // Anybody may listen at the other addresses of this computer.
    const address = host === 'localhost' ? '(?:(?:0{16}F{4}0{4})?0100007F|0+(?:1000000)?)' : '\\w+';
    const listening = new RegExp(` ${address}:${port} 0+:0000 0A \\S+ \\S+ \\S+ +(\\d+)`, 'g');
    const users = [...(read('tcp') + read('tcp6')).matchAll(listening)].map(([, uid]) => ({ uid: Number(uid) }));
    return !users.some(isAnothers) && (users.length > 0 || host !== 'localhost');
  }
  const path = `/tmp/.X11-unix/X${number}`;
  const socket = lstatSync(path, { throwIfNoEntry: false });
  return socket !== undefined && !isAnothers(socket) && !isKilled(number);
}

/** The files of a display that was killed stay. One names its process, whose number another user's may have by now. */
function isKilled(display: string): boolean {
  const path = `/tmp/.X${display}-lock`;
  const lock = lstatSync(path, { throwIfNoEntry: false });
  // Where it was cleaned away, any user can put a file of theirs, or a pipe that never ends.
  if (!lock?.isFile() || isAnothers(lock)) return false;
  try {
    const server = Number(readFileSync(path, 'latin1'));
    const running = lstatSync(`/proc/${server}`, { throwIfNoEntry: false });
    if (running) return isAnothers(running);
    // Some systems hide what others run.
    process.kill(server, 0);
    return false;
  } catch (error) {
    return codeOf(error) === 'ESRCH';
  }
}

const UNUSED_PARTS = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'AutofillServerCommunication',
  'InterestFeedContentSuggestions',
  // The list below the address bar is a page, which every window and every printed page would load unseen.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // It keeps a page that has gone, with all connections that are open there.
  'BackForwardCache',
];

/** Keeps a browser to its work: no first-run pages, offers, updates or talk with its maker. */
export function quietArguments(): string[] {
  return [
    '--no-first-run',
    '--no-default-browser-check',
    '--no-service-autorun',
    '--disable-background-mode',
    '--disable-background-networking',
    '--disable-breakpad',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-extensions',
    '--disable-sync',
    `--disable-features=${UNUSED_PARTS.join()}`,
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    '--use-mock-keychain',
    // Without this, each window shows a warning about some of its other arguments.
    '--test-type',
    // Chromium refuses to start for root with its sandbox on.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
}

/** For a browser that is steered over a pipe, and that this program ends itself in the course of quitting. */
export const STEERED = {
  ignoreDefaultArgs: true,
  pipe: true,
  handleSIGINT: false,
  handleSIGTERM: false,
  handleSIGHUP: false,
} as const;

/** The environment for a browser that may write to a folder, and finds its settings there. */
export function environmentIn(folder: string): Environment {
  forgetOldDesktop();
  return {
    ...process.env,
    // Any user of the computer can fill the system's folder for temporary files, and no browser starts then. The path of a
    // socket in there has 107 letters at most.
    ...(folder.length < 60 && { TMPDIR: folder }),
    XDG_CONFIG_DIRS: `${folder}:${process.env.XDG_CONFIG_DIRS || '/etc/xdg'}`,
  };
}

/** A browser from a snap reads no hidden folders. What it shares with this process lies in a folder of its own. */
export function folderForBrowser(executablePath: string, wanted: string): string {
  const isSnap = executablePath.startsWith('/snap/') || realpathSync(executablePath) === '/usr/bin/snap';
  return isSnap ? join(homedir(), 'snap', 'chromium', 'common', wanted.replace(/[^A-Za-z0-9]+/g, '-')) : wanted;
}

function installed(env: Environment, system: NodeJS.Platform): string | undefined {
  if (system === 'win32') {
    const roots = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter((root) => root !== undefined);
    return WINDOWS_PLACES.flatMap((place) => roots.map((root) => join(root, ...place))).find(isProgram);
  }
  if (system === 'darwin')
    return MAC_PLACES.flatMap((place) => [join('/', place), join(homedir(), place)]).find(isProgram);
  return COMMANDS.map((name) => findProgram(name, env.PATH ?? '')).find((path) => path !== undefined);
}
