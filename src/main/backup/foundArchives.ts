// The archives themselves know what they are. So a damaged list of them is made anew from their folders.
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { findTheirs, namesIn } from '#platform/files';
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

/** Undefined for what is no backup, or another user's. */
export async function describeFound(
  folder: string,
  fileName: string,
): Promise<{ shop: string | undefined; entry: BackupEntry } | undefined> {
  const path = join(folder, fileName);
  if (await findTheirs([path])) return undefined;
  const described = await describeArchive(path).catch(() => undefined);
  if (!described?.createdAt) return undefined;
  const { shop, createdAt, dbChecksum, sales, isEmpty, isDamaged } = described;
  const entry = {
    // The same each time, as the list may not be stored.
    ...{ id: fileName, fileName, path, createdAt, dbChecksum, sizeBytes: (await stat(path)).size },
    // Pruning never removes what it doesn't know.
    kind: KINDS.find((kind) => kind === described.kind) ?? 'pre-update',
    ...{ sales, isEmpty, isDamaged },
  };
  return { shop, entry };
}
