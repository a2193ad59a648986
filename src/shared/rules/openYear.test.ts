/*
 * Passes a fixed day as today, so that no result depends on the clock, and checks the open period
 * with and without a close, and the day that follows the end of a month.
 */
import { expect, it } from 'vitest';
import { dayAfter, openPeriod } from './openYear';

const TODAY = '15/06/2024';
const closedThrough = (periodEnd: string) => ({ periodStart: '01/01/2020', periodEnd });

// A close decides alone: the document of 2020 doesn't count beside it. Twelve months from
// 01/03/2023 end on the day before 01/03/2024, which is 29/02/2024.
it.each([
  ['no documents', null, [], TODAY, TODAY],
  ['documents in any order', null, ['28/02/2024', '05/01/2024', '17/03/2024'], '05/01/2024', '17/03/2024'],
  ['a date that nobody can read', null, ['', '2024-01-05', ' 5/1/2024 '], '05/01/2024', '05/01/2024'],
  ['a document after today', null, ['05/01/2024', '01/01/2062'], '05/01/2024', '01/01/2062'],
  ['a close', closedThrough('31/03/2023'), ['05/01/2020'], '01/04/2023', '31/03/2024'],
  ['a close in a leap year', closedThrough('28/02/2023'), [], '01/03/2023', '29/02/2024'],
  ['a close that nobody can read', closedThrough('?'), ['05/01/2020'], TODAY, TODAY],
])('finds the open year with %s', (_, close, dates, start, end) => {
  expect(openPeriod(close, dates, TODAY)).toEqual({ start, end });
});

it.each([
  ['31/12/2024', '01/01/2025'],
  ['28/02/2024', '29/02/2024'],
  ['28/02/2023', '01/03/2023'],
])('follows %s by %s', (day, next) => expect(dayAfter(day)).toBe(next));
