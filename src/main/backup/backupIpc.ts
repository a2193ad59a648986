import { resolve } from 'node:path';
import type { BridgeServer } from '#bridge/server';
import { isMissing } from '#platform/files';
import { revealInFolder } from '#platform/revealInFolder';
import type { ErpExecutor } from '#shared/db/executor';
import type { FileDialogs } from '../files/fileDialogs';
import { assertMayHandOut, assertMayOverwrite } from '../files/ownFiles';
import type { Settings } from '../settings/settings';
import { defaultBackupFolder, type Backups } from './backups';
import { takeNotice, type Restore } from './restore';
import type { BackupSchedule } from './schedule';
import { startAfresh } from './startAfresh';
import type { Uploads } from './uploads';

export interface BackupServices {
  backups: Backups;
  schedule: BackupSchedule;
  restore: Restore;
  uploads: Uploads;
  /** Ends the program and starts it again. */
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
  { dataFolder, exec, settings, dialogs, backups, schedule, restore, uploads, relaunch }: Options,
): void {
  const answer = (path: string | null | undefined) => ({ canceled: !path, path: path ?? null });

  bridge.register('backup', {
    create: (_caller, kind) => backups.createBackup(kind ?? 'manual'),
    list: () => backups.listBackups(),
    delete: (_caller, id) => backups.deleteBackup(id),
    receive: (caller, uploadId, chunk) => uploads.receive(caller, uploadId, chunk),
    restore: async (_caller, source, laterChanges) => {
      if ('uploadId' in source) return uploads.use(source.uploadId, (filePath) => restore({ filePath }, laterChanges));
      // Backups of the other shops on this computer are theirs.
      if ('filePath' in source && source.filePath) await assertMayHandOut(dataFolder, source.filePath);
      return restore(source, laterChanges);
    },
    startAfresh: () => startAfresh({ dataFolder, backups, settings }),
    takeNotice: () => takeNotice(exec),
    getSettings: () => backups.getBackupSettings(),
    setSettings: async (_caller, patch) => {
      if (patch.folder && resolve(patch.folder) !== defaultBackupFolder(dataFolder))
        await assertMayOverwrite(dataFolder, patch.folder);
      const settings = await backups.saveBackupSettings(patch);
      schedule.armScheduler(settings);
      return settings;
    },
    pickFolder: async (caller) => answer(await dialogs.folder(caller)),
    pickFile: async (caller) => answer((await dialogs.open(caller, { filters: ARCHIVES, multiple: false }))[0]),
    revealFolder: (_caller, path) =>
      revealInFolder(path).catch((error: unknown) => {
        // The folder doesn't exist before the first backup.
        if (!isMissing(error)) throw error;
      }),
    relaunch: () => relaunch(),
  });
}
