import { once } from 'node:events';
import { createServer, request, type IncomingHttpHeaders, type IncomingMessage, type Server } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { PAGE_KEY } from '#bridge/pageKey';
import { CLOUD_PATH } from '#bridge/services';
import { BridgeServer } from '#bridge/server';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { startWebServer } from './webServer';
import { INVITATION_LIFE_MS } from './invitations';

let folder: string;
let webServer: Awaited<ReturnType<typeof startWebServer>>;
let key: string;
const clock = createTestClock(0);
let service: Server;
let asked: { url: string | undefined; headers: IncomingHttpHeaders; body: string }[] = [];

const options = (servicePort: number) => ({
  dataFolder: folder,
  bridge: new BridgeServer(String),
  cloud: `http://127.0.0.1:${servicePort}/api`,
  pages: (_request: unknown, response: { end(text: string): void }) => response.end('the program'),
  clock,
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
    const call = request(
      webServer.origin,
      { path, agent: false, method: body === undefined ? 'GET' : 'POST', headers },
      (response) => {
        let text = '';
        response.on('data', (part) => (text += part));
        response.on('error', fail);
        response.on('end', () => done({ status: response.statusCode ?? 0, headers: response.headers, body: text }));
      },
    );
    call.on('error', fail);
    call.end(body);
  });

const withKey = (shown = key) => ({ [PAGE_KEY.header]: shown });
const pathOf = (address: string): string => address.slice(webServer.origin.length);
/** The key that an address hands a browser, if any. */
const keyFrom = async (address: string): Promise<string | undefined> =>
  /setItem\(".+?", "(.+?)"\)/.exec((await ask(pathOf(address))).body)?.[1];
const opens = async (shown: string): Promise<boolean> => (await ask(CLOUD_PATH, withKey(shown))).status !== 403;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'web-server-'));
  service = createServer((incoming, response) => {
    let body = '';
    incoming.on('data', (part) => (body += part));
    incoming.on('end', () => {
      asked.push({ url: incoming.url, headers: incoming.headers, body });
      if (incoming.url?.endsWith('/break')) {
        response.writeHead(200, { 'content-length': '100' }).write('half');
        setTimeout(() => response.destroy(), 20);
      } else
        response.writeHead(201, { 'content-type': 'application/json', 'set-cookie': 'theirs=1' }).end('{"ok":true}');
    });
  });
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done));
  webServer = await startWebServer(options((service.address() as AddressInfo).port));
  key = (await keyFrom(webServer.invite('/'))) ?? '';
});

afterAll(async () => {
  await webServer.close();
  service.close();
  await rm(folder, { recursive: true });
});

