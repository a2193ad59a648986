export type BackupKind = 'manual' | 'auto' | 'pre-restore' | 'pre-update';

export interface BackupEntry {
  id: string;
  fileName: string;
  path: string;
  kind: BackupKind;
  createdAt: string;
  sizeBytes: number;
  dbChecksum: string;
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
export const frequencyMs = (frequency: string | undefined): number => (frequency === 'weekly' ? 7 : 1) * 86_400_000;
