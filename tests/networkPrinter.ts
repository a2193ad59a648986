import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';

/** A receipt printer on the network, with all that it was sent. */
export interface NetworkPrinter {
  port: number;
  /** As it is typed into the settings. */
  address: string;
  jobs: Buffer[];
  /** When each job had arrived whole, by `performance.now()`. */
  arrivals: number[];
  close(): void;
}

/** Without a port it takes a free one. */
export async function startNetworkPrinter(at = 0): Promise<NetworkPrinter> {
  const jobs: Buffer[] = [];
  const arrivals: number[] = [];
  const server = createServer((socket) => {
    const parts: Buffer[] = [];
    socket.on('data', (part) => parts.push(part));
    socket.on('end', () => {
      if (parts.length === 0) return;
      arrivals.push(performance.now());
      jobs.push(Buffer.concat(parts));
    });
    socket.on('error', () => undefined);
  }).listen(at, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return { jobs, arrivals, port, address: `127.0.0.1:${port}`, close: () => server.close() };
}
