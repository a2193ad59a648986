/*
 * Checks that sampling keeps the extremes of a series, that lines and ticks fit the drawing space,
 * and which points get labels.
 */
import { expect, it } from 'vitest';
import { buildLineD, labelledPoints, samplesOf, traceTrend } from './trendLine';

it.each([2, 30, 365, 50_000])('keeps the best and the worst of %d days on the line, wherever they fall', (days) => {
  // The worst day follows the best, so days - 2 is the last place that leaves room for both.
  for (const best of [0, Math.floor(days / 3), days - 2]) {
    const samples = samplesOf(
      Array.from({ length: days }, (_, day) => (day === best ? 900 : day === best + 1 ? -7 : 5)),
    );
    expect([Math.max(...samples), Math.min(...samples)]).toEqual([900, -7]);
    expect(samples.indexOf(900)).toBeLessThan(samples.indexOf(-7));
    expect(samples.length).toBeLessThan(1000);
  }
});

// Heights run from 294 at the bottom to 34 at the top. For 10 and 20 the scale starts at zero, so
// 10 lies halfway, at 164. In the last case -1 is under 3 units from zero, less than the 16 a
// label needs.
it.each([
  { values: [], ticks: [0], from: 294, to: 294 },
  { values: [0, 0], ticks: [0], from: 294, to: 294 },
  { values: [50], ticks: [50, 25, 0], from: 34, to: 34 },
  { values: [10, 20], ticks: [20, 10, 0], from: 164, to: 34 },
  { values: [-10, -20], ticks: [-20, 0], from: 164, to: 294 },
  // No label where it would lie on that of zero.
  { values: [100, -1], ticks: [100, 50, 0], from: 34, to: 294 },
])('draws $values inside its box', ({ values, ticks, from, to }) => {
  const trend = traceTrend(values);
  expect(trend.ticks).toEqual(ticks);
  expect(buildLineD(trend.heights)).toMatch(new RegExp(`^M34,${from}C.*,966,${to}$`));
});

it('labels the first, the middle and the last point', () => {
  expect([0, 1, 2, 30].map(labelledPoints)).toEqual([[], [0], [0, 1], [0, 15, 29]]);
});
