import { expect, it } from 'vitest';
import { todayStr } from '#shared/rules/dates';
import { spanOf, type Period } from './periods';

// 2026 began on a Thursday.
it.each<[Period, string, string]>([
  ['today', '2026-05-15', '15/05/2026'],
  ['week', '2026-05-11', '11/05/2026'],
  ['week', '2026-05-17', '11/05/2026'],
  ['week', '2026-01-01', '29/12/2025'],
  ['month', '2026-05-15', '01/05/2026'],
  ['quarter', '2026-05-15', '01/04/2026'],
  ['quarter', '2026-12-31', '01/10/2026'],
  ['year', '2026-01-01', '01/01/2026'],
])('counts "%s" on %s from %s to that day', (period, now, from) => {
  const late = new Date(`${now}T23:30:00`);
  const span = spanOf(period, late);
  expect([span.from, span.to].map((day = NaN) => todayStr(new Date(day)))).toEqual([from, todayStr(late)]);
});

it('sets no limit for the period "custom"', () => expect(spanOf('custom')).toEqual({}));
