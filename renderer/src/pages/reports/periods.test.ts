/*
 * Checks that named periods run from their first day to the present one, and that typed days are
 * read, put in order or refused. `spanOf` gives times, which `todayStr` turns back into days to
 * compare.
 */
import { expect, it } from 'vitest';
import { todayStr } from '#shared/rules/dates';
import { periodName, spanOf, type PeriodKind } from './periods';

// 2026 began on a Thursday.
it.each<[PeriodKind, string, string]>([
  ['today', '2026-05-15', '15/05/2026'],
  ['week', '2026-05-11', '11/05/2026'],
  ['week', '2026-05-17', '11/05/2026'],
  ['week', '2026-01-01', '29/12/2025'],
  ['month', '2026-05-15', '01/05/2026'],
  ['quarter', '2026-05-15', '01/04/2026'],
  ['quarter', '2026-12-31', '01/10/2026'],
  ['year', '2026-01-01', '01/01/2026'],
])('counts "%s" on %s from %s to that day', (period, now, from) => {
  // Without a zone the text is read as local time, so 23:30 stays on the day that the case names.
  const late = new Date(`${now}T23:30:00`);
  const span = spanOf({ kind: period, from: '', to: '' }, late);
  expect([span.from, span.to].map((day = NaN) => todayStr(new Date(day)))).toEqual([from, todayStr(late)]);
  // A period of one day is named by that day alone, as the year is on 1 January.
  expect(periodName({ kind: period, from: '', to: '' }, late)).toMatch(RegExp(`^${from}( to ${todayStr(late)})?$`));
});

it.each([
  ['', '', undefined, undefined, 'All Time'],
  ['1/12/2026', '31-12-26', '01/12/2026', '31/12/2026', '01/12/2026 to 31/12/2026'],
  ['', '31/12/2026', undefined, '31/12/2026', 'up to 31/12/2026'],
  ['31/12/2026', '1/12/2026', '01/12/2026', '31/12/2026', '01/12/2026 to 31/12/2026'],
])('counts "custom" with the days "%s" and "%s"', (typedFrom, typedTo, from, to, name) => {
  const period = { kind: 'custom', from: typedFrom, to: typedTo } as const;
  const day = (time?: number) => (time === undefined ? undefined : todayStr(new Date(time)));
  expect([day(spanOf(period).from), day(spanOf(period).to), periodName(period)]).toEqual([from, to, name]);
});

it.each([
  ['01/11/2026', '31/11/2026'],
  ['Nov', ''],
])('counts no day with the slip in "%s" and "%s"', (from, to) => {
  const span = spanOf({ kind: 'custom', from, to });
  // An unreadable day gives a span from Infinity to -Infinity. A missing end counts as Infinity
  // here, which nothing exceeds, so an open span would fail.
  expect(span.from).toBeGreaterThan(span.to ?? Infinity);
});
