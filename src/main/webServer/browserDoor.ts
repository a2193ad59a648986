import { randomBytes } from 'node:crypto';
import type { Server } from 'node:http';
import { createServer, Socket } from 'node:net';
import { listenHere } from '#platform/listenHere';
import { isPlainObject } from '#shared/settings/merge';

/** An address of this computer, such as "127.0.0.1:4000", and the key for pages that come from there. */
interface Door {
  host: string;
  key: string;
}

export const newKey = (): string => randomBytes(32).toString('base64url');

/**
 * Lets `server` answer browsers that people open themselves, at a port that is new at each start: another user may have
 * had the usual one meanwhile, and left a worker in such a browser that waits for the next key.
 */
export async function openBrowserDoor(server: Server): Promise<Door & { close(): void }> {
  // `npm start` keeps the port while the program starts again, so that open tabs can go on.
  if (process.env.START_AGAIN_CODE && process.connected) return { ...(await askStarter(server)), close() {} };

  const listener = createServer((socket) => void server.emit('connection', socket));
  return { host: await listenHere(listener), key: newKey(), close: () => void listener.close() };
}

/** Port, key and connections come over the channel between the two processes, which nobody else can read. */
const askStarter = (server: Server): Promise<Door> =>
  new Promise((done) => {
    process.on('message', (message: unknown, visitor: unknown) => {
      if (visitor instanceof Socket) server.emit('connection', visitor);
      else if (isPlainObject(message)) done({ host: String(message.host), key: String(message.key) });
    });
    process.send?.('ready for visitors');
  });
