/*
 * Starts the whole web server before a small service that records its calls, and comes in by two
 * ways: over TLS under `OWN_HOST`, like the program's windows, and over plain HTTP at the address
 * of `inviteBrowser`, like an ordinary browser. `beforeAll` uses up an invitation to get `key`,
 * which tests then show in a header or in a WebSocket's address. `webServer`, `key`, `clock` and
 * `asked` are shared. The last two tests restart `webServer`, after which `key` opens nothing, so
 * tests that need it must come before them.
 */
import { once } from 'node:events';
import { createServer, request, type IncomingHttpHeaders, type IncomingMessage, type Server } from 'node:http';
import { request as requestSecurely } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { connect, type TLSSocket } from 'node:tls';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { PAGE_KEY } from '#bridge/pageKey';
import { CLOUD_PATH } from '#bridge/services';
import { BridgeServer } from '#bridge/server';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { startWebServer } from './webServer';
import { INVITATION_LIFE_MS } from './invitations';

let webServer: Awaited<ReturnType<typeof startWebServer>>;
let key: string;
const clock = createTestClock(0);
let service: Server;
/**
 * Earlier tests leave their calls in here, so a test that reads it puts an empty array in first.
 */
let asked: { url: string | undefined; headers: IncomingHttpHeaders; body: string }[] = [];

/**
 * Tests in which no service has to answer pass port 1. The service's address has a path, "/api",
 * so that a call can be caught leaving it.
 */
const options = (servicePort: number) => ({
  bridge: new BridgeServer(String),
  cloud: `http://127.0.0.1:${servicePort}/api`,
  // Whatever the path, the screens answer with this text and status 200.
  pages: (_request: unknown, response: { end(text: string): void }) => response.end('the program'),
  clock,
  log: createLog([]),
});

const OWN_HOST = 'tavo.localhost';
/** The windows' browser knows the certificate by its pin, which Node can't. */
const ANY_CERTIFICATE = { rejectUnauthorized: false };
/**
 * `place` has the form "host:port", without a scheme.
 */
const connectTo = ({ server }: Pick<typeof webServer, 'server'>): TLSSocket => {
  const [host, port] = server.place.split(':');
  return connect({ host, port: Number(port), ...ANY_CERTIFICATE });
};

interface Answer {
  status: number;
  headers: IncomingHttpHeaders;
  body: string;
}
/** What only the windows' own browser knows by its name. Node's own fetch doesn't let a caller name another host. */
const ask = (path: string, headers: Record<string, string> = {}, body?: string, server = webServer): Promise<Answer> =>
  new Promise((done, fail) => {
    const method = body === undefined ? 'GET' : 'POST';
    // `agent: false` gives each request a connection of its own, so no test depends on one that
    // another has left open.
    const call = requestSecurely(
      `https://${server.server.place}`,
      { path, agent: false, method, headers: { host: OWN_HOST, ...headers }, ...ANY_CERTIFICATE },
      (response) => {
        let text = '';
        response.on('data', (part) => (text += part));
        // An answer that breaks off halfway ends here, after its status has come. Without this the
        // promise would never settle.
        response.on('error', fail);
        response.on('end', () => done({ status: response.statusCode ?? 0, headers: response.headers, body: text }));
      },
    );
    call.on('error', fail);
    call.end(body);
  });

/**
 * The default is read at each call, because `key` is empty until `beforeAll` has run.
 */
const withKey = (shown = key) => ({ [PAGE_KEY.header]: shown });
/**
 * Cuts off as many characters as the origin of `webServer` has. That fits the other servers of
 * these tests too, since the origin is the same at each start.
 */
const pathOf = (address: string): string => address.slice(webServer.origin.length);
/** The key that a page hands a browser, if any. */
const keyIn = (page: string): string | undefined => /setItem\(".+?", "(.+?)"\)/.exec(page)?.[1];
/**
 * This uses the invitation up: a second call with the same address finds no key.
 */
const keyFrom = async (address: string): Promise<string | undefined> => keyIn((await ask(pathOf(address))).body);
/**
 * Only 403 means that the key was refused. A 502 counts as open, so this also works with no
 * service behind the server.
 */
const opens = async (shown: string): Promise<boolean> => (await ask(CLOUD_PATH, withKey(shown))).status !== 403;

