/*
 * Checks which slots are drawn for short, long and shrunken lists, and how values become bar
 * heights.
 */
import { expect, it } from 'vitest';
import { barHeightPct, maxMagnitudeOf, slotsInView } from './bars';

// Scrolled to 96,000, the view starts at slot 1000 and ends within slot 1005; four spare slots on
// each side give 996 to 1010.
it.each([
  ['ten bars share the plot', 10, 0, { dense: false, slot: 50, first: 0, end: 10 }],
  ['eleven keep their room', 11, 0, { dense: true, slot: 96, first: 0, end: 10 }],
  ['of many, those around the view are drawn', 50_000, 96_000, { first: 996, end: 1010 }],
  ['a list that shrank shows its end', 20, 96_000, { first: 10, end: 20 }],
])('%s', (_, count, scrolled, slots) => {
  expect(slotsInView(count, { width: 500, scrolled })).toMatchObject(slots);
});

it.each([
  [
    [50, -200, 1],
    [25, 100, 1.2],
  ],
  [
    [0, 0],
    [1.2, 1.2],
  ],
])('raises the bars of %j by their magnitude', (values, heights) => {
  expect(values.map((value) => barHeightPct(value, maxMagnitudeOf(values)))).toEqual(heights);
});
