import { createHmac } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import { PAGE_KEY } from '#bridge/pageKey';
import type { BridgeServer } from '#bridge/server';
import { newCertificate } from '#platform/certificate';
import { isSameUser } from '#platform/connectionTable';
import { listenHere } from '#platform/listenHere';
import { serveOnly, toPatientCallers } from '#cloud/patientCallers';
import { isSameText } from '#platform/sameText';
import type { Clock } from '../clock/clock';
import type { Log } from '../log';
import { ELSEWHERE, showEmpty, showEntrance, showGoOn, showRefusal } from './accessPages';
import { newKey, openBrowserDoor } from './browserDoor';
import { createInvitations } from './invitations';
import { isServicePath, passThrough, type PageGuard } from './passThrough';

/** The local storage of the program's own windows belongs to this name. Only their browser knows where it leads. */
const OWN_HOST = 'tavo.localhost';

/** An empty page that needs no invitation. */
export const EMPTY_PAGE = '/empty';

/** In letters, of the address by which a page comes to the bridge. The host keeps what is in it. */
const LONGEST_ADDRESS = 2000;

/** What was added to the address of a page on its way. */
const LOADING = new RegExp(`[?&]${PAGE_KEY.loading}=([\\w-]*)$`);

/** In the place of a ticket, for a browser that looked like another one than that in which somebody is signed in. */
const ONCE_MORE = 'once-more';
const MARK_ARRIVES_MS = 1000;

type Listener = (request: IncomingMessage, response: ServerResponse) => void;

interface WebServerOptions {
  bridge: BridgeServer;
  /** Where the cloud service is; empty without one. */
  cloud: string;
  guard?: PageGuard;
  /** Serves the screens' own files. */
  pages: Listener;
  /** Lets a development server listen on the same port. */
  onServer?: (server: Server) => void;
  /** Outside pages that the screens may show in a frame. */
  framed?: string[];
  contentPolicy?: string;
  clock: Clock;
  log: Log;
  /** The colours of a new window before its page shows: light, dark, or as the system has it. */
  colours?: () => string;
}

