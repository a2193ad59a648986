import { randomBytes, randomUUID } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { Database } from 'better-sqlite3';
import { isDoneWithin } from '#basics/isDoneWithin';
import { groupBy } from '#basics/parts';
import { SerialQueue } from '#basics/serialQueue';
import { areOnDifferentDisks } from '#platform/disks';
import type { Secrets } from '#platform/secrets';
import { allWritten, isThere, readJsonFile, whyNotOwn, writeJsonFile } from '#platform/files';
import { isPlainObject } from '#shared/settings/merge';
import type { BackupEntry, BackupKind, HostBackupSettings } from '#shared/backup/backups';
import { databasePath } from '../db/database';
import { assertMayKeepIn, isWithin } from '../files/ownFiles';
import type { Log } from '../log';
import type { Settings } from '../settings/settings';
import { defaultBackupFolder, openBackupList } from './backupList';
import { CHOOSE_FOLDER } from './pack';
import { NOT_FOUND } from './unpack';
import { endJobs, runInWorker } from './workerThread';

interface Options {
  dataFolder: string;
  appVersion: string;
  settings: Pick<Settings, 'getSettings' | 'setSettings' | 'flush'>;
  getDb(): Database;
  log: Pick<Log, 'warn'>;
  secrets: Pick<Secrets, 'get' | 'set'>;
}

/** An archive, named by its id in the list of backups or by its path. */
export type ArchiveSource = { id?: string | undefined; filePath?: string | undefined };

export type Backups = ReturnType<typeof openBackups>;

/** Stays when the backups that the restore has made are deleted. */
interface LastRestore {
  /** The time of the first backup after it. The clock may have been wrong at the restore itself. */
  firstBackupAt: string | null;
}

/** For this long after the first backup since a restore none is removed: the restored one may be the wrong one. */
const KEPT_AFTER_RESTORE_MS = 7 * 24 * 60 * 60 * 1000;

const LONGEST_WRITE_MS = 10_000;

const KEPT_UNTIL_DELETED: readonly BackupKind[] = ['pre-restore', 'pre-update'];

/** The name of the key in the protected storage. */
const SEAL_KEY = 'backup.sealKey';

