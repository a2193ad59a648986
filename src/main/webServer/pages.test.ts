/*
 * Serves a throwaway folder through `builtPages` on a real HTTP server and checks what a client
 * gets when the files change, when an address is full of dots and when a range runs backwards.
 * Both tests get a folder and a port of their own from `servedFolder`, which also registers the
 * clean-up, so a test has nothing to close itself.
 */
import { once } from 'node:events';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, get as request, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { builtPages } from './pages';

async function servedFolder() {
  const folder = await mkdtemp(join(tmpdir(), 'pages-'));
  await mkdir(join(folder, 'assets'));
  await writeFile(join(folder, 'index.html'), 'old');
  await writeFile(join(folder, 'assets', 'old.js'), '1');
  const server = createServer(builtPages(folder)).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(async () => {
    server.closeAllConnections();
    server.close();
    await rm(folder, { recursive: true });
  });
  return { folder, port: (server.address() as AddressInfo).port };
}

test('a build beside the running program neither hangs its open pages nor hides the new ones', async () => {
  const { folder, port } = await servedFolder();
  // The files change only after the server has started. A list of files made at the start would
  // still name old.js and miss new.js.
  await rm(join(folder, 'assets', 'old.js'));
  await writeFile(join(folder, 'index.html'), 'the new one');
  await writeFile(join(folder, 'assets', 'new.js'), '2');

  const get = async (path: string): Promise<[status: number, text: string, kept: string | null]> => {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { signal: AbortSignal.timeout(3000) });
    return [answer.status, await answer.text(), answer.headers.get('cache-control')];
  };
  expect(await get('/assets/old.js')).toEqual([404, '', null]);
  expect(await get('/assets/new.js')).toEqual([200, '2', 'max-age=31536000, immutable']);
  // "/reports" is no file, so it falls back to the one page. The dot in "a.b" doesn't matter, as
  // only the part before "?" is looked at.
  for (const path of ['/', '/reports?search=a.b']) expect(await get(path)).toEqual([200, 'the new one', 'no-store']);
  // Nobody may keep the program from all others by an address.
  expect(await get(`/${'a.aa'.repeat(1000)}!`)).toEqual([404, '', null]);
});

test('a piece of a file that ends before it begins does no harm', async () => {
  const { port } = await servedFolder();
  // From byte 2 back to byte 1 is no valid range. `builtPages` drops the header, so all three
  // bytes come with 200.
  const asked = request({ port, path: '/', headers: { range: 'bytes=2-1' } });
  const [answer] = (await once(asked, 'response')) as [IncomingMessage];
  expect([answer.statusCode, await answer.toArray()]).toEqual([200, [Buffer.from('old')]]);
});
