/*
 * Runs `postHere` against real servers on the loopback address. Two tests use a server inside this
 * process, one that echoes and one that never finishes. The last starts a separate process under
 * another user id, and checks from what that process prints that no data reached it.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { postHere } from './postHere';

async function listen(answer: RequestListener): Promise<string> {
  // Port 0 lets the system pick a free one, which can be read only once the server is listening.
  const server = createServer(answer).listen(0, '127.0.0.1');
  // Closing alone would wait for open connections, and the unfinished answer below keeps one.
  onTestFinished(() => void server.close().closeAllConnections());
  await once(server, 'listening');
  return `http://localhost:${(server.address() as AddressInfo).port}/sales`;
}

test('a program on this computer gets what is posted, and its answer comes back', async () => {
  const url = await listen((request, response) => {
    response.statusCode = 201;
    request.pipe(response);
  });
  const answer = await postHere(url, { headers: { Authorization: 'Bearer key' }, body: '{"total":250}' });
  expect([answer.status, await answer.text()]).toEqual([201, '{"total":250}']);
});

test('an answer that never ends fails at the time limit', async () => {
  const url = await listen((_request, response) => void response.write('{'));
  await expect(postHere(url, { body: 'sale', signal: AbortSignal.timeout(200) })).rejects.toThrow('abort');
});

/** Another user's program, which may let its callers wait. */
const STRANGER = `const server = require('node:net').createServer((socket) => socket.on('data', () => console.log('got it')));
server.listen(0, '127.0.0.1', () => console.log(server.address().port));`;

test.skipIf(process.platform !== 'linux' || process.getuid?.() !== 0)(
  "another user's program at the port gets nothing",
  async () => {
    const stranger = spawn(process.execPath, ['-e', STRANGER], { uid: 65_534, gid: 65_534, cwd: '/' });
    onTestFinished(() => void stranger.kill());
    const said: string[] = [];
    stranger.stdout.on('data', (text) => void said.push(String(text)));
    // The first thing printed is the port, so the program is listening from here on.
    await once(stranger.stdout, 'data');
    const posted = postHere(`http://localhost:${said[0]?.trim()}/`, {
      body: 'sale',
      signal: AbortSignal.timeout(3000),
    });
    await expect(posted).rejects.toMatchObject({ cause: { code: 'ECONNREFUSED' } });
    // Still just the port: any data received would have added "got it".
    expect(said).toHaveLength(1);
  },
);
