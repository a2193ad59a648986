import { rm, symlink } from 'node:fs/promises';
import { hostname, userInfo } from 'node:os';
import { join } from 'node:path';
import { codeOf } from '#basics/errors';
import { startCloud, type Cloud } from '#cloud/server';
import { fileInPlaceOf } from '#platform/callHere';
import { accountsPath, prepareDataFolder, sharedFolderOf } from '../dataFolder';
import { explain } from '../failures';

const USUAL_PORT = '8640';

/** Starts TAVO's own service by itself, where the environment wants it, and says where it keeps its books. */
export async function startSharedCloud(): Promise<Cloud> {
  const folder = sharedFolderOf();
  const port = readPort('TAVO_CLOUD_PORT', process.env.TAVO_CLOUD_PORT, USUAL_PORT);
  await prepareDataFolder(folder);
  const socketFile = process.platform === 'win32' ? undefined : fileInPlaceOf(port);
  const cloud = await startCloud({
    path: accountsPath(folder),
    port,
    socketFile,
    tellOwner: (title, text) => console.log(`\n  ${title}: ${text}\n`),
  }).catch((error: unknown) => {
    throw explainPort(error, 'TAVO_CLOUD_PORT', port);
  });
  if (socketFile) {
    // The `ssh` lines of earlier versions lead there. Not every disk could hold that file, so not every folder has one.
    const earlier = join(folder, `service-${port}.sock`);
    await rm(earlier, { force: true });
    await symlink(socketFile, earlier).catch(() => undefined);
  }
  console.log(`The service keeps its accounts and books in ${folder}.`);
  const way = `${socketFile ?? `127.0.0.1:${port}`}" ${userInfo().username}@${hostname()}`;
  console.log('To bring it over to another computer, enter there');
  console.log(`  on Linux or a Mac: ssh -N -o StreamLocalBindUnlink=yes -L "$HOME/.tavo-${port}.sock:${way}`);
  console.log(`  on Windows:        ssh -N -L "${port}:${way}`);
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
