import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { launch, type Browser, type Page, type PDFOptions } from 'puppeteer-core';
import { STEERED, environmentIn, folderForBrowser, quietArguments } from './browser';
import { printPdf, turnedFor, type PaperSize } from './printers';

export interface PageOptions {
  /** A name such as "A4", or a size in micrometres. Without one, the page's own CSS decides, or else it is A4. */
  pageSize?: string | PaperSize;
  landscape?: boolean;
}

/** Turns HTML pages into PDF and into jobs for printers. */
export interface Pages {
  toPdf(html: string, options?: PageOptions): Promise<Uint8Array>;
  /** Prints without a dialog. */
  print(html: string, options: PageOptions & { deviceName: string }): Promise<void>;
  /** The size of a page that is printed on a roll, whose CSS leaves the length open; undefined for any other page. */
  paperFromRoll(html: string): Promise<PaperSize | undefined>;
  /** Ends all that is in work. What comes next starts at once. */
  giveUp(why: Error): Promise<void>;
  close(): Promise<void>;
}

const MILLIMETRES: Record<string, [width: number, height: number]> = {
  A3: [297, 420],
  A4: [210, 297],
  A5: [148, 210],
  A6: [105, 148],
  B4: [257, 364],
  B5: [182, 257],
  Letter: [215.9, 279.4],
  Legal: [215.9, 355.6],
  Tabloid: [279.4, 431.8],
  Executive: [184.15, 266.7],
  Statement: [139.7, 215.9],
  Folio: [210, 330],
};

interface Running {
  browser: Browser;
  /** The browser's profile, with the pages that it prints. */
  place: string;
  /** Why the program ends it. Work that fails now isn't tried again. */
  ending?: Error;
}

/** The browser takes 280 MB. Sales of a quiet hour still find it running. */
const IDLE_MS = 10 * 60_000;

/** Each page has a process of its own, and pages of this many letters take up to 500 MB. A receipt needn't wait for a report. */
const MOST_AT_ONCE = 3;
const LONGEST = 20_000_000;

/** One hidden browser, which ends after some idle minutes. Its pages run no scripts and reach only themselves. */
export function openPages({
  executablePath,
  folder,
  after,
}: {
  executablePath: string;
  folder: string;
  /** Calls `run` after a pause, and answers how to cancel that. */
  after(ms: number, run: () => unknown): () => void;
}): Pages {
  const home = folderForBrowser(executablePath, folder);
  const swept = discardLeftovers(home);
  let current: Promise<Running> | undefined;
  let pagesInWork = 0;
  const waiting: { go(): void; fail(why: Error): void }[] = [];
  let cancelEnd = (): void => undefined;

  const start = async (): Promise<Running> => {
    await swept;
    await mkdir(home, { recursive: true });
    const place = await mkdtemp(join(home, PLACE));
    const args = [`--user-data-dir=${place}`, ...quietArguments(), '--headless', '--hide-scrollbars', 'about:blank'];
    try {
      const browser = await launch({ ...STEERED, executablePath, args, env: environmentIn(place) });
      browser.once('disconnected', () => void discard(place).catch(() => undefined));
      return { browser, place };
    } catch (cause) {
      await discard(place);
      throw new Error("The browser that prints pages doesn't start.", { cause });
    }
  };
  const end = async (): Promise<void> => {
    const ending = current;
    // A page that comes now starts a browser of its own.
    current = undefined;
    const running = await ending?.catch(() => undefined);
    if (!running) return;
    running.ending = new Error('The browser that prints pages ends.');
    await running.browser.close();
    await discard(running.place);
  };

  /** Starts the browser again, once, when it has died or dies during the work. */
  const tryTwice = async <T>(work: (running: Running) => Promise<T>): Promise<T> => {
    for (let attempt = 1; ; attempt++) {
      const starting = (current ??= start());
      const running = await starting.catch((error: unknown) => {
        if (current === starting) current = undefined;
        throw error;
      });
      try {
        return await whileItRuns(running.browser, work(running));
      } catch (cause) {
        if (running.browser.connected || running.ending) throw running.ending ?? cause;
        if (current === starting) current = undefined;
        if (attempt === 2)
          throw new Error('The browser that prints pages ended during the work. Try again.', { cause });
      }
    }
  };
  const withPage = async <T>(html: string, work: (page: Page) => Promise<T>): Promise<T> => {
    if (html.length > LONGEST) throw new Error('This is too long to print at once. Print a part at a time.');
    while (pagesInWork >= MOST_AT_ONCE) await new Promise<void>((go, fail) => waiting.push({ go, fail }));
    cancelEnd();
    pagesInWork++;
    try {
      return await tryTwice((running) => workOn(running, html, work));
    } finally {
      pagesInWork--;
      waiting.shift()?.go();
      if (pagesInWork === 0) cancelEnd = after(IDLE_MS, end);
    }
  };

  const toPdf = (html: string, options: PageOptions): Promise<{ pdf: Uint8Array; paper?: PaperSize }> =>
    withPage(html, async (page) => {
      const paper = paperOf(options) ?? (await measureRoll(page, html));
      const size = paper
        ? { width: inches(paper.width), height: inches(paper.height) }
        : { preferCSSPageSize: true, format: 'a4' as const };
      return { paper, pdf: await pdfOf(page, size) };
    });

  return {
    toPdf: async (html, options = {}) => (await toPdf(html, options)).pdf,
    print: async (html, { deviceName, ...options }) => {
      const { pdf, paper } = await toPdf(html, options);
      await printPdf(pdf, deviceName, paper);
    },
    paperFromRoll: async (html) => (ROLL.test(html) ? withPage(html, (page) => measureRoll(page, html)) : undefined),
    giveUp: async (why) => {
      for (const { fail } of waiting.splice(0)) fail(why);
      // It may be busy with a page for minutes, and close only then.
      const running = await current?.catch(() => undefined);
      if (pagesInWork === 0 || !running) return;
      current = undefined;
      running.ending = why;
      running.browser.process()?.kill('SIGKILL');
    },
    close: end,
  };
}

