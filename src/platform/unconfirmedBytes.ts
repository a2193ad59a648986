import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/**
 * How many bytes the system still holds for a connection, because the other end hasn't confirmed them. Only Linux tells
 * it; elsewhere the answer is 0.
 */
export async function unconfirmedBytes({ localPort, remotePort, remoteFamily }: Socket): Promise<number> {
  if (process.platform !== 'linux' || !localPort || !remotePort) return 0;
  const connections = await readFile(remoteFamily === 'IPv6' ? '/proc/net/tcp6' : '/proc/net/tcp', 'utf8').catch(
    () => '',
  );
  // A line starts with both addresses as ADDRESS:PORT, the state, and the lengths of the queues to send and to read.
  const queue = new RegExp(`:${hex(localPort)} \\w+:${hex(remotePort)} \\w+ (\\w+):`).exec(connections)?.[1];
  return Number.parseInt(queue ?? '0', 16);
}

const hex = (port: number): string => port.toString(16).toUpperCase().padStart(4, '0');