/** Only another cloud service has pictures at addresses outside. They tell whoever answers there when one is shown. */
export const contentPolicyFor = (framed: string[], hasPicturesOutside: boolean): string =>
  [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob:${hasPicturesOutside ? ' https:' : ''}`,
    "media-src 'self' data: blob:",
    "font-src 'self' data:",
    // Not the screens' own origin: an outside page in a frame could open them there, and they would have the key.
    ['frame-src blob: data:', ...framed.map((url) => new URL(url).origin)].join(' '),
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');

/**
 * The only way in for pages: loopback HTTP and WebSocket. A browser trades an invitation for the key, which opens the
 * bridge and the services. Without it there are only the screens' own files, which hold nothing of the shop.
 */
export async function startWebServer({
  bridge,
  cloud,
  guard,
  pages,
  onServer,
  framed = [],
  contentPolicy = contentPolicyFor(framed, cloud.startsWith('https:')),
  clock,
  log,
  colours = () => 'light',
}: WebServerOptions) {
  // A browser sends the cookies of every program of this computer along, at most 180 of 4 KB.
  const server = createServer({ maxHeaderSize: 1_000_000 });
  // The program's own windows know it by its certificate, so no other user can answer them, whatever port they take.
  const { pin, ...certificate } = newCertificate();
  const ownServer = createSecureServer({ maxHeaderSize: 1_000_000, ...certificate });
  for (const event of ['request', 'upgrade']) ownServer.on(event, (...sent) => server.emit(event, ...sent));
  const connections = new Set<Socket>();
  for (const entrance of [server, ownServer]) {
    // Nothing here is for other users of the computer.
    serveOnly(entrance, isSameUser);
    entrance.on('connection', (socket: Socket) => {
      connections.add(socket);
      socket.once('close', () => connections.delete(socket));
    });
  }
  /** The key for each name that pages have for the server, such as "127.0.0.1:4000". */
  const keys = new Map<string, string>();
  const invitations = createInvitations(clock);
  const loadings = createInvitations(clock);
  const arrivals = createInvitations(clock);
  let loaded = 0;
  const originAt = (host: string): string => `${host === OWN_HOST ? 'https' : 'http'}://${host}`;
  const invite = (host: string, path: string): string =>
    `${originAt(host)}/enter?ticket=${invitations.issue(`${host} ${bridge.shift.name} ${path}`)}`;

  const lead = (response: ServerResponse, url: string, loading: string): void => {
    const location = `${url}${url.includes('?') ? '&' : '?'}${PAGE_KEY.loading}=${loading}`;
    response.writeHead(302, { location, 'cache-control': 'no-store' }).end();
  };

  /** No page can read it, unlike the key. */
  const markOfWindows = newKey();
  /** A cookie for the program's own windows, and for an ordinary browser in which somebody has signed in. No script can read it. */
  const markFor = (host = ''): string => {
    // Not the key alone, as with that `proofFor` signs whatever it is asked.
    const ofShift = createHmac('sha256', `mark ${keys.get(host)}`).update(bridge.shift.name);
    return `mark${host.split(':')[1] ?? ''}=${host === browserHost ? ofShift.digest('base64url') : markOfWindows}`;
  };
  const mark = (response: ServerResponse): void => {
    const cookie = markFor(response.req.headers.host);
    response.setHeader('set-cookie', `${cookie}; Path=/; Max-Age=31536000; HttpOnly; SameSite=Strict`);
  };

  const keyFor = ({ headers }: IncomingMessage): string | undefined => keys.get(headers.host ?? '');
  const isOwn = ({ headers: { host = '', origin } }: IncomingMessage): boolean =>
    keys.has(host) && (origin === undefined || origin === originAt(host));
  const isLetIn = (request: IncomingMessage, shown: unknown): boolean => {
    const key = keyFor(request);
    return key !== undefined && typeof shown === 'string' && isSameText(shown, key);
  };

  const proofFor = (request: IncomingMessage): Buffer =>
    createHmac('sha256', keyFor(request) ?? '')
      .update(readQuery(request).get('question') ?? '')
      .digest();

  const enter = (request: IncomingMessage, response: ServerResponse): void => {
    const [host, shift, path] = invitations.redeem(readQuery(request).get('ticket') ?? '')?.split(' ') ?? [];
    const key = keyFor(request);
    if (path !== undefined && key && host === request.headers.host) {
      // An older address is not for whoever has signed in since.
      if (request.headers.host === OWN_HOST || shift === bridge.shift.name) mark(response);
      return showEntrance(response, key, path, colours());
    }
    // A browser that got the key earlier comes in with that.
    response.writeHead(302, { location: '/', 'cache-control': 'no-store' }).end();
  };

  const showScreens = (request: IncomingMessage, response: ServerResponse, url: string, loading: string): void => {
    const { headers } = request;
    const isClicked = headers['sec-fetch-user'] !== undefined;
    // A script can read neither this header nor the page that it comes with, nor name such a destination.
    if (headers['sec-fetch-dest'] === 'document') {
      // Nor can a page reach into one that it opens. A browser cuts that tie only where one policy follows another, so each page
      // comes by way of a second one.
      if (loadings.redeem(loading) !== bridge.loadedFor) {
        response.setHeader('cross-origin-opener-policy', 'same-origin');
        const isMarked = headers.cookie?.split('; ').includes(markFor(headers.host));
        if (headers.host === OWN_HOST && !isMarked) return showRefusal(response, PAGE_KEY.outsidePath, colours());
        // Nor does such a tab become the next person's. In the browser where they have signed in, it takes a click.
        const isOthers = headers.host === browserHost && bridge.shift.isSomebodyIn;
        if (loading === PAGE_KEY.byClick || (isOthers && !isClicked)) return showGoOn(response, url, colours());
        if (isOthers && !isMarked) {
          if (loading === ONCE_MORE) return showRefusal(response, ELSEWHERE, colours());
          // They may have signed in here just now, and the answer with the mark is still on its way.
          return void clock.after(MARK_ARRIVES_MS, () => lead(response, url, ONCE_MORE));
        }
        return lead(response, url, loadings.issue(bridge.loadedFor));
      }
      response.setHeader('cross-origin-opener-policy', 'noopener-allow-popups');
      response.setHeader('server-timing', [
        `${PAGE_KEY.loadedFor};desc="${encodeURIComponent(bridge.loadedFor)}"`,
        ...(bridge.shift.isSomebodyIn ? [PAGE_KEY.inUse] : []),
        `${PAGE_KEY.arrival};desc="${arrivals.issue(String(isClicked ? ++loaded : 0))}"`,
      ]);
    }
    pages(request, response);
  };

  const answer = (request: IncomingMessage, response: ServerResponse): void => {
    // Somebody could leave a service worker in the browser, which then reads and changes the pages of whoever signs in next.
    if (!isOwn(request) || request.headers['service-worker'] !== undefined)
      return void response.writeHead(403, { connection: 'close' }).end();
    response.setHeader('x-content-type-options', 'nosniff');
    // A page listens for its end, which keeps a browser from keeping it. Some must be told that it may.
    // One that fills the screen by itself could take every key of the computer, and by a port it reaches what is plugged in.
    response.setHeader('permissions-policy', 'unload=(self), fullscreen=(), serial=(), usb=(), hid=()');
    // What was sent over a connection that had been used before, a browser sends again when that breaks, to whoever has the port.
    if (request.headers.host !== OWN_HOST) response.setHeader('connection', 'close');
    // A browser names no origin when another site's page asks for a picture or a script.
    response.setHeader('cross-origin-resource-policy', 'same-origin');
    response.setHeader('referrer-policy', 'no-referrer');
    if (contentPolicy) response.setHeader('content-security-policy', contentPolicy);
    const { method, headers } = request;
    const ticket = LOADING.exec(request.url ?? '');
    // Two slashes would lead a page to another site.
    const url = (request.url ?? '').slice(0, ticket?.index).replace(/^[/\\]*/, '/');
    request.url = url;
    if (url === EMPTY_PAGE) return showEmpty(response, colours());
    if (url === PAGE_KEY.outsidePath || url === PAGE_KEY.hidingPath) return showRefusal(response, url, colours());
    if (method === 'GET' && url.startsWith('/enter?')) return enter(request, response);
    if (url.startsWith(`${PAGE_KEY.proofPath}?`)) return void response.end(proofFor(request));
    if (!isServicePath(url)) return showScreens(request, response, url, ticket?.[1] ?? '');
    // The status isn't 401, because the screens would take that for the end of the user's sign-in.
    if (!isLetIn(request, headers[PAGE_KEY.header])) return void response.writeHead(403).end();
    const onSignIn = (page: string | undefined): void => {
      // Another page's call may be answered just after somebody has signed in elsewhere.
      if (page !== undefined && page === bridge.shift.page) mark(response);
    };
    passThrough(cloud, request, response, guard, onSignIn);
  };
  server.on('request', toPatientCallers(answer));

  // One message of each line at a time, so that the host hears of all others in between.
  const sockets = new WebSocketServer({ noServer: true, allowSynchronousEvents: false });
  const upgrade = (request: IncomingMessage, socket: Duplex, head: Buffer): void => {
    if (!request.url?.startsWith('/bridge?')) {
      if (!onServer) socket.destroy();
      return;
    }
    const query = readQuery(request);
    const session = query.get('session');
    // A browser always names the origin of a page that opens a socket.
    const isPage = isOwn(request) && request.headers.origin !== undefined && request.url.length < LONGEST_ADDRESS;
    if (!isPage || !isLetIn(request, query.get(PAGE_KEY.parameter)) || !session) {
      // Nobody reads what else comes, so the other end's half would stay open for ever.
      socket.once('finish', () => socket.destroy()).end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    sockets.options.maxPayload = bridge.longestMessage;
    sockets.handleUpgrade(request, socket, head, (webSocket) => {
      webSocket.on('error', (error) => log.warn({ err: error }, 'A page sent something that is no message'));
      bridge.connect(webSocket, {
        session,
        // In any other browser, somebody has typed it into the address.
        windowId: request.headers.host === OWN_HOST ? (query.get('window') ?? '') : undefined,
        seen: Number(query.get('seen')) || 0,
        loadedFor: query.get('loadedFor') ?? '',
        loadedAs: Number(arrivals.redeem(query.get(PAGE_KEY.arrival) ?? '') ?? 0),
      });
    });
  };
  server.on('upgrade', upgrade);
  onServer?.(server);

  const place = await listenHere(ownServer);
  const browserDoor = await openBrowserDoor(server);
  const browserHost = browserDoor.host;
  // A key is good only while its port is held: open pages send it to whatever program takes the port next.
  keys.set(OWN_HOST, newKey()).set(browserHost, browserDoor.key);

  return {
    /** Whose pages the program's own windows show. */
    origin: originAt(OWN_HOST),
    /** Where that leads, and by what a browser knows that it's there. */
    server: { place, pin, showsOthers: !contentPolicy || framed.length > 0 || cloud.startsWith('https:') },
    /** An address that lets one of those windows in, once and soon, and leads it to `path`. */
    invite: (path: string) => invite(OWN_HOST, path),
    /** The same for a browser that somebody opens. */
    inviteBrowser: () => invite(browserHost, '/'),
    async close(): Promise<void> {
      browserDoor.close();
      const closed = new Promise((done) => ownServer.close(done));
      // Closes upgraded connections too, which the server itself leaves open.
      for (const socket of connections) socket.destroy();
      await closed;
    },
  };
}

/** Not parsed as a URL, as that throws for a malformed address, and anybody on this computer can send one. */
const readQuery = ({ url = '' }: IncomingMessage): URLSearchParams => new URLSearchParams(url.slice(url.indexOf('?')));
