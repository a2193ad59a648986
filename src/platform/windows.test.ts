/*
 * Runs real browser windows on a virtual display and judges them mostly by their titles. A small
 * local server answers with a page whose title is the requested path and whose script acts as that
 * path demands, so a title tells which page is there and what became of it. The server, the
 * display and one `openWindows` result are shared by the whole suite, while a browser starts with
 * a test's first window and is ended after the test. `links` and `asked` grow from test to test
 * and are never emptied, so a check on them needs a path that no other test uses.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { findBrowser } from './browser';
import { newCertificate } from './certificate';
import { listenHere } from './listenHere';
import { findProgram } from './programs';
import { openTestDisplay } from './testDisplay';
import { openWindows, type AppWindows } from './windows';

const { executablePath = '' } = findBrowser('pages');
/**
 * Maximising, minimising and going fullscreen are the work of a window manager, which a bare Xvfb
 * lacks, hence Openbox. Where one of these is missing, the suite is skipped and doesn't fail.
 */
const canShow = process.platform === 'linux' && executablePath !== '' && findProgram('Xvfb') && findProgram('openbox');

describe.skipIf(!canShow)('windows', () => {
  let folder: string;
  let server: Server;
  let origin: string;
  let display: Awaited<ReturnType<typeof openTestDisplay>>;
  let windows: AppWindows;
  const links: string[] = [];
  // Paths that reached the server. A page that was stopped in time leaves no entry here, which a
  // title alone couldn't prove.
  const asked: (string | undefined)[] = [];

  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), 'windows-'));
    server = createServer((request, response) => {
      asked.push(request.url);
      // A window opened at /enter ends with the title "/first", which shows that redirects within
      // the origin are followed.
      if (request.url === '/enter') return response.writeHead(302, { location: '/first' }).end();
      // The refusal has no body, so the browser puts an error page of its own in place, whose
      // address is outside the origin.
      if (request.url === '/refused') return response.writeHead(403).end();
      response.setHeader('content-type', 'text/html');
      // The script picks its act by the path, 300 ms after it runs. `port` is declared further
      // down, which works because this handler first runs when a request comes, and by then the
      // server listens.
      response.end(`<title>${request.url}</title><script>
        const act = { '/blank': () => { const wait = setInterval(() => navigator.userActivation.isActive && (clearInterval(wait), document.title = open('about:blank') ? 'opened' : 'blocked'), 50); }, '/made': () => setTimeout(() => (location = URL.createObjectURL(new Blob(['<title>made</title>'], { type: 'text/html' }))), 1000), '/barred': () => setTimeout(() => (location = '/refused'), 1000), '/leave': () => (location = 'http://localhost:${port}/away'), '/popup': () => setInterval(() => navigator.userActivation.isActive && open('http://localhost:${port}/other'), 200) }[location.pathname];
        if (act) setTimeout(act, 300);
        if (location.pathname === '/staying') {
          onbeforeunload = (event) => event.preventDefault();
          const hang = () => { while (true); };
          Object.defineProperty(document, 'title', { get: () => (setTimeout(hang), 'hangs') });
        }
        if (location.pathname === '/leaving') {
          document.title = [localStorage.size, document.cookie].join();
          localStorage.size = 'large';
          document.cookie = 'left=1; max-age=9999';
        }
        if (location.pathname === '/keys') onkeypress = ({ key }) => (document.title += key);
        if (location.pathname === '/clicked') setInterval(() => dispatchEvent(new Event('pointerdown')), 50);
        if (location.pathname === '/fading') {
          const fading = document.documentElement.animate({ opacity: [1, 0] }, 600_000);
          print = () => (document.title = fading.playState);
        }
        // The rights come a moment after the page.
        if (location.pathname === '/rights') setInterval(async () => {
          const states = ['camera', 'clipboard-read', 'geolocation'].map(async (name) => (await navigator.permissions.query({ name })).state);
          document.title = (await Promise.all(states)).join(' ');
        }, 100);
      </script>`);
    });
    server.listen(0, '127.0.0.1');
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    origin = `http://127.0.0.1:${port}`;
    display = await openTestDisplay();
    // The program keeps its browser to itself; this one lets the test look in as well.
    const watched = join(folder, 'browser');
    // With `exec` the browser takes over the shell's process, so signals and the exit code that
    // the program sees are the browser's own. Port 0 lets the browser choose a free one, which it
    // notes in DevToolsActivePort in its profile.
    writeFileSync(watched, `#!/bin/sh\nexec '${executablePath}' --remote-debugging-port=0 "$@"\n`, { mode: 0o755 });
    windows = openWindows({
      origin,
      emptyPage: '/empty',
      profileFolder: join(folder, 'profile'),
      executablePath: watched,
      onLink: (url) => links.push(new URL(url).pathname),
    });
  });
  // Whatever went wrong in one test, the next one begins without windows.
  afterEach(() => windows.close());
  afterAll(() => {
    // The display is undefined when the setup failed before it was there. The folder goes last, as
    // the browsers' profiles lie in it.
    display?.close();
    server.close();
    rmSync(folder, { recursive: true, force: true });
  });

  // Finds processes by the profile folder in their command line, so other browsers on this
  // computer don't count. The answer is an empty string once none is left.
  const browserProcesses = (profile: string): string =>
    execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
      .split('\n')
      .filter((line) => line.includes(join(folder, profile)))
      .join('\n');

  // The page's `print` is replaced by one that writes the animation's state into the title. The
  // animation takes ten minutes, so "finished" can't come from waiting: it must have been ended
  // before `print` was called.
  test('end what is fading before their print dialog stops the page', async () => {
    const window = await windows.open(`${origin}/fading`);
    await vi.waitFor(async () => expect(await window.title()).toBe('/fading'), 10_000);
    await window.showPrintDialog();
    await vi.waitFor(async () => expect(await window.title()).toBe('finished'), 10_000);
  }, 60_000);

  test('have no place for passwords that somebody lets the browser save', async () => {
    // Reading "Login Data" as a folder is the check itself: were it a file, `readdirSync` would
    // throw.
    await windows.open(`${origin}/first`);
    // The browser would make a file of it.
    expect(readdirSync(join(folder, 'profile', 'Default', 'Login Data'))).toEqual([]);
  }, 60_000);

  test('open, change their state, say so, and end with the last one', async () => {
    const allClosed = vi.fn();
    windows.onAllClosed(allClosed);
    // Both are asked for at once, though the queue in `openWindows` opens them one after the
    // other. The second must join the browser that the first has started.
    const [first, second] = await Promise.all([
      windows.open(`${origin}/enter`),
      windows.open(`${origin}/second`, { width: 1200, height: 700, show: 'fullscreen' }),
    ]);
    expect(await Promise.all([first.title(), second.title()])).toEqual(['/first', '/second']);
    expect(await second.state()).toEqual({ isMaximized: false, isFullScreen: true });
    // The command lines hold the address of the empty page with a random mark behind it, and the
    // real paths must not turn up there.
    expect(browserProcesses('profile')).not.toMatch(/enter|second/);

    const states = { first: vi.fn(), second: vi.fn() };
    first.onState(states.first);
    second.onState(states.second);
    await second.toggleFullscreen();
    await vi.waitFor(
      () => expect(states.second).toHaveBeenCalledWith({ isMaximized: false, isFullScreen: false }),
      5000,
    );
    // It began maximised, and is so again.
    for (const isFullScreen of [true, false]) {
      // Two rounds: the first must give fullscreen and not maximised, the second maximised and not
      // fullscreen. A window that forgot its earlier state would fail in the second.
      await first.toggleFullscreen();
      const state = { isMaximized: !isFullScreen, isFullScreen };
      await vi.waitFor(async () => expect(await first.state()).toEqual(state), 5000);
      // The system may still be on its way through the states before.
      await new Promise((done) => setTimeout(done, 1500));
    }
    await first.toggleMaximize();
    await vi.waitFor(
      () => expect(states.first).toHaveBeenLastCalledWith({ isMaximized: false, isFullScreen: false }),
      5000,
    );
    await first.minimize();
    // A window on its way down comes up again only once it is there.
    await vi.waitFor(async () => {
      await first.focus();
      expect(await first.hasFocus()).toBe(true);
    }, 10_000);
    // The first window has changed several times by now. A single call here shows that its changes
    // aren't reported to the second one's listener.
    expect(states.second).toHaveBeenCalledOnce();
    expect(
      Buffer.from(await first.printToPdf())
        .subarray(0, 5)
        .toString(),
    ).toBe('%PDF-');

    const closed = vi.fn();
    first.onClosed(closed);
    await first.close();
    await vi.waitFor(() => expect(closed).toHaveBeenCalled(), 5000);
    // A closed window still answers, with both states false, where a question to its page would
    // fail.
    expect(await first.state()).toEqual({ isMaximized: false, isFullScreen: false });
    expect(allClosed).not.toHaveBeenCalled();
    await second.close();
    await vi.waitFor(() => expect(allClosed).toHaveBeenCalledOnce(), 10_000);
    // There is no waiting here on purpose: `onAllClosed` promises that the browser has exited by
    // the time it calls.
    expect(browserProcesses('profile')).toBe('');
  });

  const xdotool = findProgram('xdotool') ?? '';
  test.skipIf(!xdotool)(
    "open nothing of the browser's own, also for keys pressed before their page is there",
    async () => {
      // No window is named, so the keys go to whatever has the focus, as those of a person would.
      const press = (...keys: string[]): string =>
        execFileSync(xdotool, ['key', '--delay', '20', ...keys], { encoding: 'utf8' });
      const opening = windows.open(`${origin}/keys`);
      let isOpen = false;
      // `finally` ends the loop below also when opening fails; otherwise it would press keys until
      // the time is up.
      void opening.finally(() => (isOpen = true));
      while (!isOpen) {
        // In an ordinary browser window these open the task manager, the question about caret
        // browsing, the search bar, the save dialog, the developer tools, a new window and the
        // menu.
        press('shift+Escape', 'F7', 'ctrl+f', 'ctrl+s', 'ctrl+shift+i', 'ctrl+n', 'alt+f');
        await new Promise((done) => setTimeout(done, 20));
      }
      const window = await opening;
      // The page adds typed characters to its title, so "/keys" becomes "/keysa". That happens
      // only if the page has the focus and no dialog took the key, and it is tried again until the
      // window is ready.
      await vi.waitFor(async () => {
        press('a');
        expect(await window.title()).toMatch(/a$/);
      }, 10_000);
      // The pattern "." matches any name that isn't empty, so this lists the visible windows that
      // have a name, dialogs included. Apart from Openbox's own, one may remain.
      const shown = execFileSync(xdotool, ['search', '--onlyvisible', '--name', '.', 'getwindowname', '%@'], {
        encoding: 'utf8',
      });
      expect(
        shown
          .trim()
          .split('\n')
          .filter((name) => name !== 'Openbox'),
      ).toEqual([expect.stringContaining('/keys')]);
    },
    60_000,
  );

  test('end for the next person with all that is open in them, though a page hangs or asks whether to stay', async () => {
    const isOver = vi.fn();
    windows.onAllClosed(isOver);
    const left = [await windows.open(`${origin}/staying`), await windows.open(`${origin}/second`)];
    const isClosed = vi.fn();
    // Both windows share one listener, so the two calls expected below mean one for each.
    for (const window of left) window.onClosed(isClosed);
    // This counts as a click, without which the browser lets no page ask.
    expect(await left[0]?.title()).toBe('hangs');
    // Reading the title has set off an endless loop in the page. It needs a moment to begin, or
    // the page would still be able to answer when it is told to close.
    await new Promise((done) => setTimeout(done, 1000));
    const next = await windows.openAnew(`${origin}/first`);
    await vi.waitFor(async () => expect(await next.title()).toBe('/first'), 10_000);
    expect(isClosed).toHaveBeenCalledTimes(2);
    // The old browser has ended, but as another window was being opened meanwhile, the program
    // must not take this for its end.
    expect(isOver).not.toHaveBeenCalled();
    await windows.close();
    await vi.waitFor(() => expect(isOver).toHaveBeenCalledOnce());
  });

  test('show another page though the one before hangs, or asks whether to stay', async () => {
    const window = await windows.open(`${origin}/staying`);
    const isGone = vi.fn();
    window.onPage(isGone);
    // This counts as a click, without which the browser lets no page ask.
    expect(await window.title()).toBe('hangs');
    // The script begins a moment later.
    await new Promise((done) => setTimeout(done, 1000));
    // The old page can neither answer nor agree to leave, so this succeeds only if `load` doesn't
    // depend on it.
    await window.load(`${origin}/second`);
    await vi.waitFor(async () => expect(await window.title()).toBe('/second'), 10_000);
    expect(isGone).toHaveBeenCalledOnce();
    await windows.close();
  });

  test('stay with the program: links that lead out are handed over, and other pages get no window', async () => {
    const leaving = await windows.open(`${origin}/leave`);
    await vi.waitFor(() => expect(links).toContain('/away'), 5000);
    expect(await leaving.title()).toBe('/leave');
    // One puts a page of its own making at a blob address, the other ends on the browser's error
    // page. Neither address begins with the origin, so the window goes back to the origin, whose
    // title is "/". Both wait over a second before they leave, which gives time to read the first
    // title.
    for (const page of ['/made', '/barred']) {
      const left = await windows.open(`${origin}${page}`);
      expect(await left.title()).toBe(page);
      await vi.waitFor(async () => expect(await left.title()).toBe('/'), 10_000);
      await left.close();
    }
    const popup = await windows.open(`${origin}/popup`);
    // Counts as a click, without which the browser opens nothing.
    await popup.title();
    await vi.waitFor(() => expect(links).toContain('/other'), 5000);
    await popup.close();
    const rights = await windows.open(`${origin}/rights`);
    // Camera and clipboard are among the granted permissions; geolocation isn't, and must be
    // refused without a question.
    const areRight = async () => expect(await rights.title()).toBe('granted granted denied');
    await vi.waitFor(areRight, 5000);
    // Closing another window must not take the rights along. The page asks for them again every
    // 100 ms, so after a second the title is no leftover.
    await leaving.close();
    await new Promise((done) => setTimeout(done, 1000));
    await areRight();
    await windows.close();
  });

  test("are all that shows: the browser's own pages close again", async () => {
    const openPages = async (): Promise<string[]> => {
      // Read anew at each call, as a browser started later has another port.
      const [port] = readFileSync(join(folder, 'profile', 'DevToolsActivePort'), 'utf8').split('\n');
      const targets = (await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()) as {
        type: string;
        url: string;
      }[];
      return targets.filter(({ type }) => type === 'page').map(({ url }) => url);
    };
    // Reading the title also counts as the click for which the page waits before it opens an empty
    // window. "opened" proves that there was one, so the next check doesn't pass for want of a
    // stray.
    const opener = await windows.open(`${origin}/blank`);
    await vi.waitFor(async () => expect(await opener.title()).toBe('opened'), 5000);
    await vi.waitFor(async () => expect(await openPages()).toEqual([`${origin}/blank`]), 5000);
    await opener.close();
    await windows.open(`${origin}/till`);
    // Ctrl+N does the same. Pressed several times, it opens a window after the other.
    const newWindow = () =>
      once(
        spawn(executablePath, [`--user-data-dir=${join(folder, 'profile')}`, '--no-sandbox'], { stdio: 'ignore' }),
        'exit',
      );
    // Several at once show that the search for strays goes on after it has closed the first.
    for (const times of [1, 2, 5]) {
      await Promise.all(Array.from({ length: times }, newWindow));
      // The page comes a moment after the command has ended.
      await new Promise((done) => setTimeout(done, 2000));
      await vi.waitFor(async () => expect(await openPages()).toEqual([`${origin}/till`]), 10_000);
    }
    const [port] = readFileSync(join(folder, 'profile', 'DevToolsActivePort'), 'utf8').split('\n');
    const watching = await connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null });
    onTestFinished(() => watching.disconnect());
    // Waiting begins before the command runs, as the page may be closed again too soon to be found
    // afterwards.
    const opened = watching.waitForTarget((one) => one.url().startsWith('chrome://new'));
    void newWindow();
    const typed = await (await opened).createCDPSession();
    // Does what typing an address into that window would do. The page may be closed during the
    // call, so a failure is expected; what counts is that the server was never asked.
    await typed.send('Page.navigate', { url: `${origin}/typed` }).catch(() => undefined);
    await vi.waitFor(async () => expect(await openPages()).toEqual([`${origin}/till`]), 10_000);
    expect(asked).not.toContain('/typed');
    await windows.close();
  }, 60_000);

  test('find what pages keep, and nothing else that somebody left in the browser', async () => {
    const planted = join(folder, 'profile', 'Default', 'Service Worker');
    // The page shows what it finds and then leaves a stored value and a cookie. At first it finds
    // neither, and joining the two gives ",". The second time the stored value is there and the
    // cookie is gone, which gives "large,".
    for (const title of [',', 'large,']) {
      const window = await windows.open(`${origin}/leaving`);
      expect([await window.title(), existsSync(planted)]).toEqual([title, false]);
      await windows.close();
      // Planted between two browsers, this folder must be gone when the next window is open.
      mkdirSync(planted);
    }
  });

  test('open also when the computer was renamed after a power cut, and has no room for temporary files', async () => {
    // /dev/null is no folder, so nothing can be created below it.
    vi.stubEnv('TMPDIR', '/dev/null');
    onTestFinished(() => void vi.unstubAllEnvs());
    await (await windows.open(`${origin}/enter`)).close();
    // A running browser has a lock of its own, and making the link below would fail while that
    // exists.
    await vi.waitFor(() => expect(browserProcesses('profile')).toBe(''), 10_000);
    // The name is read up to the last hyphen, so this lock belongs to process 123 on a computer
    // called "old-name", which isn't this one.
    symlinkSync('old-name-123', join(folder, 'profile', 'SingletonLock'));
    expect(await (await windows.open(`${origin}/second`)).title()).toBe('/second');
  });

  test('show no page of a server that has taken the place of the one they know', async () => {
    const [own, others] = [newCertificate(), newCertificate()];
    const titles: string[] = [];
    // The pin stays that of the first certificate in both rounds. In the first the server proves
    // to be the known one; in the second it answers at the same name with another certificate.
    for (const certificate of [own, others]) {
      const answering = createSecureServer(certificate, (_request, response) => {
        response.setHeader('content-type', 'text/html');
        response.end(
          `<title>in</title><script>fetch('${origin}/reached', { mode: 'no-cors' }).finally(() => (document.title += ' alone'))</script>`,
        );
      });
      const place = await listenHere(answering);
      const known = { origin: 'https://shop.localhost', server: { place, pin: own.pin, showsOthers: false } };
      // A folder for each round, known-0 and known-1, so that the second can't show anything kept
      // from the first.
      const profileFolder = join(folder, `known-${titles.length}`);
      const opened = openWindows({ ...known, emptyPage: '/empty', profileFolder, executablePath });
      const window = await opened.open(`${known.origin}/`);
      if (titles.length === 0) await vi.waitFor(async () => expect(await window.title()).toContain('alone'), 10_000);
      titles.push(await window.title());
      await opened.close();
      answering.close();
    }
    // " alone" is added once the request to the other server has ended, and `asked` tells that it
    // never arrived. The second page must not show at all, so its title lacks "in".
    expect(titles).toEqual(['in alone', expect.not.stringContaining('in')]);
    expect(asked).not.toContain('/reached');
  });

  test('never outlive the program, even a killed one', async () => {
    // Runs in a process of its own, since the test must kill the program without ending itself.
    // "open" is printed after the window is there.
    const script = `
      const { openWindows } = await import(${JSON.stringify(new URL('./windows.ts', import.meta.url).href)});
      const [profileFolder, executablePath, url] = process.argv.slice(1);
      await openWindows({ origin: new URL(url).origin, emptyPage: '/empty', profileFolder, executablePath }).open(url);
      console.log('open');
    `;
    const program = spawn(
      process.execPath,
      ['--import', 'tsx', '--input-type=module', '-e', script, join(folder, 'killed'), executablePath, `${origin}/x`],
      { stdio: ['ignore', 'pipe', 'inherit'] },
    );
    await once(program.stdout, 'data');
    // Without this check, the empty list at the end could also mean that no browser had ever
    // started.
    expect(browserProcesses('killed')).toContain('/empty');
    // SIGKILL leaves the program no chance to clean up, so the browser has to notice by itself
    // that the other end of its pipe is gone.
    program.kill('SIGKILL');
    await vi.waitFor(() => expect(browserProcesses('killed')).toBe(''), 8000);
  });
});
