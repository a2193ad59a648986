// The archives themselves know what they are. So a damaged list of them is made anew from their folders.
import { constants, type Stats } from 'node:fs';
import { lstat, open } from 'node:fs/promises';
import { join } from 'node:path';
import { namesIn } from '#platform/files';
import type { BackupEntry, BackupKind } from '#shared/backup/backups';
import { isWithin } from '../files/ownFiles';
import { readShop } from '../shopHere';
import { describeArchive } from './unpack';

const KINDS: readonly BackupKind[] = ['manual', 'auto', 'pre-restore', 'pre-update'];

/** The shop's own archives in these folders, the oldest first. Several shops may use one folder. */
export async function findArchives(dataFolder: string, folders: readonly string[]): Promise<BackupEntry[]> {
  const here = await readShop(dataFolder).catch(() => undefined);
  const found: BackupEntry[] = [];
  for (const folder of new Set(folders))
    for (const fileName of (await namesIn(folder).catch(() => [])).filter((name) => name.endsWith('.tavobackup'))) {
      const archive = await describeFound(folder, fileName);
      const isOwn =
        (await isWithin(join(dataFolder, 'backups'), folder)) || (here !== undefined && archive?.shop === here.id);
      if (archive && isOwn) found.push(archive.entry);
    }
  return found.sort((a, b) => a.createdAt.localeCompare(b.createdAt));
}

/** Whether a file in a folder that others may write in is none of theirs, nor one that they may change. Windows doesn't tell. */
const isOwnFile = (file: Stats): boolean =>
  file.isFile() && (!process.getuid || ([0, process.getuid()].includes(file.uid) && (file.mode & 0o022) === 0));

const LONGEST_LIST = 1_000_000;

/** The names in a list of ours there. Another user may put a file of theirs in its place at any moment, so it is opened once. */
export async function readOwnList(path: string): Promise<unknown> {
  const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK | constants.O_NOFOLLOW);
  try {
    const stats = await file.stat();
    return isOwnFile(stats) && stats.size <= LONGEST_LIST ? JSON.parse(await file.readFile('utf8')) : undefined;
  } finally {
    await file.close();
  }
}

/** Undefined for what is no backup, and for another user's: their new ones would push out the shop's own. */
export async function describeFound(
  folder: string,
  fileName: string,
): Promise<{ shop: string | undefined; entry: BackupEntry } | undefined> {
  const path = join(folder, fileName);
  const file = await lstat(path).catch(() => undefined);
  if (!file || !isOwnFile(file)) return undefined;
  // By now another user may have put one of theirs in its place.
  const described = await describeArchive(path, isOwnFile).catch(() => undefined);
  if (!described?.createdAt) return undefined;
  const { shop, createdAt, dbChecksum, sales, isEmpty, isDamaged } = described;
  const entry = {
    // The same each time, as the list may not be stored.
    ...{ id: fileName, fileName, path, createdAt, dbChecksum, sizeBytes: file.size },
    // Pruning never removes what it doesn't know.
    kind: KINDS.find((kind) => kind === described.kind) ?? 'pre-update',
    ...{ sales, isEmpty, isDamaged },
  };
  return { shop, entry };
}
