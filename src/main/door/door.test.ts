/*
 * Runs a real door on loopback in front of a small HTTP service, and checks who gets in and what
 * is passed on. `beforeAll` starts the service first, because the door needs its port, then trades
 * an invitation for the cookie that the tests send. The service notes in `asked` what reaches it.
 * Door, cookie and notes are shared, so the tests depend on running one after the other, and the
 * one that replaces the door comes last.
 */
import { once } from 'node:events';
import { createServer, request, type IncomingHttpHeaders, type Server } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { BridgeServer } from '#bridge/server';
import { UNREACHED_HEADER } from '#bridge/services';
import { createLog } from '../log';
import { openDoor, type Door } from './door';

let folder: string;
let door: Door;
let cookie: string;
let service: Server;
let asked: { url: string | undefined; headers: IncomingHttpHeaders; body: string }[] = [];

const options = (servicePort: number) => ({
  dataFolder: folder,
  bridge: new BridgeServer(String),
  services: {
    cloud: `http://127.0.0.1:${servicePort}/api`,
    fiscal: 'http://127.0.0.1:1',
    salesTax: `http://127.0.0.1:${servicePort}`,
  },
  pages: (_request: unknown, response: { end(text: string): void }) => response.end('the program'),
  log: createLog([]),
});

interface Answer {
  status: number;
  headers: IncomingHttpHeaders;
  body: string;
}
/** Node's own fetch doesn't let a caller name another host. */
const ask = (path: string, headers: Record<string, string> = {}, body?: string): Promise<Answer> =>
  new Promise((done, fail) => {
    // The path goes out as written, since it is no part of a parsed URL. That way `..` and `//`
    // reach the door unchanged. A `host` among the headers replaces the one Node would send.
    const call = request(door.origin, { path, method: body === undefined ? 'GET' : 'POST', headers }, (response) => {
      let text = '';
      response.on('data', (part) => (text += part));
      // An answer that breaks off halfway ends here and not in `end`, which makes the promise
      // fail.
      response.on('error', fail);
      response.on('end', () => done({ status: response.statusCode ?? 0, headers: response.headers, body: text }));
    });
    call.on('error', fail);
    call.end(body);
  });

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'door-'));
  service = createServer((incoming, response) => {
    let body = '';
    incoming.on('data', (part) => (body += part));
    incoming.on('end', () => {
      asked.push({ url: incoming.url, headers: incoming.headers, body });
      if (incoming.url?.endsWith('/break')) {
        // Promises 100 bytes and sends 4, so the caller can tell that the answer is incomplete.
        response.writeHead(200, { 'content-length': '100' }).write('half');
        setTimeout(() => response.destroy(), 20);
      } else
        response.writeHead(201, { 'content-type': 'application/json', 'set-cookie': 'theirs=1' }).end('{"ok":true}');
    });
  });
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done));
  door = await openDoor(options((service.address() as AddressInfo).port));
  const entered = await ask(door.invite('/?view=tavo').slice(door.origin.length));
  expect(entered).toMatchObject({ status: 302, headers: { location: '/?view=tavo' } });
  expect(entered.headers['set-cookie']?.[0]).toMatch(/HttpOnly; SameSite=Strict$/);
  // Only the name and value go back to a server; the attributes after the first semicolon are for
  // the browser.
  cookie = entered.headers['set-cookie']?.[0]?.split(';')[0] ?? '';
});

afterAll(async () => {
  await door.close();
  service.close();
  await rm(folder, { recursive: true });
});

describe('over HTTP', () => {
  // The headers are functions because this table is built before `beforeAll` has set `cookie` and
  // `door`.
  test.each([
    ['the program itself', () => ({ cookie }), 200],
    ['a page of this origin', () => ({ cookie, origin: door.origin }), 200],
    ['a request without the cookie', () => ({}), 401],
    ['a request with a made-up cookie', () => ({ cookie: `${cookie.split('=')[0]}=guess` }), 401],
    ['a page of another site', () => ({ cookie, origin: 'https://example.com' }), 403],
    [
      'a name that leads to this computer',
      () => ({ cookie, host: `shop.example.com:${new URL(door.origin).port}` }),
      403,
    ],
  ])('%s gets %s', async (_who, headers, status) => {
    for (const path of ['/', '/service/cloud/me']) {
      const answer = await ask(path, headers());
      // Whoever is let in gets 200 from the pages at `/` but 201 from the service behind the other
      // path. A refusal has the same status on both, as it comes before the two part ways.
      expect(answer.status).toBe(status === 200 && path !== '/' ? 201 : status);
      if (status !== 200) expect(answer.body).not.toContain('the program');
    }
  });

  test('an invitation works once', async () => {
    const path = door.invite().slice(door.origin.length);
    expect((await ask(path)).status).toBe(302);
    // `ask` keeps no cookies, so the spent ticket is all this request has. With the cookie, the
    // door would lead it to `/` instead.
    expect((await ask(path)).status).toBe(401);
  });
});

