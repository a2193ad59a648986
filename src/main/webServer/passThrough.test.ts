/*
 * Runs `passThrough` between real servers on this computer: one plays the service, another the
 * program's host, and the test itself plays the page. The first tests have no guard and check how
 * a local service is found and how a missing one is reported. The others use a guard with the real
 * `openTokens`, and compare what the service heard with what the page got back. They share
 * `secrets`, `isIn`, `service` and the recording arrays, which `beforeEach` sets anew.
 */
import { once } from 'node:events';
import { createServer, request, type IncomingMessage, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { text } from 'node:stream/consumers';
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { CLOUD_PATH, UNREACHED_HEADER } from '#bridge/services';
import { SESSION_SECRET } from '#shared/permissions/signedIn';
import { openTokens } from '../staff/tokens';
import { passThrough, type PageGuard } from './passThrough';

async function serve(address: string, answer: RequestListener): Promise<number> {
  const server = createServer(answer).listen(0, address);
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

/**
 * A computer without IPv6 has no "::1" to listen at, so the next test runs only for the loopback
 * addresses that are really there.
 */
const ownAddresses = Object.values(networkInterfaces()).flatMap((one) => one?.map(({ address }) => address) ?? []);

test.each(['127.0.0.1', '::1'].filter((address) => ownAddresses.includes(address)))(
  'finds a program of this computer that listens on %s, and calls it by the name that people know',
  async (address) => {
    // The service sends back the Host header it got. That shows the name in the call, "localhost",
    // whichever of the two addresses the connection went to.
    const service = await serve(address, ({ headers }, response) => response.end(headers.host));
    const cloud = `http://localhost:${service}`;
    const host = await serve('127.0.0.1', (request, response) => void passThrough(cloud, request, response));
    const answer = await fetch(`http://127.0.0.1:${host}${CLOUD_PATH}/api`);
    expect(await answer.text()).toBe(`localhost:${service}`);
  },
);

// The empty address fails before a connection is tried, the other one because nothing is expected
// to listen at port 1. A page sees the same header in both cases.
test.each(['', 'http://127.0.0.1:1'])('says that the service at "%s" gives no answer', async (cloud) => {
  const host = await serve('127.0.0.1', (request, response) => void passThrough(cloud, request, response));
  const { headers } = await fetch(`http://127.0.0.1:${host}${CLOUD_PATH}/api`);
  expect(headers.get(UNREACHED_HEADER)).toBe('1');
});

describe('for the pages of a program with a host', () => {
  const secrets = new Map<string, string>();
  const answer = '{"success":true,"token":"real","user":{"first_name":"آمنہ"}}';
  // For each call its path and authorization, then its body as an entry of its own if there was
  // one.
  const heard: string[] = [];
  // Answers as the guard got them, with the real token still inside.
  const seen: string[] = [];
  const keys: unknown[] = [];
  let isIn = true;
  let service = '';

  const startHost = (): Promise<number> => {
    const isOwnToken = async (token: string) => isIn && token === 'real';
    // `isIn` also decides whether "real" still counts as a token of this program, so setting it to
    // false acts as a sign-out for `hide` and `tokenOf` too.
    const { hide, tokenOf } = openTokens({ get: async (name) => secrets.get(name) }, { isOwnToken });
    const guard: PageGuard = {
      // Calls that need "anybody" pass even after the sign-out, so a late sign-in gets as far as
      // `takeAnswer`.
      allow: async ({ needs }) => {
        if (needs !== 'anybody' && !isIn) throw new Error('You are signed out.');
      },
      check: async () => undefined,
      tillKey: async () => 'till',
      async takeAnswer(text) {
        seen.push(text);
        if (!isIn) throw new Error('Somebody else is in.');
        return hide(text);
      },
      tokenOf,
      apiKey: 'key',
    };
    // `service` is read at each request. Its base has a path, so what arrives there begins with
    // "/tavo" in place of `CLOUD_PATH`.
    return serve('127.0.0.1', (request, response) => void passThrough(`${service}/tavo`, request, response, guard));
  };
  const call = async (host: number, path: string, authorization = '', method = 'POST') => {
    const answered = await fetch(`http://127.0.0.1:${host}${path}`, { method, headers: { authorization } });
    return { status: answered.status, body: JSON.parse(await answered.text()) as Record<string, unknown> };
  };
  beforeEach(async () => {
    // A length of 0 empties the arrays in place, as the servers' callbacks hold on to the same
    // ones.
    [isIn, heard.length, seen.length, keys.length] = [true, 0, 0, 0];
    secrets.clear();
    service = `http://127.0.0.1:${await serve('127.0.0.1', (asked, response) => {
      const { url, headers } = asked;
      heard.push(`${url} ${headers.authorization}`);
      keys.push(headers['x-api-key']);
      void text(asked).then((body) => {
        if (body) heard.push(body);
        response.end(answer);
      });
    })}`;
  });

  test("keeps the cloud's tokens, and puts them in where pages show their stand-ins, until the sign-out", async () => {
    const host = await startHost();
    const { token, ...others } = (await call(host, `${CLOUD_PATH}/api/login`)).body;
    expect([others, seen]).toEqual([{ success: true, user: { first_name: 'آمنہ' } }, [answer]]);
    // A sign-in carries the till's key as its authorization, not anything from the page.
    expect(heard).toEqual(['/tavo/api/login Bearer till']);
    expect(token).not.toBe('real');

    secrets.set(SESSION_SECRET, '{"user":{},"token":"real"}');
    const shown = `Bearer ${String(token)}`;
    // The second host has an `openTokens` of its own and shares only `secrets`, so what a page
    // shows must still lead to the token after a restart.
    for (const running of [host, await startHost()]) {
      heard.length = 0;
      await call(running, `${CLOUD_PATH}/api/tickets`, shown);
      expect(heard).toEqual(['/tavo/api/tickets Bearer real']);
    }
    isIn = false;
    heard.length = 0;
    // After the sign-out a call that needs somebody is refused. One for anybody still goes out,
    // but with what the page showed, not with the real token.
    expect((await call(host, `${CLOUD_PATH}/api/tickets`, shown)).status).toBe(403);
    await call(host, `${CLOUD_PATH}/api/desktop/version`, shown);
    expect(heard).toEqual([`/tavo/api/desktop/version ${shown}`]);
    expect(await call(host, `${CLOUD_PATH}/api/login`)).toEqual({
      status: 403,
      body: { message: 'Somebody else is in.' },
    });
  });

  test('sends what comes with a call as part of it, and never as the beginning of the next one', async () => {
    const host = await startHost();
    // This body looks like a request itself. If the service read it as one, `heard` would name the
    // login path as a second call.
    const next = 'POST /tavo/api/login HTTP/1.1\r\nhost: x\r\ncontent-length: 999\r\n\r\n';
    const headers = { 'transfer-encoding': 'chunked' };
    const options = { port: host, path: `${CLOUD_PATH}/api/tickets`, headers };
    const answered = await new Promise<IncomingMessage>((done) => request(options, done).end(next));
    await text(answered);
    expect(heard).toEqual(['/tavo/api/tickets undefined', next]);
  });

  test("puts the service's key, which no page knows, on the calls that ask for it", async () => {
    const url = `http://127.0.0.1:${await startHost()}${CLOUD_PATH}/api/tickets`;
    // An empty header asks for the key and gets it filled in. Without the header, the call goes
    // out without a key.
    for (const headers of [{ 'x-api-key': '' }, undefined]) await fetch(url, { headers });
    expect(keys).toEqual(['key', undefined]);
  });

  test('leaves no answer in the cache of the browser, where the next person would find it', async () => {
    const host = await startHost();
    const cacheOf = async (path: string) =>
      (await fetch(`http://127.0.0.1:${host}${CLOUD_PATH}${path}`)).headers.get('cache-control');
    expect([await cacheOf('/api/tickets'), await cacheOf('/items/tea.png')]).toEqual(['no-store', null]);
  });

  test('forwards no call that no page makes', async () => {
    const host = await startHost();
    // These differ in why they fit no known call: the path, the method, encoded slashes, a
    // picture's name that stands only in the query, or an encoded letter.
    const calls = [
      ['POST', '/api/books/records'],
      ['POST', '/api/sync/users-bulk'],
      ['POST', '/api/till-key'],
      ['DELETE', '/api/tickets'],
      ['GET', '/api/tickets/..%2fbooks%2frecords'],
      ['GET', '/api/books/records?name=/a.png'],
      ['GET', '/api/%62illers'],
    ];
    for (const [method, path = ''] of calls)
      expect([path, (await call(host, CLOUD_PATH + path, 'Bearer x', method)).status]).toEqual([path, 403]);
    // The status alone wouldn't show whether the service had already got the call.
    expect(heard).toEqual([]);
  });
});
