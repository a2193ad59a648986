import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';

/** A receipt printer on the network. */
export interface Printer {
  address: string;
  /** When each receipt had arrived whole, by `performance.now()`. */
  receipts: number[];
  close(): void;
}

export async function openPrinter(): Promise<Printer> {
  const receipts: number[] = [];
  const server = createServer((socket) => {
    socket.on('error', () => undefined);
    socket.resume().on('end', () => socket.bytesRead > 0 && receipts.push(performance.now()));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return { address: `127.0.0.1:${(server.address() as AddressInfo).port}`, receipts, close: () => void server.close() };
}
