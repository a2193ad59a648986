// What the system's own table of connections tells of one. Only Linux shows it to programs.
import { createSocket } from 'node:dgram';
import { lookup } from 'node:dns/promises';
import { readFile } from 'node:fs/promises';
import { connect, isIPv4, type Socket, type TcpNetConnectOpts } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { codeOf } from '#basics/errors';
import { SerialQueue } from '#basics/serialQueue';
import { isAnothers } from './files';
import { newAddress } from './listenHere';

/** How many bytes the other end of a connection hasn't confirmed yet; 0 without the table. */
export async function unconfirmedBytes(socket: Socket): Promise<number> {
  const { localAddress, localPort, remoteAddress, remotePort, remoteFamily } = socket;
  if (process.platform !== 'linux' || !localPort || !remotePort) return 0;
  const connections = await readFile(remoteFamily === 'IPv6' ? '/proc/net/tcp6' : '/proc/net/tcp', 'utf8').catch(
    () => '',
  );
  // A line starts with both ends, the state, and the lengths of the queues to send and to read.
  const ends = `${endAt(localAddress, localPort)} ${endAt(remoteAddress, remotePort)}`;
  const queue = new RegExp(`${ends} \\w+ (\\w+):`).exec(connections)?.[1];
  return Number.parseInt(queue ?? '0', 16);
}

/** Whether who is at the other end, on this computer, is the same user; yes without the table. */
export const isSameUser = (socket: Socket): Promise<boolean> => isUsers(socket, (user) => user === process.getuid?.());

/** Any user can have the system accept connections for them. So it counts only where the system listens, too. */
const isSystems = (socket: Socket): Promise<boolean> =>
  isUsers(socket, (user, listeners) => user === 0 && listeners.includes(0));

async function isUsers(
  socket: Socket,
  isWanted: (user: number | undefined, listeners: number[]) => boolean,
): Promise<boolean> {
  const table = await readTogether();
  if (!table) return true;
  const { remoteAddress, remotePort, localAddress, localPort } = socket;
  const there = endAt(remoteAddress, remotePort);
  const user = table.users.get(`${there} ${endAt(localAddress, localPort)}`);
  if (user !== NOBODY_YET) return isWanted(user, listenersFor(there, table));
  await sleep(20);
  return isUsers(socket, isWanted);
}

/** Whether no other person of this computer is at the other end. While a printer's program is closed, theirs may take its port. */
export const isOwn = async (socket: Socket): Promise<boolean> =>
  !(await isHere(socket.remoteAddress ?? '')) || (await isSameUser(socket)) || isSystems(socket);

/** Whether programs listen at a place, and all of them are other people's. These need not take a call, and who makes it would wait. */
export async function isOthers(address: string, port: number): Promise<boolean> {
  const table = await readTogether();
  const users = table ? listenersFor(endAt(address, port), table) : [];
  return users.length > 0 && users.every((uid) => isAnothers({ uid }));
}

/** Those who get the calls to an address: who listens there, or else at its port of all addresses. IPv6 gets those of IPv4 last. */
function listenersFor(end: string, { listeners }: Table): number[] {
  const [address = '', port] = end.split(':');
  const all = ['0'.repeat(address.length), '0'.repeat(32)];
  return [...([address, ...all].map((place) => listeners.get(`${place}:${port}`)).find(Boolean) ?? [])];
}

/** Whether something answers there in time that is no other user's of this computer. Nothing is sent. */
export function answersAt(place: TcpNetConnectOpts & { host: string }, limit: number): Promise<boolean> {
  return new Promise<boolean>((done, fail) => {
    const socket = connect(place);
    const end = (answers: boolean): void => {
      socket.destroy();
      done(answers);
    };
    socket.setTimeout(limit, () => end(false));
    socket.once('connect', () => void isOwn(socket).then(end));
    socket.once('error', fail);
  }).catch(() => false);
}

/** How the system says that no program can listen at an address. It may also fail for want of a free port. */
const ELSEWHERE = ['EADDRNOTAVAIL', 'EINVAL', 'ENOTFOUND'];

