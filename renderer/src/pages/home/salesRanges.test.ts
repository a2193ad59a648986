/*
 * Checks the totals, changes and chart points of the sales ranges against small books filled for
 * each case. The amounts are powers of ten, so a wrong sum shows which sale was wrongly counted or
 * left out.
 */
import { beforeEach, expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { testTxn } from '#data/books/testRows';
import { noBooks } from '#shared/erp/read/testSnapshot';
import { deltaFrom, formatTrendDate, salesInRange, type SalesRange } from './salesRanges';

/** Stores sales of Rs 1, 10, 100 and so on, so that each digit of a sum tells whether that sale is in it. */
function sellOn(...dates: string[]): void {
  // The place in the list sets the amount: the third date sells for 10 ** 2 = 100.
  const ledger = dates.map((date, place) => ({
    id: place + 1,
    ...testTxn('sale-invoices', place + 1, { date, total: 10 ** place }),
  }));
  // The return on the first date is a decoy: it must not change any sum of sales.
  applyHydration({ ...noBooks(), ledger: [...ledger, { id: 99, ...testTxn('sale-return', 99, { date: dates[0] }) }] });
}

// The books are shared by the tests, so each starts with empty ones.
beforeEach(() => applyHydration(noBooks()));

// The 5th of March 2025 was a Wednesday.
it.each<[SalesRange, string[], number, number, string[]]>([
  ['today', ['06/03/2025', '5/3/2025', '04/03/2025', '03/03/2025'], 10, 100, ['12 AM 10']],
  [
    'week',
    ['06/03/2025', '05/03/2025', '27/02/2025', '26/02/2025', '20/02/2025', '19/02/2025'],
    110,
    11_000,
    ['Feb 27 100', 'Mar 5 10'],
  ],
  ['month', ['06/03/2025', '04/02/2025', '03/02/2025', '05/01/2025', '04/01/2025'], 10, 1100, ['Feb 4 10']],
  [
    'quarter',
    ['08/03/2025', '02/03/2025', '01/03/2025', '09/03/2025', '08/12/2024', '07/12/2024'],
    10_111,
    100_000,
    ['Dec 8 10000', 'Feb 23 100', 'Mar 2 11'],
  ],
  [
    'year',
    ['31/03/2025', '01/04/2025', '01/04/2024', '31/03/2024', '', '2025-03-05'],
    101,
    1000,
    ['Apr 2024 100', 'Mar 2025 1'],
  ],
])('adds up the sales of %s', (range, dates, total, prior, buckets) => {
  // For the quarter, the weeks run from 8 December to 8 March. The sales of 1, 10, 100 and 10,000
  // lie within, which makes 10,111; 9 March is too late, and 7 December counts for the period
  // before.
  sellOn(...dates);
  // At any hour of the day, the first and the last included.
  for (const [hour, minute] of [
    [0, 0],
    [11, 30],
    [23, 59],
  ] as const) {
    // Months count from zero, so 2 is March.
    const sales = salesInRange(range, new Date(2025, 2, 5, hour, minute));
    expect(sales.total).toBe(total);
    expect(sales.delta).toEqual(deltaFrom(total, prior));
    // Empty buckets are dropped, which keeps the expected lists short.
    expect(sales.points.filter(({ y }) => y).map(({ x, y }) => `${formatTrendDate(x, range)} ${y}`)).toEqual(buckets);
  }
});

it('has a bucket for each hour, day, week or month, and no change without sales before', () => {
  const ranges: SalesRange[] = ['today', 'week', 'month', 'quarter', 'year'];
  const sales = ranges.map((range) => salesInRange(range, new Date(2025, 2, 31, 12)));
  // Counts distinct starts, so two buckets that fall on the same moment would fail. The 31st is a
  // hard case, since stepping months from it would skip the shorter ones.
  expect(sales.map(({ points }) => new Set(points.map(({ x }) => x.getTime())).size)).toEqual([24, 7, 30, 13, 12]);
  expect(sales.map(({ total, delta }) => [total, delta])).toEqual(ranges.map(() => [0, undefined]));
});

// From 300 to 200 is a fall of 33.33 percent, given as 33.3 without a sign. No change counts as
// up, and a prior of zero gives no change at all.
it.each([
  [250, 200, { deltaPct: 25, up: true }],
  [200, 300, { deltaPct: 33.3, up: false }],
  [7, 7, { deltaPct: 0, up: true }],
  [7, 0, undefined],
])('compares %d with %d', (current, prior, delta) => {
  expect(deltaFrom(current, prior)).toEqual(delta);
});
