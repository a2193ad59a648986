// All calls from the backup pages to the host. Without a host no backup can be made.
import type { HostApi } from '#bridge/channels';
import { loadAnewAfterRestart } from '#device/connection';
import { ensureInit, getSettings, setSettings } from '#data/settings/settingsStore';
import { notifyFailure } from '#kit';
import { pickFileWeb } from '#services/files';
import type {
  BackupEntry,
  BackupSource,
  DescribedBackup,
  HostBackupSettings,
  LaterChanges,
  LaterChangesQuestion,
  ShownBackupSettings,
} from '#shared/backup/backups';

/** A backup to restore: a stored one, a file of this computer, or one that was dropped on the page. */
export type RestoreSource = Exclude<BackupSource, { uploadId: string }> | { dropped: Blob };

const UPLOAD_BYTES = 1024 * 1024;

/** How a shop without a host gets copies. The desktop app doesn't have its books, so it can't make them. */
export const COPIES_WITHOUT_HOST = 'For a copy of this shop, use Export Data under Utilities.';

/** The error for builds without a host: those in a browser and on a phone. */
const onlyOnTheDesktop = (what: string, wayOut = "Open it on the shop's computer and try again."): Error =>
  new Error(`${what} in the desktop app. ${wayOut}`);

export const getBackupSettings = async (): Promise<ShownBackupSettings> =>
  globalThis.api ? globalThis.api.backup.getSettings() : localBackupSettings();

/** Answers the settings as they are now. */
export async function setBackupSettings(patch: Partial<HostBackupSettings>): Promise<ShownBackupSettings> {
  if (globalThis.api) return globalThis.api.backup.setSettings(patch);
  const { folder: _, ...backup } = patch;
  if (Object.keys(backup).length > 0) setSettings({ backup });
  return localBackupSettings();
}

async function localBackupSettings(): Promise<ShownBackupSettings> {
  await ensureInit();
  return { folder: '', isOutside: false, ...getSettings().backup };
}

/** Newest first. */
export const listBackups = async (): Promise<BackupEntry[]> => globalThis.api?.backup.list() ?? [];

export async function createBackup(): Promise<BackupEntry> {
  if (!globalThis.api) throw onlyOnTheDesktop('A backup can only be made', COPIES_WITHOUT_HOST);
  return globalThis.api.backup.create();
}

export const deleteBackup = async (id: string): Promise<boolean> =>
  (await globalThis.api?.backup.delete(id))?.removed ?? false;

/** Shows a file in the system's file manager. */
export function revealBackupFolder(path: string): void {
  globalThis.api?.backup
    .revealFolder(path)
    .catch((error: unknown) => notifyFailure(error, { title: 'The folder could not be opened' }));
}

/** Null when the user chooses none. */
export const pickBackupFolder = (): Promise<string | null> =>
  chosenPath(async () => {
    if (!globalThis.api) throw onlyOnTheDesktop('A backup folder can only be chosen', COPIES_WITHOUT_HOST);
    return globalThis.api.backup.pickFolder();
  });

/** The file's path, or without a host only its name. Null when the user chooses none. */
export const pickBackupFile = (): Promise<string | null> =>
  chosenPath(async () => (globalThis.api ? globalThis.api.backup.pickFile() : pickFileWeb('.tvb')));

async function chosenPath(ask: () => Promise<{ path?: string | null } | null | undefined>): Promise<string | null> {
  try {
    return (await ask())?.path ?? null;
  } catch (error) {
    notifyFailure(error, { title: 'Nothing could be chosen' });
    return null;
  }
}

export async function describeBackup(source: RestoreSource): Promise<DescribedBackup> {
  const { api } = globalThis;
  return api ? api.backup.describe(await archiveOf(api, source)) : {};
}

/**
 * Replaces the shop's data, and has the program start again on it. Fails when the data stays as it was. Answers a
 * question, and changes nothing, where it has to know first what becomes of later changes.
 */
export async function restoreBackup(
  source: RestoreSource,
  laterChanges?: LaterChanges,
): Promise<LaterChangesQuestion | undefined> {
  const { api } = globalThis;
  if (!api) throw onlyOnTheDesktop('A backup can only be restored');
  const answer = await api.backup.restore(await archiveOf(api, source), laterChanges);
  if ('asksAbout' in answer) return answer;
  loadAnewAfterRestart();
  return undefined;
}

const archiveOf = async (api: HostApi, source: RestoreSource): Promise<BackupSource> =>
  'dropped' in source ? { uploadId: await upload(api, source.dropped) } : source;

/** Replaces damaged books by empty ones, and has the program start again on them. */
export async function startAfresh(): Promise<void> {
  const { api } = globalThis;
  if (!api) throw onlyOnTheDesktop('Books can only be replaced');
  await api.backup.startAfresh();
  loadAnewAfterRestart();
}

/** Hands the file over in pieces, as one message can't hold a large shop. */
async function upload({ backup }: HostApi, file: Blob): Promise<string> {
  let uploadId: string | null = null;
  let start = 0;
  do {
    uploadId = await backup.receive(uploadId, await bytesOf(file.slice(start, start + UPLOAD_BYTES)));
    start += UPLOAD_BYTES;
  } while (start < file.size);
  return uploadId;
}

async function bytesOf(piece: Blob): Promise<Uint8Array> {
  try {
    return new Uint8Array(await piece.arrayBuffer());
  } catch (cause) {
    throw new Error('The file could not be read. Choose it again.', { cause });
  }
}
