import { once } from 'node:events';
import { request, type IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { connectHere } from '#platform/callHere';
import { isSameUser } from '#platform/connectionTable';

/** Shorter than the call itself may take, after which nobody would know whether it arrived. */
const PATIENCE_MS = 5000;

/**
 * Posts to a program on this computer, as `fetch` does. Another user may have taken its port: that one gets nothing, as if
 * nobody listened there.
 */
export const postHere = async (url: string | URL | Request, { headers, body, signal }: RequestInit = {}) => {
  const call = request(String(url), {
    method: 'POST',
    headers: headers as Record<string, string>,
    ...(signal && { signal }),
    createConnection: connectHere,
  });
  const answered = once(call, 'response') as Promise<[IncomingMessage]>;
  call.on('error', () => undefined);
  call.once('socket', (socket: Socket) => {
    // One that never takes the call has nothing of it, either.
    void Promise.race([isSameUser(socket), sleep(PATIENCE_MS, false)]).then((isOwn) =>
      isOwn
        ? call.end(body)
        : call.destroy(Object.assign(new Error('Another user listens.'), { code: 'ECONNREFUSED' })),
    );
  });
  const [answer] = await answered.catch((cause: unknown) => {
    throw new TypeError('fetch failed', { cause });
  });
  return new Response(await buffer(answer), { status: answer.statusCode ?? 502 });
};