describe('over HTTP', () => {
  const otherName = () => `shop.example.com:${new URL(webServer.origin).port}`;

  test.each([
    ['the program itself', () => withKey(), 200, 201],
    ['a page of this origin', () => ({ ...withKey(), origin: webServer.origin }), 200, 201],
    ['a request without the key', () => ({}), 200, 403],
    ['a request with a made-up key', () => withKey('guess'), 200, 403],
    ['the key as a cookie', () => ({ cookie: `tavo_${new URL(webServer.origin).port}=${key}` }), 200, 403],
    ['a page of another site', () => ({ ...withKey(), origin: 'https://example.com' }), 403, 403],
    ['a name that leads to this computer', () => ({ ...withKey(), host: otherName() }), 403, 403],
    ['a script that would stay in the browser', () => ({ ...withKey(), 'service-worker': 'script' }), 403, 403],
  ])('%s', async (_who, headers, ofScreens, ofService) => {
    expect((await ask('/', headers())).status).toBe(ofScreens);
    expect((await ask('/service/cloud/me', headers())).status).toBe(ofService);
  });

  test('an invitation works once, tells scripts no cookie, and leads where it was meant to', async () => {
    const address = webServer.invite('/?view=tavo');
    const { body, headers } = await ask(pathOf(address));
    expect(body).toContain(key);
    expect(body).toContain('location.replace("/?view=tavo")');
    expect(headers['cache-control']).toBe('no-store');
    expect(headers['set-cookie']).toEqual([expect.stringContaining('HttpOnly; SameSite=Strict')]);
    expect(await keyFrom(address)).toBeUndefined();
  });

  test('while somebody is in, only the browser where they signed in opens the screens, and only by a click', async () => {
    const busy = { ...options(1), dataFolder: join(folder, 'busy') };
    busy.bridge.openShift('Amna');
    const opened = await startWebServer(busy);
    const address = opened.inviteBrowser();
    const { pathname, search } = new URL(opened.inviteBrowser());
    const atOtherPort = await fetch(opened.origin + pathname + search, { redirect: 'manual' });
    expect([atOtherPort.status, atOtherPort.headers.getSetCookie()]).toEqual([302, []]);
    const [cookie = ''] = (await fetch(address)).headers.getSetCookie()[0]?.split(';') ?? [];
    const load = async (headers: Record<string, string>): Promise<string> => {
      const { port, host } = new URL(address);
      const asked = {
        host: '127.0.0.1',
        port,
        agent: false as const,
        headers: { host, 'sec-fetch-dest': 'document', ...headers },
      };
      const [answer] = (await once(request(asked).end(), 'response')) as [IncomingMessage];
      return answer.headers.location ? 'let in' : text(answer);
    };
    const byClick = { 'sec-fetch-user': '?1' };
    expect(await load(byClick)).toContain('signed in to TAVO in another browser');
    expect(await load({ cookie })).toContain('Go on here');
    expect(await load({ cookie, ...byClick })).toBe('let in');
    await opened.close();
  });

  test('who sends one request after the other without waiting is cut off, and nobody else', async () => {
    const { port } = new URL(webServer.origin);
    const hasty = connect(Number(port), '127.0.0.1');
    hasty.write(`GET / HTTP/1.1\r\nHost: 127.0.0.1:${port}\r\n\r\n`.repeat(100));
    hasty.on('error', () => undefined).resume();
    await once(hasty, 'close');
    expect((await ask('/')).status).toBe(200);
  });

  test('an invitation that nobody used ends', async () => {
    const [early, late] = [webServer.invite('/'), webServer.invite('/')];
    await clock.advance(INVITATION_LIFE_MS - 1);
    expect(await keyFrom(early)).toBe(key);
    await clock.advance(1);
    expect(await keyFrom(late)).toBeUndefined();
  });

  test('knocking makes no new invitation', async () => {
    const printed = vi.spyOn(console, 'log');
    expect(await keyFrom(`${webServer.origin}/enter?ticket=guess`)).toBeUndefined();
    expect(printed).not.toHaveBeenCalled();
  });

  test.each([
    ['dark', 'dark'],
    ['system', 'light dark'],
    ['"><meta http-equiv="refresh" content="0;url=https://example.com', 'light'],
  ])('the theme %s makes the empty page %s', async (theme, scheme) => {
    const other = await startWebServer({ ...options(1), dataFolder: join(folder, 'themed'), colours: () => theme });
    const page = await (await fetch(`${other.origin}/empty`)).text();
    await other.close();
    expect(page).toBe(`<!doctype html><meta name="color-scheme" content="${scheme}"><title>TAVO</title>`);
  });
});

describe('over WebSocket', () => {
  const connect = (shown: string, headers: Record<string, string>): Promise<string> =>
    new Promise((done) => {
      const socket = new WebSocket(`${webServer.origin.replace('http', 'ws')}/bridge?session=one&key=${shown}`, {
        headers,
      });
      socket.on('open', () => done('in'));
      socket.on('error', (error) => done(error.message));
    });

  test('only a page of this origin with the key gets in', async () => {
    const refused = 'Unexpected server response: 403';
    const { origin, port } = new URL(webServer.origin);
    expect(await connect(key, { origin })).toBe('in');
    expect(await connect(key, {})).toBe(refused);
    expect(await connect('', { origin })).toBe(refused);
    expect(await connect('', { origin, cookie: `tavo_${port}=${key}` })).toBe(refused);
    expect(await connect(key, { origin: 'https://example.com' })).toBe(refused);
    expect(await connect(key, { origin, host: 'shop.example.com' })).toBe(refused);
  });

  test("a page in an ordinary browser doesn't pass for one of the program's windows, whatever its address says", async () => {
    const bridge = new BridgeServer(String);
    const other = await startWebServer({ ...options(1), dataFolder: join(folder, 'windows'), bridge });
    const known = async (address: string): Promise<string | undefined> => {
      const { origin } = new URL(address);
      const shown = /setItem\(".+?", "(.+?)"\)/.exec(await (await fetch(address)).text())?.[1];
      const query = new URLSearchParams({
        session: origin,
        key: shown ?? '',
        window: '1',
        loadedFor: bridge.loadedFor,
      });
      await once(new WebSocket(`${origin.replace('http', 'ws')}/bridge?${query.toString()}`, { origin }), 'message');
      return bridge.callers().find(({ id }) => id === origin)?.windowId;
    };
    expect([await known(other.invite('/')), await known(other.inviteBrowser())]).toEqual(['1', undefined]);
    await other.close();
  });
});

