import type { BackupSettings } from '../settings/settings';

export type BackupKind = 'manual' | 'auto' | 'pre-restore' | 'pre-update';

/** What a backup says of the books in it. Those of earlier versions say less. */
export interface BackedUpBooks {
  createdAt: string;
  sales?: number;
  /** Set for the backup of a shop that had no records, such as one whose till was signed out. */
  isEmpty?: true;
  /** Set for the backup of a damaged shop, which a restore made before it replaced the shop. */
  isDamaged?: true;
}

export interface BackupEntry extends BackedUpBooks {
  id: string;
  fileName: string;
  path: string;
  kind: BackupKind;
  sizeBytes: number;
  dbChecksum: string;
  /** Whether it lies on another disk than the shop's data. */
  isOutside?: boolean;
  /** Set while the disk or folder that holds the archive isn't there, such as a memory stick that is unplugged. */
  isDisconnected?: true;
}

export interface HostBackupSettings extends BackupSettings {
  folder: string;
}

/** The settings as the pages show them. */
export interface ShownBackupSettings extends HostBackupSettings {
  /** Whether the folder lies on another disk than the shop's data. */
  isOutside: boolean;
}

/** Which archive to restore. A file dropped on a page has no path: its bytes go to `backup:receive` first. */
export type BackupSource = { id: string } | { filePath: string } | { uploadId: string };

/** What a backup says of itself before it is restored. It may not say all of it. */
export interface DescribedBackup {
  shopName?: string | undefined;
  madeAt?: string | undefined;
  sales?: number | undefined;
}

/** How long lies between two automatic backups. */
const frequencyMs = (frequency: string | undefined): number => (frequency === 'weekly' ? 7 : 1) * 86_400_000;

/** How long it is until the next automatic backup. One of the future counts as none, like one that failed. */
export function msToNextBackup(
  { frequency, lastBackupAt, lastBackupResult }: Omit<HostBackupSettings, 'folder' | 'autoEnabled' | 'retentionCount'>,
  now: number,
): number {
  if (lastBackupResult === 'failed') return 0;
  const sinceLast = now - (Date.parse(lastBackupAt ?? '') || 0);
  return sinceLast < 0 ? 0 : Math.max(0, frequencyMs(frequency) - sinceLast);
}

/** What becomes of changes since the restored backup: `undo` takes them back everywhere, `keep` brings them here. */
export type LaterChanges = 'undo' | 'keep';

/** The answer to a restore that needs to know more first. Nothing has changed yet. */
export interface LaterChangesQuestion {
  asksAbout: 'laterChanges';
  suggested: LaterChanges;
  /** The name of the shop that the backup is of, if that is another one. Two shops can't become one, so only `undo` is left. */
  otherShop?: string | undefined;
  /** When the backup was made. Undefined if it doesn't say. */
  madeAt?: string | undefined;
  /** How many sales the books hold after each answer. */
  sales: Record<LaterChanges, number>;
  /** Whether the next sync may add to what is kept: only the shop's account knows what came after the backup. */
  isMoreToCome?: true;
  /** What each answer takes away for good, in sentences. Empty when nothing is lost. */
  losses: Record<LaterChanges, string>;
  /** Whether the shop can have tills on other computers. */
  hasOtherTills: boolean;
}
