import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';

type Listener = (request: IncomingMessage, response: ServerResponse) => void;

const MOST_AT_ONCE = 10;
const MOST_OPEN = 600;

/** Answers only who waits for answers, as browsers do. One script could begin more than fit into the memory. */
export function toPatientCallers(answer: Listener): Listener {
  const underWay = new WeakMap<Socket, number>();
  const count = (socket: Socket, by: number): number => {
    const now = (underWay.get(socket) ?? 0) + by;
    underWay.set(socket, now);
    return now;
  };
  return (request, response) => {
    const { socket } = request;
    if (count(socket, 1) > MOST_AT_ONCE) return void socket.destroy();
    response.once('close', () => count(socket, -1));
    answer(request, response);
  };
}

/**
 * Ends a connection with whoever isn't welcome. After `destroy` alone, it would keep its place in the system for as long as they
 * don't hang up, and with thousands of them nobody else gets through.
 */
export const breakOff = (socket: Socket): void =>
  // A connection by a file has no such place.
  void (socket.remoteAddress === undefined ? socket.destroy() : socket.resetAndDestroy());

/** Cuts off whoever isn't welcome, before they send anything. Their requests could go on without an end, and fill the memory. */
export function serveOnly(server: Server, isWelcome: (connection: Socket) => Promise<boolean>): void {
  const [serve] = server.listeners('connection');
  const open = new Set<Socket>();
  server.removeAllListeners('connection').on('connection', (socket: Socket) => {
    // It may be gone before its answer comes.
    socket.on('error', () => undefined);
    void isWelcome(socket).then((isIn) => {
      if (!isIn || socket.destroyed) return breakOff(socket);
      // A script can have one left open for each name that it makes up for this computer.
      if (open.size >= MOST_OPEN / 2) server.closeIdleConnections();
      // Half a request may take a megabyte. Whoever has been at theirs for the longest may never come to its end.
      const [oldest] = open;
      if (oldest && open.size >= MOST_OPEN) {
        open.delete(oldest);
        breakOff(oldest);
      }
      open.add(socket);
      socket.once('close', () => open.delete(socket));
      serve?.call(server, socket);
      return socket.resume();
    });
  });
}