describe('calls to services', () => {
  test('arrive with what they need and without the key', async () => {
    asked = [];
    const answer = await ask(
      '/service/cloud/login?from=till',
      { ...withKey(), cookie: 'ours=1', authorization: 'Bearer t', 'content-type': 'application/json', 'x-own': '1' },
      '{"phone":"0300"}',
    );
    expect(answer).toMatchObject({ status: 201, body: '{"ok":true}' });
    expect(answer.headers).toMatchObject({ 'content-security-policy': 'sandbox' });
    expect(answer.headers['set-cookie']).toBeUndefined();
    expect(asked).toMatchObject([
      { url: '/api/login?from=till', headers: { authorization: 'Bearer t' }, body: '{"phone":"0300"}' },
    ]);
    expect(asked[0]?.headers).not.toHaveProperty('cookie');
    expect(asked[0]?.headers).not.toHaveProperty('x-own');
    expect(JSON.stringify(asked)).not.toContain(key);
  });

  test('reach no other machine, and of a service only its own part', async () => {
    asked = [];
    const paths = [
      '/service/cloud//example.com/',
      '/service/cloud//',
      '/service/cloud@example.com/',
      '/service/cloud/../private',
      '/service/cloud/%2e%2e/private',
      '/service/cloud/..',
    ];
    const answers = await Promise.all(paths.map((path) => ask(path, withKey())));
    expect(answers.map(({ status }) => status)).toEqual([201, 201, 200, 400, 400, 400]);
    expect(asked.every(({ headers }) => headers.host?.startsWith('127.0.0.1:'))).toBe(true);
  });

  test('fail when the service breaks off', async () => {
    await expect(ask('/service/cloud/break', withKey())).rejects.toThrow();
  });
});

test('no open connection holds up the end, whoever has it', async () => {
  const other = await startWebServer({ ...options(1), dataFolder: join(folder, 'other'), onServer: () => undefined });
  const idle = connect(Number(new URL(other.origin).port), '127.0.0.1');
  idle.write('GET // HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: other\r\n\r\n');
  await new Promise((done) => setTimeout(done, 100));
  const closed = once(idle, 'close');
  await other.close();
  await closed;
});

/** Starts the server anew on its data folder, after `meanwhile`. */
async function startAgain(meanwhile?: () => Promise<void>): Promise<void> {
  await webServer.close();
  await meanwhile?.();
  webServer = await startWebServer(options(1));
}

test('the port stays from run to run, and a key that was sent there meanwhile opens nothing', async () => {
  const { origin } = webServer;
  const before = (await keyFrom(webServer.invite('/'))) ?? '';
  await startAgain();
  expect(webServer.origin).toBe(origin);
  const now = (await keyFrom(webServer.invite('/'))) ?? '';
  expect([await opens(before), await opens(now)]).toEqual([false, true]);
});

test('another program on the usual port has it only until it ends', async () => {
  const { origin, port } = new URL(webServer.origin);
  const squatter = createServer();
  await startAgain(async () => void (await once(squatter.listen(Number(port), '127.0.0.1'), 'listening')));
  expect(webServer.origin).not.toBe(origin);
  await startAgain(async () => void (await once(squatter.close(), 'close')));
  expect(webServer.origin).toBe(origin);
});

test('a browser that somebody opens comes in at a port and by a key that are new at each start', async () => {
  const enter = async (): Promise<{ port: string; key: string }> => {
    const address = webServer.inviteBrowser();
    const page = await (await fetch(address)).text();
    return { port: new URL(address).port, key: /setItem\(".+?", "(.+?)"\)/.exec(page)?.[1] ?? '' };
  };
  const opensAt = async (port: string, shown: string): Promise<boolean> =>
    (await fetch(`http://127.0.0.1:${port}${CLOUD_PATH}`, { headers: withKey(shown) })).status !== 403;
  const first = await enter();
  expect(await opensAt(first.port, first.key)).toBe(true);
  expect(await opensAt(new URL(webServer.origin).port, first.key)).toBe(false);
  await startAgain();
  const second = await enter();
  expect(second.port).not.toBe(first.port);
  expect([await opensAt(second.port, first.key), await opensAt(second.port, second.key)]).toEqual([false, true]);
});
