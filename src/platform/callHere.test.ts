import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { CallsHere, fetchBy } from './callHere';
import { canStartStranger, startStranger } from './testStranger';

const post = (url: string, options: RequestInit) => fetchBy(new CallsHere())(url, { method: 'POST', ...options });

async function listen(answer: RequestListener): Promise<string> {
  const server = createServer(answer).listen(0, '127.0.0.1');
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
  const url = await listen((_request, response) => void response.write('{'));
  await expect(post(url, { body: 'sale', signal: AbortSignal.timeout(200) })).rejects.toThrow();
});

test.skipIf(!canStartStranger)("another user's program at the port gets nothing", async () => {
  const stranger = await startStranger();
  const posted = post(`http://localhost:${stranger.port}/`, { body: 'sale', signal: AbortSignal.timeout(3000) });
  await expect(posted).rejects.toMatchObject({ cause: { code: 'NOT_OURS' } });
  expect(stranger.hasGotAny()).toBe(false);
});
