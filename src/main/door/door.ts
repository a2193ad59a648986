import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { join } from 'node:path';
import { WebSocketServer } from 'ws';
import type { BridgeServer } from '#bridge/server';
import { readJsonFile, writeJsonFile } from '#platform/files';
import { isPlainObject } from '#shared/settings/merge';
import type { Log } from '../log';
import { passThrough, type ServiceAddresses } from './passThrough';

/** An empty page that needs no invitation. */
export const EMPTY_PAGE = '/empty';

type Listener = (request: IncomingMessage, response: ServerResponse) => void;

interface DoorOptions {
  dataFolder: string;
  bridge: BridgeServer;
  services: ServiceAddresses;
  /** Serves the screens' own files. */
  pages: Listener;
  /** Lets a development server listen on the same port. */
  onServer?: (server: Server) => void;
  contentPolicy?: string;
  log: Log;
  /** What a new window shows before its page: light, dark, or as the system has it. */
  colours?: () => 'light' | 'dark' | 'system';
}

export interface Door {
  origin: string;
  /** An address that lets one browser in, once, and leads it to `path`. */
  invite(path?: string): string;
  close(): Promise<void>;
}

const CONTENT_POLICY = [
  "default-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https: http:",
  "media-src 'self' data: blob:",
  "font-src 'self' data:",
  "frame-src 'self' blob: data:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'self'",
].join('; ');

/**
 * The only way in for pages: loopback HTTP and WebSocket. A page gets in with an invitation, which is traded for a
 * cookie; another site that is open in the same browser gets nothing.
 */
export async function openDoor({
  dataFolder,
  bridge,
  services,
  pages,
  onServer,
  contentPolicy = CONTENT_POLICY,
  log,
  colours = () => 'light',
}: DoorOptions): Promise<Door> {
  const file = join(dataFolder, 'door.json');
  const kept = parseKept(await readJsonFile(file).catch(() => undefined));
  const server = createServer();
  const connections = new Set<Socket>();
  server.on('connection', (socket) => {
    connections.add(socket);
    // A page may be gone before its answer comes.
    socket.on('error', () => undefined);
    socket.once('close', () => connections.delete(socket));
  });
  const port = await listen(server, kept.port);
  if (kept.port === undefined) await writeJsonFile(file, { port, key: kept.key }, { mode: 0o600 });

  const host = `127.0.0.1:${port}`;
  const origin = `http://${host}`;
  // Cookies know no ports, so each shop on this computer needs a name of its own.
  const cookie = `tavo_${port}`;
  const invitations = new Map<string, string>();
  const invite = (path = '/'): string => {
    const ticket = randomBytes(24).toString('base64url');
    invitations.set(ticket, path);
    return `${origin}/enter?ticket=${ticket}`;
  };

  const isOwn = ({ headers }: IncomingMessage): boolean =>
    headers.host === host && (headers.origin === undefined || headers.origin === origin);
  const hasKey = ({ headers }: IncomingMessage): boolean =>
    (headers.cookie ?? '')
      .split(/; */)
      .some((part) => part.startsWith(`${cookie}=`) && sameText(part.slice(cookie.length + 1), kept.key));

  const enter = (request: IncomingMessage, response: ServerResponse): void => {
    const ticket = readQuery(request).get('ticket') ?? '';
    const path = invitations.get(ticket);
    if (path === undefined && !hasKey(request)) {
      // Not to the log: whoever reads the address is let in.
      console.log(`To open TAVO in this browser, use this address once: ${invite()}`);
      return refuse(response, 'This address was used before. You find a new one in the terminal that TAVO runs in.');
    }
    invitations.delete(ticket);
    response.writeHead(302, {
      'set-cookie': `${cookie}=${kept.key}; Path=/; HttpOnly; SameSite=Strict`,
      'cache-control': 'no-store',
      'referrer-policy': 'no-referrer',
      location: path ?? '/',
    });
    response.end();
  };

  server.on('request', (request, response) => {
    if (!isOwn(request)) return void response.writeHead(403).end();
    response.setHeader('x-content-type-options', 'nosniff');
    response.setHeader('referrer-policy', 'no-referrer');
    if (contentPolicy) response.setHeader('content-security-policy', contentPolicy);
    if (request.url === EMPTY_PAGE)
      return void response.writeHead(200, { 'content-type': 'text/html' }).end(emptyPage(colours()));
    if (request.method === 'GET' && request.url?.startsWith('/enter?')) return enter(request, response);
    if (!hasKey(request))
      return refuse(response, "This browser hasn't been let in yet. Use the address that TAVO shows in its terminal.");
    if (!passThrough(services, request, response)) pages(request, response);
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
    if (!isOwn(request) || request.headers.origin !== origin || !hasKey(request) || !session) {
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
    invite,
    close: async () => {
      const closed = new Promise((done) => server.close(done));
      // Also those that are no longer HTTP, which the server itself leaves open.
      for (const socket of connections) socket.destroy();
      await closed;
    },
  };
}

/** Not by way of a URL: whoever can connect can send an address that is none. */
const readQuery = ({ url = '' }: IncomingMessage): URLSearchParams => new URLSearchParams(url.slice(url.indexOf('?')));

const emptyPage = (colours: string): string =>
  `<!doctype html><meta name="color-scheme" content="${colours === 'system' ? 'light dark' : colours}"><title>TAVO</title>`;

function refuse(response: ServerResponse, sentence: string): void {
  response.writeHead(401, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' });
  response.end(
    `<!doctype html><title>TAVO</title><p style="font: 16px system-ui; margin: 20vh auto; max-width: 30em">${sentence}</p>`,
  );
}

/** The port stays the same from run to run, because a page's local storage belongs to its address. */
async function listen(server: Server, wanted: number | undefined): Promise<number> {
  const attempt = (port: number): Promise<number> =>
    new Promise((done, fail) => {
      server.once('error', fail);
      server.listen(port, '127.0.0.1', () => {
        server.off('error', fail);
        done((server.address() as AddressInfo).port);
      });
    });
  return wanted === undefined ? attempt(0) : attempt(wanted).catch(() => attempt(0));
}

function parseKept(stored: unknown): { port: number | undefined; key: string } {
  const { port, key } = isPlainObject(stored) ? stored : {};
  return {
    port: typeof port === 'number' ? port : undefined,
    key: typeof key === 'string' && key.length >= 32 ? key : randomBytes(32).toString('base64url'),
  };
}

function sameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}
