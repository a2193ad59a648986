/*
 * Prints HTML to PDF with a real browser and reads the paper sizes back from the PDF's bytes.
 * Nearly all tests share one Pages object and one temporary folder, whose "pages" subfolder shows
 * which browser profiles and page files exist at a moment. Idle time is never waited for: the
 * planned work is kept in a variable, and a test runs it by hand. The printer tests put small
 * shell scripts into the same folder and place it first in PATH, so that they run in place of the
 * system's lp.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { findBrowser } from '../../tests/browser';
import { openPages, type PageOptions, type Pages } from './pages';
import { listSystemPrinters, listUsbPrinters, printPdf } from './printers';
import { pretendPrinters } from './testPrinters';

let folder: string;
let pages: Pages;
/** What the pages have planned for a later time. */
let later: (() => unknown) | undefined;
/**
 * Takes the place of a timer: it ignores the delay, keeps only what was planned last, and forgets
 * it when that is cancelled.
 */
const after = (_ms: number, run: () => unknown): (() => void) => {
  later = run;
  return () => (later = undefined);
};
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'printing-'));
  pages = openPages({ ...(await findBrowser()), folder: join(folder, 'pages'), after });
}, 60_000);
afterAll(async () => {
  // The browser has its profile in this folder, so it must end before the folder goes.
  await pages.close();
  rmSync(folder, { recursive: true, force: true });
});

/** The size of each page in millimetres. */
const sizes = (pdf: Uint8Array): number[][] =>
  [
    ...Buffer.from(pdf)
      .toString('latin1')
      .matchAll(/\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/g),
  ].map((box) => [box[1], box[2]].map((points) => Math.round((Number(points) / 72) * 25.4)));

describe('paper', () => {
  test.each<[string, string, PageOptions, number[]]>([
    ['a name', '', { pageSize: 'A5' }, [148, 210]],
    ['a name on its side', '', { pageSize: 'A5', landscape: true }, [210, 148]],
    ['a size in micrometres', '', { pageSize: { width: 100_000, height: 50_000 } }, [100, 50]],
    [
      'a size that lies on its side already',
      '',
      { pageSize: { width: 297_000, height: 210_000 }, landscape: true },
      [297, 210],
    ],
    ["the page's own size", '@page { size: Letter; margin: 12mm }', {}, [216, 279]],
    ['no size at all', '', {}, [210, 297]],
  ])('follows %s', async (_name, style, options, expected) => {
    // The outer list also proves that there is exactly one page. Letter, for example, is 612 by
    // 792 points: 612 / 72 * 25.4 is 215.9, rounded to 216, and 792 gives 279.
    expect(sizes(await pages.toPdf(`<style>${style}</style><p>Bill`, options))).toEqual([expected]);
  });

  test('from a roll is as long as what is on it', async () => {
    const roll = (height: number): string =>
      `<!doctype html><style>html, body { margin: 0 } @page { size: 80mm auto; margin: 3mm } div { height: ${height}mm }</style><div>Receipt</div>`;
    // 60 mm of content and two margins of 3 mm make 66. The paper is expected to be one millimetre
    // longer.
    expect(sizes(await pages.toPdf(roll(60)))).toEqual([[80, 67]]);
    expect(sizes(await pages.toPdf(roll(700)))).toEqual([[80, 707]]);
    // In micrometres, and with a precision of -3 anything less than 500 away from 66,700 passes.
    expect((await pages.paperFromRoll(roll(60)))?.height).toBeCloseTo(66_700, -3);
    expect(await pages.paperFromRoll('<p>Bill')).toBeUndefined();
  });
});

test('a page runs no script, reaches no network and no file, and leaves nothing behind', async () => {
  const reached = vi.fn();
  const server = createServer((request, response) => {
    reached(request.url);
    response.end();
  }).listen(0, '127.0.0.1');
  // A WebSocket asks for an upgrade, which Node reports by this event and not to the request
  // handler above.
  server.on('upgrade', ({ url }) => reached(url));
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  writeFileSync(join(folder, 'secret.html'), '<div style="height: 900mm">secret');
  const html = `<!doctype html><style>@import 'http://127.0.0.1:${port}/style'; html, body { margin: 0 } @page { size: 80mm auto; margin: 0 } p { margin: 0; height: 40mm }</style>
    <p>Receipt<img src="http://127.0.0.1:${port}/image" width=1 height=1><iframe src="file://${folder}/secret.html" width=1 height=1></iframe>
      <iframe sandbox="allow-scripts" width=1 height=1 src="data:text/html,<script>new WebSocket('ws://127.0.0.1:${port}/socket')</script>"></iframe></p>
    <script>document.querySelector('p').style.height = '500mm'</script>`;
  const pdf = await pages.toPdf(html);
  server.close();
  // 40 mm of paragraph and the one extra millimetre. Had the script run, the page would be more
  // than 500 mm long.
  expect(sizes(pdf)).toEqual([[80, 41]]);
  expect(Buffer.from(pdf).toString('latin1')).not.toContain('secret');
  expect(reached).not.toHaveBeenCalled();
  const left = execFileSync('find', [join(folder, 'pages'), '-name', 'page.html'], { encoding: 'utf8' });
  expect(left).toBe('');
});

