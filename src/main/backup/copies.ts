import type { Database } from 'better-sqlite3';
import { isThere } from '#platform/files';
import { isMoreThanADay, type MissingCopy } from '#shared/backup/copies';
import type { ErpExecutor } from '#shared/db/executor';
import { PART_CAME } from '#shared/sync/books/exchange';
import type { Clock } from '../clock/clock';
import type { Backups } from './backups';
import { hasNoTrade } from './pack';
import type { BackupSchedule } from './schedule';

interface Options {
  backups: Pick<Backups, 'getBackupSettings' | 'isOutside' | 'latestOutside'>;
  schedule: Pick<BackupSchedule, 'isUnderWay' | 'whyFailed'>;
  exec: ErpExecutor;
  /** Until when a service on another computer has the books. Null when none has them. */
  sharedUntil(): Promise<string | null>;
  /** Whether whoever is in may know where the copies go. */
  maySeeBackups(): Promise<boolean>;
  clock: Clock;
}

const CHOOSE_OTHER_DISK =
  'Connect a USB stick or another disk, and choose it for the backups. TAVO then makes them by itself.';

/** Answers what would be lost if this computer broke now. It goes by the copies that there are. */
export function openCopies(options: Options): () => Promise<MissingCopy | null> {
  const { backups, schedule, exec, sharedUntil, maySeeBackups, clock } = options;

  const wayOut = async (): Promise<string> => {
    if (!(await maySeeBackups())) return 'Tell the owner.';
    const { folder, autoEnabled, frequency } = backups.getBackupSettings();
    const failure = schedule.whyFailed();
    if (!(await backups.isOutside(folder))) return [failure, CHOOSE_OTHER_DISK].filter(Boolean).join(' ');
    if (!autoEnabled) return 'Switch on Auto Backup, or press “Backup Now”.';
    if (!(await isThere(folder)))
      return `Connect the disk with ${folder}, and TAVO makes a copy by itself. Or choose another disk.`;
    if (failure) return failure;
    return frequency === 'weekly' ? 'Choose Daily under Auto Backup to lose less.' : 'Press “Backup Now”.';
  };

  return async () => {
    // In a moment there may be a copy, unless the last try failed too.
    if (schedule.isUnderWay() && !schedule.whyFailed()) return null;
    const times = [(await backups.latestOutside())?.createdAt ?? null, await sharedUntil()];
    const since = times.reduce((latest, time) => ((time ?? '') > (latest ?? '') ? time : latest));
    return (await isMoreThanADay(since, exec, clock.now())) ? { since, way: await wayOut() } : null;
  };
}

/** Then there is a copy of what has come, as the rest may never come, and what was sold since is only here. */
const LONGEST_WAIT_MS = 60 * 60_000;

/** Whether there is anything to back up. Damaged books are, but not the part that a broken-off sync has brought. */
export function areBooksHere(db: () => Database): boolean {
  try {
    const partCame = db().prepare('SELECT value FROM app_kv WHERE key = ?').pluck().get(PART_CAME);
    return !hasNoTrade(db()) && Date.now() - Number(partCame ?? 0) > LONGEST_WAIT_MS;
  } catch {
    return true;
  }
}
