// The address of the program for browsers that people open themselves.
import { randomBytes, randomInt } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:net';

/**
 * An address of this computer alone that hardly ever comes back. Another user could have the system give a certain port again, by
 * holding all others. Only Linux and Windows answer to more than one.
 */
const newAddress = () =>
  process.platform === 'darwin' ? '127.0.0.1' : `127.${randomInt(1, 255)}.${randomInt(1, 255)}.${randomInt(1, 255)}`;

/**
 * Keeps a port, and the key that pages use there, for as long as this process runs. A tab outlives a restart of the
 * program, and goes on with its key: nobody else could take the port meanwhile and ask for it.
 * Both are new each time, because another user of the computer may have had a port before, and left a page or a worker
 * there that waits for the next key.
 */
export async function openDoor() {
  let program;
  /** Visitors who wait for the program to take them in. Nobody else would ever answer them if it ends before. */
  const waiting = new Set();
  // Another user of the computer can knock faster than the program looks who it is.
  const MOST_WAITING = 200;
  const server = createServer({ pauseOnConnect: true }, (socket) => {
    socket.on('error', () => undefined);
    if (!program?.connected || waiting.size >= MOST_WAITING) return socket.destroy();
    waiting.add(socket);
    // Once it is handed over, this end is closed. Without `keepOpen` it would stay open where the program just ended.
    program.send('visitor', socket, { keepOpen: true }, () => {
      waiting.delete(socket);
      socket.destroy();
    });
  });
  server.listen(0, newAddress());
  await once(server, 'listening');
  server.unref();
  const { address, port } = server.address();
  const place = { host: `${address}:${port}`, key: randomBytes(32).toString('base64url') };
  return {
    /** Hands whoever comes to this program, which was started with an IPC channel, as soon as it asks for them. */
    leadTo(started) {
      started.on('message', (message) => {
        if (message !== 'ready for visitors') return;
        program = started;
        started.send(place);
        started.once('exit', () => waiting.forEach((socket) => socket.destroy()));
      });
    },
    close: () => void server.close(),
  };
}
