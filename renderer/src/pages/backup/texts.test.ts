/*
 * Pins the wording of the backup page case by case: sizes, what the books hold after each answer,
 * and when the next backup comes. Time stands still in both tests that depend on it, through a
 * faked Date in one and a passed-in NOW in the other.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { formatDateTime } from '#kit';
import type { HostBackupSettings } from '#shared/backup/backups';
import { booksAfter, formatBytes, nextBackupLabel } from './texts';

// 1536 / 1024 is 1.5, which rounds up to 2 KB. One byte short of a megabyte is still counted in
// KB, so it reads 1024 KB.
it.each([
  [undefined, '0 KB'],
  [0, '0 KB'],
  [500, '0 KB'],
  [1536, '2 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1.0 MB'],
  [5_452_595, '5.2 MB'],
])('writes %s bytes as %s', (bytes, text) => expect(formatBytes(bytes)).toBe(text));

it.each([
  ['undo', {}, 'As of 3 December 10:15 AM, 180 sales.'],
  ['undo', { madeAt: undefined }, '180 sales.'],
  ['undo', { madeAt: '2025-12-28T08:00:00', sales: { undo: 1, keep: 2 } }, 'As of today 08:00 AM, 1 sale.'],
  ['undo', { madeAt: '2024-12-28T08:00:00' }, 'As of 28 December 2024 08:00 AM, 180 sales.'],
  ['keep', {}, 'All as of today 02:05 PM, 212 sales.'],
  ['keep', { isMoreToCome: true }, 'All as of today 02:05 PM, 212 sales, and what the shop’s account has from later.'],
] as const)('says of the answer "%s" with %j what the books then hold', (answer, of, text) => {
  const question = { madeAt: '2025-12-03T10:15:00', sales: { undo: 180, keep: 212 }, ...of };
  // The answer "keep" reads the clock inside booksAfter, and the word "today" depends on it as
  // well. The times carry no zone, so they count as local time.
  vi.useFakeTimers({ now: new Date('2025-12-28T14:05:00'), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  expect(booksAfter(answer, question)).toBe(text);
});

const NOW = Date.parse('2025-03-14T10:00:00.000Z');
const TWO_DAYS_AGO = '2025-03-12T10:00:00.000Z';

// Weekly from 12 March falls on the 19th, still ahead of NOW on the 14th. Daily fell on the 13th,
// so it is due.
it.each<[string, Partial<HostBackupSettings>, string]>([
  ['while it is off', { autoEnabled: false, lastBackupAt: TWO_DAYS_AGO }, 'Automatic backup is off'],
  ['when none ran yet', { lastBackupAt: null }, 'Due now'],
  ['two days after a daily one', { lastBackupAt: TWO_DAYS_AGO }, 'Due now'],
  [
    'two days after a weekly one',
    { lastBackupAt: TWO_DAYS_AGO, frequency: 'weekly' },
    formatDateTime('2025-03-19T10:00:00.000Z'),
  ],
])('names the next backup %s', (_, settings, label) => {
  const daily: HostBackupSettings = {
    folder: '',
    autoEnabled: true,
    frequency: 'daily',
    retentionCount: 5,
    lastBackupAt: null,
    lastBackupResult: null,
  };
  expect(nextBackupLabel({ ...daily, ...settings }, NOW)).toBe(label);
});
