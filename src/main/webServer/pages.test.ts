import { once } from 'node:events';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { builtPages } from './pages';

test('a build beside the running program neither hangs its open pages nor hides the new ones', async () => {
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

  await rm(join(folder, 'assets', 'old.js'));
  await writeFile(join(folder, 'index.html'), 'the new one');
  await writeFile(join(folder, 'assets', 'new.js'), '2');

  const { port } = server.address() as AddressInfo;
  const get = async (path: string): Promise<[status: number, text: string, kept: string | null]> => {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { signal: AbortSignal.timeout(3000) });
    return [answer.status, await answer.text(), answer.headers.get('cache-control')];
  };
  expect(await get('/assets/old.js')).toEqual([404, '', null]);
  expect(await get('/assets/new.js')).toEqual([200, '2', 'max-age=31536000, immutable']);
  expect(await get('/')).toEqual([200, 'the new one', 'no-cache']);
});
