import { once } from 'node:events';
import { rename } from 'node:fs/promises';
import { Agent, createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { uptime as upSeconds } from 'node:os';
import { duplexPair, type Duplex } from 'node:stream';
import { readUpTo } from '#basics/readUpTo';
import { sleep } from '#basics/sleep';
import { serveOnly, toPatientCallers } from './patientCallers';
import { isMet } from '#shared/permissions/needs';
import { ONLY_OWNER, PASSWORD_CHANGED, ROLE_FORBIDS } from '#shared/permissions/signedIn';
import { OWNER_FIRST } from '#shared/sync/tillKey';
import { ACCOUNT_ENDPOINTS, bearerOf } from './accounts';
import { BILLER_ENDPOINTS } from './biller';
import { LOG_ENDPOINTS, LOG_SCHEMA, beginLife, shopOfBooks } from './books/log';
import { PICTURES_SCHEMA, PICTURE_ENDPOINTS } from './books/pictures';
import { MASTER_DATA_ENDPOINTS, MASTER_DATA_SCHEMA } from './books/masterData';
import { Download, Refusal, record, type Bearer, type Endpoint, type TellOwner } from './endpoint';
import { IDENTITY_ENDPOINTS, IDENTITY_SCHEMA } from './identity';
import { STAFF_ENDPOINTS } from './staff/endpoints';
import { rightsOfCaller } from './staff/logins';
import { ROSTER_SCHEMA, takeInEarlierStaff } from './staff/roster';
import { STAFF_SCHEMA } from './staff/schema';
import { openCloudStore, type CloudStore } from './store';
import { SUPPORT_ENDPOINTS } from './tickets';
import { TILL_KEYS_SCHEMA, TILL_KEY_ENDPOINTS, newTillKey } from './tillKeys';

/** Every call that the service answers. */
export const ENDPOINTS: readonly Endpoint[] = [
  ...ACCOUNT_ENDPOINTS,
  ...BILLER_ENDPOINTS,
  ...SUPPORT_ENDPOINTS,
  ...LOG_ENDPOINTS,
  ...MASTER_DATA_ENDPOINTS,
  ...PICTURE_ENDPOINTS,
  ...STAFF_ENDPOINTS,
  ...IDENTITY_ENDPOINTS,
  ...TILL_KEY_ENDPOINTS,
];
/** A till sends pictures and books. */
const TILLS_BODY_LIMIT = 64 * 1024 * 1024;
/** Enough for the roles of the largest shop. */
const PERSONS_BODY_LIMIT = 1024 * 1024;
/** Enough for a registration or a batch of usage events. Anybody on this computer can send those. */
const STRANGERS_BODY_LIMIT = 64 * 1024;

/** A fault that a test puts on the next answers of a path. */
export type Trouble =
  { kind: 'delay'; ms: number } | { kind: 'refuse'; status: number; body: string } | { kind: 'break' };

/** Brings the calls of this process to a server without the network, where another user could meet them. */
class CallsWithin extends Agent {
  constructor(private readonly server: Server) {
    super();
  }

  override createConnection(): Duplex {
    const [ours, theirs] = duplexPair();
    this.server.emit('connection', theirs);
    return ours;
  }
}

interface CloudOptions {
  /** A file, or ":memory:". */
  path: string;
  tellOwner: TellOwner;
  /** By which the tills know the service. Any free one when left out. */
  port?: number;
  /** Has the service answer only this process, which calls it by its `agent`. */
  isWithin?: boolean;
  /** Takes the place of the port, which isn't opened then. Only who may open the file can call the service. */
  socketFile?: string;
  now?: () => number;
  uptime?: () => number;
}

export interface Cloud {
  origin: string;
  /** For calls from this process. */
  agent: Agent;
  store: CloudStore;
  /** A key for the till in whose process the service runs. None for books that it doesn't have. */
  newTillKey(books: string): string | undefined;
  /** Puts a fault on a path. Called without one, it ends the fault. */
  trouble(path: string, trouble?: Trouble): void;
  close(): Promise<void>;
}

/** The cloud service for a shop without one: the same calls, answered on the shop's own computer. */
export async function startCloud({
  path,
  tellOwner,
  port: givenPort = 0,
  isWithin = false,
  socketFile,
  now = Date.now,
  uptime = () => upSeconds() * 1000,
}: CloudOptions): Promise<Cloud> {
  const store = openCloudStore(
    path,
    LOG_SCHEMA +
      MASTER_DATA_SCHEMA +
      PICTURES_SCHEMA +
      ROSTER_SCHEMA +
      STAFF_SCHEMA +
      IDENTITY_SCHEMA +
      TILL_KEYS_SCHEMA,
  );
  takeInEarlierStaff(store);
  beginLife(store);
  const troubles = new Map<string, Trouble>();
  const serve = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const [asked = '', search] = (request.url ?? '').split(/\?(.*)/s);
    const trouble = troubles.get(asked);
    const answer = (status: number, body: unknown): void => send(response, status, body);
    if (!isFromHere(request)) return answer(403, { message: 'Not from there.' });
    try {
      if (trouble?.kind === 'break') return void response.destroy();
      if (trouble?.kind === 'refuse') return void response.writeHead(trouble.status).end(trouble.body);
      if (trouble?.kind === 'delay') await sleep(trouble.ms);

      const { endpoint, params } = find(request.method, asked);
      const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1] ?? '';
      const allowed = (): Bearer => assertAllowed(store, endpoint, bearerOf(store, token));
      const body = await readBody(request, bodyLimitOf(endpoint, allowed()));
      const query = new URLSearchParams(search);
      // Asked again: somebody may have been dismissed while the body was on its way.
      const call = { store, now: now(), uptime: uptime(), params, query, body, port, isWithin, tellOwner };
      answer(200, await endpoint.run({ ...call, ...allowed() }));
    } catch (error) {
      if (error instanceof Refusal)
        answer(error.status, { success: false, message: error.message, errors: error.errors });
      else answer(500, { success: false, message: 'The service has a problem. Please try again later.' });
    }
  };

  const newServer = (): Server => createServer(toPatientCallers((request, response) => void serve(request, response)));
  const server = newServer();
  serveOnly(server, async () => true);
  const port = await (isWithin ? Promise.resolve(0) : listen(server, givenPort, socketFile)).catch((error: unknown) => {
    store.close();
    throw error;
  });

  return {
    origin: `http://127.0.0.1:${port}`,
    agent: new CallsWithin(newServer()),
    store,
    newTillKey(books) {
      const shop = shopOfBooks(store, books);
      return shop === undefined ? undefined : newTillKey(store, shop, now());
    },
    trouble: (troubled, trouble) => void (trouble ? troubles.set(troubled, trouble) : troubles.delete(troubled)),
    async close() {
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
      store.close();
    },
  };
}

