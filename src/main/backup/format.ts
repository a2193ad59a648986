import type { BackedUpBooks, BackupKind } from '#shared/backup/backups';

export const BACKUP_FORMAT_VERSION = 1;

export const DATABASE_ENTRY = 'tavo.db';
export const MANIFEST_ENTRY = 'manifest.json';
export const IMAGES_ENTRY = 'images/';

/** The files of the data folder that are backed up and restored. None holds a password or a key. */
export const CONFIG_FILES = ['settings.json', 'reminders.json', 'printers.json', 'shortcuts.json'] as const;

/** The description that each archive contains. */
export interface BackupManifest extends BackedUpBooks {
  version: number;
  appVersion: string;
  kind: BackupKind;
  /** SHA-256 of the database in the archive. */
  dbChecksum: string;
  /** Proves that TAVO has made these books' archive on this computer. */
  seal?: string | undefined;
  /** The id of the shop, once it has an account. */
  shop?: string | undefined;
}
