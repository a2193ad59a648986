import { formatDateTime, inWords } from '#kit';
import {
  msToNextBackup,
  type BackupEntry,
  type DescribedBackup,
  type HostBackupSettings,
  type LaterChanges,
  type LaterChangesQuestion,
  type ShownBackupSettings,
} from '#shared/backup/backups';
import { counted } from '#shared/rules/counted';

const MEGABYTE = 1_048_576;

export function formatBytes(bytes: number | undefined): string {
  if (!bytes) return '0 KB';
  return bytes >= MEGABYTE ? `${(bytes / MEGABYTE).toFixed(1)} MB` : `${(bytes / 1024).toFixed(0)} KB`;
}

/** Where the copies lie, and what they don't hold. Nothing without a host, which makes none. */
export function whereCopiesLie(settings: ShownBackupSettings | undefined): string {
  if (!settings?.folder) return '';
  const place = settings.isOutside
    ? 'Backups go to another disk than the shop’s data.'
    : 'Backups go to the disk that holds the shop’s data: if it breaks, they are lost too.';
  return `${place} Passwords and keys are never in them.`;
}

const BEFORE_RESTORE = 'made before a restore';

/** Where to find what a restore replaces. */
export const KEPT_COPY = `The shop as it is now will be among the backups on this computer, marked “${BEFORE_RESTORE}”.`;

/** What the user has to know of a backup before choosing it. */
export const marksOf = ({ kind, isDamaged, isDisconnected }: BackupEntry): string[] => [
  ...(kind === 'pre-restore' ? [BEFORE_RESTORE] : []),
  ...(isDamaged ? ['damaged'] : []),
  ...(isDisconnected ? ['not connected'] : []),
];

/** What the books are once a backup has taken their place. */
export const booksOf = ({ shopName, madeAt, sales }: DescribedBackup): string =>
  [shopName, madeAt && `as of ${inWords(madeAt)}`, sales !== undefined && counted(sales, 'sale')]
    .filter(Boolean)
    .join(', ');

/** What the books are after each answer to the question about later changes. */
export function booksAfter(
  answer: LaterChanges,
  { madeAt, sales, isMoreToCome }: Pick<LaterChangesQuestion, 'madeAt' | 'sales' | 'isMoreToCome'>,
): string {
  if (answer === 'undo') return `${capitalised(booksOf({ madeAt, sales: sales.undo }))}.`;
  const all = `All ${booksOf({ madeAt: new Date().toISOString(), sales: sales.keep })}`;
  return isMoreToCome ? `${all}, and what the shop’s account has from later.` : `${all}.`;
}

const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** When the next automatic backup comes. */
export function nextBackupLabel(settings: HostBackupSettings | undefined, now = Date.now()): string {
  if (!settings?.autoEnabled) return 'Automatic backup is off';
  const left = msToNextBackup(settings, now);
  return left > 0 ? formatDateTime(new Date(now + left).toISOString()) : 'Due now';
}

export const frequencyLabel = (settings: HostBackupSettings | undefined): 'Weekly' | 'Daily' =>
  settings?.frequency === 'weekly' ? 'Weekly' : 'Daily';