/** Answers the port by which the tills know the server. */
async function listen(server: Server, port: number, socketFile?: string): Promise<number> {
  if (!socketFile) {
    await once(server.listen(port, '127.0.0.1'), 'listening');
    return (server.address() as AddressInfo).port;
  }
  const other = connect(socketFile);
  const isTaken = await once(other, 'connect').then(
    () => true,
    () => false,
  );
  other.destroy();
  if (isTaken) throw Object.assign(new Error('Another service answers there.'), { code: 'EADDRINUSE' });
  // Closing removes the file by its first name. So the tills always find one, and look for no port meanwhile.
  const firstName = `${socketFile}.${process.pid}`;
  await once(server.listen(firstName), 'listening');
  await rename(firstName, socketFile);
  return port;
}

function assertAllowed(store: CloudStore, endpoint: Endpoint, bearer: Bearer): Bearer {
  const { account, isTill, caller } = bearer;
  const needs = isTill && endpoint.orTill ? 'till' : endpoint.needs;
  if (needs === 'anybody') return bearer;
  if (needs === 'till') {
    if (!isTill) throw new Refusal(403, OWNER_FIRST);
    return bearer;
  }
  if (!account || isTill) {
    const isEnded = store.prepare('SELECT 1 FROM ended_tokens WHERE digest = ?').get(caller);
    throw new Refusal(401, isEnded ? PASSWORD_CHANGED : 'Please sign in again.');
  }
  if (isMet(needs, rightsOfCaller({ store, ...bearer }))) return bearer;
  throw new Refusal(403, needs === 'owner' ? ONLY_OWNER : ROLE_FORBIDS);
}

/** A till also passes on the sign-ins of whoever sits there. */
function bodyLimitOf({ needs }: Endpoint, { isTill }: Bearer): number {
  if (needs === 'anybody') return STRANGERS_BODY_LIMIT;
  return isTill ? TILLS_BODY_LIMIT : PERSONS_BODY_LIMIT;
}

function send(response: ServerResponse, status: number, body: unknown): void {
  const [type, content] =
    body instanceof Download ? [body.type, body.bytes] : ['application/json', JSON.stringify(body)];
  response.writeHead(status, { 'content-type': type, 'x-content-type-options': 'nosniff' }).end(content);
}

function find(method: string | undefined, path: string): { endpoint: Endpoint; params: Record<string, string> } {
  for (const endpoint of ENDPOINTS) {
    const names = endpoint.path.split('/');
    const parts = path.split('/');
    if (endpoint.method !== method || names.length !== parts.length) continue;
    if (!names.every((name, index) => name.startsWith(':') || name === parts[index])) continue;
    const params: Record<string, string> = {};
    names.forEach((name, index) => {
      if (name.startsWith(':')) params[name.slice(1)] = decodeURIComponent(parts[index] ?? '');
    });
    return { endpoint, params };
  }
  throw new Refusal(404, 'There is no such service.');
}

async function readBody(request: IncomingMessage, limit: number): Promise<Record<string, unknown>> {
  const body = await readUpTo(request, limit);
  if (body === undefined) throw new Refusal(413, 'That is too much at once.');
  if (body === '') return {};
  if (request.headers['content-type']?.startsWith('application/x-www-form-urlencoded'))
    return Object.fromEntries(new URLSearchParams(body));
  try {
    return record(JSON.parse(body));
  } catch {
    throw new Refusal(400, 'The request could not be read.');
  }
}

/** Refuses browsers, whatever name or tunnel leads them here: pages come by way of their host. */
function isFromHere({ headers: { host = '', origin, 'sec-fetch-site': site } }: IncomingMessage): boolean {
  const isOwnName = /^(localhost|127(\.\d{1,3}){3}|\[::1\])(:\d+)?$/i.test(host);
  return isOwnName && origin === undefined && site === undefined;
}