beforeAll(async () => {
  service = createServer((incoming, response) => {
    let body = '';
    incoming.on('data', (part) => (body += part));
    incoming.on('end', () => {
      asked.push({ url: incoming.url, headers: incoming.headers, body });
      // Promises 100 bytes, sends the 4 of "half" and hangs up. The status is out by then, so the
      // failure can only show as a broken connection.
      if (incoming.url?.endsWith('/break')) {
        response.writeHead(200, { 'content-length': '100' }).write('half');
        // The status 201 tells the service's answers from the 200 of the screens, and the cookie
        // is there to show that it isn't handed on.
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
});

describe('over HTTP', () => {
  // Changes only the numbers before the colon and keeps the port, like a foreign name that leads
  // to this computer.
  const otherName = () => webServer.server.place.replace(/^[\d.]+/, 'shop.example.com');

  // The two numbers are the status for the screens and for the service. A missing or wrong key
  // closes only the service, while a wrong origin or host closes both. The headers come from
  // functions, as this table is built before `key` and `webServer` exist.
  test.each([
    ['the program itself', () => withKey(), 200, 201],
    ['a page of this origin', () => ({ ...withKey(), origin: webServer.origin }), 200, 201],
    ['a request without the key', () => ({}), 200, 403],
    ['a request with a made-up key', () => withKey('guess'), 200, 403],
    ['the key as a cookie', () => ({ cookie: `mark=${key}` }), 200, 403],
    ['a page of another site', () => ({ ...withKey(), origin: 'https://example.com' }), 403, 403],
    ['a name that leads to this computer', () => ({ ...withKey(), host: otherName() }), 403, 403],
    [
      'an ordinary browser, where people write scripts',
      () => ({ ...withKey(), host: webServer.server.place }),
      403,
      403,
    ],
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
    // The same address again: its ticket went with the first visit, so this page holds no key.
    expect(await keyFrom(address)).toBeUndefined();
  });

  test('while somebody is in, only the browser where they signed in opens the screens, and only by a click', async () => {
    const busy = { ...options(1) };
    // The shift is open before the server starts, so somebody is in from the first request on.
    busy.bridge.openShift('Amna');
    const opened = await startWebServer(busy);
    const address = opened.inviteBrowser();
    // A second ticket, as each works once. Under the windows' own name it brings only a redirect,
    // without the cookie that marks a browser.
    const { pathname, search } = new URL(opened.inviteBrowser());
    const inWindow = await ask(pathname + search, {}, undefined, opened);
    expect([inWindow.status, inWindow.headers['set-cookie']]).toEqual([302, undefined]);
    // Keeps what stands before the first ";", the name and value that a browser would send back.
    const [cookie = ''] = (await fetch(address)).headers.getSetCookie()[0]?.split(';') ?? [];
    // Answers the address of a redirect or, if there is none, the text of the page, so that one
    // helper serves both outcomes.
    const load = async (headers: Record<string, string>, path = '/'): Promise<string> => {
      const { hostname, port, host } = new URL(address);
      const asked = {
        host: hostname,
        port,
        path,
        agent: false as const,
        headers: { host, 'sec-fetch-dest': 'document', ...headers },
      };
      const [answer] = (await once(request(asked).end(), 'response')) as [IncomingMessage];
      return answer.headers.location ?? text(answer);
    };
    // Browsers send this header only when a person's action, such as a click, leads to the page.
    const byClick = { 'sec-fetch-user': '?1' };
    const answered = vi.fn();
    // Not awaited, because the server holds this answer back until the test clock moves. Awaiting
    // it here would block the lines that move the clock.
    void load(byClick).then(answered);
    // The answer to a sign-in in this very browser may still be on its way.
    await vi.waitUntil(async () => (await clock.advance(1000), answered.mock.calls.length > 0));
    // The first answer to a browser without the cookie is an address to try again. Only there does
    // it learn that somebody is in elsewhere.
    const [[onceMore = ''] = []] = answered.mock.calls as string[][];
    expect(await load(byClick, onceMore)).toContain('signed in to TAVO in another browser');
    expect(await load({ cookie, ...byClick }, onceMore)).toMatch(/^\/\?loading=/);
    // The cookie alone isn't enough: without a click the page offers a button or link to go on,
    // and doesn't load the screens.
    expect(await load({ cookie })).toContain('Go on here');
    expect(await load({ cookie, ...byClick })).toMatch(/^\/\?loading=/);
    await opened.close();
  });

  test('who sends one request after the other without waiting is cut off, and nobody else', async () => {
    const hasty = connectTo(webServer);
    // A hundred requests in one go, none of which waits for an answer.
    hasty.write(`GET / HTTP/1.1\r\nHost: ${webServer.server.place}\r\n\r\n`.repeat(100));
    // The answers must be read away, or "close" wouldn't come. An error is expected when the
    // server cuts the connection.
    hasty.on('error', () => undefined).resume();
    await once(hasty, 'close');
    expect((await ask('/')).status).toBe(200);
  });

  test('an invitation that nobody used ends', async () => {
    // Both are made at the same moment. The first is used 1 ms before its time is over, the second
    // just when it is.
    const [early, late] = [webServer.invite('/'), webServer.invite('/')];
    await clock.advance(INVITATION_LIFE_MS - 1);
    expect(await keyFrom(early)).toBe(key);
    await clock.advance(1);
    expect(await keyFrom(late)).toBeUndefined();
  });

  test('knocking makes no new invitation', async () => {
    // The address of an invitation is meant for the terminal, so a silent console shows that the
    // wrong ticket brought forth no new one.
    const printed = vi.spyOn(console, 'log');
    expect(await keyFrom(`${webServer.origin}/enter?ticket=guess`)).toBeUndefined();
    expect(printed).not.toHaveBeenCalled();
  });

  // The last theme would close the attribute and add a tag of its own. It has to end as "light"
  // and never reach the page.
  test.each([
    ['dark', 'dark'],
    ['system', 'light dark'],
    ['"><meta http-equiv="refresh" content="0;url=https://example.com', 'light'],
  ])('the theme %s makes the empty page %s', async (theme, scheme) => {
    const other = await startWebServer({ ...options(1), colours: () => theme });
    // `new URL` keeps only the origin of the invitation. The empty page comes without a ticket or
    // a key.
    const page = await (await fetch(new URL('/empty', other.inviteBrowser()))).text();
    await other.close();
    expect(page).toBe(`<!doctype html><meta name="color-scheme" content="${scheme}"><title>TAVO</title>`);
  });
});

describe('over WebSocket', () => {
  // Settles with "in" or with the error's message and never rejects, so a refusal can be compared
  // as text. Within this block the name hides `connect` of `node:tls`.
  const connect = (shown: string, headers: Record<string, string>): Promise<string> =>
    new Promise((done) => {
      const socket = new WebSocket(`wss://${webServer.server.place}/bridge?session=one&key=${shown}`, {
        headers: { host: OWN_HOST, ...headers },
        ...ANY_CERTIFICATE,
      });
      socket.on('open', () => done('in'));
      socket.on('error', (error) => done(error.message));
    });

  test('only a page of this origin with the key gets in', async () => {
    const refused = 'Unexpected server response: 403';
    const { origin } = webServer;
    expect(await connect(key, { origin })).toBe('in');
    // Over HTTP the key is enough without an origin. A WebSocket needs both, and the key in a
    // cookie doesn't count.
    expect(await connect(key, {})).toBe(refused);
    expect(await connect('', { origin })).toBe(refused);
    expect(await connect('', { origin, cookie: `mark=${key}` })).toBe(refused);
    expect(await connect(key, { origin: 'https://example.com' })).toBe(refused);
    expect(await connect(key, { origin, host: 'shop.example.com' })).toBe(refused);
  });

  test("a page in an ordinary browser doesn't pass for one of the program's windows, whatever its address says", async () => {
    const bridge = new BridgeServer(String);
    const other = await startWebServer({ ...options(1), bridge });
    // Claims to be window 1 and answers which window the bridge took the caller for. The origin
    // serves as the session's id, so that the two callers can be told apart.
    const known = async (origin: string, entrance: string): Promise<string | undefined> => {
      const session = origin;
      const query = new URLSearchParams({
        session,
        key: keyIn(entrance) ?? '',
        window: '1',
        loadedFor: bridge.loadedFor,
      });
      const { host } = new URL(origin);
      // The windows' name goes only into the Host header, while the connection is made to the
      // server's real place. An ordinary browser's address is used as it is, without TLS.
      const place = host === OWN_HOST ? `wss://${other.server.place}` : `ws://${host}`;
      const how = { origin, headers: { host }, ...ANY_CERTIFICATE };
      // The first message shows that the bridge has taken the caller in. Asking for its callers
      // sooner could miss this one.
      await once(new WebSocket(`${place}/bridge?${query.toString()}`, how), 'message');
      return bridge.callers().find(({ id }) => id === session)?.windowId;
    };
    const inWindow = await ask(pathOf(other.invite('/')), {}, undefined, other);
    expect(await known(other.origin, inWindow.body)).toBe('1');
    const address = other.inviteBrowser();
    expect(await known(new URL(address).origin, await (await fetch(address)).text())).toBeUndefined();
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
    // "/service/cloud" gives way to the service's own "/api", and the query stays:
    // "/service/cloud/login?from=till" arrives as "/api/login?from=till".
    expect(asked).toMatchObject([
      { url: '/api/login?from=till', headers: { authorization: 'Bearer t' }, body: '{"phone":"0300"}' },
    ]);
    expect(asked[0]?.headers).not.toHaveProperty('cookie');
    expect(asked[0]?.headers).not.toHaveProperty('x-own');
    // Covers the path, the headers and the body at once, wherever the key might have slipped in.
    expect(JSON.stringify(asked)).not.toContain(key);
  });

  test('reach no other machine, and of a service only its own part', async () => {
    asked = [];
    // `ask` sends these paths as they are written, whereas `fetch` would resolve the dots before
    // sending.
    const paths = [
      '/service/cloud//example.com/',
      '/service/cloud//',
      '/service/cloud@example.com/',
      '/service/cloud/../private',
      '/service/cloud/%2e%2e/private',
      '/service/cloud/..',
    ];
    const answers = await Promise.all(paths.map((path) => ask(path, withKey())));
    // The first two stay below "/api" in spite of their slashes and reach the service. The third
    // has no "/" after "cloud", so it isn't a service path and gets the screens. The last three
    // would climb out of "/api"; "%2e%2e" counts as ".." when the address is parsed.
    expect(answers.map(({ status }) => status)).toEqual([201, 201, 200, 400, 400, 400]);
    expect(asked.every(({ headers }) => headers.host?.startsWith('127.0.0.1:'))).toBe(true);
  });

  test('fail when the service breaks off', async () => {
    await expect(ask('/service/cloud/break', withKey())).rejects.toThrow();
  });
});

test('no open connection holds up the end, whoever has it', async () => {
  // With `onServer`, somebody else may take over connections that ask for an upgrade. Here nobody
  // does, so the one below is left open without an owner.
  const other = await startWebServer({ ...options(1), onServer: () => undefined });
  const idle = connectTo(other);
  await once(idle, 'secureConnect');
  idle.write('GET // HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: other\r\n\r\n');
  // Gives the server time to read the upgrade before it is told to close.
  await new Promise((done) => setTimeout(done, 100));
  // Listening starts before the server closes, because the event may come while `close` is still
  // awaited and would then be missed.
  const closed = once(idle, 'close');
  await other.close();
  await closed;
});

test('the name stays from run to run, at a port that nobody can wait at, and a key of before opens nothing', async () => {
  const { origin, server } = webServer;
  // Fetched before the restart, as the old server's invitations end with it.
  const before = (await keyFrom(webServer.invite('/'))) ?? '';
  await webServer.close();
  // Goes into the shared variable, so that `afterAll` closes the server that runs last.
  webServer = await startWebServer(options(1));
  expect(webServer.origin).toBe(origin);
  // The name is what stays. The port and the certificate's pin must both differ, which is why they
  // are compared one by one: a single check would pass if only one had changed.
  expect(webServer.server).not.toMatchObject({ place: server.place });
  expect(webServer.server).not.toMatchObject({ pin: server.pin });
  const now = (await keyFrom(webServer.invite('/'))) ?? '';
  expect([await opens(before), await opens(now)]).toEqual([false, true]);
});

test('a browser that somebody opens comes in at an address and by a key that are new at each start', async () => {
  // Comes in as an ordinary browser does: it opens the invitation over plain HTTP and takes the
  // key out of the page.
  const enter = async (): Promise<{ host: string; key: string }> => {
    const address = webServer.inviteBrowser();
    const page = await (await fetch(address)).text();
    return { host: new URL(address).host, key: keyIn(page) ?? '' };
  };
  const opensAt = async (host: string, shown: string): Promise<boolean> =>
    (await fetch(`http://${host}${CLOUD_PATH}`, { headers: withKey(shown) })).status !== 403;
  const first = await enter();
  expect(await opensAt(first.host, first.key)).toBe(true);
  // The key for ordinary browsers opens nothing at the windows' entrance, even while it works at
  // its own.
  expect(await opens(first.key)).toBe(false);
  await webServer.close();
  webServer = await startWebServer(options(1));
  const second = await enter();
  expect(second.host).not.toBe(first.host);
  // The old key is tried at the new address, as the old one has nobody listening any more.
  expect([await opensAt(second.host, first.key), await opensAt(second.host, second.key)]).toEqual([false, true]);
});
