import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { join } from 'node:path';
import { WebSocketServer } from 'ws';
import { PAGE_KEY } from '#bridge/pageKey';
import type { BridgeServer } from '#bridge/server';
import { readJsonFile, writeJsonFile } from '#platform/files';
import { isSameText } from '#platform/sameText';
import { isPlainObject } from '#shared/settings/merge';
import type { Clock } from '../clock/clock';
import type { Log } from '../log';
import { showEmpty, showEntrance, showOutside } from './accessPages';
import { createInvitations } from './invitations';
import { isServicePath, passThrough, type ServiceAddresses } from './passThrough';

/** Keeps the port and the key from run to run. */
const PLACE_FILE = 'door.json';

/** An empty page that needs no invitation. */
export const EMPTY_PAGE = '/empty';

type Listener = (request: IncomingMessage, response: ServerResponse) => void;

interface WebServerOptions {
  dataFolder: string;
  bridge: BridgeServer;
  services: ServiceAddresses;
  /** Gets the cloud service's answer to each sign-in before the page does. */
  onSignIn?: (answer: string) => Promise<void>;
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

export interface WebServer {
  origin: string;
  /** An address that lets one browser in, once and soon, and leads it to `path`. */
  invite(path?: string): string;
  close(): Promise<void>;
}

export const contentPolicyFor = (framed: string[]): string =>
  [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: https: http:",
    "media-src 'self' data: blob:",
    "font-src 'self' data:",
    // The screens' own origin is not in this list: an outside page in a frame could open the screens there, and they
    // would run with the key.
    ['frame-src blob: data:', ...framed.map((url) => new URL(url).origin)].join(' '),
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');

/**
 * The only way in for pages: loopback HTTP and WebSocket. A browser trades an invitation for the key, which opens the
 * bridge and the services. Without it there are only the screens' own files, which hold nothing of the shop; another
 * site that is open in the same browser doesn't even get those.
 */
export async function startWebServer({
  dataFolder,
  bridge,
  services,
  onSignIn,
  pages,
  onServer,
  framed = [],
  contentPolicy = contentPolicyFor(framed),
  clock,
  log,
  colours = () => 'light',
}: WebServerOptions): Promise<WebServer> {
  const server = createServer();
  const connections = new Set<Socket>();
  server.on('connection', (socket) => {
    connections.add(socket);
    // A page may be gone before its answer comes.
    socket.on('error', () => undefined);
    socket.once('close', () => connections.delete(socket));
  });
  const { port, key } = await takePlace(server, join(dataFolder, PLACE_FILE));

  const host = `127.0.0.1:${port}`;
  const origin = `http://${host}`;
  const invitations = createInvitations(clock);

  const isOwn = ({ headers }: IncomingMessage): boolean =>
    headers.host === host && (headers.origin === undefined || headers.origin === origin);
  const isKey = (shown: unknown): boolean => typeof shown === 'string' && isSameText(shown, key);

  const enter = (request: IncomingMessage, response: ServerResponse): void => {
    const path = invitations.redeem(readQuery(request).get('ticket') ?? '');
    if (path !== undefined) return showEntrance(response, key, path, colours());
    // A browser that got the key earlier comes in with that.
    response.writeHead(302, { location: '/', 'cache-control': 'no-store' }).end();
  };

  server.on('request', (request, response) => {
    if (!isOwn(request)) return void response.writeHead(403).end();
    response.setHeader('x-content-type-options', 'nosniff');
    response.setHeader('referrer-policy', 'no-referrer');
    if (contentPolicy) response.setHeader('content-security-policy', contentPolicy);
    const { method, url = '/', headers } = request;
    if (url === EMPTY_PAGE) return showEmpty(response, colours());
    if (url === PAGE_KEY.outsidePath) return showOutside(response, colours());
    if (method === 'GET' && url.startsWith('/enter?')) return enter(request, response);
    if (url !== PAGE_KEY.checkPath && !isServicePath(url)) return pages(request, response);
    // The status isn't 401, because the screens would take that for the end of the user's sign-in.
    if (!isKey(headers[PAGE_KEY.header])) return void response.writeHead(403).end();
    if (!passThrough(services, request, response, onSignIn))
      response.writeHead(204, { 'cache-control': 'no-store' }).end();
  });

  const sockets = new WebSocketServer({ noServer: true, maxPayload: 256 * 1024 * 1024 });
  server.on('upgrade', (request, socket, head) => {
    if (!request.url?.startsWith('/bridge?')) {
      if (!onServer) socket.destroy();
      return;
    }
    const query = readQuery(request);
    const session = query.get('session');
    // A browser always names the origin of a page that opens a socket.
    if (!isOwn(request) || request.headers.origin !== origin || !isKey(query.get(PAGE_KEY.parameter)) || !session) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, (webSocket) => {
      webSocket.on('error', (error) => log.warn({ err: error }, 'A page sent something that is no message'));
      bridge.connect(webSocket, {
        session,
        windowId: query.get('window') ?? undefined,
        seen: Number(query.get('seen')) || 0,
      });
    });
  });
  onServer?.(server);

  return {
    origin,
    invite: (path = '/') => `${origin}/enter?ticket=${invitations.issue(path)}`,
    close: async () => {
      const closed = new Promise((done) => server.close(done));
      // Closes upgraded connections too, which the server itself leaves open.
      for (const socket of connections) socket.destroy();
      await closed;
    },
  };
}

/**
 * Doesn't parse the address as a URL, because that throws for a malformed one, and anybody on this computer can send
 * one.
 */
const readQuery = ({ url = '' }: IncomingMessage): URLSearchParams => new URLSearchParams(url.slice(url.indexOf('?')));

/** Port and key stay the same from run to run, because a page's local storage belongs to its address. */
async function takePlace(server: Server, file: string): Promise<{ port: number; key: string }> {
  const kept = parseKept(await readJsonFile(file).catch(() => undefined));
  const port = await listen(server, kept.port ?? 0).catch(() => listen(server, 0));
  if (port === kept.port && kept.key) return { port, key: kept.key };

  const usual = { port: kept.port ?? port, pageKey: newKey() };
  await writeJsonFile(file, usual, { mode: 0o600 });
  // Open pages send their key to whatever program has their port. If another program has taken the usual port, the key
  // for it is no longer secret, and a new one is stored. The key for a port that is used only this time is not stored.
  return { port, key: port === usual.port ? usual.pageKey : newKey() };
}

const newKey = (): string => randomBytes(32).toString('base64url');

const listen = (server: Server, port: number): Promise<number> =>
  new Promise((done, fail) => {
    server.once('error', fail);
    server.listen(port, '127.0.0.1', () => {
      server.off('error', fail);
      done((server.address() as AddressInfo).port);
    });
  });

function parseKept(stored: unknown): { port: number | undefined; key: string | undefined } {
  const { port, pageKey } = isPlainObject(stored) ? stored : {};
  return {
    port: typeof port === 'number' ? port : undefined,
    key: typeof pageKey === 'string' && pageKey.length >= 32 ? pageKey : undefined,
  };
}
