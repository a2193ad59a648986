import { expect, it } from 'vitest';
import { formatDateTime } from '#kit';
import type { HostBackupSettings } from '#shared/backup/backups';
import { formatBytes, nextBackupLabel } from './texts';

it.each([
  [undefined, '0 KB'],
  [0, '0 KB'],
  [500, '0 KB'],
  [1536, '2 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1.0 MB'],
  [5_452_595, '5.2 MB'],
])('writes %s bytes as %s', (bytes, text) => expect(formatBytes(bytes)).toBe(text));

const NOW = Date.parse('2025-03-14T10:00:00.000Z');
const TWO_DAYS_AGO = '2025-03-12T10:00:00.000Z';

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
