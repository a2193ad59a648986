/*
 * Pins how dates are stored, shown, read as typed and sorted, mostly by tables of a text and its
 * expected result. Stamps are the one case that sets a time zone, since their local day depends on
 * it.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  dbDateToDisplay,
  displayDateToDb,
  isRealDate,
  parseDisplayDate,
  parseDmy,
  readTypedDate,
  stampToDisplay,
  todayStr,
} from './dates';

// A text without a day, such as 2024-03, comes back unchanged, since its missing part is NaN and
// fails the check.
it.each([
  ['2024-03-07', '07/03/2024'],
  ['2024-03-07T23:30:00.000Z', '07/03/2024'],
  ['2024-3-7', '07/03/2024'],
  ['0000-00-00 00:00:00', ''],
  ['', ''],
  [null, ''],
  ['07/03/2024', '07/03/2024'],
  ['March', 'March'],
  ['2024-03', '2024-03'],
])('shows the stored date %j as %j', (stored, shown) => expect(dbDateToDisplay(stored)).toBe(shown));

// 31/02/2024 passes through as 2024-02-31, because this step only rearranges the digits;
// isRealDate is what judges the calendar.
it.each([
  ['7/3/2024', '2024-03-07'],
  [' 07/03/2024 ', '2024-03-07'],
  ['2024-03-07T10:00:00Z', '2024-03-07'],
  ['31/02/2024', '2024-02-31'],
  ['07-03-2024', ''],
  ['7/3/24', ''],
  ['', ''],
  [null, ''],
])('stores the typed date %j as %j', (typed, stored) => expect(displayDateToDb(typed)).toBe(stored));

// Karachi is five hours ahead of UTC, so 21:00Z is already 02:00 on the 5th. Midnight sharp keeps
// its written day even in New York, where the moment falls on the 4th.
it.each([
  ['Asia/Karachi', '2025-03-04T21:00:00.000Z', '05/03/2025'],
  ['Asia/Karachi', '2025-03-04T18:59:00.000Z', '04/03/2025'],
  ['America/New_York', '2025-03-05T02:00:00.000Z', '04/03/2025'],
  ['America/New_York', '2025-03-05T00:00:00.000Z', '05/03/2025'],
  ['America/New_York', '2025-03-05', '05/03/2025'],
  ['Asia/Karachi', '0000-00-00T00:00:00Z', ''],
  ['Asia/Karachi', null, ''],
])('in %s shows the stamp %j as %j', (zone, stamp, shown) => {
  vi.stubEnv('TZ', zone);
  // Without this the zone would carry over into later tests, even after a failed row.
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(stampToDisplay(stamp)).toBe(shown);
});

it('tells the days of the calendar from what only looks like one', () => {
  const real = ['29/02/2024', '7/3/2024', ' 31/12/2025 ', '2024-03-07T10:00:00Z'];
  // 15/12/24 converts to the empty text, which makes an invalid date; its NaN year fails the 1900
  // check before toISOString could throw.
  const unreal = ['29/02/2025', '31/04/2025', '00/01/2025', '01/13/2025', '15/12/24', '15/12/0024', '2024-13-01', ''];
  expect([...real, ...unreal].filter(isRealDate)).toEqual(real);
});

// An unknown month name such as Mai becomes month 00, which is no real day.
it.each([
  ['5/3/26', '05/03/2026'],
  ['05-03-2026', '05/03/2026'],
  [' 5.3.2026 ', '05/03/2026'],
  ['2026-03-05', '05/03/2026'],
  ['07-Mar-2026', '07/03/2026'],
  ['7-sep-26', '07/09/2026'],
  ['7 March, 2026', '07/03/2026'],
  ['Mar 7, 2026', '07/03/2026'],
  ['۷/۳/۲۰۲۶', '07/03/2026'],
  ['31-Jun-2026', undefined],
  ['7-Mai-2026', undefined],
  ['Mar-2026', undefined],
  ['29/02/2024', '29/02/2024'],
  ['29/02/2023', undefined],
  ['31/06/2026', undefined],
  ['5/3/226', undefined],
  ['5/3', undefined],
  ['abc', undefined],
  ['', undefined],
])('reads "%s", as people type a date, as %s', (typed, day) => expect(readTypedDate(typed)).toBe(day));

// 2/28 means February 2028, a leap year, so its last day is the 29th. Without a day to stand for,
// a mere month is refused.
it.each([
  ['12/2028', 'last', '31/12/2028'],
  ['2/28', 'last', '29/02/2028'],
  ['Feb 2027', 'last', '28/02/2027'],
  ['06-2026', 'first', '01/06/2026'],
  ['13/2028', 'last', undefined],
  ['5/3/2028', 'last', '05/03/2028'],
  ['12/2028', undefined, undefined],
] as const)('reads "%s" on a packet, whose month stands for its %s day, as %s', (typed, dayOfMonth, day) =>
  expect(readTypedDate(typed, dayOfMonth)).toBe(day),
);

// Both the empty text and "soon" count as 1/1/1900, and the stable sort keeps them in their given
// order.
it('orders dates as they are written, and what is none before all of them', () => {
  const dates = ['01/02/2024', '31/12/2023', '', 'soon', '1/1/2024'];
  expect(dates.sort((a, b) => parseDmy(a) - parseDmy(b))).toEqual(['', 'soon', '31/12/2023', '1/1/2024', '01/02/2024']);
  expect(todayStr(new Date(2024, 0, 5))).toBe('05/01/2024');
});

it('counts a day past its month on into the next one', () => {
  expect(parseDisplayDate('31/02/2024')).toEqual(new Date(2024, 2, 2));
});
