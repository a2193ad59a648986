import type { Socket } from 'node:net';

/**
 * Ends a connection with whoever isn't welcome. After `destroy` alone, it would keep its place in the system for as long as they
 * don't hang up, and with thousands of them nobody else gets through.
 */
export const breakOff = (socket: Socket): void =>
  // A connection by a file has no such place.
  void (socket.remoteAddress === undefined ? socket.destroy() : socket.resetAndDestroy());
