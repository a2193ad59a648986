// The data folder lists all backups, and each backup folder its own: two sticks used in turn have one path.
import { lstat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { SerialQueue } from '#basics/serialQueue';
import {
  DamagedFile,
  findTheirs,
  isMissing,
  isThere,
  readJsonFile,
  whileAnswering,
  whyNotOwn,
  writeJsonFile,
} from '#platform/files';
import type { BackupEntry } from '#shared/backup/backups';
import type { Log } from '../log';
import { readShop } from '../shopHere';
import { describeFound, findArchives } from './foundArchives';
import { markOf } from './pack';

export const MANIFEST_FILE_NAME = 'backup-manifest.json';

export const defaultBackupFolder = (dataFolder: string): string => join(dataFolder, 'backups');

/** Another user's file may have taken its place. A disk that fails says nothing of its files. */
const isGone = (path: string): Promise<boolean> => lstat(path).then(() => findTheirs([path]).then(Boolean), isMissing);

/** More than a shop makes in many years. */
const MOST_NAMES = 10_000;

/** The list in a folder of backups. Whoever had the stick may have left anything in its place, which then counts as none. */
async function readNames(path: string): Promise<string[] | undefined> {
  const found = await lstat(path).catch(() => undefined);
  if (!found?.isFile() || found.size > MOST_NAMES * 100 || (await findTheirs([path]))) return undefined;
  const names = await readJsonFile(path).catch(() => undefined);
  const isList = Array.isArray(names) && names.length <= MOST_NAMES && names.every((name) => typeof name === 'string');
  return isList ? names : undefined;
}

interface Options {
  dataFolder: string;
  /** Where backups go to now. */
  folder(): string;
  isOutside(folder: string): Promise<boolean>;
  log: Pick<Log, 'warn'>;
}

export function openBackupList({ dataFolder, folder: folderInUse, isOutside, log }: Options) {
  const ownFolder = defaultBackupFolder(dataFolder);
  const path = join(dataFolder, MANIFEST_FILE_NAME);
  const stored = async (): Promise<BackupEntry[]> => {
    try {
      const entries = (await readJsonFile(path)) ?? [];
      if (Array.isArray(entries)) return entries as BackupEntry[];
      throw new DamagedFile(MANIFEST_FILE_NAME, undefined);
    } catch (error) {
      if (!(error instanceof DamagedFile)) throw error;
      log.warn({ err: error }, 'The list of backups is damaged, and is made anew from the backups themselves');
      const found = await findArchives(dataFolder, [ownFolder, folderInUse()]);
      await writeJsonFile(path, found);
      return found;
    }
  };
  /** On a full disk the list stays as it was. It is compared with the backups themselves each time it is read. */
  const warn = (error: unknown): void => log.warn({ err: error }, 'The list of backups could not be stored');
  const queue = new SerialQueue();
  const change = (edit: (entries: BackupEntry[]) => BackupEntry[]): Promise<void> =>
    queue.run(async () => writeJsonFile(path, edit(await stored())));

  /** Several shops and tills may use one folder. */
  const listIn = async (folder: string): Promise<string> => {
    const shop = await readShop(dataFolder).catch(() => undefined);
    return join(folder, `tavo-backups-${markOf(`${dataFolder} ${shop?.id ?? ''}`)}.json`);
  };
  const namesIn = async (folder: string): Promise<string[]> => {
    if (folder === ownFolder) return [];
    // Earlier versions kept no list there.
    return (
      (await readNames(await listIn(folder))) ?? (await findArchives(dataFolder, [folder])).map((one) => one.fileName)
    );
  };

  /** Compares the entries of one folder with what lies there now. */
  const compare = async (entries: BackupEntry[], folder: string): Promise<BackupEntry[]> => {
    // Where others may write, they could put backups of theirs on the list.
    const isInReach = (await isThere(folder)) && !(await whyNotOwn(folder));
    const listed = isInReach ? await namesIn(folder) : [];
    const left: BackupEntry[] = [];
    for (const entry of entries)
      if (dirname(entry.path) !== folder || (isInReach && !(await isGone(entry.path)))) left.push(entry);
      else if (!isInReach || (folder !== ownFolder && !listed.includes(entry.fileName)))
        left.push({ ...entry, isDisconnected: true });
    for (const name of listed) {
      const path = join(folder, basename(name));
      if (left.some((entry) => entry.path === path)) continue;
      const found = (await describeFound(folder, basename(path)))?.entry;
      if (!found) continue;
      const at = left.findLastIndex(({ createdAt }) => createdAt <= found.createdAt) + 1;
      left.splice(at, 0, { ...found, isOutside: await isOutside(folder) });
    }
    return left;
  };

  /** In the order in which they were made. Those that aren't in reach are marked, and those that were deleted left out. */
  const read = (): Promise<BackupEntry[]> =>
    queue.run(async () => {
      const before = await stored();
      let entries = before;
      for (const folder of new Set([...before.map((entry) => dirname(entry.path)), folderInUse()]))
        // Whatever has fallen silent meanwhile counts as not connected the second time.
        entries = await whileAnswering(folder, compare(entries, folder)).catch(() => compare(entries, folder));
      // The same disk may be back under another path.
      const inReach = new Set(entries.filter((one) => !one.isDisconnected).map(({ fileName }) => fileName));
      entries = entries.filter(({ fileName, isDisconnected }) => !isDisconnected || !inReach.has(fileName));
      const after = entries.map(({ isDisconnected: _, ...entry }) => entry);
      if (!isDeepStrictEqual(before, after)) await writeJsonFile(path, after).catch(warn);
      return entries;
    });

  const listOnItsDisk = async ({ path: madePath, fileName }: BackupEntry): Promise<void> => {
    const folder = dirname(madePath);
    const there = (await read()).filter((entry) => dirname(entry.path) === folder && !entry.isDisconnected);
    // Those that were deleted stay listed, as they would else pass for another stick's.
    const names = new Set([...(await namesIn(folder)), ...there.map((entry) => entry.fileName), fileName]);
    // Once the stick is pulled out, this would make its folder anew on the computer's own disk.
    if (await isThere(folder)) await writeJsonFile(await listIn(folder), [...names]);
  };

  return {
    read,
    async add(made: BackupEntry): Promise<void> {
      const others = (entries: BackupEntry[]) => entries.filter((entry) => entry.path !== made.path);
      const written = await Promise.allSettled([
        change((entries) => [...others(entries), made]),
        ...(dirname(made.path) === ownFolder ? [] : [whileAnswering(dirname(made.path), listOnItsDisk(made))]),
      ]);
      // One list is enough, as either disk may be full.
      const failures = written.flatMap((one) => (one.status === 'rejected' ? [one.reason as unknown] : []));
      if (failures.length === written.length) throw failures[0];
      failures.forEach(warn);
    },
    async remove(gone: readonly BackupEntry[]): Promise<void> {
      const ids = new Set(gone.map(({ id }) => id));
      if (ids.size > 0) await change((entries) => entries.filter(({ id }) => !ids.has(id))).catch(warn);
    },
  };
}
