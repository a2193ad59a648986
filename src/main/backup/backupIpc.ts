/*
 * Answers the `backup` calls that come over the bridge by handing them to the backup services.
 * Paths from a caller are checked here before an archive is read or a backup folder is saved.
 * Calls that replace the shop's data end with a restart of the program, and changed settings reach
 * the scheduler only after they are stored.
 */
import { resolve } from 'node:path';
import type { BridgeServer } from '#bridge/server';
import { ifThere } from '#platform/files';
import { revealInFolder } from '#platform/revealInFolder';
import type { ErpExecutor } from '#shared/db/executor';
import type { FileDialogs } from '../files/fileDialogs';
import { assertMayKeepIn, assertMayRestore } from '../files/ownFiles';
import type { Settings } from '../settings/settings';
import { defaultBackupFolder } from './backupList';
import type { ArchiveSource, Backups } from './backups';
import { tryFolder } from './pack';
import { takeNotice, type Restore } from './restore';
import type { BackupSchedule } from './schedule';
import { describeArchive } from './unpack';
import { startAfresh } from './startAfresh';
import type { BackupSource, HostBackupSettings, ShownBackupSettings } from '#shared/backup/backups';
import type { MissingCopy } from '#shared/backup/copies';
import type { Uploads } from './uploads';

export interface BackupServices {
  backups: Backups;
  schedule: BackupSchedule;
  restore: Restore;
  uploads: Uploads;
  findMissingCopy(): Promise<MissingCopy | null>;
  /** Soon ends the program and starts it again. Until then nothing can be stored in a restored shop. */
  relaunch(): void;
}

interface Options extends BackupServices {
  dataFolder: string;
  exec: ErpExecutor;
  settings: Settings;
  dialogs: FileDialogs;
}

const ARCHIVES = [{ name: 'TAVO Backup', extensions: ['tavobackup'] }];

export function registerBackupIpc(
  bridge: BridgeServer,
  { dataFolder, exec, settings, dialogs, backups, schedule, restore, uploads, findMissingCopy, relaunch }: Options,
): void {
  // An undefined or null path means that nothing was picked and gives `{ canceled: true, path:
  // null }`.
  const answer = (path: string | null | undefined) => ({ canceled: !path, path: path ?? null });
  // `isOutside` is worked out for each answer and isn't among the stored settings. The parameter
  // hides the `settings` of the options.
  const shown = async (settings: HostBackupSettings): Promise<ShownBackupSettings> => ({
    ...settings,
    isOutside: await backups.isOutside(settings.folder),
  });
  // Turns the three kinds of source into one that `backups` can find. The work comes in as `use`,
  // because an uploaded file is reached only inside the callback of `uploads.use`. An empty
  // `filePath` is passed on as it is, since `resolve` would make the working folder of it.
  const withArchive = async <T>(source: BackupSource, use: (archive: ArchiveSource) => Promise<T>): Promise<T> => {
    if ('uploadId' in source) return uploads.use(source.uploadId, (filePath) => use({ filePath }));
    if (!('filePath' in source && source.filePath)) return use(source);
    // The system takes ".." behind a link for another folder than the check does.
    const filePath = resolve(source.filePath);
    await assertMayRestore(dataFolder, filePath);
    return use({ filePath });
  };

  // Set only while a manual backup is being made. It is cleared after a failure too, so the next
  // call starts a new one instead of getting the old error.
  let making: ReturnType<Backups['createBackup']> | undefined;
  bridge.register('backup', {
    // Who asks while one is being made gets that one.
    create: () => (making ??= backups.createBackup('manual').finally(() => (making = undefined))),
    list: backups.listBackups,
    findMissingCopy,
    delete: (_caller, id) => backups.deleteBackup(id),
    receive: uploads.receive,
    // Takes its source through the same checks as `restore`, and passes on three fields of the
    // description.
    describe: (_caller, source) =>
      withArchive(source, async (archive) => {
        const { shopName, createdAt, sales } = await describeArchive(await backups.findArchive(archive));
        return { shopName, madeAt: createdAt, sales };
      }),
    // The restart waits until `withArchive` is through with the archive, and happens only if the
    // answer has `restarting`. Otherwise the program goes on and the caller reads the answer.
    async restore(_caller, source, laterChanges) {
      const answer = await withArchive(source, (archive) => restore(archive, laterChanges));
      if ('restarting' in answer) relaunch();
      return answer;
    },
    // A failure skips `relaunch` and goes to the caller.
    startAfresh: () => startAfresh({ dataFolder, backups, settings }).then(relaunch),
    takeNotice: () => takeNotice(exec),
    getSettings: () => shown(backups.getBackupSettings()),
    setSettings: async (_caller, patch) => {
      // The default folder needs no check, nor does a patch without a folder. For another one,
      // both steps come before saving, so a folder that fails either leaves the settings as they
      // were.
      if (patch.folder && resolve(patch.folder) !== defaultBackupFolder(dataFolder)) {
        await assertMayKeepIn(dataFolder, patch.folder);
        await tryFolder(patch.folder);
      }
      // A new folder has no copy yet, so one is due.
      const isMoved = patch.folder !== undefined && patch.folder !== backups.getBackupSettings().folder;
      // Spreading false adds nothing, so without a move the patch is saved as it came. With a
      // move, the null comes last and wins over a `lastBackupAt` in the patch.
      const settings = await backups.saveBackupSettings({ ...patch, ...(isMoved && { lastBackupAt: null }) });
      // Gets the saved settings as a whole, not the patch, which may hold just one of them.
      schedule.armScheduler(settings);
      return shown(settings);
    },
    pickFolder: async (caller) => answer(await dialogs.folder(caller, backups.getBackupSettings().folder)),
    // A closed dialog gives an empty list, whose first entry is undefined, and so counts as
    // canceled.
    pickFile: async (caller) => answer((await dialogs.open(caller, { filters: ARCHIVES, multiple: false }))[0]),
    // The folder doesn't exist before the first backup.
    revealFolder: (_caller, path) => ifThere(revealInFolder(path)),
  });
}