/** Fails as soon as the browser ends. Some of its calls would never return then. */
function whileItRuns<T>(browser: Browser, work: Promise<T>): Promise<T> {
  return new Promise((done, fail) => {
    const giveUp = (): void => fail(new Error('The browser has ended.'));
    browser.once('disconnected', giveUp);
    void work.then(done, fail).finally(() => browser.off('disconnected', giveUp));
  });
}

async function workOn<T>({ browser, place }: Running, html: string, work: (page: Page) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(place, 'page-'));
  try {
    const file = join(folder, 'page.html');
    await writeFile(file, ALONE + html, { mode: 0o600 });
    const page = await browser.newPage();
    try {
      await keepAlone(page, pathToFileURL(file).href);
      return await work(page);
    } finally {
      await page.close().catch(() => undefined);
    }
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Tags for screen readers make a long table's PDF twenty times as large, and hundreds of sheets take minutes. */
async function pdfOf(page: Page, size: PDFOptions): Promise<Uint8Array> {
  const margin = { top: 0, right: 0, bottom: 0, left: 0 };
  try {
    return await page.pdf({ ...size, margin, printBackground: true, tagged: false, timeout: 180_000 });
  } catch (cause) {
    throw new Error("The pages couldn't be made. Try again; if they are very many, print a part at a time.", { cause });
  }
}

/** A browser that has just ended may still hold its folder for a moment. */
const discard = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });

const PLACE = 'pages-';

/** A process that was killed leaves its browser's folder behind, and the page that it was printing. */
async function discardLeftovers(home: string): Promise<void> {
  const names = await readdir(home).catch(() => []);
  await Promise.allSettled(names.filter((name) => name.startsWith(PLACE)).map((name) => discard(join(home, name))));
}

/** Holds in frames, too, which have a process of their own. */
const ALONE = `<!doctype html><meta http-equiv="content-security-policy"
  content="default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'">`;

async function keepAlone(page: Page, url: string): Promise<void> {
  await page.setRequestInterception(true);
  page.on('request', (request) => {
    const isOwn = request.url() === url || request.url().startsWith('data:');
    void (isOwn ? request.continue() : request.abort()).catch(() => undefined);
  });
  await page.goto(url, { waitUntil: 'load' });
}

/** The size as it goes into the printer; undefined where the page's own rules decide. */
function paperOf({ pageSize, landscape = false }: PageOptions): PaperSize | undefined {
  const named = typeof pageSize === 'string' ? MILLIMETRES[pageSize] : undefined;
  const size = named ? { width: named[0] * 1000, height: named[1] * 1000 } : pageSize;
  if (typeof size !== 'object') return landscape ? { width: 297_000, height: 210_000 } : undefined;
  return turnedFor(landscape, size);
}

const inches = (micrometres: number): string => `${micrometres / 25_400}in`;

const MICROMETRES: Record<string, number> = { mm: 1000, cm: 10_000, in: 25_400 };
const ROLL = /@page[^{}@]*\{[^{}@]*\bsize:\s*([\d.]+)(mm|cm|in)\s+auto/i;

/** Paper from a roll is as long as its page ("size: 80mm auto"), which the browser can't do by itself. */
async function measureRoll(page: Page, html: string): Promise<PaperSize | undefined> {
  const roll = ROLL.exec(html);
  if (!roll) return undefined;
  const [, length, unit = ''] = roll;
  const width = Number(length) * (MICROMETRES[unit.toLowerCase()] ?? 0);
  await page.emulateMediaType('print');
  const margins = (await page.evaluate(READ_MARGINS)) as { left: number; right: number; ends: number };
  const pixel = 25_400 / 96;
  // The browser cuts off content in the last part of a pixel, such as a frame's right edge.
  const content = Math.max(1, Math.floor(width / pixel - margins.left - margins.right));
  await page.addStyleTag({ content: `@page { margin-right: ${width / pixel - margins.left - content}px }` });
  await page.setViewport({ width: content, height: 1 });
  const height = Number(
    await page.evaluate(
      'Math.max(document.documentElement.getBoundingClientRect().height, document.body.scrollHeight)',
    ),
  );
  // Two pixels more, so that rounding never moves the last line to a second page.
  return { width, height: Math.ceil((height + margins.ends + 2) * pixel) };
}

// A text and no function: the compiler may add calls to a function that don't exist in the page.
const READ_MARGINS = `(() => {
  const rule = [...document.styleSheets].flatMap((sheet) => [...sheet.cssRules]).findLast((one) => one instanceof CSSPageRule);
  const probe = document.createElement('div');
  document.body.append(probe);
  const pixels = (side) => {
    probe.style.cssText = 'position: absolute; width: ' + (rule?.style['margin' + side] || '0');
    return probe.getBoundingClientRect().width;
  };
  const margins = { left: pixels('Left'), right: pixels('Right'), ends: pixels('Top') + pixels('Bottom') };
  probe.remove();
  return margins;
})()`;
