import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { findTheirs, makeNewFilesPrivate, makePrivate, whyNotOwn } from '#platform/files';

/** Where this shop's data lies: `TAVO_DATA_DIR`, else the system's usual place for a user's programs. */
export function dataFolderOf(env: Record<string, string | undefined> = process.env): string {
  if (env.TAVO_DATA_DIR) return resolve(env.TAVO_DATA_DIR);
  if (process.platform === 'win32') return join(env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'TAVO');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'TAVO');
  return join(env.XDG_DATA_HOME ?? join(homedir(), '.local', 'share'), 'tavo');
}

/** Where the service that tills share keeps its books, which no till touches with its own data. */
export function sharedFolderOf(): string {
  const named = process.env.TAVO_CLOUD_DIR;
  return named ? resolve(named) : `${dataFolderOf({ ...process.env, TAVO_DATA_DIR: '' })}-cloud`;
}

/** The accounts of a service, in its folder or in that of a till that has its own. */
export const accountsPath = (dataFolder: string): string => join(dataFolder, 'cloud', 'cloud.db');

/**
 * Makes the folder, and keeps other users out of it. Fails where another user could read or change the books, as they have made a
 * part of it or can exchange it.
 */
export async function prepareDataFolder(dataFolder: string): Promise<void> {
  makeNewFilesPrivate();
  // Said here, too, as a folder above may give others rights to all that is new in it.
  await mkdir(dataFolder, { recursive: true, mode: 0o700 });
  let why = await whyNotOwn(dataFolder);
  const readOwn = async () => (await readdir(dataFolder)).filter(isOwnEntry).map((name) => join(dataFolder, name));
  // Such as files that were copied with their rights from a disk that gives all to everybody.
  if ((await stat(dataFolder)).mode & 0o077) why ??= await findTheirs(await readOwn(), (path) => whyNotOwn(path));
  // Before the last look, or somebody who is in it already could still add a file that the books are then written to.
  if (!why) await makePrivate(dataFolder);
  const own = await readOwn();
  const accounts = dirname(accountsPath(dataFolder));
  const ofAccounts = (await readdir(accounts).catch(() => [])).map((name) => join(accounts, name));
  why ??= await findTheirs([...own, ...ofAccounts]);
  const variable = dataFolder === sharedFolderOf() ? 'TAVO_CLOUD_DIR' : 'TAVO_DATA_DIR';
  if (why)
    throw new Error(
      `${why}. Start with a copy that they can't have changed, as the README says, or name a folder below your own user folder in ${variable}.`,
    );
  await Promise.all([...own, ...ofAccounts].map(makePrivate));
}

/** What belongs to the shop that is here. The rest is the computer's, whichever shop uses it. */
const SHOPS_ENTRIES = [
  'shop.json',
  'tavo.db',
  'settings.json',
  'drafts.json',
  'missing-receipts.json',
  'open-writes.json',
  'reminders.json',
  'printers.json',
  'shortcuts.json',
  'gmail-account.json',
  'sent-letters.json',
  'images',
  'backups',
  'backup-manifest.json',
  'last-restore.json',
];

/** All that the program keeps in the data folder. */
const OWN_ENTRIES = [
  ...SHOPS_ENTRIES,
  'secrets.key',
  'secrets.json',
  'instance.json',
  'cloud',
  'browser',
  'instance.lock',
  'device.json',
  'service.json',
  'owners.json',
  'restoring',
  'restored',
  'signed-in',
  'exchange.json',
  'kept',
  'logs',
  'pages',
  'packing',
  'received',
  'updates',
];

/** Whether a name in the data folder is one of these. Files that go with an entry count too, such as "tavo.db-wal". */
const isAmong =
  (entries: readonly string[]) =>
  (name: string): boolean => {
    // Some systems take any case for the same name.
    const asked = name.toLowerCase();
    return entries.some((own) => asked === own || (own.includes('.') && asked.startsWith(own)));
  };
export const isOwnEntry = isAmong(OWN_ENTRIES);
export const isShopsEntry = isAmong(SHOPS_ENTRIES);

export const shopsJsonFiles = (dataFolder: string): string[] =>
  SHOPS_ENTRIES.filter((name) => name.endsWith('.json')).map((name) => join(dataFolder, name));
