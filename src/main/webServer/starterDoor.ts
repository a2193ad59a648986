// The address of the program for browsers that people open themselves.
import type { ChildProcess } from 'node:child_process';
import { createServer, type Socket } from 'node:net';
import { breakOff } from '#cloud/patientCallers';
import { listenHere } from '#platform/listenHere';
import { newKey } from './browserDoor';

export type Door = Awaited<ReturnType<typeof openDoor>>;

/** Another user of the computer can knock faster than the program looks who it is. */
const MOST_WAITING = 200;

/**
 * Keeps a port, and the key that pages use there, for as long as this process runs. A tab outlives a restart of the
 * program, and goes on with its key: nobody else could take the port meanwhile and ask for it.
 * Both are new each time, because another user of the computer may have had a port before, and left a page or a worker
 * there that waits for the next key.
 */
export async function openDoor() {
  let program: ChildProcess | undefined;
  /** Visitors who wait for the program to take them in. Nobody else would ever answer them if it ends before. */
  const waiting = new Set<Socket>();
  const server = createServer({ pauseOnConnect: true }, (socket) => {
    socket.on('error', () => undefined);
    if (!program?.connected || waiting.size >= MOST_WAITING) return breakOff(socket);
    waiting.add(socket);
    // Once it is handed over, this end is closed. Without `keepOpen` it would stay open where the program just ended.
    program.send('visitor', socket, { keepOpen: true }, () => {
      waiting.delete(socket);
      socket.destroy();
    });
  });
  const place = { host: await listenHere(server), key: newKey() };
  server.unref();
  return {
    /** Hands whoever comes to this program, which was started with an IPC channel, as soon as it asks for them. */
    leadTo(started: ChildProcess): void {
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
