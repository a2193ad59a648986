/*
 * Checks the clock texts just after midnight, past noon and around the turn of a year.
 */
import { expect, it } from 'vitest';
import { formatClock } from './clock';

// `Date` itself rolls second 60 over, so the last row expects midnight of the next year.
it.each([
  [new Date(2024, 0, 7, 0, 0, 30), '12:00:30 AM', 'Sun, 7 Jan 2024'],
  [new Date(2024, 4, 7, 13, 15, 0), '01:15:00 PM', 'Tue, 7 May 2024'],
  [new Date(2024, 11, 31, 23, 59, 59), '11:59:59 PM', 'Tue, 31 Dec 2024'],
  [new Date(2024, 11, 31, 23, 59, 60), '12:00:00 AM', 'Wed, 1 Jan 2025'],
])('%s', (moment, time, date) => expect(formatClock(moment)).toEqual({ time, date }));
