import { Agent, type ClientRequestArgs } from 'node:http';
import { connect } from 'node:net';
import type { Duplex } from 'node:stream';
import { unforeseen } from './connectionTable';

type Done = (error: Error | null, stream: Duplex) => void;

/**
 * Connects a call over HTTP to a program of this computer. At "localhost" that may listen on either address, and not every
 * system's own list has both.
 */
export function connectHere({ host, port }: ClientRequestArgs, done: Done): undefined {
  const places = host === 'localhost' ? ['127.0.0.1', '::1'] : [host ?? ''];
  const reachNext = async (): Promise<void> => {
    const place = places.shift() ?? '';
    const socket = connect({ port: Number(port), ...(await unforeseen(place)) });
    const fail = (error: Error): void => (places.length > 0 ? void reachNext() : done(error, socket));
    socket.once('error', fail).once('connect', () => {
      socket.off('error', fail);
      done(null, socket);
    });
  };
  void reachNext();
}

/** For several calls to such a program. */
export class CallsHere extends Agent {
  override createConnection(options: ClientRequestArgs, done: Done): undefined {
    connectHere(options, done);
  }
}
