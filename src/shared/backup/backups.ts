export type BackupKind = 'manual' | 'auto' | 'pre-restore' | 'pre-update';

export interface BackupEntry {
  id: string;
  fileName: string;
  path: string;
  kind: BackupKind;
  createdAt: string;
  sizeBytes: number;
  dbChecksum: string;
  /** Set for the backup of a damaged shop, which a restore made before it replaced the shop. */
  isDamaged?: true;
  /** Set while the disk or folder that holds the archive isn't there, such as a memory stick that is unplugged. */
  isDisconnected?: true;
}

export interface HostBackupSettings {
  folder: string;
  autoEnabled: boolean;
  frequency: 'daily' | 'weekly';
  retentionCount: number;
  lastBackupAt: string | null;
  lastBackupResult: 'success' | 'failed' | null;
}

/** Which archive to restore. A file dropped on a page has no path: its bytes go to `backup:receive` first. */
export type BackupSource = { id: string } | { filePath: string } | { uploadId: string };

/** How long lies between two automatic backups. */
const frequencyMs = (frequency: string | undefined): number => (frequency === 'weekly' ? 7 : 1) * 86_400_000;

/**
 * How long it is until the next automatic backup; 0 when it is due. A last backup in the future is one that the clock
 * dated wrongly, and counts as none.
 */
export function msToNextBackup(
  { frequency, lastBackupAt }: Pick<HostBackupSettings, 'frequency' | 'lastBackupAt'>,
  now: number,
): number {
  const sinceLast = now - (Date.parse(lastBackupAt ?? '') || 0);
  return sinceLast < 0 ? 0 : Math.max(0, frequencyMs(frequency) - sinceLast);
}

/**
 * What becomes of changes that the cloud and other tills got after a backup, when that is restored. `undo` makes them
 * like the backup, and with `keep` the restored shop catches up with them.
 */
export type LaterChanges = 'undo' | 'keep';

/** The answer to a restore that needs to know more first. Nothing has changed yet. */
export interface LaterChangesQuestion {
  asksAbout: 'laterChanges';
  suggested: LaterChanges;
  /** The name of the shop that the backup is of, if that is another one. Two shops can't become one, so only `undo` is left. */
  otherShop?: string | undefined;
  /** Why `keep` is refused for now, in a sentence that tells what to do first. */
  whyNotKept?: string | undefined;
  /** What each answer takes away for good, in sentences. Empty when nothing is lost. */
  losses: Record<LaterChanges, string>;
  /** Whether the shop can have tills on other computers. */
  hasOtherTills: boolean;
}
