import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import type { AddressInfo, Server } from 'node:net';
import { codeOf } from '#basics/errors';

/** Another user can hold every port but a few, and wait at these. */
const MOST_TRIES = 500;

/** An address of this computer alone that hardly ever comes back. Only Linux and Windows answer to more than one. */
export const newAddress = (): string =>
  process.platform === 'darwin' ? '127.0.0.1' : `127.${randomInt(1, 255)}.${randomInt(1, 255)}.${randomInt(1, 255)}`;

/**
 * Has a server listen for this computer alone, and answers where, such as "127.8.3.5:4000". The system gives it a port a moment
 * before it listens there. Another user can use that moment: a socket of theirs at the same address would meet the server's
 * callers, so nobody can foresee the address. One that listens itself keeps the server out, which then tries another port.
 */
export async function listenHere(server: Server, fixedAddress?: string): Promise<string> {
  for (let tries = 1; ; tries++) {
    try {
      await once(server.listen(0, fixedAddress ?? newAddress()), 'listening');
      const { address, port } = server.address() as AddressInfo;
      return `${address}:${port}`;
    } catch (error) {
      if (codeOf(error) !== 'EADDRINUSE') throw error;
      if (tries === MOST_TRIES)
        throw new Error(
          'Another program holds all ports of this computer. Restart the computer, and start TAVO before others sign in.',
          { cause: error },
        );
    }
  }
}
