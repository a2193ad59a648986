/*
 * Checks `apiFetch` over real HTTP against a server on this machine, so that headers, redirects
 * and unfinished answers take their real way. The tests share that one server, and each sets
 * `serve` before it calls.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { NoAnswer } from '../apiError';
import { REQUEST_TIMEOUT_MS, apiFetch } from './client';
import type { RequestOptions } from './run';

let serve: (request: IncomingMessage, response: ServerResponse) => void;
/**
 * Looks `serve` up at each request; handed over directly, it would still be undefined here.
 */
const server = createServer((request, response) => serve(request, response));
// Port 0 has the system pick a free one, which `call` reads from the server's address.
beforeAll(() => new Promise<void>((done) => server.listen(0, '127.0.0.1', done)));
afterEach(() => vi.useRealTimers());
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

function call(options: RequestOptions = {}) {
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return apiFetch(
    { baseUrl, token: 'token', apiKey: 'key' },
    '/api/units?page=1',
    options,
    new AbortController().signal,
  );
}

it('calls in the name of the session', async () => {
  // Answers only once a body arrives, so a call without one would hang here.
  serve = (request, response) =>
    request.on('data', (body) => {
      const { authorization, 'x-api-key': key, 'content-type': type } = request.headers;
      response.end(JSON.stringify([request.method, request.url, authorization, key, type, String(body)]));
    });
  expect(await call({ method: 'PUT', body: { a: 1 } })).toEqual([
    'PUT',
    '/api/units?page=1',
    'Bearer token',
    'key',
    'application/json',
    '{"a":1}',
  ]);
});

it.each(['', '<html>'])('reads the answer %j as nothing', async (body) => {
  serve = (_request, response) => response.end(body);
  expect(await call()).toBeNull();
});

// `message` goes before `error`, and without either the status makes the sentence. Were the 307
// followed, it would not end as an `ApiError` with that status.
it.each([
  [404, '{"message":"Not yet","error":"Other"}', 'Not yet'],
  [422, '{"error":"Too long"}', 'Too long'],
  [500, '', 'Request failed (500)'],
  [307, '', 'Request failed (307)'],
])('fails on %i %s', async (status, body, message) => {
  serve = (_request, response) => response.writeHead(status, { location: 'http://127.0.0.1:9/' }).end(body);
  await expect(call()).rejects.toMatchObject({ name: 'ApiError', status, message });
});

it('gives up an answer that begins and never ends', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The clock jumps once the first byte is written, so the limit has to cover reading the body,
  // too.
  serve = (_request, response) => response.write('{', () => vi.advanceTimersByTime(REQUEST_TIMEOUT_MS));
  const failure = await call().catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(NoAnswer);
  expect(failure).toMatchObject({ message: expect.stringContaining('takes too long') as string });
});
