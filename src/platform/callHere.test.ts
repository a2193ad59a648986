import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { CallsHere, fetchBy } from './callHere';
import { canStartStranger, startStranger } from './testStranger';

const post = (url: string, options: RequestInit) => fetchBy(new CallsHere())(url, { method: 'POST', ...options });

async function listen(answer: RequestListener): Promise<string> {
  const server = createServer(answer).listen(0, '127.0.0.1');
  // `close` alone would wait for an answer that is still open, so the connections are cut as well.
  onTestFinished(() => void server.close().closeAllConnections());
  await once(server, 'listening');
  return `http://localhost:${(server.address() as AddressInfo).port}/sales`;
}

test('a program on this computer gets what is posted, and its answer comes back', async () => {
  const url = await listen((request, response) => {
    response.statusCode = 201;
    request.pipe(response);
  });
  const answer = await post(url, { headers: { Authorization: 'Bearer key' }, body: '{"total":250}' });
  expect([answer.status, await answer.text()]).toEqual([201, '{"total":250}']);
});

test('an answer that never ends fails at the time limit', async () => {
  // The head and one byte do arrive, so the post has to fail while it waits for the rest.
  const url = await listen((_request, response) => void response.write('{'));
  await expect(post(url, { body: 'sale', signal: AbortSignal.timeout(200) })).rejects.toThrow();
});

test.skipIf(process.platform === 'win32')(
  'a port that takes no calls keeps nobody waiting',
  async () => {
    const listens =
      "require('net').createServer().listen(0, '127.0.0.1', 1, function () { console.log(this.address().port) })";
    const holder = spawn(process.execPath, ['-e', listens], { stdio: ['ignore', 'pipe', 'inherit'] });
    // A stopped process doesn't act on SIGTERM until it is continued, but SIGKILL ends it at once.
    onTestFinished(() => void holder.kill('SIGKILL'));
    const [port] = (await once(holder.stdout, 'data')) as [Buffer];
    // Stopped, the process accepts nothing, while the system still queues calls up to the backlog
    // of 1. The eight connections below fill that queue, so the post finds no room.
    holder.kill('SIGSTOP');
    const waiting = Array.from({ length: 8 }, () => connect(Number(port), '127.0.0.1').on('error', () => undefined));
    onTestFinished(() => waiting.forEach((socket) => socket.destroy()));
    await expect.poll(() => waiting.some(({ connecting }) => !connecting)).toBe(true);
    const posted = post(`http://localhost:${Number(port)}/`, { body: 'sale' });
    await expect(posted).rejects.toThrow('fetch failed');
  },
  15_000,
);

test.skipIf(!canStartStranger)("another user's program at the port gets nothing", async () => {
  const stranger = await startStranger();
  stranger.stopAnswering();
  const began = performance.now();
  // No signal is passed here, so a failure within two seconds can't come from a time limit of the
  // caller.
  const unanswered = post(`http://localhost:${stranger.port}/`, { body: 'sale' });
  await expect(unanswered).rejects.toMatchObject({ cause: { code: 'NOT_OURS' } });
  expect(performance.now() - began).toBeLessThan(2000);
  const posted = post(`http://localhost:${stranger.port}/`, { body: 'sale', signal: AbortSignal.timeout(3000) });
  await expect(posted).rejects.toMatchObject({ cause: { code: 'NOT_OURS' } });
  expect(stranger.hasGotAny()).toBe(false);
});