/** The shop's archives and the list of them. */
export function openBackups({ dataFolder, appVersion, settings, getDb, log, secrets }: Options) {
  /** Among the temporary files others could take its room, or look at it. */
  const workFolder = join(dataFolder, 'packing');
  const lastRestorePath = join(dataFolder, 'last-restore.json');
  const noteRestore = (restore: LastRestore): Promise<void> => writeJsonFile(lastRestorePath, restore);

  const queue = new SerialQueue();
  let isStopped = false;
  /** Runs backups and restores one at a time, because two would write to the same unfinished file. */
  const alone = <T>(work: () => Promise<T>): Promise<T> =>
    queue.run(async () => {
      if (isStopped) throw new Error('TAVO is closing, so no backup was made.');
      return work();
    });

  const getBackupSettings = (): HostBackupSettings => {
    const stored = settings.getSettings().backup ?? {};
    return {
      folder: stored.folder || defaultBackupFolder(dataFolder),
      autoEnabled: stored.autoEnabled ?? true,
      frequency: stored.frequency || 'daily',
      retentionCount: wholeFromOne(stored.retentionCount ?? 5),
      lastBackupAt: stored.lastBackupAt ?? null,
      lastBackupResult: stored.lastBackupResult ?? null,
    };
  };

  const sealKey = async (): Promise<string> => {
    const known = await secrets.get(SEAL_KEY);
    const key = known ?? randomBytes(32).toString('hex');
    if (!known) await secrets.set(SEAL_KEY, key);
    return key;
  };

  /** Kept, as it takes a program of the system to tell. */
  const outside = new Map<string, boolean>();
  /** Whether a folder is left when the disk with the shop's data is gone. */
  const isOutside = async (folder: string): Promise<boolean> => {
    // Before the first backup it isn't there.
    if (folder === defaultBackupFolder(dataFolder)) return false;
    // One that is away was on a disk that is unplugged.
    if (!(await isThere(folder))) return true;
    if (await isWithin(dataFolder, folder)) return false;
    const known = outside.get(folder) ?? (await areOnDifferentDisks(folder, dataFolder).catch(() => false));
    outside.set(folder, known);
    return known;
  };

  /** Whether a folder that is missing can be made on its disk: of two sticks that take turns, one may be new. */
  const isDiskThere = async (folder: string): Promise<boolean> => {
    const above = dirname(folder);
    if (above === folder) return false;
    return (await isThere(above)) ? areOnDifferentDisks(above, dataFolder).catch(() => false) : isDiskThere(above);
  };

  const list = openBackupList({ dataFolder, folder: () => getBackupSettings().folder, isOutside, log });

  const isRestoreRecent = async (): Promise<boolean> => {
    // A damaged note still tells that there was a restore.
    const restore = await readJsonFile(lastRestorePath).catch(() => ({}));
    if (restore === undefined) return false;
    const now = new Date().toISOString();
    const firstBackupAt = isPlainObject(restore) && restore.firstBackupAt;
    // Nobody knows how long ago a backup was made under a clock that ran ahead, so it counts as one of now.
    if (typeof firstBackupAt === 'string' && firstBackupAt <= now)
      return Date.parse(now) - Date.parse(firstBackupAt) < KEPT_AFTER_RESTORE_MS;
    await noteRestore({ firstBackupAt: now });
    return true;
  };

  /** Removes all but the newest backups of each folder in reach, but never `made`, nor those from before a restore or an update. */
  const pruneOldBackups = async (retentionCount: number, made: BackupEntry): Promise<void> => {
    if (await isRestoreRecent()) return;
    const others = (await list.read()).filter(
      ({ path, kind, isDisconnected }) => path !== made.path && !isDisconnected && !KEPT_UNTIL_DELETED.includes(kind),
    );
    const kept = new Set<BackupEntry>();
    for (const all of groupBy([made, ...others.toReversed()], ({ path }) => dirname(path)).values()) {
      // Backups of an empty shop count too, and those of a time to come, but must not replace any other.
      const filled = all.filter(({ isEmpty }) => !isEmpty);
      const dated = filled.filter(({ createdAt }) => createdAt <= made.createdAt);
      for (const some of [all, filled, dated]) for (const entry of newestOf(some, retentionCount)) kept.add(entry);
    }
    const removed: BackupEntry[] = [];
    for (const entry of others.filter((one) => !kept.has(one))) {
      // An old backup may lie on a disk that can't be written to now. The next backup tries again.
      await rm(entry.path, { force: true }).then(
        () => removed.push(entry),
        (error: unknown) => log.warn({ err: error }, `The old backup ${entry.path} could not be removed`),
      );
    }
    await list.remove(removed);
  };

  const writeBackup = async (kind: BackupKind): Promise<BackupEntry> => {
    const { folder: chosen, retentionCount } = getBackupSettings();
    const ownFolder = defaultBackupFolder(dataFolder);
    // What a restore replaces is wanted back at once, and a stick may be away or broken.
    const folder = kind === 'pre-restore' ? ownFolder : chosen;
    // Settings come from pages and from other computers' backups. A folder named like a file of TAVO would keep it from starting.
    if (resolve(folder) !== ownFolder) await assertMayKeepIn(dataFolder, folder);
    const there = (await list.read()).filter(({ path }) => dirname(path) === folder);
    const wereOutside = there.some((entry) => entry.isOutside ?? true);
    // Made anew on this computer's own disk, the folder would pass for the one on the disk that isn't connected.
    if (wereOutside && !(await isThere(folder)) && !(await isDiskThere(folder)))
      throw new Error(`The backup folder ${folder} isn't connected. ${CHOOSE_FOLDER}`);
    // Anybody can plug in a stick that is called like the shop's.
    const isAnother = wereOutside && there.every(({ isDisconnected }) => isDisconnected);
    if (kind === 'auto' && isAnother && !(await whyNotOwn(folder)))
      throw new Error(
        `None of the shop's backups are in ${folder}. If that is your disk, make one backup by hand. If it is another one, put yours back.`,
      );
    // A restore may replace a shop whose database can't even be opened.
    const database = kind === 'pre-restore' ? databasePath(dataFolder) : getDb().name;
    // The latest changes of settings may not have been written to their files yet.
    settings.flush();
    // A list that is being saved to a disk which doesn't answer may never be.
    await isDoneWithin(LONGEST_WRITE_MS, allWritten());
    // A killed run may have left one, as large as the shop.
    await rm(workFolder, { recursive: true, force: true });
    await mkdir(workFolder);
    try {
      const order = { database, dataFolder, workFolder, backupFolder: folder, kind, appVersion };
      // Without the protected storage a backup is made all the same.
      const packed = await runInWorker(
        'packShop',
        { ...order, sealKey: await sealKey().catch(() => undefined) },
        folder,
      );
      outside.delete(folder);
      const made: BackupEntry = {
        ...{ id: randomUUID(), path: join(folder, packed.fileName), kind, ...packed },
        isOutside: await isOutside(folder),
      };
      await list.add(made);
      // An empty shop's backup and one from before a restore or an update remove no others.
      if (!made.isEmpty && !KEPT_UNTIL_DELETED.includes(kind)) await pruneOldBackups(retentionCount, made);
      return made;
    } finally {
      await rm(workFolder, { recursive: true, force: true });
    }
  };

  return {
    getBackupSettings,
    sealKey,
    async saveBackupSettings(patch: Partial<HostBackupSettings>): Promise<HostBackupSettings> {
      await settings.setSettings({ backup: patch });
      return getBackupSettings();
    },

    createBackup: (kind: BackupKind) => alone(() => writeBackup(kind)),
    /** Runs a restore. Meanwhile only the backup that it asks for is made, and none is removed for a while. */
    replaceShop: <T>(replace: (backUp: () => Promise<BackupEntry>) => Promise<T>) =>
      alone(() =>
        replace(async () => {
          const made = await writeBackup('pre-restore');
          await noteRestore({ firstBackupAt: null });
          return made;
        }),
      ),

    /** The archives that still exist, the newest first. One whose folder isn't there counts too: its disk may come back. */
    listBackups: async () => (await list.read()).toReversed(),

    /** Answers the path of an archive. */
    async findArchive({ id, filePath }: ArchiveSource): Promise<string> {
      const path = filePath || (await list.read()).find((entry) => entry.id === id)?.path;
      if (!path || !(await isThere(path))) throw new Error(NOT_FOUND);
      return path;
    },

    isOutside,
    /** The latest copy of the shop's books that is left when this computer's disk is gone. */
    async latestOutside(): Promise<BackupEntry | undefined> {
      const copies = (await list.read()).filter(
        ({ kind, createdAt, isEmpty, isDamaged }) =>
          // What a restore has replaced isn't what the shop has now. A time to come was a wrong clock's.
          kind !== 'pre-restore' && !isEmpty && !isDamaged && createdAt <= new Date().toISOString(),
      );
      for (const entry of copies.toReversed())
        // Earlier versions didn't note it.
        if (entry.isOutside ?? (!entry.isDisconnected && (await isOutside(dirname(entry.path))))) return entry;
      return undefined;
    },

    async deleteBackup(id: string): Promise<{ removed: boolean }> {
      const entry = (await list.read()).find((one) => one.id === id);
      if (!entry) return { removed: false };
      if (await isThere(entry.path)) await rm(entry.path, { force: true });
      await list.remove([entry]);
      return { removed: true };
    },

    /** For a program that is about to end: stops the backup that is being made, and removes its unfinished files. */
    async stop(): Promise<void> {
      isStopped = true;
      await endJobs();
      await queue.allEnded();
    },
  };
}

/** Of each day the last one comes first. Else five in one morning would leave no earlier day. */
function newestOf(newestFirst: BackupEntry[], count: number): BackupEntry[] {
  const lastOfDay = new Map(newestFirst.toReversed().map((entry) => [dayOf(entry), entry]));
  const isLast = (entry: BackupEntry): number => Number(lastOfDay.get(dayOf(entry)) === entry);
  return newestFirst.toSorted((a, b) => isLast(b) - isLast(a)).slice(0, count);
}

const dayOf = ({ createdAt }: BackupEntry): string => new Date(createdAt).toDateString();

/** At least 1. With fewer, each new backup would remove itself. */
const wholeFromOne = (count: number): number => Math.max(1, Math.trunc(Number(count)) || 1);
