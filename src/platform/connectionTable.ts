// What the system's own table of connections tells of one. Only Linux shows it to programs.
import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/**
 * How many bytes the system still holds for a connection, because the other end hasn't confirmed them. Without the table
 * the answer is 0.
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

/**
 * Whether the program that has connected to this one from the same computer runs for the same user, or for the system's
 * own. Without the table the answer is yes.
 */
export function isSameUser({ localPort = 0, remotePort = 0, remoteAddress = '' }: Socket): boolean {
  const own = process.getuid?.();
  const connections = ['/proc/net/tcp', '/proc/net/tcp6'].map(readIfThere).join('');
  if (own === undefined || connections === '') return true;
  // The other end's line. Its address counts too, as another user may take the same port at 127.0.0.2. One that has hung
  // up already has no user any more, and its state isn't 01.
  const address = remoteAddress
    .replace(/^::ffff:/, '')
    .split('.')
    .reverse()
    .map((part) => hex(Number(part), 2));
  const ends = `: (?:0{16}F{4}0{4})?${address.join('')}:${hex(remotePort)} \\w+:${hex(localPort)}`;
  const user = new RegExp(`${ends} 01 \\S+ \\S+ \\S+ +(\\d+)`).exec(connections)?.[1];
  return user !== undefined && [0, own].includes(Number(user));
}

function readIfThere(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}

const hex = (number: number, digits = 4): string => number.toString(16).toUpperCase().padStart(digits, '0');