describe('over WebSocket', () => {
  const connect = (headers: Record<string, string>): Promise<string> =>
    new Promise((done) => {
      const socket = new WebSocket(`${door.origin.replace('http', 'ws')}/bridge?session=one`, { headers });
      socket.on('open', () => done('in'));
      socket.on('error', (error) => done(error.message));
    });

  test('only a page of this origin with the cookie gets in', async () => {
    const refused = 'Unexpected server response: 403';
    expect(await connect({ cookie, origin: door.origin })).toBe('in');
    // Stricter than plain HTTP, where a request without an origin is let in: a socket has to name
    // it.
    expect(await connect({ cookie })).toBe(refused);
    expect(await connect({ origin: door.origin })).toBe(refused);
    expect(await connect({ cookie, origin: 'https://example.com' })).toBe(refused);
    expect(await connect({ cookie, origin: door.origin, host: 'shop.example.com' })).toBe(refused);
  });
});

describe('calls to services', () => {
  test('arrive with what they need and without the cookie', async () => {
    // Earlier tests have called the service too, and the list below has to match in full.
    asked = [];
    const answer = await ask(
      '/service/cloud/login?from=till',
      { cookie, authorization: 'Bearer t', 'content-type': 'application/json', 'x-own': '1' },
      '{"phone":"0300"}',
    );
    expect(answer).toMatchObject({ status: 201, body: '{"ok":true}' });
    // The door's own policy is already set on every such response; for a service's answer
    // `sandbox` has to take its place.
    expect(answer.headers).toMatchObject({ 'content-security-policy': 'sandbox' });
    expect(answer.headers['set-cookie']).toBeUndefined();
    expect(asked).toMatchObject([
      { url: '/api/login?from=till', headers: { authorization: 'Bearer t' }, body: '{"phone":"0300"}' },
    ]);
    // `toMatchObject` passes over headers it isn't told of, so the absent ones need checks of
    // their own.
    expect(asked[0]?.headers).not.toHaveProperty('cookie');
    expect(asked[0]?.headers).not.toHaveProperty('x-own');
  });

  test('reach no other machine, and of a service only its own part', async () => {
    asked = [];
    const paths = [
      '/service/sales-tax//example.com/',
      '/service/sales-tax//',
      '/service/sales-tax@example.com/',
      '/service/cloud/../private',
      '/service/cloud/%2e%2e/private',
      '/service/cloud/..',
    ];
    const answers = await Promise.all(paths.map((path) => ask(path, { cookie })));
    // The first two stay with the sales tax service, however odd their path. The third is no
    // service path and falls through to the pages, hence 200; simply appended to the service's
    // address, it would have made `example.com` the host. The last three would climb out of `/api`
    // and are turned down, also with the dots written as `%2e`.
    expect(answers.map(({ status }) => status)).toEqual([201, 201, 200, 400, 400, 400]);
    expect(asked.every(({ headers }) => headers.host?.startsWith('127.0.0.1:'))).toBe(true);
  });

  test('say when the service gives no answer, and fail when it breaks off', async () => {
    const unreached = await ask('/service/fiscal/api', { cookie });
    expect(unreached.headers[UNREACHED_HEADER]).toBe('1');
    // The status is already out when the service breaks off, so only a broken answer can tell the
    // page.
    await expect(ask('/service/sales-tax/break', { cookie })).rejects.toThrow();
  });
});

test('no open connection holds up the end, whoever has it', async () => {
  // A folder of its own gives this door its own port and key. Because `onServer` is given, the
  // door leaves a foreign upgrade open for another listener. None takes it here, so the socket
  // stays open until `close` destroys it.
  const other = await openDoor({ ...options(1), dataFolder: join(folder, 'other'), onServer: () => undefined });
  const idle = connect(Number(new URL(other.origin).port), '127.0.0.1');
  idle.write('GET // HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: other\r\n\r\n');
  await new Promise((done) => setTimeout(done, 100));
  // Has to listen before the door closes, or the event could be missed.
  const closed = once(idle, 'close');
  await other.close();
  await closed;
});

test('the port and the key stay from run to run', async () => {
  const { origin } = door;
  // The port must be free before the next door asks for it; otherwise that one would fall back to
  // another port, and the origin and the cookie's name would change with it.
  await door.close();
  door = await openDoor(options(1));
  expect(door.origin).toBe(origin);
  expect((await ask('/', { cookie })).body).toBe('the program');
});
