import { randomBytes } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { connect, createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { z } from 'zod';
import { isSameUser, unforeseen } from './connectionTable';
import { isSameText } from './sameText';
import { DamagedFile, readJsonFile, writeJsonFile } from './files';
import { listenHere } from './listenHere';

export interface OnlyInstance {
  /** For a process that is about to end: from now on another start waits for the folder, and takes it over. */
  stopAnswering(): void;
  release(): Promise<void>;
}

/** How long to wait for another instance. It is longer than the program may take to quit. */
const PATIENCE_MS = 10_000;

/** Makes this process the one that uses `folder`. Undefined if another does, which runs its `onSecondStart`. */
export async function becomeOnlyInstance(folder: string, onSecondStart: () => void): Promise<OnlyInstance | undefined> {
  await mkdir(folder, { recursive: true });
  const file = join(folder, 'instance.json');
  const unlock = await lockOrTell(join(folder, 'instance.lock'), file);
  if (!unlock) return undefined;

  const token = randomBytes(24).toString('base64url');
  const server = createServer((socket) => {
    let said = '';
    socket.setEncoding('utf8').setTimeout(2000, () => socket.destroy());
    socket.on('error', () => socket.destroy());
    // Strangers could hold thousands open.
    void isSameUser(socket).then((isOwn) => isOwn || socket.destroy());
    socket.on('data', (text: string) => {
      said += text;
      // Nothing is answered before the token's last letter, or anybody could try it letter by letter.
      if (said.length < token.length) return;
      if (!isSameText(said, token)) return void socket.destroy();
      socket.end('ok');
      onSecondStart();
    });
  });
  // To find out whose a call is takes longer the more there are.
  server.maxConnections = 20;
  await listenHere(server);
  server.unref();
  const { address, port } = server.address() as AddressInfo;
  await writeJsonFile(file, { address, port, token });
  return {
    stopAnswering: () => void server.close(),
    release: async () => {
      server.close();
      unlock();
    },
  };
}

/** Node can't lock files, but a database can, on every system, and the system frees its lock when the process ends. */
function lock(path: string): (() => void) | undefined {
  const file = new Database(path, { timeout: 0 });
  try {
    file.exec('BEGIN EXCLUSIVE');
    return () => file.close();
  } catch (error) {
    file.close();
    if (error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY')) return undefined;
    if (error instanceof Database.SqliteError && error.code === 'SQLITE_NOTADB') throw new DamagedFile(path, error);
    throw error;
  }
}

/** The process with the lock may still be starting or ending, so this is tried until it works or time is up. */
async function lockOrTell(path: string, file: string): Promise<(() => void) | undefined> {
  for (const deadline = performance.now() + PATIENCE_MS; ;) {
    const unlock = lock(path);
    if (unlock) return unlock;
    const { data: stored } = PLACE.safeParse(await readJsonFile(file).catch(() => undefined));
    const isTold = stored !== undefined && (await say(stored));
    if (isTold || performance.now() > deadline) return undefined;
    await sleep(150);
  }
}

async function say({ address, port, token }: z.infer<typeof PLACE>): Promise<boolean> {
  const place = await unforeseen(address);
  return new Promise((done) => {
    const socket = connect({ port, ...place }, () => {
      // Another user may have taken the port of a run that is ending.
      void isSameUser(socket).then((isOwn) => {
        if (!isOwn) return socket.destroy();
        socket.once('data', () => {
          done(true);
          socket.destroy();
        });
        return socket.write(token);
      });
    });
    socket.setTimeout(1000, () => socket.destroy());
    socket.on('error', () => undefined);
    socket.once('close', () => done(false));
  });
}

const PLACE = z.object({ address: z.string(), port: z.number(), token: z.string() });
