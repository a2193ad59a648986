import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { SerialQueue } from '#basics/serialQueue';
import { JsonFile, allWritten } from '#platform/files';
import type { BackupEntry, BackupKind, HostBackupSettings } from '#shared/backup/backups';
import type { Log } from '../log';
import type { Settings } from '../settings/settings';
import { endJobs, runAside } from './aside';

/** Lies in the data folder, so that it stays when the backups go to another one. */
export const MANIFEST_FILE_NAME = 'backup-manifest.json';

export const defaultBackupFolder = (dataFolder: string): string => join(dataFolder, 'backups');

interface Options {
  dataFolder: string;
  appVersion: string;
  settings: Pick<Settings, 'getSettings' | 'setSettings' | 'flush'>;
  getDb(): Database;
  log: Pick<Log, 'warn'>;
}

/** The shop's archives and the list of them. */
export interface Backups {
  createBackup(kind: BackupKind): Promise<BackupEntry>;
  /** The archives that still exist, the newest first. */
  listBackups(): Promise<BackupEntry[]>;
  deleteBackup(id: string): Promise<{ removed: boolean }>;
  getBackupSettings(): HostBackupSettings;
  saveBackupSettings(patch: Partial<HostBackupSettings>): Promise<HostBackupSettings>;
  /** Runs a restore while no backup is made but the one that it asks for. */
  replaceShop<T>(replace: (backUp: () => Promise<BackupEntry>) => Promise<T>): Promise<T>;
  /** For a program that is about to end: what is under way is given up, and leaves nothing behind. */
  stop(): Promise<void>;
}

/** An entry says so when its archive holds a shop without any trade. */
type StoredEntry = BackupEntry & { isEmpty?: true };

const KEPT_UNTIL_DELETED: readonly BackupKind[] = ['pre-restore', 'pre-update'];

export function openBackups({ dataFolder, appVersion, settings, getDb, log }: Options): Backups {
  const index = new JsonFile<StoredEntry[]>(join(dataFolder, MANIFEST_FILE_NAME), (stored) => {
    if (stored === undefined) return [];
    if (Array.isArray(stored)) return stored as StoredEntry[];
    throw new Error(
      `The list of backups is damaged. Remove ${MANIFEST_FILE_NAME} from the data folder to start a new one; the backups themselves stay.`,
    );
  });

  const queue = new SerialQueue();
  let isStopped = false;
  /** Two at once would write to the same unfinished file. */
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

  /** Removes the archives beyond the newest ones, but never `made`, whatever the clock says, nor those kept on purpose. */
  const pruneOldBackups = async (retentionCount: number, made: BackupEntry): Promise<void> => {
    const others = (await index.read())
      .filter(({ id, kind }) => id !== made.id && !KEPT_UNTIL_DELETED.includes(kind))
      .sort(newestFirst);
    const newest = (entries: StoredEntry[]): StoredEntry[] => entries.slice(0, retentionCount - 1);
    // Those of an empty shop count, but push none out that holds something.
    const kept = new Set([...newest(others), ...newest(others.filter(({ isEmpty }) => !isEmpty))]);
    const removed = new Set<string>();
    for (const { id, path } of others.filter((entry) => !kept.has(entry))) {
      // An older one may lie on a disk that takes no changes now. The next backup tries again.
      const isGone = await rm(path, { force: true }).then(
        () => true,
        (error: unknown) => log.warn({ err: error }, `The old backup ${path} could not be removed`),
      );
      if (isGone) removed.add(id);
    }
    if (removed.size > 0) await index.change((entries) => entries.filter(({ id }) => !removed.has(id)));
  };

  const writeBackup = async (kind: BackupKind): Promise<BackupEntry> => {
    const { folder, retentionCount } = getBackupSettings();
    const database = getDb().name;
    // What was changed a moment ago may still be on its way to its file.
    settings.flush();
    await allWritten();
    await removeLeftovers();
    const workFolder = temporaryPath();
    await mkdir(workFolder);
    try {
      const order = { database, dataFolder, workFolder, backupFolder: folder, kind, appVersion };
      const { fileName, createdAt, sizeBytes, dbChecksum, isEmpty } = await runAside('packShop', order);
      const path = join(folder, fileName);
      const made: BackupEntry = { id: randomUUID(), fileName, path, kind, createdAt, sizeBytes, dbChecksum };
      await index.change((entries) => [...entries, { ...made, ...(isEmpty && { isEmpty }) }]);
      // The last good backup must outlive days on which there was nothing to back up, and a restore its own archive.
      if (!isEmpty && !KEPT_UNTIL_DELETED.includes(kind)) await pruneOldBackups(retentionCount, made);
      return made;
    } finally {
      await rm(workFolder, { recursive: true, force: true });
    }
  };

  return {
    getBackupSettings,
    async saveBackupSettings(patch) {
      await settings.setSettings({
        backup: {
          ...patch,
          ...(patch.retentionCount !== undefined && { retentionCount: wholeFromOne(patch.retentionCount) }),
        },
      });
      return getBackupSettings();
    },

    createBackup: (kind) => alone(() => writeBackup(kind)),
    replaceShop: (replace) => alone(() => replace(() => writeBackup('pre-restore'))),

    async listBackups() {
      const entries = await index.read();
      const there = entries.filter(({ path }) => existsSync(path));
      if (there.length < entries.length) await index.change((stored) => stored.filter(({ path }) => existsSync(path)));
      return there.sort(newestFirst);
    },

    async deleteBackup(id) {
      const entry = (await index.read()).find((one) => one.id === id);
      if (!entry) return { removed: false };
      await rm(entry.path, { force: true });
      await index.change((entries) => entries.filter((one) => one.id !== id));
      return { removed: true };
    },

    async stop() {
      isStopped = true;
      await endJobs();
      await queue.allEnded();
    },
  };
}

/** In the system's folder for such things. `kind` is an ending that tells them apart. */
export const temporaryPath = (kind = ''): string => join(tmpdir(), `tavo-backup-${randomUUID()}${kind}`);
/** Not the name of an archive, which somebody may have put there too. */
const TEMPORARY = /^tavo-backup-[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}(\.received)?$/;
const DAY_MS = 24 * 60 * 60 * 1000;

/** A killed run leaves the copy of a whole shop behind. What is younger may be in use by another shop's program. */
async function removeLeftovers(): Promise<void> {
  const names = (await readdir(tmpdir())).filter((name) => TEMPORARY.test(name));
  for (const path of names.map((name) => join(tmpdir(), name))) {
    const age = Date.now() - ((await stat(path).catch(() => undefined))?.mtimeMs ?? Infinity);
    // Another user's can't be removed.
    if (age > DAY_MS) await rm(path, { recursive: true, force: true }).catch(() => undefined);
  }
}

const newestFirst = (one: BackupEntry, other: BackupEntry): number => (one.createdAt < other.createdAt ? 1 : -1);

/** With less than one, a backup would remove itself. */
const wholeFromOne = (count: number): number => Math.max(1, Math.trunc(Number(count)) || 1);
