import { msToNextBackup, type HostBackupSettings } from '#shared/backup/backups';
import type { Clock } from '../clock/clock';
import type { Log } from '../log';
import type { Backups } from './backups';

export interface BackupSchedule {
  /** Schedules the next automatic backup by these settings, in place of the one that was scheduled. */
  armScheduler(settings: HostBackupSettings): void;
  /**
   * Stops the schedule when the program closes. A backup that is cut short doesn't count as failed, and is made after
   * the next start.
   */
  stop(): void;
}

/** Backs the shop up once a day or a week, counted from the last attempt. */
export function openBackupSchedule({
  backups,
  clock,
  log,
}: {
  backups: Backups;
  clock: Clock;
  log: Log;
}): BackupSchedule {
  let cancel: (() => void) | undefined;
  let phase: 'waiting' | 'backing up' | 'stopped' = 'waiting';

  const isStopped = (): boolean => phase === 'stopped';

  const armScheduler = (settings: HostBackupSettings): void => {
    cancel?.();
    cancel = undefined;
    if (!settings.autoEnabled || phase !== 'waiting') return;
    cancel = clock.after(msToNextBackup(settings, clock.now()), runScheduledBackup);
  };

  const runScheduledBackup = async (): Promise<void> => {
    phase = 'backing up';
    const lastBackupResult = await backups.createBackup('auto').then(
      () => 'success' as const,
      (error: unknown) => {
        if (!isStopped()) log.error({ err: error }, 'Scheduled auto-backup failed');
        return 'failed' as const;
      },
    );
    if (isStopped()) return;
    const lastBackupAt = new Date(clock.now()).toISOString();
    await backups
      .saveBackupSettings({ lastBackupAt, lastBackupResult })
      .catch((error: unknown) => log.error({ err: error }, 'The time of the backup could not be noted'));
    if (isStopped()) return;
    phase = 'waiting';
    armScheduler(backups.getBackupSettings());
  };

  return {
    armScheduler,
    stop() {
      phase = 'stopped';
      cancel?.();
    },
  };
}
