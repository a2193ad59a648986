import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { Agent, request, type ClientRequestArgs, type IncomingMessage, type OutgoingHttpHeaders } from 'node:http';
import { connect, type Socket } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { isOthers, isOwn, unforeseen } from './connectionTable';

type Done = (error: Error | null, stream: Duplex) => void;

/** How long a program may take to accept a call. Nothing was sent to it by then. */
const PATIENCE_MS = 5000;

/** Another user's program answers, which may have taken the port. It gets nothing. */
export class NotOurs extends Error {
  readonly code = 'NOT_OURS';
}

const STRANGER = "Another user's program answers there.";

/** Another user can meet most calls to a port, but not each. */
const MOST_TRIES = 20;

/**
 * Where a program of this user listens in place of a port: another user can neither take a file of theirs, nor get in between.
 * `ssh` can lead there from a program of another computer. Once there is such a file, nothing is sent to the port.
 */
export const fileInPlaceOf = (port: number): string => join(homedir(), `.tavo-${port}.sock`);

async function reach(host: string, port: number, tries = 1): Promise<Socket> {
  const file = fileInPlaceOf(port);
  const isFile = existsSync(file);
  if (!isFile && (await isOthers(host, port))) throw new NotOurs(STRANGER);
  const socket = connect(isFile ? { path: file } : { port, ...(await unforeseen(host)) });
  const askWhose = async (): Promise<boolean> => {
    await once(socket, 'connect');
    socket.on('error', () => undefined);
    return isFile || isOwn(socket);
  };
  const isOurs = await Promise.race([askWhose(), sleep(PATIENCE_MS)]);
  // HTTP would wait for ever on a connection that has ended before.
  if (isOurs && !socket.destroyed) return socket;
  socket.destroy();
  if (isOurs === false && tries < MOST_TRIES) return reach(host, port, tries + 1);
  if (isOurs === false) throw new NotOurs(STRANGER);
  throw new Error(isOurs ? 'It hung up.' : 'No program has taken the call in time.');
}

/**
 * Connects a call over HTTP to a program of this computer and of the same user. At "localhost" that may listen on either
 * address, and not every system's own list has both.
 */
export function connectHere({ host, port }: ClientRequestArgs, done: Done): undefined {
  const [first = '', second] = host === 'localhost' ? ['127.0.0.1', '::1'] : [host ?? ''];
  reach(first, Number(port))
    .catch((error: unknown) => {
      if (second === undefined) throw error;
      // Nearly all programs listen at the first one, so its error tells more.
      return reach(second, Number(port)).catch(() => Promise.reject(error));
    })
    .then(
      (socket) => done(null, socket),
      (error: Error) => done(error, undefined as never),
    );
}

/** For several calls to such a program. */
export class CallsHere extends Agent {
  override createConnection(options: ClientRequestArgs, done: Done): undefined {
    connectHere(options, done);
  }
}

/** `fetch`, by such an agent. */
export const fetchBy =
  (agent: Agent): typeof fetch =>
  async (address, { method, headers, body, signal } = {}) => {
    const how = { method, agent, signal: signal ?? undefined, headers: headers as OutgoingHttpHeaders };
    const call = request(address as string, how).end(body as string | undefined);
    const [answer] = (await once(call, 'response').catch((cause: unknown) => {
      throw new TypeError('fetch failed', { cause });
    })) as [IncomingMessage];
    const answered = await buffer(answer);
    return new Response(answered.length > 0 ? answered : null, { status: answer.statusCode });
  };