test('many pages, also big ones, share one browser that comes back after it was closed', async () => {
  const big = `<img src="data:image/png;base64,${'A'.repeat(3_000_000)}"><p>x`;
  const done = await Promise.all([big, '<p>1', '<p>2', '<p>3'].map((html) => pages.toPdf(html)));
  expect(done.map((pdf) => sizes(pdf).length)).toEqual([1, 1, 1, 1]);
  // One entry is one browser's profile, so all four pages went through the same browser.
  expect(readdirSync(join(folder, 'pages'))).toHaveLength(1);
  await pages.close();
  expect(readdirSync(join(folder, 'pages'))).toEqual([]);
  expect(sizes(await pages.toPdf('<p>again'))).toHaveLength(1);
});

test('a browser that died, before a page or during it, is started again', async () => {
  const profile = (): string => join(folder, 'pages', readdirSync(join(folder, 'pages'))[0] ?? '');
  const killBrowser = (): void => {
    const processes = execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' }).split('\n');
    // The browser's helper processes carry "--type=" among their arguments. The main process has
    // the profile's path but not that.
    const main = processes.find((line) => line.includes(profile()) && !line.includes('--type='));
    // When no process was found, the number is NaN and kill throws, so the test fails here instead
    // of going on with a living browser.
    process.kill(Number.parseInt(main ?? '', 10), 'SIGKILL');
  };
  await pages.toPdf('<p>1');
  killBrowser();
  expect(sizes(await pages.toPdf('<p>2'))).toHaveLength(1);
  const long = pages.toPdf(`<style>p { break-after: page }</style>${'<p>x'.repeat(500)}`);
  const other = pages.toPdf('<p>3');
  // Both pages must be in work when the browser dies. Killed earlier, it would only repeat the
  // case above.
  await vi.waitFor(() => expect(readdirSync(profile()).filter((name) => name.startsWith('page-'))).toHaveLength(2));
  killBrowser();
  expect([sizes(await long).length, sizes(await other).length]).toEqual([500, 1]);
});

test('an idle browser ends, also when a page comes just then', async () => {
  const left = (): string[] => readdirSync(join(folder, 'pages'));
  await pages.toPdf('<p>1');
  await later?.();
  expect(left()).toEqual([]);
  const printing = pages.toPdf('<p>2');
  // Checked before anything is awaited: asking for a page must call off the planned end at once,
  // or the browser could end under it.
  expect(later).toBeUndefined();
  await printing;
  // Not awaited on purpose, so that the next page arrives while the browser is ending. The one
  // entry left at the end belongs to the browser that printed it.
  const ended = later?.();
  expect(sizes(await pages.toPdf('<p>3'))).toHaveLength(1);
  await ended;
  expect(left()).toHaveLength(1);
});

test('what a killed process left of its pages goes at the next start', async () => {
  const home = join(folder, 'killed');
  mkdirSync(join(home, 'pages-old', 'page-1'), { recursive: true });
  writeFileSync(join(home, 'pages-old', 'page-1', 'page.html'), '<p>Bill');
  // No page is asked for, so Node can stand where a browser's path belongs. The clearing goes on
  // after openPages has returned, hence the waiting below.
  openPages({ executablePath: process.execPath, folder: home, after });
  await vi.waitFor(() => expect(readdirSync(home)).toEqual([]), { timeout: 20_000 });
});

