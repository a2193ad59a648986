import { existsSync } from 'node:fs';
import { hostname, userInfo } from 'node:os';
import { join } from 'node:path';
import { codeOf } from '#basics/errors';
import { startCloud, type Cloud } from '#cloud/server';
import { isSameUser } from '#platform/connectionTable';
import { accountsPath, prepareDataFolder, sharedFolderOf } from '../dataFolder';
import { explain } from '../failures';

const USUAL_PORT = '8640';

/** Starts TAVO's own service by itself, where the environment wants it, and says where it keeps its books. */
export async function startSharedCloud(): Promise<Cloud> {
  const folder = sharedFolderOf();
  const port = readPort('TAVO_CLOUD_PORT', process.env.TAVO_CLOUD_PORT, USUAL_PORT);
  await prepareDataFolder(folder);
  const socketFile = process.platform === 'win32' ? undefined : join(folder, `service-${port}.sock`);
  const cloud = await startCloud({
    path: accountsPath(folder),
    port,
    socketFile,
    tellOwner: (title, text) => console.log(`\n  ${title}: ${text}\n`),
    // Others could keep a new till out by guessing passwords. Tills of other computers come by `ssh` as this user.
    isWelcome: isSameUser,
  }).catch((error: unknown) => {
    throw explainPort(error, 'TAVO_CLOUD_PORT', port);
  });
  console.log(`The service keeps its accounts and books in ${folder}.`);
  const place = socketFile ?? `127.0.0.1:${port}`;
  console.log(
    socketFile && !existsSync(socketFile)
      ? 'Other computers can join it once that folder has a shorter path, on a disk of this computer. Move it, and name the new place in TAVO_CLOUD_DIR.'
      : `On another computer, bring it over with: ssh -N -L '${port}:${place}' ${userInfo().username}@${hostname()}`,
  );
  return cloud;
}

export function readPort(name: string, given: string | undefined, usual: string): number {
  const port = given?.trim() || usual;
  if (!/^\d+$/.test(port) || Number(port) > 65_535) throw new Error(`${name} must be a number up to 65535.`);
  return Number(port);
}

/** The message for whoever started a server whose port is taken. */
export const explainPort = (error: unknown, name: string, port: number): unknown =>
  codeOf(error) === 'EADDRINUSE'
    ? new Error(
        `Port ${port} is in use. Unless you have started this in another terminal already, name another port in ${name}.`,
      )
    : error;

/** Runs servers until this process is told to end, then closes them. */
export async function serveUntilEnd(start: () => Promise<{ close(): Promise<void> }[]>): Promise<void> {
  try {
    const servers = await start();
    let closing: Promise<unknown> | undefined;
    const end = (): void => void (closing ??= Promise.all(servers.map((server) => server.close())));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, end);
  } catch (error) {
    console.error(`The service could not start. ${explain(error)}`);
    process.exitCode = 1;
  }
}
