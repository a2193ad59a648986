import { msToNextBackup, type HostBackupSettings } from '#shared/backup/backups';
import type { Clock } from '../clock/clock';
import { explain } from '../failures';
import type { Log } from '../log';
import type { Backups } from './backups';

export type BackupSchedule = ReturnType<typeof openBackupSchedule>;

/** An empty till may get its books at any moment. */
const LOOK_FOR_BOOKS_MS = 5000;
const TRY_AGAIN_MS = 60_000;
/** A try may copy the whole shop. So it is repeated the later, the longer it took. */
const WAIT_FOR_EACH_MS = 60;

/** Backs the shop up once a day or a week. What failed is tried again, until its disk is back or has room. */
export function openBackupSchedule({
  backups,
  areBooksHere,
  clock,
  log,
}: {
  backups: Pick<Backups, 'createBackup' | 'getBackupSettings' | 'saveBackupSettings'>;
  /** Whether the shop's books are on this computer, and whole. */
  areBooksHere(): boolean;
  clock: Clock;
  log: Log;
}) {
  let cancel: (() => void) | undefined;
  let phase: 'waiting' | 'waiting for books' | 'backing up' | 'stopped' = 'waiting';
  let failure: string | undefined;

  const isStopped = (): boolean => phase === 'stopped';

  /** Schedules the next automatic backup by these settings, in place of the one that was scheduled. */
  const armScheduler = (settings: HostBackupSettings): void => {
    if (phase === 'backing up' || isStopped()) return;
    cancel?.();
    cancel = undefined;
    phase = 'waiting';
    failure = undefined;
    if (settings.autoEnabled) cancel = clock.after(msToNextBackup(settings, clock.now()), runScheduledBackup);
  };

  const runScheduledBackup = async (): Promise<void> => {
    phase = 'waiting for books';
    if (!areBooksHere()) return void (cancel = clock.after(LOOK_FOR_BOOKS_MS, runScheduledBackup));
    phase = 'backing up';
    const failedBefore = failure;
    const began = performance.now();
    const { folder } = backups.getBackupSettings();
    failure = await backups.createBackup('auto').then(
      () => undefined,
      (error: unknown) => {
        const reason = explain(error);
        if (!isStopped() && reason !== failedBefore) log.error({ err: error }, 'Scheduled auto-backup failed');
        return reason;
      },
    );
    if (isStopped()) return;
    const took = performance.now() - began;
    // A folder that was chosen meanwhile has no copy yet.
    const isMoved = (): boolean => backups.getBackupSettings().folder !== folder;
    const outcome = {
      lastBackupAt: new Date(clock.now()).toISOString(),
      lastBackupResult: failure === undefined ? ('success' as const) : ('failed' as const),
    };
    // While the folder is away, nothing new is noted every minute.
    if (!isMoved() && (failure === undefined || failure !== failedBefore))
      await backups
        .saveBackupSettings(outcome)
        .catch((error: unknown) => log.error({ err: error }, 'The time of the backup could not be noted'));
    if (isStopped()) return;
    phase = 'waiting';
    const settings = backups.getBackupSettings();
    if (!settings.autoEnabled || isMoved()) return armScheduler(settings);
    // On a full disk the time of the backup may not have been noted.
    if (failure === undefined) return armScheduler({ ...settings, ...outcome });
    cancel = clock.after(Math.max(TRY_AGAIN_MS, took * WAIT_FOR_EACH_MS), runScheduledBackup);
  };

  return {
    armScheduler,
    /** Whether a backup is being made, or waits for the books. */
    isUnderWay: () => phase === 'backing up' || phase === 'waiting for books',
    /** Why the latest one failed, in a sentence. Undefined when it didn't. */
    whyFailed: () => failure,
    /** Stops the schedule when the program closes. A backup that is cut short doesn't count as failed. */
    stop(): void {
      phase = 'stopped';
      cancel?.();
    },
  };
}