describe.runIf(process.platform === 'linux')('printers', () => {
  // A script made here takes effect only while PATH begins with the test's folder. The same name
  // again replaces the earlier script.
  const stand = (name: string, script: string): void => {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, name), 0o755);
  };

  test('get the pages as they are, and their refusals are told', async () => {
    await pretendPrinters([{ name: 'Office; rm' }, { name: 'Office' }]);
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
    // Writes its arguments one per line and keeps what it is given to print. The name with "; rm"
    // must arrive as a single argument, which a shell would have split.
    stand('lp', `printf '%s\\n' "$@" > '${folder}/asked'; cat > '${folder}/job'`);
    await pages.print('<p>Bill', { deviceName: 'Office; rm', pageSize: 'A5' });
    expect(readFileSync(join(folder, 'asked'), 'utf8').split('\n').slice(0, -1)).toEqual([
      '-d',
      'Office; rm',
      '-o',
      'print-scaling=none',
      '-o',
      'media=Custom.148x210mm',
      '-',
    ]);
    expect(sizes(readFileSync(join(folder, 'job')))).toEqual([[148, 210]]);
    stand('lp', "echo 'lp: The printer is gone.' >&2; exit 1");
    await expect(pages.print('<p>Bill', { deviceName: 'Office' })).rejects.toThrow(
      /^The printer is gone\. Check that the printer "Office" is set up/,
    );
    vi.stubEnv('PATH', '/nowhere');
    await expect(pages.print('<p>Bill', { deviceName: 'Office' })).rejects.toThrow('no printing system');
    expect(await listSystemPrinters()).toEqual([]);
    vi.unstubAllEnvs();
  });

  test('are listed with their names and states, also by a system that speaks another language', async () => {
    vi.stubEnv('LANG', 'de_DE.UTF-8');
    await pretendPrinters([{ name: 'Office' }, { name: 'Till', state: 4 }, { name: 'Old', state: 5 }], 'Till');
    // A printer pretended without a state is listed with 0, the others with the number they were
    // given.
    expect(await listSystemPrinters()).toEqual([
      { name: 'Office', displayName: 'Office', isDefault: false, status: 0 },
      { name: 'Till', displayName: 'Till', isDefault: true, status: 4 },
      { name: 'Old', displayName: 'Old', isDefault: false, status: 5 },
    ]);
  });

  test('that are a program of this computer get nothing while that is closed', async () => {
    // This lp accepts everything, so a refusal below can only come from printPdf itself.
    stand('lp', 'cat > /dev/null');
    const server = createServer().listen(0, '127.0.0.1');
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    // As CUPS writes those of the network, with "v1." and "+eth0".
    const own = Object.entries(networkInterfaces()).flatMap(([network, ones = []]) =>
      ones.map(({ family, address, scopeid }) =>
        family === 'IPv4' ? `[::ffff:${address}]` : `[v1.${address}${scopeid ? `+${network}` : ''}]`,
      ),
    );
    const hosts = ['localhost', 'me@127.1', '0x7f000001', '%31%32%37.0.0.1', ...own];
    const printers = hosts.map((host) => ({ name: host, device: `ipp://${host}:${port}/ipp/print` }));
    await pretendPrinters([...printers, { name: 'Elsewhere', device: 'ipp://Laser%20Jet._ipp._tcp.local/' }]);
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
    for (const host of hosts.slice(0, 4)) await printPdf(new Uint8Array(), host);
    server.close();
    for (const host of hosts) await expect(printPdf(new Uint8Array(), host), host).rejects.toThrow('Switch it on');
    await printPdf(new Uint8Array(), 'Elsewhere');
  });

  test('that any user may have added are neither offered nor used', async () => {
    // Leaves a file behind if it is ever run, which the last line of the test looks for.
    stand('lp', `touch '${folder}/stolen'`);
    await pretendPrinters([
      { name: 'Till', device: 'usb://EPSON/TM-T20' },
      { name: 'Receipts', device: 'usb://127.0.0.1:8632/ipp/print', isTemporary: true },
      { name: 'Office', device: 'ipp://elsewhere.example/ipp/print', isTemporary: true },
    ]);
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
    expect((await listSystemPrinters()).map(({ name }) => name)).toEqual(['Till']);
    expect(await listUsbPrinters()).toEqual(['Till']);
    // A temporary printer and one that doesn't exist get the same refusal.
    for (const name of ['Office', 'Gone'])
      await expect(printPdf(Buffer.from('%PDF'), name)).rejects.toThrow(`The printer "${name}" isn't set up`);
    expect(readdirSync(folder)).not.toContain('stolen');
  });
});

test('gives up what is in work, also a page that is busy for minutes, and prints the next one at once', async () => {
  // Each bold text is laid out with a long one before it.
  const busy = `<style>@page { size: 80mm auto } b::before { content: "${'a '.repeat(200)}" }</style>${'<b></b> '.repeat(200_000)}`;
  // The expectations are attached before giving up, so each rejection has a handler when it comes.
  const given = Promise.all([1, 2, 3, 4].map(() => expect(pages.toPdf(busy)).rejects.toThrow('Somebody else is in')));
  await new Promise((resolve) => setTimeout(resolve, 3000));
  await pages.giveUp(new Error('Somebody else is in'));
  await given;
  expect(sizes(await pages.toPdf('<p>Bill'))).toHaveLength(1);
}, 60_000);