/** Whether an address is this computer's own: only at such a one the system lets a program listen. Nothing is sent. */
export async function isHere(address: string): Promise<boolean> {
  const plain = withoutExtras(address);
  if (/^(127\.|0\.)|^::(ffff:7f..:.*)?$/.test(plain)) return true;
  const [kind, at] = isIPv4(plain) ? (['udp4', plain] as const) : (['udp6', address] as const);
  const socket = createSocket(kind);
  const isOurs = await new Promise<boolean>((done) =>
    socket.once('error', (error) => done(!ELSEWHERE.includes(codeOf(error)))).bind(0, at, () => done(true)),
  );
  socket.close();
  return isOurs;
}

/**
 * Where to reach a name or an address, and from where: if it is this computer's own, from one that nobody knows beforehand. Another user could have
 * bound sockets to a program's port before that started, and call the place from which its next caller will come: the system
 * connects these two, past the program. Only Linux has so many addresses by itself.
 */
export async function unforeseen(host: string): Promise<{ host: string; localAddress?: string }> {
  const found = process.platform === 'linux' ? await lookup(host, { all: true, family: 4 }).catch(() => []) : [];
  for (const { address } of found)
    if (isIPv4(address) && (await isHere(address))) return { host: address, localAddress: newAddress() };
  return { host };
}

/** An address of IPv4 can be written as one of IPv6, and one of IPv6 can name its network. */
const withoutExtras = (address: string): string => address.replace(/^::ffff:(?=.*\.)|%.*/g, '');

/** A program that listens hasn't taken the connection so far. */
const NOBODY_YET = -1;

/**
 * As the table writes it: both as hexadecimal numbers, and each four bytes of the address backwards. The address counts, as
 * another user may take the same ports at 127.0.0.2.
 */
function endAt(address = '', port = 0): string {
  const plain = withoutExtras(address);
  const [start = '', end = ''] = plain
    .split('::')
    .map((part) => part.replace(/(\w+):?/g, (_, group: string) => group.padStart(4, '0').toUpperCase()));
  const bytes = isIPv4(plain)
    ? plain.replace(/(\d+)\.?/g, (_, part: string) => hex(Number(part), 2))
    : start.padEnd(32 - end.length, '0') + end;
  return `${bytes.replace(/(..)(..)(..)(..)/g, '$4$3$2$1')}:${hex(port)}`;
}

interface Table {
  /** Who has which open connection, by the address and port of that end and of the other. */
  users: Map<string, number>;
  /** Who listens at an address and port. */
  listeners: Map<string, Set<number>>;
}

const readings = new SerialQueue();
let latest: Table | undefined;

/** Any user can open so many connections that a reading takes half a second. All who ask meanwhile share the next. */
async function readTogether(): Promise<Table | undefined> {
  await readings.runLatest(async () => void (latest = await readTable()));
  return latest;
}

async function readTable(): Promise<Table | undefined> {
  // Any user can open so many connections that no file can be read. Then nobody is known.
  const unread = (error: unknown): string => (codeOf(error) === 'ENOENT' ? '' : 'unread');
  const files = ['/proc/net/tcp', '/proc/net/tcp6'].map((path) => readFile(path, 'latin1').catch(unread));
  const table = (await Promise.all(files)).join('');
  if (table === '') return undefined;
  // An end that has hung up has no user any more, and its state isn't 01.
  const open = table.matchAll(
    /: (?:0{16}F{4}0{4})?(\w+:\w+) (?:0{16}F{4}0{4})?(?:0+:0000|(\w+:\w+)) (?:01|0A) \S+ \S+ \S+ +(\d+) +\d+ (\d+)/g,
  );
  const [users, listeners] = [new Map<string, number>(), new Map<string, Set<number>>()];
  for (const [, end = '', other, user, id] of open) {
    if (other) users.set(`${end} ${other}`, id === '0' ? NOBODY_YET : Number(user));
    // Any user can listen at one place with thousands of sockets.
    else listeners.set(end, (listeners.get(end) ?? new Set<number>()).add(Number(user)));
  }
  return { users, listeners };
}

const hex = (number: number, digits = 4): string => number.toString(16).toUpperCase().padStart(digits, '0');
