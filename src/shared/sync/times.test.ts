/*
 * Pins the conversion between the cloud's times and the books' ISO texts in both directions, null
 * standing for what is no time.
 */
import { expect, it } from 'vitest';
import { mysqlToIso, toMysqlDateTime } from './times';

// The number 0 is a real time, not a missing one.
it.each([
  ['2024-03-05T07:08:09.987Z', '2024-03-05 07:08:09'],
  ['2024-03-05 07:08:09', '2024-03-05 07:08:09'],
  ['2024-03-05', '2024-03-05 00:00:00'],
  [0, '1970-01-01 00:00:00'],
  ['no date', null],
  [null, null],
])('sends %s as %s', (stored, sent) => expect(toMysqlDateTime(stored)).toBe(sent));

// The zero date has the right shape, but no valid Date comes of it.
it.each([
  ['1998-01-01 00:00:00', '1998-01-01T00:00:00.000Z'],
  ['2024-03-05T07:08:09Z', '2024-03-05T07:08:09.000Z'],
  ['0000-00-00 00:00:00', null],
  [undefined, null],
])('stores %s as %s', (pulled, stored) => expect(mysqlToIso(pulled)).toBe(stored));
